// The company whose work the page is for: its module's key stands in the address.

const DEFAULT_MODULE = 'demo-taliven-nord'

/** An address without a usable key leads to the demo company. */
export function moduleInAddress(): string {
  const key = new URLSearchParams(location.search).get('module') ?? ''
  return /^[a-z0-9-]+$/.test(key) ? key : DEFAULT_MODULE
}
