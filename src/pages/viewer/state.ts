// The viewer's one record. Meshes, camera and controls are no state: the scene is built from here. Nothing
// here runs.

import type {
  createSaveTracker,
  DesignSession,
  RoomPlacementContext,
} from '../../core/design-commands/index.ts'
import type { ClientRelease } from './release.ts'
import type { ViewerScene } from './scene-port.ts'

/** The way to whatever the page stands in. The web's estimate page offers only a part of it. */
export type Bridge = Pick<
  NonNullable<Window['KORVANT_VIEWER']>,
  'fetch' | 'resourceUrl' | 'close'
> &
  Partial<NonNullable<Window['KORVANT_VIEWER']>>

export type PanelPage = 'solutions' | 'settings' | 'selection'

/** The released room with the client's ceiling in it. */
export interface OpenedRoom {
  release: ClientRelease
  context: RoomPlacementContext
  /** Its tag is the id of the variant that the design came from. */
  session: DesignSession<string>
  saves: ReturnType<typeof createSaveTracker>
  /** The `signatureOf` the design with which the room opened. */
  firstSignature: string
}

export const state = {
  /** Set while the page starts, and then left alone. */
  page: {
    /** Undefined: a client has opened the link in a browser. */
    bridge: undefined as Bridge | undefined,
    token: '',
    /** Shows how fast the scene is drawn. */
    isMeasured: false,
    /** The first view looks at the middle of the room, not towards the window. */
    looksAtCentre: false,
  },
  isDisposed: false,
  /** Null until the service has answered with a room that can be shown. */
  room: null as OpenedRoom | null,
  /** Null until the 3D chunk has arrived and the scene stands. */
  scene: null as ViewerScene | null,
  /** Written by panel.ts. */
  panelPage: 'solutions' as PanelPage,
}

/** For code that only runs once a room is open. */
export function openedRoom(): OpenedRoom {
  if (!state.room) throw new Error('No room is open yet')
  return state.room
}

/** The chosen ceiling as text, exactly as it is sent. */
export const signatureOf = ({ session }: Pick<OpenedRoom, 'session'>) =>
  JSON.stringify({ variantId: session.tag, design: session.design })
