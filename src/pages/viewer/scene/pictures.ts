// The pictures of the viewer's scene, drawn instead of loaded: every client sees the same sky, and nobody
// waits for it.

import {
  CanvasTexture,
  Color,
  DataTexture,
  EquirectangularReflectionMapping,
  LinearFilter,
  SRGBColorSpace,
  type Texture,
} from 'three'
import { shareTexture } from '../../../scene/disposal.ts'

const SKY = { width: 1024, height: 512 }
const DAY_SKY = { 0: '#6f9fdc', 0.3: '#93baea', 0.44: '#b9d5f0', 0.495: '#e4edf3' }
const DAY_GROUND = { 0.51: '#e3eaef', 0.56: '#dae2e8', 1: '#cfd6dc' }
const EVENING = { 0: '#101724', 0.46: '#222f44', 0.51: '#303b49', 1: '#151d25' }

/** The same numbers for each client, who therefore sees the same clouds and houses. */
function createRandom(seed: number): () => number {
  let state = seed
  return () => {
    state = (state * 16_807) % 2_147_483_647
    return state / 2_147_483_647
  }
}

/** What the sky looks like through a pane, on average. */
export const skyColor = (isDay: boolean) => new Color(isDay ? '#c0cbd0' : '#3e434a')

/** All round the room, to be seen through its windows: haze over a distant town, by day with clouds. */
export function skyTexture(isDay = true): Texture {
  const canvas = Object.assign(document.createElement('canvas'), SKY)
  const context = canvas.getContext('2d')
  if (context) {
    const gradient = context.createLinearGradient(0, 0, 0, SKY.height)
    const stops = isDay ? { ...DAY_SKY, ...DAY_GROUND } : EVENING
    for (const [place, color] of Object.entries(stops)) gradient.addColorStop(Number(place), color)
    context.fillStyle = gradient
    context.fillRect(0, 0, SKY.width, SKY.height)
    if (isDay) drawClouds(context)
    drawTown(context, isDay)
  }
  const texture = new CanvasTexture(canvas)
  texture.colorSpace = SRGBColorSpace
  texture.generateMipmaps = false // Windows show a small part of it, and never from afar.
  texture.minFilter = LinearFilter
  texture.mapping = EquirectangularReflectionMapping
  return shareTexture(texture)
}

function drawClouds(context: CanvasRenderingContext2D) {
  const random = createRandom(7)
  for (let cloud = 0; cloud < 26; cloud += 1) {
    const [x, y, width] = [random() * SKY.width, 70 + random() * 150, 60 + random() * 150]
    for (let puff = 0; puff < 7; puff += 1) {
      const place = { x: x + (random() - 0.5) * width, y: y + (random() - 0.5) * 16 }
      const radius = 18 + random() * 34
      // Each puff is drawn three times, so that the picture closes round the room without a seam.
      for (const shift of [-SKY.width, 0, SKY.width])
        drawPuff(context, { x: place.x + shift, y: place.y }, radius)
    }
  }
}

function drawPuff(
  context: CanvasRenderingContext2D,
  { x, y }: { x: number; y: number },
  radius: number,
) {
  context.save()
  context.translate(x, y)
  context.scale(1.9, 1)
  const shade = context.createRadialGradient(0, 0, 0, 0, 0, radius)
  shade.addColorStop(0, 'rgba(255,255,255,0.32)')
  shade.addColorStop(1, 'rgba(255,255,255,0)')
  context.fillStyle = shade
  context.fillRect(-radius, -radius, 2 * radius, 2 * radius)
  context.restore()
}

const TOWN_BLUR = 5

function drawTown(context: CanvasRenderingContext2D, isDay: boolean) {
  const random = createRandom(23)
  let x = -36
  while (x < 1060) {
    const [width, height] = [24 + random() * 46, 18 + random() * 34]
    const house = isDay ? 'rgba(120,142,146,0.30)' : '#18232f'
    fillBlurred(context, [x, 284 - height, width, 70 + height], house)
    for (const row of isDay ? [] : [0, 1, 2])
      if ((Math.round(x) + row * 7) % 5 === 0)
        fillBlurred(
          context,
          [x + width * 0.5, 290 - height + row * 8, 3, 3],
          'rgba(221,191,128,0.45)',
        )
    x += width + 4
  }
}

type Rectangle = [x: number, y: number, width: number, height: number]

/** Draws only the shadow of a shape that lies beside the canvas: phones from Apple know no blurring filter. */
function fillBlurred(context: CanvasRenderingContext2D, shape: Rectangle, color: string) {
  const [x, y, width, height] = shape
  const aside = 2 * SKY.width
  context.save()
  context.shadowBlur = 2 * TOWN_BLUR
  context.shadowColor = color
  context.shadowOffsetX = aside
  context.fillStyle = '#000000'
  context.fillRect(x - aside, y, width, height)
  context.restore()
}

const FADE_ROWS = 64

/** A shade that is darkest at the joint and fades to nothing. */
export const fadeTexture = (): Texture =>
  greyTexture(1, FADE_ROWS, (_x, row) => 255 * (1 - row / (FADE_ROWS - 1)) ** 1.7)

function greyTexture(
  width: number,
  height: number,
  shadeAt: (x: number, y: number) => number,
): DataTexture {
  const pixels = new Uint8Array(width * height * 4)
  for (let cell = 0; cell < width * height; cell += 1) {
    const shade = Math.round(shadeAt(cell % width, Math.floor(cell / width)))
    pixels.fill(shade, cell * 4, cell * 4 + 3)
    pixels[cell * 4 + 3] = 255
  }
  const texture = new DataTexture(pixels, width, height)
  texture.minFilter = LinearFilter
  texture.magFilter = LinearFilter
  texture.needsUpdate = true
  return shareTexture(texture)
}
