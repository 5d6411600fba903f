// A recording of somebody who describes a room, and what it proposes to change. Listening takes a while
// and changes nothing, so nobody's save waits for it.

import type { VoiceAnswer } from '../../../src/data/voice-proposal.ts'
import { callerKey, closedTo } from '../credentials.ts'
import { createHearing } from '../dictation/hearing.ts'
import { understandRoom } from '../dictation/index.ts'
import { refuse, type Service, textIn } from '../http.ts'
import { hashOf } from '../secrets.ts'
import { findModule } from '../state.ts'

/**
 * Counted in decoded bytes; the base64 text in the request is about a third longer.
 */
const MAX_RECORDING_BYTES = 8 * 1024 * 1024
const MAX_TEXT_LENGTH = 4000
/**
 * Shared by all callers together, not granted to each.
 */
const MAX_ANSWERS = 100

const TEXT = {
  closed: 'Диктовка для этой компании не подключена.',
  badRecording: 'Запись не читается. Запишите её заново.',
  tooLarge: 'Запись слишком большая. Попробуйте короче.',
  nothingHeard:
    'Речь не распознана. Запишите снова или введите фразу на главной странице сервиса и нажмите «Повторить обработку».',
  notUnderstood: (said: string) =>
    `Не удалось понять запись: «${said}». Скажите, например: «высота два семьдесят, три сорок на четыре двадцать, шесть светильников».`,
  noModule: 'Такой компании здесь нет.',
}

export function addDictation({ app, state, records }: Service) {
  // One hearing serves the three routes below: two of them bring texts, and the voice route asks
  // for them. Created per service, so two services in one process do not mix their texts.
  const hearing = createHearing()
  /** Answers by caller and request: a repeated request gets the one that it has missed. */
  const answers = new Map<string, VoiceAnswer>()

  app.post('/api/admin/estimates/voice', async (call) => {
    const body = call.get('body')
    const refusal = closedTo(call, body.moduleKey)
    if (refusal) return refusal
    const module = findModule(state, body.moduleKey)
    if (!module?.voiceEstimateEnabled) return refuse(call, 403, TEXT.closed)
    // The caller is part of the key, so the same request id from two callers stays two requests.
    const request = `${callerKey(call)} ${textIn(body, 'requestId').slice(0, 100)}`
    // Looked up after the access checks but before the recording is read, so a repeat needs
    // neither its sound nor its text again.
    const known = answers.get(request)
    if (known) return call.json(known)

    const recording = readRecording(textIn(body, 'audioDataUrl'))
    if (!recording) return refuse(call, 400, TEXT.badRecording)
    if (recording.length > MAX_RECORDING_BYTES) return refuse(call, 413, TEXT.tooLarge)
    const transcript = await hearing.textOf(hashOf(recording), module.key)
    if (!transcript) return refuse(call, 422, TEXT.nothingHeard)
    const { catalog, currency: usual } = module.prices
    // A room dictated into an estimate that is not stored yet finds no record here, and the
    // company's usual currency applies.
    const estimate = records.find('estimates', textIn(body, 'estimateId'))
    const currency = estimate?.document.currency ?? usual
    const proposal = understandRoom(transcript, catalog.roomItems, currency)
    if (!proposal) return refuse(call, 422, TEXT.notUnderstood(transcript))
    const answer = { proposal, transcript }
    // Refusals return before this line and are not kept. Somebody whose recording was silent can
    // type the sentence and repeat the same request.
    answers.set(request, answer)
    // A Map goes through its keys in the order they were added, so the oldest go first. At 101
    // answers the first key is deleted, and for the other keys the condition no longer holds.
    for (const oldest of answers.keys()) if (answers.size > MAX_ANSWERS) answers.delete(oldest)
    return call.json(answer)
  })

  /** What the browser has heard beside a recording, named by the hash of its bytes. */
  app.post('/api/heard-speech', (call) => {
    const body = call.get('body')
    hearing.hear(textIn(body, 'recording').slice(0, 100), textOf(textIn(body, 'text')))
    return call.json({})
  })

  app.post('/api/typed-speech', (call) => {
    const body = call.get('body')
    const module = findModule(state, body.moduleKey)
    if (!module) return refuse(call, 404, TEXT.noModule)
    hearing.type(module.key, textOf(textIn(body, 'text')))
    return call.json({})
  })
}

/**
 * Trimmed before cutting, so leading spaces take nothing from the limit; a sentence of mere spaces
 * becomes empty.
 */
const textOf = (text: string) => text.trim().slice(0, MAX_TEXT_LENGTH)

/** Null: no recording, or an empty one. */
function readRecording(dataUrl: string): Buffer | null {
  // What stands before the comma has to name sound or video and end in base64. Parameters may
  // stand between: `data:audio/webm;codecs=opus;base64` passes, `data:text/plain;base64` does not.
  const comma = dataUrl.indexOf(',')
  if (!/^data:(audio|video)\/[^,]*;base64$/.test(dataUrl.slice(0, comma))) return null
  // Node skips characters that are not base64 and does not throw, so unreadable data may end up as
  // no bytes at all.
  const bytes = Buffer.from(dataUrl.slice(comma + 1), 'base64')
  return bytes.length > 0 ? bytes : null
}
