/*
 * Checks on a real temporary folder how pictures leave and return when the records naming them
 * disappear. Each step opens the service again over the same folder with its clock moved by some
 * days, because the sorting shows its effect after a start. The steps build on each other's files
 * and cannot be reordered.
 */
import { mkdtemp, readdir, rename, rm, utimes } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import { openService } from './index.ts'
import { caller } from './test-client.ts'

const folder = await mkdtemp(join(tmpdir(), 'pictures-'))
afterAll(() => rm(folder, { recursive: true }))

const ROOM = '/api/admin/estimates/estimate-demo-flat/rooms/living-room'
const DAY_MS = 24 * 60 * 60 * 1000

test('photos come back with an order that was away for repair, and go after a month without it', async () => {
  const start = (days = 0) =>
    openService(folder, { now: () => new Date(Date.now() + days * DAY_MS) })
  const photo = async (days?: number) => {
    const call = caller(await start(days), { 'x-admin-token': 'demo-admin' })
    return (await call('GET', `${ROOM}/photos/photo-living-room/full`)).status
  }
  expect(await photo()).toBe(200)
  const files = join(folder, 'files')
  const longAgo = new Date('2020-01-01')
  const names = await readdir(files)
  // Files younger than a day are left in place, so fresh ones would never be set aside.
  for (const name of names) await utimes(join(files, name), longAgo, longAgo)

  const orders = join(folder, 'records/estimates')
  const away = join(folder, 'estimates for repair')
  await rename(orders, away)
  await start()
  await start(29)
  expect((await readdir(files)).length).toBeLessThan(names.length)
  // The starts have made this folder anew, and it must go before the old one can take its place.
  await rm(orders, { recursive: true })
  await rename(away, orders)
  expect(await photo(29)).toBe(200)
  expect((await readdir(files)).sort()).toEqual(names.sort())

  await rename(orders, away)
  await start()
  const aside = join(folder, 'set-aside')
  expect(await readdir(aside)).toHaveLength(1)
  await start(31)
  expect(await readdir(aside)).toEqual([])
})
