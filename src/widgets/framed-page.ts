// A 3D page in a frame over the page that opened it: the window around it, and when it may draw.

/** Null for a page of its own, and for one in a frame of another site. */
export function hostWindow(): Window | null {
  if (window.parent === window) return null
  try {
    return window.parent.document ? window.parent : null
  } catch {
    return null
  }
}

/** Only the frame on top draws; the host tells when that changes. */
export function followHost(setActive: (isActive: boolean) => void) {
  window.KORVANT_SET_3D_ACTIVE = setActive
  const host = hostWindow()?.KORVANT_3D_HOST
  if (host) setActive(host.isActive(window))
}
