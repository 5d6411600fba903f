// Whether an answer is still wanted: of several questions only the last one's answer counts.

/** Call it before the wait; its answer tells afterwards whether nobody has asked anew since. */
export type Latest = () => () => boolean

export function createLatest(): Latest {
  let question = 0
  return () => {
    const own = ++question
    return () => own === question
  }
}
