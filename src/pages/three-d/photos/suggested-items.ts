// What becomes of recognised furniture when an employee takes it into the room: each piece must fit there
// as the room is now, and whatever stays out is named with a reason. Knows no page.

import {
  type AnalysisPlan,
  type FurnitureProposal,
  keepsPassagesClear,
  planFingerprint,
} from '../../../core/furniture-plan/index.ts'
import { FURNITURE_LABELS, type ProjectItem } from '../../../core/furniture-shapes/index.ts'
import { toHundredth } from '../../../core/numbers.ts'
import {
  contourBounds,
  itemFitsRoom,
  type NewId,
  normaliseClientObstacle,
  overlapsOtherItem,
  type PhotoAnalysis,
  PROJECT_LIMITS,
  type ProjectRoom,
  roomHeight,
} from '../../../core/three-d-project/index.ts'
import { type Checked, fieldsOf, listOf } from '../../../core/unknown-values.ts'

const { obstacles: MAX_ITEMS } = PROJECT_LIMITS
/**
 * Two measures this close, in metres, count as the same; used for analyses that have no
 * fingerprint.
 */
const SAME_PLACE_M = 0.006

const TEXT = {
  full: `В проекте можно сохранить до ${MAX_ITEMS} предметов. Удалите лишние, чтобы добавить этот.`,
  outside:
    'Черновой предмет не поместился в текущий контур. Уточните контур или добавьте его вручную.',
  overlaps: 'Черновой предмет пересекается с уже добавленной мебелью. Уточните его вручную.',
  passage:
    'Черновой предмет вместе с уже стоящей мебелью перекрыл бы проход к двери или балкону. Уточните его вручную.',

  emptied: 'Список пуст: мебель убрана из черновика. Сохраните проект.',
  nothing: 'Нет предметов, которые помещаются в комнату.',
  noneStands:
    'Ни один распознанный предмет не встал в комнату (контур, препятствия или пересечения). Прежняя мебель оставлена без изменений.',
  noPlace: 'не помещается',
  inTheWay: 'пересечение, проход или контур текущего проекта',
  replaced: 'Мебель заменена распознанной',
  added: 'Добавлено предметов',
  // Counts only candidates that were tried and refused. Pieces already marked as unfit are named
  // in the failures, but not counted here.
  skipped: (count: number) => `, не поставлено (пересечения, проходы или не помещаются): ${count}`,
  overLimit: (count: number) => `, не добавлено из-за лимита ${MAX_ITEMS} предметов: ${count}`,
  check: '. Проверьте и нажмите «Сохранить проект».',
  failures: (list: string) => ` Не поставлено: ${list}.`,
}

export const STALE_ANALYSIS_MESSAGE =
  'Замер изменился после анализа — нажмите «Проанализировать фото» ещё раз.'

/** The project's room, and its plan with lettered walls. */
export interface SuggestedRoom {
  room: ProjectRoom
  plan: AnalysisPlan
}

/** Older analyses knew no plan: their pieces are shares of the room's size. */
export const isOnPlan = ({ mode }: { mode: string }) => mode === 'plan'

/**
 * An empty label falls through as well as a missing one; a type without a caption is shown as it
 * is.
 */
export const labelOf = ({ label, type }: FurnitureProposal): string =>
  label || FURNITURE_LABELS[type] || type

/** Whether the room is still the one that the furniture was placed in. */
export function matchesPlan(analysis: PhotoAnalysis, { room, plan }: SuggestedRoom): boolean {
  // Comes first, because pieces given as shares adapt to whatever the room is now and can't go
  // stale.
  if (!isOnPlan(analysis)) return true
  if (analysis.planFingerprint) return analysis.planFingerprint === planFingerprint(plan)
  // The stored contour is read as unknown data: a corner without a numeric x or z is near nothing,
  // so it makes the analysis stale instead of throwing.
  const analysed = listOf(analysis.planContour).map(fieldsOf)
  const isNear = (one: unknown, other: number) =>
    typeof one === 'number' && Math.abs(one - other) <= SAME_PLACE_M
  // Corners are compared by position in the list, so the same outline begun at another corner does
  // not match.
  return (
    analysed.length === room.contour.length &&
    isNear(analysis.planHeight, roomHeight(room)) &&
    room.contour.every(
      ({ x, z }, index) => isNear(analysed[index]?.x, x) && isNear(analysed[index]?.z, z),
    )
  )
}

/**
 * Decides by the placement of the piece itself, not by the mode of the analysis. Both forms go
 * through the same normalising, which also gives the new id.
 */
export function suggestedItem(
  proposal: FurnitureProposal,
  room: ProjectRoom,
  newId: NewId,
): ProjectItem {
  const { type, x, z, width, depth, height, rotationY, color, elevation, topColor } = proposal
  const item =
    proposal.placement === 'plan'
      ? { type, x, z, width, depth, height, rotationY, color, elevation, topColor }
      : { type, ...sharesOfRoom(proposal, room) }
  return normaliseClientObstacle(item, newId)
}

/**
 * Turns shares into metres within the box around the contour; for a room that isn't a rectangle
 * the result may lie outside the walls, and the fit check has to catch it.
 */
function sharesOfRoom(proposal: object, room: ProjectRoom) {
  const share = (name: string) => Number(fieldsOf(proposal)[name])
  const { minX, maxX, minZ, maxZ } = contourBounds(room.contour)
  const [roomWidth, roomLength, tallest] = [maxX - minX, maxZ - minZ, roomHeight(room)]
  // Keeps a side between 0.35 m and 85% of the room: along 5 m, a share of 0.01 gives 0.35 and a
  // share of 1 gives 4.25. The lower bound wins in a very small room.
  const side = (size: number, part: number) => Math.max(0.35, Math.min(0.85 * size, size * part))
  const width = side(roomWidth, share('widthRatio'))
  const depth = side(roomLength, share('depthRatio'))
  // Position shares run from -1 to 1, with 0 in the middle. They spread over the space left beside
  // the piece, so at either end it touches the wall of the bounding box and doesn't pass it.
  return {
    x: (minX + maxX) / 2 + (share('xRatio') * (roomWidth - width)) / 2,
    z: (minZ + maxZ) / 2 + (share('zRatio') * (roomLength - depth)) / 2,
    width: toHundredth(width),
    depth: toHundredth(depth),
    height: toHundredth(Math.max(0.3, Math.min(tallest, tallest * share('heightRatio')))),
  }
}

/** The piece as it may stand beside what is there already. */
export function placeSuggestion(
  proposal: FurnitureProposal,
  analysis: PhotoAnalysis,
  { room, plan }: SuggestedRoom,
  newId: NewId,
): Checked<ProjectItem> {
  // The order decides which reason is told. A stale analysis comes first, as the places in it mean
  // nothing in another room.
  if (!matchesPlan(analysis, { room, plan })) return { error: STALE_ANALYSIS_MESSAGE }
  if (room.obstacles.length >= MAX_ITEMS) return { error: TEXT.full }
  const item = suggestedItem(proposal, room, newId)
  if (!itemFitsRoom(room, item)) return { error: TEXT.outside }
  if (overlapsOtherItem(room, item)) return { error: TEXT.overlaps }
  // Ceiling boxes block no passage, so they are left out here, though they do count towards the
  // limit and the overlap check above.
  const furniture = room.obstacles.filter(({ type }) => type !== 'box')
  // The passage check is skipped for older analyses, which were not made on a plan.
  const isClear = !isOnPlan(analysis) || keepsPassagesClear(item, furniture, plan)
  return isClear ? { value: item } : { error: TEXT.passage }
}

export interface Outcome {
  /** Null: the room stays as it is. */
  obstacles: ProjectItem[] | null
  text: string
}

/** All that find a place, beside the present furniture or instead of it. Ceiling boxes always stay. */
export function placeSuggestions(
  analysis: PhotoAnalysis,
  { room, plan }: SuggestedRoom,
  { replace, newId }: { replace: boolean; newId: NewId },
): Outcome {
  if (!matchesPlan(analysis, { room, plan })) return unchanged(STALE_ANALYSIS_MESSAGE)
  const proposals = listOf(analysis.furniture) as FurnitureProposal[]
  // Only an explicit false rules a piece out; one without the mark is tried like the rest.
  const candidates = proposals.filter(({ fits }) => fits !== false)
  const boxes = room.obstacles.filter(({ type }) => type === 'box')
  // Clearing the room needs a list of items that is there and empty. A missing list, or one whose
  // pieces all fail to fit, leaves the furniture alone.
  if (candidates.length === 0)
    return replace && analysis.items?.length === 0
      ? { obstacles: boxes, text: TEXT.emptied }
      : unchanged(TEXT.nothing)

  const failures = proposals
    .filter(({ fits }) => fits === false)
    .map((proposal) => `${labelOf(proposal)}: ${proposal.reason || TEXT.noPlace}`)
  // When replacing, the old furniture is gone before the first check, so new pieces may stand in
  // its place.
  let obstacles = replace ? boxes : room.obstacles
  let [added, overLimit] = [0, 0]
  for (const proposal of candidates) {
    // Goes on instead of stopping, so that every piece left over is counted for the message.
    if (obstacles.length >= MAX_ITEMS) {
      overLimit += 1
      continue
    }
    // Each piece is checked against those placed before it, so of two that overlap the earlier one
    // in the list wins.
    const now = { room: { ...room, obstacles }, plan }
    const { value: item } = placeSuggestion(proposal, analysis, now, newId)
    // Makes a new array each time: the first one may be the room's own list, which must not
    // change.
    if (item) obstacles = [...obstacles, item]
    if (item) added += 1
    else failures.push(`${labelOf(proposal)}: ${TEXT.inTheWay}`)
  }
  // Without this, a replacement in which nothing fits would empty the room. Adding needs no such
  // guard, as it ends in null below and reports zero added.
  if (replace && added === 0) return unchanged(TEXT.noneStands)
  // Four candidates with two added and one over the limit leave one skipped.
  const skipped = candidates.length - added - overLimit
  const text = [
    `${replace ? TEXT.replaced : TEXT.added}: ${added}`,
    skipped > 0 ? TEXT.skipped(skipped) : '',
    overLimit > 0 ? TEXT.overLimit(overLimit) : '',
    TEXT.check,
    failures.length > 0 ? TEXT.failures(failures.map(withoutStop).join('; ')) : '',
  ].join('')
  // The text is told in either case; null keeps the caller from making an edit that changes
  // nothing.
  return { obstacles: added > 0 ? obstacles : null, text }
}

const unchanged = (text: string): Outcome => ({ obstacles: null, text })

/**
 * Reasons may end in a full stop, while the joined list puts its own at the end.
 */
const withoutStop = (text: string) => text.replace(/\.$/, '')
