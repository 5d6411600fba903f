// The corners and walls of a room, as its forms offer them, and the way back through a list.

import type { EstimateRoom } from '../../../../core/estimate-model/types.ts'
import { vertexLabel } from '../../../../core/measurement-plan/index.ts'
import type { ContourVertex } from '../../../../core/measurement-plan/types.ts'
import { type Choice, fillSelect } from '../../../../widgets/parts.ts'

export function renderCornerOptions(select: HTMLSelectElement, room: EstimateRoom): void {
  const corners = room.measurement.vertices.map((_, index) => ({
    value: String(index),
    text: `Угол ${vertexLabel(index)}`,
  }))
  fillSelect(select, corners)
}

/** Chooses the first wall again: the number that was chosen may mean another wall by now. */
export function renderEdgeOptions(select: HTMLSelectElement, room: EstimateRoom): void {
  const { vertices } = room.measurement
  const walls = vertices.map((_, index) => ({
    value: String(index),
    text: `${vertexLabel(index)} → ${vertexLabel((index + 1) % vertices.length)}`,
  }))
  fillSelect(select, walls)
  select.selectedIndex = 0
}

export function renderWallAnchorOptions(select: HTMLSelectElement, room: EstimateRoom): void {
  fillSelect(select, wallAnchorChoices(room.measurement.vertices))
}

/** Each straight wall twice: measured from its start ("2:f") and back from its end ("2:b"). */
export function wallAnchorChoices(vertices: readonly ContourVertex[]): Choice[] {
  return vertices.flatMap(({ arc }, index) => {
    if (arc) return []
    const [from, to] = [vertexLabel(index), vertexLabel((index + 1) % vertices.length)]
    const choice = (sense: string, corner: string, other: string) => ({
      value: `${index}:${sense}`,
      text: `От угла ${corner}, вдоль стены к ${other}`,
    })
    return [choice('f', from, to), choice('b', to, from)]
  })
}

/**
 * Lets somebody run through a list with the arrow keys and come back. Call the answer at each change, with the entry
 * and value before it: it returns those from before the first key, or null after a choice from the opened list.
 */
export function rememberFirstEntry<Value>(select: HTMLSelectElement) {
  let first: { entry: string; value: Value } | null = null
  let isKeyPressed = false
  select.addEventListener('keydown', () => {
    isKeyPressed = true
    // A key that only opens the list changes nothing by itself.
    setTimeout(() => (isKeyPressed = false))
  })
  select.addEventListener('blur', () => (first = null))
  return (entry: string, value: Value) => {
    if (isKeyPressed) first ??= { entry, value }
    else first = null
    return first
  }
}
