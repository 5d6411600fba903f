// Regions of a photo that a picture by AI must leave as they are: outlined by clicks, kept with the project.

import {
  type PhotoPoint,
  PROJECT_LIMITS,
  type ProtectionMask,
} from '../../../core/three-d-project/index.ts'
import { byId } from '../../../widgets/dom.ts'
import { setText } from '../../../widgets/parts.ts'
import { setPhotoTool } from '../activity.ts'
import { foldDrawer } from '../drawer.ts'
import { operations } from '../operations.ts'
import { edit } from '../project/record.ts'
import { onPress, unsay } from '../say.ts'
import { state } from '../state.ts'
import { openMatching } from './alignment.ts'
import { regionsOf } from './facts.ts'
import { createNotedRows } from './noted-rows.ts'

const MIN_POINTS = 3

const TEXT = {
  mark: 'Отметить защищённую зону',
  stop: 'Закрыть режим маски',
  choosePhoto: 'Сначала выберите исходное фото.',
  notOpened: 'Не удалось открыть режим маски.',
  help: 'Кликайте по контуру препятствия или зоны на фото. Минимум 3 точки, затем «Завершить область».',
  fewPoints: 'Нужно минимум 3 точки для области.',
  manyRegions: 'Для одного фото можно отметить до 6 областей.',
  added: 'Область добавлена в черновик. Нажмите «Сохранить проект», чтобы закрепить её.',
  noPhoto: 'Выберите исходное фото, чтобы отметить защищённые зоны.',
  none: 'Защищённые зоны для этого фото не отмечены.',
  region: (number: number, points: number) => `Область ${number} · ${points} точек`,
  remove: 'Удалить область',
}

const say = (text: string, kind?: 'refused') => operations.say('project-photo-status', text, kind)

/**
 * Set once by wireMasks; refreshMasks calls it, so the wiring has to run before the first refresh.
 */
let showList: ReturnType<typeof createNotedRows>

export function wireMasks() {
  const removeButton = { text: '×', title: TEXT.remove, press: removeRegion }
  showList = createNotedRows(byId('protection-mask-list'), removeButton)
  onPress('toggle-protection-mask', toggleMasks, 'project-photo-status', TEXT.notOpened)
  onPress('undo-protection-mask-point', undoPoint)
  onPress('finish-protection-mask-region', finishRegion)
}

/**
 * Redraws the button and the list from the shared state alone, so it can run after whichever
 * change of photo, tool or regions.
 */
export function refreshMasks() {
  const { photo } = state.screen
  const isMarking = state.work.photoTool === 'mask'
  setText(byId('toggle-protection-mask'), isMarking ? TEXT.stop : TEXT.mark)
  if (!isMarking) unsay('project-photo-status', TEXT.help)
  // A row's id is the region's position in the photo's list, while its title counts from 1: the
  // region at index 0 reads as number 1. removeRegion relies on these ids matching the current
  // order.
  const rows = regionsOf(photo).map(({ points }, index) => ({
    id: String(index),
    title: TEXT.region(index + 1, points.length),
  }))
  showList(rows, photo ? TEXT.none : TEXT.noPhoto)
}

/**
 * Marking begins only after openMatching has answered with a truthy value; otherwise the tool and
 * a begun outline stay as they were. The outline is emptied before the tool is set, so points from
 * an earlier attempt never join the new region.
 */
async function toggleMasks() {
  if (state.work.photoTool === 'mask') return stopMasks()
  if (!state.screen.photo) return say(TEXT.choosePhoto, 'refused')
  if (!(await openMatching())) return
  state.screen.maskRegion = []
  setPhotoTool('mask')
  operations.refresh()
  say(TEXT.help)
  foldDrawer(true)
}

/** A region that was begun is lost. */
function stopMasks() {
  state.screen.maskRegion = []
  setPhotoTool(null)
  operations.refresh()
}

/**
 * Each point makes a new array instead of growing the old one, so an outline that was already
 * handed over to the design can't change afterwards.
 */
export function addRegionPoint(point: PhotoPoint) {
  state.screen.maskRegion = [...state.screen.maskRegion, point]
  operations.frame()
}

function undoPoint() {
  state.screen.maskRegion = state.screen.maskRegion.slice(0, -1)
  operations.frame()
}

/**
 * A refusal returns before the outline is emptied, so the points stay and can be added to. Success
 * leaves the mask tool on, and the next clicks outline another region.
 */
function finishRegion() {
  const { photo, maskRegion: points } = state.screen
  const regions = regionsOf(photo)
  if (points.length < MIN_POINTS) return say(TEXT.fewPoints, 'refused')
  if (regions.length >= PROJECT_LIMITS.photoRegions) return say(TEXT.manyRegions, 'refused')
  state.screen.maskRegion = []
  changeRegions([...regions, { points }])
  say(TEXT.added)
}

/**
 * Removes by position: with three regions, id "1" keeps the first and the third, and the third
 * then becomes index 1. The rows must therefore be shown anew before another removal.
 */
const removeRegion = (id: string) =>
  changeRegions(regionsOf(state.screen.photo).filter((_region, index) => index !== Number(id)))

/**
 * Replaces all regions of the chosen photo at once and leaves the masks of other photos untouched.
 * When the last region goes, the photo's whole mask goes too, so no mask with an empty list is
 * written here.
 */
function changeRegions(regions: ProtectionMask['regions']) {
  const { photo: sourceFilename } = state.screen
  if (!sourceFilename) return
  const others = state.design.protectionMasks.filter(
    (mask) => mask.sourceFilename !== sourceFilename,
  )
  const own = regions.length > 0 ? [{ sourceFilename, regions }] : []
  edit({ protectionMasks: [...others, ...own] })
}
