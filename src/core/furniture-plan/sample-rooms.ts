// Rooms for this folder's tests, written as short as a plan on paper.

import { planForAnalysis } from './index.ts'
import type { AnalysisPlan } from './types.ts'

/** "0 0, 3 0, 3 4" */
export const points = (plan: string) =>
  plan.split(', ').map((pair) => {
    const [x = 0, z = 0] = pair.split(' ').map(Number)
    return { x, z }
  })

/** Openings as "door AB 1 0.8": type, wall, middle along the wall and width, in metres. */
export function room(contour: string, openings: string[] = []): AnalysisPlan {
  const plan = planForAnalysis({ contour: points(contour), height: 2.7 })
  return {
    ...plan,
    openings: openings.map((opening) => {
      const [type = '', wall = '', middle = 0, width = 0] = opening.split(' ')
      const from = Number((Number(middle) - Number(width) / 2).toFixed(2))
      return { wall: [...wall].join('–'), type, from, width: Number(width), height: 2.1 }
    }),
  }
}
