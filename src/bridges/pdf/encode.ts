// Turns drawn pages into JPEG files. That takes longer than drawing them, so a worker does it while the
// next page is drawn; where none can be had, the browser does it between two pages.

import { createTurns } from '../../core/turns.ts'

export interface PagePicture {
  bitmap: ImageBitmap
  quality: number
}

export type PackedPage = { bytes: ArrayBuffer } | { error: string }

interface PageEncoder {
  /** The canvas may be emptied as soon as the call has returned, before the file is there. */
  encode(canvas: HTMLCanvasElement): Promise<Uint8Array>
  dispose(): void
}

const WORKER_START_MS = 3000
const NOT_PACKED = 'Телефон не смог отрисовать страницу PDF.'

export async function createPageEncoder(quality: number): Promise<PageEncoder> {
  const worker = await startWorker()
  if (!worker) return { encode: (canvas) => encodeHere(canvas, quality), dispose() {} }
  const inTurn = createTurns()
  return {
    encode(canvas) {
      // A worker gets a bitmap without a copy, unlike the canvas's pixels.
      const picture = createImageBitmap(canvas)
      picture.catch(() => {}) // A failure is heard in the picture's turn.
      return inTurn(async () => askWorker(worker, { bitmap: await picture, quality }))
    },
    dispose: () => worker.terminate(),
  }
}

/** Null: an old web view, or a page that may not start workers. */
function startWorker(): Promise<Worker | null> {
  return new Promise((resolve) => {
    if (typeof OffscreenCanvas === 'undefined') return resolve(null)
    const worker = new Worker(new URL('./encode-worker.ts', import.meta.url), { type: 'module' })
    const giveUp = () => {
      worker.terminate()
      resolve(null)
    }
    const timer = setTimeout(giveUp, WORKER_START_MS)
    worker.onerror = giveUp
    worker.onmessage = () => {
      clearTimeout(timer)
      resolve(worker)
    }
  })
}

function askWorker(worker: Worker, page: PagePicture): Promise<Uint8Array> {
  return new Promise((resolve, reject) => {
    const fail = (cause: string) => reject(new Error(NOT_PACKED, { cause }))
    worker.onerror = ({ message }) => fail(message)
    worker.onmessage = ({ data: answer }: MessageEvent<PackedPage>) =>
      'bytes' in answer ? resolve(new Uint8Array(answer.bytes)) : fail(answer.error)
    worker.postMessage(page, [page.bitmap])
  })
}

async function encodeHere(canvas: HTMLCanvasElement, quality: number): Promise<Uint8Array> {
  const file = await new Promise<Blob | null>((resolve) => {
    canvas.toBlob(resolve, 'image/jpeg', quality)
  })
  if (!file) throw new Error(NOT_PACKED)
  return new Uint8Array(await file.arrayBuffer())
}
