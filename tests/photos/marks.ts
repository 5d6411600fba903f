// Photos of the demo project's room by known cameras (`scripts/room-photos.mjs`). A corner is found on them
// by the colour of its mark, as a person finds it by sight.

import { readFileSync } from 'node:fs'
import sharp, { type OutputInfo } from 'sharp'
import { channelsOf } from '../../platform/service/demo/vectors.ts'
import type { PhotoCamera, PhotoPoint } from '../../src/core/three-d-project/types.ts'

export type PhotoName = 'window.jpg' | 'entrance.jpg' | 'walk.jpg'

interface Shot {
  camera: PhotoCamera
  /** The colour of each marked corner, by the corner's name. */
  marks: Record<string, string>
  /** What the phone's sensors knew. */
  capture?: object
}

/** How far a channel may lie from the mark's colour: JPEG blurs the rim of a mark, not its middle. */
const SAME_COLOR = 60

const file = (name: string) => new URL(name, import.meta.url)

export const photoFile = (name: PhotoName) => readFileSync(file(name))

type Read = ReturnType<typeof findCorners>
const read = new Map<PhotoName, Read>()

/** The marked corners, and what is known of the camera. */
export function readShot(name: PhotoName): Read {
  const shot = read.get(name) ?? findCorners(name)
  read.set(name, shot)
  return shot
}

async function findCorners(name: PhotoName) {
  const shots: Record<string, Shot> = JSON.parse(readFileSync(file('cameras.json'), 'utf8'))
  const { marks, ...shot } = shots[name] as Shot
  const { data, info } = await sharp(photoFile(name)).raw().toBuffer({ resolveWithObject: true })
  const corners = Object.entries(marks).map(
    ([corner, color]) => [corner, middleOf(color, data, info)] as const,
  )
  return { ...shot, width: info.width, height: info.height, corners: new Map(corners) }
}

/** The middle of a mark, in shares of the photo's width and height. */
function middleOf(
  color: string,
  data: Buffer,
  { width, height, channels }: OutputInfo,
): PhotoPoint {
  const [red = 0, green = 0, blue = 0] = channelsOf(color)
  const isNear = (at: number, value: number) => Math.abs((data[at] ?? 0) - value) < SAME_COLOR
  let [count, sumX, sumY] = [0, 0, 0]
  for (let pixel = 0; pixel < width * height; pixel += 1) {
    const at = pixel * channels
    if (!isNear(at, red) || !isNear(at + 1, green) || !isNear(at + 2, blue)) continue
    count += 1
    sumX += (pixel % width) + 0.5
    sumY += Math.floor(pixel / width) + 0.5
  }
  if (count === 0) throw new Error(`Nothing on the photo is ${color}`)
  return { x: sumX / count / width, y: sumY / count / height }
}
