// Hands the surface's pointer and wheel events to the gestures, in places on the canvas.

import type { Position } from '../../core/contour-sketch/index.ts'
import { followPointer } from '../dom.ts'
import {
  type Finger,
  onPointerCancel,
  onPointerDown,
  onPointerMove,
  onPointerUp,
} from './gestures.ts'
import type { Editor } from './screen.ts'
import { zoomAround } from './view.ts'

const WHEEL_ZOOM = 0.0015
/** Some browsers count the wheel in lines or pages. */
const WHEEL_UNITS_PX = [1, 16, 400]

/** A press so soon after the opening is the second tap on the button that opened the editor. */
const OPENING_MS = 350

export function listenToFingers({ state, layout, screen, act }: Editor) {
  const { surface } = layout
  const openedAt = performance.now()

  surface.addEventListener('pointerdown', (event) => {
    if (event.button > 0) return // A mouse's other buttons draw nothing.
    event.preventDefault()
    if (event.timeStamp - openedAt < OPENING_MS) return
    followPointer(surface, event.pointerId)
    if (onPointerDown(state, fingerOf(event))) act(() => {})
  })
  surface.addEventListener('pointermove', (event) => {
    if (onPointerMove(state, fingerOf(event))) act(() => {}, screen.renderNextFrame)
  })
  surface.addEventListener('pointerup', (event) => {
    if (state.activePointers.has(event.pointerId)) act(() => onPointerUp(state, fingerOf(event)))
  })
  surface.addEventListener('pointercancel', (event) => {
    act(() => onPointerCancel(state, fingerOf(event)))
  })
  surface.addEventListener(
    'wheel',
    (event) => {
      event.preventDefault()
      const deltaPx = event.deltaY * (WHEEL_UNITS_PX[event.deltaMode] ?? 1)
      const factor = Math.exp(-WHEEL_ZOOM * deltaPx)
      act(() => zoomAround(state, placeOf(event), factor), screen.renderNextFrame)
    },
    { passive: false },
  )

  const fingerOf = (event: PointerEvent): Finger => ({
    id: event.pointerId,
    at: placeOf(event),
    timeMs: event.timeStamp,
  })
  function placeOf(event: MouseEvent): Position {
    const { left, top } = surface.getBoundingClientRect()
    return { x: event.clientX - left, y: event.clientY - top }
  }
}
