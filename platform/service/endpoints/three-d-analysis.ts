// The furniture on a project's photos: recognised in the background, corrected by the employee, and placed
// on the saved plan each time.

import {
  describeWalls,
  placeWallItems,
  planFingerprint,
  planForAnalysis,
  type WallItemRow,
} from '../../../src/core/furniture-plan/index.ts'
import type { PhotoAnalysis } from '../../../src/core/three-d-project/types.ts'
import { isRecordList } from '../../../src/core/unknown-values.ts'
import { findFurniture } from '../ai/furniture-finder.ts'
import { notSignedIn } from '../credentials.ts'
import { createFairTurns } from '../fair-turns.ts'
import { isOverloaded, refuse, type Service } from '../http.ts'
import { findModule, type ThreeDProjectRecord } from '../state.ts'
import { changeProject, outdated, projectAnswer, visibleProject } from '../three-d/projects.ts'
import { PROJECTS } from './three-d-projects.ts'

const MODELS = ['demo-1', 'demo-2'] as const
const FEWEST_PHOTOS = 2
/** A list may be longer than what is placed of it: the first twenty rows. */
const MAX_ROWS = 100

const TEXT = {
  closed: 'ИИ-анализ для этой компании не подключён.',
  fewPhotos: 'Добавьте хотя бы два фото комнаты.',
  failed: 'Фото не удалось прочитать. Замените их и запустите анализ ещё раз.',
  badList: 'Список мебели не читается. Обновите страницу и повторите.',
  otherPlan: 'Замер комнаты изменился. Откройте проект заново и повторите расстановку.',
  found: (count: number) =>
    `Демо, без ИИ: предметы найдены по цвету и пропорциям, всего ${count}. Сверьте вид и размеры.`,
  nothingFound: 'Демо, без ИИ: на фото видны только стены, пол и потолок.',
  byHand: 'Список составлен вручную.',
}

/**
 * A photo analysis is started by the POST, asked after by the GET until it is done, and corrected
 * by the PUT. The GET answers from two places: the running set in memory and analysisJob in the
 * record.
 */
export function addThreeDAnalysis(service: Service) {
  const { app, state, records, now } = service
  /** What this run of the service works on; a job that is only in the record was lost by a restart. */
  const running = new Set<string>()
  const inTurn = createFairTurns()

  app.get(`${PROJECTS}/analysis-models`, (call) =>
    call.get('credentials').length === 0
      ? notSignedIn(call)
      : call.json({ models: MODELS, defaultModel: MODELS[0] }),
  )

  app.post(`${PROJECTS}/:id/photo-analysis`, (call) => {
    const record = visibleProject(call, service)
    if (record instanceof Response) return record
    // A module that is not found counts as closed too: the optional chain gives undefined.
    if (!findModule(state, record.moduleKey)?.aiAllowed) return refuse(call, 403, TEXT.closed)
    // A second start while the first is still at work begins nothing. It answers with the model of
    // the running job, whatever model the body names.
    if (running.has(record.id)) return call.json({ model: record.analysisJob?.model ?? MODELS[0] })
    if (record.photos.length < FEWEST_PHOTOS) return refuse(call, 400, TEXT.fewPhotos)
    // An unknown or absent model name falls back to the first one rather than being refused.
    const model = MODELS.find((one) => one === call.get('body').model) ?? MODELS[0]
    // Marked before the job has its turn, so that a project waiting in the queue already answers
    // "running". There is no await between the check above and this line, so two requests cannot
    // both get past it.
    running.add(record.id)
    records.put('three-d-projects', { ...record, analysisJob: { model } })
    // Not awaited: the page has its answer at once and asks the GET for the outcome. A failed
    // analysis is caught inside work.
    void inTurn(record.moduleKey, () => work(record, model))
    return call.json({ model })
  })

  app.get(`${PROJECTS}/:id/photo-analysis`, (call) => {
    const record = visibleProject(call, service)
    if (record instanceof Response) return record
    const { id, analysisJob, photoAnalysis } = record
    // The set is asked first, because the record carries the job while it is at work as well.
    // After that an error is told, and a job with neither error nor run is a lost one: it answers
    // "idle", even if an older analysis is stored.
    if (running.has(id)) return call.json({ status: 'running' })
    if (analysisJob?.error) return call.json({ status: 'error', error: analysisJob.error })
    if (analysisJob || !photoAnalysis) return call.json({ status: 'idle' })
    return call.json({ status: 'done', project: projectAnswer(record, service) })
  })

  app.put(`${PROJECTS}/:id/furniture-list`, (call) => {
    const record = visibleProject(call, service)
    if (record instanceof Response) return record
    const conflict = outdated(call, record)
    if (conflict) return conflict
    const { items, planFingerprint: fingerprint } = call.get('body')
    // The list check comes first, since length and some need a list. A hundred rows pass, 101 are
    // refused.
    if (!isRecordList(items) || items.length > MAX_ROWS || items.some(isOverloaded))
      return refuse(call, 400, TEXT.badList)
    // The page sends back the fingerprint of the plan that its rows were made for. Rows made for
    // other walls would be placed wrongly on this plan, so they are refused.
    if (fingerprint !== planFingerprint(planOf(record))) return refuse(call, 409, TEXT.otherPlan)
    const { photoAnalysis = emptyAnalysis } = record
    const changed = changeProject(service, record, {
      photoAnalysis: {
        ...photoAnalysis,
        ...placedOn(record, items as WallItemRow[]),
        editedAt: now().toISOString(),
      },
    })
    return call.json({ project: projectAnswer(changed, service) })
  })

  /** Looks at the project as it was saved; photos or room may be others by the time it is done. */
  async function work(record: ThreeDProjectRecord, model: string) {
    // A failure becomes null here, so that the code below can store it as the job's error.
    const result = await analyse(record, model).catch((error) => {
      console.error(error)
      return null
    })
    try {
      await service.change(() => {
        // Read again, because the analysis took its time: the project may have been saved or
        // deleted meanwhile. What is stored builds on the current record, not on the one the job
        // began with.
        const current = records.find('three-d-projects', record.id)
        if (!current) return
        // The job has to leave the record on success: with it still there, the GET would answer
        // "idle" in spite of the new analysis.
        const { analysisJob, ...rest } = current
        if (result) changeProject(service, rest, { photoAnalysis: result })
        else
          records.put('three-d-projects', { ...rest, analysisJob: { model, error: TEXT.failed } })
      })
    } catch (error) {
      console.error(error) // Nothing was stored: whoever asks hears that the job was lost.
    } finally {
      // Comes after the storing, so that nobody who asks in between takes a finishing job for a
      // lost one. Being in finally, it also runs when storing fails; otherwise the project would
      // answer "running" until a restart.
      running.delete(record.id)
    }
  }

  async function analyse(record: ThreeDProjectRecord, model: string): Promise<PhotoAnalysis> {
    // One file that cannot be read rejects the whole list, and with it the analysis.
    const photos = await Promise.all(
      record.photos.map(async (photo) => ({
        ...photo,
        bytes: await service.files.read(photo.file),
      })),
    )
    const items = await findFurniture(photos, {
      plan: planOf(record),
      roomSpec: record.room?.roomSpec,
      photoAlignments: record.design.photoAlignments,
    })
    // One row of medium confidence lifts the whole analysis to "medium"; an empty list is "low".
    // "high" is not given here, it belongs to the list written by hand.
    return {
      ...placedOn(record, items),
      model,
      confidence: items.some(({ confidence }) => confidence === 'medium') ? 'medium' : 'low',
      roomNote: items.length > 0 ? TEXT.found(items.length) : TEXT.nothingFound,
      sourcePhotoCount: photos.length,
      hintedPhotoCount: photos.filter(({ view }) => view).length,
    }
  }
}

/** Stands in for the analysis where somebody writes the list by hand. */
const emptyAnalysis = {
  confidence: 'high',
  roomNote: TEXT.byHand,
  model: '',
  sourcePhotoCount: 0,
  hintedPhotoCount: 0,
} as const

/**
 * The finder, the placing and the fingerprint check share this plan. If one of them built its own,
 * fingerprints would differ without a change of the room.
 */
const planOf = ({ design, room }: ThreeDProjectRecord) =>
  planForAnalysis({ ...design, roomSpec: room?.roomSpec })

/**
 * The rows are placed anew from the plan of the given record, and its fingerprint, contour and
 * height are stored beside them. So the result tells which plan it was made for, also after the
 * room has changed.
 */
function placedOn(record: ThreeDProjectRecord, items: WallItemRow[]) {
  const plan = planOf(record)
  return {
    mode: 'plan',
    walls: describeWalls(items, plan),
    items,
    furniture: placeWallItems(items, plan),
    planFingerprint: planFingerprint(plan),
    planContour: record.design.contour,
    planHeight: plan.height,
  } as const
}
