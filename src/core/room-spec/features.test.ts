/*
 * Checks the stored form of room features and the verdict on their geometry, using only the
 * module's public functions. Valid sample records are spread with one or more changed fields, so
 * that an expected message can be traced to those fields. Saving is tested for the exact output
 * and for the exact wording of each refusal. The geometry tests go through validateRoomFeatures,
 * which reports a status instead of refusing. The last test feeds huge lists to make sure the
 * limits are applied before any expensive work.
 */
import { describe, expect, test } from 'vitest'
import { buildRectangle } from '../measurement-plan/index.ts'
import { canonicalRoomFeatures, validateRoomFeatures } from './index.ts'
import { level } from './sample-rooms.ts'

/**
 * The sample level comes with point ids such as 'p0', which the repeated point case below relies
 * on.
 */
const ZONE = { ...level('z', 2500, '0 0, 1000 0, 1000 1000'), origin: 'manual', confirmed: true }
const DOOR = { id: 'o', type: 'door', wallId: 'A', offsetMm: 0, widthMm: 900, heightMm: 2000 }
const BOX = { id: 'b', type: 'box', xMm: 0, yMm: 0, widthMm: 1, depthMm: 1, heightMm: 1 }
const zone = (fields: object) => ({ ceilingZones: [{ ...ZONE, ...fields }] })
const door = (fields: object) => ({ openings: [{ ...DOOR, ...fields }] })
const box = (fields: object) => ({ obstacles: [{ ...BOX, ...fields }] })
/**
 * Gives the copies distinct ids n0, n1 and so on, so that a long list breaks the count limit and
 * not the rule on repeated ids.
 */
const many = (count: number, one: object) =>
  Array.from({ length: count }, (_, index) => ({ ...one, id: `n${index}` }))

test('the stored form keeps known fields only, in a fixed order', () => {
  // Each record carries something to be dropped or filled in: an unknown colour, coordinates
  // beside a vertexId, a blank note, an offset beside centered: true, a null attach. The scanned
  // opening has no confirmed flag and so becomes unconfirmed.
  const { value } = canonicalRoomFeatures({
    ceilingZones: [
      { ...ZONE, colour: 'red', boundary: [{ vertexId: 'A', xMm: 1 }, ...ZONE.boundary] },
    ],
    openings: [{ note: ' '.repeat(3), ...DOOR, centered: true, origin: 'scan' }],
    obstacles: [{ ...BOX, attach: null }],
  })
  // Compared as text, since the order is hashed into the fingerprint.
  expect(JSON.stringify(value)).toBe(
    JSON.stringify({
      ceilingZones: [
        {
          id: 'z',
          heightMm: 2500,
          boundary: [{ vertexId: 'A' }, ...ZONE.boundary],
          origin: 'manual',
          confirmed: true,
        },
      ],
      openings: [
        {
          id: 'o',
          type: 'door',
          wallId: 'A',
          centered: true,
          widthMm: 900,
          heightMm: 2000,
          sillMm: 0,
          origin: 'scan',
          confirmed: false,
        },
      ],
      obstacles: [
        {
          id: 'b',
          type: 'box',
          attach: 'floor',
          xMm: 0,
          yMm: 0,
          widthMm: 1,
          depthMm: 1,
          heightMm: 1,
          rotationDeg: 0,
          origin: 'manual',
          confirmed: true,
        },
      ],
    }),
  )
  // A list that is null and one that is absent both come out as an empty array.
  const empty = { ceilingZones: [], openings: [], obstacles: [] }
  expect(canonicalRoomFeatures({ openings: null, obstacles: [] })).toEqual({ value: empty })
})

test('a long note is cut once and stays the same on every later save', () => {
  // Falls back to an empty string when the save is refused or no note is kept, so a refusal shows
  // up as a mismatch.
  const cut = (note: string) => canonicalRoomFeatures(door({ note })).value?.openings[0]?.note ?? ''
  expect(cut('я'.repeat(250))).toBe('я'.repeat(200))
  // The emoji takes two UTF-16 units, so the note is 201 long. A plain cut at 200 would leave half
  // of it; the whole character goes instead, leaving 199.
  expect(cut(`${'я'.repeat(199)}🏠`)).toBe('я'.repeat(199))
  // The 200th character is the space, so the cut ends in a blank that is trimmed off, leaving 199.
  // A second save then finds nothing more to shorten.
  const withBlankAtTheCut = cut(`${'я'.repeat(199)} и дальше`)
  expect(cut(withBlankAtTheCut)).toBe(withBlankAtTheCut)
})

describe('a fault of form refuses the save', () => {
  // A null error means the features are accepted. Several cases hold two faults and so fix which
  // one is reported: a broken obstacles list is named before a level without an id, and depthMm
  // before heightMm.
  const cases: [error: string | null, features: object][] = [
    ['Проёмы должны быть списком.', { openings: {}, ceilingZones: [ZONE] }],
    ['Препятствия: каждая запись должна быть объектом.', { obstacles: [[]], ceilingZones: [{}] }],
    [null, { ceilingZones: many(12, ZONE), openings: many(40, DOOR), obstacles: many(40, BOX) }],
    ['Уровни потолка: не больше 12 в одном помещении.', { ceilingZones: many(13, ZONE) }],
    ['Проёмы: не больше 40 в одном помещении.', { openings: many(41, DOOR) }],
    [
      'Уровень потолка №1: нужен id (латинские буквы, цифры, «-», «_», до 40 символов).',
      zone({ id: 'ы' }),
    ],
    ['Уровень потолка №1 «base»: id повторяется.', zone({ id: 'base' })],
    ['Проём №2 «o»: id повторяется.', { openings: [DOOR, DOOR] }],
    [null, zone({ boundary: many(16, { xMm: 0, yMm: 0 }) })],
    [
      'Уровень потолка «z»: в границе не больше 16 точек.',
      zone({ boundary: many(17, { xMm: 0, yMm: 0 }) }),
    ],
    [
      'Уровень потолка «z»: id точки «p0» повторяется.',
      zone({ boundary: [...ZONE.boundary, ZONE.boundary[0]] }),
    ],
    [
      'Уровень потолка «z»: vertexId — id вершины контура (строка до 20 символов).',
      zone({ boundary: many(3, { vertexId: 'v'.repeat(21) }) }),
    ],
    [
      'Уровень потолка «z»: точка границы — либо { vertexId }, либо { id, xMm, yMm } в целых миллиметрах.',
      zone({ boundary: [null, 1, 2] }),
    ],
    [
      'Проём «o»: неизвестный тип (door, window, glass_door, glass_door_balcony).',
      door({ type: 'constructor' }),
    ],
    [
      'Проём «o»: отступ (offsetMm) — неотрицательное целое число миллиметров, либо centered: true.',
      door({ centered: false, offsetMm: '5' }),
    ],
    ['Проём «o»: для окна нужна высота подоконника (sillMm).', door({ type: 'window' })],
    ['Проём «o»: confirmed должен быть true или false.', door({ confirmed: null })],
    ['Проём «o»: неизвестный источник (origin): manual, device, scan.', door({ origin: 'photo' })],
    [
      'Препятствие «b»: depthMm — положительное целое число миллиметров.',
      box({ depthMm: 0, heightMm: 0 }),
    ],
    [null, box({ rotationDeg: -360 })],
    ['Препятствие «b»: rotationDeg — число градусов от −360 до 360.', box({ rotationDeg: '10' })],
  ]
  // An accepted case has no error at all, so the missing value is turned into null to match the
  // table.
  test.each(cases)('%s', (error, features) => {
    expect(canonicalRoomFeatures(features).error ?? null).toBe(error)
  })
})

test('geometry is judged, never refused', () => {
  const measurement = { vertices: buildRectangle({ lengthMm: 4000, widthMm: 3000 }) }
  // Taking the corners in the order 0, 2, 1, 3 makes both diagonals into walls. They cross in the
  // middle, so the contour is not valid.
  const crossed = [0, 2, 1, 3].map((index) => measurement.vertices[index])
  expect(validateRoomFeatures({ measurement, ...door({}) })).toEqual({ status: 'ok', error: null })
  expect(validateRoomFeatures({ measurement, ...door({ wallId: 'gone' }) })).toEqual({
    status: 'invalid',
    error: 'Проём «o»: стены, начинающейся в вершине «gone», больше нет.',
  })
  // Without a valid contour there is nothing to judge the features against, so the status is not
  // 'invalid' even for a room that is null.
  const unchecked = {
    status: 'unchecked',
    error: 'Контур помещения некорректен — уровни, проёмы и препятствия не проверены.',
  }
  for (const room of [{ measurement: { vertices: crossed } }, { measurement: null }, null])
    expect(validateRoomFeatures(room)).toEqual(unchecked)
})

test('a list far beyond the limits is answered at once', () => {
  // The room itself is valid, so the check gets past the contour and it is the list limits that
  // answer.
  const measurement = { vertices: buildRectangle({ lengthMm: 4000, widthMm: 3000 }) }
  expect(validateRoomFeatures({ measurement, ceilingZones: many(100_000, ZONE) }).error).toBe(
    'Уровни потолка: не больше 12 в одном помещении.',
  )
  // Walks round the corners A, B, C, D 12,500 times. Each point has the form of a vertex
  // reference, so only their number is at fault.
  const rounds = Array.from({ length: 50_000 }, (_, index) => ({ vertexId: 'ABCD'[index % 4] }))
  expect(validateRoomFeatures({ measurement, ...zone({ boundary: rounds }) }).error).toBe(
    'Уровень потолка «z»: в границе не больше 16 точек.',
  )
})
