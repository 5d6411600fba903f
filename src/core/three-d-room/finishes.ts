// Walls and floor as they are in the flat today; editor and client's viewer show the same ones.

import { fieldsOf } from '../unknown-values.ts'

export interface Interior {
  wall: keyof typeof WALLS
  floor: keyof typeof FLOORS
}

export interface InteriorAppearance {
  wall: { color: string; roughness: number }
  /** One picture of the floor covers `tileMetres` each way. */
  floor: { color: string; roughness: number; kind: 'wood' | 'stone'; tileMetres: number }
}

const WALLS = {
  white: { color: '#f0f1ef', roughness: 0.86 },
  warm: { color: '#e9e1d7', roughness: 0.86 },
  grey: { color: '#d9dce0', roughness: 0.86 },
}
const FLOORS = {
  oak: { color: '#9f8c76', roughness: 0.78, kind: 'wood' },
  stone: { color: '#b9b6ae', roughness: 0.72, kind: 'stone' },
  dark: { color: '#604d42', roughness: 0.78, kind: 'wood' },
} as const
const TILE_M = 1.3

const keyOr = <Table extends object>(table: Table, key: unknown, otherwise: keyof Table) =>
  typeof key === 'string' && Object.hasOwn(table, key) ? (key as keyof Table) : otherwise

export function normaliseInterior(value: unknown): Interior {
  const { wall, floor } = fieldsOf(value)
  return { wall: keyOr(WALLS, wall, 'white'), floor: keyOr(FLOORS, floor, 'oak') }
}

export function interiorAppearance(value: unknown): InteriorAppearance {
  const { wall, floor } = normaliseInterior(value)
  return { wall: { ...WALLS[wall] }, floor: { ...FLOORS[floor], tileMetres: TILE_M } }
}

const SEAM_SHADE = 208

/** Grey boards or slabs without any light in them, four bytes a pixel: the same on every device. */
export function interiorFloorTexture(kind: string, size = 128): Uint8Array {
  const isStone = kind === 'stone'
  const draw = createRandom(7)
  const rowHeight = size / (isStone ? 2 : 8)
  const period = size * (isStone ? 0.5 : 0.7)
  const offsets = Array.from({ length: 8 }, () => draw() * size)
  const data = new Uint8Array(size * size * 4)
  for (let y = 0; y < size; y += 1) {
    const offset = offsets[Math.floor(y / rowHeight)] ?? 0
    for (let x = 0; x < size; x += 1) {
      const wave = isStone ? 0 : 3 * Math.sin(1.1 * y + 1.4 * Math.sin(0.08 * x))
      const shade = Math.round(246 + wave + 3 * draw())
      const isSeam = y % rowHeight < 1 || (x + offset) % period < 1
      const start = (y * size + x) * 4
      data.fill(isSeam ? SEAM_SHADE : shade, start, start + 3)
      data[start + 3] = 255
    }
  }
  return data
}

/** The products stay below 2^53, so every device draws the same numbers. */
function createRandom(seed: number): () => number {
  let state = seed
  return () => {
    state = (state * 1_664_525 + 1_013_904_223) % 4_294_967_296
    return state / 4_294_967_296
  }
}
