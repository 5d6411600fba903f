// The banner that tells testers which build they hold, and everybody that the test mode stores nothing.

import { $, byId, el } from '../../widgets/dom.ts'
import { state } from './state.ts'

const TEXT = {
  testMode:
    '🧪 Тестовый режим (без сети): данные компании — заглушка, изменения не сохраняются. Для работы откройте приложение на телефоне.',
  signedIn: (company: string) =>
    `🔒 ${company}: сметы и фото сохраняются на телефоне и синхронизируются при наличии связи.`,
  signedOut:
    '🔒 Без входа: сметы сохраняются только на этом телефоне. Для синхронизации войдите сотрудником в блоке «Подключение сотрудника».',
}

export function showOfflineTestBanner(kind: 'local' | 'local-test') {
  const existing = $('#offline-test-banner')
  if (kind === 'local' && window.KORVANT_DEBUG_UI !== true) {
    existing?.remove()
    return
  }
  const banner = existing ?? createTestBanner()
  banner.dataset.kind = kind
  banner.textContent = kind === 'local' ? phoneBannerText() : TEXT.testMode
}

function createTestBanner() {
  const banner = el('div', { id: 'offline-test-banner', role: 'status' })
  byId('estimate-shell').prepend(banner)
  // The bars below the banner need its height, to stay in sight as well.
  new ResizeObserver(() => {
    const { style } = document.documentElement
    style.setProperty('--test-banner-height', `${banner.offsetHeight}px`)
  }).observe(banner)
  return banner
}

function phoneBannerText() {
  const profile = state.dataSource.networkSession?.profile
  const company = profile?.company.companyName || state.moduleKey
  const build = window.KORVANT_BUILD ? ` · сборка ${window.KORVANT_BUILD}` : ''
  return (profile ? TEXT.signedIn(company) : TEXT.signedOut) + build
}
