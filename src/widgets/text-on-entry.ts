// Chooses the whole text of a field that somebody presses to type something else into it.

/** On an area, since its fields come and go. In a field that has the focus already a press sets the caret. */
export function chooseTextOnEntry(area: HTMLElement, isReplaced: (field: Element) => boolean) {
  let entered: HTMLInputElement | null = null
  area.addEventListener('pointerdown', ({ target }) => {
    const field = (target as Element).closest('label')?.control ?? (target as Element)
    const isEntered = field !== document.activeElement && isReplaced(field)
    entered = isEntered ? (field as HTMLInputElement) : null
  })
  // By now the browser has set its own caret, or a part of the text was chosen by hand.
  area.addEventListener('click', ({ target }) => {
    if (target !== entered || !entered) return
    if (entered.selectionStart === entered.selectionEnd) entered.select()
  })
}
