// The furniture that may be recognised on photos, and how large such pieces are.

import type { FurnitureType } from '../furniture-shapes/types.ts'
import type { AnalysisKind } from './types.ts'
import { numberOf } from './values.ts'

/**
 * Metres, in the order that `furnitureDimensions` relies on when it matches sizes with ranges by
 * index.
 */
type Size = [width: number, depth: number, height: number]

/** The kinds in the order in which a list offers them, with typical sizes. */
export const ANALYSIS_KINDS: Record<
  AnalysisKind,
  { type: FurnitureType; label: string; size: Size }
> = {
  sofa: { type: 'sofa', label: 'Диван', size: [2, 0.9, 0.85] },
  armchair: { type: 'armchair', label: 'Кресло', size: [0.85, 0.85, 0.85] },
  chair: { type: 'chair', label: 'Стул', size: [0.45, 0.5, 0.9] },
  bed: { type: 'bed', label: 'Кровать', size: [1.6, 2, 0.5] },
  dining_table: { type: 'dining_table', label: 'Обеденный стол', size: [1.4, 0.8, 0.75] },
  coffee_table: { type: 'coffee_table', label: 'Журнальный столик', size: [1, 0.6, 0.45] },
  desk: { type: 'desk', label: 'Письменный стол', size: [1.2, 0.6, 0.75] },
  kitchen_island: { type: 'kitchen_island', label: 'Кухонный остров', size: [1.6, 0.9, 0.9] },
  wardrobe: { type: 'wardrobe', label: 'Шкаф', size: [1.2, 0.6, 2.2] },
  fridge: { type: 'fridge', label: 'Холодильник', size: [0.9, 0.7, 1.9] },
  kitchen_cabinets: { type: 'kitchen_base', label: 'Кухонный гарнитур', size: [2.4, 0.6, 0.9] },
  shelf: { type: 'shelf', label: 'Стеллаж', size: [0.9, 0.4, 1.8] },
  tv_stand: { type: 'tvstand', label: 'Тумба под ТВ', size: [1.8, 0.45, 0.55] },
  sideboard: { type: 'sideboard', label: 'Комод', size: [1.2, 0.45, 0.85] },
  kitchen_base: { type: 'kitchen_base', label: 'Кухня: нижние шкафы', size: [2.4, 0.6, 0.9] },
  kitchen_wall: { type: 'kitchen_wall', label: 'Кухня: верхние шкафы', size: [2.4, 0.35, 0.65] },
  bar_stool: { type: 'bar_stool', label: 'Барный стул', size: [0.45, 0.45, 1.05] },
  air_conditioner: { type: 'air_conditioner', label: 'Кондиционер', size: [0.9, 0.25, 0.3] },
  curtain_rail: { type: 'curtain_rail', label: 'Карниз', size: [2.4, 0.2, 0.2] },
  tv: { type: 'tv', label: 'Телевизор', size: [1.2, 0.2, 0.7] },
}

/**
 * `hasOwn` refuses inherited names such as "constructor", which a plain `in` would accept. Once
 * this holds, a lookup in the table can't miss.
 */
export const isAnalysisKind = (value: unknown): value is AnalysisKind =>
  typeof value === 'string' && Object.hasOwn(ANALYSIS_KINDS, value)

/**
 * Pairs of limits in metres, in the same order as `Size`: the pair for side n starts at index 2n.
 */
type Ranges = [
  minWidth: number,
  maxWidth: number,
  minDepth: number,
  maxDepth: number,
  minHeight: number,
  maxHeight: number,
]

const DIMENSION_RANGES: Partial<Record<AnalysisKind, Ranges>> = {
  chair: [0.4, 0.65, 0.4, 0.65, 0.65, 1.2],
  bar_stool: [0.4, 0.65, 0.4, 0.65, 0.8, 1.3],
  sofa: [1.4, 3.2, 0.75, 1.4, 0.55, 1.2],
  armchair: [0.65, 1.2, 0.65, 1.2, 0.55, 1.2],
  bed: [0.8, 2.2, 1.7, 2.3, 0.3, 0.9],
  fridge: [0.5, 1.2, 0.5, 1, 1.2, 2.3],
  kitchen_island: [0.8, 3, 0.5, 1.3, 0.7, 1.1],
  desk: [0.8, 2, 0.45, 1, 0.65, 0.95],
  dining_table: [0.8, 2.5, 0.6, 1.4, 0.65, 0.95],
  coffee_table: [0.5, 1.6, 0.4, 1, 0.25, 0.65],
}
/**
 * For kinds without limits of their own, such as a wardrobe or a shelf.
 */
const USUAL_RANGES: Ranges = [0.3, 6, 0.2, 1.2, 0.2, 3]

const TEXT = {
  sides: ['ширина', 'глубина', 'высота'] as const,
  // Names the replaced sides in the order width, depth, height.
  replaced: (sides: string[]) => `Типовой размер: ${sides.join(', ')} вне диапазона вида.`,
}

export interface Dimensions {
  width: number
  depth: number
  height: number
  /** Empty when every given size is a likely one. */
  sizeWarning: string
}

/**
 * The sizes come unchecked, so each may be missing, null or no number at all.
 */
interface SizedRow {
  kind: AnalysisKind
  width?: unknown
  depth?: unknown
  height?: unknown
}

/** Sizes guessed from photos may be absurd; a typical one then stands in. `span`: the width otherwise. */
export function furnitureDimensions(row: SizedRow, span?: number): Dimensions {
  // `row.kind` must be a known kind by now; an unknown one would fail here.
  const typical = ANALYSIS_KINDS[row.kind].size
  const ranges = DIMENSION_RANGES[row.kind] ?? USUAL_RANGES
  const replaced: string[] = []
  // `span` stands in only for a null or missing width; a width of 0 gets the typical size instead.
  // The span has to pass the same limits.
  const [width, depth, height] = [row.width ?? span, row.depth, row.height].map((value, side) => {
    const size = numberOf(value)
    // The slice runs on to the end of the ranges, but only its first two entries are read: for the
    // depth, side 1, those at 2 and 3.
    const [min = 0, max = 0] = ranges.slice(2 * side)
    // Both limits are allowed. NaN fails both comparisons and so falls through to the typical
    // size.
    if (size >= min && size <= max) return size
    // Only a positive size counts as given and is reported. A bed 3 m deep lies outside 1.7–2.3,
    // becomes 2 m and is named in the warning; a depth of 0 also becomes 2 m, but silently.
    if (size > 0) replaced.push(TEXT.sides[side] ?? '')
    return typical[side]
  }) as Size
  const sizeWarning = replaced.length > 0 ? TEXT.replaced(replaced) : ''
  return { width, depth, height, sizeWarning }
}
