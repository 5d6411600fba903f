// Brings what the page shows level with the state: once for all edits of a turn, and only what hangs on
// the members that have changed.

import type { ProjectDesign } from '../../core/three-d-project/types.ts'
import { state } from './state.ts'

/** A part of the page beside the scene. `previous` is the design that it has shown; null: another project. */
type Follower = (previous: Readonly<ProjectDesign> | null) => void

let followers: readonly Follower[] = []
let shown: Pick<typeof state, 'design' | 'stored'> | null = null
let isAsked = false

export function followState(...parts: Follower[]) {
  followers = parts
}

export function refresh() {
  if (isAsked) return
  isAsked = true
  queueMicrotask(() => {
    if (isAsked) refreshNow()
  })
}

export function refreshNow() {
  isAsked = false
  const { design, stored } = state
  const previous = shown && isSameRoom(shown.stored, stored) ? shown.design : null
  shown = { design, stored }
  state.scene?.follow(design, previous)
  for (const follow of followers) follow(previous)
  state.page.bridge?.ui?.refresh()
}

const isSameRoom = (one: typeof state.stored, other: typeof state.stored) =>
  one.id === other.id && one.roomSpec === other.roomSpec
