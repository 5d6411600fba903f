// The drawer with lists, forms and buttons that the page has below or beside its scene inside a frame.

import { $, byId } from '../../widgets/dom.ts'

const handleOf = () => document.getElementById('editor-panel-toggle')

/** Whether opening the drawer would pull the scene aside. Never where the panel always stands beside the scene. */
export const isDrawerShut = () => handleOf()?.ariaExpanded === 'false'

/** Takes a drawer that lies over the photo out of the way of clicks, or brings it back. Beside the photo it stays. */
export function foldDrawer(isFolded: boolean) {
  const handle = handleOf()
  const drawer = $('.three-d-panel')
  if (!handle || !drawer || drawer.offsetWidth < byId('three-d-workspace').offsetWidth) return
  if (isDrawerShut() !== isFolded) handle.click()
}
