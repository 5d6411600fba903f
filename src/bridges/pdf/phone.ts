// Stores a finished PDF on the phone and opens the share sheet with it.

import { blobToBase64 } from '../../data/base64.ts'
import { openShareSheet, writeAppFile } from '../native.ts'

const TEXT = {
  saving: 'Сохраняю PDF на телефоне…',
  sharing: 'PDF сохранён. Открываю меню «Поделиться»…',
  unreadable: 'Не удалось прочитать PDF.',
  dialog: 'Поделиться сметой',
}

/** Answers the file's address on the phone. */
export async function shareOnPhone(
  file: Blob,
  filename: string,
  onProgress: (message: string) => void,
): Promise<string> {
  const base64 = await blobToBase64(file).catch((cause) => {
    throw new Error(TEXT.unreadable, { cause })
  })
  onProgress(TEXT.saving)
  const path = await writeAppFile('data', `korvant-pdf/${filename}`, base64)
  onProgress(TEXT.sharing)
  await openShareSheet({ title: filename, url: path, dialogTitle: TEXT.dialog })
  return path
}
