// A keyboard that opens or closes changes a page's layout under the very field that it was opened for.

import { $ } from './dom.ts'

/** Whatever has the focus in there stays in sight when the window, or the panel after it, changes its size. */
export function keepFocusInSight(panel: string) {
  const show = () => $(`${panel} :focus`)?.scrollIntoView({ block: 'nearest' })
  addEventListener('resize', show)
  // A drawer takes its time.
  $(panel)?.addEventListener('transitionend', ({ propertyName }) => {
    if (propertyName === 'height') show()
  })
}
