// What the rest of the editor may ask of its 3D scene. The scene comes later, in a chunk of its own;
// until then `state.scene` is null, and whoever asks goes on without it. No file outside `scene/` names
// the 3D library.

import type { PhotoCamera, ProjectDesign } from '../../core/three-d-project/types.ts'

export type CameraPreset = 'general' | 'ceiling' | 'detail'

export interface EditorScene {
  /** Asks for one more frame; several requests in one turn draw one. */
  frame(): void
  /** Builds anew what hangs on members of the design that have changed; all of it without `previous`. */
  follow(design: Readonly<ProjectDesign>, previous: Readonly<ProjectDesign> | null): void
  /** Settles when the catalogue's models stand in the room, or will not come. */
  readonly fixturesReady: Promise<void>

  // ---- Looking ----
  /** False: refused, since something else holds the camera. */
  showPreset(preset: CameraPreset, options?: { keepWalk?: boolean }): boolean
  enterWalk(): boolean
  leaveWalk(): void
  /** Metres along the gaze; the walk space decides how far it gets. */
  step(metres: number): void
  camera(): PhotoCamera
  setCamera(camera: PhotoCamera, options?: { isCalibrated?: boolean }): void
  setFov(degrees: number, options?: { isCalibrated?: boolean }): void
  setHeight(metres: number): void
  setRoll(degrees: number): void

  // ---- Furniture ----
  /** Marks the selected item and gives it the handles of the present transform mode. */
  showSelection(): void

  // ---- Pictures ----
  /**
   * Draws one picture of this size from the present camera, or the given one, and hands the canvas out
   * in the same turn: later the browser may have emptied it. Everything is as before afterwards.
   */
  still<Result>(
    size: { width: number; height: number },
    read: (canvas: HTMLCanvasElement) => Result,
    options?: { camera?: PhotoCamera; showAllWalls?: boolean },
  ): Result

  /** Follows a change of mode or locks: who may turn the camera, move furniture, use the handles. */
  followActivity(): void
  setActive(isActive: boolean): void
  dispose(): void
}
