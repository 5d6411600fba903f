// What only newer apps know of an estimate, and photos of rooms that were deleted here: both have come to the
// service beside the phone's own unsent edits.

import { beforeEach, expect, test } from 'vitest'
import {
  draftWith,
  photoWith,
  type SignedInPhone,
  signedInPhone,
} from '../../../../tests/signed-in-phone.ts'
import { lineWith, roomWith } from '../../../core/estimate-model/sample.ts'
import type { Fields } from '../../../core/unknown-values.ts'
import type { StoredEstimate } from '../../data-source/contract.ts'

let phone: SignedInPhone
let id: string
/** What a newer app has added to the estimate, its client, its first room and that room's line. */
let layers: string[]
/** The same members, as each save has brought them to the service. */
let sent: unknown[][]

/**
 * The order is the contract: `newerApp` makes one value for each place in this list, and both
 * `sent` and the injected answers go by index. The cast is needed because `layer` is no member of
 * the estimate's types.
 */
const ownersIn = (estimate: StoredEstimate) =>
  [
    estimate,
    estimate.customer,
    estimate.rooms[0],
    estimate.rooms[0]?.items[0],
  ] as unknown as Fields[]

beforeEach(async () => {
  phone = await signedInPhone()
  layers = []
  sent = []
  phone.line.pass = async ({ method, body, answer }) => {
    const response = await answer()
    // Only saves that the service accepted are kept, so `expect(sent).toEqual([layers])` also
    // proves that exactly one got through. A refused attempt leaves no trace here.
    if (method === 'PUT' && response.ok)
      sent.push(ownersIn(JSON.parse(body).estimate).map(({ layer }) => layer))
    if (!response.headers.get('content-type')?.includes('json')) return response
    const data = await response.json()
    // Answers carry either one estimate or a list of them. Until `newerApp` has filled `layers`,
    // they pass unchanged.
    for (const estimate of [data.estimate, ...(data.estimates ?? [])])
      if (estimate && layers.length > 0)
        for (const [index, owner] of ownersIn(estimate).entries()) owner.layer = layers[index]
    // Reading the JSON has used up the body, so a new response is built; the old one serves as its
    // init and hands on status and headers.
    return Response.json(data, response)
  }
  // The kitchen comes first, so `ownersIn` looks there. The hall can then be deleted without
  // touching the members being compared.
  const rooms = ['kitchen', 'hall'].map((id) =>
    roomWith({ id, name: id, items: [lineWith({ id: `${id}-line` })] }),
  )
  const estimate = draftWith('Дом', { rooms } as never)
  ;({ id } = await phone.desk('POST', '', { estimate }))
  await sync()
})

async function sync() {
  await phone.core.sync.run(true)
  await phone.core.sync.inbound.run(true)
}

const opened = async () => {
  const { estimate } = (await phone.core.loadEstimate(id)).data
  if (!estimate) throw new Error('The estimate is gone')
  return estimate
}

const photograph = (room: string, text: string) =>
  phone.desk('POST', `/${id}/rooms/${room}/photos`, {
    imageDataUrl: `data:image/jpeg;base64,${photoWith(text)}`,
  })

/**
 * Version 2 gives 2.1 for the estimate, 2.2 for the customer, 2.3 for the first room and 2.4 for
 * its line.
 */
const newerApp = (version: number) => {
  layers = [1, 2, 3, 4].map((place) => `${version}.${place}`)
}

test('what a newer app adds goes back as the service has it, and is no question to anybody', async () => {
  newerApp(1)
  await photograph('hall', 'one')
  await sync()
  let open = await opened()
  for (const version of [2, 3, 4]) {
    // The open page keeps the state that it was given.
    open = await phone.save({ ...open, notes: `${version}` }, open)
    newerApp(version)
    // The photo raises the service's revision while the save is still unsent, so the save has to
    // be moved over a newer version before it can go out.
    await photograph('hall', `${version}`)
    await sync()
    await sync()
    expect(await phone.state(id)).toBe('synced')
    expect(sent.at(-1)).toEqual(layers)
  }
})

test('it stays there when an older app saves next', async () => {
  const open = await opened()
  newerApp(1)
  await photograph('hall', 'beside')
  await sync()
  // The document was opened before any layer existed, but it is saved over the state loaded just
  // now. The layers in `sent` can therefore only come from what the service had.
  await phone.save({ ...open, notes: 'мои' }, await opened())
  await sync()
  expect(sent).toEqual([layers])
})

test('it goes with the version that was chosen after a question, too', async () => {
  const open = await opened()
  await phone.save({ ...open, notes: 'мои' }, open)
  const there = phone.service.records.find('estimates', id)
  newerApp(1)
  // Other notes make this different work, not just added photos, so `followPhotosOnly` answers
  // false and the employee has to be asked.
  await phone.desk('PUT', `/${id}`, {
    expectedRevision: there?.revision,
    estimate: { ...there?.document, notes: 'чужие' },
  })
  await sync()
  const conflict = await phone.core.getConflict?.(id)
  expect(conflict).toMatchObject({ kind: 'revision' })
  if (conflict) await phone.core.resolveConflict?.(id, 'mine', conflict)
  // This raises the revision once more after the choice; the chosen version must follow it without
  // a second question.
  await photograph('hall', 'after the choice')
  await sync()
  await sync()
  expect(sent).toEqual([layers])
  expect(phone.service.records.find('estimates', id)?.document.notes).toBe('мои')
})

test('chosen beside an own version that was never sent, it goes out over photos without another question', async () => {
  const open = await opened()
  // Both saves start from the same `open`, with no sync between them, so the second collides with
  // the phone's own first version.
  for (const notes of ['первая', 'вторая']) await phone.save({ ...open, notes }, open)
  const conflict = await phone.core.getConflict?.(id)
  if (conflict) await phone.core.resolveConflict?.(id, 'mine', conflict)
  await photograph('hall', 'beside')
  await sync()
  await sync()
  expect(await phone.state(id)).toBe('synced')
  expect(phone.service.records.find('estimates', id)?.document.notes).toBe('вторая')
})

test('who removes a photo and then its room is not asked about that photo', async () => {
  const open = await opened()
  await photograph('hall', 'seen')
  await sync()
  const [photo] = (await opened()).rooms[1]?.localPhotos ?? []
  // The removal leaves a `photo.delete` row in the outbox, and `hasUnseenPhoto` counts the photo
  // as seen by that row too.
  await phone.core.removePhoto({ photoId: photo?.id ?? '' })
  await phone.save({ ...open, rooms: open.rooms.slice(0, 1) }, open)
  // A photo in a room that the phone kept raises the revision but is not looked at by
  // `hasUnseenPhoto`.
  await photograph('kitchen', 'beside')
  await sync()
  expect(await phone.state(id)).toBe('synced')
  expect(phone.service.records.find('estimates', id)?.document.rooms).toHaveLength(1)
})

test('a room is not deleted together with a photo that its deleter never saw', async () => {
  const open = await opened()
  await photograph('hall', 'seen')
  await sync()
  await phone.save({ ...open, rooms: open.rooms.slice(0, 1) }, open)
  await photograph('kitchen', 'beside')
  await sync()
  await sync()
  expect(await phone.state(id)).toBe('synced')

  // Saving the two-room document over the current revision brings the hall back for the second
  // half of the test.
  const next = await phone.desk('PUT', `/${id}`, {
    expectedRevision: phone.service.records.find('estimates', id)?.revision,
    estimate: open,
  })
  expect(next.rooms).toHaveLength(2)
  await sync()
  const again = await opened()
  await phone.save({ ...again, rooms: again.rooms.slice(0, 1) }, again)
  // This photo reaches the hall after the phone dropped the room and before that save is sent. The
  // phone has no row for it, so the deletion becomes a question and the service keeps both rooms.
  await photograph('hall', 'unseen')
  await sync()
  expect(await phone.state(id)).toBe('conflict')
  expect(phone.service.records.find('estimates', id)?.document.rooms).toHaveLength(2)
})
