// Lengths as a measurer says them: "два семьдесят", "метр восемьдесят", "полтора", "триста сорок". What
// could be two lengths is none.

import { wholeNumber } from './numbers.ts'
import { atOnce, either, maybe, type Reader, turned, word } from './readers.ts'
import { countsPieces } from './words.ts'

/** A bare number gets its unit from what it measures, or from the length beside it. */
type Spoken = { mm: number; unitMm: number | null } | { bare: number }

/** Of what a bare number speaks: a side of the room and its height, or a notch in it. */
type Scale = 'room' | 'height' | 'detail'

const METRE = 1000
const CENTIMETRE = 10

const units = either(
  turned(word(/^(м|метр(а|ов)?)$/), () => METRE),
  turned(word(/^(см|сантиметр(а|ов)?)$/), () => CENTIMETRE),
  turned(word(/^(мм|миллиметр(а|ов)?)$/), () => 1),
)
const metres = word(/^(м|метр(а|ов)?)$/)
const smallUnits = turned(units, (mm) => (mm < METRE ? mm : null))

/** Nobody has longer walls; a larger number begins another length, or is in other units. */
const MAX_SPOKEN_METRES = 15
const wholeMetres = turned(wholeNumber, (metres) => (metres <= MAX_SPOKEN_METRES ? metres : null))

const nought = turned(wholeNumber, (value) => (value === 0 ? 0 : null))
const digit = turned(wholeNumber, (value) => (value > 0 && value < 10 ? value : null))
const twoDigits = turned(wholeNumber, (value) => (value >= 10 && value < 100 ? value : null))
const threeDigits = turned(wholeNumber, (value) => (value >= 100 && value < 1000 ? value : null))

/** "… семьдесят", "… ноль пять": the centimetres after the metres. */
const centimetres = either(
  twoDigits,
  turned(atOnce(nought, digit), ([, value]) => value),
)

const inMm = (mm: number, unitMm: number | null = null): Spoken => ({ mm: Math.round(mm), unitMm })

const decimal: Reader<number> = turned(word(/^\d+\.\d+$/), Number)

const half = turned(atOnce(word(/^с$/), word(/^половиной$/)), () => 0.5)

const forms: Reader<Spoken> = either(
  turned(wholeNumber, (bare) => ({ bare })),
  turned(atOnce(wholeNumber, units), ([value, unit]) => inMm(value * unit, unit)),
  turned(atOnce(decimal, units), ([value, unit]) => inMm(value * unit, unit)),
  turned(decimal, (bare) => ({ bare })),
  turned(atOnce(word(/^полтор[аы]$/), maybe(metres)), () => inMm(1.5 * METRE)),
  turned(word(/^полметра$/), () => inMm(0.5 * METRE)),
  turned(atOnce(word(/^пол$/), metres), () => inMm(0.5 * METRE)),
  turned(atOnce(wholeMetres, half, maybe(metres)), ([value, part]) => inMm((value + part) * METRE)),
  turned(word(/^метр$/), () => inMm(METRE)),
  turned(atOnce(word(/^метр$/), centimetres), ([, rest]) => inMm(METRE + rest * CENTIMETRE)),
  turned(atOnce(word(/^метр$/), wholeNumber, smallUnits), ([, rest, unit]) =>
    inMm(METRE + rest * unit),
  ),
  turned(atOnce(wholeMetres, metres, centimetres), ([value, , rest]) =>
    inMm(value * METRE + rest * CENTIMETRE),
  ),
  turned(atOnce(wholeMetres, metres, wholeNumber, smallUnits), ([value, , rest, unit]) =>
    rest * unit < METRE ? inMm(value * METRE + rest * unit) : null,
  ),
  turned(atOnce(wholeMetres, centimetres, maybe(metres)), ([value, rest]) =>
    inMm(value * METRE + rest * CENTIMETRE),
  ),
  turned(atOnce(wholeMetres, threeDigits), ([value, rest]) => inMm(value * METRE + rest)),
)

/** "Два семь" is said of ceilings alone: 2,07 m would be none. */
const lowCeiling: Reader<Spoken> = turned(
  atOnce(
    turned(wholeNumber, (value) => (value === 2 ? value : null)),
    digit,
    maybe(metres),
  ),
  ([value, rest]) => inMm(value * METRE + rest * 100),
)

export const length = (scale: Scale): Reader<number> =>
  turned(spoken(scale), (said) => toMm(said, scale))

/** Without a unit "два" may also count pieces. */
export const lengthWithUnit: Reader<number> = turned(spoken('room'), (said) =>
  'mm' in said || !Number.isInteger(said.bare) ? toMm(said, 'room') : null,
)

export const area: Reader<number> = turned(
  atOnce(
    either(wholeNumber, turned(word(/^\d+\.\d{1,2}$/), Number)),
    word(/^квадрат(а|ов|ных|ный)?$/),
    maybe(metres),
  ),
  ([squareMetres]) => squareMetres,
)

/** "Сорок на шестьдесят сантиметров": one unit serves both. */
export function lengthPair(scale: Scale, between: RegExp): Reader<[number, number]> {
  return turned(atOnce(spoken(scale), word(between), spoken(scale)), ([one, , other]) => {
    const pair = [toMm(one, scale, unitOf(other)), toMm(other, scale, unitOf(one))]
    const [first, second] = pair
    return first == null || second == null ? null : [first, second]
  })
}

/** "Карниз три двадцать две штуки" are two of them, not 3,22 m. */
function spoken(scale: Scale): Reader<Spoken> {
  const read = scale === 'height' ? either(forms, lowCeiling) : forms
  return (words, at) =>
    read(words, at).filter(({ end }) => !words.slice(at, end).some(countsPieces))
}

const unitOf = (said: Spoken) => ('mm' in said ? said.unitMm : null)

/** Null: nobody can say which unit was meant. */
function toMm(said: Spoken, scale: Scale, unitMm: number | null = null): number | null {
  if ('mm' in said) return said.mm
  const { bare } = said
  if (unitMm !== null) return Math.round(bare * unitMm)
  if (!Number.isInteger(bare))
    return bare < (scale === 'detail' ? 3 : MAX_SPOKEN_METRES) ? Math.round(bare * METRE) : null
  if (scale === 'detail') return bare >= 10 && bare < 100 ? bare * CENTIMETRE : null
  // "Высота два …" and "высота двести …" go on: there is no ceiling at two metres.
  if (scale === 'height' && (bare === 2 || bare === 200)) return null
  if (bare <= MAX_SPOKEN_METRES) return bare * METRE
  if (bare < 100) return null
  if (bare < 1000) return bare * CENTIMETRE
  // Recognition writes "два семьдесят" as 2070 too.
  const isMerged = Math.floor(bare / 100) % 10 === 0 && bare % 100 > 0
  return isMerged ? null : bare
}
