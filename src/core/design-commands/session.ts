// The design that somebody is working on, with the way back, and what of it the service has.

import { applyCommand } from './commands.ts'
import { validateDesign } from './design.ts'
import type { CeilingDesign, RoomPlacementContext } from './types.ts'

const MAX_UNDO = 100
const NOTHING_TO_UNDO = 'Отменять нечего.'

interface Entry<Tag> {
  design: CeilingDesign
  tag: Tag
}

type Refusal = { error: string; design?: undefined }

export interface DesignSession<Tag> {
  readonly design: CeilingDesign
  readonly tag: Tag
  readonly canUndo: boolean
  execute(
    name: string,
    params: unknown,
  ): Refusal | { design: CeilingDesign; changed: boolean; error?: undefined }
  undo(): Refusal | (Entry<Tag> & { error?: undefined })
  /** Another design, and the tag that belongs to it. */
  replace(next: unknown, nextTag?: Tag): Refusal | (Entry<Tag> & { error?: undefined })
}

export function createDesignSession<Tag = null>(
  initial: unknown,
  room: RoomPlacementContext,
  tag: Tag = null as Tag,
): DesignSession<Tag> | { error: string } {
  // The session starts from the design that validation returns, not from `initial`. If that is
  // refused, the caller gets the error in place of a session.
  const checked = validateDesign(initial, room)
  if (checked.error !== undefined) return checked
  let current: Entry<Tag> = { design: checked.design, tag }
  const history: Entry<Tag>[] = []

  // The present entry must be pushed before it is replaced. With the 101st entry the oldest falls
  // out, so one can go back 100 steps at most.
  function goTo(next: Entry<Tag>) {
    history.push(current)
    if (history.length > MAX_UNDO) history.shift()
    current = next
  }

  return {
    get design() {
      return current.design
    },
    get tag() {
      return current.tag
    },
    get canUndo() {
      return history.length > 0
    },
    execute(name, params) {
      const { design, error } = applyCommand(current.design, name, params, room)
      if (error !== undefined) return { error }
      // Compared as text, so a command without effect takes up no step of the history, and the
      // caller keeps the same design object.
      if (JSON.stringify(design) === JSON.stringify(current.design))
        return { design: current.design, changed: false }
      // A command keeps the tag; only `replace` can set another, and `undo` brings back design and
      // tag together.
      goTo({ design, tag: current.tag })
      return { design, changed: true }
    },
    undo() {
      // The entry that was current is not kept anywhere, so an undone step can't be repeated.
      const last = history.pop()
      if (!last) return { error: NOTHING_TO_UNDO }
      current = last
      return { ...current }
    },
    // Without a tag the present one stays. Unlike `execute`, this adds a step even for an equal
    // design.
    replace(next, nextTag = current.tag) {
      const { design, error } = validateDesign(next, room)
      if (error !== undefined) return { error }
      goTo({ design, tag: nextTag })
      return { ...current }
    },
  }
}

interface SaveTicket {
  signature: string
}

/** Knows what the service has stored, also when somebody went on working while it was being sent. */
export function createSaveTracker(initialSignature: string | null = null) {
  // Null until something is stored: every signature counts as dirty then.
  let saved = initialSignature
  return {
    // The ticket holds what was sent. If "A" is sent and the design becomes "B" meanwhile,
    // `finish` records "A", and "B" is still dirty.
    begin: (signature: string): SaveTicket => ({ signature }),
    finish({ signature }: SaveTicket) {
      saved = signature
    },
    get hasSaved() {
      return saved !== null
    },
    isDirty: (signature: string) => signature !== saved,
  }
}
