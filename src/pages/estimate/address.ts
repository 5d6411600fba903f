// Where the page's address leads: to the order and the 3D project of a link, or to what is open. Whoever goes elsewhere
// replaces `state.destination` at once: a late answer to what was asked for before finds another one, and does nothing.

import { isAuthenticated, isPersonKnown } from './session.ts'
import { type Destination, state } from './state.ts'

/** Replaces the destination, and the address with it. Once an order is open, no linked one is awaited any more. */
export function leadTo(destination: Partial<Destination> = {}): Destination {
  const nowhere = { estimateIdFromLink: null, threeD: null, openingWebLink: false }
  const opened = state.id !== null && { estimateIdFromLink: null }
  state.destination = { ...nowhere, ...destination, ...opened }
  followDestination()
  return state.destination
}

/**
 * Call it first on each way to another order, before any wait: what was asked for until then is wanted no more. Who has
 * yet to sign in keeps the link's order as the destination.
 */
export const goElsewhere = () =>
  leadTo(isAuthenticated() || !isPersonKnown() ? {} : state.destination)

/** Writes the destination into the address, after another order was opened or a step back led to an older address. */
export function followDestination() {
  const { estimateIdFromLink, threeD } = state.destination
  setAddressParameter('estimate', state.id ?? estimateIdFromLink)
  setAddressParameter('threeD', threeD && '1')
  setAddressParameter('project', threeD?.projectId ?? null)
}

/** The order and the 3D project that the page was opened with. */
export function linkInAddress(): Partial<Destination> {
  const parameters = new URLSearchParams(location.search)
  const isInto3D = parameters.has('threeD') || parameters.has('project')
  return {
    estimateIdFromLink: addressParameter('estimate'),
    threeD: isInto3D ? { projectId: addressParameter('project') } : null,
  }
}

export const addressParameter = (name: string) =>
  new URLSearchParams(location.search).get(name) || null

/** Replaces the history entry: this makes no step for "back", and keeps the marks that others left in the entry. */
export function setAddressParameter(name: string, value: string | null) {
  if (addressParameter(name) === value) return
  const address = new URL(location.href)
  if (value === null) address.searchParams.delete(name)
  else address.searchParams.set(name, value)
  history.replaceState(history.state, '', address)
}
