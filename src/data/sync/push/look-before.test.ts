// A delivery that never gets an answer, and newer input of the same estimate behind it.

import { expect, test } from 'vitest'
import { draftWith, signedInPhone } from '../../../../tests/signed-in-phone.ts'

const RETRY_MS = 300_000

const unanswered: [what: string, isKnown: boolean, isStored: boolean][] = [
  ['a new estimate that never arrives', false, false],
  ['a save that never arrives', true, false],
  ['a save that did arrive', true, true],
]
for (const [what, isKnown, isStored] of unanswered)
  test(`${what} does not keep back what was typed since`, async () => {
    const phone = await signedInPhone()
    const { core, line, clock } = phone
    const made = await phone.save(draftWith('Дом'))
    if (isKnown) await core.sync.run()
    const sent: string[] = []
    line.pass = async ({ method, body, key, answer }) => {
      if (method !== 'PUT' || !body.includes('<река>')) return answer()
      sent.push(`${key} ${body}`)
      if (isStored) await answer()
      return new Response('<h1>Шлюз</h1>', { status: 502 })
    }
    const open = await phone.save(draftWith('Дом <река>'), made)
    await core.sync.run()
    await phone.save(draftWith('Дом у реки'), open)
    for (let tries = 1; tries < 5; tries += 1) {
      clock.ms += RETRY_MS
      await core.sync.run()
    }
    expect([sent.length, new Set(sent).size]).toEqual([5, 1])
    // What the service has gets its answer in the end; nothing else may take its place.
    if (isStored) line.pass = ({ answer }) => answer()
    clock.ms += RETRY_MS
    await core.sync.run()
    const [stored, ...others] = phone.service.records.list('estimates')
    expect([stored?.document.customer.name, others]).toEqual(['Дом у реки', []])
    expect(await phone.state(open.id)).toBe('synced')
  })
