// Code that changes the open estimate tells it here. It gets no answer, and does not know what follows: main.ts names
// that. What is counted and drawn after an edit stands there when the call returns.

/** What to draw anew: all else stays untouched. The cards of rooms that have come or gone follow in any case. */
export interface Parts {
  /** These rooms get new cards. */
  roomIds?: readonly string[]
  commonItems?: boolean
  /** Customer, notes, discount and advance. */
  order?: boolean
}

/** Why all is drawn anew without giving half-typed forms back. */
export type Occasion = 'another document' | 'another unit'

interface Followers {
  recount(): void
  save(): void
  keepAside(): void
  redraw(what?: Parts | Occasion): void
  showProgress(): void
}

/** Filled by main.ts: where there is no page, nothing follows. */
export const followers: Followers = {
  recount() {},
  save() {},
  keepAside() {},
  redraw() {},
  showProgress() {},
}

/**
 * Counts and saves an edit. A `text` needs no count: it can't change a total, or a redraw has counted it. A `doubt`,
 * whether a number can be relied on, is not stored. What is kept `aside` stands in the safety copy alone.
 */
export function edited(kind?: 'text' | 'doubt' | 'aside') {
  if (kind === 'aside') return followers.keepAside()
  if (kind !== 'text') followers.recount()
  if (kind !== 'doubt') followers.save()
}

/** The document differs from what its fields show: draws all of it or some parts anew, and counts. */
export const redraw = (what?: Parts | Occasion) => followers.redraw(what)

/** Call it when the estimate, or one of its files, has got further on its way to the store. */
export const progressed = () => followers.showProgress()
