// The scene takes the keys of whoever touches it. Only who came with the keyboard needs a ring round it, but Chrome
// before 145 and Safari before 18.4 draw one at each focus that a script sets first, whatever `focusVisible` says.

export function focusByHand(canvas: HTMLCanvasElement) {
  const showRing = () => canvas.style.removeProperty('outline')
  canvas.style.outline = 'none'
  canvas.onkeydown = showRing
  canvas.onblur = showRing
  canvas.focus({ preventScroll: true })
}
