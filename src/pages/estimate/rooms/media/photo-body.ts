// A picked photo as the request that brings it to the service.

// Part of the page's own code: without a network its file could not be loaded, and no photo read.
import PhotoBodyWorker from './photo-body-worker.ts?worker&inline'

const UNREADABLE = 'Не удалось прочитать файл.'

/** Rejects with a sentence when the file cannot be read; it may be gone from the device by now. */
export function photoRequestBody(file: File): Promise<Blob> {
  const worker = new PhotoBodyWorker()
  const body = new Promise<Blob>((resolve, reject) => {
    const refuse = () => reject(new Error(UNREADABLE))
    worker.onmessage = ({ data }: MessageEvent<Blob | null>) => (data ? resolve(data) : refuse())
    worker.onerror = refuse
    worker.postMessage(file)
  })
  return body.finally(() => worker.terminate())
}
