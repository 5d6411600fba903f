/*
 * These tests run whole sentences through understandRoom and compare the outcome with what an
 * employee would be offered. Most of them flatten the proposal to one line with summary(), so a
 * table row of sentence and expected line is a complete case. The tables cover both directions:
 * sentences that must be understood, and ones where a number could be read in two ways or was
 * taken back and nothing may be proposed. Later tests bring their own price lists, or look
 * directly at notes, warnings, walk and cutouts, which summary() does not show.
 */
import { expect, test } from 'vitest'
import type { VoiceProposal } from '../../../src/data/voice-proposal.ts'
import { DEMO_CATALOG } from '../demo/company.ts'
import { understandRoom } from './index.ts'

/** What the employee could tick: sizes in millimetres, then the works. */
function summary(proposal: VoiceProposal | null): string {
  // The dash stands for null alone. A proposal holding only a walk, a note or a warning gives an
  // empty line instead, so an expected dash checks that nothing at all was proposed.
  if (!proposal) return '—'
  const { roomName, ceilingSelection, heightMm, lengthMm, widthMm, feature, items } = proposal
  const { alongPrevMm, alongNextMm, widthMm: wide, depthMm, offsetFromStartMm } = feature ?? {}
  // The order is fixed and does not follow the speech. Missing values come out as null, undefined
  // or false and are filtered away, and prices are turned from kopecks into roubles: 45000 shows
  // as 450.
  return [
    ...[roomName, ceilingSelection, heightMm && `↕${heightMm}`],
    lengthMm && widthMm && `${lengthMm}×${widthMm}`,
    feature?.location === 'corner' && `угол ${alongPrevMm}×${alongNextMm}`,
    feature?.location === 'wall' &&
      `${feature.kind} ${wide}×${depthMm} ${offsetFromStartMm ?? 'по центру'}`,
    ...items.map(({ label, quantity, unitPriceKopecks: price }) =>
      [label, quantity, ...(price === null ? [] : [`по ${price / 100}`])].join(' '),
    ),
  ]
    .filter(Boolean)
    .join(', ')
}

/**
 * The same height may be said as 2,75 in metres, 270 in centimetres or "два семьсот" in metres and
 * millimetres, and all must end up in millimetres. A lamp named without a number counts as one. In
 * "два семьдесят шесть точек" after a height the six counts the points, while the similar ending
 * after a room's width is among the refused sentences.
 */
const understood: [said: string, summary: string][] = [
  ['высота потолка 2,75, комната 3,40 на 4,20', '↕2750, 3400×4200'],
  [
    // As browsers write it down: no commas, digits as they were said.
    'высота 270 комната 3 40 на 4 20 6 светильников одна люстра',
    '↕2700, 3400×4200, Светильник 6, Подключение люстры 1',
  ],
  [
    'кухня три сорок на четыре двадцать высота два семьдесят шесть точек',
    'Кухня, ↕2700, 3400×4200, Светильник 6',
  ],
  [
    'Спальня, пять на четыре метра, потолки два восемьдесят, матовый белый, люстра и восемь светильников',
    'Спальня, Матовый белый, ↕2800, 5000×4000, Подключение люстры 1, Светильник 8',
  ],
  [
    'длина пять метров двадцать сантиметров ширина метр восемьдесят высота два шестьдесят',
    '↕2600, 5200×1800',
  ],
  ['полтора на два метра, высота два с половиной', '↕2500, 1500×2000'],
  ['триста сорок на четыреста двадцать, высота двести семьдесят пять', '↕2750, 3400×4200'],
  ['три тысячи двести на четыре тысячи сто, высота два семьсот', '↕2700, 3200×4100'],
  ['Высота 2:70. Длина три ноль пять. Ширина четыре.', '↕2700, 3050×4000'],
  ['3х4, высота два семь', '↕2700, 3000×4000'],
  ['вырез в углу, от угла сорок сантиметров в одну сторону, шестьдесят в другую', 'угол 400×600'],
  ['вырез на стене, ширина тридцать сантиметров, глубина двадцать', 'notch 300×200 по центру'],
  ['выступ на стене шириной метр двадцать глубиной 40 отступ от угла 50', 'bump 1200×400 500'],
  ['карниз три двадцать, обход трубы две штуки', 'Карниз/ниша БП-40 3.2, Обход трубы 2'],
  ['светильники шесть штук по четыреста пятьдесят рублей', 'Светильник 6 по 450'],
  ['полотно восемнадцать квадратов, пк четырнадцать три метра', 'Полотно 18, ПК-14 3'],
  [
    '5 доп углов по 300 рублей, 6 светильников по тысяче рублей',
    'Доп. угол 5 по 300, Светильник 6 по 1000',
  ],
  ['шесть светильников по периметру, люстра в центре', 'Светильник 6, Подключение люстры 1'],
  ['люстра не нужна, точек четыре', 'Светильник 4'],
  ['высота два семьдесят. Шторы оставить.', '↕2700'],
  ['высота 2 40 карниз 3 20', '↕2400, Карниз/ниша БП-40 3.2'],
  [
    '2 угла световой линии, 2 торца световой линии',
    'Угол световой линии 2, Торец световой линии 2',
  ],
  [
    'высота два сорок восемь светильников восемь установок светильника',
    '↕2400, Светильник 8, Установка светильника 8',
  ],
  [
    '6 светильников по 500 рублей за штуку, полотно 18 квадратов по 700 рублей за квадратный метр',
    'Светильник 6 по 500, Полотно 18 по 700',
  ],
]
// One test for each sentence, so a failure names the sentence and the others still run.
for (const [said, expected] of understood)
  test(`"${said}"`, () =>
    expect(summary(understandRoom(said, DEMO_CATALOG.roomItems))).toBe(expected))

// What could be two numbers, was taken back, or speaks of something else.
const refused = [
  'три сорок на четыре двадцать шесть светильников',
  'высота два семьдесят, ой, два восемьдесят',
  'высота два семьдесят, люстра, не два семьдесят, а два восемьдесят',
  'шесть светильников, нет, восемь',
  'высота примерно два семьдесят',
  'высота два семьдесят с копейками',
  'метр пять на два метра пять',
  'комната 2070 на 340',
  'окно ширина полтора, высота метр сорок',
  'комната 3 на 4, окно 1,5 на 1,4',
  'светильники пять шесть штук',
  'светильники девяносто шесть штук',
  'обход трубы тридцать два',
  'труба двадцать',
  'люстра пять тысяч',
  'высота три двадцать светильники по пятьсот рублей',
  'по два светильника в каждом углу',
  'гардина три метра, две гардины',
  'карниз три двадцать две штуки',
  'вырез на стене шестьдесят на двадцать',
  'на второй стене ниша шириной 60 глубиной 20',
  'добрый день',
]
// A note alone would fail here as well, since the result has to be null. In the first sentence the
// width could be 4.26 with uncounted lamps or 4.20 with six of them, and neither reading may win.
for (const said of refused)
  test(`nothing of "${said}"`, () =>
    expect(summary(understandRoom(said, DEMO_CATALOG.roomItems))).toBe('—'))

// The labels contain brackets, signs and bare asterisks, so they must not upset the search for a
// work or match by accident.
test('a price list of any form is searched', () => {
  const works = ['Замер', 'Труба (d>50) [+]', 'Установка точечного светильника', '***'].map(
    (label) => ({ label, unit: 'шт.' }),
  )
  expect(summary(understandRoom('6 точек, 2 трубы по 500 рублей', works))).toBe(
    'Установка точечного светильника 6, Труба (d>50) [+] 2 по 500',
  )
  // The price was said in roubles while the estimate counts in another currency, so the pipes are
  // not offered even without their price.
  expect(understandRoom('2 трубы по 500 рублей', works, 'KZT')).toBeNull()
  // The singular does not go with 20, yet the 20 could also belong to the height as 3.20. The
  // sentence is refused as a whole, height included.
  expect(understandRoom('высота 3 20 светильник', works)).toBeNull()
  const mounting = [{ label: 'Монтаж кронштейна', unit: 'шт.' }]
  expect(understandRoom('высота 3 20 кронштейн по 500 рублей', mounting)).toBeNull()
  // With no length in front, the same work and price are accepted and the 20 can only be the
  // count.
  expect(summary(understandRoom('20 кронштейнов по 500 рублей', mounting))).toBe(
    'Монтаж кронштейна 20 по 500',
  )
  // The spoken word is found although the label begins with a Latin abbreviation.
  const lamps = [{ label: 'LED лампа', unit: 'шт.' }]
  expect(summary(understandRoom('5 ламп по 500 рублей', lamps))).toBe('LED лампа 5 по 500')
})

test('a number counts the work behind it, unless a length may have taken it', () => {
  // The grammatical form decides many of these. "20 светильников" agrees, so the height is 3
  // metres and 20 are counted; "20 светильник" does not, so nothing is taken. "Бра" has one form
  // for every number, so "семьдесят два бра" stays open between 72 and 70 with two lamps, whereas
  // "70 5 бра" written in digits is clear.
  const cases: [said: string, listed: string[], summary: string][] = [
    ['две люстры по 1000 рублей', ['Установка люстр'], 'Установка люстр 2 по 1000'],
    ['высота 2 70 6 ламп', ['Установка лампы'], '↕2700, Установка лампы 6'],
    ['высота 270 22 лампы', ['Лампа'], '↕2700, Лампа 22'],
    ['высота 3 12 лампы', ['Лампа'], '—'],
    ['высота 3 20 светильников', ['Светильники'], '↕3000, Светильники 20'],
    ['высота 3 20 светильник', ['Светильники'], '—'],
    ['высота 3 21 датчик по 500 рублей', ['Монтаж датчика'], '—'],
    ['датчик двадцать две лампы', ['Датчики', 'Лампы'], '—'],
    ['высота 3 20 накладной светильник', ['Накладные светильники'], '—'],
    ['5 доп углов, 7 люстр', ['Доп. углы', 'Люстры'], 'Доп. углы 5, Люстры 7'],
    ['датчик 1 штука 571 на 407', ['Датчик'], '5710×4070, Датчик 1'],
    ['теневой профиль 3 штуки', ['Профиль теневой'], '—'],
    ['высота два семьдесят два бра', ['Бра'], '—'],
    ['высота два семьдесят два бра', ['Установка бра'], '—'],
    ['высота 2 70 5 бра', ['Установка бра'], '↕2700, Установка бра 5'],
  ]
  for (const [said, listed, expected] of cases) {
    const works = listed.map((label) => ({ label, unit: 'шт.' }))
    // The sentence is compared along with the result only so that a failure shows which case it
    // was.
    expect([said, summary(understandRoom(said, works))]).toEqual([said, expected])
  }
})

test('what is left over is warned of and kept as a note', () => {
  const said = 'комната четыре на три, высота два семьдесят. Две розетки у окна'
  // The fallback to an empty object turns a null proposal into failed expectations instead of an
  // exception while destructuring.
  const { warnings, notes } = understandRoom(said, DEMO_CATALOG.roomItems) ?? {}
  // The note begins with a capital and the warning quotes the same words in lower case. The
  // warning is there because the words contain a number.
  expect(notes).toBe('Две розетки у окна')
  expect(warnings).toEqual(['Не разобрано: «две розетки у окна». Проверьте и введите вручную.'])
})

test('a walk along the walls, with a niche in one of them', () => {
  const said =
    'стена пять метров, поворот вправо девяносто градусов, стена четыре метра направо стена пять метров направо стена четыре метра, на второй стене ниша шириной 60 глубиной 20 сантиметров'
  const { walk, cutouts } = understandRoom(said, DEMO_CATALOG.roomItems) ?? {}
  expect(walk?.map(({ lengthMm }) => lengthMm)).toEqual([5000, 4000, 5000, 4000])
  // A bare "направо" counts as 90 degrees, just like the turn said in full. The last wall has no
  // turn because none was said after it.
  expect(walk?.map(({ turnAfterDeg }) => turnAfterDeg)).toEqual([90, 90, 90, undefined])
  // Walls are counted from 0, so the second one has index 1. The sizes 60 and 20 were said in
  // centimetres.
  expect(cutouts).toMatchObject([{ wallIndex: 1, widthMm: 600, depthMm: 200 }])
  // The sixth wall is also followed by a turn, which must not add a seventh wall.
  const sixWalls = Array(6).fill('стена три метра направо').join(' ')
  expect(understandRoom(sixWalls, [])?.walk).toHaveLength(6)
})

test('a counted work may begin with its quality', () => {
  // The labels are in the singular and the speech in the plural, so adjective and noun both have
  // to be matched across their endings.
  const works = ['Накладной светильник', 'Вентиляционная решётка'].map((label) => ({
    label,
    unit: 'шт',
  }))
  const said = 'пять накладных светильников по 500 рублей, две вентиляционные решётки по 700 рублей'
  expect(summary(understandRoom(said, works))).toBe(
    'Накладной светильник 5 по 500, Вентиляционная решётка 2 по 700',
  )
})

test('a number at the end of a walk belongs to its last wall, or counts what follows', () => {
  // An undefined length always comes with a dash here: when the last number is open, as in 4.21
  // with a lamp or 4.20 with one lamp, the whole walk is dropped and not just its last wall.
  const cases: [end: string, lastMm: number | undefined, works: string][] = [
    ['четыре метра двенадцать светильников', 4000, 'Светильник 12'],
    ['4 20 светильников карниз 3 20 2 блока', 4000, 'Светильник 20, Карниз/ниша БП-40 3.2, Блок 2'],
    ['четыре одиннадцать светильников', 4000, 'Светильник 11'],
    ['четыре сорок пять люстра', 4450, 'Подключение люстры 1'],
    ['4 12 светильников 1 люстра', 4000, 'Светильник 12, Подключение люстры 1'],
    ['четыре двадцать одна люстра', undefined, '—'],
    ['4 20 точка', undefined, '—'],
    ['четыре семьдесят труба по пятьсот рублей', undefined, '—'],
    ['4 72 труба по 500 рублей', undefined, '—'],
    ['четыре двадцать шесть светильников', undefined, '—'],
    ['четыре метра семьдесят сантиметров карниза', undefined, '—'],
  ]
  // Each of these could be one metre with 45 degrees or 1.40 with 5 degrees. Nine such choices
  // make 512 combinations; kept as separate cuts they would exceed the 300 that agreedPhrases
  // allows, and nothing would be understood.
  const bay = 'стена метр сорок пять градусов направо '.repeat(9)
  const walls = 'стена три метра направо '.repeat(14) + bay
  for (const [end, lastMm, works] of cases) {
    const proposal = understandRoom(`${walls}стена ${end}`, DEMO_CATALOG.roomItems)
    // There are 14 straight walls and 9 of the bay in front, so index 23 is the wall whose ending
    // is tested.
    expect([end, proposal?.walk?.[23]?.lengthMm, summary(proposal)]).toEqual([end, lastMm, works])
  }
})
