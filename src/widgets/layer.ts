// What lies over a page, from a question to an editor that fills the screen: until it closes, nothing
// below it can be reached, and the Escape key and the step back are its own. Layers may lie over layers.

import { hasLayers, leaveTopLayer, takeBackSteps } from './back-step.ts'

interface Layer {
  /** What this layer has put out of reach. */
  covered: HTMLElement[]
  returnFocus: Element | null
}

const layers: Layer[] = []

/**
 * Lays `overlay` over the page. `leave` runs at Escape and at a step back; it may ask first, or stay.
 * Call the answer to take the overlay away: the focus then goes back to where it was.
 * What may open over a dialog must be a dialog too, since the browser shows those above all else.
 */
export function coverPage(overlay: HTMLElement, leave: () => void): () => void {
  const { body } = document
  const covered = [...body.children].filter(
    (element): element is HTMLElement => element instanceof HTMLElement && isWithinReach(element),
  )
  const closeLayer = openLayer(document, covered, leave)
  for (const element of covered) element.inert = true
  // A frame takes the focus by itself; with this number the Tab key would pass over all that is in it.
  if (!(overlay instanceof HTMLIFrameElement)) overlay.tabIndex = -1
  body.append(overlay)
  overlay.focus()
  // The focus leaves a caret in the title, and the browser would look for its place at every frame.
  document.getSelection()?.removeAllRanges()
  return () => {
    overlay.remove()
    closeLayer()
  }
}

/** What says by itself that it stands above all layers is never covered. */
const isWithinReach = ({ inert, dataset }: HTMLElement) => !inert && !('aboveLayers' in dataset)

/**
 * Shows a dialog, filled by now, in the way of `coverPage`. One that stands in the page already stays
 * there when it closes; any other is put in for as long as it is open.
 */
export function openDialog(
  dialog: HTMLDialogElement,
  leave: () => void,
  doc: Document = document,
): () => void {
  const isGuest = !dialog.isConnected
  const closeLayer = openLayer(doc, [], leave)
  const onCancel = (event: Event) => {
    event.preventDefault()
    leave()
  }
  // A phone's browser closes a dialog at the second step back in a row without asking anybody.
  const onClose = () => {
    if (dialog.open) return
    dialog.showModal()
    leave()
  }
  if (isGuest) doc.body.append(dialog)
  dialog.addEventListener('cancel', onCancel)
  dialog.addEventListener('close', onClose)
  dialog.showModal()
  return () => {
    dialog.removeEventListener('cancel', onCancel)
    dialog.removeEventListener('close', onClose)
    dialog.close()
    if (isGuest) dialog.remove()
    closeLayer()
  }
}

/** Whether a press beside the dialog's box was meant for the page below it. */
export function isOnBackdrop(dialog: HTMLElement, { target, clientX, clientY }: MouseEvent) {
  const { left, right, top, bottom } = dialog.getBoundingClientRect()
  const isInside = clientX >= left && clientX <= right && clientY >= top && clientY <= bottom
  return target === dialog && !isInside
}

function openLayer(doc: Document, covered: HTMLElement[], leave: () => void): () => void {
  const layer: Layer = { covered, returnFocus: doc.activeElement }
  const forgetBackSteps = takeBackSteps(leave)
  layers.push(layer)
  holdPage()
  doc.addEventListener('keydown', leaveByKey)
  return () => {
    const index = layers.indexOf(layer)
    if (index < 0) return
    forgetBackSteps()
    layers.splice(index, 1)
    if (!hasLayers()) doc.removeEventListener('keydown', leaveByKey)
    uncover(layer, layers[index])
    holdPage()
  }
}

/** A covered page does not scroll under the finger either. */
function holdPage() {
  const isCovered = layers.some(({ covered }) => covered.length > 0)
  document.body.classList.toggle('is-covered', isCovered)
}

/** A layer that still lies above takes over what this one would give back. */
function uncover({ covered, returnFocus }: Layer, above: Layer | undefined) {
  if (above) {
    above.covered.push(...covered)
    above.returnFocus = returnFocus
    return
  }
  for (const element of covered) element.inert = false
  if (returnFocus instanceof HTMLElement && returnFocus.isConnected)
    returnFocus.focus({ preventScroll: true })
}

function leaveByKey(event: KeyboardEvent) {
  if (event.key !== 'Escape' || event.defaultPrevented || event.isComposing) return
  event.preventDefault()
  leaveTopLayer()
}
