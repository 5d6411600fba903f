// The block "Визуализация для клиента": what the next picture of the room is to be made of, and those
// that were made before. Waiting for a picture disturbs nobody who types or draws here.

import type { RoomPhoto } from '../../../../data/data-source/contract.ts'
import { $, el, wrapField } from '../../../../widgets/dom.ts'
import { createKeptList } from '../../../../widgets/kept-list.ts'
import { actionButton, fillSelect, setText } from '../../../../widgets/parts.ts'
import { networkFeaturesAvailable, readAiState } from '../../session.ts'
import { state } from '../../state.ts'
import { refreshRoomVisualization, roomWithAttachments } from '../media/attachments.ts'
import { createThumb } from '../media/server-photos.ts'
import { completeChoices, ensureRoomVizUI, isPending, visualizationOf } from './form.ts'
import { createHistory } from './history.ts'
import { createMarkupBlock } from './markup.ts'
import { generateRoomVisualization } from './requests.ts'

/**
 * Builds the block where a picture of a room is ordered: photo, ceiling, features, two notes and
 * marks, with the earlier pictures after them. The controls write straight into the room's shared
 * form from ensureRoomVizUI, and generateRoomVisualization reads the order from there. The way
 * back is refresh, which draws again from the form and the open estimate. Where the AI feature is
 * not at hand, a button into the room's 3D takes the place of the whole order.
 */
const MAX_NOTE_LENGTH = 500

export const ROOM_FEATURE_OPTIONS = [
  { value: 'tall-furniture', label: 'Шкаф или кухня до потолка' },
  { value: 'beam-box', label: 'Балка, короб или ниша' },
  { value: 'ceiling-devices', label: 'Люстра, вентиляция, датчики' },
  { value: 'cornice-window', label: 'Карниз, окна или занавески у потолка' },
]

const TEXT = {
  open3D: 'Открыть 3D помещения',
  onlyIn3D: 'Создание варианта на телефоне открывается в 3D этого помещения.',
  addPhoto:
    'Сначала добавьте фото помещения на вкладке «Фото» — визуализация делается по одному из этих фото.',
  noSolutions: 'В каталоге компании нет ни одного варианта потолка для визуализации.',
  photos: 'Фото для визуализации:',
  solution: 'Вариант потолка для AI',
  notes: 'Что ещё нельзя менять? (необязательно)',
  buildNotes:
    'Особые пожелания к результату (например: маршрут световой линии, расположение светильников)',
  create: 'Создать визуализацию',
  busy: 'Готовим визуализацию…',
  underWay: 'Визуализация готовится, можно продолжать работу.',
  ready: 'Визуализация готова.',
  failed: 'AI не смог подготовить визуализацию.',
}

interface VisualizationPanel {
  element: HTMLElement
  refresh(): void
  /** The chosen photo with the marks drawn on it. */
  getMarkupImage(): string | null
}

/**
 * Decided once, when the panel is made; later refreshes do not switch between the two kinds.
 */
export const createVisualizationPanel = (roomId: string): VisualizationPanel =>
  networkFeaturesAvailable('ai') ? createOrderPanel(roomId) : createLeadTo3D(roomId)

function createLeadTo3D(roomId: string): VisualizationPanel {
  const availability = el('p', { className: 'hint' })
  const button = actionButton(TEXT.open3D, 'secondary-button')
  // The press is handed on to the element elsewhere on the page that stands for this room's 3D,
  // looked up at the time of the click. The id is escaped because it goes inside a quoted
  // attribute selector.
  button.addEventListener('click', () => $(`[data-three-d-room="${CSS.escape(roomId)}"]`)?.click())
  const refresh = () => {
    const { available, text } = readAiState()
    setText(availability, text)
    button.hidden = !available
  }
  refresh()
  const hint = el('p', { className: 'hint' }, TEXT.onlyIn3D)
  const element = el('div', { className: 'visualization' }, availability, button, hint)
  return { element, refresh, getMarkupImage: () => null }
}

function createOrderPanel(roomId: string): VisualizationPanel {
  const availability = el('p', { className: 'hint' })
  const missing = el('p')
  const element = el('div', { className: 'visualization' }, availability, missing)
  /** Made once the room can have a picture: most rooms of a large estimate never get that far. */
  let parts: ReturnType<typeof createParts> | undefined

  // The text of the hint decides the state: empty means ready. Missing photos come before an empty
  // catalogue, so a room with 0 photos and 0 solutions asks for a photo first, and names the
  // catalogue once a photo is there.
  function refresh() {
    const { photos = [] } = roomWithAttachments(roomId) ?? {}
    const reason = state.moduleCatalog.length === 0 ? TEXT.noSolutions : ''
    setText(availability, readAiState().text)
    setText(missing, photos.length === 0 ? TEXT.addPhoto : reason)
    const isReady = missing.textContent === ''
    missing.hidden = isReady
    // Passes at most once, as parts stays set afterwards. If the last photo goes later, the
    // elements remain in the DOM without the is-ready class and are not refreshed until a photo is
    // back.
    if (isReady && !parts) {
      parts = createParts(roomId)
      element.append(...parts.elements)
    }
    element.classList.toggle('is-ready', isReady)
    if (isReady) parts?.refresh(photos)
  }

  refresh()
  return { element, refresh, getMarkupImage: () => parts?.getMarkupImage() ?? null }
}

function createParts(roomId: string) {
  const sources = el('div', { className: 'visualization-sources' })
  const solution = createSolutionField(roomId)
  const markup = createMarkupBlock(roomId)
  const createButton = actionButton('', 'ui-btn ui-btn--primary')
  const progress = createProgress(roomId)
  const error = el('p', { className: 'visualization-error', role: 'alert' })
  const history = createHistory(roomId)
  const showSources = createKeptList<RoomPhoto>(
    sources,
    ({ id }) => id,
    ({ id }) => createSourceButton(roomId, id),
  )
  createButton.addEventListener('click', () => void generateRoomVisualization(roomId))
  const order = el(
    'div',
    { className: 'visualization-order' },
    el('p', {}, TEXT.photos),
    sources,
    ...solution.elements,
    createFeatures(roomId),
    createNote(roomId, 'notes'),
    createNote(roomId, 'buildNotes'),
    markup.element,
    createButton,
    progress.element,
    error,
  )

  function refresh(photos: RoomPhoto[]) {
    // Comes before the rest, since the solution, the marks, the button and the error are all drawn
    // from the form it returns.
    const form = completeChoices(roomId)
    showSources(photos)
    solution.refresh(form.solutionId)
    markup.refresh(form)
    setText(createButton, form.generating ? TEXT.busy : TEXT.create)
    // Blocks the button from the order until its picture is finished or has failed;
    // generateRoomVisualization tests generating once more itself.
    createButton.disabled = form.generating || !readAiState().available
    progress.refresh()
    setText(error, form.error)
    error.hidden = form.error === ''
    history.refresh()
  }

  return { elements: [order, history.element], refresh, getMarkupImage: markup.getMarkupImage }
}

/** Tells from the press to the picture that it is being made, also to those who don't see it come. */
function createProgress(roomId: string) {
  const line = el('p', { className: 'hint' })
  // The status stands around the line: an element that comes together with its text is not read aloud.
  const element = el('div', { role: 'status' }, line)
  // Kept between refreshes, so that an end is told just when the work was seen under way before: a
  // room opened with pictures long finished says nothing.
  let isUnderWay = false
  const refresh = () => {
    const { generating, touchUpGenerating, error } = ensureRoomVizUI(roomId)
    const { generations } = visualizationOf(roomId)
    const wasUnderWay = isUnderWay
    // The two flags cover an order that has no record yet; a pending record covers a picture found
    // already in the making.
    isUnderWay = generating || touchUpGenerating || generations.some(isPending)
    if (isUnderWay) setText(line, TEXT.underWay)
    else if (wasUnderWay) {
      // The last record is taken for the outcome. With an error in the form the line goes empty,
      // because the error paragraph, itself an alert, tells it.
      const outcome = generations.at(-1)?.status === 'failed' ? TEXT.failed : TEXT.ready
      setText(line, error ? '' : outcome)
    }
  }
  return { element, refresh }
}

function createSourceButton(roomId: string, photoId: string) {
  const thumb = createThumb(roomId, photoId, '')
  const button = el('button', { type: 'button' }, thumb.image)
  button.addEventListener('click', () => {
    // The form changes first, as the redraw takes the is-selected mark of a button from it.
    ensureRoomVizUI(roomId).selectedPhotoId = photoId
    refreshRoomVisualization(roomId)
  })
  const refresh = () => {
    const isChosen = ensureRoomVizUI(roomId).selectedPhotoId === photoId
    button.classList.toggle('is-selected', isChosen)
    button.ariaPressed = String(isChosen)
    thumb.refresh()
  }
  return { element: button, refresh }
}

function createSolutionField(roomId: string) {
  const select = el('select')
  const description = el('p', { className: 'hint' })
  const refresh = (solutionId: string) => {
    fillSelect(
      select,
      state.moduleCatalog.map(({ id: value, name: text }) => ({ value, text })),
    )
    // Set after the options are filled: a select accepts no value that is not among them, and
    // would show nothing chosen.
    select.value = solutionId
    const chosen = state.moduleCatalog.find(({ id }) => id === solutionId)
    setText(description, chosen?.description ?? '')
  }
  select.addEventListener('change', () => {
    ensureRoomVizUI(roomId).solutionId = select.value
    refresh(select.value)
  })
  return { elements: [wrapField(TEXT.solution, select), description], refresh }
}

function createFeatures(roomId: string) {
  // The boxes change this very set in place, so the form has to keep the same Set object for as
  // long as they are on the page. They are ticked from it once, here, and have no refresh.
  const { features } = ensureRoomVizUI(roomId)
  const labels = ROOM_FEATURE_OPTIONS.map(({ value, label }) => {
    const box = el('input', { type: 'checkbox', checked: features.has(value) })
    box.addEventListener('change', () => {
      if (box.checked) features.add(value)
      else features.delete(value)
    })
    return el('label', {}, box, label)
  })
  return el('div', { className: 'visualization-features' }, ...labels)
}

/**
 * Like the features it has no refresh: each input goes to the form, and no redraw writes back into
 * the area, which could move the caret of someone typing.
 */
function createNote(roomId: string, field: 'notes' | 'buildNotes') {
  const form = ensureRoomVizUI(roomId)
  const area = el('textarea', {
    rows: 3, // The longer hint takes as many on a phone.
    maxLength: MAX_NOTE_LENGTH,
    placeholder: TEXT[field],
    ariaLabel: TEXT[field],
    value: form[field],
  })
  area.addEventListener('input', () => {
    form[field] = area.value
  })
  return area
}
