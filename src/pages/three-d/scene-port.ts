// What the rest of the editor may ask of its 3D scene. The scene comes later, in a chunk of its own;
// until then `state.scene` is null, and whoever asks goes on without it. No file outside `scene/` names
// the 3D library.

import type { PhotoCamera, ProjectDesign } from '../../core/three-d-project/types.ts'

export type CameraPreset = 'general' | 'ceiling' | 'detail'

/** What `scene/index.ts` gives out. */
export interface SceneModule {
  /** Puts a canvas into the element. The room is drawn by the first `follow`. */
  startScene(container: HTMLElement): EditorScene
}

export interface EditorScene {
  /** Asks for one more frame; several requests in one turn draw one. */
  frame(): void
  /** Builds anew what hangs on members of the design that have changed; all of it without `previous`. */
  follow(design: Readonly<ProjectDesign>, previous: Readonly<ProjectDesign> | null): void
  /** Settles when the catalogue's models stand in the room, or will not come. */
  readonly fixturesReady: Promise<void>

  // ---- Looking ----
  /** Ends a walk. False: refused, since something else holds the camera. */
  showPreset(preset: CameraPreset): boolean
  leaveWalk(): void
  /** Its target is the point that the camera turns about. */
  camera(): PhotoCamera
  /** Calibrated: worked out for a photo, whose lens may be wider or longer than a hand would choose. */
  setCamera(camera: PhotoCamera, options?: { isCalibrated?: boolean }): void
  setFov(degrees: number, options?: { isCalibrated?: boolean }): void
  setHeight(metres: number): void
  setRoll(degrees: number): void
  /**
   * While the mode is `photo` nobody sees the room itself: the camera takes the photo's width by height,
   * and each frame draws this layer instead. Null ends it.
   */
  matchPhoto(photo: { aspect: number; draw(): void } | null): void

  // ---- Furniture ----
  /** Gives the selected item the handles of the present transform mode. */
  showSelection(): void

  // ---- Pictures ----
  /**
   * Draws one picture without handles and hands the canvas out in the same turn: later the browser may
   * have emptied it. Everything is as before afterwards. With a preset it is a picture for the client:
   * from that view, without whatever would hide it. The general view is from inside the room, and with
   * `isOpened` the editor's own. Without a size it is as large as the scene.
   */
  still<Result>(
    read: (canvas: HTMLCanvasElement) => Result,
    options?: {
      size?: { width: number; height: number }
      preset?: CameraPreset
      isOpened?: boolean
    },
  ): Result

  /**
   * Draws the design's ceiling onto the photo on this canvas, as the photo's own camera sees it. The scene
   * itself is left alone.
   */
  drawCeilingOver(
    photo: HTMLCanvasElement,
    options: { camera: PhotoCamera; design: Readonly<ProjectDesign> },
  ): Promise<{
    /** The fixture has a model, but it did not load or is no single lamp: plain ones hang in its place. */
    hasPlainLamps: boolean
  }>

  /** Follows a change of mode or locks: who may turn the camera, move furniture, use the handles. */
  followActivity(): void
  setActive(isActive: boolean): void
  dispose(): void
}
