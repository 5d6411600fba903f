// What a photo shows of the room, and the plan in words: English for the analysis, whose wording is
// fixed, Russian for the employee. Left and right are meant as somebody inside the room sees them.

import { clamp } from '../numbers.ts'
import type { PhotoView } from '../three-d-project/types.ts'
import { type Fields, fieldsOf, isNumber, listOf } from '../unknown-values.ts'
import { ANALYSIS_KINDS, isAnalysisKind } from './kinds.ts'
import { AT_THE_WALL_M, normaliseWallLabel, wallFrame, wallLeftIsFrom } from './plan.ts'
import type { AnalysisPlan, PlanOpening, PlanWall } from './types.ts'

/**
 * Tests only the form; whether the plan has such a corner is for the callers to find out.
 */
const CORNER = /^[a-z]{1,2}$/i
/**
 * Not anchored, so a prefix or a suffix such as " (2)" in the file name does no harm.
 */
const WALL_FRAME = /wall_p(\d{1,2})-p(\d{1,2})/i
const OVERVIEW_FRAME = /overview_p(\d{1,2})/i

const OPENING_NAMES: Record<string, string> = {
  door: 'door',
  window: 'window',
  glass_door: 'glass door',
  glass_door_balcony: 'balcony glass door (floor-to-ceiling glass)',
}

const TEXT = {
  unknownView: 'не указано',
  corner: (at: string) => `Обзор из угла ${at}`,
  wall: (from: string, to: string) => `Стена ${from}–${to}`,
  noWall: 'без стены',
  // Russian writes a decimal comma: 1.5 becomes "1,5".
  away: (metres: number) => `, в ${String(metres).replace('.', ',')} м от стены`,
}

const isCorner = (value: unknown): value is string =>
  typeof value === 'string' && CORNER.test(value)

/**
 * Accepts anything and builds a new object with the known fields only. Letters keep their case,
 * and null stands for whatever is no usable view.
 */
export function normalisePhotoView(value: unknown): PhotoView | null {
  const { kind, from, to, at } = fieldsOf(value)
  if (kind === 'wall' && isCorner(from) && isCorner(to) && from !== to) return { kind, from, to }
  return kind === 'corner' && isCorner(at) ? { kind, at } : null
}

/** Frames of a guided walk are named after the corners that they show, counted from 1. */
export function photoViewFromName(name: unknown, labels: readonly string[]): PhotoView | null {
  const text = typeof name === 'string' ? name : ''
  // A number outside the list gives undefined, which normalisePhotoView then refuses; 0 looks up
  // index −1 and ends the same way.
  const labelAt = (number: string | undefined) => labels[Number(number) - 1]
  const wall = WALL_FRAME.exec(text)
  // A name that matches the wall pattern is settled here: with a bad corner it gives null and is
  // not tried as an overview.
  if (wall)
    return normalisePhotoView({ kind: 'wall', from: labelAt(wall[1]), to: labelAt(wall[2]) })
  const overview = OVERVIEW_FRAME.exec(text)
  return overview && normalisePhotoView({ kind: 'corner', at: labelAt(overview[1]) })
}

export function photoViewCaption(value: unknown): string {
  const view = normalisePhotoView(value)
  if (!view) return TEXT.unknownView
  return view.kind === 'corner' ? TEXT.corner(view.at) : TEXT.wall(view.from, view.to)
}

/** The shorter way round the room; of two equal ones the way forward. */
export function viewWalls(
  { from, to }: { from: string; to: string },
  { vertices, walls }: AnalysisPlan,
): PlanWall[] | null {
  const count = vertices.length
  const [start, end] = [from, to].map((name) => vertices.findIndex(({ label }) => label === name))
  // findIndex gives −1 for a label that the plan lacks. Equal corners would make a way of no
  // walls.
  if (start === undefined || end === undefined || start < 0 || end < 0 || start === end) return null
  // Adding count keeps the remainder from going negative: from D to A among four corners it is (0
  // − 3 + 4) % 4 = 1.
  const forward = (end - start + count) % count
  const backward = count - forward
  // The way back is walked forwards from its other end, so walls come in plan order. From B to A,
  // forward is 3 and backward 1, so it starts at A and takes the single wall A–B.
  const [first, length] = forward <= backward ? [start, forward] : [end, backward]
  // Relies on wall number i starting at corner number i; the remainder carries the way past the
  // last corner to the first.
  return Array.from({ length }, (_, step) => walls[(first + step) % count]).filter((wall) => !!wall)
}

/** The line about one photo in the request to the analysis. */
export function photoViewText(
  value: unknown,
  plan: AnalysisPlan,
  number: number | string,
): string | null {
  const view = normalisePhotoView(value)
  if (!view) return null
  if (view.kind === 'corner') {
    // The comparison is exact, so "a" does not find corner A.
    if (!plan.vertices.some(({ label }) => label === view.at)) return null
    return `Photo ${number}: overview taken standing near corner ${view.at}, looking across the room.`
  }
  const { from, to } = view
  const walls = viewWalls(view, plan)
  const [a, b] = [from, to].map((name) => plan.vertices.find(({ label }) => label === name))
  if (!walls || !a || !b) return null
  // With several walls no single one tells where the viewer faces, so their inward directions are
  // added up.
  const inward = walls.reduce(
    (sum, wall) => ({ x: sum.x + wall.inward.x, z: sum.z + wall.inward.z }),
    { x: 0, z: 0 },
  )
  // The sign of this cross product tells on which hand the first corner lies. For A (0, 0), B (3,
  // 0) and inward (0, 1) it is −3, so A is on the left. Swapping the two corners flips the sign as
  // well, so each letter stays at its edge.
  const isFromRight = (a.x - b.x) * inward.z - (a.z - b.z) * inward.x >= 0
  const [right, left] = isFromRight ? [from, to] : [to, from]
  const labels = walls.map(({ label }) => label).join(', ')
  const what =
    walls.length === 1
      ? `wall ${labels}`
      : `the walls from corner ${from} to corner ${to} (${labels}; the photo may show only part of them)`
  return `Photo ${number}: looks at ${what} from inside the room; corner ${right} is towards the RIGHT edge of the photo, corner ${left} towards the LEFT edge.`
}

/**
 * The detour through a number turns "-0.00" into "0.00"; NaN is printed as 0.00, too.
 */
const fmt = (metres: number) => (Number(metres.toFixed(2)) || 0).toFixed(2)

/** The room for the analysis, ahead of the photos. */
export function planPromptText(plan: AnalysisPlan): string {
  const { height, ceilingZones, vertices, walls, openings } = plan
  const zones = ceilingZones.map(
    (zone) => `${zone.id}: ${fmt(zone.height)} m, boundary ${JSON.stringify(zone.boundary ?? [])}`,
  )
  const corners = vertices.map(({ label, x, z }) => `${label} (${fmt(x)}, ${fmt(z)})`)
  const lengths = walls.map(({ label, length }) => `${label} ${fmt(length)} m`)
  // The line on ceiling zones is left out when there are none, while openings keep their line and
  // say unknown.
  return [
    `Ceiling height: ${fmt(height)} m.`,
    ...(zones.length > 0 ? [`Ceiling zones: ${zones.join('; ')}.`] : []),
    `Floor plan corners (top view, coordinates in meters, x and z axes): ${corners.join(', ')}.`,
    `Walls in order around the room: ${lengths.join('; ')}.`,
    `Standing inside the room facing each wall: ${walls.map(endsText).join('; ')}.`,
    `Openings: ${openings.flatMap((opening) => openingText(opening, walls)).join('; ') || 'unknown'}.`,
  ].join('\n')
}

function endsText(wall: PlanWall): string {
  // The label must be joined by this en dash; with a hyphen the second letter would be undefined.
  const [from, to] = wall.label.split('–')
  const [left, right] = wallLeftIsFrom(wall) ? [from, to] : [to, from]
  return `${wall.label} — corner ${left} on the left, ${right} on the right`
}

/**
 * Returns a list so that flatMap can drop an opening whose wall is not on the plan.
 */
function openingText(opening: PlanOpening, walls: readonly PlanWall[]): string[] {
  const wall = walls.find(({ label }) => label === opening.wall)
  if (!wall) return []
  const { length } = wallFrame(wall)
  // Both edges become percents, are mirrored if the wall's first corner is on the right, and are
  // then sorted, because mirroring swaps them: 20 and 46.7 become 80 and 53.3, printed as 53–80.
  const [first, last] = [opening.from, opening.from + opening.width]
    .map((along) => clamp((along / length) * 100, 0, 100))
    .map((percent) => (wallLeftIsFrom(wall) ? percent : 100 - percent))
    .sort((one, other) => one - other)
    .map(Math.round)
  // A type without a name here is printed as it stands. The own-property check keeps words such as
  // "constructor" from finding something inherited.
  const name = Object.hasOwn(OPENING_NAMES, opening.type)
    ? OPENING_NAMES[opening.type]
    : opening.type
  return [
    `${name} on wall ${wall.label}, ${first}–${last} % from its left end, ${fmt(opening.width)} m wide, ${fmt(opening.height)} m high`,
  ]
}

/** What stands at each wall, from left to right, for the employee who checks the list. */
export function describeWalls(
  items: unknown,
  plan: AnalysisPlan,
): { wall: string; text: string }[] {
  const groups = new Map<string, Fields[]>()
  for (const row of listOf(items).map(fieldsOf)) {
    // A wall that cannot be read as a label puts the row into the group without a wall instead of
    // losing it.
    const name = normaliseWallLabel(row.wall) ?? TEXT.noWall
    groups.set(name, [...(groups.get(name) ?? []), row])
  }
  // Names that are not on the plan share the index after the last wall; the stable sort keeps them
  // in the order in which they first appeared.
  const order = (name: string) => {
    const index = plan.walls.findIndex(({ label }) => label === name)
    return index < 0 ? plan.walls.length : index
  }
  // The lists being sorted were built above, so the caller's items keep their order. A row without
  // a start counts as 0 and comes first.
  return [...groups]
    .sort(([one], [other]) => order(one) - order(other))
    .map(([wall, rows]) => ({
      wall,
      text: rows
        .sort((one, other) => numberOr0(one.from) - numberOr0(other.from))
        .map(describeRow)
        .join('; '),
    }))
}

const numberOr0 = (value: unknown) => (isNumber(value) ? value : 0)
const textOf = (value: unknown) => (typeof value === 'string' ? value : '')

function describeRow({ label, kind, colorName, from, to, distance }: Fields) {
  const kindName = isAnalysisKind(kind) ? ANALYSIS_KINDS[kind].label : textOf(kind)
  // An empty colour stays an empty string, so no stray comma appears.
  const color = textOf(colorName) && `, ${colorName}`
  const range = isNumber(from) && isNumber(to) ? ` (${Math.round(from)}–${Math.round(to)} %)` : ''
  // Distances that count as standing at the wall are not mentioned. Others are rounded to 0.1 m:
  // 1.54 gives 15.4, then 15, then 1.5.
  const isAway = isNumber(distance) && distance > AT_THE_WALL_M
  const away = isAway ? TEXT.away(Math.round(distance * 10) / 10) : ''
  return (textOf(label) || kindName).toLowerCase() + color + range + away
}
