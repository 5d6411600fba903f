// The address under which a released room opens from this page: for the employee, not for sending.

const VIEWER = '/viewer.html'

export const viewerAddress = (token: string) =>
  `${VIEWER}?${new URLSearchParams({ release: token })}`

/** The release that a link of this page leads to; null for any other link. */
export function releaseIn(href: string): string | null {
  if (!href) return null
  const { origin, pathname, searchParams } = new URL(href, location.href)
  const isViewer = origin === location.origin && pathname === VIEWER
  return isViewer ? (searchParams.get('release') ?? '') : null
}
