// Has the service look for furniture on the project's photos. That takes minutes, so it works in the
// background and is asked for its state; a result for another project than the open one is left to it.

import type { PhotoAnalysis, ThreeDProject } from '../../../core/three-d-project/types.ts'
import { mayHaveArrived } from '../../../data/service-request.ts'
import { byId, scrollToElement } from '../../../widgets/dom.ts'
import { fillSelect, setText } from '../../../widgets/parts.ts'
import { aiState, whileAiWorks } from '../company.ts'
import { operations } from '../operations.ts'
import { asked, isOpen, type Question } from '../project/questions.ts'
import { isDirty } from '../project/record.ts'
import { importWalkPhotos, takeNewPhotos } from '../project/room-photos.ts'
import { saveProject } from '../project/saving.ts'
import { change } from '../project/versions.ts'
import { isAuthenticated, PROJECTS, request, requestAbout } from '../service.ts'
import { state } from '../state.ts'

const POLL_MS = 4000
const MAX_WAIT_MS = 11 * 60_000
const FEWEST_PHOTOS = 2

const TEXT = {
  automatic: (model: string) => `авто (${model})`,
  newestModel: 'новейшая модель сервиса',

  walkPhotos: 'Проверяю отправку всех кадров прохода…',
  saveFirst: 'Сначала сохраните проект.',
  fewPhotos: 'Добавьте хотя бы два фото комнаты.',
  unsaved: 'Сначала сохраните проект: анализ идёт по сохранённому замеру.',
  notStarted: (status: number) => `Сервис анализа недоступен (HTTP ${status}). Попробуйте позже.`,
  unnamedModel: 'модель',
  running: (model: string, seconds: number) =>
    `Распознаю мебель на фото (${model})… прошло ${seconds} с. Можно не закрывать страницу: обычно 1–4 минуты.`,
  tooLong: 'Анализ идёт дольше 11 минут. Обновите страницу позже — результат сохранится в проекте.',
  noState: (status: number) => `Не удалось узнать состояние анализа (HTTP ${status}).`,
  failed: 'Не удалось провести анализ фото.',
  lost: 'Анализ прервался (сервер перезапускался). Запустите ещё раз.',
  noResult: 'Сервис не вернул результат анализа.',
  done: (seconds: number, model: string, photos: number, hints: string) =>
    `Готово за ${seconds} с (${model}). Обработано фото: ${photos}${hints}. Выберите предметы ниже. Размеры и положение приблизительные; контур комнаты не изменён.`,
  hinted: (count: number) => `, с подсказкой «что на фото»: ${count}`,
  unhinted: ' — ни у одного нет подсказки «что на фото», расстановка может быть неточной',
}

const modelList = () => byId<HTMLSelectElement>('analysis-model')

let areModelsLoaded = false

/** A failure changes nothing: the list is asked for again when the photos are drawn next. */
export async function loadAnalysisModels(): Promise<void> {
  if (areModelsLoaded || !isAuthenticated()) return
  areModelsLoaded = true
  const { ok, data } = await request<{ models: string[]; defaultModel: string }>(
    `${PROJECTS}/analysis-models`,
  )
  areModelsLoaded = ok && Array.isArray(data.models)
  if (!areModelsLoaded) return
  fillSelect(modelList(), [
    { value: '', text: TEXT.automatic(data.defaultModel || TEXT.newestModel) },
    ...(data.models ?? []).map((model) => ({ value: model, text: model })),
  ])
}

/** Throws a sentence for the employee. */
export async function analyzeProjectPhotos(): Promise<void> {
  const { available, text } = aiState()
  if (!available) throw new Error(text)
  if (state.access.isAiAtWork) return
  await whileAiWorks(async () => {
    if (await bringPhotos()) await analyse()
  })
}

/** False: another project was opened meanwhile, and nobody has asked for its analysis. */
async function bringPhotos(): Promise<boolean> {
  const question = asked()
  const { bridge } = state.page
  if (bridge && isDirty()) await saveProject()
  if (!isOpen(question)) return false
  // A browser has no walk whose photos could still be missing: what the project has is analysed.
  if (!bridge || bridge.web) await takeNewPhotos()
  else {
    operations.say('project-photo-status', TEXT.walkPhotos)
    await importWalkPhotos()
  }
  return isOpen(question)
}

async function analyse() {
  const { id, referencePhotos } = state.stored
  if (id === null) throw new Error(TEXT.saveFirst)
  if (referencePhotos.length < FEWEST_PHOTOS) throw new Error(TEXT.fewPhotos)
  if (isDirty()) throw new Error(TEXT.unsaved)
  const chosen = modelList().value
  const path = `${PROJECTS}/${id}/photo-analysis`
  const body = { background: true, ...(chosen && { model: chosen }) }
  const question = asked()
  const started = await change(
    () => requestAbout<StartAnswer>(path, { method: 'POST', body, about: id }),
    TEXT.notStarted,
    question,
  )
  if (!started) return
  const began = Date.now()
  const model = started.model || chosen || TEXT.unnamedModel
  const project = started.project ?? (await resultOf({ path, question, model, began }))
  if (!project) return
  if (!project.photoAnalysis) throw new Error(TEXT.noResult)
  operations.refreshNow()
  showResult()
  operations.say(
    'project-photo-status',
    summaryOf(project.photoAnalysis, secondsSince(began), model),
  )
}

interface StartAnswer {
  model: string
  project: ThreeDProject
}

function showResult() {
  const result = byId('photo-analysis')
  // Only a hidden tab is shown: one that is shown anew begins at its top.
  if (result.getClientRects().length === 0) state.page.bridge?.ui?.show('analysis')
  scrollToElement(result, 'nearest')
}

const secondsSince = (began: number) => Math.round((Date.now() - began) / 1000)

interface AnalysisState {
  status: string
  error: string
  project: ThreeDProject
}

interface Job {
  path: string
  question: Question
  model: string
  began: number
}

/** Null: another project has been opened. */
async function resultOf({ path, question, model, began }: Job): Promise<ThreeDProject | null> {
  let wasUnanswered = false
  const ask = async () => {
    const answer = await requestAbout<AnalysisState>(path, { about: question.id })
    // The first request without an answer doesn't count: a phone loses the one with which it falls asleep.
    const isFirstMiss = mayHaveArrived(answer) && !wasUnanswered
    wasUnanswered = mayHaveArrived(answer)
    return isFirstMiss ? { ...answer, ok: true } : answer
  }
  for (;;) {
    showProgress(TEXT.running(model, secondsSince(began)))
    await sleep(POLL_MS)
    const answer = await change(ask, TEXT.noState, question)
    if (!answer) return null
    const { status, error, project } = answer
    if (status === 'error') throw new Error(error || TEXT.failed)
    if (status === 'idle') throw new Error(TEXT.lost)
    if (status === 'done') return project ?? noResult()
    if (Date.now() - began > MAX_WAIT_MS) throw new Error(TEXT.tooLong)
  }
}

function noResult(): never {
  throw new Error(TEXT.noResult)
}

const sleep = (ms: number) => new Promise<void>((resolve) => setTimeout(resolve, ms))

/** The first line is news; the seconds that follow are only there for whoever looks at them. */
function showProgress(text: string) {
  const line = byId('project-photo-status')
  if (line.textContent?.startsWith(text.slice(0, text.indexOf('…')))) setText(line, text)
  else operations.say('project-photo-status', text)
}

function summaryOf(analysis: PhotoAnalysis, seconds: number, model: string): string {
  const { hintedPhotoCount: hinted, sourcePhotoCount } = analysis
  const hints = hinted ? TEXT.hinted(hinted) : TEXT.unhinted
  const photos = sourcePhotoCount ?? state.stored.referencePhotos.length
  return TEXT.done(seconds, analysis.model || model, photos, hints)
}
