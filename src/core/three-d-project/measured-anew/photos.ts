// Photos know a room's corners by numbers and letters, which only tell their order. Once the room was measured anew the
// same corners may have others.

import { referenceTargetForVertex } from '../../camera-solve/reference-points.ts'
import type { RoomSpec } from '../../room-spec/types.ts'
import type { ProjectRoom } from '../rules.ts'
import type { PhotoAlignment, PhotoView } from '../types.ts'
import { namedAs } from './same-corners.ts'

type Clicks = NonNullable<PhotoAlignment['referencePoints']>
type Plan = Pick<ProjectRoom, 'contour' | 'roomSpec'>

const KINDS = ['ceiling', 'floor'] as const
/** From here numbers are counted down for corners that are gone: a corner's number has two digits. */
const AFTER_LAST = 100

/** A click whose corner is gone gets a number that none has: with its own it would count for another corner. */
export function renumberedClicks(clicks: Clicks, former: Plan, after: Plan): Clicks {
  if (!former.roomSpec || !after.roomSpec) return clicks
  const before = { ...former, roomSpec: namedAs(after.roomSpec, former.roomSpec) }
  const isSameWay = former.roomSpec.winding === after.roomSpec.winding
  const [corners, cornersNow] = [cornersByTarget(before), cornersByTarget(after)]
  let number = AFTER_LAST
  return clicks.map((click) => {
    const kind = KINDS.find((one) => click.targetId.startsWith(`${one}-corner-`))
    if (!kind) return isSameWay ? click : fromOtherEnd(click)
    const corner = corners.get(click.targetId)
    let targetId = referenceTargetForVertex(corner, after.roomSpec, after.contour, kind)
    while (targetId === null) {
      number -= 1
      const unused = `${kind}-corner-${number}`
      if (!cornersNow.has(unused)) targetId = unused
    }
    return { ...click, targetId }
  })
}

/** Left is the end of a door nearer to where its wall begins, which is the other one now. */
const fromOtherEnd = (click: Clicks[number]) => ({
  ...click,
  targetId: click.targetId.replace(/[lr]$/, (end) => (end === 'l' ? 'r' : 'l')),
})

/** Ids of corners by the names under which clicks are stored. */
const cornersByTarget = ({ contour, roomSpec }: Plan) =>
  new Map(
    KINDS.flatMap((kind) =>
      (roomSpec?.vertices ?? []).map(({ id }) => [
        referenceTargetForVertex(id, roomSpec, contour, kind),
        id,
      ]),
    ),
  )

/** The view by the letters of now. Null: a corner of it is gone, and the photo would seem to show another one. */
export function relabelledView(
  view: PhotoView,
  former: RoomSpec,
  after: RoomSpec,
): PhotoView | null {
  const before = namedAs(after, former)
  const cornerOf = (letter: string) => before.vertices.find(({ label }) => label === letter)?.id
  const letterNow = (letter: string) =>
    after.vertices.find(({ id }) => id === cornerOf(letter))?.label
  const letters = view.kind === 'wall' ? [view.from, view.to] : [view.at]
  // Between opposite corners a photo shows the walls that follow the first one.
  if (former.winding !== after.winding) letters.reverse()
  const [first, last] = [letterNow(letters[0] ?? ''), letterNow(letters.at(-1) ?? '')]
  if (first && last)
    return view.kind === 'wall' ? { ...view, from: first, to: last } : { ...view, at: first }
  const namesAnother = after.vertices.some(
    ({ id, label }) => letters.includes(label) && id !== cornerOf(label),
  )
  return namesAnother ? null : view
}
