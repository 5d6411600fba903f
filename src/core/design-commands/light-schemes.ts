// The light schemes of a ceiling design, and all in which they differ but for their lamps: `layout.ts` hangs these.
// Whoever offers, names, judges or draws a scheme asks here, so another one is one more entry.

export interface LightScheme {
  /** Within a sentence. */
  name: string
  /** On the client's button. */
  label: string
  /** What shines besides its lamps. */
  glow: 'edge' | 'canvas' | null
  /** Of lamps: a stored design with fewer is refused, a room with fewer is not offered the scheme. */
  fewest: { stored: number; offered: number }
  /** For the image service, which reads English. */
  aiInstruction: string
}

export const LIGHT_SCHEMES = {
  spots: {
    name: 'точечные светильники',
    label: 'Точечные',
    glow: null,
    fewest: { stored: 0, offered: 1 },
    aiInstruction: 'Use recessed round spotlights, evenly distributed over the exposed ceiling.',
  },
  floating: {
    name: 'парящий потолок',
    label: 'Парящий',
    glow: 'edge',
    fewest: { stored: 0, offered: 0 },
    aiInstruction:
      'Use continuous warm-white perimeter LED illumination; no extra spotlights or tracks.',
  },
  lines: {
    name: 'световые линии',
    label: 'Две линии',
    glow: null,
    fewest: { stored: 0, offered: 2 },
    aiInstruction:
      'Use exactly two parallel recessed luminous strips; no extra spotlights or tracks.',
  },
  'single-line': {
    name: 'одна световая линия',
    label: 'Одна линия',
    glow: null,
    fewest: { stored: 1, offered: 1 },
    aiInstruction:
      'Use exactly one straight recessed luminous strip along the room; no extra spotlights or tracks.',
  },
  cross: {
    name: 'перекрестие света',
    label: 'Перекрестие',
    glow: null,
    fewest: { stored: 2, offered: 2 },
    aiInstruction:
      'Use exactly two perpendicular recessed luminous strips crossing at one point; no extra spotlights or tracks.',
  },
  luminous: {
    name: 'световой потолок',
    label: 'Световой',
    glow: 'canvas',
    fewest: { stored: 0, offered: 0 },
    aiInstruction:
      'Use one uniformly luminous stretch ceiling surface; no separate spotlights, strips or tracks.',
  },
  track: {
    name: 'трековое освещение',
    label: 'Трек',
    glow: null,
    fewest: { stored: 1, offered: 1 },
    aiInstruction:
      'Use exactly one black surface track with three compact directional spotlight heads; no extra luminous strips.',
  },
} satisfies Record<string, LightScheme>

export type Scheme = keyof typeof LIGHT_SCHEMES
