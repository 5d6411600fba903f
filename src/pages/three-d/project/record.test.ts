import { expect, test } from 'vitest'
import { newProjectDesign } from '../../../core/three-d-project/index.ts'
import type { ThreeDProject } from '../../../core/three-d-project/types.ts'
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
