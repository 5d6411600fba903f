// Packs the pixels of one page as JPEG beside the page's own thread.

import type { PackedPage, PagePixels } from './encode.ts'

const worker = self as unknown as {
  onmessage: ((event: MessageEvent<PagePixels>) => void) | null
  postMessage(message: PackedPage | 'ready', transfer?: Transferable[]): void
}

async function pack({ data, width, height, quality }: PagePixels): Promise<ArrayBuffer> {
  const canvas = new OffscreenCanvas(width, height)
  const pixels = new ImageData(new Uint8ClampedArray(data), width, height)
  canvas.getContext('2d')?.putImageData(pixels, 0, 0)
  const file = await canvas.convertToBlob({ type: 'image/jpeg', quality })
  return file.arrayBuffer()
}

worker.onmessage = ({ data }) => {
  pack(data).then(
    (bytes) => worker.postMessage({ bytes }, [bytes]),
    (error) => worker.postMessage({ error: String(error) }),
  )
}
worker.postMessage('ready')
