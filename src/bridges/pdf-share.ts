// Makes a PDF of a marked-up document on the device and hands it over: the phone's share sheet in the
// app, a download in a browser.

import { isNativeAndroidRuntime } from '../data/data-source/index.ts'
import { downloadFile } from '../widgets/download.ts'
import { UNPREPARED } from './pdf/pages.ts'

type GenerateAndShare = NonNullable<Window['KORVANT_GENERATE_AND_SHARE_PDF']>

const CREATING = 'Создаю страницы PDF…'
const NOT_LOADED = 'не загрузилась часть страницы. Проверьте связь и повторите.'

const generateAndSharePdf: GenerateAndShare = async ({
  container,
  filename,
  onProgress = () => {},
}) => {
  if (!container) throw new Error(UNPREPARED)
  onProgress(CREATING)
  // Half a megabyte of libraries that nothing else needs.
  const [{ jsPDF }, { default: html2canvas }, { renderPages }] = await Promise.all([
    import('jspdf'),
    import('html2canvas-pro'),
    import('./pdf/render.ts'),
  ]).catch((cause) => {
    // The browser's own reason is English, and names a file.
    throw new Error(NOT_LOADED, { cause })
  })
  const pdf = new jsPDF({ unit: 'pt', format: 'a4' })
  await renderPages(container, pdf, html2canvas, onProgress)
  const file = pdf.output('blob')
  if (isNativeAndroidRuntime()) {
    const { shareOnPhone } = await import('./pdf/phone.ts')
    return { path: await shareOnPhone(file, filename, onProgress), shared: true, downloaded: false }
  }
  downloadFile(file, filename)
  return { path: null, shared: false, downloaded: true }
}

window.KORVANT_GENERATE_AND_SHARE_PDF = generateAndSharePdf
