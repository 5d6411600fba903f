// A keyboard that opens or closes changes a page's layout under the very field that it was opened for.

import { $ } from './dom.ts'

/** Whatever has the focus in there stays in sight when the window changes its size. */
export function keepFocusInSight(panel: string) {
  addEventListener('resize', () => $(`${panel} :focus`)?.scrollIntoView({ block: 'nearest' }))
}
