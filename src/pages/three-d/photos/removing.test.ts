import { expect, test } from 'vitest'
import { ID, project, useProjectPage } from '../../../../tests/three-d-project-page.ts'
import { openProject } from '../project/opening.ts'
import { asked } from '../project/questions.ts'
import { takeList } from '../project/record.ts'
import { state } from '../state.ts'
import { deleteMeasurementOverlay } from './overlays.ts'
import { removePhoto } from './photos.ts'

const page = useProjectPage()

test('the last photo goes where the service leaves an empty list out of its answer', async () => {
  const referencePhotos = [{ filename: 'one.jpg', addedAt: '' }]
  const withPhoto = project(ID, 4, { referencePhotos })
  openProject(withPhoto)
  takeList(asked(), [withPhoto])
  const removing = removePhoto('one.jpg')
  const { referencePhotos: _, ...answered } = project(ID, 5)
  await page.last().answer(200, { project: answered })
  await removing
  expect(page.said['project-photo-status']).toBe('Осталось фото: 0.')
  expect([state.stored, ...state.screen.projects]).toEqual([
    expect.objectContaining({ revision: 5, referencePhotos: [] }),
    expect.objectContaining({ revision: 5, referencePhotos: [] }),
  ])
})

test('a removed check frame is gone, whatever the answer leaves out', async () => {
  const frames = ['one', 'two'].map((id) => ({ id, sourceFilename: 'one.jpg' }))
  const withFrames = project(ID, 4, { measurementOverlays: frames } as object)
  openProject(withFrames)
  takeList(asked(), [withFrames])
  const removing = deleteMeasurementOverlay('one')
  await page.last().answer(200, { project: {} })
  await removing
  expect(state.stored.measurementOverlays.map(({ id }) => id)).toEqual(['two'])
})
