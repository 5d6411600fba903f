// Whoever touches something needs no ring round it, only who comes with the keyboard. But Chrome before 145 and Safari
// before 18.4 draw one at each focus that a script sets first, whatever `focusVisible` says.

export function focusByHand(element: HTMLElement) {
  element.style.outlineStyle = 'none'
  element.addEventListener('keydown', showRing, { once: true })
  element.addEventListener('blur', showRing, { once: true })
  element.focus({ preventScroll: true })
}

function showRing({ currentTarget }: Event) {
  ;(currentTarget as HTMLElement).style.outlineStyle = ''
}
