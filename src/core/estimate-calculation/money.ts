// Money as whole kopecks (hundredths of any currency): exact rounding, reading and writing amounts,
// and the currencies of an estimate.

const CURRENCY_CODES = [
  'RUB',
  'USD',
  'EUR',
  'KZT',
  'BYN',
  'KGS',
  'UZS',
  'AZN',
  'AMD',
  'GEL',
  'MDL',
  'TJS',
] as const

export type EstimateCurrency = (typeof CURRENCY_CODES)[number]

/** Without the mark each page that measures a room would also load what changes its shape: 18 KB. */
export const ESTIMATE_CURRENCIES: readonly EstimateCurrency[] =
  /* @__PURE__ */ Object.freeze(CURRENCY_CODES)

/** Of estimates, price lists and lamps that name none. */
export const USUAL_CURRENCY = 'RUB'

const CURRENCY_SIGNS: Partial<Record<EstimateCurrency, string>> = {
  RUB: '₽',
  USD: '$',
  EUR: '€',
  KZT: '₸',
}

const UNKNOWN_AMOUNT = '—'
const MINUS = '\u2212'
const NO_BREAK_SPACE = '\u00A0'

/** Powers of ten as literals: the engine's own power function need not be exact. */
const POWERS_OF_TEN = [1, 10, 100, 1e3, 1e4, 1e5, 1e6, 1e7, 1e8, 1e9, 1e10, 1e11, 1e12]
const MAX_ORDINARY_PLACES = 6
const MAX_ORDINARY_DIGITS = 1e15

/**
 * decimal × integer / 10^shift, an exact half rounded up. It follows the number as people read it:
 * 1.005 × 100 is 101, although the machine's product is 100.49999999999999.
 */
export function multiplyRounded(decimal: number, integer: number, shift = 0): number {
  if (!(decimal >= 0 && decimal < Infinity && Number.isSafeInteger(integer) && integer >= 0)) {
    // Only input that is refused before it is saved comes here, such as a negative price.
    return Math.round((decimal * integer) / 10 ** shift)
  }
  return ordinaryProduct(decimal, integer, shift) ?? exactProduct(decimal, integer, shift)
}

export function rublesToKopecks(value: number | string): number | null {
  const rubles = typeof value === 'string' ? Number(value.trim().replace(',', '.')) : value
  const kopecks = multiplyRounded(rubles, 100)
  return Number.isFinite(kopecks) ? kopecks : null
}

export function kopecksToRubles(kopecks: number): number {
  return kopecks / 100
}

/** Hundredths of a square metre or metre: finer parts mean nothing on an estimate's line. */
export function roundQuantity(value: number): number {
  return multiplyRounded(value, 100) / 100
}

/**
 * A length or an area with fewer decimals, rounded from the two that the estimate's line shows: beside its
 * 2,55 stands 2.6, and not 2.5.
 */
export function formatQuantity(value: number, decimals: 1 | 2): string {
  const power = 10 ** decimals
  return (multiplyRounded(roundQuantity(value), power) / power).toFixed(decimals)
}

/** The machine's form, "12500.00". */
export function formatRubles(kopecks: number): string {
  return kopecksToRubles(kopecks).toFixed(2)
}

/** The form for people, "12 500,50", without the currency. */
export function formatMoney(kopecks: number): string {
  if (!Number.isFinite(kopecks)) return UNKNOWN_AMOUNT
  const amount = Math.round(Math.abs(kopecks))
  const minor = amount % 100
  const major = BigInt(Math.floor(amount / 100))
    .toString()
    .replace(/\B(?=(\d{3})+$)/g, NO_BREAK_SPACE)
  const fraction = minor === 0 ? '' : `,${String(minor).padStart(2, '0')}`
  return `${kopecks < 0 ? MINUS : ''}${major}${fraction}`
}

export function validEstimateCurrency(value: unknown): value is EstimateCurrency {
  return ESTIMATE_CURRENCIES.includes(value as EstimateCurrency)
}

export function estimateCurrencyLabel(value: unknown): string {
  const currency = validEstimateCurrency(value) ? value : USUAL_CURRENCY
  return CURRENCY_SIGNS[currency] ?? currency
}

/** There are no exchange rates: a price kept in another currency counts as unknown. */
export function catalogPriceForCurrency(
  item: { unitPriceKopecks?: number | null } | null | undefined,
  catalogCurrency = USUAL_CURRENCY,
  estimateCurrency = USUAL_CURRENCY,
): number | null {
  return catalogCurrency === estimateCurrency ? (item?.unitPriceKopecks ?? null) : null
}

/** The same result as `exactProduct` where every step stays within exact numbers, else null. */
function ordinaryProduct(decimal: number, integer: number, shift: number): number | null {
  for (let places = 0; places <= MAX_ORDINARY_PLACES; places += 1) {
    const power = POWERS_OF_TEN[places] as number
    const digits = Math.round(decimal * power)
    if (digits >= MAX_ORDINARY_DIGITS) return null
    // Up to 15 digits only one decimal numeral reads back as this number.
    if (digits / power !== decimal) continue
    const product = digits * integer
    const divisor = POWERS_OF_TEN[places + shift]
    if (product > Number.MAX_SAFE_INTEGER || divisor === undefined) return null
    const quotient = Math.floor(product / divisor)
    return (product - quotient * divisor) * 2 >= divisor ? quotient + 1 : quotient
  }
  return null
}

function exactProduct(decimal: number, integer: number, shift: number): number {
  const [mantissa = '0', exponent = '0'] = String(decimal).split('e')
  const [whole = '0', fraction = ''] = mantissa.split('.')
  const numerator = BigInt(whole + fraction) * BigInt(integer)
  const places = fraction.length - Number(exponent) + shift
  if (places <= 0) return Number(numerator * 10n ** BigInt(-places))
  const divisor = 10n ** BigInt(places)
  return Number((numerator * 2n + divisor) / (divisor * 2n))
}
