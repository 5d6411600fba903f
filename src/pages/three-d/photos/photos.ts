// The list of the project's photos: what each shows, and which of them is being worked on. Every change goes
// to the service at once.

import { photoViewCaption } from '../../../core/furniture-plan/index.ts'
import { PROJECT_LIMITS } from '../../../core/three-d-project/index.ts'
import type { PhotoView, ReferencePhoto } from '../../../core/three-d-project/types.ts'
import { byId, el } from '../../../widgets/dom.ts'
import { createKeptList } from '../../../widgets/kept-list.ts'
import { actionButton, type Choice, dotted, fillSelect, setText } from '../../../widgets/parts.ts'
import { dayOf } from '../facts.ts'
import { operations } from '../operations.ts'
import { change } from '../project/versions.ts'
import { onPress, report } from '../say.ts'
import { isAuthenticated, requestChange } from '../service.ts'
import { state } from '../state.ts'
import { analysisPlan, captureCaption } from './facts.ts'
import { photoAddress, photoPath } from './pictures.ts'
import { removeStored } from './removing.ts'
import { uploadPhotos } from './uploading.ts'
import { photoViewFromValue, photoViewValue, viewChoices } from './views.ts'

const TEXT = {
  photo: (number: number) => `Фото ${number}`,
  choose: 'Выберите фото',
  addFirst: 'Сначала добавьте фото',
  none: 'Фото пока не добавлены.',
  enlarge: 'Показать фото крупно',
  added: (day: string) => `добавлено ${day}`,
  warning: (text: string) => `⚠ ${text}`,
  viewName: 'Что на фото',
  view: 'Что на фото: какую стену оно показывает или из какого угла снято. По этой подсказке анализ ставит мебель к нужным стенам.',
  remove: 'Убрать',

  notAdded: 'Не удалось добавить фото.',
  notRemoved: 'Не удалось убрать фото.',
  left: (count: number) => `Осталось фото: ${count}.`,
  saveFirst: 'Сначала сохраните проект.',
  viewNotSaved: 'Не удалось сохранить подсказку.',
  viewSaved: (caption: string) =>
    `Подсказка сохранена: ${caption}. Запустите «Проанализировать фото» заново.`,
  viewRemoved: 'Подсказка убрана.',
}

const LINE = 'project-photo-status'
/** How often a small picture is asked for before it waits for the connection to come back. */
const TRIES = 3
const ASK_AGAIN_MS = 5000

const sourceSelect = () => byId<HTMLSelectElement>('photo-render-source')

/**
 * What one row and one option of the chooser are made of. The name comes from the place in the
 * list, so it changes when an earlier photo is removed; the file name is what identifies a photo.
 */
interface Entry {
  photo: ReferencePhoto
  name: string
  views: Choice[]
}

/**
 * Both are set by `wirePhotoList`, which therefore has to run before the first `refreshPhotoList`.
 */
let showRows: (entries: readonly Entry[]) => void
let emptyNote: HTMLElement

export function wirePhotoList() {
  const rows = el('div')
  emptyNote = el('p', { className: 'hint' }, TEXT.none)
  byId('project-photo-list').replaceChildren(emptyNote, rows)
  byId('project-photo-limit').textContent = String(PROJECT_LIMITS.photos)
  showRows = createKeptList(rows, rowId, createPhotoRow)
  onPress('upload-project-photos', addPhotos, LINE, TEXT.notAdded)
  // The option with an empty value stands for no photo and becomes null in the state;
  // `refreshPhotoList` turns null back into the empty value.
  sourceSelect().addEventListener('change', () =>
    operations.choosePhoto(sourceSelect().value || null),
  )
}

/** A photo that is gone can't stay chosen, and a single one needs no choice. */
export function settleChoice() {
  const { referencePhotos } = state.stored
  const { photo } = state.screen
  // A choice that is still in the list stays, however many photos were added or removed around it.
  if (referencePhotos.some(({ filename }) => filename === photo)) return
  const [first, ...others] = referencePhotos
  // With one photo left, that one is chosen. With two or more, or with none, the result is null
  // and the employee has to choose.
  const next = first && others.length === 0 ? first.filename : null
  // Without this comparison an empty choice would be set to empty again on each call.
  if (next !== photo) operations.choosePhoto(next)
}

/**
 * Brings the note, the rows and the chooser in line with the stored project. It reads everything
 * from the state, so it can be repeated after any change.
 */
export function refreshPhotoList() {
  const { referencePhotos } = state.stored
  emptyNote.hidden = referencePhotos.length > 0
  const plan = analysisPlan()
  // Numbers start at 1 and follow the order of the list: once the first of three photos is
  // removed, the former second one is called number 1.
  const entries = referencePhotos.map((photo, index) => ({
    photo,
    name: TEXT.photo(index + 1),
    views: viewChoices(plan, photo.view),
  }))
  showRows(entries)
  fillSelect(sourceSelect(), [
    { value: '', text: referencePhotos.length > 0 ? TEXT.choose : TEXT.addFirst },
    ...entries.map(({ photo, name }) => ({
      value: photo.filename,
      text: dotted(name, captureCaption(photo)),
    })),
  ])
  // Set only after the options are filled in, because a select can't take a value that none of its
  // options has.
  sourceSelect().value = state.screen.photo ?? ''
}

// ---- One photo ----

/** A variant of the project has photos of the same names, and pictures of its own. */
const rowId = ({ photo }: Entry) => `${state.stored.id}/${photo.filename}`

/**
 * Only the file name is taken from the first entry. It is part of `rowId`, so it holds for the
 * whole life of the row and the listeners may keep it; all that can change is written by
 * `refresh`.
 */
function createPhotoRow({ photo: { filename } }: Entry) {
  const picture = el('img')
  const choose = el('button', { type: 'button', title: TEXT.enlarge }, picture)
  const caption = el('p')
  const view = el('select', { ariaLabel: TEXT.viewName, title: TEXT.view })
  const remove = actionButton(TEXT.remove, 'text-button')
  choose.addEventListener('click', () => {
    // Choosing it anew would throw away what is being marked on it.
    if (filename !== state.screen.photo) operations.choosePhoto(filename)
  })
  view.addEventListener('change', () => void changeView(filename, view))
  remove.addEventListener('click', () => {
    operations.say(LINE, '')
    void report(() => removePhoto(filename), LINE, TEXT.notRemoved)
  })
  // Not awaited: the row stands at once, and its picture follows when it has come.
  void showThumbnail(picture, filename)
  const element = el('div', { className: 'three-d-photo' }, choose, caption, view, remove)
  return {
    element,
    // Runs again on the same elements, so every state has to be written in full: an old warning or
    // the mark of the chosen photo would otherwise stay.
    refresh({ photo, name, views }: Entry) {
      const warning = state.stored.photoAlignmentWarnings[filename]
      const isChosen = filename === state.screen.photo
      picture.alt = name
      setText(
        caption,
        dotted(
          ...[name, TEXT.added(dayOf(photo.addedAt))],
          ...[warning ? TEXT.warning(warning) : '', captureCaption(photo)],
        ),
      )
      // The choices are filled in before the value, which needs its option to be there.
      fillSelect(view, views)
      view.value = photoViewValue(photo.view)
      element.classList.toggle('is-active', isChosen)
      choose.ariaPressed = String(isChosen)
    },
  }
}

/**
 * Tries again by calling itself: 3 tries with 5 seconds between them, then one wait for the
 * browser's `online` event, which starts anew with 3. A repeat runs only while the picture is on
 * the page, so a removed row ends the chain. The first call makes no such check, as the row isn't
 * on the page yet.
 */
async function showThumbnail(picture: HTMLImageElement, filename: string, tries = TRIES) {
  const { id } = state.stored
  if (!id || !isAuthenticated()) return
  try {
    // A failed address is forgotten in `pictures.ts`, so a later try really sends a new request.
    picture.src = await photoAddress(id, filename)
  } catch {
    // Nothing is said of a small picture that fails: choosing the photo tells why.
    const again = (left: number) =>
      picture.isConnected && void showThumbnail(picture, filename, left)
    // The timer hands its third argument to `again` as the tries left: after the first failure
    // that is 2, then 1. `once` takes the listener away when it fires, so that rounds don't pile
    // up.
    if (tries > 1) setTimeout(again, ASK_AGAIN_MS, tries - 1)
    else window.addEventListener('online', () => again(TRIES), { once: true })
  }
}

// ---- Changes on the service ----

function addPhotos() {
  operations.say(LINE, '')
  return uploadPhotos()
}

/**
 * The select holds its values as text: `photoViewValue` writes them in the row's `refresh`, and
 * `photoViewFromValue` reads them back here.
 */
async function changeView(filename: string, select: HTMLSelectElement) {
  await report(
    () => savePhotoView(filename, photoViewFromValue(select.value)),
    LINE,
    TEXT.viewNotSaved,
  )
  refreshPhotoList() // After a refusal the stored hint stands there again.
}

/**
 * Null as the view takes the hint away. Throws when the project has no id yet, since the address
 * of the request needs one.
 */
export async function savePhotoView(filename: string, view: PhotoView | null) {
  const { id } = state.stored
  if (!id) throw new Error(TEXT.saveFirst)
  const options = { method: 'PUT', body: { view }, about: id }
  const send = () => requestChange(`${photoPath(id, filename)}/view`, options)
  // Nothing is said without an answer from `change`: another project is open by then, and the
  // message would stand under the wrong photos.
  if (!(await change(send, TEXT.viewNotSaved))) return
  operations.say(LINE, view ? TEXT.viewSaved(photoViewCaption(view)) : TEXT.viewRemoved)
}

export async function removePhoto(filename: string) {
  const { id } = state.stored
  if (!id) return
  const isRemoved = await removeStored({
    projectId: id,
    photo: filename,
    sentence: TEXT.notRemoved,
  })
  // The count is read after the removal has reached the stored project, so taking away the only
  // photo reports 0.
  if (isRemoved) operations.say(LINE, TEXT.left(state.stored.referencePhotos.length))
}
