// A room's 3D description as a service sends it, which may leave out the lists that are empty.

import type { RoomSpec } from './types.ts'

const LISTS = ['steps', 'openings', 'obstacles', 'cutouts'] as const

/** Answers the very record that came, where it has all lists: what is worked out of a room is remembered by it. */
export function receivedRoom(spec: RoomSpec): RoomSpec {
  const missing = LISTS.filter((name) => !Array.isArray(spec[name]))
  if (missing.length === 0) return spec
  return { ...spec, ...Object.fromEntries(missing.map((name) => [name, []])) }
}
