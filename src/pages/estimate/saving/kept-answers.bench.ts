// The service keeps its answers for weeks, in case a request comes again: nobody may wait longer for it.

import { copyFile, mkdtemp, readdir, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import { openService } from '../../../../platform/service/index.ts'
import { caller, draft, MODULE } from '../../../../platform/service/test-client.ts'

const FEW = 100
const MANY = 30_000
const ROUNDS = 25
/** How many times as long as with few kept answers it may take. */
const AIM_TIMES = 1.5
const ORDERS = '/api/admin/estimates'

const root = await mkdtemp(join(tmpdir(), 'answers-'))
afterAll(() => rm(root, { recursive: true }))

async function companyWith(answers: number) {
  const folder = join(root, `${answers}`)
  const open = async () => caller(await openService(folder), { 'x-admin-token': 'demo-admin' })
  let call = await open()
  const list = () => call('GET', `${ORDERS}?module=${MODULE}`)
  let expectedRevision = 1
  const save = async () => {
    const body = { moduleKey: MODULE, expectedRevision, estimate: draft() }
    const key = { 'Idempotency-Key': `op-${expectedRevision}` }
    expect((await call('PUT', `${ORDERS}/estimate-demo-flat`, body, key)).status).toBe(200)
    expectedRevision += 1
  }
  await save()
  await copyAnswer(join(folder, 'answers'), answers)
  call = await open()
  return { 'a small save': save, 'the order list': list }
}

/** The copies have names that no request leads to. */
async function copyAnswer(folder: string, count: number) {
  const [answer = ''] = await readdir(folder)
  for (let index = 1; index < count; index += 1) {
    const name = `${index.toString(16).padStart(64, '0')}.json`
    await copyFile(join(folder, answer), join(folder, name))
  }
}

async function timeOf(work: () => Promise<unknown>) {
  const start = performance.now()
  await work()
  return performance.now() - start
}

const middle = (values: number[]) => values.toSorted((a, b) => a - b)[values.length >> 1] as number

test('30,000 kept answers', async () => {
  const [few, many] = [await companyWith(FEW), await companyWith(MANY)]
  for (const what of ['a small save', 'the order list'] as const) {
    const [fewMs, manyMs]: [number[], number[]] = [[], []]
    // In turn: whatever else this machine does takes its time from both.
    for (let round = 0; round < ROUNDS; round += 1) {
      fewMs.push(await timeOf(few[what]))
      manyMs.push(await timeOf(many[what]))
    }
    const times = middle(manyMs) / middle(fewMs)
    const figures = `${middle(manyMs).toFixed(1)} ms, with 100 ${middle(fewMs).toFixed(1)} ms`
    console.log(
      `bench: ${what} with 30,000 kept answers ${figures}: ${times.toFixed(1)} times (aim: ${AIM_TIMES})`,
    )
    expect(times).toBeLessThan(2 * AIM_TIMES)
  }
})
