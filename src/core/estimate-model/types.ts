// The estimate document: the one record that describes an order. Unknown money is null, never 0.

import type { ContourMeasurement } from '../contour-measurement/types.ts'
import type { ContourSketch } from '../contour-sketch/types.ts'
import type {
  EstimateDiscount,
  LineResult,
  QuantitySource,
  RoomResult,
} from '../estimate-calculation/types.ts'
import type { ContourVertex, Cutout, MeasurementGeometry } from '../measurement-plan/types.ts'
import type { CeilingZone, FeaturesVerdict, RoomObstacle, RoomOpening } from '../room-spec/types.ts'

/** The calculations below are handed in, so that one copy of them serves a page, a phone or the service. */
export type MeasurementPlan = Pick<
  typeof import('../measurement-plan/index.ts'),
  | 'cutoutName'
  | 'ensureVertexIds'
  | 'evaluateMeasurementGeometry'
  | 'isLegacyLetterRename'
  | 'validateCutoutShape'
>
/**
 * Only types are taken from the module, so naming it here loads nothing.
 */
export type EstimateCalculation = Pick<
  typeof import('../estimate-calculation/index.ts'),
  'deriveLinkedQuantity' | 'estimateAmountLimitError' | 'validEstimateCurrency'
>
/**
 * What `computeEstimateSummary` needs: the totals first, then the remainder from the total they
 * give.
 */
export type TotalsCalculation = Pick<
  typeof import('../estimate-calculation/index.ts'),
  'computeEstimateTotals' | 'computeRemainder'
>
export type ContourSolver = Pick<
  typeof import('../contour-measurement/index.ts'),
  'evaluateMeasurement'
>
export type RoomSpec = Pick<
  typeof import('../room-spec/index.ts'),
  'canonicalRoomFeatures' | 'validateRoomFeatures'
>

export interface EstimateCustomer {
  name: string
  phone: string
  address: string
  /** YYYY-MM-DD */
  date: string
  employee: string
  /**
   * Either true or absent; there is no stored false.
   */
  sentToClient?: true
}

/**
 * A line does not know its room. `allEstimateItems` and `pricedLines` add the room's id, or null
 * for a common line.
 */
export interface EstimateItem {
  id: string
  priceItemId: string | null
  label: string
  unit: string
  quantity: number
  quantitySource: QuantitySource
  /**
   * In kopecks. Null means that no price is known, while 0 is a real price for a free line.
   */
  unitPriceKopecks: number | null
  notes: string
}

/**
 * The verdict on the contour and its calculated figures come from the inherited geometry.
 */
export interface RoomMeasurement extends MeasurementGeometry {
  /**
   * Not proof of the shape: `rectangleDimsFromRoom` judges by the corners instead.
   */
  mode: 'contour' | 'rectangle'
  vertices: ContourVertex[]
  heightMm: number | null
  /** Present only when the room has at least one. */
  cutouts?: Cutout[]
}

export type RoomMountType =
  'harpoon' | 'invisible' | 'glazing-bead' | 'clip' | 'shadow' | 'floating'

export interface RoomProduction {
  canvasWidthCm: number | null
  mount: RoomMountType | null
  /** The side along which the seams run, by its start vertex. */
  seamEdgeIndex: number | null
  /** The vertex's lasting id; the index is derived from it. */
  seamEdgeId?: string
}

export interface EstimateRoom {
  id: string
  name: string
  ceilingSelection: string
  notes: string
  measurement: RoomMeasurement
  /**
   * With "legacy", `hasStartSizes` is false whatever the sizes are.
   */
  activeMeasurementSource: 'sketch' | 'legacy'
  /**
   * False in a counted room keeps the whole order incomplete.
   */
  dimensionsConfirmed: boolean
  contourSketch: ContourSketch | null
  contourMeasurement: ContourMeasurement | null
  production: RoomProduction | null
  /**
   * A room that is left out stays in `rooms`, and the summary lists its id in `excludedRooms`.
   */
  includeInEstimate: boolean
  discount: EstimateDiscount | null
  items: EstimateItem[]
  ceilingZones?: CeilingZone[]
  openings?: RoomOpening[]
  obstacles?: RoomObstacle[]
  featuresValidation?: FeaturesVerdict
}

/**
 * What is entered, without totals; `computeEstimateSummary` derives those from it.
 */
export interface EstimateDraft {
  currency: string
  customer: EstimateCustomer
  rooms: EstimateRoom[]
  commonItems: EstimateItem[]
  discount: EstimateDiscount | null
  /**
   * No advance is 0 here, unlike an unknown price.
   */
  advanceKopecks: number
  notes: string
}

/**
 * Derived from a draft and out of date as soon as its rooms, lines, discounts or advance change.
 */
export interface EstimateSummary {
  subtotalKopecks: number
  roomsDiscountKopecks: number
  discountKopecks: number
  discountError: string | null
  totalKopecks: number
  advanceKopecks: number
  /**
   * Null, with a reason in `remainderError`, when the advance exceeds the total. It does not go
   * below zero.
   */
  remainderKopecks: number | null
  remainderError: string | null
  /**
   * Needs a total above 0, at least one counted room and a valid remainder, besides empty lists of
   * obstacles.
   */
  isComplete: boolean
  roomsWithoutItems: string[]
  missingPriceCount: number
  /**
   * This list and the one below name counted rooms only.
   */
  invalidMeasurementRooms: string[]
  unconfirmedMeasurementRooms: string[]
  excludedRooms: string[]
  roomDiscountErrors: { id: string; error: string }[]
  /**
   * Rooms that are left out have results here too, until `clientEstimateView` removes them.
   */
  roomResults: RoomResult[]
  lineResults: LineResult[]
}
