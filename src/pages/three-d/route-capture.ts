// A walk through the room with the phone's camera: begun, continued and brought into the project from here.
// Only on a phone that can do it.

import { $, byId, el } from '../../widgets/dom.ts'
import { actionButton } from '../../widgets/parts.ts'
import type { CaptureProgress } from '../../widgets/three-d-menu/types.ts'
import { operations } from './operations.ts'
import { keepWalk } from './project/drafts.ts'
import { asked, isOpen } from './project/questions.ts'
import { isDirty } from './project/record.ts'
import { assertCaptureRoom, importWalkPhotos } from './project/room-photos.ts'
import { saveProject } from './project/saving.ts'
import { report } from './say.ts'
import { type Bridge, state } from './state.ts'

const TEXT = {
  walk: 'Пройти помещение с камерой',
  savedWalks: 'Открыть сохранённый проход',
  opening: 'Открываю проход с камерой для этого помещения…',
  keptOnPhone: 'Проход сохранён на телефоне. Продолжите съёмку, когда будет удобно.',
  notFinished: 'Проход не завершён. Откройте сохранённый проход, чтобы продолжить.',
  // The trim drops the space that is left at the end when the phone sent no message.
  added: (count: number, message: string) =>
    `Кадры прохода добавлены: ${count}. Нажмите «Проанализировать фото». ${message}`.trim(),
  noneAdded: 'В проект не перенесены кадры. Откройте сохранённый проход для повторной загрузки.',
  failed: 'Фото остались на телефоне; повторите синхронизацию.',
  noWalks: 'Для этого помещения нет сохранённых проходов.',
  chooseWalk: 'Выберите проход. После просмотра нажмите «Завершить», чтобы перенести кадры.',
  walksFailed: 'Не удалось открыть сохранённые проходы.',
  // Only an explicit false marks a walk as unfinished; where the phone leaves `finished` out, the
  // label says nothing about it.
  savedWalk: ({ createdAtEpochMs, frames, finished }: SavedWalk) =>
    `${new Date(createdAtEpochMs).toLocaleString('ru-RU')} · ${frames} кадров${finished === false ? ' · не завершён' : ''}`,
}

type Capture = NonNullable<Bridge['capture']>
type ListWalks = NonNullable<Bridge['listCaptures']>
type SavedWalk = Awaited<ReturnType<ListWalks>>[number]
type Options = NonNullable<Parameters<Capture>[0]>

const say = (text: string) => operations.say('project-photo-status', text)

/**
 * Without `capture` nothing is added to the page; without `listCaptures` only the button for a new
 * walk appears. New, resumed and saved walks all go through the one `run`, so each of them
 * disables the main button while it lasts.
 */
export function offerWalks({ capture, listCaptures }: Bridge) {
  if (!capture) return
  const walk = Object.assign(actionButton(TEXT.walk, 'secondary-button'), {
    id: 'capture-room-walk',
  })
  const run = (options: Options) => runWalk(capture, walk, options)
  walk.addEventListener('click', () => void run({}))
  // An event without detail has null there, which starts a walk with empty options, just as a
  // click does.
  walk.addEventListener(
    'resume-capture',
    (event) => void run((event as CustomEvent<Options | null>).detail ?? {}),
  )
  const body = $('.three-d-section-body', byId('controls-photos'))
  body?.prepend(walk, ...(listCaptures ? savedWalks(listCaptures, run) : []))
}

/**
 * `report` catches what the walk throws and writes it into the photo line, so the button comes
 * back after a failure, too.
 */
function runWalk(capture: Capture, button: HTMLButtonElement, options: Options) {
  button.disabled = true
  return report(() => walkRoom(capture, options), 'project-photo-status', TEXT.failed).finally(
    () => {
      button.disabled = false
    },
  )
}

export async function walkRoom(capture: Capture, options: Options) {
  assertCaptureRoom()
  // Taken before the first await: the later `isOpen` checks compare against the project that was
  // open at the press.
  const question = asked()
  // A save that throws ends the walk here, before the camera opens.
  if (isDirty()) await saveProject()
  if (!isOpen(question)) return // The room of another project is not to be filmed.
  say(TEXT.opening)
  // Read before the phone takes over, since `state.stored` may belong to another project by the
  // time it answers.
  const projectId = state.stored.id
  const outcome = (await capture(options)) ?? {}
  const { added = 0, captureProgress: progress, error, message = '' } = outcome
  // Stored before any of the exits below, so that progress is kept even when the phone also
  // reports an error.
  if (progress && projectId) keepProgress(projectId, progress)
  const { ui } = state.page.bridge ?? {}
  if (progress && !progress.finished && !added) {
    ui?.show('controls-photos')
    return say(TEXT.keptOnPhone)
  }
  if (error) throw new Error(error)
  // Either sign is enough to go on: 3 added frames of an unfinished walk are imported, and so is a
  // finished walk that reports 0.
  if (!added && !outcome.finished) return say(message || TEXT.notFinished)
  if (!isOpen(question)) return // The photos wait in the estimate.
  await importWalkPhotos()
  ui?.show('controls-photos')
  // Counts all reference photos of the stored project after the import, not `added`: 4 earlier
  // ones and 3 new ones make 7.
  const { length } = state.stored.referencePhotos
  say(length >= 2 ? TEXT.added(length, message) : message || TEXT.noneAdded)
}

/** The walk belongs to the project that it was begun in, whatever is open when the phone answers. */
function keepProgress(projectId: string, progress: CaptureProgress) {
  keepWalk(projectId, progress)
  if (state.stored.id === projectId) state.page.bridge?.ui?.setCapture(progress)
}

// ---- Walks that are saved on the phone ----

function savedWalks(listCaptures: ListWalks, run: (options: Options) => Promise<void>) {
  const button = Object.assign(actionButton(TEXT.savedWalks, 'secondary-button'), {
    id: 'open-saved-room-walk',
  })
  const list = el('div', { id: 'saved-room-walks', className: 'is-wide editor-buttons' })
  // When the room is refused or the phone fails to answer, the throw comes before the list is
  // touched, and the earlier buttons stay. An empty answer clears them.
  const showWalks = async () => {
    assertCaptureRoom()
    const walks = await listCaptures()
    list.replaceChildren(...walks.map((walk) => savedWalkButton(walk, run)))
    say(walks.length > 0 ? TEXT.chooseWalk : TEXT.noWalks)
  }
  button.addEventListener('click', () => {
    button.disabled = true
    void report(showWalks, 'project-photo-status', TEXT.walksFailed).finally(() => {
      button.disabled = false
    })
  })
  return [button, list]
}

function savedWalkButton(walk: SavedWalk, run: (options: Options) => Promise<void>) {
  const button = actionButton(TEXT.savedWalk(walk), 'secondary-button')
  button.addEventListener('click', () => {
    button.disabled = true
    // The session id tells the phone which walk to open. Both this button and the main one stay
    // disabled until it ends.
    void run({ savedSessionId: walk.sessionId }).finally(() => {
      button.disabled = false
    })
  })
  return button
}
