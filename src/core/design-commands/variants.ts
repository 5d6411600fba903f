// The two ceilings of a published room: the project as the employee left it, and one that differs from it
// in all it can.

import { toMillimetre } from '../numbers.ts'
import { fieldsOf, listOf } from '../unknown-values.ts'
import { defaultDesign, validateDesign } from './design.ts'
import { itemsForNewDesign } from './new-lamps.ts'
import { CREAM } from './presets.ts'
import { FINISH_NAMES, FINISHES, SCHEME_NAMES, SPOT_COUNTS, USUAL_SPOTS } from './tables.ts'
import type { CeilingDesign, Fixture, RoomPlacementContext, Scheme } from './types.ts'

export interface ClientVariant {
  id: string
  name: string
  description: string
  design: CeilingDesign
}

/** What a project says of its light; members of other records may hold anything. */
interface ProjectLight {
  spots?: unknown
  led?: unknown
  lightLines?: unknown
  fixturePositions?: unknown
}

/** A design has one scheme, a project any mixture of lamps: lines count first, light at the edge last. */
export function schemeOfProject({ spots, led, lightLines }: ProjectLight): Scheme {
  if (listOf(lightLines).length > 0) return 'lines'
  return led && !Number(spots) ? 'floating' : 'spots'
}

export function variantsForProject(scene: unknown, room: RoomPlacementContext): ClientVariant[] {
  const ours = projectDesign(fieldsOf(scene), room)
  const scheme: Scheme = ours.scheme === 'spots' ? 'floating' : 'spots'
  const contrast: CeilingDesign = {
    ...defaultDesign(room),
    finish: ours.finish === 'matte' ? 'satin' : 'matte',
    color: CREAM,
    drop: 0.12,
    temperature: 2700,
    scheme,
    items: itemsForNewDesign(scheme, room),
  }
  return [ours, contrast].map((design, index) => ({
    id: `variant-${index + 1}`,
    name: `Вариант ${index + 1}`,
    description: `Полотно ${FINISH_NAMES[design.finish]}, ${SCHEME_NAMES[design.scheme]}`,
    design: validateDesign(design, room).design ?? defaultDesign(room),
  }))
}

function projectDesign(
  project: Record<string, unknown>,
  room: RoomPlacementContext,
): CeilingDesign {
  const { material, profileStyle } = project
  const scheme = schemeOfProject(project)
  const spotCount = scheme === 'spots' ? spotCountOf(project, room) : wishedSpots(project)
  const own = scheme === 'spots' && ownSpots(project, room)
  return {
    ...defaultDesign(room),
    finish: FINISHES.find((finish) => finish === material) ?? 'matte',
    scheme,
    spotCount,
    items: own || itemsForNewDesign(scheme, room, { spotCount }),
    // Light runs along the floating ceiling's edge: it leaves no gap to be black.
    ...(profileStyle === 'shadow' && scheme !== 'floating' && { edge: 'shadow' }),
  }
}

const wishedSpots = ({ spots }: ProjectLight) =>
  SPOT_COUNTS.find((count) => count === Number(spots)) ?? USUAL_SPOTS

/** The count that gives a design as many spots as the project has: in a small room fewer hang than were asked for. */
function spotCountOf(project: ProjectLight, room: RoomPlacementContext): number {
  const wished = wishedSpots(project)
  const { length } = listOf(project.fixturePositions)
  const hasAsMany = (spotCount: number) =>
    itemsForNewDesign('spots', room, { spotCount }).length === length
  return [wished, ...SPOT_COUNTS].find(hasAsMany) ?? wished
}

/** All saved spots or none: a mixture would look like nobody's plan. Null: the client's room can't take them. */
export function ownSpots(project: ProjectLight, room: RoomPlacementContext): Fixture[] | null {
  const positions = listOf(project.fixturePositions)
  const items = itemsForNewDesign('spots', room, { spotCount: spotCountOf(project, room) })
  if (positions.length !== items.length) return null
  const moved = items.map((item, index) => {
    const { x, z } = fieldsOf(positions[index])
    return { ...item, x: toMillimetre(Number(x)), z: toMillimetre(Number(z)) }
  })
  const areUsable = positions.every((position) => {
    const { x, z } = fieldsOf(position)
    return Number.isFinite(Number(x)) && Number.isFinite(Number(z))
  })
  return areUsable && moved.every(room.fits) ? moved : null
}
