// Ready ceilings: what a client tries on with one tap, and the words that an image service gets for each
// of them.

import { layoutItems } from './layout.ts'
import { isPair, itemsForNewDesign, parallelLines } from './new-lamps.ts'
import { FEWEST_ITEMS } from './tables.ts'
import type { CeilingDesign, Finish, RoomPlacementContext, Scheme } from './types.ts'

export interface CeilingPreset {
  id: string
  name: string
  description: string
  scheme: Scheme
  edge?: 'shadow'
  finish: Finish
  color: string
  temperature?: number
}

const IVORY = '#f6f4ee'
export const CREAM = '#efe6d6'
const USUAL_TEMPERATURE = 3000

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

/** Not checked yet. */
export function presetDesign(
  { edge: _edge, ...design }: CeilingDesign,
  preset: CeilingPreset,
  room: RoomPlacementContext,
): CeilingDesign {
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

export const presetAvailable = ({ scheme }: CeilingPreset, room: RoomPlacementContext): boolean =>
  layoutItems(scheme, room).length >= FEWEST_ITEMS[scheme].offered &&
  (scheme !== 'lines' || isPair(parallelLines(room)))

export interface AiCeilingSolution {
  id: string
  name: string
  description: string
  ceilingPreset: CeilingPreset
  /** For the image service, which reads English. */
  aiInstruction: string
}

const AI_LIGHT: Record<Scheme, string> = {
  spots: 'Use recessed round spotlights, evenly distributed over the exposed ceiling.',
  floating: 'Use continuous warm-white perimeter LED illumination; no extra spotlights or tracks.',
  lines: 'Use exactly two parallel recessed luminous strips; no extra spotlights or tracks.',
  'single-line':
    'Use exactly one straight recessed luminous strip along the room; no extra spotlights or tracks.',
  cross:
    'Use exactly two perpendicular recessed luminous strips crossing at one point; no extra spotlights or tracks.',
  track:
    'Use exactly one black surface track with three compact directional spotlight heads; no extra luminous strips.',
  luminous:
    'Use one uniformly luminous stretch ceiling surface; no separate spotlights, strips or tracks.',
}

const AI_KEEP =
  'Modify only the visible exposed ceiling and its new lighting. Preserve the exact room geometry, walls, floor, openings, furniture, curtains, occlusions, camera perspective and framing. Never paint over protected objects. Fit the solution to the existing ceiling; do not invent new levels, alter beams or move furniture.'

function aiEdge({ edge, scheme }: CeilingPreset): string {
  if (edge) return 'Use a narrow black unlit shadow gap around the perimeter.'
  if (scheme === 'floating') return 'Use a floating perimeter detail.'
  return 'Use a neat standard perimeter connection.'
}

export const aiCeilingSolutions = (): AiCeilingSolution[] =>
  CEILING_PRESETS.map((preset) => ({
    id: `ceiling-${preset.id}`,
    name: preset.name,
    description: preset.description,
    ceilingPreset: { ...preset },
    aiInstruction: [
      `Install a smooth ${preset.finish} stretch ceiling, colour ${preset.color}.`,
      aiEdge(preset),
      AI_LIGHT[preset.scheme],
      `Lighting colour temperature: ${preset.temperature ?? USUAL_TEMPERATURE} K.`,
      AI_KEEP,
    ].join(' '),
  }))
