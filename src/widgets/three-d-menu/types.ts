// What the 3D editor and its menu tell each other.

import type { CaptureProgress } from '../../core/capture/frames.ts'

export type { CaptureProgress }

export interface ThreeDMenuState {
  /** The open project's. */
  revision: number | null
  /** The design differs from the stored project. */
  dirty: boolean
  /** A stored project is open. */
  available: boolean
  roomName: string
  /** Square metres of canvas. */
  area?: number | undefined
}

export interface ThreeDMenu {
  /** Opens the tab or dialog that has this part of the page; any other name does nothing. */
  show(name: string): void
  /** Closes what lies on top; answers whether there was anything. */
  back(): boolean
  refresh(): void
  /** The camera's view, or "walk". */
  setView(name: string): void
  setPhotos(photos: readonly unknown[]): void
  setCapture(progress: CaptureProgress | null): void
  /** Puts a block after the photos' analysis, in the place of an earlier one with this id. */
  mountSubmenu(element: HTMLElement, parent: string, id: string): void
  dispose(): void
}
