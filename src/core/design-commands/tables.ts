// What a ceiling design may be made of, and the names that clients read.

import type { Finish, Scheme } from './types.ts'

export const DESIGN_VERSION = 1

export const FINISHES: readonly Finish[] = ['matte', 'satin', 'glossy']

export const FINISH_NAMES: Record<Finish, string> = {
  matte: 'матовое',
  satin: 'сатиновое',
  glossy: 'глянцевое',
}

export const SCHEME_NAMES: Record<Scheme, string> = {
  spots: 'точечные светильники',
  floating: 'парящий потолок',
  lines: 'световые линии',
  'single-line': 'одна световая линия',
  cross: 'перекрестие света',
  luminous: 'световой потолок',
  track: 'трековое освещение',
}

export const SCHEMES = Object.keys(SCHEME_NAMES) as readonly Scheme[]

/** What one sees of it: where a second line fits across the track, both are lines of light. */
export const visibleScheme = <Name extends string | undefined>(
  scheme: Name,
  items: readonly unknown[] = [],
): Name | 'cross' => (scheme === 'track' && items.length > 1 ? 'cross' : scheme)

/** Of lamps: a stored design with fewer is refused, a room with fewer is not offered the scheme. */
export const FEWEST_ITEMS: Record<Scheme, { stored: number; offered: number }> = {
  spots: { stored: 0, offered: 1 },
  floating: { stored: 0, offered: 0 },
  lines: { stored: 0, offered: 2 },
  'single-line': { stored: 1, offered: 1 },
  cross: { stored: 2, offered: 2 },
  luminous: { stored: 0, offered: 0 },
  track: { stored: 1, offered: 1 },
}

/** What shines besides its lamps. */
export const GLOWS: Record<Scheme, 'edge' | 'canvas' | null> = {
  spots: null,
  floating: 'edge',
  lines: null,
  'single-line': null,
  cross: null,
  luminous: 'canvas',
  track: null,
}

export const SPOT_COUNTS: readonly number[] = [2, 4, 6, 8, 10, 12]
export const USUAL_SPOTS = 6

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
