// The telephone numbers in what a company has written about itself. The house numbers, hours and tax numbers around
// them are none.

const BLANK = '[ \\u00A0\\u202F]'
/** A digit, with the signs that may part it from the one before. */
const DIGIT = '(?:[ \\u00A0\\u202F().\\-\\u2010-\\u2015]{0,3}\\d)'
const NUMBERS = [
  // The area's three digits stand together: the 8 of the opening hours "8-20" begins no number.
  `(?:\\+?7|8)(?=\\D{0,3}\\d{3})${DIGIT}{10}`,
  `\\+(?!7)${DIGIT}{11,12}`,
  // Without 7 or 8 the digits stand in groups: ten in one are a tax number. A house before "8 921" is no area.
  `\\(?(?=\\d{3,5}[^\\d,;]{1,2}\\d)(?!\\d+${BLANK}[78]\\D)${DIGIT}{10}`,
]
const EXTENSION = `(?:,?${BLANK}?\\(?доб[а-я.]*${BLANK}?(\\d{1,6}))?`
const PHONE = new RegExp(`(?<![\\d+])(${NUMBERS.join('|')})(?![-–]?\\d)${EXTENSION}`, 'gi')

interface TextPart {
  text: string
  /** Dials the part's number; parts between the numbers have none. */
  address?: string
}

/** The parts' texts joined are the given text, letter by letter. */
export function partsWithPhones(text: string): TextPart[] {
  const parts: TextPart[] = []
  let end = 0
  for (const { 0: written, 1: number = '', 2: extension, index } of text.matchAll(PHONE)) {
    const address = `tel:${dialled(number)}${extension ? `,${extension}` : ''}`
    parts.push({ text: text.slice(end, index) }, { text: written, address })
    end = index + written.length
  }
  return [...parts, { text: text.slice(end) }]
}

/** A number without "+" is dialled with 8, whatever is written before its area. */
function dialled(number: string): string {
  const digits = number.replace(/\D/g, '')
  return number.startsWith('+') ? `+${digits}` : `8${digits.slice(-10)}`
}
