// What a ceiling design may be made of, and the names that clients read.

import { LIGHT_SCHEMES } from './light-schemes.ts'
import type { Finish, Scheme } from './types.ts'

export const DESIGN_VERSION = 1

export const FINISH_NAMES: Record<Finish, string> = {
  matte: 'матовое',
  satin: 'сатиновое',
  glossy: 'глянцевое',
}

export const FINISHES = Object.keys(FINISH_NAMES) as readonly Finish[]

/** What the pages' lists call the finishes. The client also chooses a colour; the editor's canvas is white. */
export const FINISH_CHOICES: Record<Finish, { client: string; editor: string }> = {
  matte: { client: 'Матовое', editor: 'Белый матовый' },
  satin: { client: 'Сатиновое', editor: 'Белый сатиновый' },
  glossy: { client: 'Глянцевое', editor: 'Белый глянцевый' },
}

export const SCHEMES = Object.keys(LIGHT_SCHEMES) as readonly Scheme[]

export const SCHEME_NAMES = Object.fromEntries(
  SCHEMES.map((scheme) => [scheme, LIGHT_SCHEMES[scheme].name]),
) as Record<Scheme, string>

/** The scheme that one sees: where a second line fits across the track, both are lines of light. */
export const visibleScheme = <Name extends string | undefined>(
  scheme: Name,
  items: readonly unknown[] = [],
): Name | 'cross' => (scheme === 'track' && items.length > 1 ? 'cross' : scheme)

export const SPOT_COUNTS: readonly number[] = [2, 4, 6, 8, 10, 12]
export const USUAL_SPOTS = 6

/** The canvas of a new design hangs that much lower than the ceiling. */
export const USUAL_DROP_M = 0.08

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

/** Of a new lamp, in metres; a stored one may hang nearer. */
export const FURNITURE_CLEARANCE_M = 0.2

/** Numbers that came through decimals may miss a limit by their last digit. */
export const SLACK = 1e-9

export interface Range {
  min: number
  max: number
}

export const isInRange = (value: unknown, { min, max }: Range): value is number =>
  typeof value === 'number' && value >= min - SLACK && value <= max + SLACK
