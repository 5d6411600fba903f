// The demo's own drawings: a logo, and "photos" of rooms that show where a ceiling would go.

import sharp from 'sharp'

const LOGO = `<svg xmlns="http://www.w3.org/2000/svg" width="320" height="160" viewBox="0 0 320 160">
  <rect width="320" height="160" rx="24" fill="#1565c0"/>
  <path d="M40 52h240M160 52v72" stroke="#fff" stroke-width="18" stroke-linecap="round"/>
  <path d="M64 84q48 26 78 26M256 84q-48 26-78 26" stroke="#9cc7f5" stroke-width="8" fill="none"
    stroke-linecap="round"/>
</svg>`

/**
 * The picture travels inside the returned data URL, so no file has to be stored for it.
 */
export async function drawLogo(): Promise<string> {
  const png = await sharp(Buffer.from(LOGO)).png().toBuffer()
  return `data:image/png;base64,${png.toString('base64')}`
}

/**
 * SVG paints in the order written: the wall colour first fills everything, ceiling and floor cover
 * it, and the translucent side walls darken what is left. The back wall is the uncovered rectangle
 * from 300 to 900 across and 210 to 640 down. The colour goes into the fill attribute as it
 * stands, so it must be one that SVG understands.
 */
export async function drawRoom(wallColor: string): Promise<Uint8Array<ArrayBuffer>> {
  const drawing = `<svg xmlns="http://www.w3.org/2000/svg" width="1200" height="900">
    <rect width="1200" height="900" fill="${wallColor}"/>
    <path d="M0 0h1200L900 210H300z" fill="#f4f2ec"/>
    <path d="M0 900h1200L900 640H300z" fill="#a98a68"/>
    <path d="M0 0l300 210v430L0 900z" fill="#000" opacity=".08"/>
    <path d="M1200 0L900 210v430l300 260z" fill="#000" opacity=".14"/>
    <rect x="470" y="290" width="260" height="230" fill="#d8ebf7" stroke="#fff" stroke-width="14"/>
    <path d="M600 290v230" stroke="#fff" stroke-width="10"/>
    <path d="M360 700h480v-90H360z" fill="#5d7388"/>
  </svg>`
  // The copy gives the bytes an ArrayBuffer of their own, as the return type demands; a Buffer may
  // be a view into a larger one.
  return new Uint8Array(await sharp(Buffer.from(drawing)).jpeg({ quality: 82 }).toBuffer())
}
