// The finger-drawn draft of a room, in screen units, and the editor's undo history.

export interface SketchPoint {
  id: string
  x: number
  y: number
}

export interface ContourSketch {
  points: SketchPoint[]
  closed: boolean
  /** Number for the next new point id; it only grows, so ids are never reused. */
  nextSeq: number
}

export interface ViewTransform {
  scale: number
  offsetX: number
  offsetY: number
}

export interface UndoHistory<Snapshot> {
  past: Snapshot[]
  present: Snapshot
  future: Snapshot[]
}
