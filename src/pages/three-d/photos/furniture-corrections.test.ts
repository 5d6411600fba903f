/*
 * Runs through the page's state to show that a chair's numeric table reference becomes the table's
 * id, so deleting an earlier row does not shift it.
 */
import { expect, test } from 'vitest'
import { ID, project, useProjectPage } from '../../../../tests/three-d-project-page.ts'
import { openProject } from '../project/opening.ts'
import { correctedRows, followAnalysis, removeRow } from './furniture-corrections.ts'

useProjectPage()

test('a chair keeps the table that it tells by the number of its row when a row above is deleted', () => {
  // The chair means row 2 counted from 1, the table, which has no id yet.
  const items = [
    { id: 'sofa', kind: 'sofa' },
    { kind: 'dining_table' },
    { id: 'chair', kind: 'chair', at: 2 },
  ]
  openProject(project(ID, 4, { photoAnalysis: { items } } as object))
  followAnalysis()
  removeRow(correctedRows()[0]?.key ?? 0)
  const [table, chair] = correctedRows().map(({ row }) => row)
  expect(table).toMatchObject({ kind: 'dining_table', id: expect.stringMatching(/./) })
  expect(chair?.at).toBe(table?.id)
})
