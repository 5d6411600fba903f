// Understands what was dictated of one room. A refusal costs a few seconds and a wrong number money, so
// whatever stands beside words that nobody understood is left to the employee.

import { USUAL_CURRENCY } from '../../../src/core/estimate-calculation/index.ts'
import type { VoiceProposal } from '../../../src/data/voice-proposal.ts'
import { agreedPhrases, type Phrase } from './agreement.ts'
import { either, type Reader, type Word, word } from './readers.ts'
import { type Proposed, roomPhrase } from './room-phrases.ts'
import { shapePhrase } from './shape-phrases.ts'
import { isJoining, isNumber, quote, splitWords } from './words.ts'
import { type PricedWork, workPhrase } from './work-phrases.ts'

const TEXT = {
  unclear: (said: string) => `Не разобрано: «${said}». Проверьте и введите вручную.`,
  contradiction: (what: string) => `Названо несколько раз: ${what}. Введите вручную.`,
}

/**
 * Fields that can hold one value, in the words used for a contradiction. Items, cutouts and notes
 * are left out because merge() collects them from several phrases. The type makes the compiler ask
 * for a name when Proposed gets another field.
 */
const FIELD_NAMES: Record<keyof Omit<Proposed, 'items' | 'cutouts' | 'notes'>, string> = {
  roomName: 'название помещения',
  ceilingSelection: 'материал потолка',
  heightMm: 'высота',
  lengthMm: 'длина',
  widthMm: 'ширина',
  feature: 'вырез',
  walk: 'обход стен',
}

/**
 * Both patterns match a whole word. A negation takes something back only in certain positions, a
 * correction wherever it stands; see takesBack.
 */
const NEGATION = /^(нет|не|ни|без|кроме|минус)$/
const CORRECTION =
  /^(ой|или|либо|то|точнее|вернее|лучше|стоп|отмена|неправильно|ошиб\p{L}+|поправ\p{L}+|исправ\p{L}+)$/u

/** Null: nothing in the text is about a room. */
export function understandRoom(
  text: string,
  works: readonly PricedWork[],
  currency = USUAL_CURRENCY,
): VoiceProposal | null {
  const words = splitWords(text)
  const agreed = agreedPhrases(
    words,
    either<Proposed | null>(roomPhrase, shapePhrase, workPhrase(works, currency), note),
  )
  // "На второй стене" means nothing until the walls have been walked.
  const hasWalk = agreed.some(({ proposed }) => proposed.walk)
  // Dropped before the rests are computed, so the words of a niche without a walk count as not
  // understood and can spoil their neighbours.
  const phrases = agreed.filter(({ proposed }) => hasWalk || !proposed.cutouts)
  const rests = restsOf(words, phrases)
  const contradictions = contradictionsIn(phrases)
  // All phrases of a contradiction go, not just the later one, since nothing tells which value was
  // meant.
  const trusted = phrases.filter(
    (phrase) =>
      !contradictions.some(({ involved }) => involved.includes(phrase)) &&
      !rests.some((rest) => isSpoiledBy(phrase, rest, words)),
  )
  // A phrase may be understood and yet propose an empty object; such phrases alone do not make a
  // proposal.
  if (!trusted.some(({ proposed }) => Object.keys(proposed).length > 0)) return null
  // A single leftover word is ignored unless it is a number.
  const unclearBeside = (known: readonly Phrase[]) =>
    restsOf(words, known)
      .map((rest) => words.slice(rest.at, rest.end))
      .filter((rest) => rest.length > 1 || rest.some(isNumber))
  // Measured against the remaining phrases only, so the words of rejected ones come back here and
  // end up in the notes.
  const unclear = unclearBeside(trusted)
  // Contradictory phrases were understood, and have a warning of their own.
  const contradictory = contradictions.flatMap(({ involved }) => involved)
  // Only stretches with a number or a word of doubt earn a warning; other leftover words are just
  // noted. "Две розетки у окна" has the number two and gets both.
  const doubts = unclearBeside([...trusted, ...contradictory]).filter((rest) =>
    rest.some((said) => isNumber(said) || isDoubt(said)),
  )
  const proposal = merge(trusted, unclear.map(quote))
  return {
    ...proposal,
    warnings: [
      ...contradictions.map(({ what }) => TEXT.contradiction(what)),
      ...doubts.map((rest) => TEXT.unclear(quote(rest))),
    ],
  }
}

/**
 * Reads from the keyword to the end of its sentence, or of the text if no full stop follows. The
 * pause belongs to the word before it, so that word is still included. A keyword with nothing
 * after it yields no reading.
 */
const note: Reader<Proposed> = (words, at) => {
  const [start] = word(/^(заметка|примечание|комментарий)$/)(words, at)
  if (!start) return []
  const last = words.findIndex(({ pause }, index) => index >= at && pause === '.')
  const end = last < 0 ? words.length : last + 1
  return end > start.end
    ? [{ value: { notes: sentence(quote(words.slice(start.end, end))) }, end }]
    : []
}

const sentence = (text: string) => text.charAt(0).toUpperCase() + text.slice(1)

// --- What was not understood

type Stretch = Pick<Phrase, 'at' | 'end'>

/** Words in a row that belong to no phrase. */
function restsOf(words: readonly Word[], phrases: readonly Phrase[]): Stretch[] {
  const rests: Stretch[] = []
  words.forEach((said, at) => {
    if (phrases.some((phrase) => at >= phrase.at && at < phrase.end)) return
    const last = rests.at(-1)
    // Grows the last stretch in place: words 3, 4 and 5 become one stretch from 3 to 6. A joining
    // word can extend a stretch but not begin one.
    if (last?.end === at) last.end = at + 1
    else if (!isJoining(said)) rests.push({ at, end: at + 1 })
  })
  return rests
}

const isDoubt = ({ text }: Word) => NEGATION.test(text) || CORRECTION.test(text)

/** "Ой, два восемьдесят", "не шесть, а восемь", "нет, восемь": it concerns what was said before. */
const takesBack = (said: readonly Word[]) =>
  said.some(({ text, pause }, index) => {
    // A negation counts only right before a number, as in "не два", or as a "нет" that opens the
    // stretch and is followed by a pause.
    const next = said[index + 1]
    return (
      CORRECTION.test(text) ||
      (NEGATION.test(text) && next !== undefined && isNumber(next)) ||
      (text === 'нет' && index === 0 && pause !== '')
    )
  })

/** "Окно ширина полтора", "шесть точек не надо", "ой, два восемьдесят". */
function isSpoiledBy(phrase: Phrase, rest: Stretch, words: readonly Word[]): boolean {
  const said = words.slice(rest.at, rest.end)
  const hasNumber = said.some(isNumber)
  if (rest.at >= phrase.end) {
    // A correction with a number reaches back over any distance, because it may concern any
    // earlier phrase. In "шесть светильников, нет, восемь" it removes the six lamps.
    if (takesBack(said) && hasNumber) return true
    if (!isNext(phrase, rest, words)) return false
    const pause = pauseBetween(phrase, rest, words)
    // For a direct neighbour, no pause is enough. After a comma it takes a number, and even across
    // a full stop a correction still spoils the phrase.
    return pause === '' || takesBack(said) || (pause === ',' && hasNumber)
  }
  if (!isNext(rest, phrase, words)) return false
  const pause = pauseBetween(rest, phrase, words)
  // A work or a room name says itself what it is about. A bare size after a comma may belong to
  // the unknown words before it, as in "окно, ширина полтора", so it is given up more readily.
  const isNamed = 'items' in phrase.proposed || 'roomName' in phrase.proposed
  return pause === '' || (pause === ',' && (!isNamed || hasNumber || takesBack(said)))
}

const isNext = (one: Stretch, other: Stretch, words: readonly Word[]) =>
  words.slice(one.end, other.at).every(isJoining)

/**
 * Starts with the last word of the first stretch, as its pause lies between the two. A full stop
 * outweighs a comma, whichever comes first.
 */
function pauseBetween(one: Stretch, other: Stretch, words: readonly Word[]): Word['pause'] {
  const pauses = words.slice(one.end - 1, other.at).map(({ pause }) => pause)
  return pauses.find((pause) => pause === '.') ?? pauses.find((pause) => pause === ',') ?? ''
}

// --- One proposal of all phrases

/** The same thing said twice, with two values. */
function contradictionsIn(phrases: readonly Phrase[]): { what: string; involved: Phrase[] }[] {
  const labels = new Set(
    phrases.flatMap(({ proposed }) => proposed.items ?? []).map(({ label }) => label),
  )
  const ofFields = Object.entries(FIELD_NAMES).map(([name, what]) => ({
    what,
    involved: phrases.filter(({ proposed }) => name in proposed),
    values: phrases.flatMap(({ proposed }) => {
      const value: unknown = proposed[name as keyof Proposed]
      return value === undefined ? [] : [value]
    }),
  }))
  // Naming a work twice is a contradiction even with equal numbers, as it could be a repetition or
  // an addition. Fields may be repeated with the same value.
  const ofWorks = [...labels].map((label) => {
    const involved = phrases.filter(({ proposed }) => proposed.items?.[0]?.label === label)
    return { what: `«${label}»`, involved, values: involved }
  })
  return [
    ...ofFields.filter(({ involved, values }) => involved.length > 1 && !areEqual(values)),
    ...ofWorks.filter(({ involved }) => involved.length > 1),
  ]
}

/**
 * Compared as JSON, so that features and walks are equal by content and not by identity.
 */
const areEqual = (values: unknown[]) =>
  new Set(values.map((value) => JSON.stringify(value))).size === 1

function merge(phrases: readonly Phrase[], unclear: string[]): Omit<VoiceProposal, 'warnings'> {
  const proposed = phrases.map((phrase) => phrase.proposed)
  const notes = [...proposed.flatMap(({ notes }) => notes ?? []), ...unclear.map(sentence)]
  const cutouts = proposed.flatMap((part) => part.cutouts ?? [])
  // The nulls come first as defaults and the phrases overwrite them. Notes, cutouts and items must
  // follow the spread, or only those of the last phrase would remain.
  return {
    roomName: null,
    ceilingSelection: null,
    heightMm: null,
    lengthMm: null,
    widthMm: null,
    feature: null,
    walk: null,
    ...Object.assign({}, ...proposed),
    notes: notes.length > 0 ? notes.join('. ') : null,
    cutouts: cutouts.length > 0 ? cutouts : null,
    items: proposed.flatMap(({ items }) => items ?? []),
  }
}
