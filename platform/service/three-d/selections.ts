// What clients have chosen, as their company hears of it: the choice itself, and in sentences what somebody has to
// order or to look at.

import type { CatalogPlacement, CeilingDesign } from '../../../src/core/design-commands/types.ts'
import type { ClientSelection } from '../../../src/core/three-d-project/types.ts'
import type { ThreeDReleaseRecord } from '../state.ts'
import { selectionsOf } from './releases.ts'

const TEXT = {
  chosenEarlier: 'Выбрано по прежнему замеру: размеры комнаты с тех пор изменились.',
  temperature: (kelvin: number) => `Клиент выбрал свет ${kelvin} К.`,
  lengths: (metres: string) => `Длина света: ${metres} м.`,
  covering: { none: 'Окна: без штор.', roller: 'Окна: рулонные полосатые шторы.' },
  /** Names of models may have commas. */
  placed: (names: string[]) => `Клиент поставил: ${names.join('; ')}.`,
  scaled: (name: string, scale: string) => `${name} (масштаб ${scale})`,
}

/** `isStale`: the room was measured anew since. */
export function publicSelections(
  release: ThreeDReleaseRecord,
  isStale: boolean,
): ClientSelection[] {
  const { publicToken } = release
  return selectionsOf(release).map(({ createdAt, variantName, design, warnings }) => ({
    createdAt,
    variantName,
    publicToken,
    design,
    warnings: [
      ...(isStale ? [{ what: 'measurement', reason: TEXT.chosenEarlier }] : []),
      ...toOrder(release, design),
      ...warnings,
    ],
  }))
}

/** What the sentence of a choice has no place for, and nothing else names. */
function toOrder(release: ThreeDReleaseRecord, design: CeilingDesign) {
  const { temperature, items = [], windowCovering, placements = [] } = design
  // The first variant is the project as its designer left it.
  const usual = release.variants[0]?.design.temperature
  const lengths = items.flatMap((item) => (item.type === 'spot' ? [] : decimal(item.length)))
  const models = modelNames(release, placements)
  return [
    { what: 'temperature', reason: temperature !== usual && TEXT.temperature(temperature) },
    { what: 'lengths', reason: lengths.length > 0 && TEXT.lengths(lengths.join(' + ')) },
    { what: 'windowCovering', reason: windowCovering && TEXT.covering[windowCovering] },
    { what: 'placements', reason: models.length > 0 && TEXT.placed(models) },
  ].flatMap(({ what, reason }) => (reason ? [{ what, reason }] : []))
}

function modelNames(
  { placementCatalog }: ThreeDReleaseRecord,
  placements: readonly CatalogPlacement[],
): string[] {
  const counts = new Map<string, number>()
  for (const { id, name } of placementCatalog)
    for (const { modelId, scale } of placements)
      if (modelId === id) {
        const called = scaledName(name, scale)
        counts.set(called, 1 + (counts.get(called) ?? 0))
      }
  return Array.from(counts, ([name, count]) => (count > 1 ? `${count} × ${name}` : name))
}

function scaledName(name: string, { x, y, z }: CatalogPlacement['scale']): string {
  const scale = x === y && y === z ? decimal(x) : [x, y, z].map(decimal).join(' × ')
  return scale === decimal(1) ? name : TEXT.scaled(name, scale)
}

const decimals = new Intl.NumberFormat('ru-RU', { maximumFractionDigits: 2 })
const decimal = (value: number) => decimals.format(value)
