// Pictures of the new ceiling on the room's photos, made by the service's AI, and the one that the client
// will see. An order that got no answer is the same order when it is repeated: nothing is made twice.

import { CEILING_PRESETS } from '../../../core/design-commands/index.ts'
import { ceilingText } from '../../../core/three-d-project/index.ts'
import type { PhotoRender, ThreeDProject } from '../../../core/three-d-project/types.ts'
import { newItemId } from '../../../data/ids.ts'
import { createRepeatKey } from '../../../data/repeat-key.ts'
import { byId, el, scrollToElement } from '../../../widgets/dom.ts'
import { createKeptList } from '../../../widgets/kept-list.ts'
import { dotted, fillSelect, setText } from '../../../widgets/parts.ts'
import { aiState, whileAiWorks } from '../company.ts'
import { operations } from '../operations.ts'
import { isDirty } from '../project/record.ts'
import { change } from '../project/versions.ts'
import { onPress, report } from '../say.ts'
import { PROJECTS, requestAbout, requestChange, resourceUrl } from '../service.ts'
import { state } from '../state.ts'
import { renderMeasurementOverlays, wireOverlays } from './overlays.ts'
import { frameAddress, photoAddress } from './pictures.ts'

const LINE = 'project-photo-status'
/**
 * Three minutes, twice the 90 seconds that the employee is told, so that a slow picture isn't
 * given up early.
 */
const RENDER_MS = 180_000

const TEXT = {
  asProject: 'Как в 3D-проекте',
  presetNote: (description: string) =>
    `${description}. AI-примерка по фото без проверочного кадра со старым светом; защита мебели сохраняется. Точность результата нужно проверить.`,
  projectNote: 'Как в сохранённом 3D-проекте. Можно использовать выбранный проверочный кадр.',

  noProject: 'Сначала сохраните проект.',
  unsaved: 'Сначала сохраните текущие измерения и выбранный светильник.',
  noPhoto: 'Выберите исходное фото.',
  makingByFrame: 'Создаю вариант по выбранному проверочному кадру… Это может занять до 90 секунд.',
  makingByWords:
    'Создаю вариант без проверочного кадра (по текстовому описанию)… Это может занять до 90 секунд.',
  notMade: 'Не удалось создать визуализацию по фото.',
  unavailable: (status: number) =>
    `Сервис визуализации недоступен (HTTP ${status}). Попробуйте позже.`,
  nothingMade: 'Сервис не вернул готовую визуализацию.',
  made: 'Вариант готов. Откройте его ниже и сравните с исходной комнатой.',
  madeBefore:
    'Этот вариант уже был создан по предыдущей попытке — повторная генерация не потребовалась.',

  unsavedRoom: 'Сначала сохраните текущие изменения комнаты.',
  notChosen: 'Не удалось выбрать вариант.',
  isChosen: 'Вариант выбран для клиентской версии.',

  none: 'Готовые варианты по фото появятся здесь.',
  picture: (number: number) => `Вариант на фото ${number}`,
  open: (number: number) => `Открыть вариант ${number}`,
  measured: 'по замеру',
  plainLamps: '⚠ светильник условный',
  fromFrame: 'Геометрия потолка и светильника взята из проверочного кадра по замеру.',
  fromWords: 'Создано без проверочного кадра: потолок построен только по текстовому описанию.',
  plainLampsWarning:
    ' Внимание: GLB-модель светильника не загрузилась, в проверочном кадре был условный маркер вместо изделия.',
  choose: 'Выбрать для клиента',
  chosen: 'Выбран для клиента',
  compare: 'Сравнить с оригиналом',
  endCompare: 'Скрыть сравнение',

  original: 'Оригинал (фото клиента)',
  noOriginal: 'Не удалось загрузить оригинал.',
  frame: 'Проверочный кадр',
  noFrame: 'Не удалось загрузить проверочный кадр.',
  frameGone: 'Этот проверочный кадр с тех пор удалён.',
  result: 'AI-вариант',
}

/** The overlay frames and the pictures by AI: all that is made of a photo once its camera is found. */
export function wireRenders() {
  // Everything here is done once: it creates the note and the list that `renderPhotoRenders` fills
  // later.
  wireOverlays()
  const rows = el('div', { className: 'photo-render-list' })
  note = el('p', { className: 'hint' }, TEXT.none)
  byId('photo-render-results').append(note, rows)
  // Rows are kept by the picture's id; the number shown on them is only their place in the list.
  showRenders = createKeptList(rows, ({ render }) => render.id, createRender)
  const presets = CEILING_PRESETS.map(({ id, name }) => ({ value: id, text: name }))
  // The empty value means the ceiling of the saved project and is what `createPhotoRender` takes
  // as no preset.
  fillSelect(presetSelect(), [{ value: '', text: TEXT.asProject }, ...presets])
  presetSelect().addEventListener('change', showPresetNote)
  onPress('create-photo-render', createPhotoRender, LINE, TEXT.notMade)
}

/** May run at any time after `wireRenders`. */
export function refreshRenders() {
  showPresetOfProject()
  renderMeasurementOverlays()
  renderPhotoRenders()
}

// ---- The ready ceilings ----

const presetSelect = () => byId<HTMLSelectElement>('photo-render-ceiling')

function showPresetNote() {
  const preset = CEILING_PRESETS.find(({ id }) => id === presetSelect().value)
  const text = preset ? TEXT.presetNote(preset.description) : TEXT.projectNote
  setText(byId('photo-render-ceiling-note'), text)
}

/**
 * The project whose ceiling was last put into the select.
 */
let presetOf: string | null = null

/** Another project begins with the ceiling of its last picture; saving this one keeps the choice. */
function showPresetOfProject() {
  // Saving keeps the id, so a refresh after it leaves the employee's choice alone.
  const { id, photoRenders } = state.stored
  if (id === presetOf) return
  presetOf = id
  presetSelect().value = photoRenders[0]?.ceilingPreset?.id ?? ''
  // Setting a select's value from code fires no `change` event, so the note has to be written
  // here.
  showPresetNote()
}

// ---- Ordering one ----

/** The service knows an order by its id. Only a picture ends it: while it is being made, asking again is refused. */
const orderId = createRepeatKey({ newKey: newItemId, isDone: ({ ok }) => ok })

/** Throws a sentence for the employee. */
export async function createPhotoRender(): Promise<void> {
  operations.say(LINE, '')
  // The checks run before anything is sent, and the first that fails gives the sentence: the AI,
  // the saved project, unsaved changes, then the photo.
  const { available, text } = aiState()
  if (!available) throw new Error(text)
  const { id } = state.stored
  const { photo: sourceFilename } = state.screen
  if (!id) throw new Error(TEXT.noProject)
  // The order carries only ids and names, not the design, so the design on the page has to be the
  // saved one.
  if (isDirty()) throw new Error(TEXT.unsaved)
  if (!sourceFilename) throw new Error(TEXT.noPhoto)
  const ceilingPresetId = presetSelect().value
  // A ready ceiling outranks the check frame, which shows the project's own ceiling. With both
  // chosen, only the preset is sent and the message speaks of an order without a frame.
  const overlayId = ceilingPresetId ? '' : (state.screen.overlayId ?? '')
  // Spreading an empty string adds nothing, so a field without a value is left out of the body
  // altogether.
  const order = {
    sourceFilename,
    ...(overlayId && { overlayId }),
    ...(ceilingPresetId && { ceilingPresetId }),
  }
  // What the ceiling is to look like: the preset's id, or the description of the project's own
  // ceiling.
  const ceiling = ceilingPresetId || ceilingText(state.design)
  // Orders with the same name share one request id until a picture is made. If the order at
  // revision 4 gets no answer and a chair is then added and saved as revision 5, the name is the
  // same and so is the id. A glossy canvas changes the ceiling's text and with it the id.
  const name = [id, sourceFilename, overlayId, ceiling].join(':')
  await whileAiWorks(async () => {
    operations.say(LINE, overlayId ? TEXT.makingByFrame : TEXT.makingByWords)
    // The id is taken inside the function given to `change`, so it belongs to the sending and is
    // kept or ended by the answer that comes back.
    const answer = await change(
      () => orderId.ask(name, (requestId) => askForRender(id, { ...order, requestId })),
      TEXT.unavailable,
    )
    // `repeated` comes from the service and tells that the picture was there from an earlier try.
    // Without an answer nothing is said, as another project is open.
    if (answer) operations.say(LINE, answer.repeated ? TEXT.madeBefore : TEXT.made)
  })
}

interface RenderAnswer {
  project?: ThreeDProject
  repeated?: boolean
}

/**
 * Sends the order and turns a success without a picture into a failure. As `orderId` ends an order
 * only on `ok`, such an answer keeps the id for the next try.
 */
async function askForRender(projectId: string, body: object) {
  const options = { method: 'POST', body, timeoutMs: RENDER_MS, about: projectId }
  const path = `${PROJECTS}/${projectId}/photo-renders`
  const answer = await requestAbout<RenderAnswer>(path, options)
  // True for a refusal too, which passes through with its own reason. An answer that is `ok`
  // passes with one picture or more; with an empty list, or without a project, it becomes the
  // error below.
  const isMade = !answer.ok || answer.data.project?.photoRenders?.length
  return isMade ? answer : { ...answer, ok: false, data: { error: TEXT.nothingMade } }
}

/** Throws a sentence for the employee. */
export async function approvePhotoRender(renderId: string): Promise<void> {
  const { id } = state.stored
  if (!id) throw new Error(TEXT.noProject)
  // Like an order, the choice is made on the service and is refused here while the room has
  // unsaved changes.
  if (isDirty()) throw new Error(TEXT.unsavedRoom)
  const path = `${PROJECTS}/${id}/photo-renders/${encodeURIComponent(renderId)}/approve`
  const send = () => requestChange(path, { method: 'POST', about: id })
  if (await change(send, TEXT.notChosen)) operations.say(LINE, TEXT.isChosen)
}

// ---- The list ----

interface ShownRender {
  render: PhotoRender
  number: number
}

/**
 * Set by `wireRenders`, as is `note`; drawing the list before that would fail.
 */
let showRenders: ReturnType<typeof createKeptList<ShownRender>>
let note: HTMLElement

export function renderPhotoRenders() {
  const renders = state.stored.photoRenders
  note.hidden = renders.length > 0
  // The whole list is handed over each time, numbered from 1 in the stored order.
  showRenders(renders.map((render, index) => ({ render, number: index + 1 })))
}

/**
 * Builds a row once for a picture. The listeners and the caption keep the `render` of that moment,
 * so a field that can change later has to be read from the argument of `refresh`, as `approvedAt`
 * is.
 */
function createRender({ render }: ShownRender) {
  const address = resourceUrl(render.url)
  // Kept from the time the row is made, so that the comparison asks for pictures of this project.
  const projectId = state.stored.id ?? ''
  const picture = el('img', { src: address, loading: 'lazy' })
  const label = el('span', { title: originOf(render) })
  const link = el('a', { href: address, target: '_blank', rel: 'noopener' }, picture, label)
  const choose = el('button', { type: 'button', className: 'secondary-button' })
  const compare = el('button', { type: 'button', className: 'text-button' }, TEXT.compare)
  const panel = el('div', { className: 'photo-render-compare', hidden: true })
  const element = el('div', { className: 'photo-render-result' })
  element.append(link, choose, compare, panel)

  choose.addEventListener('click', () =>
    report(() => approvePhotoRender(render.id), LINE, TEXT.notChosen),
  )
  compare.addEventListener('click', () => {
    // The columns are built at the first opening, so the original and the frame are loaded only
    // for those who compare. Closing just hides them, and opening again loads nothing.
    if (!panel.hasChildNodes()) panel.append(...comparison(render, projectId, address))
    // Has to come before the lines below, which all read the new state.
    panel.hidden = !panel.hidden
    element.classList.toggle('photo-render-result--expanded', !panel.hidden)
    setText(compare, panel.hidden ? TEXT.compare : TEXT.endCompare)
    if (!panel.hidden) scrollToElement(panel, 'start')
  })
  return {
    element,
    refresh({ render: { approvedAt }, number }: ShownRender) {
      picture.alt = TEXT.picture(number)
      setText(label, captionOf(render, number))
      setText(choose, approvedAt ? TEXT.chosen : TEXT.choose)
      // A picture that is already chosen can't be chosen again.
      choose.disabled = Boolean(approvedAt)
    },
  }
}

function captionOf(render: PhotoRender, number: number): string {
  // Parts that don't apply are passed on as empty or false values; the number comes first in any
  // case.
  const { fixtureName, usedMeasurementOverlay, measurementOverlayFixtureFallback } = render
  return dotted(
    TEXT.open(number),
    fixtureName,
    usedMeasurementOverlay && TEXT.measured,
    measurementOverlayFixtureFallback && TEXT.plainLamps,
  )
}

/**
 * Tells in a full sentence what the caption only hints at; it becomes the tooltip of the label.
 */
const originOf = ({ usedMeasurementOverlay, measurementOverlayFixtureFallback }: PhotoRender) =>
  (usedMeasurementOverlay ? TEXT.fromFrame : TEXT.fromWords) +
  (measurementOverlayFixtureFallback ? TEXT.plainLampsWarning : '')

// ---- Photo and picture side by side ----

function comparison(render: PhotoRender, projectId: string, address: string): HTMLElement[] {
  const { sourceFilename, measurementOverlayId: frameId } = render
  const original = () => photoAddress(projectId, sourceFilename)
  // The picture remembers its frame's id even after the frame was removed, so the id alone doesn't
  // prove that there is something to load.
  const isKept = state.stored.measurementOverlays.some(({ id }) => id === frameId)
  // Gives three cases: a kept frame is loaded, a removed one gets a column with a sentence only,
  // and a picture made without a frame gets no third column.
  const frame = isKept && frameId ? () => frameAddress(projectId, frameId) : null
  return [
    column(TEXT.original, original, TEXT.noOriginal),
    column(TEXT.result, async () => address, TEXT.nothingMade),
    ...(frameId ? [column(TEXT.frame, frame, frame ? TEXT.noFrame : TEXT.frameGone)] : []),
  ]
}

/** `sentence` stands where there is no picture. */
function column(heading: string, load: (() => Promise<string>) | null, sentence: string) {
  // Returns the column at once and fills it later, so that a slow picture doesn't hold up the
  // others.
  const element = el('figure', { className: 'photo-render-compare__column' }, el('b', {}, heading))
  const tell = () => element.append(el('p', { className: 'hint' }, sentence))
  // Null means that it is known beforehand that there is no picture, so no image element is made.
  if (!load) {
    tell()
    return element
  }
  const picture = el('img', { alt: heading })
  element.append(picture)
  load().then(
    (address) => {
      picture.src = address
    },
    () => {
      // The empty image goes first, or its alternative text would repeat the heading above the
      // sentence.
      picture.remove()
      tell()
    },
  )
  return element
}
