/*
 * Starts eight locks at once on one folder, half of them through a link to it, and wants exactly
 * one to succeed.
 */
import { mkdtemp, readdir, rm, symlink } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { lockFolder } from './folder-lock.ts'

test('a data folder has one server, however many start at once', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'lock-'))
  const sameFolder = `${folder}-link`
  await symlink(folder, sameFolder)
  // A later round can only succeed if the release before it has really freed the port.
  for (const _round of [1, 2, 3]) {
    const starts = Array.from({ length: 8 }, (_, index) =>
      lockFolder(index % 2 ? sameFolder : folder),
    )
    // A refused start answers false; what remains are the release functions of those that got the
    // folder.
    const [release, ...others] = (await Promise.all(starts)).filter((answer) => answer !== false)
    expect(others).toEqual([])
    expect(await lockFolder(folder)).toBe(false)
    expect(await readdir(folder)).toEqual([]) // no lock file: a full disk would refuse it, and a crash leave it behind
    await release?.()
  }
  await rm(sameFolder)
  await rm(folder, { recursive: true })
})
