// The results of a pass that several steps of the synchronisation can end with.

import { SessionError } from '../../network-session/types.ts'
import type { SyncPassResult } from '../types.ts'

/**
 * Gathers the fixed results of a pass and picks one of them when a request has thrown.
 * Unreachable, busy and unconfirmed differ only in their message: pushPass sees the same kind in
 * all three and goes on to the next estimate as long as the service still answers a ping.
 */
export const PASS = {
  offline: {
    kind: 'offline',
    message: 'Нет сети. Сметы сохранены на телефоне и отправятся после подключения.',
  },
  unreachable: {
    kind: 'unreachable',
    message: 'Сервер недоступен. Сметы сохранены на телефоне, отправка повторится.',
  },
  busy: {
    kind: 'unreachable',
    message: 'Сервер временно не принимает сметы. Отправка повторится.',
  },
  unconfirmed: {
    kind: 'unreachable',
    message: 'Сервер не подтвердил отправку. Повторим.',
  },
  signIn: { kind: 'auth', message: 'Нужен вход для отправки. Сметы сохранены на телефоне.' },
  waiting: { kind: 'waiting', message: 'Часть смет отправится при следующей попытке.' },
  ok: { kind: 'ok', message: '' },
} as const satisfies Record<string, SyncPassResult>

/** Why a request brought no answer at all. */
export function classifyTransportFailure(error: unknown, online: () => boolean): SyncPassResult {
  const { code, status } = error instanceof SessionError ? error : { code: null, status: null }
  // Asked before online(), so a missing sign-in is reported even while the phone has no network.
  if (code === 'login_required' || status === 401) return PASS.signIn
  return code === 'offline' || !online() ? PASS.offline : PASS.unreachable
}
