// Whoever changes the open estimate tells it here. He gets no answer, and does not know what follows: main.ts names
// that. What it counts and draws stands there when the call returns.

/** All others stay untouched. Where rooms have come or gone, their cards do so in any case. */
export interface Parts {
  /** These rooms get new cards. */
  roomIds?: readonly string[]
  commonItems?: boolean
  /** Customer, notes, discount and advance. */
  order?: boolean
}

/** Why all is drawn anew, where the employee does not simply go on with what he was in the middle of. */
export type Occasion = 'another document' | 'another unit'

interface Followers {
  recount(): void
  save(): void
  keepAside(): void
  redraw(what?: Parts | Occasion): void
  showProgress(): void
}

/** Nothing follows where there is no page. */
export const followers: Followers = {
  recount() {},
  save() {},
  keepAside() {},
  redraw() {},
  showProgress() {},
}

/**
 * Most edits can change a total, and are saved. A `text` can't, or a redraw has counted it already; a `doubt` is
 * whether a number can be relied on, which stays as it was; what is kept `aside` stands in the safety copy alone.
 */
export function edited(kind?: 'text' | 'doubt' | 'aside') {
  if (kind === 'aside') return followers.keepAside()
  if (kind !== 'text') followers.recount()
  if (kind !== 'doubt') followers.save()
}

/** The document differs from what its fields show: draws all of it or some parts anew, and counts. */
export const redraw = (what?: Parts | Occasion) => followers.redraw(what)

/** How far the estimate or one of its files is stored has changed. */
export const progressed = () => followers.showProgress()
