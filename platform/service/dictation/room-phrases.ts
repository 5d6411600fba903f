// What is said of a room as a whole: its name, sizes and ceiling.

import type { VoiceProposal } from '../../../src/data/voice-proposal.ts'
import { area, length, lengthPair } from './lengths.ts'
import {
  atOnce,
  either,
  inSpeech,
  longest,
  maybe,
  type Reader,
  repeated,
  turned,
  word,
} from './readers.ts'

/**
 * Each phrase fills in only the fields it names. An empty object means that the words were
 * understood but add nothing.
 */
export type Proposed = Partial<Omit<VoiceProposal, 'warnings'>>

/**
 * Millimetres, both ends included. "Высота метр" comes to 1000 and is no height.
 */
const isHeight = (mm: number) => mm >= 1500 && mm <= 6000
/**
 * Millimetres, both ends included. "Сорок на шестьдесят сантиметров" is 400 by 600 and so no room,
 * because one side is too short.
 */
const isSide = (mm: number) => mm >= 500 && mm <= 50_000

// --- Height

const heightWords = either<unknown>(
  atOnce(word(/^высот(а|у|ой)$/), maybe(word(/^(потолк(а|ов)|стен(ы)?)$/))),
  atOnce(word(/^потол(ки|ок)$/)),
)

/**
 * The number may follow the word or precede it. Both use the height scale, where "два семь" is
 * 2700 and a bare "два" is refused as unfinished.
 */
const height: Reader<Proposed> = turned(
  either(
    turned(atOnce(heightWords, length('height')), ([, mm]) => mm),
    turned(
      atOnce(length('height'), word(/^(высот(а|ой)|в)$/), maybe(word(/^высоту$/))),
      readSuffix,
    ),
  ),
  (heightMm) => (isHeight(heightMm) ? { heightMm } : null),
)

/** "Два семьдесят высота", "два семьдесят в высоту"; "в" alone means something else. */
function readSuffix([mm, first, second]: [number, string, string | null]): number | null {
  // Both must hold or neither: "в" needs "высоту" after it, and "высота" must not have it.
  return (first === 'в') === (second !== null) ? mm : null
}

// --- Sides

const BY = /^(на|х)$/

/**
 * Sides joined by "на" are taken as length, then width. Named sides may come in either order:
 * "ширина три, длина четыре" gives a length of 4000 and a width of 3000. Named sides may also be
 * parted by a full stop, while a pair with "на" allows no pause.
 */
const rectangle: Reader<Proposed> = turned(
  either(
    lengthPair('room', BY),
    turned(
      inSpeech(word(/^длин(а|ой)$/), length('room'), and(), word(/^ширин(а|ой)$/), length('room')),
      ([, lengthMm, , , widthMm]): [number, number] => [lengthMm, widthMm],
    ),
    turned(
      inSpeech(word(/^ширин(а|ой)$/), length('room'), and(), word(/^длин(а|ой)$/), length('room')),
      ([, widthMm, , , lengthMm]): [number, number] => [lengthMm, widthMm],
    ),
  ),
  ([lengthMm, widthMm]) => (isSide(lengthMm) && isSide(widthMm) ? { lengthMm, widthMm } : null),
)

/**
 * "Три на четыре на два семьдесят" gives 3000, 4000 and 2700. The third number is read on the
 * height scale, and the rectangle alone remains a shorter reading.
 */
const box: Reader<Proposed> = turned(
  atOnce(rectangle, word(BY), length('height')),
  ([sides, , heightMm]) => (isHeight(heightMm) ? { ...sides, heightMm } : null),
)

/**
 * This has to be a hoisted function: `rectangle` calls it above while the module is still loading,
 * when a constant declared here would throw.
 */
export function and(): Reader<string | null> {
  return maybe(word(/^(и|а)$/))
}

/** The room's sides cannot be told from its area, so it becomes a note. */
const roomArea: Reader<Proposed> = turned(
  atOnce(maybe(word(/^площадь(ю)?$/)), area),
  ([, squareMetres]) => ({
    notes: `Площадь названа: ${String(squareMetres).replace('.', ',')} м²`,
  }),
)

// --- Name and ceiling

const ROOMS: [spoken: RegExp, name: string][] = [
  [/^кухн[яюеи]$/, 'Кухня'],
  [/^зала?$/, 'Зал'],
  [/^гостин(ая|ую|ой)$/, 'Гостиная'],
  [/^спальн[яюеи]$/, 'Спальня'],
  [/^детск(ая|ую|ой)$/, 'Детская'],
  [/^прихож(ая|ую|ей)$/, 'Прихожая'],
  [/^коридор$/, 'Коридор'],
  [/^кабинет$/, 'Кабинет'],
  [/^(санузел|туалет)$/, 'Санузел'],
  [/^ванн(ая|ую|ой)$/, 'Ванная'],
  [/^балкон$/, 'Балкон'],
  [/^лоджи[яю]$/, 'Лоджия'],
  [/^гардероб(ная|ную)?$/, 'Гардероб'],
  [/^столов(ая|ую)$/, 'Столовая'],
  [/^холл$/, 'Холл'],
]

/**
 * "Кухня гостиная" reads both as the joint name and as "Кухня" with a word left over; `longest` in
 * `roomPhrase` keeps the joint one.
 */
const roomName: Reader<Proposed> = either<Proposed>(
  turned(atOnce(word(/^кухн[яюеи]$/), word(/^гостин(ая|ую|ой)$/)), () => ({
    roomName: 'Кухня-гостиная',
  })),
  ...ROOMS.map(([spoken, name]) => turned(word(spoken), () => ({ roomName: name }))),
)

/**
 * The order matters: finishes come first, then colours, and FINISHES marks the border. Patterns
 * spell "черн" with "е" because `splitWords` replaces every "ё", while the names keep it.
 */
const LOOKS: [spoken: RegExp, look: string][] = [
  [/^матов(ый|ое|ая|ого)$/, 'матовый'],
  [/^(глянец|глянцев(ый|ое|ая|ого))$/, 'глянцевый'],
  [/^(сатин|сатинов(ый|ое|ая|ого))$/, 'сатиновый'],
  [/^(ткань|тканев(ый|ое|ая|ого))$/, 'тканевый'],
  [/^парящ(ий|ее|ая)$/, 'парящий'],
  [/^теневой$/, 'теневой'],
  [/^бел(ый|ое|ая|ого)$/, 'белый'],
  [/^черн(ый|ое|ая|ого)$/, 'чёрный'],
  [/^сер(ый|ое|ая|ого)$/, 'серый'],
  [/^бежев(ый|ое|ая|ого)$/, 'бежевый'],
  [/^молочн(ый|ое|ая|ого)$/, 'молочный'],
]
/**
 * How many entries at the head of LOOKS are finishes. A finish added there must raise this number,
 * or the last one would count as a colour.
 */
const FINISHES = 6

const ceilingWord = word(/^(потолок|полотно|материал)$/)
const look = either(...LOOKS.map(([spoken, name]) => turned(word(spoken), () => name)))

/** A colour alone may be that of anything. */
const ceiling: Reader<Proposed> = turned(
  atOnce(maybe(ceilingWord), repeated(look, 3), maybe(ceilingWord)),
  ([before, looks, after]) => {
    // "Белый" alone is dropped, "потолок белый" gives "Белый", and "белый матовый" passes without
    // a ceiling word because "матовый" is a finish.
    const isCeiling = before ?? after ?? looks.find((name) => isFinish(name))
    const text = looks.join(' ')
    return isCeiling ? { ceilingSelection: text.charAt(0).toUpperCase() + text.slice(1) } : null
  },
)

/**
 * Expects a name from LOOKS: an unknown one would have index -1 and pass as a finish.
 */
const isFinish = (name: string) => LOOKS.findIndex(([, own]) => own === name) < FINISHES

/** Where lamps hang is of no matter to the estimate. */
const place: Reader<Proposed> = turned(
  atOnce(
    word(/^(по|в|вдоль|у|около|над|возле|под)$/),
    word(/^(периметру|центр[уе]|середине|кругу|краям|бокам|окн(а|ом)|стен|двери|стол(а|ом))$/),
  ),
  () => ({}),
)

/**
 * Only names and ceilings are cut to their longest reading. Sizes keep all of theirs, as a number
 * at the end may belong to the next phrase.
 */
export const roomPhrase = either(
  ...[height, rectangle, box, roomArea, longest(roomName), longest(ceiling), place],
)
