// The dialog in which one room is dictated: it records, sends the recording to the service and shows what
// came of it. The recording lives in the open dialog and nowhere else.

import type { Checked } from '../../core/unknown-values.ts'
import { blobToDataUrl } from '../../data/base64.ts'
import { requestService } from '../../data/service-request.ts'
import type { VoiceAnswer } from '../../data/voice-proposal.ts'
import { el } from '../dom.ts'
import { sentenceOf } from '../failures.ts'
import { coverPage } from '../layer.ts'
import { actionButton } from '../parts.ts'
import { withNamedWorks } from './readers.ts'
import {
  canRecord,
  openMicrophone,
  type Recorder,
  releaseMicrophone,
  startRecorder,
} from './recorder.ts'
import { renderReview } from './review.ts'
import type { ReviewSession, VoiceOptions } from './types.ts'

const PATH = '/api/admin/estimates/voice'
/**
 * Counts the bytes of the recording itself. As base64 it grows by a third, so a recording at the
 * limit of 8,388,608 bytes becomes a request of about 11.2 million characters.
 */
const MAX_BYTES = 8 * 1024 * 1024
/** The service listens to the whole recording before it answers. */
const ANSWER_TIMEOUT_MS = 5 * 60_000

const TEXT = {
  name: 'Голосовой ввод сметы',
  title: (room: string) => `Надиктовать · ${room}`,
  advice:
    'Назовите размеры, потолок и работы для одного помещения. Для выреза в углу называйте отступ по КАЖДОЙ стене отдельно (например «от угла сорок сантиметров в одну сторону, шестьдесят в другую»), иначе запись уйдёт в заметку, а не в готовый вырез. Для выреза/ниши посреди стены обязательно скажите «на стене» или «посередине стены» («вырез на стене, ширина тридцать сантиметров, глубина двадцать») — без этого модель не поймёт, что это не угловой вырез. Для сложной формы можно продиктовать обход по стенам: «стена пять метров, поворот вправо девяносто градусов, стена четыре метра, ...» — длину и поворот для каждой стены, кроме последней. Запись отправляется на распознавание; аудиофайл не хранится в смете.',
  ready: 'Микрофон включится после нажатия «Начать запись».',
  start: 'Начать запись',
  stop: 'Готово',
  retry: 'Повторить обработку',
  close: 'Закрыть',
  cannotRecord:
    'Браузер не поддерживает запись. Откройте страницу через HTTPS в актуальном браузере.',
  microphoneRefused: 'Разрешите доступ к микрофону в браузере.',
  noMicrophone: 'Не удалось включить микрофон.',
  recording: (seconds: number, max: number) => `Идёт запись · ${seconds} / ${max} сек`,
  recorderFailed: 'Ошибка записи. Попробуйте снова.',
  tooLarge: 'Запись слишком большая. Попробуйте короче.',
  sending: 'Распознаём запись и готовим поля для проверки…',
  check: 'Проверьте предложения перед применением.',
  serverError: (status: number) => `Ошибка сервера (${status}).`,
  notProcessed: 'Не удалось обработать запись.',
  leave: 'Закрыть без применения? Распознанное и исправленное пропадёт.',
}

/**
 * The state of one open dialog, handed to the functions below. `isBusy` keeps two waits from
 * overlapping, and `isClosed` tells a wait that ends late that nobody is there any more.
 */
interface Dialog {
  options: VoiceOptions
  session: ReviewSession
  panel: HTMLElement
  status: HTMLElement
  startButton: HTMLButtonElement
  stopButton: HTMLButtonElement
  retryButton: HTMLButtonElement
  review: HTMLElement
  /**
   * Not cleared when a recording ends, so `close` may call `stop` on a recorder that has already
   * finished.
   */
  recorder: Recorder | null
  /**
   * Kept after a failed send, which is what the retry button sends again.
   */
  recording: Blob | null
  /** One for each recording, however often it is sent. */
  requestId: string
  /** A send, or the question for the microphone, is under way. */
  isBusy: boolean
  isClosed: boolean
  /**
   * Empty until openEstimateVoice puts the real one in, so callers must look it up at the moment
   * of the call.
   */
  close(): void
}

/**
 * Opens the dialog over the page and returns the function that closes it. There are two ways out:
 * `leave` asks first if a review is on show, while `dialog.close`, which is also what the caller
 * gets, closes at once.
 */
export function openEstimateVoice(options: VoiceOptions): () => void {
  const dialog = createDialog(options)
  const overlay = el('div', { className: 'estimate-voice-overlay' }, dialog.panel)
  const leave = () => {
    if (!isReviewed(dialog) || confirm(TEXT.leave)) dialog.close()
  }
  const uncover = coverPage(overlay, leave)
  // Assigned here and not in createDialog because it needs `uncover`. A second call returns at
  // once, so the page is uncovered once.
  dialog.close = () => {
    if (dialog.isClosed) return
    // Set before the recorder is stopped: takeRecording then sees a closed dialog and drops the
    // recording that was cut off, and nothing is sent.
    dialog.isClosed = true
    dialog.recorder?.stop()
    uncover()
  }
  leaveByBackdrop(overlay, leave)
  dialog.startButton.focus({ preventScroll: true })
  return dialog.close
}

function createDialog(options: VoiceOptions): Dialog {
  const startButton = actionButton(TEXT.start, 'secondary-button')
  const stopButton = actionButton(TEXT.stop, 'secondary-button')
  const retryButton = actionButton(TEXT.retry, 'secondary-button')
  const closeButton = actionButton(TEXT.close, 'text-button')
  stopButton.hidden = retryButton.hidden = true
  const status = el('p', { className: 'estimate-voice-status', role: 'status' }, TEXT.ready)
  const review = el('div', { className: 'estimate-voice-review' })
  const panel = el(
    'div',
    { className: 'estimate-voice-panel', role: 'dialog', ariaModal: 'true', ariaLabel: TEXT.name },
    el('h2', {}, TEXT.title(options.room.name)),
    el('p', { className: 'hint' }, TEXT.advice),
    status,
    el(
      'div',
      { className: 'estimate-voice-buttons' },
      ...[startButton, stopButton, retryButton, closeButton],
    ),
    review,
  )
  // `baseline` is a deep copy of the room as it stood at opening. Later edits to the room do not
  // reach it, so the readers can tell what changed while somebody spoke.
  const session: ReviewSession = {
    ...options,
    baseline: structuredClone(options.room),
    openedEstimateId: options.context().estimateId,
    // This and `close` name `dialog` before it is declared, which works because they run later,
    // when it exists.
    say: (text) => say(dialog, text),
    close: () => dialog.close(),
  }
  const dialog: Dialog = {
    options,
    session,
    panel,
    status,
    startButton,
    stopButton,
    retryButton,
    review,
    recorder: null,
    recording: null,
    requestId: '',
    isBusy: false,
    isClosed: false,
    close() {},
  }
  startButton.addEventListener('click', () => void record(dialog))
  stopButton.addEventListener('click', () => dialog.recorder?.stop())
  retryButton.addEventListener('click', () => void sendRecording(dialog))
  // Through an arrow, so that the `close` assigned later is called; passing `dialog.close` itself
  // would bind the empty one.
  closeButton.addEventListener('click', () => dialog.close())
  return dialog
}

/** What came of a recording is paid for and perhaps corrected: a slip of the hand must not throw it away. */
const isReviewed = ({ review }: Dialog) => review.hasChildNodes()

/** A press that began in a field and ended beside the panel was selecting text. */
function leaveByBackdrop(overlay: HTMLElement, leave: () => void) {
  // The browser sends a click to the nearest common ancestor of press and release. A press in a
  // field released on the backdrop thus arrives as a click on the overlay, and the remembered
  // target tells the two apart.
  let pressed: EventTarget | null = null
  overlay.addEventListener('pointerdown', ({ target }) => {
    pressed = target
  })
  overlay.addEventListener('click', ({ target }) => {
    if (target === overlay && pressed === overlay) leave()
  })
}

// --- Recording

async function record(dialog: Dialog) {
  if (dialog.isBusy) return
  if (!canRecord()) return say(dialog, TEXT.cannotRecord)
  // Set before the wait for permission, so a second press on the start button cannot ask for the
  // microphone twice.
  dialog.isBusy = true
  let microphone: MediaStream | null = null
  try {
    microphone = await openMicrophone()
    // The dialog may have been closed while the browser was asking. The stream has to be released
    // here, as no recorder has taken it over and the microphone would stay on.
    if (dialog.isClosed) return releaseMicrophone(microphone)
    dialog.recorder = startRecorder(microphone, {
      onSecond: (seconds, max) => showTime(dialog, seconds, max),
      onError: () => say(dialog, TEXT.recorderFailed),
      onEnd: (recording) => takeRecording(dialog, recording),
    })
    dialog.review.replaceChildren()
    showButtons(dialog, 'recording')
  } catch (error) {
    // Null when the microphone never opened; a stream that did open, but whose recorder failed to
    // start, is let go.
    if (microphone) releaseMicrophone(microphone)
    // A refusal can be undone in the browser's settings, so it gets its own advice. Other
    // failures, such as a missing device, get the general sentence.
    const isRefused = error instanceof DOMException && error.name === 'NotAllowedError'
    say(dialog, isRefused ? TEXT.microphoneRefused : TEXT.noMicrophone)
  } finally {
    // Runs after the early return as well. It must be false while the recording goes on, or
    // sendRecording would turn the finished recording away.
    dialog.isBusy = false
  }
}

/**
 * Called by the recorder at its end. An empty or oversized recording goes back to `ready` without
 * being sent; one of exactly MAX_BYTES passes.
 */
function takeRecording(dialog: Dialog, recording: Blob) {
  if (dialog.isClosed) return
  const { size } = recording
  if (size === 0 || size > MAX_BYTES) {
    say(dialog, size === 0 ? TEXT.recorderFailed : TEXT.tooLarge)
    showButtons(dialog, 'ready')
    return
  }
  dialog.recording = recording
  // Made here and not in sendRecording, which the retry button runs again: a repeated send carries
  // the same id.
  dialog.requestId = crypto.randomUUID()
  void sendRecording(dialog)
}

// --- Sending

async function sendRecording(dialog: Dialog) {
  const { recording, isClosed, isBusy } = dialog
  if (!recording || isClosed || isBusy) return
  dialog.isBusy = true
  showButtons(dialog, 'sending')
  say(dialog, TEXT.sending)
  const answer = await askService(dialog, recording)
  // Cleared before the buttons change, so the retry button works as soon as it appears.
  dialog.isBusy = false
  if (dialog.isClosed) return
  // Without a value the answer is itself the refusal and passes on unchanged.
  const review = answer.value ? tryToReview(answer.value, dialog.session) : answer
  if (review.error !== undefined) {
    say(dialog, review.error)
    showButtons(dialog, 'failed')
    return
  }
  say(dialog, TEXT.check)
  showButtons(dialog, 'review')
  // From here on the review has children, and `leave` asks before it closes the dialog.
  dialog.review.replaceChildren(...review.value)
  dialog.panel.classList.add('is-reviewing')
  // showButtons finds nothing to focus in this stage: start is disabled, the other two are hidden.
  // So the keyboard is sent to the review's first heading.
  dialog.review.querySelector('h3')?.focus({ preventScroll: true })
}

/** The browser's own words about a lost connection or an unreadable file are English. */
async function askService(
  { options, requestId }: Dialog,
  recording: Blob,
): Promise<Checked<VoiceAnswer>> {
  const audioDataUrl = await blobToDataUrl(recording).catch(() => null)
  if (audioDataUrl === null) return { error: TEXT.notProcessed }
  // Asked anew for each send, so a retry takes the estimate's id and the headers as they are at
  // that moment.
  const { moduleKey, estimateId, authHeaders } = options.context()
  const { ok, status, data } = await requestService<Partial<VoiceAnswer>>(PATH, {
    method: 'POST',
    headers: authHeaders(),
    body: { moduleKey, estimateId, roomId: options.room.id, requestId, audioDataUrl },
    timeoutMs: ANSWER_TIMEOUT_MS,
  })
  // A failure that has an HTTP status shows the service's own sentence, or the number: 413 without
  // one gives «Ошибка сервера (413).». With status 0 the check of the data below decides.
  if (!ok && status > 0) return { error: data.error || TEXT.serverError(status) }
  const { proposal, transcript } = data
  // Both lists must be there, since withNamedWorks goes through the items and may add to the
  // warnings. What the items contain is sorted out there.
  if (!Array.isArray(proposal?.warnings) || !Array.isArray(proposal.items))
    return { error: TEXT.notProcessed }
  return { value: { proposal: withNamedWorks(proposal), transcript: transcript || '' } }
}

/** What an AI has made up may have any form; the recording is good for another try. */
function tryToReview(answer: VoiceAnswer, session: ReviewSession): Checked<HTMLElement[]> {
  // An answer that makes renderReview throw becomes a refusal, so the dialog reaches `failed` and
  // offers the retry instead of hanging in `sending`.
  try {
    return { value: renderReview(answer, session) }
  } catch (failure) {
    return { error: sentenceOf(failure, TEXT.notProcessed) }
  }
}

// --- What the dialog shows

function say({ status }: Dialog, text: string) {
  // Takes back the `off` that showTime has set, before the text changes, so that role `status`
  // announces this message.
  status.removeAttribute('aria-live')
  status.textContent = text
}

/** Only the start is read aloud: a screen reader that counts would be heard in the recording. */
function showTime({ status }: Dialog, seconds: number, max: number) {
  // The text for second 0 is still announced; from second 1 the count goes on silently.
  if (seconds > 0) status.ariaLive = 'off'
  status.textContent = TEXT.recording(seconds, max)
}

/**
 * Decides which buttons are offered; showButtons is the one place that translates it.
 */
type Stage = 'ready' | 'recording' | 'sending' | 'failed' | 'review'

/** The keyboard goes along: a button that is gone would leave it at the top of the page. */
function showButtons({ startButton, stopButton, retryButton }: Dialog, stage: Stage) {
  startButton.disabled = stage !== 'ready' && stage !== 'failed'
  stopButton.hidden = stage !== 'recording'
  retryButton.hidden = stage !== 'failed'
  // The order is that of preference: after a failure both retry and start are free, and retry gets
  // the focus. While sending, none is free and the focus is left alone.
  const next = [stopButton, retryButton, startButton].find(
    ({ hidden, disabled }) => !hidden && !disabled,
  )
  next?.focus({ preventScroll: true })
}
