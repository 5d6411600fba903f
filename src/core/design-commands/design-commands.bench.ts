// The check under a moving slider and the search at a tap on "Добавить" run on the screen's own thread.

import { expect, test } from 'vitest'
import { built, cutout, vertices } from '../room-spec/sample-rooms.ts'
import { newItem, normaliseClientObstacle } from '../three-d-project/index.ts'
import { linkedProjectGeometry } from '../three-d-room/index.ts'
import { createDesignSession, defaultDesign, designRoom } from './index.ts'
import { catalog, placement } from './sample-rooms.ts'

/**
 * Fills row by row: grid(20, 5) gives columns 0 to 4 in rows 0 to 3, and index 7 lands in column 2
 * of row 1.
 */
const grid = (count: number, columns: number) =>
  Array.from({ length: count }, (_, index) => ({
    column: index % columns,
    row: Math.floor(index / columns),
  }))

/** Shelves in rows, with chests and lamps in the ways between them. */
const shelves = grid(20, 5).map(({ column, row }) => ({
  type: 'shelf',
  x: 1 + column * 1.5,
  z: 0.75 + row * 1.5,
  width: 1.1,
  depth: 0.4,
  height: 2.1,
  rotationY: 0,
}))
const small = { scale: { x: 0.5, y: 0.5, z: 0.5 } }
/**
 * Even rows give chests, odd rows lamps. Halving the row puts each lamp straight above a chest:
 * rows 0 and 1 both get z = 1.5, between the shelves at 0.75 and 2.25.
 */
const models = grid(30, 5).map(({ column, row }, index) => {
  const [x, z] = [1 + column * 1.5, 1.5 + Math.floor(row / 2) * 1.5]
  return row % 2
    ? placement('lamp', [x, 2.62, z], { ...small, id: `lamp-${index}` })
    : placement('chest', [x, 0, z], { ...small, id: `chest-${index}` })
})
const spec = built({
  measurement: {
    mode: 'contour',
    vertices: vertices('0 0, 8000 0, 8000 6000, 0 6000'),
    heightMm: 2700,
    cutouts: grid(20, 5).map(({ column, row }) =>
      cutout('circle', `${1750 + column * 1300} ${900 + row * 1300}`, '300 × 300'),
    ),
  },
})
const room = designRoom(spec, catalog, { sceneObstacles: shelves })

/**
 * Takes the median of 21 runs, the eleventh after sorting, so a few slow runs do not count. The
 * aim is only printed; the test fails at ten times that, 160 ms for an aim of 16.
 */
function report(what: string, aimMs: number, work: (run: number) => unknown) {
  const times = Array.from({ length: 21 }, (_, run) => {
    const start = performance.now()
    work(run)
    return performance.now() - start
  }).sort((one, other) => one - other)
  const median = times[10] ?? Number.NaN
  console.log(`bench: ${what}: ${median.toFixed(1)} ms (aim: ${aimMs} ms)`)
  expect(median).toBeLessThan(10 * aimMs)
}

test('a step of the slider over a full room', () => {
  const session = createDesignSession({ ...defaultDesign(room), placements: models }, room)
  if ('error' in session) throw new Error(session.error)
  report('a design with 30 models among 20 pieces and 20 cut-outs', 16, (run) => {
    // Runs 0 to 20 go from 5 to 15 cm in steps of 5 mm. No step repeats the drop before it, which
    // `changed: true` relies on.
    const answer = session.execute('setDrop', { drop: 0.05 + run / 200 })
    expect(answer).toMatchObject({ changed: true })
  })
})

test('a place for a wardrobe where there is none', () => {
  const newId = () => crypto.randomUUID()
  const obstacles = shelves.slice(1).map((shelf) => normaliseClientObstacle(shelf, newId))
  const project = { ...linkedProjectGeometry(spec), obstacles, roomSpec: spec }
  const typed = { type: 'wardrobe', x: '', z: '', width: '2.6', depth: '1.7', height: '2.4' }
  report('a free place in a full measured room', 50, () => {
    // Checked in each run, so that a search which did find a place fails here instead of being
    // timed.
    expect(newItem(project, typed, newId).error).toMatch(/свободное место/)
  })
})
