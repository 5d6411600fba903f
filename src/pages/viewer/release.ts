// A released room as the service sends it to anybody who has the link. What the page can't do without is
// asked for here; what is only decoration may be missing.

import type { CeilingDesign, ClientVariant } from '../../core/design-commands/index.ts'
import { receivedRoom } from '../../core/room-spec/received.ts'
import type { RoomSpec } from '../../core/room-spec/types.ts'
import { fittingCoverings, type OpeningCovering } from '../../core/three-d-room/index.ts'
import {
  type Checked,
  type Fields,
  fieldsOf,
  isPlainRecord,
  listOf,
} from '../../core/unknown-values.ts'
import type { CompanyProfile, CompanyTheme } from '../../data/data-source/contract.ts'

const TEXT = {
  noRoom:
    'У этой версии проекта нет интерактивной комнаты. Попросите менеджера прислать новую ссылку.',
  usualName: 'Ваша комната',
}

/** The client's last choice, as the service has it. */
export interface SavedChoice {
  variantId: string
  variantName: string
  design: CeilingDesign
  createdAt: string
}

export interface ClientRelease {
  roomSpec: RoomSpec
  /** The first one is the project as the employee left it. */
  variants: [ClientVariant, ...ClientVariant[]]
  placementCatalog: unknown[]
  obstacles: unknown[]
  interior: unknown
  openingCoverings: OpeningCovering[]
  /** Null also when its variant is gone. */
  choice: SavedChoice | null
  company: { name: string; profile: Partial<CompanyProfile>; theme: CompanyTheme }
}

export function readRelease(value: unknown): Checked<ClientRelease> {
  const { roomSpec, variants, placementCatalog, scene, selection, company } = fieldsOf(value)
  const [first, ...others] = listOf(variants)
    .filter(isPlainRecord)
    .map(withLamps<ClientVariant>)
  if (!isPlainRecord(roomSpec) || !first) return { error: TEXT.noRoom }
  const spec = receivedRoom(roomSpec as unknown as RoomSpec)
  const { obstacles, interior, openingCoverings } = fieldsOf(scene)
  const { name, profile, theme } = fieldsOf(company)
  const choice = withLamps<SavedChoice>(fieldsOf(selection))
  const chosen = [first, ...others].find(({ id }) => id === choice.variantId)
  return {
    value: {
      roomSpec: spec,
      variants: [first, ...others],
      placementCatalog: listOf(placementCatalog),
      obstacles: listOf(obstacles),
      interior,
      openingCoverings: fittingCoverings(listOf(openingCoverings), spec.openings),
      // A released variant never changes: it still has the name under which it was chosen.
      choice: chosen ? { ...choice, variantName: chosen.name } : null,
      company: {
        name: typeof name === 'string' && name ? name : TEXT.usualName,
        profile: fieldsOf(profile),
        theme: { primaryColor: fieldsOf(theme).primaryColor as string },
      },
    },
  }
}

/**
 * A ceiling without lamps may come without a list of them, and a null stands for a choice that was left out. What the
 * design needs is asked for later all the same.
 */
function withLamps<Chosen extends { design: CeilingDesign }>(chosen: Fields): Chosen {
  const told = Object.entries(fieldsOf(chosen.design)).filter(([, value]) => value !== null)
  const design: Fields = Object.fromEntries(told)
  return { ...chosen, design: { ...design, items: listOf(design.items) } } as unknown as Chosen
}
