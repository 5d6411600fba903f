/*
 * Starts a server that is visited during its own preparation, then a second one on the same port.
 * The second must fail before it prepares anything, and the early visitor must get the page
 * written after it came.
 */
import { once } from 'node:events'
import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { request } from 'node:http'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { serve } from './index.ts'

test('only who has the port builds the pages, and early visitors wait for them', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'port-'))
  const visits: Promise<{ statusCode: number }[]>[] = []
  const open = (port?: number) => {
    let address = ''
    return serve({
      web: folder,
      phone: folder,
      ...(port && { port }),
      // Called once the port is known and before the preparation, which needs the address noted
      // here.
      service(origins) {
        address = origins.web
        return (_request, _response, next) => next()
      },
      async prepare() {
        const visitor = request(`${address}/estimate.html`, { headers: { Expect: '100-continue' } })
        visits.push(once(visitor.end(), 'response'))
        // Node sends "continue" as soon as the headers arrive, while the answer itself still waits
        // for the preparation.
        await once(visitor, 'continue') // The request has come.
        await writeFile(join(folder, 'estimate.html'), 'built')
      },
    })
  }
  const server = await open()
  await expect(open(Number(new URL(server.web).port))).rejects.toThrow('EADDRINUSE')
  // A single visit shows that the second server never began to prepare.
  expect(await Promise.all(visits)).toMatchObject([[{ statusCode: 200 }]])
  await server.close()
  await rm(folder, { recursive: true })
})
