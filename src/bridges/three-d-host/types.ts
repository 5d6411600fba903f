// The records in which the estimate page, the 3D editor and the client's viewer meet: each runs in a
// window of its own and reaches the others through window globals only.

import type { RouteCaptureResult } from '../../core/capture/frames.ts'
import type { AiAvailabilityResult } from '../../core/company-status.ts'
import type { EmployeeSession } from '../../data/network-session/types.ts'
import type { OpenedProject, ThreeDFrames } from '../../widgets/three-d-frames.ts'
import type { ThreeDMenu, ThreeDMenuState } from '../../widgets/three-d-menu/types.ts'

export type { RouteCaptureResult }

export interface SavedCapture {
  sessionId: string
  createdAtEpochMs: number
  frames: number
  /** Absent: the phone doesn't say. */
  finished?: boolean
}

/** What the room card hands over with an opened project; null where the phone can't do it. */
export interface RoomOperations {
  capture?:
    | ((options?: { savedSessionId?: string }) => Promise<RouteCaptureResult | undefined>)
    | null
  /** Saves the estimate and brings its photos to the service. */
  syncPhotos?: (() => Promise<void>) | null
  listCaptures?: (() => Promise<SavedCapture[]>) | null
}

/** The printed sheet of a project, on its way: `loading` first, then `html` or `error` for the same number. */
export interface ProjectSheetView {
  loading?: boolean
  error?: string
  /** A whole document. */
  html?: string
  title?: string
  /** What the loading call has answered. */
  requestId?: number
}

/** The phone's estimate page, for the frames above it. */
export interface ThreeDHost extends Required<RoomOperations> {
  session: EmployeeSession
  isOpen(): boolean
  close(): void
  closeViewer(): void
  /** Undefined: the answer belongs to a sheet that was closed meanwhile. */
  showProjectSheet(view: ProjectSheetView): number | undefined
  closeSheet(): void
  projectOpened(project: OpenedProject): void
  notifyAiState(): void
  destroy(): void
  /** Whether this window is the one in sight. */
  isActive(view: Window): boolean
  share(link: string): Promise<void>
  /** A closed share sheet rejects with an `AbortError`. */
  shareVideo(video: Blob, filename: string): Promise<void>
  /** In place of a download; rejects in the same way. */
  saveFile(file: Blob, filename: string): Promise<void>
  /** Throws a sentence for the employee. */
  openViewer(token: string): void
}

/** The web's estimate page, for the frames above it. */
export interface WebThreeDHost {
  moduleKey: string
  isAuthenticated(): boolean
  readAiState?(): AiAvailabilityResult
  refreshAiState?(): Promise<AiAvailabilityResult>
  /** With the credentials of whoever is signed in. */
  fetch(address: string, options?: RequestInit): Promise<Response>
  returnUrl: string
  close(): void
  openViewer(token: string): void
  /** Absent: the host closes the viewer with the editor. */
  closeViewer?(): void
  projectOpened(project: OpenedProject): void
}

/** What the web's estimate page lends to its host. */
export interface WebThreeDPage {
  moduleKey: string
  frames: ThreeDFrames
  isAuthenticated(): boolean
  authHeaders(): Record<string, string>
  readAiState(): AiAvailabilityResult
  refreshAiState(): Promise<AiAvailabilityResult>
}

/** The 3D pages over the web's estimate page, as that page opens and closes them. */
export interface WebThreeDHandle {
  /** Without a target: all projects of the company. Does nothing while one is open. */
  open(target?: { projectId?: string; estimateId?: string; roomId?: string }): void
  close(): void
  notifyAiState(): void
}

/** The way from the 3D editor to whatever it stands in. Without it the editor works alone. */
export interface ThreeDBridge {
  /** Rejects with the sentence to show instead of the editor. */
  ready: Promise<unknown>
  /** Only in a frame on the web. */
  web?: true
  /** Whoever has a profile is signed in. */
  session?: { readonly profile: { scopeKey: string } | null } | undefined
  projectOpened(project: OpenedProject): void
  /** Undefined: the page judges by itself. */
  readAiState(): AiAvailabilityResult | undefined
  refreshAiState(): Promise<unknown> | undefined
  fetch(address: string, options?: RequestInit): Promise<Response>
  /** The whole address of a file that the service offers. */
  resourceUrl(path: string): string
  setupUi(getState: () => Partial<ThreeDMenuState>): ThreeDMenu
  /** Throws a sentence for the employee. */
  openViewer(token: string): void
  /** The estimate room that the page's address names. */
  source: { estimateId: string | undefined; roomId: string | undefined }
  returnUrl: string
  close(): void
  /** Where this browser keeps the unsaved design of a project; nothing while nobody is signed in. */
  draftKey(projectId: string): string | undefined
  /** What `setupUi` has answered; the editor sets it. */
  ui?: ThreeDMenu

  // ---- Only on the phone ----
  apiBase?: string | undefined
  capture?: ThreeDHost['capture'] | undefined
  listCaptures?: ThreeDHost['listCaptures'] | undefined
  syncPhotos?: ThreeDHost['syncPhotos'] | undefined
  share?(link: string): Promise<void> | undefined
  /** For `handOverFile` of widgets/download.ts. */
  saveFile?: ThreeDHost['saveFile'] | undefined
  showProjectSheet?(view: ProjectSheetView): number | undefined
}

/** The way from the client's viewer to the service and to the phone around it. */
export interface ViewerBridge {
  /** Reaches released rooms only, without credentials. */
  fetch(address: string, options?: Pick<RequestInit, 'method' | 'body'>): Promise<Response>
  resourceUrl(path: string): string
  shareVideo(video: Blob, filename: string): Promise<void>
  /** For `handOverFile` of widgets/download.ts; only inside the app. */
  saveFile?: ThreeDHost['saveFile'] | undefined
  loaded(): void
  failed(): void
  close(): void
}
