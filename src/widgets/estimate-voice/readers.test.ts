/*
 * Checks how the readers turn typed text into changes to a room, or into a refusal. The rooms are
 * built once and shared; variants are spread copies, so no test alters another's data. Most checks
 * go through `outcome`, which reduces an answer to its value or to the first two words of its
 * refusal, so a table can hold both. Limits are tried at the edge and just past it, and a room
 * that changed since the recording is set against the one it was compared with.
 */
import { expect, test } from 'vitest'
import { lineWith, openRoom } from '../../core/estimate-model/sample.ts'
import type { EstimateItem } from '../../core/estimate-model/types.ts'
import { buildCircle, buildRectangle } from '../../core/measurement-plan/index.ts'
import type { VoiceItem, VoiceProposal } from '../../data/voice-proposal.ts'
import {
  readFeature,
  readItem,
  readRectangle,
  readScalar,
  SCALAR_FIELDS,
  withNamedWorks,
} from './readers.ts'

const room = openRoom(buildRectangle({ lengthMm: 4000, widthMm: 3000 }))
/**
 * Differs from `room` by 100 mm of width, enough for its contour to count as changed.
 */
const other = openRoom(buildRectangle({ lengthMm: 4000, widthMm: 3100 }))
const round = openRoom(buildCircle({ diameterMm: 3000 }))
/** An undo leaves a rectangle that is stored as a contour. */
const undone = { ...room, measurement: { ...room.measurement, mode: 'contour' as const } }

/** What reaches the room, or the first words of the refusal. */
const outcome = ({ value, error }: { value?: { value: unknown }; error?: string | undefined }) =>
  value?.value ?? error?.split(' ').slice(0, 2).join(' ')

/**
 * `as never` fits the result, which may be undefined, to the parameter of readScalar. A misspelt
 * key would throw there.
 */
const scalar = (key: string) => SCALAR_FIELDS.find((field) => field.key === key) as never

test('a field that changed while somebody spoke is not overwritten', () => {
  const renamed = { ...room, name: 'Спальня' }
  // A height of 27 stands for a lost comma: it reads as 27,000 mm, past the upper limit. The empty
  // field reads as 0 and falls below the lower one.
  const cases: [key: string, typed: string, now: typeof room, outcome: unknown][] = [
    ['heightMm', '2,75', room, 2750],
    ['heightMm', '2.75', room, 2750],
    ['heightMm', '27', room, 'Высота должна'],
    ['heightMm', '', room, 'Высота должна'],
    ['heightMm', 'три', room, 'Высота должна'],
    ['roomName', ' Зал ', room, 'Зал'],
    ['roomName', 'Зал', renamed, 'Поле «Название'],
  ]
  for (const [key, typed, now, expected] of cases)
    expect(outcome(readScalar(scalar(key), typed, now, room))).toBe(expected)
})

test('sides and notches are for the rectangle that was looked at', () => {
  // 500 mm is the smallest side allowed, so this shows that the limit itself passes.
  const sides = { lengthMm: 5200, widthMm: 500 }
  expect(outcome(readRectangle(['5,2', '0,5'], room, room))).toEqual(sides)
  expect(outcome(readRectangle(['5,2', '0,5'], undone, room))).toEqual(sides)
  expect(outcome(readRectangle(['5,2', ''], room, room))).toBe('Введите длину')
  expect(outcome(readRectangle(['5,2', '3'], other, room))).toBe('Размеры изменились')
  // The round room is compared with itself, so the refusal can come from its shape alone and not
  // from a change.
  expect(outcome(readRectangle(['5,2', '3'], round, round))).toBe('Сложный контур')

  const { vertices } = room.measurement
  const corner = { location: 'corner' as const }
  const wall = { location: 'wall' as const, kind: 'bump' as const }
  const notch = { cornerIndex: 1, alongPrevMm: 400, alongNextMm: 600 }
  expect(outcome(readFeature(corner, 1, ['0.4', '0.6'], room, vertices))).toEqual(notch)
  // 11 m is over the 10 m allowed for a notch.
  expect(outcome(readFeature(corner, 1, ['0.4', '11'], room, vertices))).toBe('Отступы выреза')
  // A rectangle has corners 0 to 3, so 4 names none.
  expect(outcome(readFeature(corner, 4, ['0.4', '0.6'], room, vertices))).toBe(
    'Выберите угол/сторону',
  )
  expect(outcome(readFeature(corner, 1, ['0.4', '0.6'], other, vertices))).toBe('Форма помещения')
  // An empty offset counts as 0, and the feature starts right at the corner.
  expect(outcome(readFeature(wall, 0, ['', '0.6', '0.2'], room, vertices))).toEqual({
    edgeIndex: 0,
    offsetFromStartMm: 0,
    widthMm: 600,
    depthMm: 200,
    kind: 'bump',
  })
  // 31 m is past the fixed limit of 30 m for an offset.
  expect(outcome(readFeature(wall, 0, ['31', '0.6', '0.2'], room, vertices))).toBe('Отступ от')
})

test('a line has whole hundredths, a price within reason, and no twin in the room', () => {
  const item: VoiceItem = {
    label: 'Брус',
    unit: 'м',
    quantity: 1,
    unitPriceKopecks: null,
    catalogMatched: true,
  }
  const twin = { ...room, items: [lineWith({ id: '1', label: 'Брус' }) as EstimateItem] }
  // 10,000 pieces and 1,000,000 rubles are the upper limits and pass. 10000,01 has whole
  // hundredths, so it fails by size alone, while 1,005 fails because it is 100.5 hundredths.
  const cases: [quantity: string, price: string, now: typeof room, outcome: unknown][] = [
    ['0,5', '', room, [0.5, null]],
    ['10000', '1000000', room, [10_000, 100_000_000]],
    ['1', '1 350,50', room, [1, 135_050]],
    ['1,005', '', room, 'Проверьте количество'],
    ['0', '', room, 'Проверьте количество'],
    ['10000,01', '', room, 'Проверьте количество'],
    ['1', '1000000,01', room, 'Проверьте цену'],
    ['1', '-1', room, 'Проверьте цену'],
    ['1', 'сто', room, 'Проверьте цену'],
    ['1', '', twin, 'Строка «Брус»'],
  ]
  for (const [quantity, price, now, expected] of cases) {
    const answer = readItem(item, { quantity, price }, now)
    const taken = answer.value?.value as VoiceItem | undefined
    // An accepted line is compared by its two numbers, a refused one by its first words.
    expect(taken ? [taken.quantity, taken.unitPriceKopecks] : outcome(answer)).toEqual(expected)
  }
})

test('works that an AI has left without a name stay out, and the employee is told', () => {
  const lamp = { label: ' Светильник ', quantity: 6 }
  const answer = (...items: unknown[]) =>
    withNamedWorks({ warnings: ['Шумно.'], items } as unknown as VoiceProposal)
  expect(answer(lamp).warnings).toEqual(['Шумно.'])
  // Of four entries one survives: the others have a blank name, no name, and no object at all. The
  // lamp loses its outer spaces and gets defaults for what it lacks.
  const { items, warnings } = answer({ label: ' ', quantity: 2 }, lamp, { quantity: 1 }, null)
  expect(warnings).toEqual(['Шумно.', 'Работы без названия пропущены: добавьте их вручную.'])
  expect(items).toEqual([
    { label: 'Светильник', unit: '', quantity: 6, unitPriceKopecks: null, catalogMatched: false },
  ])
})
