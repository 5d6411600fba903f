// What the people do: employees on their phones, and one at a desk. Each text that somebody types is
// unique and stays in the estimate's notes, so that a lost version shows.

import { DEMO_ADMINISTRATOR_PASSWORD, DEMO_MODULE } from '../../../platform/service/index.ts'
import { draftOf, roomWith } from '../../../src/core/estimate-model/sample.ts'
import type { EstimateDraft } from '../../../src/core/estimate-model/types.ts'
import type { StoredEstimate } from '../../../src/data/data-source/contract.ts'
import { documentOfNew, localId, newEstimateId } from '../../../src/data/ids.ts'
import { selectRows } from '../../../src/data/phone-store/rows.ts'
import { addFile, letGo, photosToGo, removeFile, takeAlong, takeWalk } from './files.ts'
import { databaseOf, isSignedOut, type Phone, signIn } from './phone.ts'
import { maySee, type Page, textsIn, type World, waitFor } from './world.ts'

const MAX_NOTES = 1900
const ROOMS = ['kitchen', 'hall']

/** The names of their phones, and their logins. Anna is an owner at times. */
const ESTIMATORS = [
  ['b', 'anna'],
  ['d', 'boris'],
] as const

const DESK: Page = { isDead: false }

export interface Employee {
  phone: Phone
  /** What the estimate page holds open. */
  open: StoredEstimate | null
  /** The phone shows that this estimate changed underneath. */
  isOutdated: boolean
  /** The employee waits for the phone. */
  isBusy: boolean
}

export async function act(world: World, employee: Employee): Promise<void> {
  const { phone } = employee
  const { core, session } = phone
  if (!core || !session) return
  if (isSignedOut(phone)) {
    await signIn(phone)
    world.count('sign-ins')
    await phone.kill()
    employee.open = null
    await phone.start()
    return
  }
  if (employee.isOutdated && employee.open && world.chance(0.9)) await reopen(employee)
  // Whoever asks for the orders looks at what the phone asks him.
  if (phone.isListComing && world.chance(0.5)) return choose(world, employee)
  const roll = world.random()
  if (roll < 0.45) await type(world, employee)
  else if (roll < 0.6) await openAnother(world, employee)
  else if (roll < 0.68) await create(world, employee)
  else if (roll < 0.8) await addToRoom(world, employee)
  else if (roll < 0.85 && employee.open) await removeFile(world, phone, employee.open.id)
  else if (roll < 0.88) await remove(world, employee)
  else if (roll < 0.96) await choose(world, employee)
  else void phone.scheduler?.check(true)
}

async function reopen(employee: Employee) {
  const { open, phone } = employee
  employee.isOutdated = false
  const answer = open && (await phone.core?.loadEstimate(open.id))
  employee.open = answer?.data.estimate ?? null
}

async function openAnother(world: World, employee: Employee) {
  const list = await employee.phone.core?.listEstimates(DEMO_MODULE)
  const row = world.pick(list?.data.estimates ?? [])
  const answer = row && (await employee.phone.core?.loadEstimate(row.id))
  employee.open = answer?.data.estimate ?? null
  employee.isOutdated = false
}

export async function type(world: World, employee: Employee) {
  const { open, phone } = employee
  if (!open || open.notes.length > MAX_NOTES) return openAnother(world, employee)
  const text = world.newText(phone.name)
  await save(world, employee, withText(world, open, text), text)
}

/** Some take photos before they type the name. An app that was closed over that offers the draft again. */
async function create(world: World, employee: Employee) {
  const { phone } = employee
  employee.open = null
  const left = await leftDraft(phone)
  const document = left ?? localId('document')
  if (!left && world.chance(0.5))
    await addFile(world, phone, { estimateId: newEstimateId(document), roomId: 'kitchen' })
  const text = world.newText(phone.name)
  await save(world, employee, newDraft(text), text, document)
}

async function leftDraft({ core }: Phone): Promise<string | undefined> {
  const [id] = (await core?.draftFiles())?.data.drafts?.keys() ?? []
  return id && documentOfNew(id)
}

/** Goes on with each draft that was left when the app was closed. */
export async function takeUpDrafts(world: World, employee: Employee) {
  while (await leftDraft(employee.phone)) await create(world, employee)
}

const saveWith = (world: World, employee: Employee, draft: EstimateDraft) => {
  const text = world.newText(employee.phone.name)
  return save(world, employee, { ...draft, notes: `${draft.notes} ${text}` }, text)
}

async function save(
  world: World,
  employee: Employee,
  draft: EstimateDraft,
  text: string,
  document?: string,
) {
  const { open, phone } = employee
  const answer = await phone.core?.saveEstimate({
    moduleKey: DEMO_MODULE,
    id: open?.id ?? null,
    draft,
    expectedRevision: open?.revision ?? null,
    ...(document && { input: { document, seq: 1 } }),
  })
  if (answer?.status === 0) throw new Error(answer.data.error)
  world.count('saves')
  if (answer?.ok) world.kept.set(text, `${phone.name} ${answer.data.estimate?.id}`)
  if (open && draft.rooms.length < open.rooms.length) await letGo(world, phone, open.id)
  employee.open = answer?.data.estimate ?? null
}

function newDraft(text: string): EstimateDraft {
  const rooms = ROOMS.map((id) => roomWith({ id, name: id }))
  return draftOf({ customer: { name: `new ${text}` }, rooms, notes: text })
}

/** Now and then a room goes or comes back, or gets a name that the service refuses. */
function withText(world: World, draft: EstimateDraft, text: string): EstimateDraft {
  const roll = world.random()
  const [first, ...others] = draft.rooms
  let rooms = draft.rooms.map((room) => ({ ...room, name: room.name || room.id }))
  if (first && roll < 0.04) rooms = others
  else if (first && roll < 0.08) rooms = [{ ...first, name: '' }, ...others]
  else if (roll < 0.12)
    rooms = [
      ...new Map([...newDraft(text).rooms, ...rooms].map((room) => [room.id, room])).values(),
    ]
  return { ...draft, rooms, notes: `${draft.notes} ${text}` }
}

async function addToRoom(world: World, employee: Employee) {
  const { open, phone } = employee
  const room = world.pick(open?.rooms ?? [])
  if (!open || !room) return
  const add = world.chance(0.2) ? takeWalk : addFile
  const isRoomGone = await add(world, phone, { estimateId: open.id, roomId: room.id })
  // The page still shows the room that is gone, and stores that version, too.
  if (isRoomGone) await saveWith(world, employee, open)
}

async function remove(world: World, employee: Employee) {
  const { open, phone } = employee
  if (!open) return
  const answer = await phone.core?.deleteEstimate(open.id)
  employee.open = null
  if (!answer?.ok) return
  // What the phone held at that moment, which may be newer than what the page showed.
  const [row] = await selectRows<{ doc_json: string }>(
    databaseOf(phone),
    'SELECT doc_json FROM estimates WHERE id = ?',
    [open.id],
  )
  deleteTexts(world, open.id, JSON.parse(row?.doc_json ?? '{}').notes)
  await letGo(world, phone, open.id)
  world.count('deletions')
}

/**
 * Notes which texts may be gone with a deleted estimate: estimators are not asked about one that they may not see at
 * that moment. After a restored backup only their phones may have had what was typed at the desk.
 */
export function deleteTexts(world: World, estimateId: string, notes?: unknown) {
  const { service, kept, deletions, deleted, isFromBackup } = world
  deletions.add(estimateId)
  for (const text of textsIn(notes)) deleted.add(text)
  const { createdBy = null } =
    service.state.deletedEstimates.find(({ id }) => id === estimateId) ??
    service.records.find('estimates', estimateId) ??
    {}
  for (const [name, login] of ESTIMATORS)
    if (!maySee(world, login, createdBy))
      for (const [text, where] of kept)
        if (where === `${name} ${estimateId}` || (isFromBackup && where === `desk ${estimateId}`))
          deleted.add(text)
}

/** Picks one of the offered ways out of a conflict. */
export async function choose(world: World, employee: Employee) {
  const { core } = employee.phone
  const list = await core?.listEstimates(DEMO_MODULE)
  const row = list?.data.estimates?.find(({ syncState }) => syncState === 'conflict')
  const conflict = row && (await core?.getConflict?.(row.id))
  const choice = world.pick(conflict?.actions ?? [])
  if (!conflict || !choice) return
  const resolution = await core?.resolveConflict?.(conflict.estimateId, choice.action, conflict)
  if (!resolution?.ok) return
  if (resolution.copyId) await takeAlong(world, employee.phone, resolution.copyId)
  await letGo(world, employee.phone, conflict.estimateId)
  world.count(`chosen: ${choice.action}`)
  void employee.phone.scheduler?.check(true) // as the conflict panel does
  employee.isOutdated = true
  if (resolution.deleted) employee.open = null
}

/** Edits, adds and deletes at a desk, with the time it takes between reading and saving. */
export async function actAtDesk(world: World, pause: () => Promise<void>) {
  const call = (method: string, path: string, body?: object) =>
    waitFor(world, DESK, async () => {
      const headers = {
        ...(method !== 'GET' && { 'Idempotency-Key': crypto.randomUUID() }),
        'x-admin-token': DEMO_ADMINISTRATOR_PASSWORD,
        'Content-Type': 'application/json',
      }
      const response = await world.service.app.request(`/api/admin/estimates${path}`, {
        method,
        headers,
        ...(body && { body: JSON.stringify(body) }),
      })
      const { status } = response
      return { status, ...((await response.json()) as { estimate?: StoredEstimate }) }
    })
  const text = world.newText('w')
  const listed = world.pick(world.service.records.list('estimates'))
  if (!listed || world.chance(0.1)) {
    const { status } = await call('POST', '', { moduleKey: DEMO_MODULE, estimate: newDraft(text) })
    if (status === 201) world.kept.set(text, 'desk')
    return
  }
  const { estimate } = await call('GET', `/${listed.id}`)
  await pause()
  if (!estimate || estimate.notes.length > MAX_NOTES) return
  const { revision: expectedRevision } = estimate
  if (world.chance(0.08)) {
    const photosGo = photosToGo(world, listed.id)
    const { status } = await call('DELETE', `/${listed.id}?expectedRevision=${expectedRevision}`)
    if (status !== 200) return
    deleteTexts(world, listed.id, estimate.notes)
    photosGo()
    return
  }
  const draft = withText(world, estimate, text)
  const { status } = await call('PUT', `/${listed.id}`, {
    moduleKey: DEMO_MODULE,
    expectedRevision,
    estimate: draft,
  })
  if (status === 200) {
    world.kept.set(text, `desk ${listed.id}`)
    world.count('saves at the desk')
  }
}
