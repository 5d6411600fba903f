import { afterEach, expect, test, vi } from 'vitest'
import { leaveAsFound } from '../../../../../tests/state-as-found.ts'
import { openRoom } from '../../../../core/estimate-model/sample.ts'
import { emptyDraft } from '../../facts.ts'
import { state } from '../../state.ts'
import { homeOf } from './file-home.ts'
import { addLocalPhoto } from './phone-photos.ts'

leaveAsFound(state)
afterEach(() => void vi.unstubAllGlobals())

test('a photo is written while its room is still being saved', async () => {
  class Reader {
    result = 'data:image/jpeg;base64,AAAA'
    onload = () => {}
    readAsDataURL() {
      queueMicrotask(() => this.onload())
    }
  }
  vi.stubGlobal('FileReader', Reader)
  vi.stubGlobal('document', { getElementById: () => ({ textContent: '' }) })
  const room = openRoom([])
  const addPhoto = vi.fn(async () => ({
    ok: true,
    status: 200,
    data: { photo: { id: 'photo-1' } },
  }))
  Object.assign(state, {
    dataSource: { kind: 'local', addPhoto },
    inputDocument: 'document-1',
    draft: { ...emptyDraft(), rooms: [room] },
    savedRoomIds: new Set(),
    saving: true,
  })
  const isAdded = addLocalPhoto(homeOf(room.id), new Blob(['picture']))
  await vi.waitFor(() => expect(addPhoto).toHaveBeenCalled())
  state.saving = false
  state.savedRoomIds.add(room.id)
  expect(await isAdded).toBe(true)
})
