import { expect, test } from 'vitest'
import { ID, project, useProjectPage } from '../../../../tests/three-d-project-page.ts'
import type { ThreeDProject } from '../../../core/three-d-project/types.ts'
import { state } from '../state.ts'
import { syncFromEstimate } from './estimate-link.ts'
import { loadProjects } from './list.ts'
import { edit } from './record.ts'

const page = useProjectPage()

const measured = (revision: number, fields: Partial<ThreeDProject> = {}) =>
  project(ID, revision, {
    source: { estimateId: 'estimate', roomId: 'room', roomName: 'Зал' },
    roomSpec: { height: 2.7, openings: [], obstacles: [], walls: [] },
    ...fields,
  } as object)

async function openMeasured(fields: object) {
  page.listed = [measured(4, fields)]
  state.page.pendingProjectId = ID
  await loadProjects()
  return page.said['project-status']
}

test('who opens a room that was measured anew is told at once', async () => {
  const message = 'Замер изменился.'
  expect(await openMeasured({ sourceState: { status: 'changed', message } })).toBe(
    'Открыт проект «Новый замер». Замер изменился.',
  )
  expect(await openMeasured({ sourceState: { status: 'ok', message } })).not.toContain(message)
})

test('what the client has chosen since the room was opened comes with the next list', async () => {
  await openMeasured({})
  const clientSelections = [{ variantName: 'Звёзды' }] as ThreeDProject['clientSelections']
  page.listed = [measured(4, { clientSelections })]
  await loadProjects()
  expect(state.stored.clientSelections).toEqual(clientSelections)
})

test('an update whose answer was lost is answered again, not refused', async () => {
  await openMeasured({})
  const failed = expect(syncFromEstimate()).rejects.toThrow('Не удалось связаться с сервером.')
  await page.last().breakOff()
  await failed
  const again = syncFromEstimate()
  expect([page.last().key, page.last().body]).toEqual([page.sent[0]?.key, page.sent[0]?.body])
  const removed = { lightLines: 2, fixtureLayout: true }
  await page.last().answer(200, { project: measured(5, { height: 2.6 }), removed })
  await again
  expect(page.said['project-status']).toBe(
    'Размеры обновлены из сметы · версия 5. Не поместилось в новый контур — световых линий убрано: 2, светильники разложены заново.',
  )
  edit({ name: 'Кухня' })
  await syncFromEstimate()
  expect(page.sent).toHaveLength(2)
})
