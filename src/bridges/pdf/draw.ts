// Draws one slice of the document after another. The painter waits for a copy of the document each time, so the copy
// for the next slice is made while this one is painted; only one canvas has pixels at a time.

import { createPageEncoder } from './encode.ts'
import type { DocumentLayout } from './layout.ts'
import type { Span } from './pages.ts'
import { buildSlice, type Slice } from './slice.ts'

export type Html2Canvas = typeof import('html2canvas-pro').default

/** The slice is packed as a file while the next one is drawn. */
export interface DrawnSlice {
  packed: Promise<Uint8Array>
}

/** Paints a slice whose copy was made ahead. */
type Paint = () => Promise<DrawnSlice>

const SCALE = 2
const JPEG_QUALITY = 0.92
export const IMAGE_WAIT_MS = 10_000
const TEXT = {
  noContext: 'Телефон не смог подготовить фон страницы PDF.',
  notDrawn: 'Телефон не смог отрисовать страницу PDF.',
}

/** The spans are drawn in their order, one at each call. */
export async function createSlicePainter(
  container: HTMLElement,
  layout: DocumentLayout,
  spans: Span[],
  html2canvas: Html2Canvas,
) {
  const page = container.ownerDocument
  const encoder = await createPageEncoder(JPEG_QUALITY)
  const waiting = spans.values()
  const slices = new Set<Slice>()
  let next = copyNext()

  function copyNext(): Paint | null {
    const span = waiting.next().value
    return span ? copy(span) : null
  }

  function copy(span: Span): Paint {
    const slice = buildSlice(container, layout, span)
    slices.add(slice)
    const height = span.bottom - span.top
    const canvas = empty(page.createElement('canvas')) // Empty until the slice's turn: only one page's pixels exist.
    let begin = () => {}
    const turn = new Promise<void>((resolve) => {
      begin = resolve
    })
    const painted = html2canvas(slice.element, {
      canvas,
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
      onclone: () => turn,
    })
    painted.catch(() => {}) // A failure is heard when the slice is painted.
    return async () => {
      try {
        whiten(canvas, Math.floor(layout.width * SCALE), Math.floor(height * SCALE))
        begin()
        const drawn = await painted
        if (!drawn.width || !drawn.height) throw new Error(TEXT.notDrawn)
        const packed = encoder.encode(drawn)
        packed.catch(() => {}) // A failure is heard when the page is put together.
        return { packed }
      } finally {
        empty(canvas)
        slice.dispose()
        slices.delete(slice)
      }
    }
  }

  return {
    paintNext(): Promise<DrawnSlice> {
      const paint = next
      if (!paint) throw new Error(TEXT.notDrawn)
      next = copyNext()
      return paint()
    },
    /** Also removes copies that were made ahead and are not wanted any more. */
    dispose() {
      encoder.dispose()
      for (const slice of slices) slice.dispose()
      for (const frame of page.querySelectorAll('.html2canvas-container')) frame.remove()
    },
  }
}

function whiten(canvas: HTMLCanvasElement, width: number, height: number) {
  Object.assign(canvas, { width, height })
  const context = canvas.getContext('2d', { willReadFrequently: true })
  if (!context) throw new Error(TEXT.noContext)
  context.fillStyle = '#fff'
  context.fillRect(0, 0, width, height)
}

const empty = (canvas: HTMLCanvasElement) => Object.assign(canvas, { width: 0, height: 0 })
