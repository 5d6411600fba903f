/*
 * Runs applyDictation on a draft with a single room and checks what reaches the room, its undo
 * history and the status line. dictateInto puts the room into the shared state, applies the
 * changes and returns the same object, so the expectations read the room as it was changed in
 * place. The state outlives a test, so the undo history and the draft are cleared after each one.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { lineWith } from '../../../core/estimate-model/sample.ts'
import type { EstimateItem, EstimateRoom } from '../../../core/estimate-model/types.ts'
import type { VoiceChange } from '../../../widgets/estimate-voice/types.ts'
import { emptyDraft } from '../facts.ts'
import { state } from '../state.ts'
import { applyDictation } from './dictation.ts'
import { newRoom, pipe, rectangle, roomOf } from './sample-room.ts'

const status = { textContent: '' }
beforeEach(() => {
  status.textContent = ''
  vi.stubGlobal('document', { getElementById: () => status })
})
afterEach(() => {
  vi.unstubAllGlobals()
  state.roomUndo.clear()
  state.draft = null
})

function dictateInto(room: EstimateRoom, changes: VoiceChange[]) {
  state.draft = { ...emptyDraft(), rooms: [room] }
  applyDictation(room.id, changes)
  return room
}

const notch = (alongPrevMm: number): VoiceChange => ({
  key: 'cornerNotch',
  value: { cornerIndex: 2, alongPrevMm, alongNextMm: 500 },
})

test('sizes, a notch in them and works come in one step, and linked lines follow', () => {
  // Its quantity follows the area, so it must be worked out after the notch: 5 × 4 m less 1 × 0.5
  // m gives 19.5.
  const canvas = lineWith({ id: 'line', quantitySource: 'area' }) as EstimateItem
  const room = dictateInto({ ...newRoom(), items: [canvas] }, [
    { key: 'roomName', value: 'Зал' },
    { key: 'rectangle', value: { lengthMm: 5000, widthMm: 4000 } },
    notch(1000),
    {
      key: 'item',
      value: {
        label: 'Брус',
        unit: '',
        quantity: 3,
        unitPriceKopecks: 100,
        catalogMatched: true,
      },
    },
  ])
  expect(room).toMatchObject({ name: 'Зал', dimensionsConfirmed: true })
  expect(room.measurement).toMatchObject({ mode: 'contour', validationStatus: 'ok' })
  expect(room.items.map(({ label, quantity, unit }) => [label, quantity, unit])).toEqual([
    ['Полотно', 19.5, 'м²'],
    ['Брус', 3, 'шт.'],
  ])
  // One snapshot for two changes of shape, taken while the room was still unmeasured.
  expect(state.roomUndo.get(room.id)).toMatchObject([{ isUnmeasured: true }])
})

test('corrected sizes and a notch in the first corner, said in one breath, leave a pipe in its place', () => {
  const room = dictateInto(roomOf(rectangle(4200, 3000), { cutouts: [pipe()] }), [
    { key: 'rectangle', value: { lengthMm: 4350, widthMm: 3120 } },
    { key: 'cornerNotch', value: { cornerIndex: 0, alongPrevMm: 300, alongNextMm: 500 } },
  ])
  expect(room.measurement.cutouts).toEqual([pipe()])
})

test('a shape that does not fit keeps nothing else back, and leaves no step to undo', () => {
  const room = dictateInto(roomOf(rectangle(4000, 3000)), [
    { key: 'roomName', value: '' }, // emptied in the review
    { key: 'heightMm', value: 2700 },
    notch(3000),
  ])
  expect(room.name).toBe('Кухня')
  expect(room.measurement).toMatchObject({ heightMm: 2700, vertices: rectangle(4000, 3000) })
  expect(status.textContent).toMatch(/^Вырез из записи не применён: .* Добавьте его вручную/)
  // The empty list is the history from before the dictation, put back because the vertices stayed
  // the same array.
  expect(state.roomUndo.get(room.id)).toEqual([])
})

test('a notch in a room that nobody measured leaves it a draft', () => {
  // A notch is no whole size, so it leaves dimensionsConfirmed as it was.
  expect(dictateInto(newRoom(), [notch(1000)])).toMatchObject({
    dimensionsConfirmed: false,
    activeMeasurementSource: 'legacy',
  })
})

test('a room that has left the estimate gets nothing', () => {
  // This draft has no rooms, so the lookup fails before anything is changed.
  state.draft = emptyDraft()
  expect(() => applyDictation('gone', [])).toThrow('Помещение больше не открыто.')
})
