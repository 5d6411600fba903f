// Edits that were made while the room was measured anew: they stay where they fit the room as it is now.

import { itemFitsPolygon, lightLineFootprint } from '../../../core/room-geometry.ts'
import { itemFitsRoom, type ProjectRoom } from '../../../core/three-d-project/index.ts'
import type { ProjectDesign } from '../../../core/three-d-project/types.ts'

type Design = Readonly<ProjectDesign>

/** The room's own, and the lamps, which follow it. */
const MEASURED: readonly (keyof ProjectDesign)[] = [
  'contour',
  'height',
  'openings',
  'fixturePositions',
]

const isSame = (one: unknown, other: unknown) => JSON.stringify(one) === JSON.stringify(other)

/** What was changed from `before` to `edited`, laid over the room of `updated`. */
export function layOver(
  updated: ProjectRoom & Design,
  before: Design,
  edited: Design,
): ProjectDesign {
  const isSameForm = isSame(updated.contour, before.contour)
  const names = Object.keys(edited) as (keyof ProjectDesign)[]
  const changed = names.filter(
    (name) => !MEASURED.includes(name) && !isSame(edited[name], before[name]),
  )
  return {
    ...updated,
    ...Object.fromEntries(changed.map((name) => [name, edited[name]])),
    obstacles: laidOver(
      ...([updated.obstacles, before.obstacles, edited.obstacles] as const),
      (item) => isSameForm || itemFitsRoom(updated, item),
    ),
    lightLines: laidOver(
      ...([updated.lightLines, before.lightLines, edited.lightLines] as const),
      (line) => isSameForm || itemFitsPolygon(lightLineFootprint(line), updated.contour),
    ),
  }
}

/** What the service has removed comes back only where somebody has moved it to since. */
function laidOver<Thing extends { id: string }>(
  updated: readonly Thing[],
  before: readonly Thing[],
  edited: readonly Thing[],
  fits: (thing: Thing) => boolean,
): Thing[] {
  const byId = (things: readonly Thing[], { id }: Thing) => things.find((thing) => thing.id === id)
  return edited.flatMap((thing) => {
    const isEdited = !isSame(thing, byId(before, thing))
    return (isEdited && fits(thing) ? thing : byId(updated, thing)) ?? []
  })
}
