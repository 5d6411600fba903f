// The project editor's one record. Meshes, camera and controls are no state, since the scene can be built anew from
// here at any moment. Nothing here runs.

import { newProjectDesign } from '../../core/three-d-project/design.ts'
import type { LampCategory } from '../../core/three-d-project/lamp-kinds.ts'
import type { PhotoPoint, ProjectDesign, ThreeDProject } from '../../core/three-d-project/types.ts'
import type { ModuleRecord } from '../../data/data-source/contract.ts'
import type { EditorScene } from './scene-port.ts'

/** The way to whatever the page stands in: the phone's estimate page, or the web's. */
export type Bridge = NonNullable<Window['KORVANT_3D']>

/** What the service owns of the open project; all of it is missing while the project is new. */
export type StoredParts = Pick<
  ThreeDProject,
  'source' | 'roomSpec' | 'sourceState' | 'photoAnalysis'
> & {
  id: string | null
  revision: number | null
  /** The project that this one, which is still new, goes on from. */
  origin: string | null
} & Required<
    Pick<
      ThreeDProject,
      | 'referencePhotos'
      | 'photoAlignmentWarnings'
      | 'photoRenders'
      | 'measurementOverlays'
      | 'clientSelections'
      | 'clientReleases'
    >
  >

export const nothingStored = (): StoredParts => ({
  id: null,
  revision: null,
  origin: null,
  referencePhotos: [],
  photoAlignmentWarnings: {},
  photoRenders: [],
  measurementOverlays: [],
  clientSelections: [],
  clientReleases: [],
})

export type Mode = 'orbit' | 'walk' | 'photo'
/** In the photo mode: regions to protect, or corners to find the camera by. */
export type PhotoTool = 'mask' | 'points'
/** Longer actions that hold others off; several may run at once. */
export type Lock = 'capture' | 'publish' | 'copy' | 'open' | 'update' | 'drag' | 'gizmo'

export interface CatalogFixture {
  id: string
  name: string
  price: number
  /** Roubles, when there is none. */
  currency?: string
  unit: string
  category: LampCategory
  widthMm?: number
  heightMm?: number
  assetUrl?: string
  model?: unknown
}

/** For project/record.ts alone, which judges what a late answer may change; all others import `state`. */
export const writableState = {
  /** Replaced by `edit` of project/record.ts, never changed inside. */
  design: newProjectDesign() as Readonly<ProjectDesign>,
  /** Written by project/record.ts, which decides whether an answer's revision may be taken. */
  stored: nothingStored() as Readonly<StoredParts>,
  /** The design as the service has it; null while the project is new. */
  savedDesign: null as Readonly<ProjectDesign> | null,

  /** Written by activity.ts. */
  work: {
    mode: 'orbit' as Mode,
    photoTool: null as PhotoTool | null,
    locks: new Set<Lock>() as ReadonlySet<Lock>,
  },

  /** Each member is written by the panel that shows it. */
  screen: {
    selectedItemId: null as string | null,
    transformMode: 'translate' as 'translate' | 'rotate',
    editingOpeningId: null as string | null,
    editingLightLineId: null as string | null,
    projects: [] as ThreeDProject[],
    /** The file name of the photo that everything below belongs to. */
    photo: null as string | null,
    /** Points that were clicked, but no camera has been worked out of them yet. */
    referencePoints: [] as { targetId: string; point: PhotoPoint }[],
    /** The photo whose sensors contradicted the clicks: it needs four points from then on. */
    photoWithoutSensors: null as string | null,
    maskRegion: [] as PhotoPoint[],
    overlayId: null as string | null,
  },

  /** Written by sign-in.ts and company.ts. */
  access: {
    /** Alone in its tab: somebody has entered this module with its password. */
    isEmployee: false,
    /** The company's record as it was last read for whoever is signed in now. */
    company: null as ModuleRecord | null,
    isReachable: false,
    isAiAtWork: false,
  },

  /** What the page was started with, and how far it has come. */
  page: {
    /** Undefined: the editor stands alone in a browser tab. */
    bridge: undefined as Bridge | undefined,
    moduleKey: '',
    catalog: [] as CatalogFixture[],
    isProjectInAddress: false,
    /** Named by the page's address; null once the project list has been searched for it. */
    pendingProjectId: null as string | null,
    isSceneReady: false,
    isDisposed: false,
  },

  /** Null until the 3D chunk has arrived and the scene stands. */
  scene: null as EditorScene | null,
}

type EditorState = typeof writableState
type OpenProject = 'design' | 'stored' | 'savedDesign'

export const state: Omit<EditorState, OpenProject> & Readonly<Pick<EditorState, OpenProject>> =
  writableState
