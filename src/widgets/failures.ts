// What a failure says to whoever works with the page.

import type { SourceResult } from '../data/data-source/contract.ts'
import { messageOf } from '../data/failure-message.ts'

export { messageOf }

const TEXT = { unexpected: 'Непредвиденная ошибка. Попробуйте ещё раз.' }

export const NO_CONNECTION = 'Не удалось связаться с сервером. Проверьте соединение.'

/**
 * The service's own words, or else the given sentence. Without an answer nobody knows whether the request was carried
 * out, so nothing may call it refused.
 */
export const refusalOf = (
  { status, data }: Pick<SourceResult, 'status' | 'data'>,
  sentence: string,
) => data.error || (status === 0 ? NO_CONNECTION : sentence)

/** The browser's own messages, and those of our mistakes, are English: nobody can do anything with them. */
export function sentenceOf(error: unknown, otherwise = TEXT.unexpected): string {
  const message = messageOf(error, '')
  // Some of our own messages are written as the end of a sentence: here they begin one.
  if (/[а-яё]/i.test(message))
    return message.charAt(0).toLocaleUpperCase('ru-RU') + message.slice(1)
  console.error(error)
  return otherwise
}
