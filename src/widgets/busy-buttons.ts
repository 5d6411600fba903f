// A button that is disabled while its work runs loses the focus, and so does one in a part of the page that
// is closed meanwhile: the keyboard would have to start again at the top of the page.

/** Gives a button its focus back as soon as it can be pressed again, unless something else has it by then. */
export function keepFocusOnBusyButtons() {
  let focused: HTMLButtonElement | null = null
  let isHeld = false
  document.addEventListener('focusin', ({ target }) => {
    focused = target instanceof HTMLButtonElement ? target : null
    isHeld = false
  })
  new MutationObserver(() => {
    if (!focused) return
    const wasHeld = isHeld
    isHeld = focused.disabled || focused.closest('[inert]') !== null
    if (wasHeld && !isHeld && document.activeElement === document.body)
      focused.focus({ preventScroll: true })
  }).observe(document, { subtree: true, attributeFilter: ['disabled', 'inert'] })
}
