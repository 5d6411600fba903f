// Readers of spoken words. Speech has no commas, so a reader answers every reading that begins at a word,
// and whoever puts them together finds out whether only one of them makes sense.

export interface Word {
  text: string
  /** As it was said, for the employee. */
  raw: string
  /** What stands between this word and the next. */
  pause: '' | ',' | '.'
}

export interface Reading<Value> {
  value: Value
  /** The word after the last one read. */
  end: number
  /** Hardly anybody says it so: as bad as a word left over. */
  isOdd?: boolean
}

export type Reader<Value> = (words: readonly Word[], at: number) => Reading<Value>[]

export const word =
  (pattern: RegExp): Reader<string> =>
  (words, at) => {
    const text = words[at]?.text
    return text !== undefined && pattern.test(text) ? [{ value: text, end: at + 1 }] : []
  }

type Readers<Values> = { [Place in keyof Values]: Reader<Values[Place]> }

/** One after another, within a sentence. */
export const inOrder = <Values extends unknown[]>(...readers: Readers<Values>) =>
  sequence<Values>(readers, /[.]/)

/** One after another, also across the ends of sentences. */
export const inSpeech = <Values extends unknown[]>(...readers: Readers<Values>) =>
  sequence<Values>(readers, /^$/)

/** One after another, without a pause between. */
export const atOnce = <Values extends unknown[]>(...readers: Readers<Values>) =>
  sequence<Values>(readers, /[.,]/)

function sequence<Values extends unknown[]>(readers: Readers<Values>, end: RegExp): Reader<Values> {
  return (words, at) => {
    let readings: Reading<unknown[]>[] = [{ value: [], end: at }]
    for (const read of readers)
      readings = readings.flatMap((before) => {
        const isOver = before.end > at && end.test(words[before.end - 1]?.pause || ' ')
        // Beyond the pause a reader gets no words: what may be missing still succeeds.
        const next = isOver ? read([], 0) : read(words, before.end)
        return next.map(({ value, end, isOdd }) => ({
          value: [...before.value, value],
          end: isOver ? before.end : end,
          isOdd: isOdd || before.isOdd,
        }))
      })
    return readings as Reading<Values>[]
  }
}

export const either =
  <Value>(...readers: Reader<Value>[]): Reader<Value> =>
  (words, at) =>
    readers.flatMap((read) => read(words, at))

export const maybe =
  <Value>(read: Reader<Value>): Reader<Value | null> =>
  (words, at) => [...read(words, at), { value: null, end: at }]

/** Drops each reading for which `turn` answers null. */
export const turned =
  <Value, Result>(read: Reader<Value>, turn: (value: Value) => Result | null): Reader<Result> =>
  (words, at) =>
    read(words, at).flatMap((reading) => {
      const value = turn(reading.value)
      return value === null ? [] : [{ ...reading, value }]
    })

/** At least once; `limit` keeps a long speech from having endless readings. */
export function repeated<Value>(read: Reader<Value>, limit: number): Reader<Value[]> {
  return (words, at) =>
    read(words, at).flatMap(({ value, end }) => [
      { value: [value], end },
      ...(limit > 1 && words[end - 1]?.pause !== '.'
        ? repeated(read, limit - 1)(words, end).map((rest) => ({
            value: [value, ...rest.value],
            end: rest.end,
          }))
        : []),
    ])
}

/** The longest reading alone, for phrases in which more words only say more. */
export const longest =
  <Value>(read: Reader<Value>): Reader<Value> =>
  (words, at) =>
    read(words, at)
      .sort((one, other) => other.end - one.end)
      .slice(0, 1)
