// The canvas, the profile around it, and the recess for a curtain rail.

import { FINISHES } from '../../../core/design-commands/tables.ts'
import {
  normaliseCurtainNiche,
  sideOfWall,
  wallNumbers,
} from '../../../core/three-d-project/index.ts'
import type { ProjectDesign } from '../../../core/three-d-project/types.ts'
import { projectRoom } from '../facts.ts'
import { edit } from '../project/record.ts'
import { state } from '../state.ts'
import {
  fillForm,
  followTyping,
  input,
  readForm,
  select,
  showChoice,
  showNumber,
  typed,
} from './fields.ts'

/**
 * Keys are the fields of a niche, values the ids of their inputs, so one table serves reading,
 * filling and wiring. The wall input holds the number that people see, while the design holds the
 * index of a side.
 */
const NICHE = { wallIndex: 'niche-wall', depth: 'niche-depth', drop: 'niche-drop' }

export function wireCeiling() {
  select('ceiling-material').addEventListener('input', () => {
    const material = FINISHES.find((finish) => finish === typed('ceiling-material'))
    if (material) edit({ material })
  })
  select('profile-style').addEventListener('input', () =>
    edit({ profileStyle: typed('profile-style') === 'standard' ? 'standard' : 'shadow' }),
  )
  input('niche-enabled').addEventListener('input', () => applyNiche(state.design))
  // The three inputs share one apply function: a change in any of them reads the whole form and
  // replaces the whole niche.
  for (const id of Object.values(NICHE)) followTyping(input(id), applyNiche, showNiche)
}

export function refreshCeiling() {
  const { material, profileStyle } = state.design
  showChoice(select('ceiling-material'), material)
  showChoice(select('profile-style'), profileStyle)
  showNiche()
}

/** Without a niche its fields keep what they hold: it may come back. */
function showNiche() {
  const { curtainNiche } = state.design
  const walls = wallNumbers(projectRoom())
  input(NICHE.wallIndex).max = String(walls.at(-1))
  input('niche-enabled').checked = curtainNiche !== null
  if (!curtainNiche) return
  // Turns the stored side into its wall number. A side without a number falls back to its index
  // plus one, so index 2 shows 3.
  showNumber(input(NICHE.wallIndex), walls[curtainNiche.wallIndex] ?? curtainNiche.wallIndex + 1)
  showNumber(input(NICHE.depth), curtainNiche.depth)
  showNumber(input(NICHE.drop), curtainNiche.drop)
}

/**
 * Changes the form only, not the design. The 1 is a wall number as shown, not an index.
 */
export const clearNicheForm = () => fillForm(NICHE, { wallIndex: 1, depth: 0.15, drop: 0.08 })

function applyNiche(entered: Readonly<ProjectDesign>): boolean {
  const form = readForm(NICHE)
  // The way back from the shown number to the side, needed before the niche is normalised against
  // the contour. An unticked box stores null, whatever the fields hold.
  const niche = { ...form, wallIndex: sideOfWall(projectRoom(), form.wallIndex) }
  const isWanted = input('niche-enabled').checked
  const curtainNiche = isWanted ? normaliseCurtainNiche(niche, state.design.contour) : null
  edit({ curtainNiche }, entered)
  return true
}
