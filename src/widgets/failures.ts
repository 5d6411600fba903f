// What a failure says to whoever works with the page.

const TEXT = { unexpected: 'Непредвиденная ошибка. Попробуйте ещё раз.' }

/** The browser's own messages, and those of our mistakes, are English: nobody can do anything with them. */
export function sentenceOf(error: unknown, otherwise = TEXT.unexpected): string {
  if (error instanceof Error && /[а-яё]/i.test(error.message)) return error.message
  console.error(error)
  return otherwise
}

/** To the letter: phone and service speak for themselves, and a native side may reject with a bare text. */
export const messageOf = (error: unknown) =>
  error instanceof Error ? error.message : String(error)
