// Two fingers on a picture move what it shows; on an enlarged page they are also the only way back.

import { hostWindow } from './framed-page.ts'

type Listen = (target: EventTarget, name: string, callback: () => void) => void

/** Two fingers belong to these pictures, but while the page is enlarged: only they can make it small again. */
export function letPageShrink(pictures: ElementCSSInlineStyle[], listen: Listen) {
  const page = (hostWindow() ?? window).visualViewport // That of a frame knows nothing of it.
  if (!page) return
  const follow = () => {
    const gestures = page.scale > 1 ? 'pinch-zoom' : 'none'
    for (const { style } of pictures) style.touchAction = gestures
  }
  follow()
  listen(page, 'resize', follow)
}
