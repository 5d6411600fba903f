// Where the page's address leads: to the order and the 3D project of a link, or to what is open. Whoever goes
// elsewhere replaces that record at once, so what was asked for before, and comes late, does nothing.

import { isAuthenticated, isPersonKnown } from './session.ts'
import { type Destination, state } from './state.ts'

/** The address follows in the same step. Once an order is open, none is awaited any more. */
export function leadTo(destination: Partial<Destination> = {}): Destination {
  const nowhere = { estimateIdFromLink: null, threeD: null, openingWebLink: false }
  const opened = state.id !== null && { estimateIdFromLink: null }
  state.destination = { ...nowhere, ...destination, ...opened }
  followDestination()
  return state.destination
}

/**
 * Each way to another order begins with it, before any wait: the employee may stay after all. Whoever has yet to
 * sign in leaves the present one behind, and finds that of the link.
 */
export const goElsewhere = () =>
  leadTo(isAuthenticated() || !isPersonKnown() ? {} : state.destination)

/** Another order is open, or a step back has uncovered an entry that names something else. */
export function followDestination() {
  const { estimateIdFromLink, threeD } = state.destination
  setAddressParameter('estimate', state.id ?? estimateIdFromLink)
  setAddressParameter('threeD', threeD && '1')
  setAddressParameter('project', threeD?.projectId ?? null)
}

/** What the page was opened with. */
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

/** It makes no step for "back", and the marks that others keep in the history entry stay. */
export function setAddressParameter(name: string, value: string | null) {
  if (addressParameter(name) === value) return
  const address = new URL(location.href)
  if (value === null) address.searchParams.delete(name)
  else address.searchParams.set(name, value)
  history.replaceState(history.state, '', address)
}
