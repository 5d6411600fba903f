/*
 * Checks that publishing, refused with 409 because the project has a newer revision, asks again
 * only while the client's chosen picture is still the one from the button press.
 */
import { expect, test } from 'vitest'
import { ID, project, useProjectPage } from '../../../../tests/three-d-project-page.ts'
import type { PhotoRender } from '../../../core/three-d-project/types.ts'
import { openProject } from '../project/opening.ts'
import { asked } from '../project/questions.ts'
import { takeList } from '../project/record.ts'
import { publishProjectSheet } from './publishing.ts'

const page = useProjectPage()

test.each([
  ['own', 1],
  ['other', 0],
])('a colleague has chosen the picture "%s" for the client meanwhile', async (chosen, versions) => {
  // Any non-empty `approvedAt` counts as chosen, so it needn't be a real date.
  const withPicture = (revision: number, id: string) =>
    project(ID, revision, { spots: 0, photoRenders: [{ id, approvedAt: 'today' } as PhotoRender] })
  // Listed as well as opened: publishing saves first when the listed project is absent or its
  // lamps differ.
  const opened = withPicture(4, 'own')
  openProject(opened)
  takeList(asked(), [opened])
  const publishing = publishProjectSheet()
  page.listed = [withPicture(5, chosen)]
  const first = page.last()
  await first.answer(409)
  const again = page.sent.filter((request) => request !== first)
  expect(again).toHaveLength(versions)
  for (const request of again) await request.answer(400, { error: 'Довольно.' })
  await publishing
  expect(page.said['project-status']).toMatch(versions ? 'Довольно.' : /^Проект изменился, пока/)
})
