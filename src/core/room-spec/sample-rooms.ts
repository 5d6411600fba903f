// Rooms for this folder's tests, written as short as a plan on paper.

import { buildRoomSpec, type RoomSpec } from './index.ts'

/** "0 0, 4000 0, 4000 3000" */
export function places(plan: string) {
  return plan.split(',').map((pair) => {
    const [xMm = 0, yMm = 0] = pair.trim().split(' ').map(Number)
    return { xMm, yMm }
  })
}

/** Vertices v0, v1 and so on unless named; an arc is given by the number of its start vertex. */
export function vertices(
  plan: string,
  arcs: Record<number, readonly [sagittaMm: number, side: string]> = {},
  names: ArrayLike<string> = [],
) {
  return places(plan).map((place, index) => {
    const [sagittaMm, side] = arcs[index] ?? []
    return { id: names[index] ?? `v${index}`, ...place, ...(side && { arc: { sagittaMm, side } }) }
  })
}

export function level(id: string, heightMm: number, plan: string) {
  const boundary = places(plan).map((place, index) => ({ id: `p${index}`, ...place }))
  return { id, heightMm, boundary }
}

export function cutout(shape: string, place: string, size: string, rotationDeg = 0) {
  const [widthMm, heightMm] = size.split(' × ').map(Number)
  const id = `${shape} ${place}`
  return { id, shape, label: '', ...places(place)[0], widthMm, heightMm, rotationDeg }
}

/** An opening in the wall that begins at the first vertex. */
export const opening = (
  type: string,
  offsetMm: number,
  widthMm: number,
  sillMm: number,
  heightMm: number,
) => ({
  id: `${type}-${offsetMm}`,
  type,
  wallId: 'v0',
  fromVertexId: 'v0',
  offsetMm,
  widthMm,
  heightMm,
  sillMm,
  origin: 'manual',
  confirmed: true,
})

export function built(room: unknown): RoomSpec {
  const { spec, error } = buildRoomSpec(room)
  if (!spec) throw new Error(error)
  return spec
}
