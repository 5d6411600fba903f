// Records of prices, discounts and totals. Money is whole minor units of the estimate's currency.

export type LinkedQuantitySource =
  'area' | 'perimeter' | 'perimeter-ceil' | 'arcs' | 'corners' | 'cutouts' | 'cutouts-count'
export type QuantitySource = LinkedQuantitySource | 'manual'

export type EstimateDiscount =
  { type: 'amount'; kopecks: number } | { type: 'percent'; percent: number }

export interface PricedLine {
  id: string
  /** Null for a line of the whole object, outside any room. */
  roomId: string | null
  quantity: number
  unitPriceKopecks: number | null
}

export interface CountedRoom {
  id: string
  includeInEstimate?: boolean
  discount?: EstimateDiscount | null
}

export interface LineResult {
  id: string
  totalKopecks: number | null
  priceMissing: boolean
  /** Present on lines of rooms that are left out of the estimate. */
  excluded?: true
}

export interface RoomResult {
  id: string
  includeInEstimate: boolean
  subtotalKopecks: number
  discountKopecks: number
  discountError: string | null
  totalKopecks: number
}

export interface EstimateTotals {
  lineResults: LineResult[]
  roomResults: RoomResult[]
  subtotalKopecks: number
  roomsDiscountKopecks: number
  discountKopecks: number
  discountError: string | null
  totalKopecks: number
  isComplete: boolean
  missingPriceCount: number
}
