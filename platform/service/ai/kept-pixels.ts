// Regions of a photo that no painting may touch: a wardrobe, a lamp that stays.

import sharp, { type OverlayOptions } from 'sharp'
import type { ProtectionMask } from '../../../src/core/three-d-project/types.ts'

export type PhotoRegion = ProtectionMask['regions'][number]

/** The photo inside the regions, to be laid over what was painted. */
export async function keptPixels(
  photo: Buffer,
  regions: readonly PhotoRegion[],
): Promise<OverlayOptions[]> {
  if (regions.length === 0) return []
  const { width, height } = await sharp(photo).metadata()
  const outlines = regions.map(({ points }) => {
    const corners = points.map(({ x, y }) => `${x * width},${y * height}`)
    return `<polygon points="${corners.join(' ')}"/>`
  })
  const shapes = `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}">
    ${outlines.join('')}</svg>`
  const input = await sharp(photo)
    .ensureAlpha()
    .composite([{ input: Buffer.from(shapes), blend: 'dest-in' }])
    .png({ compressionLevel: 1 })
    .toBuffer()
  return [{ input }]
}
