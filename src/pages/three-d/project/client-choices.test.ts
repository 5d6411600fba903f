/*
 * Checks how choiceForRoom words the client's latest choice from the opened project and the listed
 * ones of the same room. openProject fills the stored project, takeList hands in the list, and
 * choiceForRoom reads both afresh at every call.
 */
import { expect, test } from 'vitest'
import { ID, OTHER, project, useProjectPage } from '../../../../tests/three-d-project-page.ts'
import { roomWith } from '../../../core/estimate-model/sample.ts'
import { built } from '../../../core/room-spec/sample-rooms.ts'
import type { ClientSelection } from '../../../core/three-d-project/types.ts'
import { choiceForRoom } from './client-choices.ts'
import { openProject } from './opening.ts'
import { asked } from './questions.ts'
import { takeList } from './record.ts'

useProjectPage()

const roomSpec = built(roomWith({}))
const projectOf = (id: string, name: string, roomId: string, ...days: number[]) =>
  project(id, 1, {
    name,
    source: { estimateId: 'estimate', roomId, roomName: 'Зал' },
    roomSpec,
    clientSelections: days.map(
      (day) => ({ createdAt: `2026-05-0${day}`, variantName: `Выбор ${day}` }) as ClientSelection,
    ),
  } as object)

test('paper tells what the client chose last in any project of the room, and in which', () => {
  const opened = projectOf(ID, 'Зал', 'room', 2)
  const chosen = () => choiceForRoom().sentence.match(/Выбор \d|Выбрано .*/g)
  openProject(opened)
  expect(chosen()).toEqual(['Выбор 2'])
  const kitchen = projectOf('kitchen', 'Кухня', 'kitchen', 4)
  const unmeasured = project('garage', 1, { source: null } as object)
  // The kitchen's day 4 is later but belongs to another room, so day 3 of the other project beats
  // day 2 of the opened one.
  takeList(asked(), [unmeasured, kitchen, projectOf(OTHER, 'Зал с треком', 'room', 3, 1), opened])
  expect(chosen()).toEqual(['Выбор 3', 'Выбрано в другом проекте: «Зал с треком».'])
  // Now the other project has only day 1, so day 2 wins and the sentence about another project
  // goes.
  takeList(asked(), [kitchen, projectOf(OTHER, 'Зал с треком', 'room', 1), opened])
  expect(chosen()).toEqual(['Выбор 2'])
})
