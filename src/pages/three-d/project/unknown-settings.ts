// Settings that only a newer page knows: another finish, a number of spots, a kind of furniture. This page shows
// the nearest that it has, and sends them back as they came until somebody changes them here.

import { readProjectDesign } from '../../../core/three-d-project/index.ts'
import type { ProjectDesign } from '../../../core/three-d-project/types.ts'
import { type Checked, type Fields, fieldsOf, listOf } from '../../../core/unknown-values.ts'
import { newItemId } from '../../../data/ids.ts'

interface UnknownSettings {
  /** By their names; of furniture, doors and windows by their ids. */
  values: Fields
  /** The lamps that belong to an unknown number of them. */
  places?: unknown
}

/** The service never sees the added member: `withUnknown` puts its values into their places. */
export interface PageDesign extends ProjectDesign {
  unknown?: UnknownSettings | undefined
}

export function readDesign(project: unknown): Checked<PageDesign> {
  const { value, error } = readProjectDesign(project, newItemId)
  if (error !== undefined) return { error }
  const [came, known] = [settingsOf(project, value), settingsOf(value, value)]
  const values = only(came, (name) => isSetting(came[name]) && `${came[name]}` !== `${known[name]}`)
  const { fixturePositions: places } = fieldsOf(project)
  const unknown = { values, ...(Object.hasOwn(values, 'spots') && { places }) }
  return { value: { ...value, unknown: Object.keys(values).length > 0 ? unknown : undefined } }
}

const isSetting = (value: unknown) =>
  (typeof value === 'string' && value !== '') || (Number.isInteger(value) && Number(value) > 0)

const only = (fields: Fields, isWanted: (name: string) => boolean): Fields =>
  Object.fromEntries(Object.entries(fields).filter(([name]) => isWanted(name)))

/** `design` is what was read of the project: there each thing has its id. */
function settingsOf(project: unknown, design: Readonly<ProjectDesign>): Fields {
  const { material, profileStyle, interior, spots, obstacles, openings } = fieldsOf(project)
  const { wall, floor } = fieldsOf(interior)
  const typesOf = (things: readonly { id: string }[], came: unknown) =>
    things.map(({ id }, index) => [id, fieldsOf(listOf(came)[index]).type])
  return {
    material,
    profileStyle,
    wall,
    floor,
    spots,
    ...Object.fromEntries(typesOf(design.obstacles, obstacles)),
    ...Object.fromEntries(typesOf(design.openings, openings)),
  }
}

/** A setting that somebody has changed here is no unknown one any more. */
export function keepUnknown(before: Readonly<PageDesign>, after: PageDesign): PageDesign {
  const { unknown } = before
  // A whole design, as a draft is, brings unknown settings of its own.
  if (!unknown || after.unknown !== unknown) return after
  const [last, next] = [settingsOf(before, before), settingsOf(after, after)]
  const values = only(unknown.values, (name) => last[name] === next[name])
  const isLaidOut =
    !Object.hasOwn(values, 'spots') || before.fixturePositions !== after.fixturePositions
  return { ...after, unknown: isLaidOut ? { values } : { ...unknown, values } }
}

/** What is sent of the design, with the unknown settings in their places. */
export function withUnknown<Body extends ProjectDesign>(
  body: Body,
  { unknown }: Readonly<PageDesign>,
): Body {
  if (!unknown) return body
  const { values, places = body.fixturePositions } = unknown
  const typed = (things: readonly { id: string; type: string }[]) =>
    things.map((thing) => ({ ...thing, type: values[thing.id] ?? thing.type }))
  const { interior } = body
  return {
    ...body,
    ...only(values, (name) => Object.hasOwn(body, name)),
    interior: { ...interior, ...only(values, (name) => Object.hasOwn(interior, name)) },
    fixturePositions: places,
    obstacles: typed(body.obstacles),
    openings: typed(body.openings),
  }
}
