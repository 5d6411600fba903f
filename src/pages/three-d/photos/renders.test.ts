/*
 * Loses the answer to an order on purpose, orders again after a change, and compares the two
 * request ids. The same id means that the service can recognise the repeated order.
 */
import { expect, test } from 'vitest'
import { ID, project, useProjectPage } from '../../../../tests/three-d-project-page.ts'
import { normaliseClientObstacle } from '../../../core/three-d-project/index.ts'
import type { ProjectDesign } from '../../../core/three-d-project/types.ts'
import { openProject } from '../project/opening.ts'
import { type Bridge, state } from '../state.ts'
import { createPhotoRender } from './renders.ts'

const page = useProjectPage()

const chair = normaliseClientObstacle({ type: 'chair' }, () => 'chair')

test.each<[change: string, design: Partial<ProjectDesign>, isSameOrder: boolean]>([
  ['nothing', {}, true],
  ['a chair', { obstacles: [chair] }, true],
  ['the canvas', { material: 'glossy' }, false],
])(
  'an order without an answer, then another one after a change of %s',
  async (_name, design, isSameOrder) => {
    // Without an available AI `createPhotoRender` would stop before sending anything.
    Object.assign(state.page.bridge as Bridge, {
      readAiState: () => ({ available: true, text: '' }),
      refreshAiState: async () => {},
    })
    const order = async (revision: number, changes: Partial<ProjectDesign>) => {
      openProject(project(ID, revision, changes))
      state.screen.photo = 'one.jpg'
      const ordering = createPhotoRender().catch(() => {}) // The page tells of the lost answer.
      await page.last().breakOff()
      await ordering
      return (page.last().body as object as { requestId: string }).requestId
    }
    const first = await order(4, {})
    // The revision goes from 4 to 5 in each case, so saving alone must not make a new order. A
    // chair isn't part of the ceiling's description, the canvas is.
    expect((await order(5, design)) === first).toBe(isSameOrder)
  },
)
