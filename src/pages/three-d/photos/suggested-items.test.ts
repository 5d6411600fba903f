/*
 * Checks how recognised furniture finds its place in a room: first whether an analysis still
 * belongs to the room, then what one piece is refused for, then what a whole list adds or
 * replaces. The helpers build a room with its plan, proposals, an analysis and standing items
 * around one fixed design, and the tests vary just what they are about. The analysis carries the
 * fingerprint of the unchanged room, so a test makes it stale by passing another contour or other
 * openings to the room. Changed obstacles leave it valid, which lets the later checks be reached.
 */
import { expect, test } from 'vitest'
import {
  type FurnitureProposal,
  planFingerprint,
  planForAnalysis,
} from '../../../core/furniture-plan/index.ts'
import {
  newProjectDesign,
  normaliseClientObstacle,
  type PhotoAnalysis,
  type ProjectDesign,
} from '../../../core/three-d-project/index.ts'
import {
  matchesPlan,
  placeSuggestion,
  placeSuggestions,
  STALE_ANALYSIS_MESSAGE,
  suggestedItem,
} from './suggested-items.ts'

/**
 * Counts on through the whole file, so ids never repeat between tests; padding to 12 digits keeps
 * each one in the shape of a UUID.
 */
let lastId = 0
const newId = () => `00000000-0000-4000-8000-${String(++lastId).padStart(12, '0')}`

/** A room of 5 × 4 m about its middle, with a door in the wall that lies farthest back. */
const design: ProjectDesign = {
  ...newProjectDesign(),
  openings: [
    {
      id: newId(),
      type: 'door',
      wallIndex: 0,
      offset: 1,
      width: 0.9,
      height: 2.1,
      sill: 0,
    },
  ],
}
/**
 * The plan is worked out from the changed room, not from the base design, so that room and plan
 * always agree.
 */
const roomOf = (changes: Partial<ProjectDesign> = {}) => {
  const room = { ...design, ...changes }
  return { room, plan: planForAnalysis(room) }
}

const piece = (label: string, x: number, z: number, more = {}) =>
  ({
    type: 'sideboard',
    kind: 'sideboard',
    label,
    placement: 'plan',
    fits: true,
    x,
    z,
    width: 0.5,
    depth: 0.5,
    height: 0.8,
    rotationY: 0,
    elevation: 0,
    ...more,
  }) as FurnitureProposal

const analysisOf = (furniture: FurnitureProposal[], more = {}) =>
  ({
    mode: 'plan',
    furniture,
    planFingerprint: planFingerprint(roomOf().plan),
    ...more,
  }) as PhotoAnalysis

const item = (type: string, x: number, z: number) =>
  normaliseClientObstacle({ type, x, z, width: 0.3, depth: 0.3, height: 0.5 }, newId)

/**
 * Shifts the third corner alone, along x, which is enough to make the contour differ.
 */
const moved = (by: number) =>
  design.contour.map(({ x, z }, index) => ({ x: index === 2 ? x + by : x, z }))

test('an analysis belongs to the room as it was analysed', () => {
  const analysis = analysisOf([])
  expect(matchesPlan(analysis, roomOf())).toBe(true)
  expect(matchesPlan(analysis, roomOf({ contour: moved(0.2) }))).toBe(false)
  expect(matchesPlan(analysis, roomOf({ openings: [] }))).toBe(false)
  expect(matchesPlan({ ...analysis, mode: 'old' as 'plan' }, roomOf({ openings: [] }))).toBe(true)

  // Without a fingerprint the contour and height are compared by number instead, within 6 mm.
  const unnamed = analysisOf([], {
    planFingerprint: undefined,
    planContour: design.contour,
    planHeight: 2.7,
  })
  // 5 mm of difference passes and 7 mm does not, for corners and height alike; an extra corner
  // fails on the count, before its place matters.
  const cases: [change: Partial<ProjectDesign>, matches: boolean][] = [
    [{ contour: moved(0.005) }, true],
    [{ contour: moved(0.007) }, false],
    [{ contour: [...design.contour, { x: 0, z: 0 }] }, false],
    [{ height: 2.705 }, true],
    [{ height: 2.71 }, false],
  ]
  // The change is given as the message, so a failing case can be told from the others in the loop.
  for (const [change, matches] of cases)
    expect(matchesPlan(unnamed, roomOf(change)), JSON.stringify(change)).toBe(matches)
})

// The cases follow the order of the checks: stale, full, outside, overlapping, in the way. At x =
// 2.4 a piece 0.5 wide reaches 2.65, past the wall at 2.5.
test('a piece that has no place says why', () => {
  const beside = { obstacles: [item('sofa', 1, 1)] }
  // Twenty boxes on one spot are enough here, since the limit goes by their number and is checked
  // before any overlap.
  const full = { obstacles: Array.from({ length: 20 }, () => item('box', 2, 1.5)) }
  const cases: [proposal: FurnitureProposal, change: Partial<ProjectDesign>, reason: string][] = [
    [piece('', 0, 0), { contour: moved(0.3) }, STALE_ANALYSIS_MESSAGE],
    [piece('', 0, 0), full, 'до 20 предметов'],
    [piece('', 2.4, 0), {}, 'не поместился'],
    [piece('', 1.2, 1), beside, 'пересекается'],
    [piece('', -1.5, -1.7), {}, 'перекрыл бы проход'],
  ]
  for (const [proposal, change, reason] of cases)
    expect(placeSuggestion(proposal, analysisOf([]), roomOf(change), newId).error).toContain(reason)
  // Same spot as the refused piece, but its underside at 2.1 is level with the top of the door, so
  // people pass beneath.
  const overhead = piece('', -1.5, -1.7, { elevation: 2.1, height: 0.3 })
  expect(placeSuggestion(overhead, analysisOf([]), roomOf(), newId).error).toBeUndefined()
})

// Eighteen chairs leave two places. Комод takes one, Тумба overlaps it (from 0.95 against up to
// 1.25), Полка takes the last and Стол meets the limit. Шкаф was never a candidate, so it is named
// without being counted, and comes first because unfit pieces are listed before any is tried.
test('all are added up to the limit, and each that stays out is named', () => {
  const obstacles = Array.from({ length: 18 }, (_, index) =>
    item('chair', -2 + 0.5 * (index % 9), 0.9 + Math.floor(index / 9) * 0.7),
  )
  const analysis = analysisOf([
    piece('Комод', 1, -1),
    piece('Тумба', 1.2, -1),
    piece('Шкаф', 0, 0, { fits: false, reason: 'Выходит за контур комнаты.' }),
    piece('Полка', 2, -1),
    piece('Стол', 0, -1),
  ])
  const added = placeSuggestions(analysis, roomOf({ obstacles }), { replace: false, newId })
  expect(added.obstacles).toHaveLength(20)
  expect(added.text).toBe(
    'Добавлено предметов: 2, не поставлено (пересечения, проходы или не помещаются): 1, не добавлено из-за лимита 20 предметов: 1. Проверьте и нажмите «Сохранить проект». Не поставлено: Шкаф: Выходит за контур комнаты; Тумба: пересечение, проход или контур текущего проекта.',
  )
})

test('recognised furniture takes the place of the present one, but never of ceiling boxes', () => {
  const [box, sofa] = [item('box', 2, 1), item('sofa', -1, 1)]
  const present = roomOf({ obstacles: [box, sofa] })
  const replace = (furniture: FurnitureProposal[], more = {}) =>
    placeSuggestions(analysisOf(furniture, more), present, { replace: true, newId })

  // The new piece stands where the sofa was, which works only because the sofa is gone before the
  // check.
  const { obstacles } = replace([piece('Комод', -1, 1)])
  expect(obstacles).toMatchObject([box, { type: 'sideboard', x: -1, z: 1 }])
  expect(replace([piece('Комод', 2.4, 1)])).toMatchObject({ obstacles: null })
  expect(replace([piece('Комод', 2.4, 1)]).text).toContain('Прежняя мебель оставлена')
  expect(replace([], { items: [] })).toEqual({
    obstacles: [box],
    text: 'Список пуст: мебель убрана из черновика. Сохраните проект.',
  })
  // With no list of items, finding no furniture is not taken as an empty room, and nothing is
  // cleared.
  expect(replace([]).obstacles).toBeNull()
})

test('older proposals are shares of the room', () => {
  const old = {
    type: 'sofa',
    xRatio: 1,
    zRatio: -1,
    widthRatio: 0.4,
    depthRatio: 0.01,
    heightRatio: 0.3,
  }
  // Width is 5 × 0.4 = 2; depth would be 0.04 and is raised to 0.35; height is 2.7 × 0.3 = 0.81.
  // The shares 1 and -1 push the piece against the walls: x = (5 - 2) / 2 and z = -(4 - 0.35) / 2.
  const placed = suggestedItem(old as unknown as FurnitureProposal, design, newId)
  expect(placed).toMatchObject({ width: 2, depth: 0.35, height: 0.81, x: 1.5, z: -1.825 })
})
