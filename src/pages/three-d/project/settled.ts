// The consequences that an edit has for the rest of the design: lamps hang where nothing is in their way,
// blinds only at windows. So what is seen, compared and saved is one and the same.

import {
  checkedPositionsFor,
  fixturePositionsFor,
  isNewInTheWay,
  lampKind,
  lampPlaces,
} from '../../../core/three-d-project/index.ts'
import type { ProjectDesign } from '../../../core/three-d-project/types.ts'
import { fittingCoverings } from '../../../core/three-d-room/index.ts'
import { fixtureById } from '../facts.ts'
import { type StoredParts, state } from '../state.ts'

interface Surroundings {
  layOut?: typeof fixturePositionsFor
  /** Undefined: nobody has measured the room. */
  roomSpec: StoredParts['roomSpec']
}

/** Lamps and blinds go where the room takes them: the open project's room, unless another one is given. */
export function settled(
  design: ProjectDesign,
  { layOut = fixturePositionsFor, roomSpec }: Surroundings = { roomSpec: state.stored.roomSpec },
): ProjectDesign {
  const fixture = fixtureById(design.fixtureId)
  const places = lampPlaces({ ...design, roomSpec }, fixture?.category, layOut)
  const coverings = fittingCoverings(design.openingCoverings, (roomSpec ?? design).openings)
  return {
    ...design,
    fixtureId: fixture?.id ?? null,
    fixturePositions: unlessSame(design.fixturePositions, places),
    // A strip that was chosen shines, or it would be paid for and never hung.
    led: design.led || lampKind(fixture?.category).isStrip,
    openingCoverings: unlessSame(design.openingCoverings, coverings),
  }
}

/** Lamps make way for a new line of light, a new niche, and a wardrobe that comes to stand under them. */
export function settledAfter(before: Readonly<ProjectDesign>, next: ProjectDesign): ProjectDesign {
  const { roomSpec } = state.stored
  const isInTheWay =
    !isSame(before.lightLines, next.lightLines) ||
    !isSame(before.curtainNiche, next.curtainNiche) ||
    isNewInTheWay({ ...before, roomSpec }, { ...next, roomSpec }, before.fixturePositions)
  const layOut = isInTheWay ? checkedPositionsFor : fixturePositionsFor
  return settled(next, { layOut, roomSpec })
}

const isStrip = (fixtureId: string | null) => lampKind(fixtureById(fixtureId)?.category).isStrip

/** Whether the edge was lit before a strip was chosen; null: the project was opened with one. */
let ledBeforeStrip: boolean | null = null

/** The strip that went out with its light; null: another lamp has been chosen since. */
let stripOfLight: string | null = null

/** For another project. `led`: whether the edge of a new one is lit without the strip that it may get from the last. */
export function forgetStrip(led: boolean | null = null) {
  ledBeforeStrip = led
  stripOfLight = null
}

/** Strip and light come and go together: one that was only tried takes its light along. */
export function withStripAndLight(
  before: Readonly<ProjectDesign>,
  change: Partial<ProjectDesign>,
): Partial<ProjectDesign> {
  const { led, fixtureId } = change
  if (fixtureId === undefined)
    return led === undefined ? change : { ...change, fixtureId: lampWithLight(before, led) }
  if (fixtureId !== before.fixtureId) stripOfLight = null
  if (isStrip(before.fixtureId) === isStrip(fixtureId)) return change
  if (isStrip(fixtureId)) ledBeforeStrip = before.led
  else if (ledBeforeStrip !== null) return { led: ledBeforeStrip, ...change }
  return change
}

function lampWithLight({ fixtureId }: Readonly<ProjectDesign>, led: boolean): string | null {
  if (led) {
    ledBeforeStrip = true // Whoever lights the edge by hand wants it with any lamp.
    return fixtureId ?? stripOfLight
  }
  if (!isStrip(fixtureId)) return fixtureId
  stripOfLight = fixtureId
  return null
}

export const isSame = (one: unknown, other: unknown) =>
  JSON.stringify(one) === JSON.stringify(other)

/** Keeps the old value where nothing has changed: whatever shows a member draws it anew for another value. */
const unlessSame = <Value>(before: Value, next: Value): Value =>
  isSame(before, next) ? before : next
