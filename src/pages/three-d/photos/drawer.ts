// On a phone the drawer with lists and buttons lies over the photo that is clicked on.

import { $, byId } from '../../../widgets/dom.ts'

/** Lets it fall, or brings it back. Beside the photo it stays as it is. */
export function foldDrawer(isFolded: boolean) {
  const handle = document.getElementById('editor-panel-toggle')
  const drawer = $('.three-d-panel')
  if (!handle || !drawer || drawer.offsetWidth < byId('three-d-workspace').offsetWidth) return
  if ((handle.ariaExpanded === 'true') === isFolded) handle.click()
}
