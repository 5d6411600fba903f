// The editor's one redraw, and what the screen itself asks of it: the size of the canvas, the
// on-screen keyboard, and the field in which the next number is typed.

import { createCanvas } from './canvas.ts'
import { refreshControls } from './controls.ts'
import type { Layout } from './layout.ts'
import { describeDrawing, enlargeDrawing, moveDrawing } from './marks.ts'
import type { Mark } from './pieces.ts'
import { unmeasuredSides } from './sides.ts'
import {
  type EditorState,
  presentMeasurement,
  presentSketch,
  reckon,
  type Shape,
  shownShape,
} from './state.ts'
import { type CanvasArea, fitToView, isInSight } from './view.ts'

/** Up to so many corners a room is solved within one frame, even if its lengths contradict each other. */
const QUICK_CORNERS = 12
/** No phone held upright is lower, unless its keyboard is open. */
const UPRIGHT_PHONE_PX = 540
/** No keyboard is lower, and no browser's address bar is as high. */
const KEYBOARD_PX = 120

type Screen = ReturnType<typeof createScreen>

/** What the controls need: the record, its elements, and the way to change the one for the other. */
export interface Editor {
  state: EditorState
  layout: Layout
  screen: Screen
  /** Runs one action of the measurer and shows what came of it. */
  act: (action: (state: EditorState) => void, show?: () => void) => void
}

export function createScreen(layout: Layout, state: EditorState) {
  const paint = createCanvas(layout.surface)
  const later = createAppointment()
  let fitted: CanvasArea | null = null
  let lastShape: Shape | null = null
  let lastDrawing: Mark[] = []
  let lastScale = 0
  let enlarged: Mark[] = []
  let lastMessage = ''
  let wasConfirmHidden: boolean = true

  function render() {
    later.cancel()
    const shape = shownShape(state)
    refreshControls(layout, state, shape)
    writeFields(layout, state)
    // The solved room stands elsewhere than the sketch: without a new fit it could be out of sight.
    if (lastShape && lastShape.isToScale !== shape.isToScale) state.wantsFit = true
    lastShape = shape
    lastMessage = state.statusMessage
    if (state.wantsSight && !isInSight(state, measureCanvas(layout))) state.wantsFit = true
    state.wantsSight = false
    if (state.wantsFit) {
      fitted = measureCanvas(layout)
      fitToView(state, fitted)
    }
    showDrawing(describeDrawing(state))
    placeFocus(layout, state)
    const isConfirmHidden = Boolean(layout.confirm.hidden)
    if (wasConfirmHidden && !isConfirmHidden) reveal(layout.confirm)
    wasConfirmHidden = isConfirmHidden
  }

  /** A finger on the canvas moves the drawing, and at most ends the last action's message. */
  function renderMove() {
    if (state.statusMessage !== lastMessage) return render()
    // A dragged corner changes the drawing, not only the view; and the lengths of an open outline keep away from the
    // canvas's own corner.
    const isNew = state.gesture.kind === 'dragging' || !presentSketch(state).closed
    showDrawing(isNew ? describeDrawing(state) : lastDrawing)
  }

  function showDrawing(drawing: Mark[]) {
    if (drawing !== lastDrawing || state.scale !== lastScale)
      enlarged = enlargeDrawing(drawing, state.scale)
    lastDrawing = drawing
    lastScale = state.scale
    paint(moveDrawing(enlarged, state))
  }

  /** An opened keyboard or a turned phone leaves a room in sight that was in sight before. */
  function followSize() {
    const { width, height } = measureCanvas(layout)
    if (fitted?.width === width && fitted.height === height) return
    state.wantsFit ||= state.isFitted
    render()
    showEntry(layout)
  }

  const sizes = new ResizeObserver(followSize)
  sizes.observe(layout.canvasWrap)
  const stopKeepingClear = keepClearOfKeyboard(layout.overlay)

  return {
    render,
    /** However many moves a finger makes, one redraw a frame shows them all. */
    renderNextFrame: () => later.atNextFrame(renderMove),
    /** The typed digit must show at once: a large room is solved only when it stands on the screen. */
    renderAfterKey: () => {
      const isQuick = presentSketch(state).points.length <= QUICK_CORNERS
      if (isQuick || state.mode !== 'measure') render()
      else later.afterNextFrame(render)
    },
    stop: () => {
      later.cancel()
      sizes.disconnect()
      stopKeepingClear()
    },
  }
}

export function readFields({ sideInput, diagonalInput, angleInput }: Layout, state: EditorState) {
  state.typed = {
    side: sideInput.value,
    diagonal: diagonalInput.value,
    angle: angleInput.value,
  }
}

function writeFields({ sideInput, diagonalInput, angleInput }: Layout, { typed }: EditorState) {
  for (const [input, text] of [
    [sideInput, typed.side],
    [diagonalInput, typed.diagonal],
    [angleInput, typed.angle],
  ] as const)
    if (input.value !== text) input.value = text
}

function measureCanvas({ canvasWrap, statusArea }: Layout): CanvasArea {
  const { clientWidth: width, clientHeight: height } = canvasWrap
  return { width, height, covered: Math.max(0, height - statusArea.offsetTop) }
}

/** The field's text is selected: the next number replaces it. After the last, the keyboard gives way to the plan. */
function placeFocus(layout: Layout, state: EditorState) {
  const { sideInput, sidePanel } = layout
  const wish = state.focusWish
  state.focusWish = null
  if (!wish || state.mode !== 'measure' || sidePanel.hidden) return
  if (wish === 'next-length' && isAllMeasured(state)) {
    sideInput.blur()
    return
  }
  sideInput.focus({ preventScroll: true })
  sideInput.select()
  showEntry(layout)
}

/** Keeps in sight what is being typed and, once the room is solved, the button that ends it. */
function showEntry({ toolbar, sidePanel, confirm }: Layout) {
  const field = document.activeElement
  if (!toolbar.contains(field)) return
  reveal(sidePanel.contains(field) ? sidePanel : field)
  if (!confirm.hidden) reveal(confirm)
}

const isAllMeasured = (state: EditorState) =>
  unmeasuredSides(state).length === 0 &&
  reckon(presentSketch(state), presentMeasurement(state)).evaluation.status === 'solved'

/** Scrolls the toolbar, and only as far as it must. */
const reveal = (element: Element | null) => element?.scrollIntoView({ block: 'nearest' })

/** Some browsers lay the keyboard over the page instead of making the page shorter. */
function keepClearOfKeyboard(overlay: HTMLElement): () => void {
  const view = window.visualViewport
  let width = 0
  let tallest = 0
  const follow = () => {
    if (view?.scale !== 1) return
    const isCovered = window.innerHeight - view.height > 1
    overlay.style.height = isCovered ? `${view.height}px` : ''
    overlay.style.top = isCovered ? `${view.offsetTop}px` : ''
    if (width !== view.width) tallest = view.width < 600 ? UPRIGHT_PHONE_PX : 0
    width = view.width
    tallest = Math.max(tallest, view.height)
    overlay.classList.toggle('has-keyboard', view.height < tallest - KEYBOARD_PX)
  }
  follow()
  view?.addEventListener('resize', follow)
  view?.addEventListener('scroll', follow)
  return () => {
    view?.removeEventListener('resize', follow)
    view?.removeEventListener('scroll', follow)
  }
}

/** At most one task is waiting: `afterNextFrame` replaces it, `atNextFrame` leaves it. */
function createAppointment() {
  let frame = 0
  let timer: ReturnType<typeof setTimeout> | undefined
  const cancel = () => {
    cancelAnimationFrame(frame)
    clearTimeout(timer)
    frame = 0
  }
  return {
    cancel,
    atNextFrame: (task: () => void) => {
      if (frame === 0)
        frame = requestAnimationFrame(() => {
          frame = 0
          task()
        })
    },
    afterNextFrame: (task: () => void) => {
      cancel()
      frame = requestAnimationFrame(() => {
        timer = setTimeout(task)
      })
    },
  }
}
