// What a photo shows of the room, as the choices of a list.

import { photoViewCaption } from '../../../core/furniture-plan/index.ts'
import type { AnalysisPlan } from '../../../core/furniture-plan/types.ts'
import type { PhotoView } from '../../../core/three-d-project/types.ts'
import type { Choice } from '../../../widgets/parts.ts'

const TEXT = {
  none: 'Что на фото: не указано',
  wall: (label: string) => `Стена ${label}`,
  walls: (from: string, to: string) => `Стены ${from}…${to}`,
  corner: (label: string) => `Обзор из угла ${label}`,
}

/**
 * The string is both the value of the choice and what is read back: `corner:A`, `wall:A:B`, or
 * empty for no hint. Keep it in step with the parser below.
 */
export function photoViewValue(view: PhotoView | null | undefined): string {
  if (!view) return ''
  return view.kind === 'corner' ? `corner:${view.at}` : `wall:${view.from}:${view.to}`
}

/**
 * An empty or unknown value gives null, meaning no hint. The letters are not checked against the
 * plan.
 */
export function photoViewFromValue(value: string): PhotoView | null {
  const [kind, first = '', second = ''] = value.split(':')
  if (kind === 'corner') return { kind, at: first }
  return kind === 'wall' ? { kind, from: first, to: second } : null
}

/** A hint that is none of the plan's walls and corners stays on offer where it was given. */
export function viewChoices(plan: AnalysisPlan, view: PhotoView | null | undefined): Choice[] {
  const choices = [
    { value: '', text: TEXT.none },
    ...plan.walls.map(({ label }) => {
      // Splits at an en dash, not a hyphen: a wall labelled A–B gives `wall:A:B`.
      const [from = '', to = ''] = label.split('–')
      return { value: photoViewValue({ kind: 'wall', from, to }), text: TEXT.wall(label) }
    }),
    ...plan.vertices.map(({ label }) => ({
      value: photoViewValue({ kind: 'corner', at: label }),
      text: TEXT.corner(label),
    })),
  ]
  const value = photoViewValue(view)
  if (!view || choices.some((choice) => choice.value === value)) return choices
  // A hint from A to C, say, matches no single wall and would vanish from the list; it is added as
  // a range of walls.
  const text = view.kind === 'wall' ? TEXT.walls(view.from, view.to) : photoViewCaption(view)
  return [...choices, { value, text }]
}
