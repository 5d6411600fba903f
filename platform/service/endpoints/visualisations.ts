// Pictures of a room with another ceiling, ordered of one of its photos. Painting takes a while, so it
// happens before the change that stores it.

import { PHOTO_LIMITS } from '../../../src/core/photo-limits.ts'
import { fieldsOf, listOf } from '../../../src/core/unknown-values.ts'
import { findSolution } from '../ai/ceiling-look.ts'
import type { Region } from '../ai/find-ceiling.ts'
import { repaintCeiling, touchUpCeiling } from '../ai/repaint-ceiling.ts'
import { maySee, notSignedIn } from '../credentials.ts'
import { createFairTurns } from '../fair-turns.ts'
import { PICTURES, progressOf } from '../generations.ts'
import { type Call, refuse, type Service, textIn } from '../http.ts'
import { drawInTurn, isWhole, pictureAnswer, readPicture } from '../images.ts'
import { newToken } from '../secrets.ts'
import { type EstimateRecord, findModule, type StoredGeneration } from '../state.ts'
import { answerOf, changeEstimate, mediaOf, visibleEstimate, withMedia } from './estimates.ts'

const VISUALISATION = '/api/admin/estimates/:id/rooms/:roomId/visualization'
const MIN_INSTRUCTION_LENGTH = 3
/**
 * Longer keys are cut rather than refused, so two keys that share their first 200 characters count
 * as the same order.
 */
const MAX_KEY_LENGTH = 200

const TEXT = {
  closed: 'ИИ-визуализация для этой компании не подключена.',
  noRoom: 'Помещения нет в сохранённой смете. Откройте смету заново.',
  noPhoto: 'Фото не найдено. Выберите другое.',
  noSolution: 'Этого варианта потолка больше нет в каталоге. Выберите другой.',
  badMarkup: 'Разметка на фото не читается. Нарисуйте её заново.',
  noGeneration: 'Визуализация не найдена. Откройте смету заново.',
  noPicture: 'У этой визуализации нет изображения, исправлять нечего.',
  nothingToShow: 'У этой визуализации нет изображения. Выберите другую.',
  badInstruction: 'Опишите, что нужно исправить (от 3 символов).',
  badRegion: 'Выделите область на изображении, перетащив прямоугольник.',
  noCeiling: 'Демо, без ИИ: на фото не нашлось потолка.',
}

/**
 * What a request comes to once it has passed its checks: the fields to store, and the work itself,
 * still to be started. A paint() that gives null is stored as well, as a generation without a
 * picture, which progressOf reports as failed once its waiting time is over.
 */
type Order = Pick<StoredGeneration, 'solutionId' | 'solutionName' | 'photoFile'> & {
  paint(): Promise<Buffer | null>
}

export function addVisualisations(service: Service) {
  const { app, state, records, files, change, now } = service
  /** One picture at a time leaves the machine room for everybody's saves. */
  const inTurn = createFairTurns()

  app.post(VISUALISATION, (call) => order(call, (record) => newPicture(call, service, record)))

  app.post(`${VISUALISATION}/:generationId/touch-up`, (call) =>
    order(call, (record) => touchUp(call, service, record)),
  )

  app.post(`${VISUALISATION}/select`, (call) =>
    change(() => {
      const record = visibleRoom(call, service)
      if (record instanceof Response) return record
      const { generationId } = call.get('body')
      const { generations } = mediaOf(record, call.req.param('roomId')).visualization
      const chosen = generations.find(({ id }) => id === generationId)
      // An explicit null takes the choice back and is let through; a missing id is not null, finds
      // nothing and gets the 404.
      if (generationId !== null && !chosen) return refuse(call, 404, TEXT.noGeneration)
      // A picture that still shows as queued or processing may be chosen; if it turns out to have
      // failed, choiceOf goes back to the choice it replaced.
      if (chosen && progressOf(chosen, now()).status === 'failed')
        return refuse(call, 409, TEXT.nothingToShow)
      const next = choose(call, service, record, chosen?.id ?? null, generations)
      return call.json({ estimate: answerOf(next, now()) })
    }),
  )

  app.get('/api/generations/:id', (call) => {
    const credentials = call.get('credentials')
    if (credentials.length === 0) return notSignedIn(call)
    // Searches only the estimates that these credentials may see, so somebody else's generation
    // gets the same 404 as one that does not exist.
    const generation = records
      .list('estimates')
      .filter((record) => maySee(credentials, record))
      .flatMap(({ media }) => media.flatMap(({ visualization }) => visualization.generations))
      .find(({ id }) => id === call.req.param('id'))
    if (!generation) return refuse(call, 404, TEXT.noGeneration)
    const progress = progressOf(generation, now())
    return call.json({
      ...progress,
      ...(progress.status === 'failed' && { error: TEXT.noCeiling }),
    })
  })

  // Serves the address that progressOf gives as resultUrl. The token finds the picture, not the
  // generation's id; a generation without a picture has no token and never matches.
  app.get(`${PICTURES}/:token`, async (call) => {
    const picture = records
      .list('estimates')
      .flatMap(({ media }) => media.flatMap(({ visualization }) => visualization.generations))
      .find((entry) => entry.picture?.token === call.req.param('token'))?.picture
    if (!picture) return refuse(call, 404, TEXT.noGeneration)
    return pictureAnswer(await files.read(picture.file), 'image/jpeg')
  })

  // Shared path of both kinds of order. The checks in read() run first, so a refused request never
  // waits for a turn; then come painting and storing the file, and last the change that records
  // them. Turns go by moduleKey, so a company with many orders delays another by one picture at a
  // time.
  async function order(
    call: Call,
    read: (record: EstimateRecord) => Promise<Order | Response> | Order | Response,
  ) {
    const record = visibleRoom(call, service)
    if (record instanceof Response) return record
    if (!findModule(state, record.moduleKey)?.aiAllowed) return refuse(call, 403, TEXT.closed)
    const key = textIn(call.get('body'), 'idempotencyKey').slice(0, MAX_KEY_LENGTH)
    // Without a key each request is a new order; with one, a repeated request gets the estimate as
    // it stands and paints nothing.
    const requestKey = key || crypto.randomUUID()
    if (isOrdered(record, requestKey)) return call.json({ estimate: answerOf(record, now()) })
    const wanted = await read(record)
    if (wanted instanceof Response) return wanted
    const { paint, ...fields } = wanted
    const painted = await inTurn(record.moduleKey, paint)
    // The file is written before the record that names it, so no stored generation points to a
    // picture that is not there yet.
    const picture = painted && { file: await files.write(painted), token: newToken() }

    // The record is looked up again because choose() writes the whole list of generations back:
    // the list from before the painting would drop whatever was stored meanwhile.
    return change(() => {
      const current = visibleRoom(call, service) // the room may be gone by now, or the order came twice
      if (current instanceof Response) return current
      if (isOrdered(current, requestKey)) return call.json({ estimate: answerOf(current, now()) })
      const id = crypto.randomUUID()
      const orderedAt = now().toISOString()
      const { visualization } = mediaOf(current, call.req.param('roomId') ?? '')
      // What is left beside the generations is the choice so far. With g1 chosen, the new
      // generation keeps { selectedGenerationId: 'g1', selectedFor } as replaced, and choiceOf
      // returns to g1 if the new one fails.
      const { generations, ...replaced } = visualization
      const ordered = { id, requestKey, orderedAt, ...fields, picture, replaced }
      const next = choose(call, service, current, id, [...generations, ordered])
      return call.json({ estimate: answerOf(next, now()) })
    })
  }
}

async function newPicture(
  call: Call,
  { state, files }: Service,
  record: EstimateRecord,
): Promise<Order | Response> {
  const { photoId, solutionId, markupImageDataUrl } = call.get('body')
  const { photos } = mediaOf(record, call.req.param('roomId') ?? '')
  const photo = photos.find(({ id }) => id === photoId)
  if (!photo) return refuse(call, 404, TEXT.noPhoto)
  const own = findModule(state, record.moduleKey)?.prices.solutions ?? []
  const solution = findSolution(solutionId, own)
  if (!solution) return refuse(call, 404, TEXT.noSolution)
  const markup =
    typeof markupImageDataUrl === 'string' ? await readPicture(markupImageDataUrl) : null
  // A few bytes may say that they hold a gigapixel: such a picture is never unpacked.
  const isReadable =
    markup &&
    Math.max(markup.width, markup.height) <= PHOTO_LIMITS.markupSide &&
    (await drawInTurn(record.moduleKey, () => isWhole(markup)))
  // Markup may be left out, but what was sent must be readable: null, a number or a broken picture
  // is refused instead of being painted without it.
  if (markupImageDataUrl !== undefined && !isReadable) return refuse(call, 400, TEXT.badMarkup)
  return {
    solutionId: solution.id,
    solutionName: solution.name,
    photoFile: photo.file,
    // The photo is read only when the turn comes, so waiting orders do not hold its bytes in
    // memory.
    paint: async () =>
      repaintCeiling(await files.read(photo.file), solution.look, { markup: markup?.bytes }),
  }
}

/**
 * Orders a corrected copy of an earlier picture. The base generation stays as it is; the result is
 * stored as a new one with the same solution and photo.
 */
function touchUp(call: Call, { state, files }: Service, record: EstimateRecord): Order | Response {
  const body = call.get('body')
  const { generations } = mediaOf(record, call.req.param('roomId') ?? '').visualization
  const base = generations.find(({ id }) => id === call.req.param('generationId'))
  if (!base) return refuse(call, 404, TEXT.noGeneration)
  const { picture, solutionId, solutionName, photoFile } = base
  if (!picture) return refuse(call, 409, TEXT.noPicture)
  // Blanks at the ends do not count towards the three characters, and the lower case is needed
  // below, where the pattern has small letters only.
  const instruction = textIn(body, 'instruction').trim().toLowerCase()
  if (instruction.length < MIN_INSTRUCTION_LENGTH) return refuse(call, 400, TEXT.badInstruction)
  const region = readRegion(body.region)
  if (!region) return refuse(call, 400, TEXT.badRegion)
  // A generation keeps only the id and name of its solution, so the look is fetched from the
  // catalogue again, and a solution removed since then ends in a 404.
  const own = findModule(state, record.moduleKey)?.prices.solutions ?? []
  const solution = findSolution(solutionId, own)
  if (!solution) return refuse(call, 404, TEXT.noSolution)
  // This yes or no is all that painting learns of the instruction: "Добавь лампу" contains "добав"
  // and gives true, "Убери пятно" gives false.
  const addsLamp = /добав|нужен|нужн|поставь|ещ[её]/.test(instruction)
  return {
    solutionId,
    solutionName,
    photoFile,
    async paint() {
      const [photo, result] = [await files.read(photoFile), await files.read(picture.file)]
      return touchUpCeiling(photo, result, solution.look, region, { addsLamp })
    },
  }
}

/** Null: not four corners within the picture. */
function readRegion(value: unknown): Region | null {
  // The corners may come in any order, since only their extremes count: x of 0.6, 0.2, 0.2, 0.6
  // and y of 0.1, 0.1, 0.4, 0.4 give left 0.2, right 0.6, top 0.1, bottom 0.4.
  const points = listOf(fieldsOf(value).points).map(fieldsOf)
  const [xs, ys] = [points.map(({ x }) => Number(x)), points.map(({ y }) => Number(y))]
  // Text that is no number becomes NaN, which fails both comparisons and so refuses the region.
  if (points.length !== 4 || ![...xs, ...ys].every((share) => share >= 0 && share <= 1)) return null
  const [left, right] = [Math.min(...xs), Math.max(...xs)]
  const [top, bottom] = [Math.min(...ys), Math.max(...ys)]
  // A region without width or height, such as four equal points, is refused too.
  return left < right && top < bottom ? { left, top, right, bottom } : null
}

/** The estimate, when it has the room that is asked for. */
function visibleRoom(call: Call, service: Service): EstimateRecord | Response {
  const record = visibleEstimate(call, service)
  if (record instanceof Response) return record
  return record.document.rooms.some(({ id }) => id === call.req.param('roomId'))
    ? record
    : refuse(call, 404, TEXT.noRoom)
}

/**
 * The key counts for the whole estimate, not just for the room in the path.
 */
function isOrdered(record: EstimateRecord, requestKey: string): boolean {
  return record.media.some(({ visualization }) =>
    visualization.generations.some((generation) => generation.requestKey === requestKey),
  )
}

function choose(
  call: Call,
  service: Service,
  record: EstimateRecord,
  selectedGenerationId: string | null,
  generations: StoredGeneration[],
): EstimateRecord {
  const roomId = call.req.param('roomId') ?? ''
  const room = record.document.rooms.find(({ id }) => id === roomId)
  // Remembers the ceiling that the room had at the moment of choosing. When the room's selection
  // changes later, visualizationAnswer finds the two different and reports needsReview.
  const selectedFor = room?.ceilingSelection ?? null
  const visualization = { generations, selectedGenerationId, selectedFor }
  return changeEstimate(call, service, record, withMedia(record, roomId, { visualization }))
}
