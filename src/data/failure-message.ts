// What a failure says, to the letter. The phone's native side may reject with an error, a record, a bare text or
// nothing at all.

import { fieldsOf } from '../core/unknown-values.ts'

/** These texts end a sentence that says what has failed. */
const TEXT = {
  fullPhone: 'на телефоне закончилось место',
  unexpected: 'непредвиденная ошибка',
}

/** What files and the database say of a full phone, each in English words of their own. */
const FULL_PHONE = /no space|ENOSPC|quota|disk is full|SQLITE_FULL/i

export function messageOf(error: unknown, otherwise = TEXT.unexpected): string {
  const message = fieldsOf(error).message ?? error
  if (typeof message !== 'string' || message === '') return otherwise
  return FULL_PHONE.test(message) ? TEXT.fullPhone : message
}
