/*
 * Runs typed cut-out values through cutoutFromInputs and cutoutPreview and checks both the words
 * and the list that would be stored. The first cases each spoil one value of an otherwise valid
 * form and expect no list at all. The later ones check placing, the limit on the number of
 * cut-outs, and what a change to an existing box keeps. Distances are measured from walls chosen
 * by index, so the expected centres follow from the wall positions.
 */
import { describe, expect, test } from 'vitest'
import type { EstimateRoom } from '../../../../core/estimate-model/types.ts'
import type { Cutout } from '../../../../core/measurement-plan/types.ts'
import { filled, pipe, rectangle, roomOf, wordsOf } from '../sample-room.ts'
import {
  type CutoutForm,
  cutoutFromInputs,
  cutoutGeometryInputs,
  cutoutPreview,
} from './cutout-preview.ts'

/**
 * Walls by index: 0 is A–B along y = 0, 1 is B–C along x = 3000, 2 is C–D along y = 4000, 3 is D–A
 * along x = 0. So 0 and 2 are parallel, while 0 and 3 meet at A.
 */
const room = roomOf(rectangle(3000, 4000))

/** A pipe of 10 cm, 20 cm off A–B and 30 cm off D–A, unless the values say otherwise. */
const formWith = (values: Record<string, string> = {}, state: Partial<CutoutForm> = {}) =>
  filled<CutoutForm>(
    {
      diameterInput: '10',
      wall1Select: '0',
      wall2Select: '3',
      distance1Input: '20',
      distance2Input: '30',
      ...values,
    },
    { shape: 'circle', editingId: null, editSnapshot: null, editWall1: null, ...state },
  )

const previewOf = (changed: EstimateRoom, ui: CutoutForm) => {
  const proposal = cutoutFromInputs(changed, ui)
  // Whether a cut-out is being changed is read from editingId, as renderCutoutPreview does.
  const { html, list } = cutoutPreview(changed, proposal, ui.editingId !== null)
  return { words: wordsOf(html), list }
}

test.each<[Record<string, string>, Partial<CutoutForm>, string]>([
  [{ diameterInput: '' }, {}, 'Введите диаметр. Предпросмотр появится здесь.'],
  [
    { widthInput: '40' },
    { shape: 'rect' },
    'Введите ширину и глубину. Предпросмотр появится здесь.',
  ],
  [{ wall2Select: '' }, {}, 'Выберите две стены. Предпросмотр появится здесь.'],
  [{ distance2Input: ' ' }, {}, 'Введите отступы от обеих стен. Предпросмотр появится здесь.'],
  [{ wall2Select: '0' }, {}, 'Выберите две разные стены. Вырез не добавлен.'],
  [
    { wall2Select: '2' },
    {},
    'Эти стены параллельны — выберите две стены под углом друг к другу. Вырез не добавлен.',
  ],
  [
    { distance1Input: '0', labelInput: 'Труба' },
    {},
    '«Труба» выходит за пределы помещения или касается стены. Вырез не добавлен — поправьте размеры или отступы.',
  ],
])('%o of %o is not stored', (values, state, words) => {
  // Hints, refused walls and a cut-out that does not fit all end the same way, with a null list.
  expect(previewOf(room, formWith(values, state))).toEqual({ words, list: null })
})

test('a box lies along its first wall and says what it takes from the room', () => {
  // Distances run to the near sides, not to the centre: x = 500 + 400 / 2 = 700 and y = 300 + 200
  // / 2 = 400. The width lies along A–B, the first wall.
  const sizes = { widthInput: '40', depthInput: '20', distance1Input: '30', distance2Input: '50' }
  const { words, list } = previewOf(
    room,
    formWith({ ...sizes, labelInput: ' Короб ' }, { shape: 'rect' }),
  )
  expect(list).toEqual([
    {
      id: expect.stringMatching(/^cut-.{8,36}$/),
      shape: 'rect',
      label: 'Короб',
      xMm: 700,
      yMm: 400,
      widthMm: 400,
      heightMm: 200,
      rotationDeg: 0,
      anchorEdgeIds: ['A', 'D'],
    },
  ])
  // 0.4 × 0.2 = 0.080 m² comes off the 12 m² of the room, and the way round is 2 × (0.4 + 0.2) =
  // 1.20 m.
  expect(words).toBe(
    'Вырез: прямоугольник 40 × 20 см, площадь 0.080 м², обход 1.20 м. Станет: площадь помещения 11.92 м² (−0.08), обход всех вырезов 1.20 м. Пунктир — этот вырез.',
  )
})

test('the twentieth cut-out is the last, but can still be changed', () => {
  // Centres stand 130 mm apart, from 200 to 200 + 130 × 19 = 2670, so all twenty fit into the 3000
  // mm width.
  const cutouts = Array.from({ length: 20 }, (_, index) =>
    pipe({ id: `pipe-${index}`, xMm: 200 + 130 * index }),
  )
  const full = roomOf(rectangle(3000, 4000), { cutouts })
  // The diameter is empty as well, which shows that the limit is reported before any missing size.
  expect(previewOf(full, formWith({ diameterInput: '' })).words).toMatch(
    /^В помещении уже 20 вырезов — больше нельзя\./,
  )
  const { list } = previewOf(full, formWith({ distance1Input: '200' }, { editingId: 'pipe-7' }))
  expect(list).toHaveLength(20)
  // The pipe keeps its id and its place in the list and gets a new centre: 300 + 50 = 350 across
  // and 2000 + 50 = 2050 down.
  expect(list?.[7]).toMatchObject({ id: 'pipe-7', xMm: 350, yMm: 2050 })
})

describe('while a box is being changed', () => {
  // The odd figures are deliberate test data: a box placed anew from the typed distances would not
  // land on 1234 and 987, so any recalculation shows.
  const box: Cutout = {
    id: 'box',
    shape: 'rect',
    label: 'Короб',
    xMm: 1234,
    yMm: 987,
    widthMm: 401,
    heightMm: 199,
    rotationDeg: 12.34,
    anchorEdgeIds: ['A', 'D'],
  }
  // The walls moved since the box was placed.
  const changed = roomOf(rectangle(3500, 4500), { cutouts: [pipe({ yMm: 3000 }), box] })
  const typed = { widthInput: '40,1', depthInput: '19,9', labelInput: 'Короб' }
  // The snapshot is taken from the same typed values that the form holds, so the form counts as
  // untouched until a case changes one of them.
  const begun = cutoutGeometryInputs(formWith(typed, { shape: 'rect' }))
  const edit = { shape: 'rect' as const, editingId: 'box', editSnapshot: begun, editWall1: '0' }

  test('a new name alone leaves its place exactly as it was', () => {
    const { list } = previewOf(changed, formWith({ ...typed, labelInput: 'Вентиляция' }, edit))
    expect(list).toEqual([changed.measurement.cutouts?.[0], { ...box, label: 'Вентиляция' }])
    // Compared by identity: the proposal must be a copy, and the box in the room must remain the
    // very same object.
    expect(changed.measurement.cutouts?.[1]).toBe(box)
  })

  // All three cases alter the snapshot and so cause a new placing. The turn of 12.34° survives
  // only while both the shape and the first wall are the same; otherwise it follows the wall, 0°
  // for A–B and 90° for B–C.
  test.each<[string, Record<string, string>, Partial<CutoutForm>, number]>([
    ['another depth keeps its turn', { depthInput: '30' }, {}, 12.34],
    ['another first wall turns it', { wall1Select: '1', wall2Select: '2' }, {}, 90],
    ['another shape turns it to the wall', {}, { shape: 'ellipse' }, 0],
  ])('%s', (_what, values, state, rotationDeg) => {
    const ui = formWith({ ...typed, ...values }, { ...edit, ...state })
    expect(previewOf(changed, ui).list?.[1]).toMatchObject({ id: 'box', rotationDeg })
  })
})
