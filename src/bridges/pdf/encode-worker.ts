// Packs the picture of one page as JPEG beside the page's own thread.

import type { PackedPage, PagePicture } from './encode.ts'

const worker = self as unknown as {
  onmessage: ((event: MessageEvent<PagePicture>) => void) | null
  postMessage(message: PackedPage | 'ready', transfer?: Transferable[]): void
}

async function pack({ bitmap, quality }: PagePicture): Promise<ArrayBuffer> {
  const canvas = new OffscreenCanvas(bitmap.width, bitmap.height)
  const screen = canvas.getContext('bitmaprenderer')
  if (!screen) throw new Error('This browser cannot put the page on a canvas.') // The page would come out black.
  screen.transferFromImageBitmap(bitmap)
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
