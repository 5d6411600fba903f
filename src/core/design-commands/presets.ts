// Ready ceilings: what a client tries on with one tap, and the words that an image service gets for each
// of them.

import { LIGHT_SCHEMES } from './light-schemes.ts'
import { isPair, itemsForNewDesign, parallelLines } from './new-lamps.ts'
import type { CeilingDesign, Finish, RoomPlacementContext, Scheme } from './types.ts'

export interface CeilingPreset {
  id: string
  name: string
  description: string
  scheme: Scheme
  /**
   * Left out, the design gets no edge of its own, even if it had one before.
   */
  edge?: 'shadow'
  finish: Finish
  color: string
  temperature?: number
}

const IVORY = '#f6f4ee'
export const CREAM = '#efe6d6'
const USUAL_TEMPERATURE = 3000

/**
 * Several entries share a scheme, as three do with `spots`, so only the id tells presets apart.
 */
export const CEILING_PRESETS: readonly CeilingPreset[] = [
  {
    id: 'classic',
    name: 'Спокойная классика',
    description: 'Матовое полотно и точечный свет',
    scheme: 'spots',
    finish: 'matte',
    color: IVORY,
  },
  {
    id: 'shadow',
    name: 'Теневой контур',
    description: 'Чёрное примыкание без подсветки',
    scheme: 'spots',
    edge: 'shadow',
    finish: 'matte',
    color: IVORY,
  },
  {
    id: 'floating',
    name: 'Парящий потолок',
    description: 'Мягкий свет по периметру',
    scheme: 'floating',
    finish: 'matte',
    color: IVORY,
  },
  {
    id: 'warm',
    name: 'Тёплый сатин',
    description: 'Парящая подсветка и тёплое полотно',
    scheme: 'floating',
    finish: 'satin',
    color: CREAM,
    temperature: 2700,
  },
  {
    id: 'parallel',
    name: 'Параллельные линии',
    description: 'Две встроенные световые полосы',
    scheme: 'lines',
    finish: 'matte',
    color: IVORY,
  },
  {
    id: 'axis',
    name: 'Одна световая ось',
    description: 'Лаконичная линия вдоль комнаты',
    scheme: 'single-line',
    edge: 'shadow',
    finish: 'matte',
    color: IVORY,
  },
  {
    id: 'cross',
    name: 'Перекрестие света',
    description: 'Две линии под прямым углом',
    scheme: 'cross',
    finish: 'matte',
    color: IVORY,
  },
  {
    id: 'track',
    name: 'Чёрный трек',
    description: 'Шина с тремя направленными светильниками',
    scheme: 'track',
    edge: 'shadow',
    finish: 'matte',
    color: IVORY,
  },
  {
    id: 'luminous',
    name: 'Световой потолок',
    description: 'Равномерно светящаяся поверхность',
    scheme: 'luminous',
    finish: 'matte',
    color: '#ffffff',
  },
  {
    id: 'glossy',
    name: 'Глянец и свет',
    description: 'Отражения комнаты и точечный свет',
    scheme: 'spots',
    finish: 'glossy',
    color: IVORY,
  },
]

/** The design with a preset's ceiling; nobody has checked yet whether the room can take it. */
export function presetDesign(
  { edge: _edge, ...design }: CeilingDesign,
  preset: CeilingPreset,
  room: RoomPlacementContext,
): CeilingDesign {
  // What the preset doesn't set, such as the drop and the spot count, stays as the client had it.
  // The old edge is taken out in the parameters, or a shadow gap would outlive a change to a
  // preset without one. The lamps are laid out anew, so earlier items are replaced.
  return {
    ...design,
    scheme: preset.scheme,
    finish: preset.finish,
    color: preset.color,
    temperature: preset.temperature ?? USUAL_TEMPERATURE,
    brightness: 1,
    items: itemsForNewDesign(preset.scheme, room, { spotCount: design.spotCount }),
    ...(preset.edge && { edge: preset.edge }),
  }
}

/**
 * Counts the lamps at the usual spot number; a scheme that needs none passes with an empty list.
 * Two lines need the second check, since `itemsForNewDesign` may fall back to a pair on one axis
 * or to a long line with a stub. Lines of 3 m and 1.2 m are refused, because twice the shorter is
 * less than the longer.
 */
export const presetAvailable = ({ scheme }: CeilingPreset, room: RoomPlacementContext): boolean =>
  itemsForNewDesign(scheme, room).length >= LIGHT_SCHEMES[scheme].fewest.offered &&
  (scheme !== 'lines' || isPair(parallelLines(room)))

export interface AiCeilingSolution {
  id: string
  name: string
  description: string
  ceilingPreset: CeilingPreset
  /** For the image service, which reads English. */
  aiInstruction: string
}

const AI_KEEP =
  'Modify only the visible exposed ceiling and its new lighting. Preserve the exact room geometry, walls, floor, openings, furniture, curtains, occlusions, camera perspective and framing. Never paint over protected objects. Fit the solution to the existing ceiling; do not invent new levels, alter beams or move furniture.'

/**
 * The preset's own edge goes before the glow of its scheme. A glow of the whole canvas gets the
 * standard connection, as does no glow.
 */
function aiEdge({ edge, scheme }: CeilingPreset): string {
  if (edge) return 'Use a narrow black unlit shadow gap around the perimeter.'
  if (LIGHT_SCHEMES[scheme].glow === 'edge') return 'Use a floating perimeter detail.'
  return 'Use a neat standard perimeter connection.'
}

/**
 * Builds the list afresh on each call, with a copy of each preset, so a caller that changes one
 * leaves the table as it was. The temperature falls back to the same constant as in
 * `presetDesign`, which keeps the words for the image in step with the design: `classic` becomes
 * `ceiling-classic` at 3000 K, `warm` stays at 2700 K.
 */
export const aiCeilingSolutions = (): AiCeilingSolution[] =>
  CEILING_PRESETS.map((preset) => ({
    id: `ceiling-${preset.id}`,
    name: preset.name,
    description: preset.description,
    ceilingPreset: { ...preset },
    aiInstruction: [
      `Install a smooth ${preset.finish} stretch ceiling, colour ${preset.color}.`,
      aiEdge(preset),
      LIGHT_SCHEMES[preset.scheme].aiInstruction,
      `Lighting colour temperature: ${preset.temperature ?? USUAL_TEMPERATURE} K.`,
      AI_KEEP,
    ].join(' '),
  }))
