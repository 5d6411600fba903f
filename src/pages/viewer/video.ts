// The recorded walk: it can be watched, sent on and downloaded until the room is closed. The service never
// gets it.

import { byId } from '../../widgets/dom.ts'
import { openDialog } from '../../widgets/layer.ts'
import { roomFilename } from './filenames.ts'
import { state } from './state.ts'

const TEXT = {
  saveOrSend: 'Сохранить / отправить',
  share: 'Поделиться',
  title: 'Ваша комната',
  unsaved: 'Сохраните или отправьте ролик. При закрытии комнаты несохранённое видео удалится.',
  shared: 'Видео передано в меню отправки. Его также можно скачать.',
  cannotShare:
    'Этот браузер не поддерживает отправку видео. Нажмите «Скачать видео», затем отправьте сохранённый файл.',
  cancelled: 'Отправка отменена. Видео осталось доступно в этом окне.',
  notSent: 'Не удалось отправить видео. Оно доступно здесь — попробуйте ещё раз.',
  notShared:
    'Браузер не смог отправить видео. Нажмите «Скачать видео», затем отправьте сохранённый файл.',
}

interface RecordedVideo {
  file: File
  /**
   * An object URL: it keeps the file in memory until it is revoked.
   */
  address: string
}

let video: RecordedVideo | null = null
/**
 * Set only while the dialog is open, which is how `openVideo` knows not to open it twice.
 */
let closeDialog: (() => void) | null = null

export const hasVideo = () => video !== null

export function wireVideo() {
  byId('video-close').addEventListener('click', closeVideo)
  byId('video-export').addEventListener('click', () => void sendVideo())
}

/**
 * Takes the place of an earlier video, whose address is revoked first, so at most one recording is
 * held.
 */
export function showVideo(recorded: Blob) {
  forgetVideo()
  // Apps that get the file know only types without parameters, such as "video/mp4".
  const type = recorded.type.split(';', 1)[0]?.trim() ?? ''
  // Any type other than MP4, even an empty one, gets the webm ending.
  const name = roomFilename(type === 'video/mp4' ? 'mp4' : 'webm')
  const file = new File([recorded], name, { type })
  video = { file, address: URL.createObjectURL(file) }
  const isInApp = Boolean(state.page.bridge?.shareVideo)
  byId('video-export').textContent = isInApp ? TEXT.saveOrSend : TEXT.share
  const link = byId<HTMLAnchorElement>('video-download')
  link.href = video.address
  link.download = name
  // In the app the one export button stands for both saving and sending.
  link.hidden = isInApp
  preview().src = video.address
  note(TEXT.unsaved)
  openVideo()
}

export function openVideo() {
  closeDialog ??= openDialog(byId<HTMLDialogElement>('video-dialog'), closeVideo)
}

/**
 * The recording outlives the dialog: `openVideo` can show it again until `forgetVideo` runs.
 */
export function closeVideo() {
  preview().pause()
  closeDialog?.()
  closeDialog = null
}

/** Frees the memory of the recorded file. */
export function forgetVideo() {
  if (!video) return
  closeVideo()
  // The player lets go of the address before it is revoked, so it is never left pointing at a dead
  // one.
  preview().removeAttribute('src')
  URL.revokeObjectURL(video.address)
  video = null
}

async function sendVideo() {
  if (!video) return
  const button = byId<HTMLButtonElement>('video-export')
  // A second click can't start another share while the first one is open.
  button.disabled = true
  try {
    await handOn(video.file)
  } catch (error) {
    // `navigator.share` rejects with this name when the client dismisses the menu, which is no
    // failure and isn't logged.
    const isCancelled = (error as Error | undefined)?.name === 'AbortError'
    if (!isCancelled) console.warn(error)
    // In a browser the download link is there as the other way; in the app it is hidden, so the
    // client is asked to try again.
    const failed = state.page.bridge?.shareVideo ? TEXT.notSent : TEXT.notShared
    note(isCancelled ? TEXT.cancelled : failed)
  } finally {
    button.disabled = false
  }
}

/**
 * Tries the app's bridge first, then the browser's own share menu. A rejection from either one
 * reaches `sendVideo`, which words it for the client.
 */
async function handOn(file: File) {
  const { bridge } = state.page
  if (bridge?.shareVideo) return bridge.shareVideo(file, file.name)
  const shared = { files: [file], title: TEXT.title }
  // Also taken where the browser has no `canShare` at all.
  if (!navigator.canShare?.(shared)) return note(TEXT.cannotShare)
  // Browsers allow this only shortly after a click, so nothing is awaited between the click and
  // this call.
  await navigator.share(shared)
  note(TEXT.shared)
}

const preview = () => byId<HTMLVideoElement>('video-preview')

function note(text: string) {
  byId('video-note').textContent = text
}
