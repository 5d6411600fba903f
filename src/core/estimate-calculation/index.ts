// The estimate's arithmetic, one copy for the page, the phone and the service.

export {
  computeLineTotalKopecks,
  deriveLinkedQuantity,
  itemsSumKopecks,
  LINKED_QUANTITY_SOURCES,
  MAX_QUANTITY,
  MAX_UNIT_PRICE_KOPECKS,
} from './lines.ts'
export {
  catalogPriceForCurrency,
  ESTIMATE_CURRENCIES,
  estimateCurrencyLabel,
  formatMoney,
  formatQuantity,
  formatRubles,
  kopecksToRubles,
  multiplyRounded,
  roundQuantity,
  rublesToKopecks,
  USUAL_CURRENCY,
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
