/*
 * Removes a photo and a check frame through answers that leave lists out or empty them, and checks
 * what the page then holds. Each test first opens a project and puts it into the list, then
 * answers the one request by hand.
 */
import { expect, test } from 'vitest'
import { ID, project, useProjectPage } from '../../../../tests/three-d-project-page.ts'
import { openProject } from '../project/opening.ts'
import { asked } from '../project/questions.ts'
import { takeList } from '../project/record.ts'
import { state } from '../state.ts'
import { deleteMeasurementOverlay } from './overlays.ts'
import { removePhoto } from './photos.ts'

const page = useProjectPage()

test.each([
  ['leaves an empty list out of its answer', {}],
  [
    'writes null for an empty list',
    { referencePhotos: null, photoRenders: null, measurementOverlays: null },
  ],
])('the last photo goes where the service %s', async (_, lists) => {
  const referencePhotos = [{ filename: 'one.jpg', addedAt: '' }]
  const withPhoto = project(ID, 4, { ...lists, referencePhotos } as object)
  openProject(withPhoto)
  // The removal works out what is left from the listed project, so it has to be in the list
  // beforehand.
  takeList(asked(), [withPhoto])
  const removing = removePhoto('one.jpg')
  // Takes the photos out of the answer; `lists` then adds nothing or nulls.
  const { referencePhotos: __, ...answered } = project(ID, 5)
  await page.last().answer(200, { project: { ...answered, ...lists } })
  await removing
  expect(page.said['project-photo-status']).toBe('Осталось фото: 0.')
  expect([state.stored, ...state.screen.projects]).toEqual([
    expect.objectContaining({ revision: 5, referencePhotos: [] }),
    expect.objectContaining({ revision: 5, referencePhotos: [] }),
  ])
})

test('a removed check frame is gone, whatever the answer leaves out', async () => {
  // Both frames come from the same photo, so only the id may decide which of them goes.
  const frames = ['one', 'two'].map((id) => ({ id, sourceFilename: 'one.jpg' }))
  const withFrames = project(ID, 4, { measurementOverlays: frames } as object)
  openProject(withFrames)
  takeList(asked(), [withFrames])
  const removing = deleteMeasurementOverlay('one')
  await page.last().answer(200, { project: {} })
  await removing
  expect(state.stored.measurementOverlays.map(({ id }) => id)).toEqual(['two'])
})
