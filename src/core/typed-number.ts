// Numbers as people type them: digits in groups, the sign that the field's caption shows, a fraction just
// begun. What is left goes to the strict readers of lengths, quantities and money.

/** "1 680" groups digits and "1, 5" is a slip of the thumb; both are one number. */
export const joinDigits = (typed: string): string => typed.trim().replace(/(?<!\s)\s+(?=\d)/g, '')

/** Drops the field's own sign ("5 000 ₽") and the comma of a fraction just begun ("7,"); longer `signs` stand first. */
export function plainNumber(typed: string, signs: readonly string[] = []): string {
  const text = joinDigits(typed)
  const sign = signs.find((end) => text.toLowerCase().endsWith(end.toLowerCase()))
  const digits = sign ? text.slice(0, -sign.length).trim() : text
  return digits.replace(/(?<=^-?\d+)[.,]$/, '')
}
