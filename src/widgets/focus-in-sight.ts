// A keyboard that opens or closes changes a page's layout under the very field that it was opened for.

import { $ } from './dom.ts'

/** Keeps the focused element of the panel in sight when the window, and the panel after it, changes its size. */
export function keepFocusInSight(panel: string) {
  const show = () => $(`${panel} :focus`)?.scrollIntoView({ block: 'nearest' })
  addEventListener('resize', show)
  // A drawer has its new height only at the end of its transition.
  $(panel)?.addEventListener('transitionend', ({ propertyName }) => {
    if (propertyName === 'height') show()
  })
}
