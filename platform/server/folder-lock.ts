// Two servers on one data folder would overwrite each other's orders. Whoever has it listens at a port and
// says the folder's key there; a port outlives no crash, so nobody is locked out by what one has left behind.

import { randomUUID } from 'node:crypto'
import { mkdir, readFile, rm, writeFile } from 'node:fs/promises'
import { type AddressInfo, connect, createServer } from 'node:net'
import { join } from 'node:path'

const ANSWER_MS = 2000

/** False: another server works with the folder. Else it is ours until this process ends, or lets it go. */
export async function lockFolder(folder: string): Promise<false | (() => Promise<void>)> {
  await mkdir(folder, { recursive: true })
  const lock = join(folder, 'server.lock')
  const key = randomUUID()
  const server = createServer((caller) => caller.on('error', () => {}).end(key))
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  server.unref()
  const release = async () => {
    server.close()
    await rm(lock, { force: true })
  }
  const text = `${(server.address() as AddressInfo).port} ${key}`
  if (await isWritten(lock, text)) return release
  const [port, owner] = (await readFile(lock, 'utf8')).split(' ')
  if ((await keyAt(Number(port))) === owner) {
    server.close()
    return false
  }
  await rm(lock, { force: true })
  if (await isWritten(lock, text)) return release
  server.close() // A third one was faster.
  return false
}

/** False: the file is there already. */
async function isWritten(path: string, text: string): Promise<boolean> {
  try {
    await writeFile(path, text, { flag: 'wx' })
    return true
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'EEXIST') return false
    throw error
  }
}

/** What is said at the port; nothing where nobody listens, or something else does. */
function keyAt(port: number): Promise<string> {
  return new Promise((resolve) => {
    if (!(port > 0 && port < 65_536)) return resolve('')
    let text = ''
    const caller = connect(port, '127.0.0.1')
    caller.setTimeout(ANSWER_MS, () => caller.destroy())
    caller.on('data', (piece) => {
      text += piece
    })
    caller.on('error', () => {}) // The end follows.
    caller.on('close', () => resolve(text))
  })
}
