// The grey pictures of cloth and wood, worked out instead of loaded: the same pixels on every device.

const SEED = 23
const MULTIPLIER = 16_807
const MODULUS = 2_147_483_647

/** Rows of red, green, blue and alpha. Cloth is a relief; wood is multiplied with the part's colour. */
export function furnitureTextureData(kind: string, size = 128): Uint8Array {
  const data = new Uint8Array(size * size * 4)
  const shadeAt = kind === 'fabric' ? fabricShade : woodShade
  let seed = SEED
  for (let y = 0; y < size; y += 1) {
    for (let x = 0; x < size; x += 1) {
      seed = (seed * MULTIPLIER) % MODULUS
      const start = (y * size + x) * 4
      data.fill(shadeAt(x, y, seed / MODULUS), start, start + 3)
      data[start + 3] = 255
    }
  }
  return data
}

const fabricShade = (x: number, y: number, chance: number) =>
  124 + Math.floor(chance * 16) + ((x + y) % 2) * 3

function woodShade(x: number, y: number, chance: number): number {
  const grain =
    1.8 * Math.sin(0.36 * x + 1.7 * Math.sin(0.018 * y)) + 1.2 * Math.sin(0.12 * x + 0.004 * y)
  return Math.floor(247 + grain + 3 * chance + 0.5)
}
