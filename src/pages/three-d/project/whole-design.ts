// Half a design looks like an emptied one, and the next save would empty it for everybody. So a list that an answer
// lacks is taken from what is known of that very version. A newer version that lacks a known list is not taken, until
// the same list was missing in two answers for all projects: then it is empty.

import { newProjectDesign } from '../../../core/three-d-project/index.ts'
import type { ThreeDProject } from '../../../core/three-d-project/types.ts'
import { fieldsOf, listOf } from '../../../core/unknown-values.ts'
import { type Answered, toldParts } from './stored-parts.ts'

const TEXT = { torn: 'Проект пришёл с сервера не целиком. Попробуйте ещё раз.' }

/** Photos count, too: a save sends them back. */
const LISTS = Object.entries({ ...newProjectDesign(), referencePhotos: [] })
  .filter(([, value]) => Array.isArray(value))
  .map(([name]) => name)

const missingIn = (project: object) =>
  LISTS.filter((name) => !Array.isArray(fieldsOf(project)[name]))

export const isWhole = (project: object) =>
  missingIn(project).length === 0 && !lacksWindows(project)

/** Blinds hang at windows: where the service has left these out, the next save would delete the blinds. */
function lacksWindows(project: object): boolean {
  const { openingCoverings, source, roomSpec } = fieldsOf(project)
  const { openings } = fieldsOf(source && roomSpec ? roomSpec : project)
  return listOf(openingCoverings).length > 0 && !Array.isArray(openings)
}

/** Only a list with entries counts as known: a service may leave out an empty one. */
const isKnownIn = (known: object | undefined, name: string) =>
  listOf(fieldsOf(known)[name]).length > 0

/** What is known of a project once an answer has told of it. */
export function received(project: Answered, known?: ThreeDProject): ThreeDProject {
  // Some answers tell of photos or frames only: the known design keeps the version that it came with.
  if (!('contour' in project))
    return { ...known, ...(project as ThreeDProject), ...(known && { revision: known.revision }) }
  const isTorn = lacksWindows(project) || missingIn(project).some((name) => isKnownIn(known, name))
  return known && isTorn ? { ...known, ...toldParts(project) } : (project as ThreeDProject)
}

/** Throws a sentence for the employee. */
export function refuseTorn(project: ThreeDProject, known?: ThreeDProject) {
  if (lacksWindows(project) || received(project, known) !== project) throw new Error(TEXT.torn)
}

/** What each version lacked when all projects were asked for last. */
const lacking = new Map<string, readonly string[]>()

/** Torn on its way, a project would not lack the same list twice: its service leaves out what is empty. */
export function withEmptyLists(project: ThreeDProject, known?: ThreeDProject): ThreeDProject {
  const version = `${project.id} ${project.revision}`
  const missing = missingIn(project)
  const before = lacking.get(version) ?? []
  lacking.set(version, missing)
  // Known photos prove nothing: other answers replace them without the design and its version.
  const isStillThere = (name: string) =>
    name !== 'referencePhotos' && known?.revision === project.revision && isKnownIn(known, name)
  const isEmpty = (name: string) =>
    before.includes(name) && !isStillThere(name) && !(name === 'openings' && lacksWindows(project))
  const empty = missing.filter(isEmpty)
  return { ...project, ...Object.fromEntries(empty.map((name) => [name, []])) }
}
