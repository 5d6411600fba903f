/*
 * Holds the archive, edge, depth and manifest functions to values worked out by hand. Pictures are
 * built as RGBA bytes by `greys`, and texts as bytes by `ascii`, so each case shows its whole
 * input. The archive is compared byte for byte as hex, the edge map pixel by pixel, and the depth
 * limits to the centimetre. A change of format, threshold or rounding therefore shows here first.
 */
import { describe, expect, test } from 'vitest'
import {
  crc32,
  depthRangeFor,
  edgeMap,
  PASS_CLASSES,
  PASS_FILES,
  passManifest,
  refineDepthNear,
  refineDepthRange,
  zipStore,
} from './index.ts'

const ascii = (text: string) => Uint8Array.from(text, (letter) => letter.charCodeAt(0))
/**
 * Each value becomes one opaque RGBA pixel, so `greys(90, 90)` is eight bytes, a picture of two
 * pixels.
 */
const greys = (...values: number[]) =>
  Uint8Array.from(values.flatMap((value) => [value, value, value, 255]))

describe('the archive', () => {
  test.each([
    ['123456789', 0xcbf43926],
    ['', 0],
  ])('checksum of "%s"', (text, sum) => expect(crc32(ascii(text))).toBe(sum))

  // The offsets follow from the lengths: 30 + 1 + 3 = 34 (0x22) is where the directory starts, 46
  // + 1 = 47 (0x2f) is its size, and 22 more bytes make 103. The date is built from local fields
  // because the archive stores local time; a UTC date would make the result depend on the
  // machine's zone.
  test('has every byte in its place', () => {
    const archive = zipStore(
      [{ name: 'a', data: ascii('abc') }],
      new Date(2025, 0, 31, 14, 25, 7), // stored as 0x7323, 0x5a3f
    )
    // The 26 bytes that the file's header and its directory entry share, low byte first: time
    // 0x7323 reads 2373.
    const described = '0000 0000 2373 3f5a c2412435 03000000 03000000 0100 0000'
    const expected = [
      `504b0304 1400 ${described} 61 616263`,
      `504b0102 1400 1400 ${described} 0000 0000 0000 00000000 00000000 61`,
      '504b0506 0000 0000 0100 0100 2f000000 22000000 0000',
    ]
    expect(archive.length).toBe(103)
    expect(Buffer.from(archive).toString('hex')).toBe(expected.join('').replaceAll(' ', ''))
  })

  test('may be empty, and knows no year before 1980', () => {
    expect(Buffer.from(zipStore([])).toString('hex')).toBe(`504b0506${'0'.repeat(36)}`)
    const old = zipStore([{ name: 'a', data: ascii('') }], new Date(1975, 4, 3))
    // The date stands at byte 12, after the signature (4) and version, flags, method and time (2
    // each). 1975 counts as year 0, so only May (5 × 32) and the day remain.
    expect(new DataView(old.buffer).getUint16(12, true)).toBe(5 * 32 + 3)
  })
})

describe('edges', () => {
  const flat = greys(90, 90)
  // Images not given stay flat, so an edge can come only from the one under test. The second pixel
  // has no neighbour to the right or below and stays black.
  const edgeOf = (images: Partial<Record<'mask' | 'depth' | 'normal', Uint8Array>>) => {
    const input = { width: 2, height: 1, mask: flat, depth: flat, normal: flat, ...images }
    return [...edgeMap(input)]
  }
  const black = [0, 0, 0, 255]
  const white = [255, 255, 255, 255]

  // The step that makes an edge grows as the picture darkens: 3 is enough at 255, 4 is needed at
  // 200, and near 20 even 8 is too little while 9 is enough.
  test.each([
    [255, 252, true],
    [200, 203, false],
    [200, 204, true],
    [20, 28, false],
    [29, 20, true],
  ])('depths %d and %d: %s', (one, other, isEdge) => {
    expect(edgeOf({ depth: greys(one, other) })).toEqual([...(isEdge ? white : black), ...black])
  })

  test('lie between classes and where a surface turns', () => {
    // Red and yellow differ in green alone, so a comparison of the first channel would miss this
    // edge.
    expect(edgeOf({ mask: Uint8Array.of(255, 0, 0, 255, 255, 255, 0, 255) })).toEqual([
      ...white,
      ...black,
    ])
    expect(edgeOf({ normal: greys(90, 113) })).toEqual([...black, ...black])
    expect(edgeOf({ normal: greys(90, 114) })).toEqual([...white, ...black])
  })

  // In memory the 255 that ends the first row is followed by the 0 that starts the second, yet it
  // gives no edge. The same bytes as a column of four give three, since there each pixel but the
  // last has a different one below.
  test('are found below too, never across the end of a row', () => {
    const mask = greys(0, 255, 0, 255)
    const images = { width: 2, height: 2, mask, depth: greys(9, 9, 9, 9), normal: mask }
    expect([...edgeMap(images)].filter((_, at) => at % 4 === 0)).toEqual([255, 0, 255, 0])
    const upright = edgeMap({ ...images, width: 1, height: 4 })
    expect([...upright].filter((_, at) => at % 4 === 0)).toEqual([255, 255, 255, 0])
  })
})

describe('depth limits', () => {
  const bounds = { minX: 0, maxX: 4, minZ: 0, maxZ: 3 }

  test('reach from anywhere to the farthest corner', () => {
    expect(depthRangeFor({ x: 0, y: 0, z: 0 }, bounds, 0)).toBe(5.25)
    // From a height of 10 the floor is farther than the ceiling at 2.7: the root of 2² + 10² +
    // 1.5² is 10.31, and a twentieth more, rounded up, is 10.83.
    expect(depthRangeFor({ x: 2, y: 10, z: 1.5 }, bounds, 2.7)).toBe(10.83)
    const cupboard = { minX: 0, maxX: 0.1, minZ: 0, maxZ: 0.1 }
    expect(depthRangeFor({ x: 0, y: 0, z: 0 }, cupboard, 0.1)).toBe(1)
  })

  test('close round what the first shot shows, blurred rims aside', () => {
    // White is near: with a range of 10, 102 lies about 6 m away and 204 about 2 m, and the limits
    // close just outside these. The lone 3 and 250 do not move them. A shot of zeros alone keeps
    // the full range.
    const shot = greys(3, ...Array(400).fill(102), ...Array(400).fill(204), 250, 0, 0)
    expect(refineDepthRange(shot, 10)).toBe(6.29)
    expect(refineDepthNear(shot, 10)).toBe(1.87)
    expect(refineDepthRange(greys(0, 0), 10)).toBe(10)
    expect(refineDepthNear(greys(0, 0), 10)).toBe(0)
  })
})

test('the description names every image and class', () => {
  const manifest = passManifest({
    width: 1920,
    height: 1080,
    camera: {
      position: [1, 1.5, 2],
      quaternion: [0, 0, 0, 1],
      fovDegrees: 60,
      aspect: 16 / 9,
      near: 0.05,
      far: 60,
    },
    depthRange: 4.27,
    depthNear: 0.35,
    createdAt: new Date(Date.UTC(2025, 0, 31, 14, 25, 7, 123)),
  })
  // Joined into one text, the keys are checked for their order too, which `toEqual` would ignore.
  expect(Object.keys(manifest).join()).toBe(
    'version,createdAt,width,height,variantId,design,camera,files,depth,classes,notes',
  )
  expect(manifest).toMatchObject({ createdAt: '2025-01-31T14:25:07.123Z', variantId: null })
  expect(Object.keys(manifest.files)).toEqual([...PASS_FILES])
  expect(manifest.files['depth.png']).toContain('от 0.35 м (белое) до 4.27 м (почти чёрное)')
  expect(manifest.classes).toEqual(PASS_CLASSES)
  // The class is a copy, so changing a manifest cannot alter the shared constant.
  expect(manifest.classes.ceiling).not.toBe(PASS_CLASSES.ceiling)
})
