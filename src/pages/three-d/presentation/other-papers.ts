// What the project sheet says where the estimate or the client's choice has something else than this project: an
// installer holds all of them.

import type { PlanPoint } from '../../../core/room-spec/types.ts'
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

/** Empty: it is the same one, or the estimate names none. */
export function otherMount(
  { profileStyle }: Readonly<ProjectDesign>,
  { mount }: Partial<SourceState> = {},
): string {
  return !mount || mount.profileStyle === profileStyle ? '' : TEXT.otherMount(mount.name)
}

/** Empty, too, for lines of light, and for earlier choices, which have no places. */
export function otherLamps(
  { fixturePositions }: Readonly<ProjectDesign>,
  choice: ClientSelection | undefined,
): string {
  const items = choice?.design?.items
  if (!items || items.some(({ type }) => type !== 'spot')) return ''
  const hangs = (lamp: PlanPoint) =>
    fixturePositions.some(({ x, z }) => Math.hypot(x - lamp.x, z - lamp.z) <= SAME_PLACE_M)
  const isSame = items.length === fixturePositions.length && items.every(hangs)
  return isSame ? '' : TEXT.otherLamps
}
