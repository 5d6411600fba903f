// What the project sheet says where the estimate or the client's choice has something else than this project: an
// installer holds all of them.

import type { Fixture } from '../../../core/design-commands/types.ts'
import { type LightLine, lightLineEndpoints } from '../../../core/plan-items.ts'
import type { PlanPoint } from '../../../core/room-spec/types.ts'
import { OTHER_MOUNT } from '../../../core/three-d-project/newest-choice.ts'
import type {
  ClientSelection,
  ProjectDesign,
  SourceState,
} from '../../../core/three-d-project/types.ts'

const SAME_PLACE_M = 0.01

const TEXT = {
  otherMount: (name: string) => `В смете другое крепление: «${name}».`,
  otherLamps: 'На этом плане не те светильники, что выбрал клиент.',
}

/** Empty where the estimate has the same mounting or names none, or the client's choice already warns of it. */
export function otherMount(
  { profileStyle }: Readonly<ProjectDesign>,
  { mount }: Partial<SourceState> = {},
  choice?: ClientSelection,
): string {
  const isAsked = choice?.warnings?.some(({ what }) => what === OTHER_MOUNT)
  return !mount || mount.profileStyle === profileStyle || isAsked ? '' : TEXT.otherMount(mount.name)
}

/** Empty where the lamps are those of the client's choice, and for earlier choices, which have no places. */
export function otherLamps(
  { fixturePositions, lightLines }: Readonly<ProjectDesign>,
  choice: ClientSelection | undefined,
): string {
  const items = choice?.design?.items
  if (!items) return ''
  const lamps = [...fixturePositions, ...lightLines].map(endsOf)
  // A track is none of the project's lamps, wherever it hangs.
  const hangs = (item: Fixture) =>
    item.type !== 'track' && lamps.some((lamp) => isSamePlace(lamp, endsOf(item)))
  return items.length === lamps.length && items.every(hangs) ? '' : TEXT.otherLamps
}

type Ends = [PlanPoint, PlanPoint]

const endsOf = (lamp: PlanPoint | LightLine): Ends =>
  'length' in lamp ? lightLineEndpoints(lamp) : [lamp, lamp]

function isSamePlace([a, b]: Ends, [c, d]: Ends): boolean {
  const isNear = (one: PlanPoint, other: PlanPoint) =>
    Math.hypot(one.x - other.x, one.z - other.z) <= SAME_PLACE_M
  return (isNear(a, c) && isNear(b, d)) || (isNear(a, d) && isNear(b, c))
}
