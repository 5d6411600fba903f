// A picture as plain numbers, for whoever compares or paints it point by point.

import sharp from 'sharp'

/** In pixels: `sharp` refuses less, and a tiny photo needs none. */
export const LEAST_BLUR = 0.3

export interface Size {
  width: number
  height: number
}

/** Three channels for each pixel, in a picture of this size. */
export const pixelsOf = (picture: Uint8Array, { width, height }: Size): Promise<Buffer> =>
  sharp(picture)
    .flatten()
    .toColourspace('srgb')
    .resize(width, height, { fit: 'fill' })
    .raw()
    .toBuffer()
