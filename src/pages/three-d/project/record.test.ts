import { expect, test } from 'vitest'
import { newProjectDesign } from '../../../core/three-d-project/index.ts'
import type {
  PhotoAlignment,
  PhotoRender,
  ThreeDProject,
} from '../../../core/three-d-project/types.ts'
import { operations } from '../operations.ts'
import { state } from '../state.ts'
import { adopt, takeProject } from './record.ts'

/** As a room's first project lies in the service: nobody has placed its lamps yet. */
const stored = (revision: number, fields: Partial<ThreeDProject> = {}) =>
  ({
    ...{ ...newProjectDesign(), id: '00000000-0000-4000-8000-000000000001' },
    ...{ revision, updatedAt: '', ...fields },
  }) as ThreeDProject

test('an answer brings its version along unless a colleague has changed the room', () => {
  Object.assign(operations, { refreshPhotos: () => {} })
  const referencePhotos = [{ filename: 'one.jpg', addedAt: '' }]
  takeProject(stored(1))
  adopt(stored(2, { referencePhotos }), 'referencePhotos')
  expect(state.stored).toMatchObject({ revision: 2, referencePhotos })
  adopt(stored(4, { height: 3 }), 'referencePhotos')
  expect(state.stored).toMatchObject({ revision: 2, referencePhotos: [] })
})

test('an answer that was overtaken on its way brings neither an old version nor old photos back', () => {
  Object.assign(operations, { refreshPhotos: () => {} })
  const one = { filename: 'one.jpg', addedAt: '' }
  const two = { filename: 'two.jpg', addedAt: '' }
  const render = { id: 'render' } as PhotoRender
  takeProject(stored(1))
  adopt(stored(4, { photoRenders: [render], referencePhotos: [one, two] }), 'photoRenders')
  adopt(stored(3, { referencePhotos: [one, two] }), 'referencePhotos', 'photoRenders')
  adopt(stored(2, { referencePhotos: [one] }), 'referencePhotos')
  expect(state.stored).toMatchObject({
    revision: 4,
    referencePhotos: [one, two],
    photoRenders: [render],
  })
})

test("a colleague's camera of a photo counts as an edit; a removed photo's does not", () => {
  Object.assign(operations, { refreshPhotos: () => {} })
  const referencePhotos = [{ filename: 'one.jpg', addedAt: '' }]
  const camera = (fov: number) =>
    [{ sourceFilename: 'one.jpg', camera: { fov } }] as unknown as PhotoAlignment[]
  takeProject(stored(1, { referencePhotos, photoAlignments: camera(50) }))
  adopt(stored(3, { referencePhotos, photoAlignments: camera(60) }), 'referencePhotos')
  expect(state.stored.revision).toBe(1)
  adopt(stored(4, { photoAlignments: [] }), 'referencePhotos')
  expect(state.stored.revision).toBe(4)
})
