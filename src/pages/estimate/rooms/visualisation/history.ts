// The pictures made of a room, newest first: which of them goes with the estimate, and what else can be
// done with each.

import { $, el, scrollToElement } from '../../../../widgets/dom.ts'
import { createKeptList } from '../../../../widgets/kept-list.ts'
import { actionButton, setText } from '../../../../widgets/parts.ts'
import { state } from '../../state.ts'
import { mediaPath, refreshRoomVisualization } from '../media/attachments.ts'
import { ensureRoomVizUI, type Generation, isPending, visualizationOf } from './form.ts'
import { pollVisualization, selectRoomVisualization } from './requests.ts'
import { createTouchUpEditor } from './touch-up.ts'

const TEXT = {
  review:
    '⚠ Материал потолка изменён после выбора этой визуализации — проверьте, что картинка всё ещё соответствует смете.',
  title: 'История визуализаций — можно выбрать другой вариант без новой генерации:',
  none: 'Убрать изображение из сметы (оставить без визуализации)',
  picture: 'Визуализация',
  failed: 'AI не смог подготовить вариант',
  pending: 'Готовится…',
  noPicture: 'Без изображения',
  solution: 'Вариант потолка',
  chosen: ' · выбрано',
  earlier: ' · для предыдущего варианта',
  choose: 'Выбрать',
  isChosen: 'Выбрано',
  open: 'Открыть',
  download: 'Скачать',
  touchUp: 'Исправить участок',
  hideTouchUp: 'Скрыть исправление',
  // Each run of characters other than letters, digits and hyphens becomes one underscore, so
  // "Потолок 3,5 м" gives "визуализация-Потолок_3_5_м.jpg". Cyrillic letters stay.
  filename: (name: string) => `визуализация-${name.replace(/[^\p{L}\p{N}-]+/gu, '_')}.jpg`,
}

/**
 * Both conditions count: a finished status without an address gives nothing to correct, and an
 * address alone does not prove that the work has ended.
 */
const isComplete = ({ status, resultUrl }: Generation) =>
  Boolean(resultUrl) && (status === 'complete' || status === 'demo_complete')

/**
 * Builds the elements once and leaves them unfilled; the caller has to run refresh to show the
 * room's current pictures and to repeat it after each change. Nothing is kept here between runs:
 * the pictures, the choice and the open correction are read anew by room id.
 */
export function createHistory(roomId: string) {
  const review = el('p', { className: 'visualization-review' }, TEXT.review)
  const title = el('p', { className: 'visualization-history-title' }, TEXT.title)
  const grid = el('div', { className: 'visualization-history' })
  const editorPlace = el('div')
  const noneButton = actionButton(TEXT.none, 'secondary-button')
  noneButton.addEventListener('click', () => void selectRoomVisualization(roomId, null))
  const showGenerations = createKeptList<Generation>(
    grid,
    ({ generationId }) => generationId,
    (generation) => createResult(roomId, generation),
  )
  // The editor is keyed by its picture like the results are, so correcting another picture calls
  // for another editor rather than reusing one with the former picture's input.
  const showEditor = createKeptList<Generation>(
    editorPlace,
    ({ generationId }) => generationId,
    (generation) => createTouchUpEditor(roomId, generation),
  )
  const element = el(
    'div',
    { className: 'visualization-results' },
    review,
    title,
    grid,
    editorPlace,
    noneButton,
  )

  function refresh() {
    const { generations, selectedGenerationId, needsReview } = visualizationOf(roomId)
    const { touchUpBaseGenerationId } = ensureRoomVizUI(roomId)
    element.hidden = generations.length === 0
    review.hidden = !needsReview
    // toReversed makes a copy, so the stored order, oldest first, is left as it was.
    showGenerations(generations.toReversed())
    showEditor(
      generations.filter(
        ({ generationId, resultUrl }) => resultUrl && generationId === touchUpBaseGenerationId,
      ),
    )
    noneButton.hidden = selectedGenerationId === null
    // Every redraw asks again for each picture that is still being made, so the same id can be
    // passed many times before its status changes.
    for (const generation of generations)
      if (isPending(generation)) void pollVisualization(roomId, generation.generationId)
  }

  return { element, refresh }
}

/**
 * Takes only the id from the generation, since that is all that stays the same. Status, address
 * and name can change while the picture is made, so they come in through refresh, and the click
 * handlers need nothing but the id.
 */
function createResult(roomId: string, { generationId }: Generation) {
  const image = el('img', { alt: TEXT.picture, decoding: 'async' })
  const placeholder = el('span')
  const label = el('span', { className: 'visualization-label' })
  const chooseButton = actionButton(TEXT.choose, 'text-button')
  const openLink = el('a', {
    className: 'text-button',
    textContent: TEXT.open,
    target: '_blank',
    rel: 'noopener noreferrer',
  })
  const downloadLink = el('a', { className: 'text-button', textContent: TEXT.download })
  const touchUpButton = actionButton(TEXT.touchUp, 'text-button')
  const element = el(
    'div',
    { className: 'visualization-result' },
    el('div', { className: 'visualization-picture' }, image, placeholder),
    label,
    el(
      'div',
      { className: 'visualization-result-actions' },
      chooseButton,
      openLink,
      downloadLink,
      touchUpButton,
    ),
  )
  chooseButton.addEventListener('click', () => void selectRoomVisualization(roomId, generationId))
  touchUpButton.addEventListener('click', () => toggleTouchUp(roomId, generationId))
  // Runs once, when the result is built, so a photo chosen later does not change what lies behind
  // this one.
  waitOverPhoto(element, roomId)

  function refresh(generation: Generation) {
    const { resultUrl } = generation
    const name = nameOf(generation)
    const isChosen = visualizationOf(roomId).selectedGenerationId === generationId
    element.classList.toggle('is-pending', isPending(generation))
    element.classList.toggle('is-selected', isChosen)
    image.hidden = !resultUrl
    placeholder.hidden = Boolean(resultUrl)
    setText(placeholder, placeholderOf(generation))
    setText(label, name + (isChosen ? TEXT.chosen : TEXT.earlier))
    setText(chooseButton, isChosen ? TEXT.isChosen : TEXT.choose)
    chooseButton.disabled = isChosen
    openLink.hidden = downloadLink.hidden = !resultUrl
    // Compares the attribute as written, because the src property returns a full address and would
    // never equal a relative one. Setting the address only when it differs avoids loading the
    // picture again on each redraw.
    if (resultUrl && image.getAttribute('src') !== resultUrl) {
      image.src = openLink.href = downloadLink.href = resultUrl
      downloadLink.download = TEXT.filename(name)
    }
    const isOpen = ensureRoomVizUI(roomId).touchUpBaseGenerationId === generationId
    touchUpButton.hidden = !isComplete(generation)
    setText(touchUpButton, isOpen ? TEXT.hideTouchUp : TEXT.touchUp)
  }

  return { element, refresh }
}

/** While a picture is made, the photo that it is made of waits in its place. */
function waitOverPhoto({ style }: HTMLElement, roomId: string) {
  // Without a stored estimate or a chosen photo no path can be built, and the place stays plain.
  const photoId = ensureRoomVizUI(roomId).selectedPhotoId
  if (!state.id || !photoId) return
  const thumb = mediaPath(state.id, roomId, 'photos', photoId, 'thumb')
  style.setProperty('--source', `url("${thumb}")`)
}

/**
 * An empty name counts as missing, too: the picture's own name comes first, then the one in the
 * catalogue, then a general word, for instance when the ceiling has left the catalogue.
 */
const nameOf = ({ solutionName, solutionId }: Generation) =>
  solutionName || state.moduleCatalog.find(({ id }) => id === solutionId)?.name || TEXT.solution

/**
 * The text is set in any case but seen only while there is no address, so a finished picture gets
 * the last wording without showing it.
 */
function placeholderOf(generation: Generation): string {
  if (isPending(generation)) return TEXT.pending
  return generation.status === 'failed' ? TEXT.failed : TEXT.noPicture
}

/**
 * A press on the picture under correction closes the editor, and a press on another one moves the
 * editor there. Either way the marked region, the instruction and the error are dropped, as they
 * belong to the former picture.
 */
function toggleTouchUp(roomId: string, generationId: string) {
  const form = ensureRoomVizUI(roomId)
  const isOpen = form.touchUpBaseGenerationId === generationId
  Object.assign(form, {
    touchUpBaseGenerationId: isOpen ? null : generationId,
    touchUpRegion: null,
    touchUpInstruction: '',
    touchUpError: '',
  })
  // The redraw has to come before the search, since it is what puts the editor into the card.
  // After closing there is none to find, and the page does not scroll.
  refreshRoomVisualization(roomId)
  const editor = $('.visualization-touch-up', state.roomDom.get(roomId)?.card)
  if (editor) scrollToElement(editor, 'nearest')
}
