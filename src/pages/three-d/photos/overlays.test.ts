/*
 * Checks that frameSize brings the longer side down to 1920, leaves smaller photos alone and never
 * lets a side round to zero.
 */
import { expect, test } from 'vitest'
import { frameSize } from './overlays.ts'

const cases: [photo: [number, number], frame: [number, number]][] = [
  [
    [4000, 3000],
    [1920, 1440],
  ],
  [
    [3000, 4000],
    [1440, 1920],
  ],
  [
    [1200, 1600], // never larger than the photo
    [1200, 1600],
  ],
  [
    [9000, 2],
    [1920, 1],
  ],
]
for (const [[width, height], frame] of cases)
  test(`a photo of ${width} × ${height}`, () =>
    expect(Object.values(frameSize(width, height))).toEqual(frame))
