// Pictures from requests. Only their bytes say what they are: a name or a stated type proves nothing.

import sharp from 'sharp'
import { PHOTO_LIMITS } from '../../src/core/photo-limits.ts'
import { createFairTurns } from './fair-turns.ts'

/**
 * Drawing what somebody has sent takes up to a second of one of the few threads that also write files: one picture
 * at a time, and the companies take turns.
 */
export const drawInTurn = createFairTurns()

/** A picture stored in several passes must be held whole to be drawn. Cameras write none, pages small ones. */
const MOST_PIXELS_IN_PASSES = 50_000_000

export const PHOTO_TOO_LARGE = `Фото больше ${PHOTO_LIMITS.megabytes} МБ.`

const SIGNATURES: [type: string, pattern: RegExp][] = [
  ['image/jpeg', /^\xff\xd8\xff/],
  ['image/png', /^\x89PNG\r\n/],
  ['image/webp', /^RIFF....WEBP/s],
]

export interface Picture {
  bytes: Uint8Array<ArrayBuffer>
  type: string
  /** The size in which people see the picture, turned upright. */
  width: number
  height: number
}

/** With a small copy for lists. */
export interface Photo extends Picture {
  thumb: Uint8Array
}

/** The length alone tells it, before anybody knows whether the file is a photo. */
export const isPhotoTooLarge = (dataUrl: string) =>
  Buffer.byteLength(base64In(dataUrl), 'base64') > PHOTO_LIMITS.bytes

/** Null: not a JPEG, PNG or WebP picture that can be opened. */
export async function readPicture(dataUrl: string): Promise<Picture | null> {
  const bytes = bytesOfDataUrl(dataUrl)
  const start = Buffer.from(bytes.subarray(0, 12)).toString('latin1')
  const type = SIGNATURES.find(([, pattern]) => pattern.test(start))?.[0]
  if (!type) return null
  try {
    const { autoOrient, isProgressive } = await sharp(bytes).metadata()
    const { width, height } = autoOrient
    return isProgressive && width * height > MOST_PIXELS_IN_PASSES
      ? null
      : { bytes, type, width, height }
  } catch {
    return null
  }
}

const base64In = (dataUrl: string) => dataUrl.slice(dataUrl.indexOf(',') + 1)

const bytesOfDataUrl = (dataUrl: string) => new Uint8Array(Buffer.from(base64In(dataUrl), 'base64'))

/** False for a file that ends too early: reading its size alone does not show it. */
export async function isWhole({ bytes }: Picture): Promise<boolean> {
  try {
    await sharp(bytes).stats()
    return true
  } catch {
    return false
  }
}

/**
 * The picture within the given size; a smaller one keeps its own. Null when there is nothing to
 * draw. A camera's file that ends too early is drawn as far as it goes.
 */
export async function smaller(
  bytes: Uint8Array,
  format: 'png' | 'jpeg',
  size: { width: number; height: number },
): Promise<Buffer | null> {
  try {
    return await sharp(bytes, { failOn: 'none' })
      .autoOrient()
      .resize({ ...size, fit: 'inside', withoutEnlargement: true })
      .toFormat(format)
      .toBuffer()
  } catch {
    return null
  }
}

/** A picture never changes under its address. But in one browser people follow each other, and not all may see it. */
export function pictureAnswer(bytes: Uint8Array<ArrayBuffer>, type: string): Response {
  return new Response(bytes, {
    headers: {
      'Content-Type': type,
      'Cache-Control': 'private, max-age=86400',
      Vary: 'Cookie, Authorization, x-admin-token',
      'X-Content-Type-Options': 'nosniff',
    },
  })
}
