// Makes a picture of a frame in which the page has drawn the designed ceiling over a photo. What differs
// from the photo is that ceiling: it takes the photo's own light and shade, its lamps shine, and a glossy
// sheet mirrors the room.

import sharp from 'sharp'
import type { Finish } from '../../../src/core/design-commands/types.ts'
import { channelsOf } from '../demo/vectors.ts'
import { keptPixels, type PhotoRegion } from './kept-pixels.ts'
import { mirroredRoom } from './mirrored-room.ts'
import { pixelsOf, type Size } from './pixels.ts'
import { finish as finishPicture } from './repaint-ceiling.ts'

interface Sheet {
  color: string
  finish: Finish
}

/** Another browser may unpack the same JPEG a little differently. */
const SAME = 1
/** A frame with fewer changed pixels shows no ceiling. */
const MIN_SHARE = 0.005
const SHEET_BRIGHTNESS = 236
/** One pixel of so many tells enough of a colour. */
const SAMPLED = 37
/** Brighter than the sheet around it by so much shines. */
const SHINES = 1.1
const GLOW = [255, 226, 178]

/** Null: the frame has no ceiling that the photo lacks. */
export async function paintFrame(
  photo: Uint8Array,
  frame: Uint8Array,
  { color, finish }: Sheet,
  kept: readonly PhotoRegion[] = [],
): Promise<Buffer | null> {
  const { width, height } = await sharp(frame).metadata()
  const size = { width, height }
  const [before, after] = [await pixelsOf(photo, size), await pixelsOf(frame, size)]
  const mask = await changedPart(before, after, size)
  const count = mask.reduce((sum, value) => sum + (value > 127 ? 1 : 0), 0)
  if (count < mask.length * MIN_SHARE) return null

  const light = await lightOn(before, mask, size)
  const usual = usualColor(after, mask)
  const { mirrored, share } = await mirroredRoom(before, mask, size, finish)
  const paint = channelsOf(color)
  const painted = Buffer.from(before)
  const shining = Buffer.alloc(mask.length)
  for (let at = 0; at < mask.length; at += 1) {
    const seen = (mask[at] ?? 0) / 255
    if (seen === 0) continue
    const level = (SHEET_BRIGHTNESS * (light[at] ?? 0)) / 128
    let brightest = 0
    for (let channel = 0; channel < 3; channel += 1) {
      const place = at * 3 + channel
      const detail = (after[place] ?? 0) / (usual[channel] ?? 1)
      brightest = Math.max(brightest, detail)
      const sheet = (level * (paint[channel] ?? 255)) / 255
      const shown = sheet * (1 - share) + (mirrored[place] ?? 0) * share
      const value = Math.min(255, shown * detail)
      painted[place] = value * seen + (before[place] ?? 0) * (1 - seen)
    }
    if (brightest > SHINES) shining[at] = 255 * seen
  }
  const picture = await sharp(painted, { raw: { ...size, channels: 3 } })
    .composite([{ input: await glowOf(shining, size), blend: 'screen' }])
    .png({ compressionLevel: 1 })
    .toBuffer()
  const upright = await sharp(before, { raw: { ...size, channels: 3 } })
    .png()
    .toBuffer()
  return finishPicture(picture, await keptPixels(upright, kept))
}

const grey = (size: Size) => ({ raw: { ...size, channels: 1 as const } })

/**
 * 255 where the ceiling was drawn. Here and there its colour happens to be the photo's own: what is shut
 * off from the foot of the picture belongs to it too.
 */
async function changedPart(before: Buffer, after: Buffer, size: Size): Promise<Buffer> {
  const { width, height } = size
  const differs = Buffer.alloc(width * height)
  for (let at = 0; at < differs.length; at += 1)
    for (let place = at * 3; place < at * 3 + 3; place += 1)
      if (Math.abs((before[place] ?? 0) - (after[place] ?? 0)) > SAME) differs[at] = 255
  const clean = await sharp(differs, grey(size))
    .median(5) // single points are the dirt of a compressed photo
    .toColourspace('b-w')
    .raw()
    .toBuffer()
  const mask = Buffer.alloc(clean.length, 255)
  const open = Array.from({ length: width }, (_, x) => (height - 1) * width + x)
  for (let at = open.pop(); at !== undefined; at = open.pop()) {
    if (mask[at] === 0 || clean[at] !== 0) continue
    mask[at] = 0
    if (at % width > 0) open.push(at - 1)
    if (at % width < width - 1) open.push(at + 1)
    if (at >= width) open.push(at - width)
    if (at < clean.length - width) open.push(at + width)
  }
  return sharp(mask, grey(size)).blur(0.6).toColourspace('b-w').raw().toBuffer()
}

/** The photo's light on its old ceiling, without the lamps and stains there; 128 is its mean. */
async function lightOn(photo: Buffer, mask: Buffer, size: Size): Promise<Buffer> {
  const small = { width: 160, height: Math.max(1, Math.round((160 * size.height) / size.width)) }
  const spread = (values: Buffer) =>
    sharp(values, grey(size))
      .resize(small.width, small.height, { fit: 'fill' })
      .blur(8)
      .toColourspace('b-w')
      .raw()
      .toBuffer()
  const lit = Buffer.from(mask.map((seen, at) => ((photo[at * 3 + 1] ?? 0) * seen) / 255))
  const [sum, weight] = [await spread(lit), await spread(mask)]
  const levels = Array.from(sum, (value, at) => value / Math.max(1, weight[at] ?? 0))
  const known = levels.filter((_level, at) => (weight[at] ?? 0) > 127)
  const mean = known.reduce((total, level) => total + level, 0) / Math.max(1, known.length) || 1
  const field = Buffer.from(levels.map((level) => Math.min(255, (128 * level) / mean)))
  return sharp(field, grey(small))
    .resize(size.width, size.height, { fit: 'fill', kernel: 'cubic' })
    .toColourspace('b-w')
    .raw()
    .toBuffer()
}

/** The middle value of each channel: the sheet's own, since its lamps and profile are small. */
function usualColor(pixels: Buffer, mask: Buffer): number[] {
  const sample = Array.from({ length: mask.length / SAMPLED }, (_, index) => index * SAMPLED)
  const seen = sample.filter((at) => mask[at] === 255)
  return [0, 1, 2].map((channel) => {
    const values = seen.map((at) => pixels[at * 3 + channel] ?? 0).sort((one, other) => one - other)
    return Math.max(1, values[values.length >> 1] ?? 0)
  })
}

/** Light falls on the sheet and the walls around a lamp. */
async function glowOf(shining: Buffer, size: Size): Promise<Buffer> {
  const spread = await sharp(shining, grey(size))
    .blur(size.width / 50)
    .linear(0.8, 0)
    .toColourspace('b-w')
    .raw()
    .toBuffer()
  const [r = 0, g = 0, b = 0] = GLOW
  return sharp({ create: { ...size, channels: 3, background: { r, g, b } } })
    .joinChannel(spread, grey(size))
    .png({ compressionLevel: 1 })
    .toBuffer()
}
