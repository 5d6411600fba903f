// The design of a 3D project as a page sends it. Single values are limited as the editor limits them;
// a list that is too long is refused, since nobody could tell which part of it was lost.

import {
  type PhotoAlignment,
  PROJECT_LIMITS,
  type ProjectDesign,
  type ProtectionMask,
  readProjectDesign,
  type Vector3,
} from '../../../src/core/three-d-project/index.ts'
import {
  LINKED_CONTOUR_MAX_POINTS,
  normaliseOpeningCoverings,
} from '../../../src/core/three-d-room/index.ts'
import {
  type Checked,
  type Fields,
  fieldsOf,
  isNumber,
  listOf,
} from '../../../src/core/unknown-values.ts'
import { isDeeperThan } from '../http.ts'
import type { ProjectRoom } from '../state.ts'

/**
 * Counted in characters of the JSON text of the finished design, not in bytes.
 */
const MAX_DESIGN_LENGTH = 500_000
const MAX_DESIGN_DEPTH = 12

/**
 * The keys do double duty: they name the lists in the sent design, and they pick the refusal in
 * TEXT. A new limit is enforced by the loop below as soon as it stands here.
 */
const MAX_LENGTHS = {
  obstacles: PROJECT_LIMITS.obstacles,
  openings: PROJECT_LIMITS.openings,
  lightLines: PROJECT_LIMITS.lightLines,
  photoAlignments: PROJECT_LIMITS.photos,
  contour: LINKED_CONTOUR_MAX_POINTS,
}

/**
 * The key type ties this to MAX_LENGTHS, so a limit without its message does not compile.
 */
const TEXT: Record<keyof typeof MAX_LENGTHS | 'design' | 'unreadable', string> = {
  obstacles: `В проекте может быть не больше ${MAX_LENGTHS.obstacles} предметов.`,
  openings: `В проекте может быть не больше ${MAX_LENGTHS.openings} дверей и окон.`,
  lightLines: `В проекте может быть не больше ${MAX_LENGTHS.lightLines} световых линий.`,
  photoAlignments: `Совместить с комнатой можно не больше ${MAX_LENGTHS.photoAlignments} фото.`,
  contour: `В контуре комнаты может быть не больше ${MAX_LENGTHS.contour} точек.`,
  unreadable: 'Проект не читается. Откройте его заново.',
  design: 'Проект слишком большой. Удалите лишние области на фото и сохраните снова.',
}

export const newId = () => crypto.randomUUID()

type Geometry = Pick<ProjectDesign, 'contour' | 'height' | 'openings'>

/** With a measured room its geometry stays, whatever the page sends: photos are matched to it. */
export function readSentDesign(
  value: unknown,
  measured: { geometry: Geometry; room: ProjectRoom } | null,
): Checked<ProjectDesign> {
  // Comes first, so that a deeply nested value is turned away before the steps below walk through
  // it.
  if (isDeeperThan(value, MAX_DESIGN_DEPTH)) return { error: TEXT.unreadable }
  const { contour, height, openings } = measured?.geometry ?? {}
  // The measured geometry is laid over the sent fields, so a page cannot fail on a contour that
  // would be ignored anyway. Without a measured room the spread of null adds nothing.
  const sent: Fields = { ...fieldsOf(value), ...(measured && { contour, height, openings }) }
  // A list of exactly the limit passes; one entry more refuses the whole design, with the message
  // of the first list found too long.
  for (const name of Object.keys(MAX_LENGTHS) as (keyof typeof MAX_LENGTHS)[])
    if (listOf(sent[name]).length > MAX_LENGTHS[name]) return { error: TEXT[name] }

  const read = readProjectDesign(sent, newId)
  if (read.error !== undefined) return read
  // Coverings belong to openings, so they are read after the design: against the measured room's
  // openings if there is one, else against those just read.
  const coverings = normaliseOpeningCoverings(
    sent.openingCoverings,
    measured?.room.roomSpec.openings ?? read.value.openings,
  )
  if (coverings.error !== undefined) return coverings
  // Order matters: the measured geometry goes over whatever the reader made of it, and the lists
  // cleaned here replace those of the spread.
  const design: ProjectDesign = {
    ...read.value,
    ...measured?.geometry,
    openingCoverings: coverings.value,
    photoAlignments: listOf(sent.photoAlignments).flatMap(readAlignment),
    protectionMasks: listOf(sent.protectionMasks).flatMap(readMask),
  }
  // Measured after cleaning, so entries that were dropped do not count: 500,000 characters pass,
  // 500,001 do not.
  return JSON.stringify(design).length > MAX_DESIGN_LENGTH
    ? { error: TEXT.design }
    : { value: design }
}

/** Only a whole camera is taken: half a one would keep the project from opening. */
function readAlignment(value: unknown): PhotoAlignment[] {
  // Gives a list of one or none, so that flatMap drops a bad alignment and keeps its neighbours.
  const { sourceFilename, camera, referencePoints } = fieldsOf(value)
  const { position, target, fov, roll } = fieldsOf(camera)
  if (typeof sourceFilename !== 'string' || !isVector(position) || !isVector(target)) return []
  if (!isNumber(fov)) return []
  // A point without a text id or with a bad coordinate is dropped alone; the alignment stays.
  const points = listOf(referencePoints).flatMap((entry) => {
    const { targetId, point } = fieldsOf(entry)
    return typeof targetId === 'string'
      ? readPoint(point).map((at) => ({ targetId, point: at }))
      : []
  })
  // A missing roll leaves the key out. Reference points that were never sent stay absent, whereas
  // a sent list with no usable point becomes an empty list.
  return [
    {
      sourceFilename,
      camera: { position, target, fov, ...(isNumber(roll) && { roll }) },
      ...(referencePoints !== undefined && { referencePoints: points }),
    },
  ]
}

function readMask(value: unknown): ProtectionMask[] {
  const { sourceFilename, regions } = fieldsOf(value)
  // The cut comes before the filter, so a broken region among the first ones still uses up a
  // place. Bad points go first, then regions left with fewer than three, which enclose no area.
  const read = listOf(regions)
    .slice(0, PROJECT_LIMITS.photoRegions)
    .map((region) => ({ points: listOf(fieldsOf(region).points).flatMap(readPoint) }))
    .filter(({ points }) => points.length >= 3)
  return typeof sourceFilename === 'string' && read.length > 0
    ? [{ sourceFilename, regions: read }]
    : []
}

function readPoint(value: unknown): { x: number; y: number }[] {
  const { x, y } = fieldsOf(value)
  return isNumber(x) && isNumber(y) ? [{ x, y }] : []
}

const isVector = (value: unknown): value is Vector3 =>
  Array.isArray(value) && value.length === 3 && value.every(isNumber)
