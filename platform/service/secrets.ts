// Passwords and tokens. What is stored of them opens nothing.

import {
  createHash,
  createHmac,
  randomBytes,
  type ScryptOptions,
  scrypt,
  timingSafeEqual,
} from 'node:crypto'
import { promisify } from 'node:util'
import { HTTPException } from 'hono/http-exception'
import { createFairTurns } from './fair-turns.ts'

const deriveKey = promisify<string, Buffer, number, ScryptOptions, Buffer>(scrypt)

const TEXT = {
  manyGuesses: 'Слишком много попыток входа одновременно. Подождите минуту и повторите.',
}

/** Guessed passwords would otherwise fill the threads that write files, or hold up the right one. */
const guessInTurn = createFairTurns({
  limits: { each: 20, all: 100 },
  refusal: () => new HTTPException(429, { message: TEXT.manyGuesses }),
})
const KEY_BYTES = 32
const COST = 16_384

export async function hashPassword(password: string, cost = COST): Promise<string> {
  const salt = randomBytes(16)
  const key = await deriveKey(password.normalize(), salt, KEY_BYTES, { N: cost })
  return `scrypt$${cost}$${salt.toString('base64url')}$${key.toString('base64url')}`
}

/**
 * Works as long for an unknown login as for a wrong password: the time tells nobody who exists. `login` names
 * whose password is asked for, within a company.
 */
export async function passwordMatches(
  password: string,
  hash: string | null | undefined,
  login: string,
): Promise<boolean> {
  const [, cost, salt = '', key = ''] = (hash ?? `scrypt$${COST}$AAAA$AAAA`).split('$')
  const expected = Buffer.from(key, 'base64url')
  const found = await guessInTurn(login, () =>
    deriveKey(password.normalize(), Buffer.from(salt, 'base64url'), KEY_BYTES, { N: Number(cost) }),
  )
  return expected.length === found.length && timingSafeEqual(expected, found)
}

/** 256 random bits. */
export function newToken(): string {
  return randomBytes(32).toString('base64url')
}

/** The same token for the same secret and source, so that a lost answer can be given again. */
export function derivedToken(secret: string, source: string): string {
  return createHmac('sha256', secret).update(source).digest('base64url')
}

export function hashOf(content: string | Uint8Array): string {
  return createHash('sha256').update(content).digest('hex')
}

export function sameSecret(first: string, second: string): boolean {
  return timingSafeEqual(Buffer.from(hashOf(first)), Buffer.from(hashOf(second)))
}
