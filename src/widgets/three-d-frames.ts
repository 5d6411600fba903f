// The 3D pages over the page that opened them: the editor, and above it the room as the client sees it.
// Each is a page of its own in a frame; they meet through window globals, and any of those may be missing.

import { el } from './dom.ts'
import { coverPage } from './layer.ts'
import { followPresses } from './second-press.ts'

const TEXT = { editor: '3D-проект помещения', viewer: 'Комната клиента' }

/** The room of an estimate whose project is open. */
export interface SourceRoom {
  estimateId?: string | null | undefined
  roomId?: string | null | undefined
}

/** A project as the editor names it; a new one has neither id nor room. */
export interface OpenedProject {
  id?: string | undefined
  source?: SourceRoom | undefined
}

interface Frame {
  element: HTMLIFrameElement
  uncover(): void
  /** Keeps the second half of the press that closed the frame from the page below. */
  endPress?(below: Window): void
}

interface Frames {
  editor: Frame | null
  viewer: Frame | null
  /** What had the focus in the editor, whose window forgets it while the viewer lies above. */
  viewerOpener: Element | null
  room: SourceRoom
  /** False while the whole app is out of sight. */
  isAppActive: boolean
  onClosed(room: SourceRoom): void
  onLoadFailed(): void
  /** Takes note of the open project, so that a reload leads back to it. */
  onProject?(project: OpenedProject): void
}

export type ThreeDFrames = ReturnType<typeof createThreeDFrames>

export function createThreeDFrames(
  events: Pick<Frames, 'onClosed' | 'onLoadFailed' | 'onProject'>,
) {
  const frames: Frames = {
    editor: null,
    viewer: null,
    viewerOpener: null,
    room: {},
    isAppActive: true,
    ...events,
  }
  return {
    isOpen: () => frames.editor !== null,
    /** Does nothing while the editor is open. */
    open: (address: string, room: SourceRoom) => openEditor(frames, address, room),
    /** Does nothing without the editor, or while a viewer is open. */
    openViewer: (address: string) => openViewer(frames, address),
    closeViewer: () => closeViewer(frames),
    close: () => close(frames),
    /** One step back in whatever lies on top. */
    back: () => stepBack(frames),
    /** Another room of the same estimate may have been opened in the editor. */
    followProject(project: OpenedProject) {
      const { source } = project
      if (source?.roomId && source.estimateId === frames.room.estimateId) frames.room = source
      frames.onProject?.(project)
    },
    setAppActive(isActive: boolean) {
      frames.isAppActive = isActive
      tellActivity(frames)
    },
    /** Whether this window is the one in sight. */
    isActive: (view: Window) =>
      frames.isAppActive && (frames.viewer ?? frames.editor)?.element.contentWindow === view,
    notifyAiState: () => hooksOf(frames.editor)?.KORVANT_REFRESH_AI_STATUS?.(),
  }
}

// ---- Opening ----

function openEditor(frames: Frames, address: string, room: SourceRoom) {
  if (frames.editor) return
  frames.room = room
  frames.editor = addFrame(frames, 'editor', address)
}

function openViewer(frames: Frames, address: string) {
  if (!frames.editor || frames.viewer) return
  frames.viewerOpener = hooksOf(frames.editor)?.document.activeElement ?? null
  frames.viewer = addFrame(frames, 'viewer', address)
  tellActivity(frames)
}

function addFrame(frames: Frames, kind: 'editor' | 'viewer', address: string): Frame {
  const element = el('iframe', {
    className: `three-d-frame three-d-frame--${kind}`,
    title: TEXT[kind],
    src: address,
  })
  element.addEventListener('load', () => {
    const frame = frames[kind]
    const page = hooksOf(frame)
    if (frame && page && isOurs(page)) {
      frame.endPress = followPresses(page)
      return tellActivity(frames)
    }
    if (kind === 'editor') close(frames)
    else closeViewer(frames)
    frames.onLoadFailed()
  })
  return { element, uncover: coverPage(element, () => void stepBack(frames)) }
}

/** Null for a page that did not load: in its place stands one of the browser's, closed to everybody. */
function hooksOf(frame: Frame | null): Window | null {
  return frame?.element.contentDocument?.defaultView ?? null
}

/**
 * A server that restarts answers with a few words of its own, and no way back stands beside them. Not every
 * browser tells the number of an answer, but only our pages are built of modules.
 */
const isOurs = ({ document }: Window) => document.querySelector('script[type="module"]') !== null

/** What nobody sees must not draw: a phone gets hot. */
function tellActivity({ editor, viewer, isAppActive }: Frames) {
  hooksOf(editor)?.KORVANT_SET_3D_ACTIVE?.(isAppActive && !viewer)
  hooksOf(viewer)?.KORVANT_SET_3D_ACTIVE?.(isAppActive)
}

// ---- Leaving ----

async function stepBack(frames: Frames): Promise<void> {
  const hooks = hooksOf(frames.viewer ?? frames.editor)
  if (hooks?.KORVANT_HANDLE_BACK) await hooks.KORVANT_HANDLE_BACK()
  else if (frames.viewer) closeViewer(frames)
  else close(frames)
}

function closeViewer(frames: Frames) {
  if (!frames.viewer) return
  removeFrame(frames, 'viewer')
  ;(frames.viewerOpener as HTMLElement | null)?.focus({ preventScroll: true })
  tellActivity(frames)
  // The client may have chosen something meanwhile.
  void hooksOf(frames.editor)?.KORVANT_REFRESH_SELECTIONS?.()
}

function close(frames: Frames) {
  if (!frames.editor) return
  removeFrame(frames, 'viewer')
  removeFrame(frames, 'editor')
  const { room } = frames
  frames.room = {}
  frames.onClosed(room)
}

/** While its window still exists, the page gives back what the graphics card holds for it. */
function removeFrame(frames: Frames, kind: 'editor' | 'viewer') {
  const frame = frames[kind]
  frames[kind] = null
  try {
    hooksOf(frame)?.KORVANT_DISPOSE_3D?.()
  } catch (error) {
    console.error(error) // A page that broke must not keep the employee in it.
  }
  frame?.uncover()
  frame?.endPress?.(hooksOf(frames.editor) ?? window)
}
