// Makes a PDF of a marked-up document on the device, then stores and shares it: the phone's share
// sheet in the app, a download in a browser.

import { blobToBase64 } from '../data/base64.ts'
import { isNativeAndroidRuntime } from '../data/data-source/index.ts'
import { downloadFile } from '../widgets/download.ts'
import { UNPREPARED } from './pdf/pages.ts'

type Request = Parameters<NonNullable<Window['KORVANT_GENERATE_AND_SHARE_PDF']>>[0]
type Result = Awaited<ReturnType<NonNullable<Window['KORVANT_GENERATE_AND_SHARE_PDF']>>>

const TEXT = {
  creating: 'Создаю страницы PDF…',
  saving: 'Сохраняю PDF на телефоне…',
  sharing: 'PDF сохранён. Открываю меню «Поделиться»…',
  unreadable: 'Не удалось прочитать PDF.',
  dialog: 'Поделиться сметой',
}

async function generateAndSharePdf({
  container,
  filename,
  onProgress = () => {},
}: Request): Promise<Result> {
  if (!container) throw new Error(UNPREPARED)
  onProgress(TEXT.creating)
  // Half a megabyte that only this needs.
  const [{ jsPDF }, { default: html2canvas }, { renderPages }] = await Promise.all([
    import('jspdf'),
    import('html2canvas-pro'),
    import('./pdf/render.ts'),
  ])
  const pdf = new jsPDF({ unit: 'pt', format: 'a4' })
  await renderPages(container, pdf, html2canvas, onProgress)
  const file = pdf.output('blob')
  if (isNativeAndroidRuntime()) return shareOnPhone(file, filename, onProgress)
  downloadFile(file, filename)
  return { path: null, shared: false, downloaded: true }
}

async function shareOnPhone(
  file: Blob,
  filename: string,
  onProgress: (message: string) => void,
): Promise<Result> {
  const { openShareSheet, writeAppFile } = await import('./native.ts')
  const base64 = await blobToBase64(file).catch((cause) => {
    throw new Error(TEXT.unreadable, { cause })
  })
  onProgress(TEXT.saving)
  const path = await writeAppFile('data', `korvant-pdf/${filename}`, base64)
  onProgress(TEXT.sharing)
  try {
    await openShareSheet({ title: filename, url: path, dialogTitle: TEXT.dialog })
  } catch (error) {
    // Some phones report a closed share sheet as a failure; the file is stored all the same.
    if (!/cancel/i.test((error as Error).message)) throw error
  }
  return { path, shared: true, downloaded: false }
}

window.KORVANT_GENERATE_AND_SHARE_PDF = generateAndSharePdf
