// Stands in for the AI that paints a new ceiling on a photo: it finds the ceiling in the picture it is
// given and paints that, so another photo gives another result. Each picture says what it is.

import sharp, { type OverlayOptions } from 'sharp'
import type { Finish } from '../../../src/core/design-commands/types.ts'
import type { PhotoPoint } from '../../../src/core/three-d-project/types.ts'
import type { CeilingLook } from './ceiling-look.ts'
import { type Ceiling, findCeiling, type Region } from './find-ceiling.ts'
import { keptPixels, type PhotoRegion } from './kept-pixels.ts'
import { drawEdge, drawLamp, drawLight, glow } from './lamps.ts'
import { markedLight } from './marked-light.ts'
import { mirroredRoom } from './mirrored-room.ts'
import { LEAST_BLUR, type Size } from './pixels.ts'

const MAX_SIDE = 1600
/** The new sheet's brightness in the photo's mean light; the photo's own light and shade lie over it. */
const SHEET_BRIGHTNESS = 238
/** The blur that smooths the enlarged mask, in pixels of the small one. */
const SMOOTHED_STEPS = 1.2
/** Sharpens the new sheet's edge, which a smoothed mask alone would blur. */
const EDGE_STEEPNESS = 8
/** A region with less of the ceiling in it shows something else. */
const MIN_SHARE_OF_REGION = 0.1

/** Of the ceiling that the photo seems to show, at least so much must be the measured one. */
const MIN_SHARE_OF_FOUND = 0.1

interface Hints {
  markup?: Uint8Array | undefined
  /** Regions in which the photo stays as it is. */
  kept?: PhotoRegion[]
  /** Where a matched photo can show the ceiling at all: a wall may be just as white. */
  measured?: ((aspect: number) => (point: PhotoPoint) => boolean) | undefined
}

/** Null: no ceiling to be seen. */
export async function repaintCeiling(
  photo: Uint8Array,
  look: CeilingLook,
  { markup, kept = [], measured }: Hints = {},
): Promise<Buffer | null> {
  const upright = await uprightPhoto(photo)
  const found = await findCeiling(upright)
  if (!found) return null
  const size = await sizeOf(upright)
  const ceiling = measured ? within(found, measured(size.width / size.height)) : found
  // The room was matched to something else: the photo would come back as it was.
  if (areaOf(ceiling) < areaOf(found) * MIN_SHARE_OF_FOUND) return null
  const marked = markup && (await markedLight(upright, markup, glow(look.temperature)))
  const sheet = await paintSheet(upright, ceiling, look, [
    drawEdge(ceiling, look, size),
    ...(marked ?? [drawLight(ceiling, look, size)]),
  ])
  return finish(upright, [{ input: sheet }, ...(await keptPixels(upright, kept))])
}

function within(ceiling: Ceiling, isCeiling: (point: PhotoPoint) => boolean): Ceiling {
  const { width, height } = ceiling.size
  const isMeasured = (at: number) =>
    isCeiling({ x: ((at % width) + 0.5) / width, y: (Math.floor(at / width) + 0.5) / height })
  const mask = ceiling.mask.map((seen, at) => (seen && isMeasured(at) ? seen : 0))
  return { ...ceiling, mask }
}

const areaOf = ({ mask }: Ceiling) => mask.reduce((count, seen) => count + (seen ? 1 : 0), 0)

/**
 * Paints the ceiling anew inside one region of an earlier result: without its lamps, or with a new
 * one. Null: no ceiling there.
 */
export async function touchUpCeiling(
  photo: Uint8Array,
  result: Uint8Array,
  look: CeilingLook,
  region: Region,
  { addsLamp = false },
): Promise<Buffer | null> {
  const upright = await uprightPhoto(photo)
  const ceiling = await findCeiling(upright)
  if (!ceiling || shareInside(ceiling, region) < MIN_SHARE_OF_REGION) return null
  const size = await sizeOf(upright)
  const drawings = [drawEdge(ceiling, look, size)]
  if (addsLamp) drawings.push(drawLamp(region, look, size))
  const left = Math.floor(region.left * size.width)
  const top = Math.floor(region.top * size.height)
  const patch = await sharp(await paintSheet(upright, ceiling, look, drawings))
    .extract({
      left,
      top,
      width: Math.max(1, Math.floor(region.right * size.width) - left),
      height: Math.max(1, Math.floor(region.bottom * size.height) - top),
    })
    .toBuffer()
  return finish(Buffer.from(result), [{ input: patch, left, top }])
}

const uprightPhoto = (photo: Uint8Array) =>
  sharp(photo, { failOn: 'none' })
    .autoOrient()
    .resize({ width: MAX_SIDE, height: MAX_SIDE, fit: 'inside', withoutEnlargement: true })
    .flatten()
    .toColourspace('srgb')
    .png({ compressionLevel: 1 })
    .toBuffer()

async function sizeOf(picture: Buffer): Promise<Size> {
  const { width, height } = await sharp(picture).metadata()
  return { width, height }
}

/** The new ceiling alone, clear where it is not seen: nothing shines through a wardrobe. */
async function paintSheet(
  upright: Buffer,
  ceiling: Ceiling,
  { color, finish }: CeilingLook,
  drawings: Buffer[],
): Promise<Buffer> {
  const size = await sizeOf(upright)
  const seen = await largeMask(ceiling, size)
  const shade = await sharp(upright)
    .greyscale()
    .blur(Math.max(1, size.width / 150)) // a new sheet has no stains
    .linear(SHEET_BRIGHTNESS / ceiling.brightness, 0)
    .toColourspace('srgb')
    .png({ compressionLevel: 1 })
    .toBuffer()
  const colored = { create: { ...size, channels: 3 as const, background: color } }
  const painted = await sharp(shade)
    .composite([
      { input: colored, blend: 'multiply' },
      ...(finish === 'matte' ? [] : [await mirrorLayer(upright, seen, size, finish)]),
      ...drawings.map((input) => ({ input })),
    ])
    .removeAlpha()
    .raw()
    .toBuffer()
  return sharp(painted, { raw: { ...size, channels: 3 } })
    .joinChannel(seen, { raw: { ...size, channels: 1 } })
    .png({ compressionLevel: 1 })
    .toBuffer()
}

/** The steps of the small mask would end the sheet in a staircase. */
const largeMask = ({ mask, size: small }: Ceiling, { width, height }: Size): Promise<Buffer> =>
  sharp(mask, { raw: { ...small, channels: 1 } })
    .resize(width, height, { fit: 'fill' })
    .blur(Math.max(LEAST_BLUR, (SMOOTHED_STEPS * width) / small.width))
    .linear(EDGE_STEEPNESS, 127.5 * (1 - EDGE_STEEPNESS))
    .toColourspace('b-w')
    .raw()
    .toBuffer()

async function mirrorLayer(upright: Buffer, seen: Buffer, size: Size, finish: Finish) {
  const photo = await sharp(upright).raw().toBuffer()
  const { mirrored, share } = await mirroredRoom(photo, seen, size, finish)
  const input = await sharp(mirrored, { raw: { ...size, channels: 3 } })
    .ensureAlpha(share)
    .png({ compressionLevel: 1 })
    .toBuffer()
  return { input }
}

/** Puts the mark over everything: nobody may take the picture for the work of an AI. */
export async function finish(picture: Buffer, layers: OverlayOptions[]): Promise<Buffer> {
  return sharp(picture)
    .composite([...layers, { input: mark(await sizeOf(picture)) }])
    .jpeg({ quality: 85 })
    .toBuffer()
}

function shareInside({ mask, size }: Ceiling, { left, top, right, bottom }: Region): number {
  let [seen, all] = [0, 0]
  for (let y = Math.floor(top * size.height); y < bottom * size.height; y++)
    for (let x = Math.floor(left * size.width); x < right * size.width; x++) {
      all += 1
      if (mask[y * size.width + x]) seen += 1
    }
  return all === 0 ? 0 : seen / all
}

function mark({ width, height }: Size): Buffer {
  const unit = Math.max(width / 40, 9)
  return Buffer.from(`<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}">
    <rect x="${unit}" y="${height - unit * 2.9}" width="${unit * 8.6}" height="${unit * 1.9}"
      rx="${unit * 0.5}" fill="#10151d"/>
    <text x="${unit * 5.3}" y="${height - unit * 1.55}" font-family="sans-serif"
      font-size="${unit * 1.15}" text-anchor="middle" fill="#fff">Демо, без ИИ</text></svg>`)
}
