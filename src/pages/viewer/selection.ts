// The client's choice on its way to the company: what is sent, what the service has confirmed, and what the
// client is told of it.

import {
  type CeilingDesign,
  describeDesign,
  validateDesign,
} from '../../core/design-commands/index.ts'
import { fieldsOf } from '../../core/unknown-values.ts'
import { answerBody } from '../../data/answer-body.ts'
import { mayHaveArrived } from '../../data/service-request.ts'
import { byId } from '../../widgets/dom.ts'
import { sentenceOf } from '../../widgets/failures.ts'
import type { SavedChoice } from './release.ts'
import { requestRelease, sentenceIn } from './service.ts'
import { type OpenedRoom, openedRoom, signatureOf, state } from './state.ts'
import { setStatus } from './status.ts'

const TEXT = {
  saving: 'Сохраняем ваш выбор…',
  saved: (choice: string) => `Ваш выбор сохранён: ${choice}.`,
  managerSees: 'Менеджер его увидит.',
  changedMeanwhile:
    'После этого вы внесли изменения — нажмите «Выбрать этот вариант» ещё раз, чтобы сохранить и их.',
  savedAt: (time: string, choice: string) => `Ваш выбор от ${time} сохранён: ${choice}.`,
  unsaved: 'Есть изменения — нажмите «Выбрать этот вариант», чтобы сохранить.',
  refused: 'Не удалось сохранить выбор.',
  notSent: 'Не удалось сохранить выбор. Проверьте связь и попробуйте ещё раз.',
}

const describeForClient = (variantName: string, design: CeilingDesign) =>
  `${variantName} — ${describeDesign(design)}`

/** `changed`: stored, but the screen shows another ceiling by now. */
type Outcome = 'saved' | 'changed' | 'failed'

let lastSave = Promise.resolve<Outcome>('saved')

/** A request went out, and no answer came: the service may have the earlier choice or the new one. */
let isInDoubt = false

/** One request at a time: of two on their way nobody could say which one the service has kept. */
export function save(): Promise<Outcome> {
  lastSave = lastSave.then(send)
  return lastSave
}

async function send(): Promise<Outcome> {
  const room = openedRoom()
  const button = byId<HTMLButtonElement>('save')
  button.disabled = true
  setStatus(TEXT.saving)
  const signature = signatureOf(room)
  const ticket = room.saves.begin(signature)
  const sent = { design: room.session.design, variantName: nameOfVariant(room) }
  const wasInDoubt = isInDoubt
  isInDoubt = true
  try {
    const answer = await requestRelease('/selection', { method: 'POST', body: signature })
    // The sign-in page of a hotel's network may answer "200 OK" to anything, but never with the service's JSON.
    const body = await answerBody(answer)
    if (body && !mayHaveArrived(answer)) isInDoubt = wasInDoubt && !answer.ok
    const { selection, error } = fieldsOf(body)
    if (!answer.ok || !body) throw new Error(sentenceIn(error) ?? TEXT.refused)
    room.saves.finish(ticket)
    const stored = { ...sent, ...storedChoice(selection, room) }
    const isSame = !room.saves.isDirty(signatureOf(room))
    const saved = TEXT.saved(describeForClient(stored.variantName, stored.design))
    if (isSame) setStatus(`${saved} ${TEXT.managerSees}`, 'saved')
    else setStatus(`${saved} ${TEXT.changedMeanwhile}`)
    return isSame ? 'saved' : 'changed'
  } catch (error) {
    setStatus(sentenceOf(error, TEXT.notSent), 'error')
    return 'failed'
  } finally {
    button.disabled = false
  }
}

const nameOfVariant = ({ release, session }: OpenedRoom) =>
  release.variants.find(({ id }) => id === session.tag)?.name ?? ''

/** Where the answer lacks a name or a valid design, what was sent counts as stored. */
function storedChoice(selection: unknown, { context }: OpenedRoom) {
  const { variantName, design: answered } = fieldsOf(selection)
  const { design } = validateDesign(answered, context)
  return {
    ...(typeof variantName === 'string' && variantName && { variantName }),
    ...(design && { design }),
  }
}

const localTime = new Intl.DateTimeFormat('ru-RU', { dateStyle: 'short', timeStyle: 'short' })

/** Tells of the client's earlier choice, with which the room has opened. */
export function showSavedChoice({ createdAt, variantName, design }: SavedChoice) {
  const time = Date.parse(createdAt)
  const choice = describeForClient(variantName, design)
  const isDated = !Number.isNaN(time)
  setStatus(isDated ? TEXT.savedAt(localTime.format(time), choice) : TEXT.saved(choice), 'saved')
}

/** Reminds the client after a change that it is not sent yet, but only where a first choice was saved. */
export function noteUnsaved() {
  setStatus(state.room?.saves.hasSaved && isUnsaved() ? TEXT.unsaved : '')
}

/** Whether the client would lose something by leaving. */
export function isUnsaved(): boolean {
  const { room } = state
  if (!room) return false
  if (isInDoubt) return true
  const signature = signatureOf(room)
  return room.saves.hasSaved ? room.saves.isDirty(signature) : signature !== room.firstSignature
}
