// What a ceiling design may be made of, and the names that clients read.

import type { Finish, Scheme } from './types.ts'

export const DESIGN_VERSION = 1

export const FINISHES: readonly Finish[] = ['matte', 'satin', 'glossy']

export const FINISH_NAMES: Record<Finish, string> = {
  matte: 'матовое',
  satin: 'сатиновое',
  glossy: 'глянцевое',
}

export const SCHEMES: readonly Scheme[] = [
  'spots',
  'floating',
  'lines',
  'single-line',
  'cross',
  'luminous',
  'track',
]

export const SCHEME_NAMES: Record<Scheme, string> = {
  spots: 'точечные светильники',
  floating: 'парящий потолок',
  lines: 'световые линии',
  'single-line': 'одна световая линия',
  cross: 'перекрестие света',
  track: 'трековое освещение',
  luminous: 'световой потолок',
}

export const SPOT_COUNTS: readonly number[] = [2, 4, 6, 8, 10, 12]

/** Metres, kelvin for the temperature; brightness 1 is normal. */
export const LIMITS = {
  drop: { min: 0.04, max: 0.25 },
  brightness: { min: 0, max: 1.5 },
  temperature: { min: 2700, max: 5000 },
  wallClearance: 0.3,
  stepClearance: 0.2,
  obstacleClearance: 0.1,
  lineLength: { min: 0.6, max: 4 },
}

/** Numbers that came through decimals may miss a limit by their last digit. */
export const SLACK = 1e-9

export interface Range {
  min: number
  max: number
}

export const isInRange = (value: unknown, { min, max }: Range): value is number =>
  typeof value === 'number' && value >= min - SLACK && value <= max + SLACK
