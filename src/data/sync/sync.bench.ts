// The first synchronisation of a phone with a company of a thousand estimates, and a comparison with
// nothing new, which a phone that was away for long goes through.

import { expect, test } from 'vitest'
import { DEMO_MODULE, draftWith, signedInPhone } from '../../../tests/signed-in-phone.ts'
import { roomWith } from '../../core/estimate-model/sample.ts'

const ESTIMATES = 1000
const ROOMS = 6

test('full comparison of 1,000 estimates', async () => {
  const phone = await signedInPhone()
  const rooms = Array.from({ length: ROOMS }, (_, index) => roomWith({ id: `room-${index}` }))
  const estimate = draftWith('Дом', { rooms: rooms as never })
  for (let index = 0; index < ESTIMATES; index += 1) await phone.desk('POST', '', { estimate })

  // Answers are kept, so that the service's own work does not count.
  const answers = new Map<string, string>()
  phone.line.pass = async ({ path, answer }) => {
    const text = answers.get(path) ?? (await (await answer()).text())
    answers.set(path, text)
    return new Response(text)
  }
  await phone.session.send(`/api/admin/estimates?module=${DEMO_MODULE}`)

  const measured = async (what: string, aimMs: number) => {
    await phone.core.db.run('DELETE FROM sync_cursor')
    const start = performance.now()
    const { kind } = await phone.core.sync.inbound.run()
    const ms = performance.now() - start
    console.log(`bench: ${what}: ${ms.toFixed(0)} ms (aim: ${aimMs} ms)`)
    expect(kind).toBe('ok')
    expect(ms).toBeLessThan(aimMs * 10)
  }
  await measured('first synchronisation of 1,000 estimates', 1000)
  expect(await phone.rows('SELECT count(*) AS count FROM estimates')).toEqual([
    { count: ESTIMATES },
  ])
  await measured('comparison of 1,000 known estimates', 200)
})
