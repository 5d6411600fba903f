// All that changes the contour of a room, done by the functions that the page calls. The true corners go along: what
// differs from them on the plan was read wrongly.

import { createMeasurement, edgeKey } from '../../../src/core/contour-measurement/index.ts'
import { createSketch } from '../../../src/core/contour-sketch/index.ts'
import type { ContourSketch } from '../../../src/core/contour-sketch/types.ts'
import type { EstimateRoom } from '../../../src/core/estimate-model/types.ts'
import {
  applyCornerNotch,
  applyEdgeArc,
  applyEdgeFeature,
  chamferCorner,
  contourOrientation,
  filletCorner,
  uniqueIdPrefix,
} from '../../../src/core/measurement-plan/index.ts'
import type { ContourVertex } from '../../../src/core/measurement-plan/types.ts'
import { rectangleDimsFromRoom } from '../../../src/pages/estimate/facts.ts'
import { applyDictation } from '../../../src/pages/estimate/rooms/dictation.ts'
import type { RoomDom, SizeField } from '../../../src/pages/estimate/rooms/room-dom.ts'
import { filled } from '../../../src/pages/estimate/rooms/sample-room.ts'
import { addArcAction } from '../../../src/pages/estimate/rooms/shape/arcs.ts'
import { rectangleTexts } from '../../../src/pages/estimate/rooms/shape/changed-shape.ts'
import type { CornerOperationForm } from '../../../src/pages/estimate/rooms/shape/corner-preview.ts'
import { applyCornerOperationAction } from '../../../src/pages/estimate/rooms/shape/corners.ts'
import { takeDrawing } from '../../../src/pages/estimate/rooms/shape/drawing.ts'
import { addNotchAction } from '../../../src/pages/estimate/rooms/shape/notches.ts'
import { addEdgeFeatureAction } from '../../../src/pages/estimate/rooms/shape/side-niches.ts'
import { wireSizeField } from '../../../src/pages/estimate/rooms/shape/size-entry.ts'
import { solveDrawing } from '../../../src/pages/estimate/rooms/shape/solved-drawing.ts'
import { undoContourAction } from '../../../src/pages/estimate/rooms/shape/undo.ts'
import { type ContourSnapshot, state } from '../../../src/pages/estimate/state.ts'
import type { Drawing } from '../../../src/widgets/contour-editor/state.ts'
import { hasRoomFor, type Thing, wallAt } from './things.ts'

/**
 * The acts change a world in place. `corners` and the contour in `room` run in step, corner for
 * corner: wall n goes from corner n to the next one, and the last wall back to corner 0. An act
 * that changes one without the other breaks the later ones.
 */
export interface World {
  /**
   * Gives numbers from 0 up to, but not including, 1. A 1 would carry `pick` past the end of its
   * list.
   */
  random: () => number
  /** The share of lengths that are read wrongly. */
  slips: number
  room: EstimateRoom
  /** Where the corners of the room's contour truly are. */
  corners: ContourVertex[]
  /**
   * The acts only read these, to refuse a change that would leave a thing without its place or its
   * walls.
   */
  things: Thing[]
  /** The true corners of each drawing, and of the contour before each change. */
  drawn: WeakMap<ContourSketch, ContourVertex[]>
  /**
   * Found by the snapshot object itself, not by its contents; undoing a change takes the true
   * corners from here.
   */
  former: WeakMap<ContourSnapshot, ContourVertex[]>
}

/** The room has no place for what was to be done, or not the shape. */
export class Impossible extends Error {}

/**
 * With eight items, 0.99 gives index 7. An empty list gives undefined, whatever the type says.
 */
export const pick = <Item>(random: () => number, list: readonly Item[]): Item =>
  list[Math.floor(random() * list.length)] as Item

/** In whole centimetres. */
export const between = (random: () => number, fromMm: number, toMm: number) =>
  fromMm + 10 * Math.floor((random() * (toMm - fromMm)) / 10)

/**
 * The straight distance between the two ends, in whole millimetres, also where the wall is an arc.
 */
function lengthMm(corners: ContourVertex[], wall: number): number {
  const [from, to] = wallAt(corners, wall)
  return Math.round(Math.hypot(to.xMm - from.xMm, to.yMm - from.yMm))
}

/** What somebody reads on the tape. */
function readMm({ random, slips }: World, trueMm: number): number {
  // With `slips` at 0 no reading slips, with 1 each does. The second random number is drawn only
  // for a slip.
  const slipMm = random() < slips ? pick(random, [-300, -200, -100, -50, 50, 100, 200, 300]) : 0
  // Even a good reading is up to 1 mm off. The lower bound keeps a short wall positive: 250 mm
  // with a slip of −300 reads as 100.
  return Math.max(100, trueMm + slipMm + Math.round(2 * random() - 1))
}

/**
 * Written with a decimal comma, as it is typed: 1234 mm becomes "123,4", and 1230 mm "123".
 */
const inCm = (mm: number) => String(mm / 10).replace('.', ',')

// --- Drawn with a finger

const square = { rightAngle: true, confirmed: true } as const
/**
 * Counts on through all worlds in this module, so no two drawn points share an id, and `draw` can
 * name the next free number.
 */
let points = 0

/**
 * Takes over the place only. The new id makes it another corner to the drawing, even where the old
 * one stood.
 */
function drawnPoint({ xMm, yMm }: ContourVertex): ContourVertex {
  points += 1
  return { id: `p${points}`, xMm, yMm }
}

/** The corners of the room's drawing. Where it has none, the room is drawn as it is. */
function drawnCorners({ room, drawn, corners }: World): ContourVertex[] {
  // Undefined if the room has no sketch, or one that `draw` did not record. A recorded drawing
  // wins over the present contour, which may have been changed in the card since.
  const former = room.contourSketch && drawn.get(room.contourSketch)
  const isSquare = corners.every((_corner, index) => {
    const [from, to] = wallAt(corners, index)
    return !corners[index]?.arc && (from.xMm === to.xMm || from.yMm === to.yMm)
  })
  if (!former && !isSquare) throw new Impossible()
  return former ?? corners.map(drawnPoint)
}

/** Changes the drawing to these corners, measures what has changed, and presses "Готово". */
export function draw(world: World, corners: ContourVertex[]) {
  // Lengths are read off the true corners, so the drawing may be wrong while `corners` stay right.
  // The sketch itself always gets the true shape.
  const { room, random, drawn } = world
  const opened = {
    sketch: room.contourSketch ?? createSketch(),
    measurement: room.contourMeasurement ?? createMeasurement(),
  }
  // Decided once, outside `measure`, so that a second attempt keeps or renews the old lengths just
  // as the first did.
  const isMeasuredAgain = random() < 0.3
  const measure = (slips: number, isWhole: boolean): Drawing => {
    const sides = corners.map(({ id }, wall) => {
      // The key is made of the ids at both ends. A wall with a new point at either end has no
      // former length and is measured afresh.
      const key = edgeKey(id, corners[(wall + 1) % corners.length]?.id ?? '')
      const [trueMm, former] = [lengthMm(corners, wall), opened.measurement.edges[key]]
      // A former length stays if it is less than 5 mm off: 3001 for a true 3000 is kept, while
      // 3050, a slip, is measured again.
      const isKept = former && !isMeasuredAgain && Math.abs(former.lengthMm - trueMm) < 5
      const measured = {
        lengthMm: readMm({ ...world, slips }, trueMm),
        source: 'measured',
      } as const
      const [from, to] = wallAt(corners, wall)
      return { key, length: isKept ? former : measured, isAcross: from.xMm === to.xMm }
    })
    // One side of each direction follows from the others.
    const spare = [true, false].map((way) => sides.findLast(({ isAcross }) => isAcross === way))
    // A rectangle gets four lengths when whole, otherwise two. Only the surplus lengths can
    // contradict the others, so a slip among the two goes unnoticed.
    const typed = sides.filter((side) => isWhole || !spare.includes(side))
    return {
      sketch: {
        points: corners.map(({ id, xMm, yMm }) => ({ id, x: xMm / 20, y: yMm / 20 })),
        closed: true,
        nextSeq: points + 1,
      },
      measurement: {
        edges: Object.fromEntries(typed.map(({ key, length }) => [key, length])),
        angles: Object.fromEntries(corners.map(({ id }) => [id, square])),
        confirmed: true,
      },
    }
  }
  // The second attempt has no slips and leaves out the spare sides, so that nothing new in it can
  // contradict the rest.
  const first = measure(world.slips, random() < 0.5)
  // Lengths that contradict each other are taken again.
  const drawing = solveDrawing(first) ? first : measure(0, false)
  // Held from before the drawing is taken: a new array afterwards is the sign that the page has
  // changed the contour. Otherwise the true corners must stay with the old one.
  const { vertices } = room.measurement
  // Recorded even if the contour stays as it was, since the room may hold this sketch all the same
  // and the next act draws on from it.
  drawn.set(drawing.sketch, corners)
  takeDrawing(room, opened, drawing)
  if (room.measurement.vertices !== vertices) world.corners = corners
}

/** `kept`: which of the step's three points is the one that was the corner; −1: none. */
const drawStep = (kept: number) => (world: World) => {
  // Starts from the corners of the drawing, whose ids the sketch knows, and not from those of the
  // contour.
  const corners = drawnCorners(world)
  const { corner, changed } = cutCorner(world, corners, applyCornerNotch)
  const stepped = changed.map((point, index) => {
    if (index < corner || index > corner + 2) return point
    const { id } = drawnPoint(point)
    // With corner 2 and `kept` 1, points 2, 3 and 4 are the step and point 3 bears the old id.
    // With −1 no index fits, and all three are new.
    return { ...point, id: index === corner + kept ? (corners[corner]?.id ?? id) : id }
  })
  // The drawing begins with the same point as before, or else with the next one that it has kept.
  const first = corners.find(({ id }) => stepped.some((point) => point.id === id))
  // If corner 0 of a rectangle gives way to three new points, the old corner 1 now stands at index
  // 3, and the drawing runs 3, 4, 5, 0, 1, 2.
  const start = stepped.findIndex(({ id }) => id === first?.id)
  draw(world, [...stepped.slice(start), ...stepped.slice(0, start)])
}

// --- Typed in the card

interface Cut {
  /**
   * Measured from the corner back along the wall that arrives at it; `alongNextMm` goes forward
   * along the wall that leaves it.
   */
  alongPrevMm: number
  alongNextMm: number
  idPrefix: string
}

/** Chooses a corner and how much of it goes, so that everything keeps its place beside that. */
function cutCorner(
  { random, things }: World,
  corners: ContourVertex[],
  change: (corners: ContourVertex[], corner: number, cut: Cut) => ContourVertex[],
) {
  const corner = Math.floor(random() * corners.length)
  const before = (corner + corners.length - 1) % corners.length
  const [[from, at], [, to]] = [wallAt(corners, before), wallAt(corners, corner)]
  // The cross product of the two walls. Divided by the product of their lengths it is the sine of
  // the turn, 1 at a right angle.
  const turn = (at.xMm - from.xMm) * (to.yMm - at.yMm) - (at.yMm - from.yMm) * (to.xMm - at.xMm)
  const squareTurn = lengthMm(corners, before) * lengthMm(corners, corner)
  const isStraight = !corners[before]?.arc && !corners[corner]?.arc
  // Lets through turns of about 64° to 116° that go the same way round as the contour. A turn of
  // 45° gives 0.71 and is refused, as is a corner that points inwards.
  if (!isStraight || turn * contourOrientation(corners) < 0.9 * squareTurn) throw new Impossible()
  // At least 300 mm of either wall must remain. Walls of 1200 and 2000 mm allow 900 for both legs,
  // as the shorter one decides.
  const wallsMm = [before, corner].map((wall) => lengthMm(corners, wall) - 300)
  // Tries ever smaller cuts, as a smaller one may spare a pipe that a larger one would hit. The
  // last round gives legs of 150 to 190 mm.
  for (const mostMm of [1000, 800, 600, 400, 200]) {
    const [alongPrevMm, alongNextMm] = [between(random, 150, mostMm), between(random, 150, mostMm)]
    if (Math.max(alongPrevMm, alongNextMm) > Math.min(...wallsMm)) continue
    const cut = { alongPrevMm, alongNextMm, idPrefix: uniqueIdPrefix(corners) }
    const changed = change(corners, corner, cut)
    if (hasRoomFor(things, changed)) return { corner, cut, changed }
  }
  // Nothing has been changed yet, neither the room nor the true corners, so the caller may simply
  // go on to another act.
  throw new Impossible()
}

/** Reads as a form whose fields hold these texts, and in which a refusal finds no place to be shown. */
const formOf = <Form>(texts: Record<string, string>, others: Partial<Form> = {}) => {
  const fields = Object.entries(texts).map(([name, value]) => [name, { value, closest() {} }])
  return filled<Form>({}, { ...Object.fromEntries(fields), ...others })
}

/** The true corners follow, unless the page has refused the change. */
function follow(world: World, changed: ContourVertex[]) {
  // A step turns one corner into three, so a rectangle that took it has six. If the count still
  // differs from the true one, the page has refused, and the true corners stay.
  if (world.room.measurement.vertices.length !== changed.length) throw new Impossible()
  world.corners = changed
}

const typeCorner = (mode: 'chamfer' | 'fillet') => (world: World) => {
  // The true contour gets the same legs and radius as the form below. The radius stands in both
  // places and must be changed in both, or plan and truth drift apart.
  const { corner, cut, changed } = cutCorner(world, world.corners, (corners, index, legs) =>
    mode === 'chamfer'
      ? chamferCorner(corners, index, legs)
      : filletCorner(corners, index, { ...legs, radiusMm: Math.min(legs.alongPrevMm, 500) }),
  )
  const texts = {
    cornerSelect: String(corner),
    alongPrevInput: inCm(cut.alongPrevMm),
    alongNextInput: inCm(cut.alongNextMm),
    radiusInput: inCm(Math.min(cut.alongPrevMm, 500)),
  }
  applyCornerOperationAction(
    world.room,
    formOf<CornerOperationForm>(texts, { mode, chamferBy: 'legs', refresh() {} }),
  )
  follow(world, changed)
}

/**
 * Goes by the corners of the contour, as the card does, where `drawStep` goes by those of the
 * drawing.
 */
function typeStep(world: World) {
  const { corner, cut, changed } = cutCorner(world, world.corners, applyCornerNotch)
  const texts = {
    cornerSelect: String(corner),
    alongPrevInput: inCm(cut.alongPrevMm),
    alongNextInput: inCm(cut.alongNextMm),
  }
  addNotchAction(world.room, formOf(texts))
  follow(world, changed)
}

/** A niche, a bump or an arc in a wall; half of them begin in its corner. */
const typeOnWall = (kind: 'notch' | 'bump' | 'arc') => (world: World) => {
  const { random, corners, room, things } = world
  const wall = Math.floor(random() * corners.length)
  // For wall 0 the index −1 reaches the last corner, so the wall before it is looked at there too.
  const isBesideArc = [wall - 1, wall].some((index) => corners.at(index)?.arc)
  // The offset goes up to 790 mm and the width is 600, so at least 410 mm of the wall remain
  // behind the shape.
  if (isBesideArc || lengthMm(corners, wall) < 1800) throw new Impossible()
  const offsetFromStartMm = random() < 0.5 ? 0 : between(random, 200, 800)
  const [widthMm, depthMm] = [600, between(random, 100, 300)]
  const shape = { offsetFromStartMm, idPrefix: uniqueIdPrefix(corners) }
  const changed =
    kind === 'arc'
      ? applyEdgeArc(corners, wall, { ...shape, chordMm: widthMm, sagittaMm: depthMm, side: 'out' })
      : applyEdgeFeature(corners, wall, { ...shape, widthMm, depthMm, kind })
  // Asked before the page is called, so that a refusal leaves the room untouched.
  if (!hasRoomFor(things, changed)) throw new Impossible()
  const [offset = '', width = '', depth = ''] = [offsetFromStartMm, widthMm, depthMm].map(inCm)
  if (kind === 'arc')
    addArcAction(
      room,
      formOf({
        arcWallSelect: `${wall}:f`,
        arcSideSelect: 'out',
        arcOffsetInput: offset,
        arcChordInput: width,
        arcSagittaInput: depth,
      }),
    )
  else
    addEdgeFeatureAction(
      room,
      formOf({
        edgeSelect: String(wall),
        edgeKindSelect: kind,
        edgeOffsetInput: offset,
        edgeWidthInput: width,
        edgeDepthInput: depth,
      }),
    )
  follow(world, changed)
}

// --- Length and width

function typeSize(world: World) {
  const { room, random, corners } = world
  if (!rectangleDimsFromRoom(room)) throw new Impossible()
  const wall = pick(random, [0, 1])
  const trueMm = lengthMm(corners, wall)
  // The first reading surely slips, the second only as often as others do. In three cases of ten
  // the wrong one is typed first and then replaced.
  const [slip, text] = [1, world.slips].map((slips) => inCm(readMm({ ...world, slips }, trueMm)))
  const texts = random() < 0.3 ? [slip, text] : [text]
  // The true corners are left alone: a typed size alters what was read, not the room.
  typeInto(room, wall === 0 ? 'lengthInput' : 'widthInput', texts as string[])
}

/** Enters the field, types each text over the one before, letter by letter, and goes on to the next field. */
function typeInto(room: EstimateRoom, field: SizeField, texts: string[]) {
  // Just enough of an input for `wireSizeField` to listen to, with no document around it.
  const fieldOf = (value = '') =>
    Object.assign(new EventTarget(), { value, classList: { toggle() {} } })
  const [length, width] = rectangleTexts(room)
  const fields = {
    lengthInput: fieldOf(length),
    widthInput: fieldOf(width),
    diameterInput: fieldOf(),
  }
  const dom = { ...fields, room, confirmBadge: {}, refreshShapeForms() {} } as unknown as RoomDom
  const next = field === 'lengthInput' ? 'widthInput' : 'lengthInput'
  for (const one of [field, next] as const)
    wireSizeField(dom[one], one, (action) => () => action(room, dom))
  fields[field].dispatchEvent(new Event('focus'))
  for (const text of texts)
    for (let end = 1; end <= text.length; end += 1) {
      // The page hears of half-typed sizes too: "123,4" arrives as "1", "12", "123", "123," and
      // "123,4".
      fields[field].value = text.slice(0, end)
      fields[field].dispatchEvent(new Event('input'))
    }
  // Both fields are wired because going on to the next one is part of the entry.
  fields[next].dispatchEvent(new Event('focus'))
}

function dictate(world: World) {
  const { room, corners } = world
  if (!rectangleDimsFromRoom(room)) throw new Impossible()
  const { corner: cornerIndex, cut, changed } = cutCorner(world, corners, applyCornerNotch)
  const [length = 0, width = 0] = [0, 1].map((wall) => readMm(world, lengthMm(corners, wall)))
  // The page gets only the id here, so it must be able to find this very room by it. The sizes
  // come first, as the step is cut from that rectangle.
  applyDictation(room.id, [
    { key: 'rectangle', value: { lengthMm: length, widthMm: width } },
    { key: 'cornerNotch', value: { cornerIndex, ...cut } },
  ])
  follow(world, changed)
}

/**
 * An act either changes the world or throws `Impossible`, which says that it did not suit this
 * room and not that the page failed.
 */
export const ACTS: Record<string, (world: World) => void> = {
  'lengths drawn again': (world) => draw(world, drawnCorners(world)),
  'step drawn, beginning in the old corner': drawStep(0),
  'step drawn, the old corner inside': drawStep(1),
  'step drawn, ending in the old corner': drawStep(2),
  'step drawn with new corners': drawStep(-1),
  'first corner drawn anew': (world) => {
    // The new point goes to the end, so the drawing begins with the former second corner. The two
    // walls that meet at the new point lose their lengths; the others may keep theirs.
    const [first, ...others] = drawnCorners(world)
    if (first) draw(world, [...others, drawnPoint(first)])
  },
  'drawn from scratch': (world) => draw(world, drawnCorners(world).map(drawnPoint)),
  'size typed': typeSize,
  'sizes and a step dictated': dictate,
  'step typed': typeStep,
  'corner cut off': typeCorner('chamfer'),
  'corner rounded': typeCorner('fillet'),
  niche: typeOnWall('notch'),
  bump: typeOnWall('bump'),
  arc: typeOnWall('arc'),
  undo: (world) => {
    // Must be read before the undoing, which is expected to take this snapshot off the list.
    const last = state.roomUndo.get(world.room.id)?.at(-1)
    const corners = last && world.former.get(last)
    if (!corners) throw new Impossible()
    undoContourAction(world.room)
    world.corners = corners
  },
}
