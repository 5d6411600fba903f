// Draws a document page by page into a PDF. Only one page's picture exists at a time, so the memory of
// a phone does not grow with the pages.

import type { jsPDF } from 'jspdf'
import { createPageEncoder, type PageEncoder } from './encode.ts'
import { type DocumentLayout, measureLayout } from './layout.ts'
import { cutPages, type Span, type TableSpan } from './pages.ts'
import { buildSlice } from './slice.ts'

type Html2Canvas = typeof import('html2canvas-pro').default

/** A4 in points. */
const PAPER = { width: 595.28, height: 841.89 }
const MARGIN = 24
const CONTENT_WIDTH = PAPER.width - 2 * MARGIN
const CONTENT_HEIGHT = PAPER.height - 2 * MARGIN
const SCALE = 2
const JPEG_QUALITY = 0.92
const IMAGE_WAIT_MS = 10_000

const TEXT = {
  noContext: 'Телефон не смог подготовить фон страницы PDF.',
  notDrawn: 'Телефон не смог отрисовать страницу PDF.',
  page: (number: number, total: number) => `Создаю PDF: страница ${number} из ${total}…`,
}

export async function renderPages(
  container: HTMLElement,
  pdf: jsPDF,
  html2canvas: Html2Canvas,
  onProgress: (message: string) => void,
): Promise<void> {
  await container.ownerDocument.fonts.ready
  await picturesLoaded(container)
  const layout = measureLayout(container)
  const pixelsPerPoint = layout.width / CONTENT_WIDTH
  const pages = cutPages({ ...layout, capacity: CONTENT_HEIGHT * pixelsPerPoint })
  const encoder = await createPageEncoder(JPEG_QUALITY)
  const draw = async ({ top, bottom }: Span): Promise<Picture> => ({
    file: await drawSlice(container, layout, { top, bottom }, html2canvas, encoder),
    height: (bottom - top) / pixelsPerPoint,
  })
  const headers = new Map<TableSpan, Picture>()
  let placed = Promise.resolve()

  try {
    for (const [index, { top, bottom, header }] of pages.entries()) {
      onProgress(TEXT.page(index + 1, pages.length))
      await new Promise((resolve) => setTimeout(resolve)) // lets the text be painted
      const pictures: Picture[] = []
      if (header) {
        const span = { top: header.headerTop, bottom: header.headerBottom }
        const picture = headers.get(header) ?? (await draw(span))
        headers.set(header, picture)
        pictures.push(picture)
      }
      pictures.push(await draw({ top, bottom }))
      await placed // No more than one page waits to be packed, however many follow.
      placed = placePage(pdf, pictures, index > 0)
      placed.catch(() => {}) // Heard at the next page, or at the end.
    }
    await placed
  } finally {
    encoder.dispose()
  }
}

interface Picture {
  /** On its way while the next page is drawn. */
  file: { packed: Promise<Uint8Array> }
  /** In points. */
  height: number
}

async function placePage(pdf: jsPDF, pictures: Picture[], isNewPage: boolean): Promise<void> {
  const files = await Promise.all(pictures.map(({ file }) => file.packed))
  if (isNewPage) pdf.addPage()
  let top = MARGIN
  pictures.forEach(({ height }, index) => {
    pdf.addImage(files[index] as Uint8Array, 'JPEG', MARGIN, top, CONTENT_WIDTH, height)
    top += height
  })
}

/** Photos that arrive after the measuring would push everything below them. */
async function picturesLoaded(container: HTMLElement) {
  const loaded = [...container.querySelectorAll('img')].map((image) =>
    image.complete
      ? undefined
      : new Promise((resolve) => {
          image.addEventListener('load', resolve)
          image.addEventListener('error', resolve)
        }),
  )
  const enough = new Promise((resolve) => setTimeout(resolve, IMAGE_WAIT_MS))
  await Promise.race([Promise.all(loaded), enough])
}

async function drawSlice(
  container: HTMLElement,
  layout: DocumentLayout,
  span: Span,
  html2canvas: Html2Canvas,
  encoder: PageEncoder,
): Promise<Picture['file']> {
  const page = container.ownerDocument
  const slice = buildSlice(container, layout, span)
  const height = span.bottom - span.top
  const prepared = page.createElement('canvas')
  let drawn: HTMLCanvasElement | undefined
  try {
    prepared.width = Math.floor(layout.width * SCALE)
    prepared.height = Math.floor(height * SCALE)
    const context = prepared.getContext('2d', { willReadFrequently: true })
    if (!context) throw new Error(TEXT.noContext)
    context.fillStyle = '#fff'
    context.fillRect(0, 0, prepared.width, prepared.height)
    drawn = await html2canvas(slice.element, {
      canvas: prepared,
      scale: SCALE,
      x: 0,
      y: 0,
      width: layout.width,
      height,
      useCORS: false,
      backgroundColor: '#fff',
      imageTimeout: IMAGE_WAIT_MS,
      logging: false,
      ignoreElements: (element) => element.parentElement === page.body && element !== slice.element,
    })
    if (!drawn.width || !drawn.height) throw new Error(TEXT.notDrawn)
    const packed = encoder.encode(drawn)
    packed.catch(() => {}) // Heard when the page is put together.
    return { packed }
  } finally {
    for (const canvas of [drawn, prepared])
      if (canvas) Object.assign(canvas, { width: 0, height: 0 })
    for (const frame of page.querySelectorAll('.html2canvas-container')) frame.remove()
    slice.dispose()
  }
}
