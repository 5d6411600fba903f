// A picked photo as the request that brings it to the service.

const UNREADABLE = 'Не удалось прочитать файл.'

/** Rejects with a sentence when the file cannot be read; it may be gone from the device by now. */
export function photoRequestBody(file: File): Promise<Blob> {
  const worker = new Worker(new URL('./photo-body-worker.ts', import.meta.url), { type: 'module' })
  const body = new Promise<Blob>((resolve, reject) => {
    const refuse = () => reject(new Error(UNREADABLE))
    worker.onmessage = ({ data }: MessageEvent<Blob | null>) => (data ? resolve(data) : refuse())
    worker.onerror = refuse
    worker.postMessage(file)
  })
  return body.finally(() => worker.terminate())
}
