// One open editor: how it covers the page and leaves it again, and every control with what it does.

import type { ContourMeasurement } from '../../core/contour-measurement/types.ts'
import type { ContourSketch } from '../../core/contour-sketch/types.ts'
import { letPageShrink } from '../framed-page.ts'
import { coverPage } from '../layer.ts'
import {
  applyDiagonalInput,
  applyDrawAngle,
  applyPending,
  chooseDiagonal,
  enterMeasureMode,
  goToNextSide,
  markAllRight,
  refillInNewUnit,
  skipSide,
  stepBack,
  switchLengthUnit,
  typeAngle,
  typeDiagonal,
  typeSide,
} from './dimensions.ts'
import {
  closeContour,
  closeWithoutSnap,
  confirmResult,
  deleteSelectedPoint,
  drawingSoFar,
  forgetTypedLength,
  insertAtSelection,
  isChanged,
  redo,
  reopenContour,
  startDrawing,
  startEditing,
  toggleSnap,
} from './edits.ts'
import { listenToFingers } from './fingers.ts'
import { createLayout, type Layout } from './layout.ts'
import { createScreen, type Editor, readFields } from './screen.ts'
import { type Drawing, type EditorState, openState } from './state.ts'
import { ZOOM_BUTTON_FACTOR, zoomAround } from './view.ts'

const TEXT = {
  title: 'Черновой чертёж',
  leave: 'Закрыть чертёж без сохранения? Всё, что сделано с его открытия, пропадёт.',
}

export interface ContourEditorOptions {
  title?: string
  initialSketch?: ContourSketch
  initialMeasurement?: ContourMeasurement
  onSave?: (drawing: Drawing) => void
  /** Runs after each step that changes the drawing or its numbers; a half-typed number is no step yet. */
  onChange?: (drawing: Drawing) => void
  /** Runs whenever the editor is left without saving. */
  onCancel?: () => void
}

export function openContourEditor(options: ContourEditorOptions = {}): { close: () => void } {
  const {
    title = TEXT.title,
    initialSketch,
    initialMeasurement,
    onSave,
    onChange,
    onCancel,
  } = options
  const state = openState(initialSketch, initialMeasurement)
  const layout = createLayout(title)
  const uncoverPage = coverPage(layout.overlay, leave)
  document.body.classList.add('contour-editor-open')
  const screen = createScreen(layout, state)
  const tellOfStep = createReport(state, onChange)
  const act: Editor['act'] = (action, show = screen.render) => {
    startAction(layout, state)
    action(state)
    show()
    tellOfStep()
  }
  const editor = { state, layout, screen, act }
  const closing = new AbortController()
  const listen = (target: EventTarget, name: string, callback: () => void) =>
    target.addEventListener(name, callback, { signal: closing.signal })
  let isOpen = true

  function close() {
    isOpen = false
    closing.abort()
    screen.stop()
    document.body.classList.remove('contour-editor-open')
    uncoverPage()
  }
  function cancelAndClose() {
    if (!isOpen) return
    close()
    onCancel?.()
  }
  function saveAndClose() {
    startAction(layout, state)
    if (!applyPending(state)) return screen.render()
    close()
    onSave?.(state.history.present)
  }
  /** Another window has changed the unit: the other half of a number would be read in the new one. */
  function interruptLength() {
    forgetTypedLength(state)
    for (const field of [layout.sideInput, layout.diagonalInput]) field.blur()
  }
  function onLengthUnitChange() {
    refillInNewUnit(state)
    screen.render()
    tellOfStep()
  }
  /** Escape and the browser's "back" are easily pressed by accident, unlike "Отмена". */
  function leave() {
    if (!isChanged(state) || window.confirm(TEXT.leave)) cancelAndClose()
  }

  listen(window, 'length-unit-outdated', interruptLength)
  listen(window, 'length-unit-change', onLengthUnitChange)
  letPageShrink([layout.surface], listen)
  for (const button of [layout.closeButton, layout.cancel])
    button.addEventListener('click', cancelAndClose)
  layout.save.addEventListener('click', saveAndClose)
  wireControls(editor)
  listenToFingers(editor)
  screen.render()
  return { close: cancelAndClose }
}

/** A message stays until the next action. */
function startAction(layout: Layout, state: EditorState) {
  readFields(layout, state)
  state.statusMessage = ''
  state.refusedField = null
}

/** Most actions only move the view: the page hears of those that left another drawing behind. */
function createReport(state: EditorState, onChange: ContourEditorOptions['onChange']) {
  let told = state.history.present
  return () => {
    const { present } = state.history
    if (present === told) return
    told = present
    onChange?.(drawingSoFar(state))
  }
}

function wireControls(editor: Editor) {
  const { layout, act } = editor
  const clicks: [HTMLElement, (state: EditorState) => void][] = [
    [layout.drawMode, startDrawing],
    [layout.editMode, startEditing],
    [layout.measureMode, enterMeasureMode],
    [layout.snap, toggleSnap],
    [layout.close, closeContour],
    [layout.statusAction, closeWithoutSnap],
    [layout.reopen, reopenContour],
    [layout.deletePoint, deleteSelectedPoint],
    [layout.insertPoint, insertAtSelection],
    [layout.applyAngle, applyDrawAngle],
    [layout.allAnglesRight, markAllRight],
    [layout.skip, skipSide],
    [layout.next, goToNextSide],
    [layout.unitToggle, switchLengthUnit],
    [layout.saveDiagonal, applyDiagonalInput],
    [layout.confirm, confirmResult],
    [layout.undo, stepBack],
    [layout.redo, redo],
    [layout.centre, (state) => (state.wantsFit = true)],
    [layout.zoomIn, () => zoomCanvas(editor, ZOOM_BUTTON_FACTOR)],
    [layout.zoomOut, () => zoomCanvas(editor, 1 / ZOOM_BUTTON_FACTOR)],
  ]
  for (const [control, action] of clicks)
    control.addEventListener('click', () => {
      // A key can press the control in mid-drag, and take away the very corner that is being dragged.
      editor.state.gesture = { kind: 'idle' }
      act(action)
    })

  wireField(editor, layout.sideInput, typeSide, goToNextSide)
  wireField(editor, layout.diagonalInput, typeDiagonal, applyDiagonalInput)
  wireField(editor, layout.angleInput, typeAngle, applyDrawAngle)
  layout.diagonalSelect.addEventListener('change', () =>
    act((state) => chooseDiagonal(state, layout.diagonalSelect.value)),
  )
  layout.diagonalInput.addEventListener('blur', () => {
    // Another app in front takes the keyboard, but leaves the field as it is: half a number may stand there.
    if (document.activeElement === layout.diagonalInput) return
    if (editor.state.previewDiagonalKey) act(applyDiagonalInput)
  })
  wireDiagonalPanel(editor)
  keepKeyboardOpen(layout)
}

/** The diagonals end a toolbar that is mostly full: opened unasked, they leave the length's field in sight. */
function wireDiagonalPanel({ state, layout }: Editor) {
  const { diagonalPanel, diagonalSummary, sidePanel } = layout
  let top: HTMLElement = sidePanel
  diagonalSummary.addEventListener('click', () => {
    state.hasSeenDiagonals = true
    top = diagonalPanel
  })
  diagonalPanel.addEventListener('toggle', () => {
    if (diagonalPanel.open) top.scrollIntoView()
  })
}

function wireField(
  { act, screen }: Editor,
  input: HTMLInputElement,
  type: (state: EditorState) => void,
  apply: (state: EditorState) => void,
) {
  input.addEventListener('input', () => act(type, screen.renderAfterKey))
  input.addEventListener('keydown', (event) => {
    if (event.key !== 'Enter') return
    event.preventDefault()
    act(apply)
  })
}

/** A press on these would take the focus, and the keyboard would close and open at every side. */
function keepKeyboardOpen({ sideInput, next, skip, unitToggle }: Layout) {
  for (const button of [next, skip, unitToggle])
    button.addEventListener('mousedown', (event) => {
      if (document.activeElement === sideInput) event.preventDefault()
    })
}

function zoomCanvas({ state, layout }: Editor, factor: number) {
  const { clientWidth, clientHeight } = layout.canvasWrap
  zoomAround(state, { x: clientWidth / 2, y: clientHeight / 2 }, factor)
}
