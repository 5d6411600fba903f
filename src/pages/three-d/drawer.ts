// The drawer with lists, forms and buttons that the page has below or beside its scene inside a frame.

import { $, byId } from '../../widgets/dom.ts'

const handleOf = () => document.getElementById('editor-panel-toggle')

/** What opens it pulls the scene aside. Never where the panel always stands beside the scene. */
export const isDrawerShut = () => handleOf()?.ariaExpanded === 'false'

/** On a phone it lies over the photo that is clicked on: it falls, or comes back. Beside the photo it stays. */
export function foldDrawer(isFolded: boolean) {
  const handle = handleOf()
  const drawer = $('.three-d-panel')
  if (!handle || !drawer || drawer.offsetWidth < byId('three-d-workspace').offsetWidth) return
  if (isDrawerShut() !== isFolded) handle.click()
}
