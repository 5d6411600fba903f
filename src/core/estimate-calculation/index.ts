// The estimate's arithmetic, one copy for the page, the phone and the service.

export {
  computeLineTotalKopecks,
  deriveLinkedQuantity,
  LINKED_QUANTITY_SOURCES,
  MAX_QUANTITY,
} from './lines.ts'
export {
  catalogPriceForCurrency,
  ESTIMATE_CURRENCIES,
  type EstimateCurrency,
  estimateCurrencyLabel,
  formatMoney,
  formatQuantity,
  formatRubles,
  kopecksToRubles,
  multiplyRounded,
  roundQuantity,
  rublesToKopecks,
  validEstimateCurrency,
} from './money.ts'
export {
  computeDiscountKopecks,
  computeEstimateTotals,
  computeRemainder,
  estimateAmountLimitError,
  isRoomCounted,
  MAX_ESTIMATE_KOPECKS,
} from './totals.ts'
