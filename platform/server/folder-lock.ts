// Two servers on one data folder would overwrite each other's orders. Whoever has it listens at a port that
// follows from the folder, and names the folder there. A port is taken by one only, even when several ask at
// once; it outlives no crash and needs no room on a full disk.

import { createHash } from 'node:crypto'
import { mkdir, stat } from 'node:fs/promises'
import { connect, createServer, type Server } from 'node:net'

/** Below the ports that systems give away by themselves. */
const FIRST_PORT = 20_000
const PORTS = 12_000
/** So many ports may serve one folder: another program may sit at one of them. */
const CANDIDATES = 4
/** A busy server answers late, and is still there. */
const ANSWER_MS = 10_000

/** False: another server works with the folder. Else it is ours until this process ends, or calls the answer. */
export async function lockFolder(folder: string): Promise<false | (() => Promise<void>)> {
  await mkdir(folder, { recursive: true })
  const { dev, ino } = await stat(folder, { bigint: true }) // the same by whatever path it is named
  const digest = createHash('sha256').update(`${dev} ${ino}`).digest()
  const name = digest.toString('hex')
  const ports = Array.from(
    { length: CANDIDATES },
    (_, index) => FIRST_PORT + (digest.readUInt32BE(index * 4) % PORTS),
  )
  for (const port of ports) {
    const server = await listenAt(port, name)
    if (!server) {
      if ((await nameAt(port)) === name) return false
      continue
    }
    // Another server may hold the folder at a later port: a program may have sat at this one when it began.
    const others = await Promise.all(ports.map((other) => (other === port ? '' : nameAt(other))))
    const release = () => new Promise<void>((resolve) => server.close(() => resolve()))
    if (!others.includes(name)) return release
    await release()
    return false
  }
  throw new Error(`Ports ${ports.join(', ')} are taken by other programs`)
}

/** Null: the port is taken. */
function listenAt(port: number, name: string): Promise<Server | null> {
  return new Promise((resolve) => {
    const server = createServer((caller) => caller.on('error', () => {}).end(name))
    server.once('error', () => resolve(null))
    server.listen(port, '127.0.0.1', () => resolve(server.unref()))
  })
}

/** What is said at the port, by a server the name of its folder; empty where nobody listens. */
function nameAt(port: number): Promise<string> {
  return new Promise((resolve) => {
    let text = ''
    const caller = connect(port, '127.0.0.1')
    caller.setTimeout(ANSWER_MS, () => caller.destroy())
    caller.on('data', (piece) => {
      text += piece
    })
    caller.on('error', () => {}) // "close" follows and answers.
    caller.on('close', () => resolve(text))
  })
}
