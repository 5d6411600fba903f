// Reads values of unknown form: JSON from storage, from the network or from an earlier version.

export type Fields = Record<string, unknown>

/** A readable value, or the one Russian sentence that tells the employee what to mend. */
export type Checked<Value> =
  { value: Value; error?: undefined } | { error: string; value?: undefined }

/** True for lists, too. */
export function isObject(value: unknown): value is Fields {
  return typeof value === 'object' && value !== null
}

export function isPlainRecord(value: unknown): value is Fields {
  return isObject(value) && !Array.isArray(value)
}

export function isRecordList(value: unknown): value is Fields[] {
  return Array.isArray(value) && value.every(isPlainRecord)
}

/** Neither NaN nor endless. */
export const isNumber = (value: unknown): value is number => Number.isFinite(value)

/** "#rrggbb" */
export const isColor = (value: unknown): value is string =>
  typeof value === 'string' && /^#[0-9a-f]{6}$/i.test(value)

/** Anything but an object reads as an empty one. */
export function fieldsOf(value: unknown): Fields {
  return isObject(value) ? value : {}
}

/** Anything but a list reads as an empty one. */
export function listOf(value: unknown): unknown[] {
  return Array.isArray(value) ? value : []
}

/** Leaves no half of an emoji at the cut: databases refuse or replace it. */
export function cutText(text: string, limit: number): string {
  return text.length <= limit ? text : text.slice(0, limit).replace(/[\uD800-\uDBFF]$/, '')
}
