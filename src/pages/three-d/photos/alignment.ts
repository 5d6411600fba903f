// Matching the scene's camera to a photo: opening the photo behind the room's lines, turning the camera by
// hand until they lie on its edges, and keeping what was found with the project.

import { rounded } from '../../../core/numbers.ts'
import { type PhotoAlignment, PROJECT_LIMITS } from '../../../core/three-d-project/index.ts'
import type { PhotoCamera, ReferencePhoto, Vector3 } from '../../../core/three-d-project/types.ts'
import { byId } from '../../../widgets/dom.ts'
import { setText } from '../../../widgets/parts.ts'
import { isLocked, setMode } from '../activity.ts'
import { operations } from '../operations.ts'
import { endMatching, keepsPhoto } from '../photo-choice.ts'
import { edit } from '../project/record.ts'
import { onPress, unsay } from '../say.ts'
import { state } from '../state.ts'
import { alignmentOf } from './facts.ts'
import { loadPhoto } from './layer.ts'
import { previewAddress } from './preview.ts'

/**
 * The wording of `opened` does double duty: `toggleMatching` says it and `refreshAlignment` hands
 * the same string to `unsay`, so both must keep using this one constant.
 */
const TEXT = {
  open: 'Открыть совмещение на большом поле',
  close: 'Закрыть совмещение',
  capturing: 'Дождитесь подготовки снимка.',
  publishing: 'Дождитесь завершения публикации.',
  choosePhoto: 'Сначала выберите исходное фото.',
  unreadable: 'Не удалось открыть фото для совмещения.',
  notOpened: 'Не удалось открыть совмещение.',
  opened:
    'Совмещение активно: двигайте камеру мышью и ползунком угла обзора. Затем сохраните ракурс 3D и проект.',
  askToReplace:
    'Камера этого фото рассчитана по отмеченным точкам. Заменить её тем, что сейчас видно в 3D? Точки пропадут.',
  chooseView: 'Сначала выберите исходное фото и настройте 3D-ракурс.',
  saved: 'Ракурс сохранён в черновике. Нажмите «Сохранить проект», чтобы закрепить его.',
  noneSaved: 'Для этого фото ещё нет сохранённого ракурса.',
  applied: 'Сохранённый ракурс применён.',
  nothingToReset: 'Для этого фото сохранённого ракурса нет.',
  reset:
    'Сохранённый ракурс удалён из черновика. Нажмите «Сохранить проект», чтобы закрепить изменение.',
}

const say = (text: string, kind?: 'refused') => operations.say('project-photo-status', text, kind)

/**
 * The sliders speak to the scene directly and do nothing before it stands. Only the toggle waits
 * for a photo to load, so it alone is given a line and a sentence for a failure.
 */
export function wireAlignment() {
  const field = (id: string) => byId<HTMLInputElement>(id)
  const [fov, height] = [field('photo-camera-fov'), field('photo-camera-height')]
  fov.addEventListener('input', () => state.scene?.setFov(Number(fov.value)))
  height.addEventListener('input', () => state.scene?.setHeight(Number(height.value)))
  onPress('toggle-photo-overlay', toggleMatching, 'project-photo-status', TEXT.notOpened)
  onPress('save-photo-alignment', saveCamera)
  onPress('apply-photo-alignment', applyCamera)
  onPress('reset-photo-alignment', resetCamera)
}

/**
 * Takes the invitation back whenever matching is off, whichever way the mode was left.
 */
export function refreshAlignment() {
  const isMatching = state.work.mode === 'photo'
  setText(byId('toggle-photo-overlay'), isMatching ? TEXT.close : TEXT.open)
  if (!isMatching) unsay('project-photo-status', TEXT.opened)
}

// ---- The photo behind the scene ----

async function toggleMatching() {
  if (state.work.mode !== 'photo') {
    // No sentence is needed for false: `openMatching` has already spoken, or the photo it was
    // opening is no longer the chosen one.
    if (await openMatching()) say(TEXT.opened)
  } else if (!isHeld()) {
    // `endMatching` only changes the state, so the page has to be refreshed after it.
    endMatching()
    operations.refresh()
  }
}

/** Answers whether the photo lies behind the scene now; where it does not, the status line says why. */
export async function openMatching(): Promise<boolean> {
  // The lock comes before the mode: during a capture or a publication the answer is false even if
  // matching is already open.
  if (isHeld()) return false
  if (state.work.mode === 'photo') return true
  if (state.screen.photo === null) {
    say(TEXT.choosePhoto, 'refused')
    return false
  }
  // Taken before the first wait. If another photo is chosen while this one loads, the late result
  // is dropped without a word about a photo nobody looks at any more.
  const isStillChosen = keepsPhoto()
  const address = await previewAddress()
  if (!address || !isStillChosen()) return false
  const isReadable = await loadPhoto(address)
  // A capture or a publication may have begun during the load, so the lock is asked about a second
  // time.
  if (!isStillChosen() || isHeld()) return false
  if (!isReadable) {
    say(TEXT.unreadable, 'refused')
    return false
  }
  state.scene?.leaveWalk()
  // The mode changes only after the photo has loaded; every earlier return leaves it as it was.
  setMode('photo')
  operations.refresh()
  return true
}

/**
 * Not a mere question: it also writes the reason into the status line, so callers just return.
 * With both locks set, the capture is named.
 */
function isHeld(): boolean {
  if (isLocked('capture')) say(TEXT.capturing, 'refused')
  else if (isLocked('publish')) say(TEXT.publishing, 'refused')
  else return false
  return true
}

// ---- What was found ----

/** Newest first, one for each photo. Where there are too many, those of photos that are gone go first. */
export function withAlignment(
  alignments: readonly PhotoAlignment[],
  added: PhotoAlignment,
  photos: readonly ReferencePhoto[],
): PhotoAlignment[] {
  // The photo's own earlier entry goes first, so saving the same photo again doesn't push out
  // another one while there is room.
  const others = withoutAlignment(alignments, added.sourceFilename)
  if (others.length < PROJECT_LIMITS.photos) return [added, ...others]
  // Entries run from newest to oldest, so the last match is the oldest one whose photo is gone.
  const gone = others.findLastIndex(
    ({ sourceFilename }) => !photos.some(({ filename }) => filename === sourceFilename),
  )
  // Say the limit were 3, with others A, B, C, and D added. If only B's photo is gone, the result
  // is D, A, C; if none is gone, C as the oldest makes way: D, A, B.
  const dropped = gone < 0 ? others.length - 1 : gone
  return [added, ...others.filter((_one, index) => index !== dropped)]
}

const withoutAlignment = (alignments: readonly PhotoAlignment[], filename: string) =>
  alignments.filter(({ sourceFilename }) => sourceFilename !== filename)

/**
 * Changes the draft only; the project still has to be saved. `solveCamera` in calibration.ts keeps
 * its result by the same way.
 */
export function keepAlignment(alignment: PhotoAlignment) {
  const { photoAlignments } = state.design
  edit({
    photoAlignments: withAlignment(photoAlignments, alignment, state.stored.referencePhotos),
  })
}

/** Drops the clicks that led to an earlier camera: one that was turned by hand would contradict them. */
function saveCamera() {
  const { photo } = state.screen
  if (!photo || !state.scene) return say(TEXT.chooseView, 'refused')
  const hasPoints = alignmentOf(photo)?.referencePoints?.length
  if (hasPoints && !confirm(TEXT.askToReplace)) return
  // The new entry carries no `referencePoints`, and it replaces the old one whole; that is how the
  // clicks are dropped.
  keepAlignment({ sourceFilename: photo, camera: roundedCamera(state.scene.camera()) })
  say(TEXT.saved)
}

/**
 * Positions keep three decimals of a metre, so 1.23456 becomes 1.235, and the angle of view keeps
 * two. Whatever else the camera holds passes through unrounded.
 */
function roundedCamera({ position, target, fov, ...roll }: PhotoCamera): PhotoCamera {
  const toMm = (place: Vector3) => place.map((metres) => rounded(metres, 3)) as Vector3
  return { position: toMm(position), target: toMm(target), fov: rounded(fov, 2), ...roll }
}

function applyCamera() {
  if (isLocked('capture', 'publish')) return
  const alignment = alignmentOf(state.screen.photo)
  if (!alignment || !state.scene) return say(TEXT.noneSaved, 'refused')
  state.scene.leaveWalk()
  state.scene.setCamera(alignment.camera, { isCalibrated: true })
  say(TEXT.applied)
}

/**
 * Removes the entry from the draft and leaves the scene's camera where it stands. Without an entry
 * nothing is edited, so the draft doesn't change for nothing.
 */
function resetCamera() {
  const { photo } = state.screen
  if (!photo) return say(TEXT.choosePhoto, 'refused')
  if (!alignmentOf(photo)) return say(TEXT.nothingToReset)
  edit({ photoAlignments: withoutAlignment(state.design.photoAlignments, photo) })
  say(TEXT.reset)
}
