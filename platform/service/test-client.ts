// How the service's tests speak to it: as one signed-in person after another.

import { lineWith, roomWith } from '../../src/core/estimate-model/sample.ts'
import { DEMO_MODULE as MODULE } from './demo/company.ts'
import type { Service } from './index.ts'

export { MODULE }

export interface Answer {
  status: number
  // biome-ignore lint/suspicious/noExplicitAny: tests look into answers of every kind
  body: any
  headers: Headers
}

/** A `body` that is a text is sent as it is. */
export type Caller = (
  method: string,
  path: string,
  body?: unknown,
  headers?: Record<string, string>,
) => Promise<Answer>

export function caller({ app }: Pick<Service, 'app'>, own: Record<string, string> = {}): Caller {
  return async (method, path, body, headers = {}) => {
    const response = await app.request(path, {
      method,
      headers: { 'Content-Type': 'application/json', ...own, ...headers },
      ...(body !== undefined && { body: typeof body === 'string' ? body : JSON.stringify(body) }),
    })
    const isJson = response.headers.get('content-type')?.includes('json')
    return {
      status: response.status,
      headers: response.headers,
      body: isJson ? await response.json() : new Uint8Array(await response.arrayBuffer()),
    }
  }
}

export async function signIn(service: Service, login: string, moduleKey = MODULE): Promise<Caller> {
  const password = login === '' ? 'demo-company' : `demo-${login}`
  const answer = await caller(service)('POST', '/api/module-login', { moduleKey, login, password })
  const cookie = answer.headers.get('set-cookie')?.split(';')[0]
  if (!cookie) throw new Error(`${login}: ${answer.body.error}`)
  return caller(service, { cookie })
}

export async function signInPhone(service: Service, login: string) {
  const { body } = await caller(service)('POST', '/api/mobile/login', {
    moduleKey: MODULE,
    login,
    password: `demo-${login}`,
    deviceId: 'phone-1',
    deviceName: 'Корвант Android',
  })
  return { call: caller(service, { authorization: `Bearer ${body.accessToken}` }), login: body }
}

export function removeEstimates({ records }: Service) {
  for (const { id } of records.list('estimates')) records.remove('estimates', id)
}

/** The service's memory as a copy of its data folder has it. */
export const backupOf = ({ state, records, answers }: Service) =>
  JSON.stringify({
    state,
    estimates: records.list('estimates'),
    answers: Array.from(answers.held),
  })

/** The service goes on with the backup, and knows nothing of what came since. */
export function restoreBackup(service: Service, backup: string) {
  const { state, estimates, answers } = JSON.parse(backup)
  Object.assign(service.state, state)
  const { held } = service.answers
  held.clear()
  for (const [id, answer] of answers) held.set(id, answer)
  removeEstimates(service)
  for (const record of estimates) service.records.put('estimates', record)
}

/** A room of 3 × 4 m with a linked line: 12 m² at 500 ₽. */
export function draft(name = 'Новый заказ') {
  const items = [lineWith({ id: 'line-1', quantitySource: 'area', unitPriceKopecks: 50_000 })]
  return { customer: { name }, rooms: [roomWith({ id: 'room-1', name: 'Комната', items })] }
}

/** Sends `body` with something endlessly deep in each place that says "DEEP". */
export const withDepth = (body: unknown) =>
  JSON.stringify(body).replaceAll('"DEEP"', `${'['.repeat(20_000)}1${']'.repeat(20_000)}`)
