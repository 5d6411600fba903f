// The client's viewer inside the phone app: reaches the service without anybody's login, and lets the
// employee send the room on.

import { messageOf } from '../data/failure-message.ts'
import { viewerShareLink } from '../data/release-link.ts'
import { $, byId, el } from '../widgets/dom.ts'
import { hostWindow } from '../widgets/framed-page.ts'
import { createReleaseFetch } from './framed-page/release-fetch.ts'

const TEXT = {
  noService: 'Сервер не подключён.',
  onlyInApp: 'Откройте комнату из 3D-проекта в приложении.',
  back: '← К проекту',
  share: 'Поделиться',
  notShared: 'Не удалось отправить ссылку.',
  again: 'Повторить загрузку',
}

const apiBase = window.KORVANT_API_BASE
const token = new URLSearchParams(location.search).get('release')
/**
 * Undefined when the page is open outside the phone app, so each use of it below needs a way to do
 * without.
 */
const host = hostWindow()?.KORVANT_3D_HOST

const backButton = button(TEXT.back, () => void window.KORVANT_HANDLE_BACK?.())
backButton.id = 'viewer-back'
const shareButton = button(TEXT.share, () => void shareRoom())
shareButton.classList.add('viewer-share')
const retryButton = button(TEXT.again, () => location.reload())
retryButton.hidden = true

// Without an address the fetch answers with a rejected promise instead of throwing at the call, so
// a caller meets this failure where it awaits the others.
window.KORVANT_VIEWER = {
  fetch: apiBase ? createReleaseFetch(apiBase) : () => Promise.reject(new Error(TEXT.noService)),
  // The added slash keeps the last part of the base: with a base ending in /api, "a/b" becomes
  // /api/a/b, while without the slash it would replace "api".
  resourceUrl: (path) => new URL(path, `${apiBase}/`).href,
  shareVideo(video, filename) {
    if (!host) throw new Error(TEXT.onlyInApp)
    return host.shareVideo(video, filename)
  },
  saveFile: host?.saveFile,
  loaded() {
    retryButton.hidden = true
  },
  failed() {
    retryButton.hidden = false
  },
  // Outside the app there is no viewer to close, so the browser goes to the estimate page instead.
  close: () => (host ? host.closeViewer() : location.assign('./estimate.html')),
}
$('header')?.prepend(backButton)
$('[data-panel="selection"]:not(button)')?.append(shareButton, retryButton)

function button(text: string, act: () => void) {
  const made = el('button', { type: 'button', className: 'secondary-button' }, text)
  made.addEventListener('click', act)
  return made
}

async function shareRoom() {
  // Stays disabled until the share has ended, so a second tap cannot start another; the finally
  // block frees it after a failure too.
  shareButton.disabled = true
  try {
    // Built inside the try, so an error thrown for a bad base or token is shown in the status line
    // as well.
    const link = viewerShareLink(apiBase, token, {
      isSimulated: import.meta.env.MODE === 'phone-shell',
    })
    if (!host) throw new Error(TEXT.onlyInApp)
    await host.share(link)
  } catch (error) {
    byId('status').textContent = messageOf(error, TEXT.notShared)
  } finally {
    shareButton.disabled = false
  }
}
