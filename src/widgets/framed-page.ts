// A 3D page in a frame over the page that opened it: the window around it, and when it may draw. And pictures on any
// page, whose two fingers only the outermost window can use to make an enlarged page small again.

/** The window around this frame; null for a page in no frame, and for one in a frame of another site. */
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

type Listen = (target: EventTarget, name: string, callback: () => void) => void

/** Two fingers belong to these pictures, except on an enlarged page: only they can make it small again. */
export function letPageShrink(pictures: ElementCSSInlineStyle[], listen: Listen) {
  const page = (hostWindow() ?? window).visualViewport // A frame's own viewport is never enlarged.
  if (!page) return
  const follow = () => {
    const gestures = page.scale > 1 ? 'pinch-zoom' : 'none'
    for (const { style } of pictures) style.touchAction = gestures
  }
  follow()
  listen(page, 'resize', follow)
}
