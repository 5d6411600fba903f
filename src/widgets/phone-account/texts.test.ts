/*
 * Checks which state `rowSubtitle` puts first when several hold at once, and that refused photos
 * are added to any of them. Each case names only the fields that matter to it, and its expected
 * text is also the test's name.
 */
import { expect, test } from 'vitest'
import type { SyncSummary } from '../../data/sync/types.ts'
import { rowSubtitle } from './texts.ts'

const cases: [summary: Partial<SyncSummary>, localOnly: number, subtitle: string][] = [
  [{}, 0, 'Нет ожидающих отправки смет'],
  [{ photosRefused: 1 }, 0, 'Нет ожидающих отправки смет · не принято фото: 1'],
  [{ counts: { pending: 2 }, deletionsPending: 1 }, 3, 'Ожидают отправки: 2 · удалений: 1'],
  [
    { counts: { error: 1, pending: 2 }, accessReview: 3, photosRefused: 4 },
    0,
    'Требуется внимание · ошибок: 1 · конфликтов: 0 · проверить доступ: 3 · не принято фото: 4',
  ],
]
for (const [summary, localOnly, subtitle] of cases)
  test(subtitle, () => {
    const lastPass = { kind: 'idle', message: '' } as const
    // A summary with nothing to tell; the case's own fields are laid over it.
    const none = { counts: {}, deletionsPending: 0, accessReview: 0, photosRefused: 0, lastPass }
    expect(rowSubtitle({ ...none, ...summary }, localOnly)).toBe(subtitle)
  })
