/*
 * Pins down how typed heights and canvas widths are read, and how the workshop record changes with
 * the contour. The two readers run through tables that put an accepted value, an empty field and a
 * refused text side by side. The seam tests build a rectangular room, write a seam, then alter the
 * corners and look at what followedSeam makes of the record.
 */
import { expect, test } from 'vitest'
import { rectangle, roomOf } from './sample-room.ts'
import { changedProduction, followedSeam, readCanvasWidthCm, readHeightMm } from './settings.ts'

/**
 * Must match the texts in settings.ts word for word; this is the sentence used when the unit is
 * centimetres.
 */
const BAD_HEIGHT = 'Высота потолка должна быть от 150 до 600 см.'
const BAD_CANVAS = 'Ширина полотна — число сантиметров, например 320.'

/**
 * A number is the height in mm, null an emptied field, a string the refusal. The last accepted and
 * first refused values stand close together: 600 passes, while 600,1 is 6001 mm.
 */
const heights: [typed: string, outcome: number | null | string][] = [
  ['275', 2750],
  ['2,75 м', 2750],
  [' ', null],
  ['150', 1500],
  ['600', 6000],
  ['140', BAD_HEIGHT],
  ['600,1', BAD_HEIGHT],
  ['высокий', BAD_HEIGHT],
]
test.each(heights)('"%s" typed as a height in cm', (typed, outcome) => {
  const { value, error } = readHeightMm(typed)
  expect(error ?? value).toBe(outcome)
})

/**
 * 49 and 1001 lie one step outside the limits, and 320,4 shows the rounding to whole centimetres.
 */
const widths: [typed: string, outcome: number | null | string][] = [
  ['320,4', 320],
  ['', null],
  ['50', 50],
  ['49', BAD_CANVAS],
  ['1001', BAD_CANVAS],
  ['320 см', BAD_CANVAS],
]
test.each(widths)('"%s" typed as a canvas width', (typed, outcome) => {
  const { value, error } = readCanvasWidthCm(typed)
  expect(error ?? value).toBe(outcome)
})

test('a seam follows its side, and goes with its corner', () => {
  const room = roomOf(rectangle(5000, 4000))
  const { vertices } = room.measurement
  const production = changedProduction(room, 'seamEdgeIndex', 1)
  expect(production).toEqual({
    canvasWidthCm: null,
    mount: null,
    seamEdgeIndex: 1,
    seamEdgeId: 'B',
  })

  const [corner, ...others] = vertices
  // The new point goes in before B and pushes it from index 1 to 2.
  const withPoint = [corner, { id: 'v1', xMm: 2500, yMm: 0 }, ...others] as typeof vertices
  expect(followedSeam(production, withPoint)).toMatchObject({ seamEdgeIndex: 2, seamEdgeId: 'B' })

  const withoutB = vertices.filter(({ id }) => id !== 'B')
  expect(followedSeam(production, withoutB)).toBeNull()
  const withCanvas = changedProduction({ ...room, production }, 'canvasWidthCm', 320)
  expect(followedSeam(withCanvas, withoutB)).toEqual({
    canvasWidthCm: 320,
    mount: null,
    seamEdgeIndex: null,
  })

  // Older estimates know the seam by its place alone.
  const byPlace = { canvasWidthCm: null, mount: null, seamEdgeIndex: 1 }
  expect(followedSeam(byPlace, withPoint)).toEqual(byPlace)
})

test('the last workshop value that is emptied takes the record with it', () => {
  const room = roomOf(rectangle(5000, 4000))
  const production = changedProduction(room, 'mount', 'harpoon')
  expect(changedProduction({ ...room, production }, 'mount', null)).toBeNull()
})
