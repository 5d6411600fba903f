// The estimate page's one record: the open document, how far it is stored, who is signed in, and
// what the page keeps per room for the screen only. Nothing here runs.

import { USUAL_CURRENCY } from '../../core/estimate-calculation/index.ts'
import type {
  EstimateDraft,
  EstimateRoom,
  EstimateSummary,
} from '../../core/estimate-model/types.ts'
import type { CornerNames } from '../../core/new-contour/corner-names.ts'
import type { CompanyProfile, DataSource, ModuleRecord } from '../../data/data-source/contract.ts'
import type { PhoneDataSource } from '../../data/phone-store/types.ts'
import type { mountAccountSync } from '../../widgets/company-navigation/index.ts'
import type { Drawing } from '../../widgets/contour-editor/state.ts'
import { DEFAULT_QUICK_ADD_COMMON_ITEMS, DEFAULT_QUICK_ADD_ROOM_ITEMS } from './catalogue.ts'
import type { RoomDom, SizeField } from './rooms/room-dom.ts'

/** The totals as the page counts them; the advance stands in the document. */
export type LocalSummary = Omit<EstimateSummary, 'advanceKopecks'>

/** Any source; what only the phone offers may be missing. */
export type PageDataSource = DataSource & Partial<Omit<PhoneDataSource, keyof DataSource>>

export interface CompanyUser {
  id: string | number
  displayName: string
  login?: string
  role: string
}

/** The things that have their place in a contour, or on a wall of it. */
type RoomThings = {
  [Kind in 'cutouts' | 'ceilingZones' | 'obstacles' | 'openings']?: object[] | undefined
}

/** A room before a change of its shape. */
export interface ContourSnapshot {
  before: EstimateRoom
  /** The room when its things were placed. None: the change has left no wall that would tell where they belong. */
  placed: EstimateRoom | undefined
  /** Nobody had measured the room yet; undo brings that back too. */
  isUnmeasured: boolean
  /** Sizes were typed over others that nobody had vouched for. */
  isDraft?: boolean
  /** What spoke against the number that was typed over. */
  fault?: { field: SizeField; reason: string } | undefined
  /** Where the wall began along which the seam ran. */
  seamEdgeId: string | undefined
  /** The same in the contour that took this one's place, if the seam has stayed. */
  seamLeftId?: string | undefined
  /** What its corners are called since, if the change has given them other names. */
  laterNames?: CornerNames
  /** The things as the change has left them, if it has moved them or has given their walls other names. */
  thingsLeft?: RoomThings
  /** The change was a drawing, in which things go along with their walls. */
  drawings?: { before: Drawing; after: Drawing }
}

/** What stands in the open contour editor. No room has it before "Готово". */
export interface OpenDrawing extends Drawing {
  roomId: string
}

/** A new estimate on its way to the service. */
export interface Creation {
  /** The creation as it went out last; null: the service has refused it. */
  sent: { draft: EstimateDraft; idempotencyKey: string } | null
  /** The highest number among the orders that the page knew before the first try: the new one's is higher. */
  lastNumber: number
}

/** What the page's address leads to beside the open order. Made by address.ts, and never changed inside. */
export interface Destination {
  /** The order of a link, until it has opened or was refused. */
  readonly estimateIdFromLink: string | null
  /** On the web: the 3D editor is open, or will be once somebody is signed in. */
  readonly threeD: { readonly projectId: string | null } | null
  readonly openingWebLink: boolean
}

interface CompanyScreenHandle {
  refresh(): void
  close(): void
}

/** For saving/progress.ts alone, which notes how far the open document is stored; all others import `state`. */
export const writableState = {
  // ---- The open document ----
  /** Null until the estimate is stored for the first time. */
  id: null as string | null,
  revision: null as number | null,
  number: null as number | null,
  /** Null only until start-up makes the first empty estimate. */
  draft: null as EstimateDraft | null,
  localSummary: null as LocalSummary | null,
  /** How many documents have taken the editor; code that waits asks `keepsDocument`. */
  opened: 0,
  /** Random, and new for each document: safety copies and saves are known by it. */
  inputDocument: '',
  /** A creation of this new estimate may have reached the service unnoticed. */
  mayBeCreated: false,
  creation: null as Creation | null,
  /** Written by rooms/shape/drawing.ts; the safety copy holds it too. */
  openDrawing: null as OpenDrawing | null,

  // ---- How far it is stored (written by saving/progress.ts) ----
  saving: false,
  saveAgain: false,
  saveTimer: null as ReturnType<typeof setTimeout> | null,
  resavePending: false,
  conflict: false,
  hasUnsaved: false,
  editSeq: 0,
  /** How often somebody else's work has come into the editor. */
  versionsTaken: 0,

  // ---- Where the page works ----
  /** Chosen by the first step of start-up; nothing reads it before. */
  dataSource: undefined as unknown as PageDataSource,
  moduleKey: '',

  // ---- Who is signed in ----
  employeeSessionActive: false,
  /** On the web: the service has not told yet who has opened the page. */
  isSessionUnknown: false,
  /** On the web: another tab has signed somebody in or out, and the service has yet to tell whom. */
  isSessionInDoubt: false,
  companyUser: null as CompanyUser | null,
  companyAccessRevoked: false,
  companyTeam: null as CompanyScreenHandle | null,
  companyPricesView: null as CompanyScreenHandle | null,
  companySyncView: null as ReturnType<typeof mountAccountSync> | null,

  // ---- Where the page's address leads ----
  destination: { estimateIdFromLink: null, threeD: null, openingWebLink: false } as Destination,
  estimateLinkReady: false,
  /** The 3D pages over this one, in a browser. */
  webThreeDHost: null as ReturnType<NonNullable<Window['KORVANT_ATTACH_WEB_3D_HOST']>> | null,

  // ---- What the company's module says ----
  companyBranding: null as CompanyProfile | null,
  companyStatusSnapshot: null as ModuleRecord | null,
  companyStatusReachable: false,
  companyCurrency: USUAL_CURRENCY,
  /** The lines that the menus offer. */
  itemCatalog: {
    roomItems: DEFAULT_QUICK_ADD_ROOM_ITEMS,
    commonItems: DEFAULT_QUICK_ADD_COMMON_ITEMS,
  },
  moduleCatalog: [] as { id: string; name: string; description: string }[],

  // ---- Kept per room for the screen, never stored ----
  roomDom: new Map<string, RoomDom>(),
  roomUndo: new Map<string, ContourSnapshot[]>(),
  collapsedRoomIds: new Set<string>(),
  /** Rooms that the stored estimate is known to have. */
  savedRoomIds: new Set<string>(),
  /** Notices that offer "Отменить", by the id of the added room; removed lines share one. */
  addedRoomNotices: new Map<string, () => void>(),

  /** The button that shows the measurement date; controls.ts mounts it. */
  customerDatePicker: null as { refresh(): void } | null,
}

type PageState = typeof writableState
type Progress =
  | 'saving'
  | 'saveAgain'
  | 'saveTimer'
  | 'resavePending'
  | 'conflict'
  | 'hasUnsaved'
  | 'editSeq'
  | 'versionsTaken'

export const state: Omit<PageState, Progress> & Readonly<Pick<PageState, Progress>> = writableState

/**
 * Call it before a wait: its answer tells afterwards whether the same estimate is still open, however others
 * have changed it meanwhile.
 */
export function keepsDocument(): () => boolean {
  const own = state.opened
  return () => own === state.opened
}

/** The open document, in code that runs only while there is one. */
export function openDraft(): EstimateDraft {
  if (!state.draft) throw new Error('No estimate is open yet')
  return state.draft
}
