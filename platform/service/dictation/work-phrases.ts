// Works and their quantities, by the names of the company's price list: "шесть светильников", "карниз три
// двадцать", "подключение люстры".

import type { VoiceItem } from '../../../src/data/voice-proposal.ts'
import { area, lengthWithUnit } from './lengths.ts'
import { wholeNumber } from './numbers.ts'
import {
  atOnce,
  either,
  inOrder,
  longest,
  maybe,
  type Reader,
  type Reading,
  turned,
  type Word,
  word,
} from './readers.ts'
import type { Proposed } from './room-phrases.ts'
import { splitWords } from './words.ts'

export interface PricedWork {
  label: string
  unit: string
}

const MAX_QUANTITY = 10_000
/** "Светильники девяносто" tells their size, and "люстры пятьсот" their price. */
const MAX_COUNT_AFTER_NAME = 30

/** One word names a work when no other work has it, but not the name of an action or a quality. */
const NO_THING =
  /^(установк|разводк|пайк|прокладк|закладк|врезк|замен|работ)|(ние|тие|аж|ый|ий|ой|ая|яя|ое|ее)$/
const SHAPES = /^(ниша|вырез|выступ|потолок|стена|угол)$/

/** The trade's other names, where the price list does not use them itself. */
const SYNONYMS: [said: string, listed: string][] = [
  ['точка', 'светильник'],
  ['спот', 'светильник'],
]

/** Prices are named in roubles, so an estimate in another currency hears none. */
export function workPhrase(works: readonly PricedWork[], currency: string): Reader<Proposed> {
  const price = currency === 'RUB' ? rubles : () => []
  const listed = works
    .map((work) => ({ work, words: splitWords(work.label).map(({ text }) => text) }))
    .filter(({ words }) => words.length > 0)
  const stems = listed.map(({ words }) => new Set(words.map(stemOf)))
  const worksWith = (text: string) => stems.filter((own) => own.has(stemOf(text))).length
  return either(
    ...listed.flatMap(({ work, words }) => {
      const short =
        words.length === 1 ? words : words.filter((text) => isThing(text) && worksWith(text) === 1)
      const others = SYNONYMS.filter(
        ([said, name]) =>
          worksWith(said) === 0 && short.some((text) => stemOf(text) === stemOf(name)),
      ).map(([said]) => said)
      const names = [words, ...[...short, ...others].map((text) => [text])]
      return [...names.map((name) => readWork(work, name, price)), readSingle(work, words, price)]
    }),
  )
}

const isThing = (text: string) =>
  /^\p{L}{3,}$/u.test(text) && !NO_THING.test(text) && !SHAPES.test(text)

function readWork(
  { label, unit }: PricedWork,
  name: string[],
  price: Reader<number>,
): Reader<Proposed> {
  const [first, ...rest] = name.map(listedWord) as [Reader<unknown>, ...Reader<unknown>[]]
  const amount = quantityIn(unit)
  const counted: Reader<number> = either(
    turned(atOnce(amount, first, ...rest), ([quantity]) => quantity as number),
    amount === wholeNumber
      ? countAfterName(name[0] ?? '', atOnce(first, ...rest))
      : turned(
          inOrder(atOnce(first, ...rest), maybe(word(/^длин(а|ой)$/)), amount),
          ([, , quantity]) => quantity,
        ),
    ...(rest.length > 0
      ? [turned(atOnce(first, amount, ...rest), ([, quantity]) => quantity as number)]
      : []),
  )
  const work = turned(inOrder(counted, maybe(price)), ([quantity, unitPriceKopecks]) =>
    quantity > 0 && quantity <= MAX_QUANTITY
      ? itemOf({ label, unit, quantity, unitPriceKopecks })
      : null,
  )
  if (amount !== wholeNumber) return work
  return (words, at) =>
    work(words, at).flatMap((reading) => judgeCount(reading, name[0] ?? '', words, at))
}

/** "Сорок пять люстра", "светильников одна": there the number belongs to what stands beside it. */
function judgeCount(
  reading: Reading<Proposed>,
  listed: string,
  words: readonly Word[],
  at: number,
): Reading<Proposed>[] {
  const [{ label, quantity, unitPriceKopecks }] = reading.value.items as [VoiceItem]
  const before = wholeNumber(words, at).find(({ value }) => value === quantity)
  const said = words[before?.end ?? at]?.text ?? ''
  if (!before) return [{ ...reading, isOdd: quantity === 1 && isPlural(said, listed) }]
  // "Две штуки светильников".
  const count = countsPieces(words[before.end - 1]) ? 5 : quantity
  const isFit = canCount(count, said, kindOf(listed, label))
  // "Четыре семьдесят труба по пятьсот рублей" speaks of one.
  if (!isFit && unitPriceKopecks !== null) return []
  return [{ ...reading, isOdd: !isFit }]
}

/** "Две штуки". */
const countsPieces = (said: Word | undefined) => / шт/.test(said?.raw ?? '')

const isMany = (count: number) => /(1.|[05-9])$/.test(String(count))

/**
 * The endings of a word, or of its quality, after "два" and after "пять"; `other`: "кольцо", or a list that says
 * "светильники".
 */
const COUNTED = {
  masculine: { few: /([ая]|[ыи]х)$/, many: /(ов|ев|ей|[ыи]х)$/ },
  feminine: { few: /([ыие]|[ыи]х)$/, many: /[^аяоеуюыиь]$/ },
  other: { few: /([аяыие]|[ыи]х)$/, many: /[^аяоеуюыиь]$/ },
}

/** Nobody says "семьдесят труба" or "сорок два светильники". */
function canCount(count: number, said: string, kind: keyof typeof COUNTED): boolean {
  if (/^(бра|реле|жалюзи)$/.test(said)) return true
  if (isMany(count)) return COUNTED[kind].many.test(said)
  return /1$/.test(String(count)) ? !/(ов|ев|ей|ы|и)$/.test(said) : COUNTED[kind].few.test(said)
}

/** By its ending in the price list, which says "труба" and "LED лампа", but also "обход трубы". */
function kindOf(listed: string, label: string): keyof typeof COUNTED {
  const words = splitWords(label).map(({ text }) => text)
  const before = words[words.indexOf(listed) - 1]
  const isSubject = before === undefined || /^.{1,3}$|(ая|яя|ые)$/.test(before)
  if (/[ая]$/.test(listed)) return isSubject ? 'feminine' : 'masculine'
  if (/[ыи]$/.test(listed)) return isSubject ? 'other' : 'feminine'
  if (/[ое]$/.test(listed)) return 'other'
  return /(?<!тел)ь$/.test(listed) ? 'feminine' : 'masculine'
}

const isPlural = (said: string, listed: string) =>
  /([ыи]|^бра)$/.test(said) || (said !== listed && !/[аяоеую]$/.test(said))

/** "Точек шесть", "обход трубы две штуки"; but "труба двадцать" is one pipe of that size. */
function countAfterName(listed: string, name: Reader<unknown>): Reader<number> {
  const counted = turned(inOrder(name, wholeNumber), ([, count]) => count)
  return (words, at) =>
    counted(words, at).filter(({ value: count, end }) => {
      const said = words[at]?.text ?? ''
      const isCounted = isPlural(said, listed) || count === 1 || countsPieces(words[end - 1])
      return isCounted && count <= MAX_COUNT_AFTER_NAME
    })
}

/** A thing in the singular is one: "подключение люстры", "люстра". */
function readSingle(
  { label, unit }: PricedWork,
  words: string[],
  price: Reader<number>,
): Reader<Proposed> {
  const isCounted = !isLength(unit) && !isArea(unit) && !/[ыи]$/.test(words[0] ?? '')
  const isLamp = words.some((text) => stemOf(text) === stemOf('люстра'))
  const exact = atOnce(...words.map(sameWord))
  const single = isLamp ? either<unknown>(exact, lamp) : exact
  return turned(inOrder<[unknown, number | null]>(single, maybe(price)), ([, unitPriceKopecks]) =>
    isCounted ? itemOf({ label, unit, quantity: 1, unitPriceKopecks }) : null,
  )
}

const hanging = maybe(word(/^(подключить|повесить)$/))
const lamp = longest(atOnce(hanging, word(/^люстр[ау]$/), hanging))

const itemOf = (item: Omit<VoiceItem, 'catalogMatched'>): Proposed => ({
  items: [{ ...item, catalogMatched: true }],
})

// --- Quantities and prices

const isArea = (unit: string) => /м²|м2|кв/i.test(unit)
const isLength = (unit: string) => /^(м|м\.|пог.*|п\.? ?м\.?|м\.? ?п\.?)$/i.test(unit.trim())

function quantityIn(unit: string): Reader<number> {
  if (isArea(unit)) return area
  return isLength(unit) ? metres : wholeNumber
}

/** "Карниз три двадцать две штуки" are two of them, not 3,22 m. */
const metres = turned(
  (words, at) => lengthWithUnit(words, at).filter(({ end }) => !countsPieces(words[end - 1])),
  (mm) => (mm % 10 === 0 ? mm / 1000 : null),
)

const rubles: Reader<number> = turned(
  atOnce(
    word(/^по$/),
    either(
      wholeNumber,
      turned(atOnce(word(/^полтор[аы]$/), word(/^тысячи$/)), () => 1500),
    ),
    word(/^(р|руб|рубл(ь|я|ей)|₽)$/),
    maybe(atOnce(word(/^за$/), word(/^(метр|место|каждый|один)$/))),
  ),
  ([, amount]) => amount * 100,
)

// --- Words of the list in any case

const sameWord = (listed: string) => turned(word(/./), (text) => (text === listed ? text : null))

function listedWord(text: string): Reader<unknown> {
  if (/^\d+$/.test(text))
    return turned(wholeNumber, (value) => (value === Number(text) ? value : null))
  const stem = stemOf(text)
  return (words, at) => {
    const said = words[at]?.text
    return said !== undefined && stemOf(said) === stem ? [{ value: said, end: at + 1 }] : []
  }
}

const ENDING =
  /(ами|ями|ого|его|ов|ев|ей|ах|ях|ом|ем|ой|ый|ий|ая|яя|ое|ее|ые|ие|ых|их|ую|юю|[аяоеиыуюьй])$/

function stemOf(text: string): string {
  let stem = text
  while (stem.length > 3 && ENDING.test(stem) && stem.replace(ENDING, '').length > 2)
    stem = stem.replace(ENDING, '')
  // "Угол" has lost its vowel in "угла", and "точек" has got one.
  return stem.replace(/([^аеиоуыэюя])[ое]([^аеиоуыэюя])$/, '$1$2')
}
