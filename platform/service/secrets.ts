// Passwords and tokens. What is stored of them opens nothing.

import {
  createHash,
  createHmac,
  randomBytes,
  type ScryptOptions,
  scrypt,
  timingSafeEqual,
} from 'node:crypto'
import { setTimeout } from 'node:timers/promises'
import { promisify } from 'node:util'
import { HTTPException } from 'hono/http-exception'
import { createFairTurns } from './fair-turns.ts'

const deriveKey = promisify<string, Buffer, number, ScryptOptions, Buffer>(scrypt)

const TEXT = {
  manyGuesses: 'Слишком много попыток входа одновременно. Подождите минуту и повторите.',
}

const refusal = () => new HTTPException(429, { message: TEXT.manyGuesses })
/** Guessed passwords would otherwise fill the threads that write files, or hold up the right one for seconds. */
const guessInTurn = createFairTurns({ each: 20, all: 25, refusal })
/** For logins that exist, when too many guesses wait: those at invented ones keep nobody out. */
const proveInTurn = createFairTurns({ each: 20, all: 100, refusal })
/** Refusals wait so long: by then a wrong password is known as such, and the time tells nobody who exists. */
const REFUSED_AFTER_MS = 1000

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
  const earliestRefusal = setTimeout(REFUSED_AFTER_MS)
  try {
    return await guessInTurn(login, () => isKeyOf(password, hash ?? `scrypt$${COST}$AAAA$AAAA`))
  } catch (refused) {
    const proven = hash && proveInTurn(login, () => isKeyOf(password, hash))
    if (proven && (await proven.catch(() => false))) return true // Otherwise it is refused below.
    await earliestRefusal
    throw refused
  }
}

async function isKeyOf(password: string, hash: string): Promise<boolean> {
  const [, cost, salt = '', key = ''] = hash.split('$')
  const expected = Buffer.from(key, 'base64url')
  const saltBytes = Buffer.from(salt, 'base64url')
  const found = await deriveKey(password.normalize(), saltBytes, KEY_BYTES, { N: Number(cost) })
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
