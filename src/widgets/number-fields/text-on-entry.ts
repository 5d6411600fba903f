// Whoever presses a field to go there mostly types something else: the press chooses all that stands in it, and
// the next one sets the cursor.

/** Listens on the whole page, since its fields come and go. */
export function chooseTextOnEntry(isReplaced: (field: Element) => boolean) {
  let entered: HTMLInputElement | null = null
  /** The field of the last press. A key clears it: that may have led to another number in the same field. */
  let pressed: Element | null = null
  let isByFinger = false
  /** True from the release to its click: Firefox may still tell then that a part of a number was chosen by hand. */
  let isSettling = false
  // A press also enters the field to which the page itself has led, with its number chosen.
  const isEntered = (field: HTMLInputElement) =>
    field !== document.activeElement || (field !== pressed && hasChosenPart(field))
  // Listens before all others, who may stop an event: the press that closes a menu loses its click.
  const follow = { capture: true }
  const onPress = ({ target, pointerType }: PointerEvent) => {
    const field = fieldAt(target as Element)
    isByFinger = pointerType !== 'mouse'
    entered = field && isEntered(field) && isReplaced(field) ? field : null
    pressed = field
    isSettling = false
  }
  const onKey = () => {
    pressed = null
  }
  // In selected text a press sets the cursor only after its click, and under a finger never. So the page deselects it
  // first: a late cursor would end the selection of the whole number, and without a cursor no digit can be mended.
  const makeRoomForCursor = ({ target }: MouseEvent) => {
    const field = target as HTMLInputElement
    const isNextTap = isByFinger && field === document.activeElement && isReplaced(field)
    if ((field === entered || isNextTap) && hasChosenPart(field))
      getSelection()?.modify('move', 'forward', 'character')
  }
  // By now the browser has set its own cursor, or a part of the text was chosen by hand.
  const onceSet = ({ target }: MouseEvent) => {
    if (entered && target === entered && !hasChosenPart(entered)) entered.select()
  }
  const onRelease = (event: MouseEvent) => {
    isSettling = entered !== null && isSecretive(entered)
    if (!isSettling) onceSet(event)
  }
  const onChosen = ({ target }: Event) => {
    if (isSettling && target === entered) entered = null
  }
  window.addEventListener('pointerdown', onPress, follow)
  window.addEventListener('keydown', onKey, follow)
  window.addEventListener('mousedown', makeRoomForCursor, follow)
  window.addEventListener('mouseup', onRelease, follow)
  window.addEventListener('select', onChosen, follow)
  window.addEventListener('click', onceSet, follow) // A press on the caption reaches the field only as a click.
}

/** A caption may hold several fields: it stands for one only where none of them was pressed. */
const fieldAt = (target: Element) =>
  (target.matches('input') ? target : target.closest('label')?.control) as HTMLInputElement | null

/** Fields of the type "number" don't tell what is chosen in them. The page does, except in Firefox. */
const isSecretive = ({ selectionStart }: HTMLInputElement) => selectionStart === null

const hasChosenPart = (field: HTMLInputElement) =>
  isSecretive(field)
    ? getSelection()?.type === 'Range'
    : field.selectionStart !== field.selectionEnd
