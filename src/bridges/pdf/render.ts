// Draws a document page by page into a PDF. Only one page's picture exists at a time, so the memory of
// a phone does not grow with the pages.

import type { jsPDF } from 'jspdf'
import { createSlicePainter, type DrawnSlice, type Html2Canvas, IMAGE_WAIT_MS } from './draw.ts'
import { measureLayout } from './layout.ts'
import { cutPages, type PageSpan, type Span, type TableSpan } from './pages.ts'

/** A4 in points. */
const PAPER = { width: 595.28, height: 841.89 }
const MARGIN = 24
const CONTENT_WIDTH = PAPER.width - 2 * MARGIN
const CONTENT_HEIGHT = PAPER.height - 2 * MARGIN

const TEXT = {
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
  const painter = await createSlicePainter(container, layout, slicesOf(pages), html2canvas)
  const draw = async ({ top, bottom }: Span): Promise<Picture> => ({
    file: await painter.paintNext(),
    height: (bottom - top) / pixelsPerPoint,
  })
  const headers = new Map<TableSpan, Picture>()
  let placed = Promise.resolve()

  try {
    for (const [index, { top, bottom, header }] of pages.entries()) {
      onProgress(TEXT.page(index + 1, pages.length))
      await new Promise((resolve) => setTimeout(resolve)) // lets the progress be painted
      const pictures: Picture[] = []
      if (header) {
        const picture = headers.get(header) ?? (await draw(headerSpan(header)))
        headers.set(header, picture)
        pictures.push(picture)
      }
      pictures.push(await draw({ top, bottom }))
      await placed // No more than one page waits to be packed, however many follow.
      placed = placePage(pdf, pictures, index > 0)
      placed.catch(() => {}) // A failure is heard at the next page, or at the end.
    }
    await placed
  } finally {
    painter.dispose()
  }
}

const headerSpan = ({ headerTop, headerBottom }: TableSpan): Span => ({
  top: headerTop,
  bottom: headerBottom,
})

/** What is drawn, in order: a repeated header once, before the first page that shows it. */
function slicesOf(pages: PageSpan[]): Span[] {
  const headers = new Set<TableSpan>()
  return pages.flatMap((page) => {
    if (!page.header || headers.has(page.header)) return [page]
    headers.add(page.header)
    return [headerSpan(page.header), page]
  })
}

interface Picture {
  file: DrawnSlice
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
