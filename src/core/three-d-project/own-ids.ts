// Blinds and clicks on photos hang on the ids of windows. A service may name windows, furniture and light lines in its
// own way: from such a name an id is made that is the same at each reading.

import { hashText } from '../hash-text.ts'
import { type Fields, fieldsOf, isNumber, listOf } from '../unknown-values.ts'

export const isOwnId = (value: unknown): value is string =>
  typeof value === 'string' && /^[0-9a-f-]{36}$/i.test(value)

const isOtherName = (value: unknown): value is string | number =>
  isNumber(value) || (typeof value === 'string' && value !== '' && !isOwnId(value))

const KINDS = ['openings', 'obstacles', 'lightLines'] as const

export function withOwnIds(project: Fields): Fields {
  const names = KINDS.flatMap((kind) => listOf(project[kind]).map((thing) => fieldsOf(thing).id))
  if (!names.some(isOtherName)) return project
  const taken = new Set(names.map((name) => String(name).toLowerCase()))
  const windows = new Map<unknown, string>()
  const named = (kind: (typeof KINDS)[number]) =>
    listOf(project[kind]).map((thing) => {
      const { id: name, ...rest } = fieldsOf(thing)
      if (!isOtherName(name)) return thing
      const id = freeId(`${kind} ${name}`, taken)
      if (kind === 'openings' && !windows.has(name)) windows.set(name, id)
      return { ...rest, id }
    })
  return {
    ...project,
    ...Object.fromEntries(KINDS.map((kind) => [kind, named(kind)])),
    // Blinds of a measured room hang on the names that its measurement has.
    ...(!project.roomSpec && { openingCoverings: following(windows, project.openingCoverings) }),
  }
}

/** Two things with one name get an id each. */
function freeId(name: string, taken: Set<string>): string {
  for (let count = 1; ; count += 1) {
    const id = idFrom(`${name} ${count}`)
    if (taken.has(id)) continue
    taken.add(id)
    return id
  }
}

/** The id has the form of a random UUID, which a service may insist on. */
function idFrom(text: string): string {
  const [first, last] = [hashText(text), hashText(`${text} `)]
  const [time, low, high] = [first.slice(0, 8), first.slice(8, 12), first.slice(13)]
  return `${time}-${low}-4${high}-8${last.slice(1, 4)}-${last.slice(4)}`
}

const following = (windows: ReadonlyMap<unknown, string>, coverings: unknown) =>
  listOf(coverings).map((covering) => {
    const { openingId } = fieldsOf(covering)
    return { ...fieldsOf(covering), openingId: windows.get(openingId) ?? openingId }
  })
