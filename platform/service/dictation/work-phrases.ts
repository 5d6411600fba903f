// Works and their quantities, by the names of the company's price list: "шесть светильников", "карниз три
// двадцать", "подключение люстры". A number before a work counts it. Where a length may have taken that number and
// left the work none, both are weighed, and only an ending that comes from counting decides.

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
  turned,
  type Word,
  word,
} from './readers.ts'
import type { Proposed } from './room-phrases.ts'
import { countsPieces, isNumber, splitWords } from './words.ts'

export interface PricedWork {
  label: string
  unit: string
}

const MAX_QUANTITY = 10_000
/** "Светильники девяносто" tells their size, and "люстры пятьсот" their price. */
const MAX_COUNT_AFTER_NAME = 30

/** A word for an action or a quality names no work by itself, even if no other work has it. */
const NO_THING =
  /^(установк|разводк|пайк|прокладк|закладк|врезк|замен|работ)|(ние|тие|аж|ый|ий|ой|ая|яя|ое|ее)$/
const SHAPES = /^(ниша|вырез|выступ|потолок|стена|угол)$/

/** A plural in the price list: "светильники", "накладные светильники". */
const LISTED_PLURAL = /([ыи]|ые)$/

/** The trade's other names, where the price list does not use them itself. */
const SYNONYMS: [said: string, listed: string][] = [
  ['точка', 'светильник'],
  ['спот', 'светильник'],
]

/** Prices are named in roubles, so an estimate in another currency hears none. */
export function workPhrase(
  works: readonly PricedWork[],
  currency: string,
): Reader<Proposed | null> {
  const price = currency === 'RUB' ? rubles : () => []
  const listed = works
    .map((work) => ({ work, words: splitWords(work.label).map(({ text }) => text) }))
    .filter(({ words }) => words.length > 0)
  const stems = listed.map(({ words }) => new Set(words.map(stemOf)))
  const worksWith = (text: string) => stems.filter((own) => own.has(stemOf(text))).length
  const isCounted = endingsOfCounting(listed.map(({ words }) => words[0] ?? ''))
  const outsideName = outsideNames(listed.map(({ words }) => words))
  return either<Proposed | null>(
    ...listed.flatMap(({ work, words }) => {
      const short =
        words.length === 1 ? words : words.filter((text) => isThing(text) && worksWith(text) === 1)
      const others = SYNONYMS.filter(
        ([said, name]) =>
          worksWith(said) === 0 && short.some((text) => stemOf(text) === stemOf(name)),
      ).map(([said]) => said)
      const names = [words, ...[...short, ...others].map((text) => [text])]
      const counted = names.map((name) => {
        const read = readWork(work, name, price, countBefore(isCounted))
        return name.length === 1 ? outsideName(read) : read
      })
      return [
        ...counted,
        ...(isMeasured(work.unit) ? [] : [readUncounted(work, names, price, isCounted)]),
      ]
    }),
  )
}

/**
 * A word that a listed name holds beside the one before it names nothing by itself: no second work begins with "углов
 * семь" in "пять доп углов семь люстр", nor with "профиль" in "теневой профиль три метра".
 */
function outsideNames(names: string[][]) {
  const pairOf = (one: string, other: string) => [stemOf(one), stemOf(other)].sort().join(' ')
  const pairs = new Set(
    names.flatMap((name) =>
      name.slice(1).map((text, index) => pairOf(name[index] as string, text)),
    ),
  )
  return (read: Reader<Proposed>): Reader<Proposed> =>
    (words, at) => {
      const [before, first] = [words[at - 1], words[at]]
      const isInside =
        before && first && !isNumber(before) && pairs.has(pairOf(before.text, first.text))
      return isInside ? [] : read(words, at)
    }
}

const isThing = (text: string) =>
  /^\p{L}{3,}$/u.test(text) && !NO_THING.test(text) && !SHAPES.test(text)

function readWork(
  { label, unit }: PricedWork,
  name: string[],
  price: Reader<number>,
  count: Reader<number>,
): Reader<Proposed> {
  const [first, ...rest] = name.map(listedWord) as [Reader<unknown>, ...Reader<unknown>[]]
  const amount = isMeasured(unit) ? sizeIn(unit) : count
  const counted: Reader<number> = either(
    turned(atOnce(amount, first, ...rest), ([quantity]) => quantity as number),
    isMeasured(unit)
      ? turned(
          inOrder(atOnce(first, ...rest), maybe(word(/^длин(а|ой)$/)), amount),
          ([, , quantity]) => quantity,
        )
      : countAfterName(name[0] ?? '', atOnce(first, ...rest)),
    ...(rest.length > 0
      ? [turned(atOnce(first, amount, ...rest), ([, quantity]) => quantity as number)]
      : []),
  )
  return turned(inOrder(counted, maybe(price)), ([quantity, unitPriceKopecks]) =>
    quantity > 0 && quantity <= MAX_QUANTITY
      ? itemOf({ label, unit, quantity, unitPriceKopecks })
      : null,
  )
}

/** Whether the word there has its ending from the number before it. */
type IsCounted = (words: readonly Word[], at: number) => boolean

/** Words that sound the same for one and for many, so nothing tells whether the number before them counts them. */
const UNCHANGING = /^(бра|реле|жалюзи)$/

/** What a number makes of any word: "две люстры", "два светильника", "пять ламп". */
const AGREES = /^(\d*(?<!1)[2-4]|три|четыре) .*[аяыи]$|^два .*[ая]$|^две .*[ыи]$|[^аяоеуюыи]$/

/** Nobody calls one lamp "светильников", nor "ламп" where the price list says "лампа". */
function endingsOfCounting(listed: string[]): IsCounted {
  const names = [...listed, ...SYNONYMS.map(([said]) => said)].filter(
    (name) => !LISTED_PLURAL.test(name),
  )
  const singulars = new Map(names.map((name) => [stemOf(name), name]))
  return (words, at) => {
    const [number, said = ''] = [words[at - 1], words[at]?.text]
    const singular = singulars.get(stemOf(said)) ?? said
    const isSeveral = said !== singular || /(ов|ев|ей|[ыи]х?)$/.test(said)
    const agrees = isSeveral && !UNCHANGING.test(said) && AGREES.test(`${number?.text} ${said}`)
    return countsPieces(number) || agrees
  }
}

/** In "четыре сорок пять люстра" nothing is counted, in "четыре двадцать одна люстра" it may be. */
const countBefore =
  (isCounted: IsCounted): Reader<number> =>
  (words, at) =>
    wholeNumber(words, at).map(({ value, end }) => ({
      value,
      end,
      isOdd:
        !/(?<!1)1$/.test(String(value)) &&
        !UNCHANGING.test(words[end]?.text ?? '') &&
        !isCounted(words, end),
    }))

const isPlural = (said: string, listed: string) =>
  UNCHANGING.test(said) ||
  /([ыи]|ов|ев|ей)$/.test(said) ||
  (said !== listed && !/[аяоеую]$/.test(said))

/** "Точек шесть", "обход трубы две штуки"; but "труба двадцать" is one pipe of that size. */
function countAfterName(listed: string, name: Reader<unknown>): Reader<number> {
  const counted = turned(inOrder(name, wholeNumber), ([, count]) => count)
  return (words, at) =>
    counted(words, at).flatMap(({ value: count, end }) => {
      const said = words[at]?.text ?? ''
      const isCounted = isPlural(said, listed) || count === 1 || countsPieces(words[end - 1])
      return isCounted && count <= MAX_COUNT_AFTER_NAME ? [{ value: count, end, isOdd: true }] : []
    })
}

/**
 * A thing in the singular is one: "подключение люстры", "люстра". Of others nobody has said how many, if a length has
 * taken the number before them.
 */
function readUncounted(
  { label, unit }: PricedWork,
  names: string[][],
  price: Reader<number>,
  isCounted: IsCounted,
): Reader<Proposed | null> {
  const [words = []] = names
  const isLamp = words.some((text) => stemOf(text) === stemOf('люстра'))
  const exact = atOnce(...words.map(sameWord))
  const single = isLamp ? either<unknown>(exact, lamp) : exact
  const one = turned(
    inOrder<[unknown, number | null]>(single, maybe(price)),
    ([, unitPriceKopecks]) =>
      LISTED_PLURAL.test(words[0] ?? '')
        ? null
        : itemOf({ label, unit, quantity: 1, unitPriceKopecks }),
  )
  const anyName = either(...names.map((name) => atOnce(...name.map(listedWord))))
  const some = inOrder<unknown[]>(anyName, maybe(price))
  return (said, at) => {
    const known = one(said, at)
    const isBehindNumber = at > 0 && isNumber(said[at - 1] as Word)
    if (known.length > 0 || !isBehindNumber || isCounted(said, at)) return known
    return some(said, at).map(({ end }) => ({ value: null, end }))
  }
}

const hanging = maybe(word(/^(подключить|повесить)$/))
const lamp = longest(atOnce(hanging, word(/^люстр[ау]$/), hanging))

const itemOf = (item: Omit<VoiceItem, 'catalogMatched'>): Proposed => ({
  items: [{ ...item, catalogMatched: true }],
})

// --- Quantities and prices

const isArea = (unit: string) => /м²|м2|кв/i.test(unit)
const isLength = (unit: string) => /^(м|м\.|пог.*|п\.? ?м\.?|м\.? ?п\.?)$/i.test(unit.trim())

const isMeasured = (unit: string) => isArea(unit) || isLength(unit)
const sizeIn = (unit: string) => (isArea(unit) ? area : metres)

const metres = turned(lengthWithUnit, (mm) => (mm % 10 === 0 ? mm / 1000 : null))

/** "За штуку" is one word here, since the readers do not see pieces. */
const perUnit = either<unknown>(
  (words, at) => (countsPieces(words[at]) ? word(/^за$/)(words, at) : []),
  atOnce(word(/^за$/), word(/^квадрат(ов|ный)?$/), maybe(word(/^метр$/))),
  atOnce(word(/^за$/), word(/^(метр|место|кажд(ый|ую)|один|одну|1)$/)),
)

const rubles: Reader<number> = turned(
  atOnce(
    word(/^по$/),
    either(
      wholeNumber,
      turned(atOnce(word(/^полтор[аы]$/), word(/^тысячи$/)), () => 1500),
    ),
    word(/^(р|руб|рубл(ь|я|ей)|₽)$/),
    maybe(perUnit),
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
