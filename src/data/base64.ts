// Bytes as text: files travel between the page, the phone's store and the service as base64.

const NOT_A_DATA_URL = 'Ожидался data URL.'
const CHUNK_BYTES = 32_768

/** Everything after the first comma; the media type before it is not looked at. */
export function dataUrlBase64(text: string): string {
  const comma = text.startsWith('data:') ? text.indexOf(',') : -1
  if (comma === -1) throw new Error(NOT_A_DATA_URL)
  return text.slice(comma + 1)
}

export function bytesToBase64(bytes: Uint8Array): string {
  let letters = ''
  // `String.fromCharCode` takes only so many arguments.
  for (let start = 0; start < bytes.length; start += CHUNK_BYTES) {
    letters += String.fromCharCode(...bytes.subarray(start, start + CHUNK_BYTES))
  }
  return btoa(letters)
}

export async function blobToBase64(blob: Blob): Promise<string> {
  return bytesToBase64(new Uint8Array(await blob.arrayBuffer()))
}

/** With the file's media type, as pictures and recordings go to the service. The browser encodes large files fast. */
export function blobToDataUrl(blob: Blob): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader()
    reader.onload = () => resolve(String(reader.result))
    reader.onerror = () => reject(reader.error)
    reader.readAsDataURL(blob)
  })
}

export function base64ToBytes(text: string): Uint8Array<ArrayBuffer> {
  const letters = atob(text)
  const bytes = new Uint8Array(letters.length)
  for (let index = 0; index < letters.length; index += 1) bytes[index] = letters.charCodeAt(index)
  return bytes
}

/** 64 lower-case hexadecimal digits. */
export async function sha256OfBase64(text: string): Promise<string> {
  const digest = await crypto.subtle.digest('SHA-256', base64ToBytes(text))
  return hexOf(new Uint8Array(digest))
}

export function hexOf(bytes: Uint8Array): string {
  return Array.from(bytes, (byte) => byte.toString(16).padStart(2, '0')).join('')
}
