// The photo's camera from room points that somebody finds on it: chosen in a list, clicked on the photo,
// then worked out. A photo of the phone's guided walk needs fewer, since its sensors know the rest.

import {
  type CameraSolveResult,
  captureCameraHints,
  FREE_SOLVE_POINTS,
  projectPoint,
  resolveReferencePoint,
  solveCameraFromReferencePoints,
  solveCameraWithKnownParameters,
} from '../../../core/camera-solve/index.ts'
import { viewOf } from '../../../core/camera-solve/projection.ts'
import { roomHeight } from '../../../core/three-d-project/index.ts'
import type { PhotoPoint } from '../../../core/three-d-project/types.ts'
import { fieldsOf } from '../../../core/unknown-values.ts'
import { byId } from '../../../widgets/dom.ts'
import { fillSelect, setText } from '../../../widgets/parts.ts'
import { setPhotoTool } from '../activity.ts'
import { foldDrawer } from '../drawer.ts'
import { projectRoom } from '../facts.ts'
import { operations } from '../operations.ts'
import { onPress, unsay } from '../say.ts'
import { state } from '../state.ts'
import { keepAlignment, openMatching } from './alignment.ts'
import { alignmentOf, captureCaption, chosenPhoto, cornerLabels, referencePool } from './facts.ts'
import { photoAspect } from './layer.ts'
import { createNotedRows } from './noted-rows.ts'

/**
 * The smaller number holds while the phone's sensors are believed, the other one otherwise.
 * Several texts below spell out 4 instead of reading `FREE_SOLVE_POINTS`, so a change there has to
 * reach them too.
 */
const MIN_POINTS = { withSensors: 2, without: FREE_SOLVE_POINTS }
/** How many times as far as the nearest point the farthest one must be. */
const FARTHEST = 1.15

const TEXT = {
  mark: 'Отметить эталонные точки',
  stop: 'Закрыть режим эталонных точек',
  choosePhoto: 'Сначала выберите исходное фото.',
  notOpened: 'Не удалось открыть режим эталонных точек.',
  // Must depend on the minimum alone: `refreshCalibration` builds the sentence again for each
  // minimum in order to take it back.
  start: (minimum: number) =>
    `Выберите точку и кликните на неё на фото. Минимум ${minimum} разные точки, затем «Рассчитать камеру».`,
  chooseTarget: 'Сначала выберите точку комнаты в списке.',
  // Ends with a space because `countText` sets `more` or `enough` right behind it.
  marked: (count: number) => `Отмечено точек: ${count}. `,
  more: (count: number) => `Нужно ещё минимум ${count}.`,
  enough: 'Можно нажать «Рассчитать камеру» или отметить ещё точки для надёжности.',
  none: 'Точки пока не отмечены.',
  gone: 'Точка больше не найдена в текущей геометрии комнаты',
  remove: 'Убрать точку',
  clicked: '✓ ',
  hinted: 'Подсказка: ',

  expected: (corners: string) => `Ожидаемые углы: ${corners}.`,
  clickCorners: (count: string) =>
    `Отметьте ${count} разных угла, затем «Рассчитать камеру». Проверьте остальные видимые углы по контуру.`,
  atLeastFour: 'не менее 4',
  noSensors: 'Параметры камеры неполные: отметьте не менее 4 точек для обычного подбора.',
  helpWithSensors:
    'Выберите угол по букве и кликните на него на фото. Лучше брать углы далеко друг от друга; дополнительная точка помогает проверить датчики.',
  help: 'Выберите известную точку комнаты и кликните на неё на фото. Нужно не менее 4 точек; потолок вместе с полом или углами проёмов даёт надёжнее результат.',

  openFirst: 'Сначала откройте совмещение с фото.',
  fewPoints: (minimum: number, count: number) =>
    `Нужно минимум ${minimum} разные точки, отмечено ${count}.`,
  someGone: 'Часть точек больше не соответствует геометрии — уберите их и отметьте заново.',
  // The percentage comes from `percentOf` as text with one decimal: an `rmsError` of 0.0123 is
  // shown as 1.2.
  inexact: (percent: string) =>
    `Совмещение неточное (ошибка по отмеченным точкам ≈ ${percent}%). Добавьте ещё точку; для свободного подбора нужно не менее 4.`,
  solved: (count: number, percent: string, mode: string) =>
    `Камера рассчитана по ${count} точкам: ошибка по отмеченным точкам ≈ ${percent}% кадра.${mode} Проверьте остальные углы по бирюзовому контуру. Нажмите «Сохранить проект».`,
  withoutSensors: ' Датчики не совпали: использован свободный подбор.',
  equallyFar:
    ' Все точки одинаково далеки от камеры: отметьте ещё угол двери, окна или стены ближе к ней, иначе светильники на фото могут встать не на свои места.',
}

const say = (text: string, kind?: 'refused') => operations.say('reference-point-status', text, kind)
/**
 * The list element itself holds which point the next click is for; there is no copy in the state.
 */
const targetSelect = () => byId<HTMLSelectElement>('reference-point-target')

/**
 * Filled by `wireCalibration`, which therefore has to run before the first `refreshCalibration`.
 */
let showList: ReturnType<typeof createNotedRows>
/** The point that was taken from the list by hand, perhaps to be clicked anew: no redraw may replace it. */
let takenTarget = ''

export function wireCalibration() {
  const removeButton = { text: '×', title: TEXT.remove, press: removePoint }
  showList = createNotedRows(byId('reference-point-list'), removeButton)
  // The browser sends `change` for a choice made by the user, not for a value set by code. So the
  // selections made in `refreshTargets` and `undoPoint` never count as taken by hand.
  targetSelect().addEventListener('change', () => {
    takenTarget = targetSelect().value
    if (state.work.photoTool === 'points') foldDrawer(true)
  })
  onPress('toggle-reference-points', togglePoints, 'reference-point-status', TEXT.notOpened)
  onPress('undo-reference-point', undoPoint)
  onPress('solve-reference-camera', solveCamera, 'reference-point-status')
}

export function refreshCalibration() {
  const isMarking = state.work.photoTool === 'points'
  setText(byId('toggle-reference-points'), isMarking ? TEXT.stop : TEXT.mark)
  // Both sentences are taken back, since the minimum may have changed after one of them was said.
  if (!isMarking)
    unsay('reference-point-status', ...Object.values(MIN_POINTS).map((count) => TEXT.start(count)))
  refreshHints()
  refreshTargets()
  const pool = referencePool()
  // A point that the room no longer has keeps its row under a substitute title, so that it can
  // still be removed.
  const rows = state.screen.referencePoints.map(({ targetId }) => ({
    id: targetId,
    title: resolveReferencePoint(pool, targetId)?.label ?? TEXT.gone,
  }))
  showList(rows, TEXT.none)
}

/** What the phone knew when it took the chosen photo, and how many points that leaves to click. */
function captureInfo() {
  const photo = chosenPhoto()
  const { contour } = state.design
  const room = { roomSpec: state.stored.roomSpec, contour, height: roomHeight(projectRoom()) }
  // Null for a photo without capture data, and possibly for one with it: then `refreshHints` says
  // that the parameters are incomplete.
  const hints = photo?.capture ? captureCameraHints(photo.capture, room) : null
  // `solveCamera` notes the photo there when a solve with its sensors fails. From then on the
  // larger minimum applies to it, though the hints themselves remain.
  const isTrusted = hints && photo?.filename !== state.screen.photoWithoutSensors
  return { photo, room, hints, minimum: MIN_POINTS[isTrusted ? 'withSensors' : 'without'] }
}

function refreshHints() {
  const { photo, hints, minimum } = captureInfo()
  const hint = byId('reference-capture-hint')
  hint.classList.toggle('is-hidden', !photo?.capture)
  setText(byId('reference-point-help'), hints ? TEXT.helpWithSensors : TEXT.help)
  // The help above is set for every photo; the hint below only makes sense for one with capture
  // data.
  if (!photo?.capture) return
  const corners = cornerLabels(fieldsOf(photo.capture.target).expectedVisibleVertexIds)
  const count = minimum === MIN_POINTS.withSensors ? '2–4' : TEXT.atLeastFour
  const parts = [
    captureCaption(photo),
    corners.length > 0 ? TEXT.expected(corners.join(', ')) : '',
    hints ? TEXT.clickCorners(count) : TEXT.noSensors,
  ]
  setText(hint, parts.filter(Boolean).join(' '))
}

/** What the photo should show comes first; the next point without a click is chosen. */
function refreshTargets() {
  const select = targetSelect()
  const hinted = captureInfo().hints?.targetIds ?? []
  const isClicked = (id: string) =>
    state.screen.referencePoints.some(({ targetId }) => targetId === id)
  const pool = referencePool()
  // Two passes over the same pool put the hinted points first and keep the pool's order within
  // both groups.
  const points = [
    ...pool.filter(({ id }) => hinted.includes(id)),
    ...pool.filter(({ id }) => !hinted.includes(id)),
  ]
  // What the list showed for another photo, or for none, was not chosen for this one.
  const photo = state.screen.photo ?? ''
  // The list remembers its photo in its own data attribute. On the very first run the attribute is
  // missing and differs even from the empty string, so nothing is carried over.
  const isSamePhoto = select.dataset.photo === photo
  const kept = isSamePhoto ? select.value : ''
  if (!isSamePhoto) takenTarget = ''
  select.dataset.photo = photo
  // A selected point stays selected while it has no click, or if it was taken by hand to be
  // clicked anew.
  const chosen = points.find(({ id }) => id === kept && (!isClicked(id) || id === takenTarget))
  // With A, B and C in the list and A just clicked, B comes next. Once all have a click, the
  // choice falls back to A.
  const next = chosen ?? points.find(({ id }) => !isClicked(id)) ?? points[0]
  fillSelect(
    select,
    points.map(({ id, label }) => ({
      value: id,
      text: `${isClicked(id) ? TEXT.clicked : ''}${hinted.includes(id) ? TEXT.hinted : ''}${label}`,
    })),
  )
  // Set after the options have been replaced, since a value can only select an option that exists.
  // With no points it is empty, and `addReferencePoint` then refuses the click.
  select.value = next?.id ?? ''
}

// ---- Clicks ----

async function togglePoints() {
  if (state.work.photoTool === 'points') {
    // Only the tool is put away; the clicks stay on the screen's state.
    setPhotoTool(null)
    return operations.refresh()
  }
  if (!state.screen.photo) return say(TEXT.choosePhoto, 'refused')
  // `openMatching` explains a refusal itself. Nothing has been changed up to here, so giving up
  // needs no tidying.
  if (!(await openMatching())) return
  // An earlier camera is refined, not begun anew.
  state.screen.referencePoints = [...(alignmentOf(state.screen.photo)?.referencePoints ?? [])]
  state.screen.maskRegion = []
  // Set before the refresh and the sentence: while no points are being marked,
  // `refreshCalibration` takes the start sentence back.
  setPhotoTool('points')
  operations.refresh()
  say(TEXT.start(captureInfo().minimum))
}

/** A second click on the same point corrects the first. */
export function addReferencePoint(point: PhotoPoint) {
  const targetId = targetSelect().value
  if (!targetId) return say(TEXT.chooseTarget, 'refused')
  // Has to be cleared before `setPoints`, whose redraw would otherwise hold the list on the point
  // just clicked instead of moving to the next one.
  takenTarget = ''
  // A corrected point moves to the end, so undo takes it back first. Its earlier position on the
  // photo is not kept.
  const others = state.screen.referencePoints.filter((other) => other.targetId !== targetId)
  setPoints([...others, { targetId, point }])
  // Comes after `setPoints`, because the sentence counts what is in the state.
  say(countText())
  foldDrawer(false)
}

function countText(): string {
  const { length } = state.screen.referencePoints
  // With a minimum of 2, one click leaves 1 missing and asks for one more; from the second click
  // on, the sentence says that it is enough.
  const missing = captureInfo().minimum - length
  return TEXT.marked(length) + (missing > 0 ? TEXT.more(missing) : TEXT.enough)
}

/** The next click is for the same point, unless another has been taken from the list since. */
function undoPoint() {
  const last = state.screen.referencePoints.at(-1)
  if (!last) return
  const select = targetSelect()
  // After clicks on A and B the list stands at C. Undo sets it back to B first; once B's click is
  // gone, the redraw keeps B because it is selected and unclicked. A point taken by hand stays
  // selected instead.
  if (select.value !== takenTarget) select.value = last.targetId
  removePoint(last.targetId)
}

function removePoint(id: string) {
  // Must come before the change: `countText` has to produce the sentence with the old count, or it
  // would not match the one in the line.
  unsay('reference-point-status', countText())
  setPoints(state.screen.referencePoints.filter(({ targetId }) => targetId !== id))
}

/**
 * Every change of the clicks goes through here, so list, hints and picture follow at once. The
 * draft is untouched until `solveCamera` succeeds.
 */
function setPoints(points: typeof state.screen.referencePoints) {
  state.screen.referencePoints = points
  refreshCalibration()
  operations.frame()
}

// ---- The camera ----

const percentOf = (result: CameraSolveResult) =>
  ((result.camera ? result.rmsError : 0) * 100).toFixed(1)

function solveCamera() {
  const { photo, hints, room, minimum } = captureInfo()
  const { referencePoints: clicks } = state.screen
  const aspect = photoAspect()
  if (!photo || !state.scene || !aspect) return say(TEXT.openFirst, 'refused')
  if (clicks.length < minimum) return say(TEXT.fewPoints(minimum, clicks.length), 'refused')
  const pool = referencePool()
  // Looks each click's point up in the room as it is now. A point that is gone yields no pair,
  // which the comparison of lengths below turns into a refusal rather than a solve with fewer
  // points than were marked.
  const correspondences = clicks.flatMap(({ targetId, point }) => {
    const world = resolveReferencePoint(pool, targetId)
    return world ? [{ world, photo: point }] : []
  })
  if (correspondences.length < clicks.length) return say(TEXT.someGone, 'refused')

  // A camera already kept for this photo is passed along as a start. Without one the key is left
  // out of the task entirely.
  const seedCamera = alignmentOf(photo.filename)?.camera
  const task = { ...room, correspondences, aspect, ...(seedCamera && { seedCamera }) }
  const result = hints
    ? solveCameraWithKnownParameters({ ...task, capture: photo.capture })
    : solveCameraFromReferencePoints(task)
  // With sensor hints a camera that did not converge is refused as well; without them, convergence
  // is not asked for.
  if (!result.camera || result.error || (hints && !result.converged)) {
    // Raises the minimum for the next attempt on this photo, and the redrawn hint asks for the
    // larger number at once. The clicks stay, so only the missing ones have to be added.
    if (hints) state.screen.photoWithoutSensors = photo.filename
    refreshHints()
    return say(result.error || TEXT.inexact(percentOf(result)), 'refused')
  }
  state.scene.setCamera(result.camera, { isCalibrated: true })
  // Keeps the clicks beside the camera, so that marking can later go on from them. The points are
  // copied, so the draft doesn't share them with the screen's state.
  keepAlignment({
    sourceFilename: photo.filename,
    camera: result.camera,
    referencePoints: clicks.map(({ targetId, point }) => ({ targetId, point: { ...point } })),
  })
  const mode = hints && result.mode === 'free' ? TEXT.withoutSensors : ''
  const view = viewOf(result.camera, aspect)
  // Measures how far each clicked point lies from the camera just found.
  const depths = correspondences.map(({ world }) => projectPoint(view, world).depth)
  // From near by through a wide lens, such points look the same as from afar through a narrow one.
  const areEquallyFar = Math.max(...depths) < FARTHEST * Math.min(...depths)
  // Depths of 4.0 and 4.4 count as equally far, since 4.4 is below 4.0 × 1.15 = 4.6; with 5.0 they
  // would not. In mode `known` the warning is left out. It is only added to the success message:
  // the camera has been kept by then.
  const doubt = result.mode !== 'known' && areEquallyFar ? TEXT.equallyFar : ''
  say(TEXT.solved(clicks.length, percentOf(result), mode) + doubt)
}
