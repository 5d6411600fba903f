// The changes that a phone missed. What the employee may not see is left out, yet counts as read.

import { closedTo, maySee, phoneAccount } from '../credentials.ts'
import { refuse, type Service } from '../http.ts'
import { findModule } from '../state.ts'

const PAGE_LENGTH = 100

const TEXT = { noModule: 'Модуль не найден.', badPosition: 'Неверная позиция в списке изменений.' }

export function addFeed({ app, state, records }: Service) {
  app.get('/api/mobile/changes', (call) => {
    const account = phoneAccount(call)
    if (account instanceof Response) return account
    const closed = closedTo(call, call.req.query('module'))
    if (closed) return closed
    const module = findModule(state, call.req.query('module'))
    if (!module) return refuse(call, 404, TEXT.noModule)
    const since = Number(call.req.query('since') || Number.NaN)
    if (!Number.isInteger(since) || since < 0) return refuse(call, 400, TEXT.badPosition)

    const { changes, latestSeq } = module
    const firstKept = changes[0]?.seq ?? latestSeq + 1
    const page = changes.filter(({ seq }) => seq > since).slice(0, PAGE_LENGTH)
    const known = new Map(
      [...records.list('estimates'), ...state.deletedEstimates].map((entry) => [entry.id, entry]),
    )
    return call.json({
      changes: page.filter(({ estimateId }) => {
        const estimate = known.get(estimateId)
        return estimate !== undefined && maySee(call.get('credentials'), estimate)
      }),
      latestSeq,
      scannedThrough: page.at(-1)?.seq ?? latestSeq,
      // A position from before the oldest entry, or from a data folder that is gone.
      reconcileRequired: since < firstKept - 1 || since > latestSeq,
    })
  })
}
