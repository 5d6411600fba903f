// What is said of a room's shape: one notch, niche or bump, or a walk along its walls.

import type { WalkedCutout, WalkedWall } from '../../../src/core/measurement-plan/types.ts'
import type { VoiceFeature } from '../../../src/data/voice-proposal.ts'
import { length, lengthPair } from './lengths.ts'
import { wholeNumber } from './numbers.ts'
import {
  atOnce,
  either,
  inOrder,
  longest,
  maybe,
  type Reader,
  repeated,
  turned,
  type Word,
  word,
} from './readers.ts'
import { and, type Proposed } from './room-phrases.ts'
import { isNumber } from './words.ts'

/**
 * Limits the walls that have a turn after them; a last wall without a turn may still be added.
 */
const MAX_WALLS = 24
const RIGHT_ANGLE_DEG = 90

const thing = word(/^(вырез|срез|ниш[ауеи]|выступ|эркер|короб)$/)
/**
 * Only "выступ" and "эркер" reach into the bump kind; the other things, "короб" among them, are
 * notches.
 */
const kindOf = (name: string) => (/^(выступ|эркер)$/.test(name) ? 'bump' : 'notch')

// --- In a corner: how far it reaches along both of its walls

const sideways = atOnce(
  word(/^(в|по)$/),
  word(/^(одн[уой]+|друг[уюой]+)$/),
  maybe(word(/^(сторон[уе]|стене)$/)),
)

/**
 * "Сорок на шестьдесят" and "сорок в одну сторону и шестьдесят в другую" both give 400 and 600,
 * since bare two-digit numbers are centimetres on the detail scale.
 */
const reaches: Reader<[number, number]> = either(
  lengthPair('detail', /^на$/),
  turned(
    inOrder(length('detail'), sideways, and(), length('detail'), sideways),
    ([one, , , other]): [number, number] => [one, other],
  ),
)

/**
 * The reach said first goes along the previous wall, the second along the next. A bump in a corner
 * is refused.
 */
const cornerNotch: Reader<Proposed> = turned(
  inOrder(thing, word(/^в$/), word(/^углу$/), maybe(atOnce(word(/^от$/), word(/^угла$/))), reaches),
  ([name, , , , [alongPrevMm, alongNextMm]]) =>
    kindOf(name) === 'notch'
      ? { feature: { location: 'corner', alongPrevMm, alongNextMm } satisfies VoiceFeature }
      : null,
)

// --- On a wall

type Size = { widthMm: number } | { depthMm: number } | { offsetFromStartMm: number }

/**
 * May stand on either side of the length: "отступ от угла метр" or "отступ метр от угла".
 */
const fromWhere = atOnce(word(/^от$/), word(/^(угла|края|начала)$/), maybe(word(/^стены$/)))

/**
 * Each alternative answers an object with a single key, so that `sizes` can merge them in whatever
 * order they were said.
 */
const size: Reader<Size> = either<Size>(
  turned(inOrder(and(), word(/^ширин(а|ой|у)$/), length('detail')), ([, , widthMm]) => ({
    widthMm,
  })),
  turned(inOrder(and(), word(/^глубин(а|ой|у)$/), length('detail')), ([, , depthMm]) => ({
    depthMm,
  })),
  turned(
    inOrder(
      and(),
      word(/^(отступ|с)$/),
      maybe(word(/^отступом$/)),
      maybe(fromWhere),
      length('detail'),
      maybe(fromWhere),
    ),
    ([, , , , offsetFromStartMm]) => ({ offsetFromStartMm }),
  ),
)

/**
 * Width and depth must be named and not be zero; the offset may be missing and is then null.
 * "Ширина шестьдесят глубина сорок" gives 600, 400 and null.
 */
const sizes = turned(repeated(size, 3), (named) => {
  const all: Partial<Record<'widthMm' | 'depthMm' | 'offsetFromStartMm', number>> = Object.assign(
    {},
    ...named,
  )
  const { widthMm, depthMm, offsetFromStartMm = null } = all
  // A size named twice overwrites itself in the merge, leaving fewer keys than sizes said, and the
  // reading is dropped.
  const isComplete = Object.keys(all).length === named.length
  return widthMm && depthMm && isComplete ? { widthMm, depthMm, offsetFromStartMm } : null
})

/**
 * The words are required but their value is not used: "по центру стены" sets no offset.
 */
const onWall = either<unknown>(
  atOnce(word(/^(на|в)$/), word(/^стене$/)),
  atOnce(word(/^(посередине|посреди|посредине)$/), word(/^стены$/)),
  atOnce(word(/^(по|в)$/), word(/^(центру|середине)$/), word(/^стены$/)),
)

const wallFeature: Reader<Proposed> = turned(inOrder(thing, onWall, sizes), ([name, , named]) => ({
  feature: { location: 'wall', kind: kindOf(name), ...named } satisfies VoiceFeature,
}))

// --- Wall after wall

const ORDINALS = [
  'перв',
  'втор',
  'трет',
  'четверт',
  'пят',
  'шест',
  'седьм',
  'восьм',
  'девят',
  'десят',
]

/**
 * Counts from zero: "вторая" is 1. The endings keep out plain numbers such as "пять", which begin
 * with the same stems.
 */
const ordinal = turned(word(/^\p{L}+(ая|ья|ой|ей|ую)$/u), (text) => {
  const index = ORDINALS.findIndex((stem) => text.startsWith(stem))
  return index < 0 ? null : index
})

/**
 * The ordinal is read but dropped; walls take their places from the order in which they are said.
 */
const wall = turned(
  atOnce(maybe(ordinal), word(/^стена$/), length('room')),
  ([, , lengthMm]) => lengthMm,
)

const direction = either(
  turned(word(/^(вправо|направо)$/), () => 'right' as const),
  turned(word(/^(влево|налево)$/), () => 'left' as const),
)
const angle = turned(
  atOnce(maybe(word(/^на$/)), wholeNumber, word(/^градус(ов|а)?$/)),
  ([, degrees]) => (degrees > 0 && degrees < 180 ? degrees : null),
)

/**
 * The angle may stand before or after the direction, but not on both sides. Without one, "направо"
 * is a right angle.
 */
const turn = turned(
  inOrder(maybe(word(/^(поворот|поворачиваем)$/)), maybe(angle), direction, maybe(angle)),
  ([, before, turnAfterDirection, after]) =>
    before !== null && after !== null
      ? null
      : { turnAfterDeg: before ?? after ?? RIGHT_ANGLE_DEG, turnAfterDirection },
)

/**
 * "Направо на сорок пять градусов" also reads as a bare "направо" with 90 degrees. Taking the
 * longest keeps the angle and spares `repeated` a branch at every wall.
 */
const turnedWall: Reader<WalkedWall> = longest(
  turned(inOrder(wall, turn), ([lengthMm, way]) => ({ lengthMm, ...way })),
)

const walk: Reader<Proposed> = turned(
  inOrder(repeated(turnedWall, MAX_WALLS), maybe(wall)),
  ([walls, last]) => {
    const all = last === null ? walls : [...walls, { lengthMm: last }]
    // Two walls make no walk, but two with turns and a last one without do.
    return all.length > 2 ? { walk: all } : null
  },
)

/**
 * "На второй стене ниша ширина шестьдесят глубина сорок" gives wall index 1 and a notch 600 wide
 * and 400 deep.
 */
const walkedCutout: Reader<Proposed> = turned(
  inOrder(word(/^на$/), ordinal, word(/^стене$/), thing, sizes),
  ([, wallIndex, , name, named]) => {
    const cutout: WalkedCutout = { wallIndex, kind: kindOf(name), ...named }
    return { cutouts: [cutout] }
  },
)

/**
 * A walk along six walls is not two walks of three. But a number at its end may count what follows: "… стена четыре
 * метра двенадцать светильников".
 */
const wholeWalk: Reader<Proposed> = (words, at) => {
  const readings = walk(words, at)
  // `longest` sorts the list it is given in place, so `readings` is ordered from the longest from
  // here on.
  const [whole] = longest(() => readings)(words, at)
  if (!whole || !isNumber(words[whole.end - 1] as Word)) return whole ? [whole] : []
  // Here "четыре метра двенадцать" stays open as 4120, or as 4000 with twelve of something after
  // it. Readings with fewer walls still go.
  return readings.filter(({ value }) => value.walk?.length === whole.value.walk?.length)
}

export const shapePhrase = either(cornerNotch, wallFeature, wholeWalk, walkedCutout)
