/*
 * Checks the words for an estimate's sync status and the numbers of the summary. The table feeds
 * made-up statuses and pass results straight to `syncStatusText`, so those cases need no database.
 * The last test goes through a signed-in phone instead: it saves, synchronises and deletes, and
 * then reads the summary from the resulting tables.
 */
import { expect, test } from 'vitest'
import { draftWith, signedInPhone } from '../../../tests/signed-in-phone.ts'
import { syncStatusText } from './status.ts'
import type { SyncPassResult, SyncStatus } from './types.ts'

const NONE = { photos: 0, uploaded: 0, failed: 0, localOnly: 0, audio: 0 }
const OFFLINE: SyncPassResult = { kind: 'offline', message: 'Нет сети.' }
const WAITING: SyncPassResult = { kind: 'waiting', message: 'Часть смет отправится позже.' }

/**
 * The same pending status stands here under two passes: "offline" replaces its own "Сбой.", while
 * "waiting" leaves it in place.
 */
const cases: [Partial<SyncStatus>, SyncPassResult, string][] = [
  [
    { state: 'synced', attachments: { ...NONE, photos: 3, uploaded: 2, localOnly: 1 } },
    OFFLINE,
    'Совпадает с сервером (документ сметы) · фото на сервере: 2 из 3, только на телефоне: 1',
  ],
  [{ state: 'pending', detail: 'Сбой.' }, OFFLINE, 'Ожидает отправки · Нет сети.'],
  [{ state: 'pending', detail: 'Сбой.' }, WAITING, 'Ожидает отправки: Сбой.'],
  [{ state: 'pending' }, WAITING, 'Ожидает отправки'],
  [
    { state: 'local', attachments: { ...NONE, audio: 1 } },
    WAITING,
    'Сохранено на телефоне · не отправляется, пока вы не выберете отправку старых смет · аудиозаметки (1) — только на телефоне',
  ],
  [
    { state: 'error', detail: 'Нет названия.', attachments: { ...NONE, photos: 1, failed: 1 } },
    WAITING,
    'Ошибка отправки: Нет названия. · фото на сервере: 0 из 1, не отправлено: 1',
  ],
]
for (const [status, lastPass, expected] of cases)
  test(expected, () => {
    const whole = { state: '', serverRevision: 1, detail: '', attachments: NONE, ...status }
    expect(syncStatusText(whole, lastPass)).toBe(expected)
  })

test('of the orders that an update has set aside, a deleted one is not missed', async () => {
  const phone = await signedInPhone()
  const { id } = await phone.save(draftWith('Дом'))
  await phone.save(draftWith('Сад'))
  await phone.core.sync.run()
  await phone.core.deleteEstimate(id)
  // Copied after the deletion, so both rows arrive and one of them carries its `deleted_at`: two
  // set aside, one counted.
  await phone.core.db.run('INSERT INTO access_review_estimates SELECT * FROM estimates')
  expect(await phone.core.sync.summary()).toMatchObject({ accessReview: 1, deletionsPending: 1 })
})
