/*
 * Reopens the store of a signed-in employee with a database that refuses writes, and checks that
 * its estimates can still be listed.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { draftWith, signedInPhone } from '../../../tests/signed-in-phone.ts'
import { createLocalCore } from './core.ts'

afterEach(() => vi.restoreAllMocks())

test('a full phone still opens the orders that it keeps', async () => {
  const { core, session, files, save } = await signedInPhone()
  await save(draftWith('Петров'))
  const warn = vi.spyOn(console, 'warn').mockReturnValue()
  // Only run rejects; reading stays intact. The one expected warning is that of cacheCompany,
  // whose failure must not stop the start.
  const run = () => Promise.reject(new Error('database or disk is full (code 13 SQLITE_FULL)'))
  const openDatabase = async () => ({ ...core.db, run })
  const restarted = await createLocalCore({ session, openDatabase, fileStore: files })
  const { data } = await restarted.listEstimates(session.profile?.moduleKey ?? '')
  expect(data.estimates).toMatchObject([{ customer: { name: 'Петров' } }])
  expect(warn).toHaveBeenCalledOnce()
})
