// Lays edits over a room that was measured anew meanwhile. They go along with it by the same rule as all that the
// service has of the project.

import {
  carriedOver,
  type ProjectRoom,
  refurnished,
  relaidLines,
} from '../../../core/three-d-project/index.ts'
import type { ProjectDesign } from '../../../core/three-d-project/types.ts'
import { isSame } from './settled.ts'

type Design = Readonly<ProjectDesign>

/** Members that come from the measurement, and the lamps, which follow it. */
const MEASURED: readonly (keyof ProjectDesign)[] = [
  'contour',
  'height',
  'openings',
  'fixturePositions',
]

/** What was changed from `before` to `edited`, laid over the room of `updated`. */
export function layOver(
  updated: ProjectRoom & Design,
  before: Design,
  edited: ProjectRoom & Design,
): ProjectDesign {
  const { roomSpec: _, ...design } = updated
  const moved = { ...edited, ...carriedOver(edited, updated) }
  const versionsOf = <Name extends 'obstacles' | 'lightLines' | 'photoAlignments'>(name: Name) => ({
    updated: updated[name],
    before: before[name],
    edited: edited[name],
    moved: moved[name],
  })
  const names = Object.keys(before) as (keyof ProjectDesign)[]
  const changed = names.filter(
    (name) => !MEASURED.includes(name) && !isSame(edited[name], before[name]),
  )
  return {
    ...design,
    ...Object.fromEntries(changed.map((name) => [name, moved[name]])),
    obstacles: laidOver(versionsOf('obstacles'), (obstacles) =>
      refurnished(edited, { ...updated, obstacles }),
    ),
    lightLines: laidOver(versionsOf('lightLines'), (lines) => relaidLines(lines, edited, updated)),
    photoAlignments: merged(versionsOf('photoAlignments'), (photo) => photo.sourceFilename),
  }
}

interface Versions<Thing> {
  /** As the service has them now: it has already moved them along with the room. */
  updated: readonly Thing[]
  before: readonly Thing[]
  edited: readonly Thing[]
  /** The edited ones, moved along with the room. */
  moved: readonly Thing[]
}

/** What nobody has edited is the service's: it may have gone, or lie elsewhere. */
function merged<Thing>(
  { updated, before, edited, moved }: Versions<Thing>,
  nameOf: (thing: Thing) => string,
): Thing[] {
  const sameIn = (things: readonly Thing[], thing: Thing) =>
    things.find((other) => nameOf(other) === nameOf(thing))
  return edited.flatMap((thing, index) => {
    const isEdited = !isSame(thing, sameIn(before, thing))
    return (isEdited ? moved[index] : sameIn(updated, thing)) ?? []
  })
}

/**
 * What the service has removed comes back only where somebody has changed it since; what was moved to where it can't
 * stand now goes back to the service's place.
 */
function laidOver<Thing extends { id: string }>(
  versions: Versions<Thing>,
  fitted: (things: Thing[]) => readonly Thing[],
): Thing[] {
  const wanted = merged(versions, ({ id }) => id)
  const standing = fitted(wanted)
  if (standing.length === wanted.length) return [...standing]
  const withServicePlaces = wanted.flatMap((thing) => {
    const isIt = ({ id }: Thing) => id === thing.id
    return standing.some(isIt) ? thing : (versions.updated.find(isIt) ?? [])
  })
  return [...fitted(withServicePlaces)]
}
