// The scene takes the keys of whoever touches it. Only who came with the keyboard needs a ring round it, but Chrome
// before 145 and Safari before 18.4 draw one at each focus that a script sets first, whatever `focusVisible` says.

export function focusByHand(canvas: HTMLCanvasElement) {
  canvas.style.outlineStyle = 'none'
  canvas.addEventListener('keydown', showRing, { once: true })
  canvas.addEventListener('blur', showRing, { once: true })
  canvas.focus({ preventScroll: true })
}

function showRing({ currentTarget }: Event) {
  ;(currentTarget as HTMLCanvasElement).style.outlineStyle = ''
}
