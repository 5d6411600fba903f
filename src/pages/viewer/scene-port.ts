// What the viewer's page may ask of its 3D scene, which comes in a chunk of its own.

import type { PassCamera } from '../../core/pass-export/index.ts'
import type { TourSnapshot } from '../../core/room-tour/index.ts'
import type { ReflectionMode } from '../../scene/room-reflection/index.ts'
import type { RoomVideo } from '../../scene/room-video.ts'

/** From inside the room, up to its ceiling, or down on the plan. */
export type ViewName = 'room' | 'ceiling' | 'top'

/** The room shown by the camera itself, until a hand takes it over. */
interface SceneTour {
  /** False: there is no way through the room from where the camera stands. */
  start(): boolean
  pause(): void
  resume(): void
  stop(): void
}

/** One view drawn four times: as it is seen, by distance, by the direction of surfaces and by their class. */
export interface PassShots {
  width: number
  height: number
  color: ImageData
  depth: ImageData
  normal: ImageData
  mask: ImageData
  /** The distances drawn white and almost black, in metres. */
  depthNear: number
  depthRange: number
  camera: PassCamera
}

export interface ViewerScene {
  /** Wakes the loop, which draws if there is something new to see. */
  frame(): void
  /** Builds everything of the design anew. Whoever catches an error finds the last picture untouched. */
  showDesign(): void
  /** Only brightness, warmth or hour have changed. */
  showLight(): void
  /** Only the canvas has another colour. */
  showColor(): void
  setView(view: ViewName): void
  setReflections(mode: ReflectionMode): void
  setActive(isActive: boolean): void
  tour: SceneTour
  canvas: HTMLCanvasElement
  /** The recorder gets each frame from now on, in all its pixels; null: nobody records. */
  setRecorder(begin: ((canvas: HTMLCanvasElement) => Pick<RoomVideo, 'frame'>) | null): void
  /** Settled once the ceiling shows the room that it reflects; never rejected. */
  readonly mirrorsReady: Promise<void>
  /** The view as a picture to keep, of a fixed size. `read` runs at once; null while the room is not on the screen. */
  still<Result>(read: (canvas: HTMLCanvasElement) => Result): Result | null
  takePasses(): Promise<PassShots>
  /** Gives back what the graphics card holds. */
  dispose(): void
}

export interface SceneModule {
  startScene(container: HTMLElement, events: SceneEvents): ViewerScene
}

export interface SceneEvents {
  /** The phone has taken the graphics memory away; the room comes back by itself if it can. */
  onLost(): void
  onRestored(): void
  /** Nobody sees the room for now, and nothing is drawn. */
  onHidden(): void
  /** At each step of a tour, and for the last time when it is over. */
  onTour(tour: TourSnapshot): void
}
