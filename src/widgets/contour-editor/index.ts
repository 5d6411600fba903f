// The full-screen editor in which a room's contour is drawn with a finger and then measured.
export { openContourEditor } from './editor.ts'
export { describeDoubts } from './messages.ts'
export type { Drawing } from './state.ts'
