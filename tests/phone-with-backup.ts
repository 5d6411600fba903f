// A phone in step with a service that is copied at one moment, and goes on with the copy later: what came
// between is known to the phone only.

import { backupOf, restoreBackup } from '../platform/service/test-client.ts'
import { DEMO_MODULE, draftWith, type SignedInPhone, signedInPhone } from './signed-in-phone.ts'

const MENDING_MS = 5 * 60_000

/** `prepare` runs before the service is copied. */
export async function phoneWithBackup(prepare?: (phone: SignedInPhone) => unknown) {
  const phone = await signedInPhone()
  const old = await phone.desk('POST', '', { estimate: draftWith('Дом') })
  await prepare?.(phone)
  await phone.core.sync.inbound.run()
  const backup = backupOf(phone.service)
  const restoreService = (copy = backup) => {
    const { phoneSessions } = phone.service.state
    restoreBackup(phone.service, copy)
    phone.service.state.phoneSessions = phoneSessions
    phone.clock.ms += MENDING_MS
  }
  const edit = (name: string, expectedRevision: number, id = old.id) =>
    phone.desk('PUT', `/${id}`, { expectedRevision, estimate: draftWith(name) })
  const pass = async () => {
    await phone.core.sync.run()
    const { kind } = await phone.core.sync.inbound.run()
    await phone.core.sync.run()
    return kind
  }
  const load = async (id = old.id) => {
    const { data } = await phone.core.loadEstimate(id)
    if (!data.estimate) throw new Error(data.error)
    return data.estimate
  }
  return { ...phone, old, restoreService, edit, pass, load }
}

export const onService = ({ service }: SignedInPhone) =>
  service.records
    .list('estimates')
    .map(({ document, media }) => [
      document.customer.name,
      media.flatMap(({ photos }) => photos).length,
    ])

/** Empties the feed, as for phones that were away for longer than it reaches back. */
export function forgetChanges({ service }: Pick<SignedInPhone, 'service'>) {
  const module = service.state.modules.find(({ key }) => key === DEMO_MODULE)
  if (!module) throw new Error('The demo company is missing')
  module.latestSeq += 5
  module.changes = []
}
