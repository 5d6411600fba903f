/*
 * Exercises the login vaults of two servers over one fake secure store, a plain object that holds
 * a single text. Both vaults read and rewrite that same text, so a test acts through one of them
 * and checks the other, or the raw `value`, for damage.
 */
import { expect, test, vi } from 'vitest'
import type { StoredProfile } from './network-session/types.ts'
import { createProfileVault, textVaultStore } from './profile-vault.ts'

const [NORD, SOUTH] = ['https://nord.test', 'https://south.test']

const profile = (apiBase: string, refreshToken = 'token') =>
  ({ apiBase, refreshToken }) as StoredProfile

function phone(value: string | null) {
  const vault = {
    value,
    async get() {
      return { value: this.value }
    },
    async set(options: { value: string | null }) {
      this.value = options.value
    },
  }
  const of = (apiBase: string) => createProfileVault({ store: textVaultStore(vault), apiBase })
  return { vault, nord: of(NORD), south: of(SOUTH) }
}

test('each server keeps its own login, and the last one to go leaves nothing', async () => {
  const { vault, nord, south } = phone(JSON.stringify(profile(NORD))) // as an older app left it
  expect(await nord.get()).toEqual(profile(NORD))
  await south.set(profile(SOUTH))
  expect(JSON.parse(vault.value ?? '')).toEqual({
    version: 2,
    profiles: { [NORD]: profile(NORD), [SOUTH]: profile(SOUTH) },
  })
  await south.set(null)
  // With its own entry gone, `south` falls back to the first profile left in the record.
  expect(await south.get()).toEqual(profile(NORD)) // so that the session can say why it is signed out
  await nord.set(null)
  expect(vault.value).toBeNull()
})

test('writes follow each other, and a read sees those asked for before it', async () => {
  const { nord, south } = phone(null)
  // Started without waiting. Each write reads the record, changes its own entry and stores the
  // whole, so overlapping writes would drop one another's logins.
  const writes = [
    nord.set(profile(NORD, 'old')),
    south.set(profile(SOUTH)),
    nord.set(profile(NORD)),
  ]
  expect(await nord.get()).toEqual(profile(NORD))
  expect(await south.get()).toEqual(profile(SOUTH))
  await Promise.all(writes)
})

test('a profile of another server is refused, a damaged text gives way to the next login', async () => {
  const damaged = '?{"refreshToken":"token"}'
  const { vault, nord } = phone(damaged)
  // The server is compared before the store is touched, hence the text stays as it was.
  await expect(nord.set(profile(SOUTH))).rejects.toThrow('Профиль другого сервера')
  expect(vault.value).toBe(damaged)
  await expect(nord.get()).rejects.toThrow(/^[^"]+$/) // The message goes to the console, and must not quote the token.
  await nord.set(profile(NORD))
  expect(await nord.get()).toEqual(profile(NORD))
})

test('a login outlives one refusal of the secure store, and a second one is told', async () => {
  const { vault, nord } = phone(JSON.stringify(profile(NORD)))
  const refuse = async () => {
    throw new Error('Keystore operation failed')
  }
  // Only the first call is refused; the repeated call inside the same `get` reaches the real
  // method. Below, both calls fail and the error comes through.
  const read = vi.spyOn(vault, 'get').mockImplementationOnce(refuse)
  expect(await nord.get()).toEqual(profile(NORD))
  read.mockImplementation(refuse)
  await expect(nord.get()).rejects.toThrow('Keystore')
})
