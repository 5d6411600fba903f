/*
 * Checks what onlyInList says over the order list about work held only here: safety copies in
 * storage, the draft open in the editor, and files that could not be stored. Each test starts with
 * an empty memory storage, one listed order "anna" and an open draft with the room "hall". Tests
 * then leave copies or files, and read the resulting sentence through the same recovery lookup
 * that supplies the copies.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { memoryStorage, storedKeys } from '../../../tests/memory-storage.ts'
import { leaveAsFound } from '../../../tests/state-as-found.ts'
import type { EstimateListRow } from '../../data/data-source/contract.ts'
import { emptyDraft } from './facts.ts'
import { onlyInList } from './only-here.ts'
import { operations } from './operations.ts'
import { noteStoredEstimate } from './rooms/media/file-home.ts'
import { dropUnstored, keepUnstored, unstoredFiles } from './rooms/media/unstored-files.ts'
import { newRoom } from './rooms/new-room.ts'
import { type LocalDraftCopy, storeCopy } from './saving/copies.ts'
import { unstoredInput } from './saving/recovery.ts'
import { state } from './state.ts'

leaveAsFound(state)
leaveAsFound(operations)

let orders: EstimateListRow[]
let storage: ReturnType<typeof memoryStorage>

const draftOf = (name: string, ...rooms: string[]) => ({
  ...emptyDraft(),
  customer: { ...emptyDraft().customer, name },
  rooms: rooms.map((id, index) => newRoom(index + 1, id)),
})

// The data source answers 7 as the stored input, so a copy with seq 7 counts as stored, while the
// default 8 of leaveInput is still unsent.
beforeEach(() => {
  storage = memoryStorage()
  vi.stubGlobal('localStorage', storage)
  const { customer, rooms } = draftOf('Анна', 'kitchen')
  orders = [{ id: 'anna', customer, rooms }]
  // Reads the variable at each call, so a test may replace the list midway.
  operations.ordersCache = () => orders
  Object.assign(state, {
    moduleKey: 'demo',
    dataSource: { kind: 'local', storedInput: async () => 7 },
    inputDocument: 'document-open',
    draft: draftOf('', 'hall'),
  })
})

afterEach(() => void vi.unstubAllGlobals())

/** Leaves a safety copy as another page would. */
function leaveInput(
  id: string | null,
  draft: LocalDraftCopy['draft'],
  { document = `document-${id}`, seq = 8 } = {},
) {
  storeCopy(id, { document, seq }, { savedAt: '', revision: null, draft })
}

const said = async () => onlyInList(await unstoredInput()).sentences.join()

test('input counts where a card or "+ Новый замер" leads to it, unless it is empty or stored', async () => {
  // Three copies that must stay silent: its order is not in the list, it is empty, or its seq is
  // already stored.
  leaveInput('deleted', draftOf('Удалена'))
  leaveInput(null, draftOf(''))
  leaveInput('anna', draftOf('Анна'), { seq: 7 })
  const kept = storedKeys(storage)
  expect(await said()).toBe('')
  // Asking must not remove or rewrite copies.
  expect(storedKeys(storage)).toEqual(kept)
  // The sentence still says "Анна", the name on the card, not the one typed since.
  leaveInput('anna', draftOf('Новое имя'))
  leaveInput(null, draftOf('', 'bath'), { document: 'document-bath' })
  expect(await said()).toBe(
    'Ещё не всё отправлено с этого устройства: Без названия (в «+ Новый замер»), Анна.',
  )
})

test('what is typed in the editor counts without any copy of it', async () => {
  // Without storage there can be no copy, so only the state of the editor is left to count.
  vi.stubGlobal('localStorage', undefined)
  expect(await said()).toBe('')
  Object.assign(state, { hasUnsaved: true, editSeq: 8 })
  expect(await said()).toBe('Ещё не всё отправлено с этого устройства.')
  // The unsaved flag is still set, but a draft with neither name nor rooms is not worth a warning.
  Object.assign(state, { draft: draftOf('') })
  expect(await said()).toBe('')
})

const FAILED = 'не удалось сохранить файлов: 1.'
// A file counts only if both its order and its room can be reached. The open estimate adds to the
// number of failed files but gives no name, as it is matched by its home and not by a listed
// order.
test.each([
  { file: 'of a listed order', estimate: 'anna', roomId: 'kitchen', says: `: Анна; ${FAILED}` },
  { file: 'whose room is gone', estimate: 'anna', roomId: 'bath', says: null },
  { file: 'whose order was deleted', estimate: 'deleted', roomId: 'kitchen', says: null },
  { file: 'in the editor', document: 'document-open', roomId: 'hall', says: `; ${FAILED}` },
  {
    file: 'of a new order that is still offered',
    document: 'document-bath',
    roomId: 'bath',
    isOffered: true,
    says: `: Без названия (в «+ Новый замер»); ${FAILED}`,
  },
  { file: 'of a new order that was declined', document: 'document-x', roomId: 'x', says: null },
])(
  'over the list, a file $file: $says',
  async ({ estimate, document = `document of ${estimate}`, roomId, isOffered, says }) => {
    if (estimate) noteStoredEstimate(document, estimate)
    // The copy and the file must share one document: the id derived from it is what joins them.
    if (isOffered) leaveInput(null, draftOf('', roomId), { document })
    const home = { document, roomId }
    keepUnstored({ home, name: 'Фото', error: 'Нет места.', store: async () => null })
    try {
      expect(await said()).toBe(says ? `Ещё не всё отправлено с этого устройства${says}` : '')
      // An empty list passes for one not loaded, so even the cases that were silent above now
      // speak.
      orders = [] // The list is not here yet: it may lead to any order.
      expect(await said()).toContain(FAILED)
    } finally {
      // Unstored files outlive a test, so this one is dropped even after a failed expectation, or
      // the next case would count it.
      unstoredFiles(home).forEach(dropUnstored)
    }
  },
)
