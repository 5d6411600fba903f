// Hands on what an employee sends to the client out of 3D: the link to a released room, the video of a
// walk through it, pictures.

import { blobToBase64 } from '../../data/base64.ts'
import { viewerReleaseUrl } from '../../data/release-link.ts'
import { openShareSheet, writeAppFile } from '../native.ts'

const TEXT = {
  otherLink: 'Можно отправить только ссылку этой версии комнаты.',
  room: 'Ваша комната',
  sendRoom: 'Отправить комнату клиенту',
  sendVideo: 'Отправить видео комнаты',
  saveFile: 'Сохранить или отправить файл',
  notShared: 'Отправка отменена.',
}

/** The client's link; throws a sentence when the token or the service's address does not allow one. */
export const clientLink = (token: unknown) =>
  viewerReleaseUrl(window.KORVANT_API_BASE, token, {
    isSimulated: import.meta.env.MODE === 'phone-shell',
  })

/** The frames show foreign rooms too, so no other address goes out in the company's name. */
export async function shareClientLink(link: string): Promise<void> {
  const url = clientLink(new URLSearchParams(link.split('?')[1]).get('release'))
  if (link !== url) throw new Error(TEXT.otherLink)
  await openShareSheet({ title: TEXT.room, url, dialogTitle: TEXT.sendRoom })
}

export const shareRoomVideo = (video: Blob, filename: string) =>
  shareFile(video, filename, { title: TEXT.room, dialogTitle: TEXT.sendVideo })

/** A picture or an archive: the app's web view ignores downloads. */
export const saveRoomFile = (file: Blob, filename: string) =>
  shareFile(file, filename, { title: filename, dialogTitle: TEXT.saveFile })

async function shareFile(
  file: Blob,
  filename: string,
  texts: { title: string; dialogTitle: string },
): Promise<void> {
  // The name must not lead out of the folder.
  const name = filename.split(/[/\\]/).at(-1) || 'room'
  const url = await writeAppFile('cache', `room-files/${name}`, await blobToBase64(file))
  if (!(await openShareSheet({ ...texts, url })))
    throw new DOMException(TEXT.notShared, 'AbortError')
}
