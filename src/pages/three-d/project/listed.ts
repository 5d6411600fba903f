// The projects as the service told of them last, and when: an answer that took long may be older than what has
// come since it was asked for.

import type { ThreeDProject } from '../../../core/three-d-project/types.ts'
import { state } from '../state.ts'
import type { Answered } from './stored-parts.ts'
import { received } from './whole-design.ts'

let now = 0

/** Each question and each answer has a moment of its own. */
export function nextMoment(): number {
  now += 1
  return now
}

/** By project: when somebody asked for the answer that told of it first, and when the last one came. */
const heard = new Map<string, { askedAt: number; at: number }>()

/** What the list has of the open project, or of another one. */
export const listed = (wanted = state.stored.id) =>
  state.screen.projects.find(({ id }) => id === wanted)

export const wasHeardSince = (id: string, moment: number) => (heard.get(id)?.at ?? 0) > moment

/** Whether the service had this project before somebody asked for another one, at that moment. */
export const wasThereBefore = (id: string, moment: number) =>
  (heard.get(id)?.askedAt ?? moment) < moment

function note(id: string, askedAt: number) {
  heard.set(id, { askedAt: heard.get(id)?.askedAt ?? askedAt, at: nextMoment() })
}

/** Spares asking for the whole list, which grows with the company: a change's answer tells all of its project. */
export function noteProject(project: Answered, askedAt: number) {
  const known = listed(project.id)
  note(project.id, askedAt)
  if (known && known.revision > (project.revision ?? known.revision)) return // A later answer was faster.
  const others = state.screen.projects.filter(({ id }) => id !== project.id)
  if (known || 'contour' in project) state.screen.projects = [received(project, known), ...others]
}

/** What has come since the list was asked for stays, unless the list is newer all the same. */
export function noteList(projects: readonly ThreeDProject[], askedAt: number) {
  const isNewer = ({ id, revision }: ThreeDProject) => {
    const told = projects.find((project) => project.id === id)
    return wasHeardSince(id, askedAt) && !(told && told.revision > revision)
  }
  const kept = state.screen.projects.filter(isNewer)
  const others = projects.filter(({ id }) => !kept.some((project) => project.id === id))
  for (const { id } of others) note(id, askedAt)
  state.screen.projects = [
    ...kept,
    ...others.map((project) => received(project, listed(project.id))),
  ]
}
