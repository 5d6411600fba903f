// Half a design looks like an emptied one, and the next save would empty it for everybody: a project that comes
// without one of its design's lists takes no place where that list was known.

import { newProjectDesign } from '../../../core/three-d-project/index.ts'
import { fieldsOf, listOf } from '../../../core/unknown-values.ts'

const TEXT = { torn: 'Проект пришёл с сервера не целиком. Попробуйте ещё раз.' }

/** A save sends the photos back, too. */
const LISTS = Object.entries({ ...newProjectDesign(), referencePhotos: [] })
  .filter(([, value]) => Array.isArray(value))
  .map(([name]) => name)

export const lostLists = (project: object) =>
  LISTS.filter((name) => !Array.isArray(fieldsOf(project)[name]))

export const isWhole = (project: object) => lostLists(project).length === 0

/** A service may leave out what is empty: where nothing was known either, it opens as it is. */
export const hasLost = (project: object, known: object | null | undefined) =>
  lostLists(project).some((name) => listOf(fieldsOf(known)[name]).length > 0)

/** Throws a sentence. */
export function refuseTorn(project: object, known: object) {
  if (hasLost(project, known)) throw new Error(TEXT.torn)
}
