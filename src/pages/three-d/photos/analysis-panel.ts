// What was recognised on the photos, and the buttons that take it into the room. When the room is no longer
// the one that was analysed, the panel says so and its buttons rest.

import type { FurnitureProposal } from '../../../core/furniture-plan/types.ts'
import type { PhotoAnalysis } from '../../../core/three-d-project/types.ts'
import { byId, el } from '../../../widgets/dom.ts'
import { actionButton, dotted } from '../../../widgets/parts.ts'
import { operations } from '../operations.ts'
import { onPress } from '../say.ts'
import { state } from '../state.ts'
import { analyzeProjectPhotos, loadAnalysisModels } from './analysis.ts'
import { refreshFurnitureTable, wireFurnitureTable } from './furniture-table.ts'
import { isOnPlan, labelOf, matchesPlan, STALE_ANALYSIS_MESSAGE } from './suggested-items.ts'
import { addAllSuggestions, addSuggestion, suggestedRoom } from './suggestions.ts'

/**
 * Only these two levels have a word of their own; `TEXT.confidence` turns any other value, and a
 * missing one, into «низкая».
 */
const CONFIDENCE: Record<string, string> = { high: 'высокая', medium: 'средняя' }

const TEXT = {
  failed: 'Не удалось провести анализ фото.',
  corrected: 'Список с ручными поправками',
  draft: 'Черновик анализа',
  onPlan: ' по плану комнаты',
  confidence: (value?: string) => `${CONFIDENCE[value ?? ''] ?? 'низкая'} уверенность`,
  check: 'Сверьте контур и размеры с замером.',
  // An empty model name leaves the brackets out altogether.
  atWalls: (model: string) =>
    `Что модель${model && ` (${model})`} увидела у стен — слева направо, если стоять лицом к стене:`,
  noWall: 'без стены',
  freeStanding: 'Без стены: ',
  wall: (label: string) => `Стена ${label}: `,
  nothing: 'Уверенно распознанных предметов нет. Добавьте их вручную.',
  addAll: 'Добавить все',
  replace: 'Заменить мебель распознанной',
  askToReplace: 'Убрать из комнаты всю мебель и поставить распознанную?',
  atWall: (label: string) => `у стены ${label}`,
  noPlace: 'Не помещается',
  add: 'Добавить в черновик',
}

/**
 * Must run before the first `refreshAnalysis`. A refresh that doesn't find this container still
 * notes its content as shown, and would not draw it the next time.
 */
export function wireAnalysis() {
  byId('photo-analysis').append(el('div', { className: 'photo-analysis__result' }))
  wireFurnitureTable()
  onPress('analyze-project-photos', analyse, 'project-photo-status', TEXT.failed)
}

/**
 * The promise is handed back because `analyzeProjectPhotos` reports its refusals by throwing.
 */
function analyse() {
  operations.say('project-photo-status', '')
  return analyzeProjectPhotos()
}

/**
 * The stored project for which the models were last asked. It is compared by identity, so a new
 * object in `state.stored` leads to one more request.
 */
let answered: typeof state.stored | null = null
/**
 * What the panel last drew: the object for a quick comparison, its text for one by content.
 */
let shown: { analysis: PhotoAnalysis | undefined; text: string; isStale: boolean } | null = null

/** Runs after each edit, since a moved wall makes the furniture's places worthless. */
export function refreshAnalysis() {
  // Stands before the early return below, so the table is refreshed on every call, even when the
  // analysis is unchanged.
  refreshFurnitureTable()
  // Not after each edit: a service that refuses would be asked with every key.
  if (answered !== state.stored) void loadAnalysisModels()
  answered = state.stored
  const { photoAnalysis: analysis } = state.stored
  // Judged against the room as it is now, so an edit can make an analysis stale and a later one
  // can make it valid again. Without an analysis nothing is stale.
  const isStale = analysis !== undefined && !matchesPlan(analysis, suggestedRoom())
  // The usual way out after an edit; it spares turning the whole analysis into text each time.
  if (shown?.analysis === analysis && shown?.isStale === isStale) return
  // `JSON.stringify(undefined)` gives no string, hence the null.
  const text = JSON.stringify(analysis ?? null)
  // Each answer of the service brings the analysis anew; the same text must not be read aloud again.
  const isSame = shown?.text === text && shown.isStale === isStale
  // Noted even when the text is the same, so that the next call with this object leaves by the
  // quick comparison.
  shown = { analysis, text, isStale }
  if (!isSame)
    byId('photo-analysis')
      .querySelector('.photo-analysis__result')
      ?.replaceChildren(...(analysis ? describe(analysis, isStale) : []))
}

function describe(analysis: PhotoAnalysis, isStale: boolean): Node[] {
  const { editedAt, confidence, roomNote, furniture = [] } = analysis
  const origin = `${editedAt ? TEXT.corrected : TEXT.draft}${isOnPlan(analysis) ? TEXT.onPlan : ''}`
  return [
    el('p', {}, `${origin} (${TEXT.confidence(confidence)}): ${roomNote || TEXT.check}`),
    ...describeWalls(analysis),
    ...(furniture.length === 0 ? [el('p', {}, TEXT.nothing)] : []),
    ...(furniture.length > 0 ? describeFurniture(analysis, isStale) : []),
  ]
}

function describeWalls({ walls = [], model }: PhotoAnalysis): Node[] {
  if (walls.length === 0) return []
  // `TEXT.noWall` is compared with the wall named in the data, so it is more than wording: changed
  // here alone, such entries would be headed as a wall.
  const entries = walls.map(({ wall, text }) =>
    el('li', {}, el('b', {}, wall === TEXT.noWall ? TEXT.freeStanding : TEXT.wall(wall)), text),
  )
  return [
    el('p', {}, TEXT.atWalls(model ?? '')),
    el('ul', { className: 'photo-analysis__walls' }, ...entries),
  ]
}

/**
 * Reads `analysis.furniture` without a default; `describe` calls it only when the list has
 * entries.
 */
function describeFurniture(analysis: PhotoAnalysis, isStale: boolean): Node[] {
  const rows = analysis.furniture.map((proposal) => describeProposal(proposal, isStale))
  // A stale list stays readable, but its rows' buttons are disabled and the two buttons for the
  // whole list are left out.
  if (isStale)
    return [el('p', { className: 'photo-analysis__stale' }, STALE_ANALYSIS_MESSAGE), ...rows]
  if (!isOnPlan(analysis)) return rows
  const addButton = actionButton(TEXT.addAll, 'secondary-button')
  const replaceButton = actionButton(TEXT.replace, 'secondary-button')
  // The arrow keeps the click event from arriving as the options of `addAllSuggestions`.
  addButton.addEventListener('click', () => addAllSuggestions())
  replaceButton.addEventListener('click', replaceFurniture)
  return [el('div', { className: 'photo-analysis__buttons' }, addButton, replaceButton), ...rows]
}

function replaceFurniture() {
  // Obstacles of type `box` don't count as furniture here: a room with nothing else is filled
  // without a question.
  const hasFurniture = state.design.obstacles.some(({ type }) => type !== 'box')
  if (!hasFurniture || confirm(TEXT.askToReplace)) addAllSuggestions({ replace: true })
}

function describeProposal(proposal: FurnitureProposal, isStale: boolean): HTMLElement {
  const { wall, confidence, note, fits, reason, placementWarning, sizeWarning } = proposal
  // Only an explicit false refuses; a proposal that says nothing about fitting can be added.
  const isRefused = fits === false
  const parts = [
    labelOf(proposal),
    wall && TEXT.atWall(wall),
    TEXT.confidence(confidence),
    note,
    reason,
    placementWarning || sizeWarning,
  ]
  const button = actionButton(isRefused ? TEXT.noPlace : TEXT.add, 'secondary-button')
  // A stale row keeps the wording of its button, since that depends on the fit alone. The click
  // handler needs no check of its own, because a disabled button sends no click.
  button.disabled = isRefused || isStale
  button.addEventListener('click', () => addSuggestion(proposal))
  const text = el('span', {}, dotted(...parts))
  return el('div', { className: 'photo-analysis__item' }, text, button)
}
