/*
 * Feeds typed field values through cornerOperationFromInputs and cornerPreview and compares the
 * resulting words and contour with hand-checked figures. The cases go through previewOf, which
 * joins the two steps without the apply button or the preview element, so nothing here depends on
 * rendering. Rooms are plain rectangles starting at A = (0, 0), with walls in whole metres, so
 * each area and perimeter can be worked out on paper. The last test checks cornerNote alone.
 */
import { expect, test } from 'vitest'
import type { EstimateRoom } from '../../../../core/estimate-model/types.ts'
import { filled, pipe, rectangle, roomOf, wordsOf } from '../sample-room.ts'
import {
  type CornerOperationForm,
  cornerOperationFromInputs,
  cornerPreview,
} from './corner-preview.ts'
import { cornerNote } from './corners.ts'

const room = roomOf(rectangle(5000, 4000))
/**
 * Three vertices are the smallest contour that still encloses a room, which is why removal has to
 * be refused here.
 */
const triangle = roomOf(rectangle(5000, 4000).slice(0, 3))

type Mode = Pick<CornerOperationForm, 'mode' | 'chamferBy'>

/** What the form shows for corner B and wall A–B, unless the values name others. */
const previewOf = (
  changed: EstimateRoom,
  mode: CornerOperationForm['mode'],
  values: Record<string, string> = {},
  chamferBy: Mode['chamferBy'] = 'legs',
) => {
  // Select values are strings: '1' is the index of corner B, '0:f' is wall 0 measured from its
  // start. The case's own values are spread last, so they win.
  const choices = { cornerSelect: '1', pointWallSelect: '0:f', ...values }
  const ui = filled<CornerOperationForm>(choices, { mode, chamferBy })
  const { html, answer } = cornerPreview(changed, cornerOperationFromInputs(changed, ui))
  return { words: wordsOf(html), answer }
}

/**
 * A cut of 40 by 30 cm takes 0.4 × 0.3 / 2 = 0.06 m² and replaces 0.7 m of wall by a 0.5 m slope:
 * 18.00 − 0.20 = 17.80 m.
 */
const legs = { alongPrevInput: '40', alongNextInput: '30' }

test.each<[CornerOperationForm['mode'], Record<string, string>, string]>([
  [
    'chamfer',
    legs,
    'Станет: площадь 19.94 м² (−0.06), периметр 17.80 м (−0.20). Пунктир — как сейчас.',
  ],
  ['chamfer', { alongPrevInput: '40' }, 'Введите оба катета. Предпросмотр появится здесь.'],
  [
    'fillet',
    { radiusInput: '50' },
    'Станет: площадь 19.95 м² (−0.05), периметр 17.78 м (−0.22), из них дуги 0.78 м. Пунктир — как сейчас.',
  ],
  ['fillet', {}, 'Введите радиус. Предпросмотр появится здесь.'],
  ['remove', { cornerSelect: '' }, 'Выберите угол. Предпросмотр появится здесь.'],
  [
    'point',
    { pointDistanceInput: '3' },
    'Точка должна стоять на стене не ближе 5 см к её концам: стена 500 см. Контур не изменён.',
  ],
  [
    'point',
    { pointWallSelect: '0:b', pointDistanceInput: '100' },
    'Станет: площадь 20.00 м² (без изменений), периметр 18.00 м (без изменений). Пунктир — как сейчас.',
  ],
])('%s with %o', (mode, values, words) => {
  const preview = previewOf(room, mode, values)
  expect(preview.words).toBe(words)
  // Ties the words to the answer: a contour is handed on exactly when the text promises a result,
  // never beside a hint or a refusal.
  expect(preview.answer !== null).toBe(words.startsWith('Станет'))
})

test('a leg and 45° cut as two equal legs do', () => {
  const byAngle = previewOf(room, 'chamfer', { legInput: '50', angleInput: '45,0' }, 'angle')
  const byLegs = previewOf(room, 'chamfer', { alongPrevInput: '50', alongNextInput: '50' })
  // Only coordinates are compared, so the two ways of cutting may differ in anything else that a
  // vertex carries.
  const places = ({ answer }: typeof byLegs) => answer?.vertices.map(({ xMm, yMm }) => [xMm, yMm])
  expect(places(byAngle)).toEqual(places(byLegs))
  // Four corners less the one cut off, plus the two ends of the cut.
  expect(places(byAngle)).toHaveLength(5)
  const unread = previewOf(room, 'chamfer', { legInput: '50', angleInput: 'abc' }, 'angle')
  expect(unread.words).toBe('Введите катет и угол среза. Предпросмотр появится здесь.')
})

test('a triangle keeps its corners', () => {
  expect(previewOf(triangle, 'remove')).toEqual({
    words: 'У треугольника нельзя удалить угол — помещение исчезнет. Контур не изменён.',
    answer: null,
  })
})

test('a cut-out that the cut would leave outside is told of, and hinders nothing', () => {
  // The pipe's centre is 100 mm from both walls at B. With legs of 400 and 300 mm, 100/400 +
  // 100/300 is about 0.58, below 1, so the centre falls in the piece cut away.
  const cutouts = [pipe({ xMm: 4900, yMm: 100 })]
  const preview = previewOf(roomOf(rectangle(5000, 4000), { cutouts }), 'chamfer', legs)
  expect(preview.words).toContain('площадь 19.93 м² (−0.06)')
  expect(preview.words).toContain('⚠ После этого: «Вырез 1» выходит за пределы помещения')
  expect(preview.answer).not.toBeNull()
})

test('the note names the corner and its angle inside the room', () => {
  // D is the inner bend of the L, so its angle inside the room is 270° and not 90°.
  const lShape = [
    ...rectangle(4000, 3000).slice(0, 2),
    { id: 'C', xMm: 4000, yMm: 1000 },
    { id: 'D', xMm: 2000, yMm: 1000 },
    { id: 'E', xMm: 2000, yMm: 3000 },
    { id: 'F', xMm: 0, yMm: 3000 },
  ]
  expect(cornerNote(lShape, 1)).toBe('Угол B: 90°.')
  expect(cornerNote(lShape, 3)).toBe('Угол D: 270° (угол внутрь помещения).')
})
