// Whole numbers, in words of any case or in digits. "Двадцать шесть" is 26, and may also be 20 with a 6
// that belongs to what follows.

import { type Reader, type Reading, type Word, word } from './readers.ts'
import { countsPieces } from './words.ts'

/**
 * The rank of a numeral settles what may still follow it in the same number. "Десять" ranks with
 * the teens, so "двадцать десять" cannot add up to 30.
 */
type Rank = 'ones' | 'teens' | 'tens' | 'hundreds'

const NUMERALS: [pattern: RegExp, value: number, rank: Rank][] = [
  [/^(ноль|нуль|ноля|нуля)$/, 0, 'ones'],
  [/^од(ин|на|но|ну|ной|ного)$/, 1, 'ones'],
  [/^дв(а|е|ух|умя)$/, 2, 'ones'],
  [/^тр(и|ех|емя)$/, 3, 'ones'],
  [/^четыр(е|ех|ьмя)$/, 4, 'ones'],
  [/^пят(ь|и|ью)$/, 5, 'ones'],
  [/^шест(ь|и|ью)$/, 6, 'ones'],
  [/^сем(ь|и|ью)$/, 7, 'ones'],
  [/^вос(емь|ьми|емью)$/, 8, 'ones'],
  [/^девят(ь|и|ью)$/, 9, 'ones'],
  [/^десят(ь|и|ью)$/, 10, 'teens'],
  [/^одиннадцат(ь|и)$/, 11, 'teens'],
  [/^двенадцат(ь|и)$/, 12, 'teens'],
  [/^тринадцат(ь|и)$/, 13, 'teens'],
  [/^четырнадцат(ь|и)$/, 14, 'teens'],
  [/^пятнадцат(ь|и)$/, 15, 'teens'],
  [/^шестнадцат(ь|и)$/, 16, 'teens'],
  [/^семнадцат(ь|и)$/, 17, 'teens'],
  [/^восемнадцат(ь|и)$/, 18, 'teens'],
  [/^девятнадцат(ь|и)$/, 19, 'teens'],
  [/^двадцат(ь|и)$/, 20, 'tens'],
  [/^тридцат(ь|и)$/, 30, 'tens'],
  [/^сорока?$/, 40, 'tens'],
  [/^пят(ьдесят|идесяти)$/, 50, 'tens'],
  [/^шест(ьдесят|идесяти)$/, 60, 'tens'],
  [/^сем(ьдесят|идесяти)$/, 70, 'tens'],
  [/^вос(емьдесят|ьмидесяти)$/, 80, 'tens'],
  [/^девяност(о|а)$/, 90, 'tens'],
  [/^ст(о|а)$/, 100, 'hundreds'],
  [/^двести|двухсот$/, 200, 'hundreds'],
  [/^триста|трехсот$/, 300, 'hundreds'],
  [/^четыреста|четырехсот$/, 400, 'hundreds'],
  [/^пят(ьсот|исот)$/, 500, 'hundreds'],
  [/^шест(ьсот|исот)$/, 600, 'hundreds'],
  [/^сем(ьсот|исот)$/, 700, 'hundreds'],
  [/^вос(емьсот|ьмисот)$/, 800, 'hundreds'],
  [/^девят(ьсот|исот)$/, 900, 'hundreds'],
]

/** What may follow within one number. */
const FOLLOWERS: Record<Rank, Rank[]> = {
  hundreds: ['tens', 'teens', 'ones'],
  tens: ['ones'],
  teens: [],
  ones: [],
}

/**
 * Thousands are kept out of NUMERALS because they multiply what stands before them instead of
 * adding to it.
 */
const thousands = word(/^тысяч[аеиу]?$/)

/** Every whole number that can end somewhere from here on. */
export const wholeNumber: Reader<number> = (words, at) => {
  const short = upToThousand(words, at)
  // Nought cannot count thousands. The extra 1 that takes no word lets a bare "тысяча двести" be
  // 1200.
  const counted = [...short.filter(({ value }) => value > 0), { value: 1, end: at }]
  // "Две тысячи семьсот" gives 2000, ending after "тысячи", and 2700. A pause on either side of
  // "тысячи" stops the number there.
  const long = counted.flatMap(({ value, end }) =>
    isPause(words, at, end)
      ? []
      : thousands(words, end).flatMap(({ end: next }) => [
          { value: value * 1000, end: next },
          ...(isPause(words, at, next)
            ? []
            : upToThousand(words, next)
                .filter((rest) => rest.value > 0)
                .map((rest) => ({ value: value * 1000 + rest.value, end: rest.end }))),
        ]),
  )
  // The short readings stay beside the long ones, since only the caller can tell which leaves no
  // word over.
  return [...short, ...long]
}

/** A pause parts numbers, and so do pieces: "пять, двадцать светильников", "люстр тридцать штук семь ламп". */
const isPause = (words: readonly Word[], at: number, end: number) =>
  end > at && (words[end - 1]?.pause !== '' || countsPieces(words[end - 1]))

/**
 * Digits give one reading, but words give one for each point where the number may end: "триста
 * сорок пять" answers 300, 340 and 345.
 */
function upToThousand(words: readonly Word[], at: number): Reading<number>[] {
  // Past the last word the text is empty, which matches nothing, so the answer is an empty list.
  const text = words[at]?.text ?? ''
  if (/^\d+$/.test(text)) return [{ value: Number(text), end: at + 1 }]
  const readings: Reading<number>[] = []
  let value = 0
  let allowed: Rank[] = ['hundreds', 'tens', 'teens', 'ones']
  for (let end = at; end < words.length; end += 1) {
    const numeral = NUMERALS.find(([pattern]) => pattern.test(words[end]?.text ?? ''))
    // In "двадцать, шесть" the comma ends the number at 20; without the pause, 26 is read as well.
    if (!numeral || !allowed.includes(numeral[2]) || isPause(words, at, end)) break
    // Nought stands only alone. In "двадцать ноль пять" the number ends at 20 and leaves "ноль
    // пять" to the next reader.
    if (numeral[1] === 0 && end > at) break
    value += numeral[1]
    readings.push({ value, end: end + 1 })
    // Ranks only go down: after 300 come tens, teens or ones, after 40 only ones, and after 5
    // nothing.
    allowed = FOLLOWERS[numeral[2]]
  }
  return readings
}
