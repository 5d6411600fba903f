// How an employee may change a room that is drawn in its project. Every rule answers the next value, or
// the sentence that says why the room stays as it is.

import { toHundredth } from '../numbers.ts'
import { itemFitsPolygon, lightLineFootprint } from '../plan-items.ts'
import { dist } from '../room-spec/polygons.ts'
import type { PlanPoint } from '../room-spec/types.ts'
import { OPENING_MARGIN_M, openingFits, overlapsOpening } from '../three-d-room/index.ts'
import type { ProjectOpening } from '../three-d-room/types.ts'
import type { Checked } from '../unknown-values.ts'
import { PROJECT_LIMITS } from './design.ts'
import type { ProjectDesign, ProjectLightLine } from './types.ts'
import { clamp, type NewId, normaliseLightLine, normaliseOpening } from './values.ts'

type Contour = readonly PlanPoint[]

const MIN_CORNERS = 4
const MAX_CORNERS = 16
const FARTHEST_CORNER_M = 20

const TEXT = {
  furnitureOutside:
    'В новом размере комнаты мебель выйдет за границу. Сначала передвиньте её или выберите больший размер.',
  openingOutside:
    'В новом размере комнаты один из проёмов не помещается. Сначала измените или удалите его.',
  lineOutside:
    'В новом размере комнаты световая линия выйдет за границу. Сначала измените её положение.',
  noNicheWall:
    'В новом контуре нет стены для выбранной ниши. Сначала отключите или переназначьте нишу.',

  noWall: 'Выберите существующую стену контура.',
  tooHigh: (metres: string) => `Проём выше потолка: доступно до ${metres} м.`,
  tooWide: (metres: string) =>
    `Проём не помещается на стене длиной ${metres} м. Измените отступ или ширину.`,
  overlaps: 'Этот проём пересекается с уже добавленным на той же стене. Измените стену или отступ.',
  manyOpenings: `В одном проекте можно добавить до ${PROJECT_LIMITS.openings} окон и дверей.`,

  manyLines: `В одном проекте можно добавить до ${PROJECT_LIMITS.lightLines} световых линий.`,
  lineLeavesRoom: 'Световая линия должна оставаться внутри контура комнаты.',
}

// ---- Size and contour ----

/** What keeps the room from taking this shape; an empty text: nothing does. */
export function roomContentsProblem(
  next: Pick<
    ProjectDesign,
    'contour' | 'height' | 'obstacles' | 'openings' | 'lightLines' | 'curtainNiche'
  >,
): string {
  const { contour, obstacles, openings, lightLines, curtainNiche } = next
  if (!obstacles.every((item) => itemFitsPolygon(item, contour))) return TEXT.furnitureOutside
  if (!openings.every((opening) => openingFits(opening, next))) return TEXT.openingOutside
  if (!lightLines.every((line) => itemFitsPolygon(lightLineFootprint(line), contour)))
    return TEXT.lineOutside
  return curtainNiche && curtainNiche.wallIndex >= contour.length ? TEXT.noNicheWall : ''
}

/** The new corner comes into the middle of the wall that closes the contour. */
export function withNewCorner(contour: Contour): PlanPoint[] {
  const [first, last] = [contour[0], contour.at(-1)]
  if (!first || !last || contour.length >= MAX_CORNERS) return [...contour]
  const middle = (a: number, b: number) => Number(((a + b) / 2).toFixed(1)) || 0
  return [...contour, { x: middle(first.x, last.x), z: middle(first.z, last.z) }]
}

export const withoutCorner = (contour: Contour, index: number): PlanPoint[] =>
  contour.filter((_corner, other) => other !== index || contour.length <= MIN_CORNERS)

export const withMovedCorner = (
  contour: Contour,
  index: number,
  axis: keyof PlanPoint,
  typed: unknown,
): PlanPoint[] =>
  contour.map((corner, other) =>
    other === index
      ? { ...corner, [axis]: toHundredth(clamp(typed, -FARTHEST_CORNER_M, FARTHEST_CORNER_M, 0)) }
      : corner,
  )

// ---- Doors and windows ----

/** Why the opening can't stand where it is asked to; an empty text: it can. */
export function openingProblem(
  opening: ProjectOpening,
  room: Pick<ProjectDesign, 'contour' | 'height' | 'openings'>,
  ignoredId: string | null = null,
): string {
  const { contour, height, openings } = room
  const [start, end] = [
    contour[opening.wallIndex],
    contour[(opening.wallIndex + 1) % contour.length],
  ]
  if (!start || !end) return TEXT.noWall
  const highest = height - OPENING_MARGIN_M
  if (opening.sill + opening.height > highest)
    return TEXT.tooHigh((highest - opening.sill).toFixed(2))
  if (!openingFits(opening, room)) return TEXT.tooWide(dist(start, end).toFixed(2))
  return overlapsOpening(opening, openings, ignoredId) ? TEXT.overlaps : ''
}

/** Replaces the opening that is being edited, or adds another. */
export function withOpening(
  room: Pick<ProjectDesign, 'contour' | 'height' | 'openings'>,
  typed: object,
  { editedId, newId }: Edited,
): Checked<ProjectOpening[]> {
  const { contour, openings } = room
  if (editedId === null && openings.length >= PROJECT_LIMITS.openings)
    return { error: TEXT.manyOpenings }
  const opening = normaliseOpening({ ...typed, id: editedId }, contour, newId)
  // A door stands on the floor, whatever the form still holds.
  if (opening.type === 'door') opening.sill = 0
  const error = openingProblem(opening, room, editedId)
  return error ? { error } : { value: withEntry(openings, opening) }
}

// ---- Light lines ----

export function withLightLine(
  room: Pick<ProjectDesign, 'contour' | 'lightLines'>,
  typed: object,
  { editedId, newId }: Edited,
): Checked<ProjectLightLine[]> {
  const { contour, lightLines } = room
  if (editedId === null && lightLines.length >= PROJECT_LIMITS.lightLines)
    return { error: TEXT.manyLines }
  const line = normaliseLightLine({ ...typed, id: editedId }, newId)
  if (!itemFitsPolygon(lightLineFootprint(line), contour)) return { error: TEXT.lineLeavesRoom }
  // A second press would order the line twice, though it is seen once.
  const isThere = editedId === null && lightLines.some((other) => isSamePlace(other, line))
  return { value: isThere ? lightLines : withEntry(lightLines, line) }
}

const isSamePlace = (one: ProjectLightLine, other: ProjectLightLine) =>
  (['x', 'z', 'length', 'angle'] as const).every((field) => one[field] === other[field])

interface Edited {
  /** Null: a new one is being added. */
  editedId: string | null
  newId: NewId
}

/** Puts the entry into its old place, or at the end. */
export const withEntry = <Entry extends { id: string }>(
  entries: readonly Entry[],
  entry: Entry,
): Entry[] =>
  entries.some(({ id }) => id === entry.id)
    ? entries.map((other) => (other.id === entry.id ? entry : other))
    : [...entries, entry]
