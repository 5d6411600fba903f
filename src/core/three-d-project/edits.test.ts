/*
 * Checks the edits that a user makes to a design: corners, openings, light lines and furniture,
 * each tried on a room of 5 × 4 m unless a test brings its own. The edits return a new value and
 * leave the design as it was, so the tests chain them by building another design from the result.
 * Adding and changing answer with a value or an error text, while moving furniture answers with
 * the item where it came to stand. The errors are matched by the part of the text that tells one
 * reason from another.
 */
import { describe, expect, test } from 'vitest'
import type { ProjectItem } from '../furniture-shapes/index.ts'
import { toMillimetre } from '../numbers.ts'
import { built, level, vertices } from '../room-spec/sample-rooms.ts'
import { linkedProjectGeometry } from '../three-d-room/index.ts'
import {
  changedItem,
  movedItem,
  newItem,
  newProjectDesign,
  normaliseClientObstacle,
  onMillimetres,
  type ProjectDesign,
  pulledItem,
  rectangleContour,
  roomContentsProblem,
  type TypedItem,
  templateWithFronts,
  wasStopped,
  withLightLine,
  withMovedCorner,
  withNewCorner,
  withOpening,
  withoutCorner,
} from './index.ts'

/**
 * Counts on through the whole file, so two things made in different tests never share an id.
 */
let ids = 0
const newId = () => `00000000-0000-4000-8000-${String(++ids).padStart(12, '0')}`
const thing = (fields: object) => normaliseClientObstacle(fields, newId)
/** 5 × 4 m, 2.7 m high. */
const design = (fields: Partial<ProjectDesign> = {}): ProjectDesign => ({
  ...newProjectDesign(),
  ...fields,
})
/**
 * No edited id means that the opening or line is new; with an id, the one that bears it is
 * replaced.
 */
const adding = { editedId: null, newId }

describe('a smaller room', () => {
  const window = { type: 'window', offset: 1, wallIndex: 0 }
  // Placed in the full-sized room first, where they fit, and then put into a smaller one without
  // being checked again.
  const openings = withOpening(design(), window, adding).value ?? []
  const lightLines = withLightLine(design(), { length: 3 }, adding).value ?? []
  const obstacles = [thing({ type: 'sofa' })]
  const curtainNiche = { wallIndex: 6, depth: 0.15, drop: 0.08 }
  const contour = rectangleContour(1.5, 1.5)

  // Only one problem is told at a time, furniture before openings and openings before light lines,
  // so each case leaves out what the case before it reported. The niche names wall 6, which a room
  // of four corners doesn't have. An empty text means that everything fits.
  test.each<[string, Partial<ProjectDesign>, RegExp]>([
    [
      'everything in it',
      { contour, obstacles, openings, lightLines, curtainNiche },
      /^В .+ мебель/,
    ],
    ['a window', { contour, openings, lightLines }, /один из проёмов/],
    ['a window up to the old ceiling', { height: 2.1, openings }, /один из проёмов/],
    ['a light line', { contour, lightLines }, /световая линия/],
    ['a niche at a wall that goes', { contour, curtainNiche }, /нет стены/],
    ['nothing in the way', { contour, height: 2 }, /^$/],
  ])('with %s', (_what, fields, problem) =>
    expect(roomContentsProblem(design(fields))).toMatch(problem),
  )
})

test('corners are added between the ends, moved as typed, and never fewer than four', () => {
  const five = withNewCorner(rectangleContour(5, 4.3))
  // The new corner comes last, halfway between the last corner (-2.5, 2.15) and the first (-2.5,
  // -2.15), so the contour keeps its shape until the corner is moved.
  expect(five.at(-1)).toEqual({ x: -2.5, z: 0 })
  expect(withoutCorner(five, 4)).toEqual(rectangleContour(5, 4.3))
  expect(withoutCorner(rectangleContour(5, 4), 1)).toHaveLength(4)
  // Typed text is brought within limits instead of refused: 25 becomes 20, and an empty field
  // counts as 0.
  expect(withMovedCorner(five, 1, 'x', '25')[1]).toEqual({ x: 20, z: -2.15 })
  expect(withMovedCorner(five, 1, 'x', '')[1]?.x).toBe(0)
  expect(withMovedCorner(five, 1, 'x', '3.127')[1]?.x).toBe(3.13) // As it will be stored.
  // Sixteen corners are the most; adding another gives back the same contour.
  const sixteen = Array.from({ length: 16 }, (_, x) => ({ x, z: 0 }))
  expect(withNewCorner(sixteen)).toEqual(sixteen)
})

describe('doors and windows', () => {
  // Five centimetres must stay free above a window and beside it. In a room of 2.1 m a sill at 0.9
  // leaves 2.1 - 0.9 - 0.05 = 1.15 m. An offset of 0.6 is refused and 0.65 accepted. Wall 9 isn't
  // an error in itself: it is taken for one of the 4 m walls, as the length in the answer shows.
  test.each<[string, object, Partial<ProjectDesign>, RegExp | null]>([
    ['too high', { sill: 0.9, height: 1.2 }, { height: 2.1 }, /до 1\.15 м/],
    ['over the corner', { offset: 0.6 }, {}, /длиной 5\.00 м/],
    ['five centimetres from it', { offset: 0.65 }, {}, null],
    ['at a wall of no room', { wallIndex: 9, offset: 0.6 }, {}, /длиной 4\.00 м/],
  ])('a window %s', (_what, typed, room, problem) => {
    const { error } = withOpening(design(room), typed, adding)
    if (problem) expect(error).toMatch(problem)
    else expect(error).toBeUndefined()
  })

  test('may touch, may not overlap, and never stand in their own way', () => {
    const openings = withOpening(design(), { offset: 1 }, adding).value ?? []
    const room = design({ openings })
    expect(withOpening(room, { offset: 2.1 }, adding).error).toMatch(/пересекается/)
    expect(withOpening(room, { offset: 2.25 }, adding).value).toHaveLength(2)
    const editedId = openings[0]?.id ?? ''
    // The door overlaps the window's old place, which doesn't count because it is the one being
    // edited. It keeps the id, and the typed sill of 1 becomes 0, as a door stands on the floor.
    const door = { type: 'door', offset: 1.2, sill: 1 }
    expect(withOpening(room, door, { editedId, newId }).value).toEqual([
      { id: editedId, type: 'door', wallIndex: 0, offset: 1.2, width: 0.9, height: 2.1, sill: 0 },
    ])
  })

  test('a thirteenth is refused, a change of the twelfth is not', () => {
    // Each call makes an opening with a new id. The walls are numbered from 1, which keeps wall 0
    // free for the default place used below.
    const one = (index: number) => ({
      ...withOpening(design(), {}, adding).value?.[0],
      wallIndex: index,
    })
    const openings = Array.from({ length: 12 }, (_, index) =>
      one(index + 1),
    ) as ProjectDesign['openings']
    const room = design({ openings })
    expect(withOpening(room, {}, adding).error).toMatch(/до 12 окон/)
    const editedId = openings[11]?.id ?? ''
    // Replacing leaves the number at twelve, so the limit doesn't apply, and the changed opening
    // keeps its position in the list.
    expect(withOpening(room, {}, { editedId, newId }).value?.[11]).toMatchObject({ wallIndex: 0 })
  })
})

test('a light line stays in the room, whatever else is in its way', () => {
  const room = design({ obstacles: [thing({ type: 'box' })] })
  // A line of 5 m just fits the room's width of 5 m. Turned by 90 degrees it would need 5 m where
  // there are only 4.
  expect(withLightLine(room, { length: 5 }, adding).error).toBeUndefined()
  expect(withLightLine(room, { length: 5, angle: 90 }, adding).error).toMatch(/внутри контура/)
})

test('a second press adds no second light line in the same place, but an edited one may come there', () => {
  const once = withLightLine(design(), { length: 3 }, adding).value ?? []
  const room = design({ lightLines: once })
  // The list comes back unchanged and without an error, so a double press goes unnoticed.
  expect(withLightLine(room, { length: 3 }, adding).value).toEqual(once)
  const lightLines = withLightLine(room, { length: 3, z: 1 }, adding).value ?? []
  const editedId = lightLines[1]?.id ?? ''
  // The second line is brought from z = 1 onto the first one. That is allowed, and the two then
  // differ only in their ids.
  const edited = withLightLine(design({ lightLines }), { length: 3 }, { editedId, newId })
  expect(edited.value).toEqual([...once, { ...once[0], id: editedId }])
})

describe('furniture is moved', () => {
  const chest = thing({ type: 'sideboard', x: 1.8 }) // 1.2 m wide: it touches the wall at 1.9.
  // Hangs across the room, so a quarter turn at z = 1.5 would push its end through the wall at z =
  // 2. The move is then refused as a whole: neither the new z nor the turn is kept.
  const shelf = thing({ type: 'kitchen_wall', z: 1 })
  test.each([
    ['freely', chest, { x: -1.004, z: 0.5 }, { x: -1, z: 0.5 }],
    ['up to the wall', chest, { x: 2.05, z: 0 }, { x: 1.9, z: 0 }],
    ['however far it is pulled', chest, { x: 90, z: 0 }, { x: 1.9, z: 0 }],
    ['turned', chest, { x: 1.8, z: 0, rotationY: 270 }, { x: 1.8, rotationY: -90 }],
    ['but not turned into a wall', shelf, { x: 0, z: 1.5, rotationY: 90 }, { z: 1, rotationY: 0 }],
  ])('%s', (_what, item, place, stands) =>
    expect(movedItem(design(), item, place)).toMatchObject(stands),
  )

  test('and says when a wall has stopped it', () => {
    const place = { x: 2.05, z: 0 }
    // Compares the place reached with the place asked for: 1.9 against 2.05 is a stop, 1 against 1
    // is not.
    expect(wasStopped(movedItem(design(), chest, place), place)).toBe(true)
    expect(wasStopped(movedItem(design(), chest, { x: 1, z: 0 }), { x: 1, z: 0 })).toBe(false)
  })

  test('and goes on along that wall, or turns there', () => {
    // A free place is rounded, as -1.004 became -1 above, but a stop keeps its millimetres. Half
    // the chest is 0.6, so it halts at 2.507 - 0.6 = 1.907. Rounded to 1.91 its side would be at
    // 2.51, inside the wall, and it could no longer slide or turn there.
    const contour = rectangleContour(5, 4).map(({ x, z }) => ({ x: x * 1.0028, z })) // The wall is at 2.507.
    const room = design({ contour })
    const stopped = movedItem(room, chest, { x: 9, z: 0 })
    expect(stopped.x).toBe(1.907)
    const { x, rotationY } = stopped
    expect(movedItem(room, stopped, { x, z: 0.5 })).toMatchObject({ x, z: 0.5, rotationY })
    expect(movedItem(room, stopped, { x, z: 0, rotationY: 180 })).toMatchObject({ x, z: 0 })
    // A half turn is stored as -180, just as 270 becomes -90.
    expect(movedItem(room, stopped, { x, z: 0, rotationY: 180 }).rotationY).toBe(-180)
  })

  // The chest's back already touches the wall at z = -2. A hand that pulls into the wall still
  // moves it sideways: the x of the hand is taken and z stays at -1.775. In the corner both
  // directions are blocked and it stays where it is.
  test.each([
    ['a few degrees into it', 0, { x: 1, z: -1.8 }, { x: 1, z: -1.775 }],
    ['nearly straight into it', 0, { x: 0.1, z: -9 }, { x: 0.1, z: -1.775 }],
    ['away from it', 0, { x: 0.5, z: -1 }, { x: 0.5, z: -1 }],
    ['into the corner', 1.9, { x: 9, z: -9 }, { x: 1.9, z: -1.775 }],
  ])('at a wall the hand leads it on, %s', (_where, x, hand, stands) => {
    const atWall = { ...chest, x, z: -1.775 }
    expect(pulledItem(design(), atWall, hand)).toMatchObject(stands)
  })

  test('along a slanted wall', () => {
    const contour = [
      { x: 0, z: 0 },
      { x: 4, z: 0 },
      { x: 0, z: 4 },
    ]
    const chair = thing({ type: 'chair', x: 1, z: 1 })
    const room = design({ contour })
    // The slanted wall is the line x + z = 4. The chair meets it with a corner, which lies 0.5
    // further along x + z than its middle, so it stops at 3.5.
    const stopped = movedItem(room, chair, { x: 3, z: 1.01 })
    expect(stopped.x + stopped.z).toBeCloseTo(3.5, 3)
    // The stop is on no whole millimetre at first. Rounding must not push the chair into the wall,
    // so the sum is checked again, now to within 5 mm.
    const { x, z } = onMillimetres(room, stopped)
    expect([x, z]).toEqual([x, z].map(toMillimetre))
    expect(x + z).toBeCloseTo(3.5, 2)
  })
})

test('furniture is changed within the room and under the ceiling', () => {
  const cabinet = thing({ type: 'kitchen_wall', templateId: 'oak' })
  const change = (typed: object) => changedItem(design(), cabinet, typed, newId)
  // Typed values are texts: an empty width counts as 0 and is raised to the least width of 0.2.
  expect(change({ rotationY: '270', width: '' }).value).toMatchObject({
    rotationY: -90,
    width: 0.2,
  })
  expect(change({ elevation: '2.1' }).error).toMatch(/внутри контура/)
  expect(change({ elevation: '0', height: '6' }).value).toMatchObject({ height: 6 })

  const glass = { ...cabinet, templateId: templateWithFronts(cabinet, true) }
  expect(templateWithFronts(cabinet, false)).toBe('oak')
  // Switching the fronts on has replaced 'oak', and the item doesn't remember it, so switching
  // them off leaves no template.
  expect(templateWithFronts(glass, false)).toBe(null)
})

test('a wall cupboard up to a ceiling that was measured lower ends there once it is moved or changed', () => {
  // Its top is at 1.8 + 0.9 = 2.7 m, the old ceiling. Under 2.67 m there is room for 0.87 m, and
  // the height is cut to that even when 0.9 is typed again.
  const cupboard = thing({ type: 'kitchen_wall', elevation: 1.8, height: 0.9 })
  const lower = design({ height: 2.67 })
  const place = { x: 1, z: 0.5 }
  expect(movedItem(lower, cupboard, place)).toMatchObject({ ...place, height: 0.87 })
  expect(pulledItem(lower, cupboard, place)).toMatchObject({ ...place, height: 0.87 })
  const typed = { color: '#123456', height: '0.9' }
  expect(changedItem(lower, cupboard, typed, newId).value).toMatchObject({ ...typed, height: 0.87 })
  // Only 0.15 m would be left above 1.8 m, too little for a cupboard. A move then gives back the
  // item as it was, and a change is refused.
  const tooLow = design({ height: 1.95 })
  expect(movedItem(tooLow, cupboard, place)).toEqual(cupboard)
  expect(changedItem(tooLow, cupboard, typed, newId).error).toMatch(/внутри контура/)
})

test('a wall cupboard that is moved to a lower ceiling stops there at its full height', () => {
  const roomSpec = built({
    measurement: { vertices: vertices('0 0, 4000 0, 4000 3000, 0 3000'), heightMm: 2700 },
    ceilingZones: [level('low', 2400, '2200 0, 4000 0, 4000 3000, 2200 3000')],
  })
  const room = { ...design(), ...linkedProjectGeometry(roomSpec), roomSpec }
  const cupboard = thing({
    type: 'kitchen_wall',
    x: 1,
    z: 1,
    width: 1,
    elevation: 1.8,
    height: 0.9,
  })
  // At x = 3 the ceiling is 2.4 m, but the cupboard isn't cut to fit, unlike under a ceiling that
  // is lower everywhere. It stops before the step at 2.2: half its width is 0.5, so its middle
  // ends at 1.699, a millimetre short of 1.7. The second move starts from there and must change
  // nothing.
  const moved = (item: ProjectItem) => onMillimetres(room, movedItem(room, item, { x: 3, z: 1 }))
  expect(moved(moved(cupboard))).toEqual({ ...cupboard, x: 1.699 })
})

describe('new furniture', () => {
  const wardrobe: TypedItem = {
    type: 'wardrobe',
    x: '',
    z: '',
    width: '1.2',
    depth: '0.6',
    height: '2.4',
  }
  const inTheMiddle = [thing({ type: 'wardrobe' })]
  // Empty coordinates ask for a search, which also tries a quarter turn: in a room 0.7 m wide the
  // 1.2 m side doesn't fit across, but the 0.6 m depth does. In a room of 1 × 1 m neither way
  // fits. A typed place is taken as it is or refused, never shifted to a free one.
  test.each<[string, Partial<TypedItem>, Partial<ProjectDesign>, object | RegExp]>([
    ['stands in the middle', {}, {}, { x: 0, z: 0, rotationY: 0, templateId: null }],
    ['turns when only that fits', {}, { contour: rectangleContour(0.7, 4) }, { rotationY: 90 }],
    ['finds no place', {}, { contour: rectangleContour(1, 1) }, /свободное место для предмета/],
    ['needs both coordinates', { x: '1' }, {}, /и X, и Z/],
    ['stands where it is told', { x: '1', z: ' 0.5' }, {}, { x: 1, z: 0.5 }],
    ['not outside', { x: '3', z: '0' }, {}, /внутри контура комнаты\. Очистите/],
    ['not in another one', { x: '1', z: '0' }, { obstacles: inTheMiddle }, /место занято/],
    ['is not the twenty-first', {}, { obstacles: Array(20).fill(thing({})) }, /до 20 предметов/],
  ])('%s', (_what, typed, room, answer) => {
    const { value, error } = newItem(design(room), { ...wardrobe, ...typed }, newId)
    // A pattern stands for an expected error, an object for fields of the new item.
    if (answer instanceof RegExp) expect(error).toMatch(answer)
    else expect(value?.item).toMatchObject(answer)
  })
})
