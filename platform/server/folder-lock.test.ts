import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { lockFolder } from './folder-lock.ts'

test('a data folder has one server, and a crash locks nobody out', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'lock-'))
  const release = await lockFolder(folder)
  expect(await lockFolder(folder)).toBe(false)
  if (release) await release()
  for (const left of ['1 key-of-a-crashed-server', '', 'x'.repeat(99)]) {
    await writeFile(join(folder, 'server.lock'), left)
    const again = await lockFolder(folder)
    expect(again).toBeTruthy()
    if (again) await again()
  }
  await rm(folder, { recursive: true })
})
