// How and where a photo of a guided walk was taken, as it is kept with the photo. Nothing else of
// what a camera tells goes along, however much it is.

import { cutText, type Fields, isPlainRecord } from '../unknown-values.ts'

export interface CaptureMetadata {
  capturedAtEpochMs?: number
  attempt?: number
  sessionId?: string
  waypointId?: string
  waypointType?: string
  label?: string
  camera?: Fields
  target?: Fields
}

/**
 * unimportedFrames sends a frame through the same cuts before it compares ids with those kept on
 * photos. A change to this limit makes an id longer than the old or the new one differ from its
 * stored copy, so a frame that is already a photo would count as new.
 */
const MAX_TEXT_LENGTH = 256
const MAX_LIST_LENGTH = 128
const MAX_LISTED_TEXT_LENGTH = 128

const NUMBERS = ['capturedAtEpochMs', 'attempt'] as const
const TEXTS = ['sessionId', 'waypointId', 'waypointType', 'label'] as const
/**
 * These lists decide what is kept: readFields looks up only these names, so a new camera or target
 * field is dropped until it is added here.
 */
const RECORDS = {
  camera: [
    ...['fovXDeg', 'fovYDeg', 'fx', 'fy', 'cx', 'cy', 'width', 'height'],
    ...['elevationDeg', 'rollDeg', 'digitalZoom', 'lensRole'],
  ],
  target: [
    ...['kind', 'standAtVertexId', 'aimAtVertexId', 'expectedVisibleVertexIds', 'wallVertexIds'],
    ...['zoneId', 'openingId', 'openingIds'],
  ],
}

/** Undefined: no record at all. */
export function readCaptureRecord(value: unknown): CaptureMetadata | undefined {
  if (!isPlainRecord(value)) return undefined
  const record: CaptureMetadata = {}
  for (const name of NUMBERS) {
    const number = value[name]
    // Zero and negative numbers pass; NaN, infinities and numbers written as text leave the field
    // out.
    if (typeof number === 'number' && Number.isFinite(number)) record[name] = number
  }
  for (const name of TEXTS) {
    const text = value[name]
    if (typeof text === 'string' && text !== '') record[name] = cutText(text, MAX_TEXT_LENGTH)
  }
  for (const name of ['camera', 'target'] as const) {
    const fields = value[name]
    // A plain record with none of the listed names still gives an empty object, not a missing
    // field.
    if (isPlainRecord(fields)) record[name] = readFields(fields, RECORDS[name])
  }
  return record
}

function readFields(fields: Fields, names: readonly string[]): Fields {
  const read = names.map((name) => [name, readValue(fields[name])] as const)
  return Object.fromEntries(read.filter(([, value]) => value !== undefined))
}

function readValue(value: unknown): number | boolean | string | string[] | undefined {
  if (typeof value === 'boolean' || (typeof value === 'number' && Number.isFinite(value)))
    return value
  // Unlike the texts at the top level, an empty one is not turned away here.
  if (typeof value === 'string') return cutText(value, MAX_TEXT_LENGTH)
  if (!Array.isArray(value)) return undefined
  // Filtering comes before the cut, so entries of other types use up no places: ten numbers
  // followed by 130 texts give the first 128 texts.
  return value
    .filter((entry) => typeof entry === 'string')
    .slice(0, MAX_LIST_LENGTH)
    .map((text) => cutText(text, MAX_LISTED_TEXT_LENGTH))
}
