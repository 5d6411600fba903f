// Whether the estimate has another ceiling than its client has chosen: the office may have agreed on one since, and
// whoever cuts or hangs it can't know which of them holds.

import type { CeilingDesign } from '../../../src/core/design-commands/types.ts'
import type { EstimateRoom } from '../../../src/core/estimate-model/types.ts'
import { OTHER_MOUNT } from '../../../src/core/three-d-project/index.ts'
import type { ClientSelection } from '../../../src/core/three-d-project/types.ts'
import { namedFinish, namesOtherColor, namesShadowGap } from '../ceiling-words.ts'
import { mountOf } from './measured-room.ts'

const TEXT = {
  canvas: (words: string) => `потолок «${words}»`,
  mount: (name: string) => `крепление «${name}»`,
  ask: (others: string[]) => `В смете ${others.join(', ')}. Что верно, уточните в офисе.`,
}

/** One warning or none. What the estimate leaves open is no other ceiling. */
export function otherCeiling(
  room: EstimateRoom,
  { finish, color, scheme, edge }: CeilingDesign,
): ClientSelection['warnings'] {
  const words = room.ceilingSelection.trim()
  const mount = mountOf(room)
  const isFloating = scheme === 'floating'
  const hasGap = isFloating || edge === 'shadow'
  // The client knows a floating ceiling with spots by its gap alone: he chooses one kind of light.
  const isOtherMount =
    mount !== undefined &&
    (isFloating
      ? room.production?.mount !== 'floating'
      : hasGap !== (mount.profileStyle === 'shadow'))
  const isOtherCanvas =
    (namedFinish(words) ?? finish) !== finish ||
    namesOtherColor(words, color) ||
    (!mount && !hasGap && namesShadowGap(words))
  const others = [
    ...(isOtherCanvas ? [TEXT.canvas(words)] : []),
    ...(isOtherMount ? [TEXT.mount(mount.name)] : []),
  ]
  if (others.length === 0) return []
  return [{ what: isOtherMount ? OTHER_MOUNT : 'estimate-canvas', reason: TEXT.ask(others) }]
}
