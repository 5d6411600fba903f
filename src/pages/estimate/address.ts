// The page's address, which names the open estimate. No change of it makes a step for "back", and the
// marks that others keep in the history entry stay.

export const addressParameter = (name: string) =>
  new URLSearchParams(location.search).get(name) || null

/** Some parameters have no value. */
export const hasAddressParameter = (name: string) => new URLSearchParams(location.search).has(name)

export function setAddressParameter(name: string, value: string | null) {
  if (addressParameter(name) === value) return
  const address = new URL(location.href)
  if (value === null) address.searchParams.delete(name)
  else address.searchParams.set(name, value)
  history.replaceState(history.state, '', address)
}
