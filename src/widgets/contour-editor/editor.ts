// One open editor: how it covers the page and leaves it again, and every control with what it does.

import type { ContourMeasurement } from '../../core/contour-measurement/types.ts'
import type { ContourSketch } from '../../core/contour-sketch/types.ts'
import { takeBackSteps } from '../back-step.ts'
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
  insertAtSelection,
  redo,
  reopenContour,
  startDrawing,
  startEditing,
  toggleSnap,
  undo,
} from './edits.ts'
import { listenToFingers } from './fingers.ts'
import { createLayout, type Layout } from './layout.ts'
import { createScreen, readFields, type Screen } from './screen.ts'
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
  /** Runs whenever the editor is left without saving. */
  onCancel?: () => void
}

/** What the controls need: the record, its elements, and the way to change the one for the other. */
export interface Editor {
  state: EditorState
  layout: Layout
  screen: Screen
  /** Runs one action of the measurer and shows what came of it. */
  act: (action: (state: EditorState) => void, show?: () => void) => void
}

export function openContourEditor(options: ContourEditorOptions = {}): { close: () => void } {
  const { title = TEXT.title, initialSketch, initialMeasurement, onSave, onCancel } = options
  const state = openState(initialSketch, initialMeasurement)
  const layout = createLayout(title)
  const uncoverPage = coverPage(layout.overlay)
  const screen = createScreen(layout, state)
  const act: Editor['act'] = (action, show = screen.render) => {
    startAction(layout, state)
    action(state)
    show()
  }
  const editor = { state, layout, screen, act }
  let isOpen = true

  function close() {
    isOpen = false
    window.removeEventListener('length-unit-change', onLengthUnitChange)
    document.removeEventListener('keydown', onKeyDown)
    forgetBackSteps()
    screen.stop()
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
  function onLengthUnitChange() {
    refillInNewUnit(state)
    screen.render()
  }
  function onKeyDown(event: KeyboardEvent) {
    if (event.key === 'Escape') cancelAndClose()
  }
  // A step back is easily made by accident, unlike a press on "Отмена".
  const forgetBackSteps = takeBackSteps(() => {
    if (!isChanged(state) || window.confirm(TEXT.leave)) cancelAndClose()
  })

  window.addEventListener('length-unit-change', onLengthUnitChange)
  document.addEventListener('keydown', onKeyDown)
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

const isChanged = ({ history, previewSketch, previewMeasurement }: EditorState) =>
  history.past.length > 0 || previewSketch !== null || previewMeasurement !== null

/** Lays the editor over the page, which can be neither scrolled nor reached meanwhile. */
function coverPage(overlay: HTMLElement): () => void {
  const focused = document.activeElement
  const covered = [...document.body.children].filter(
    (element): element is HTMLElement => element instanceof HTMLElement && !element.inert,
  )
  for (const element of covered) element.inert = true
  document.body.append(overlay)
  document.body.classList.add('contour-editor-open')
  overlay.focus()
  // The focus leaves a caret in the title, and the browser would look for its place at every frame.
  document.getSelection()?.removeAllRanges()
  return () => {
    document.body.classList.remove('contour-editor-open')
    overlay.remove()
    for (const element of covered) element.inert = false
    if (focused instanceof HTMLElement) focused.focus({ preventScroll: true })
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
    [layout.undo, undo],
    [layout.redo, redo],
    [layout.centre, (state) => (state.wantsFit = true)],
    [layout.zoomIn, () => zoomCanvas(editor, ZOOM_BUTTON_FACTOR)],
    [layout.zoomOut, () => zoomCanvas(editor, 1 / ZOOM_BUTTON_FACTOR)],
  ]
  for (const [control, action] of clicks)
    control.addEventListener('click', () => {
      // A key can press it in mid-drag, and take away the very corner that is being dragged.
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
    if (editor.state.previewDiagonalKey) act(applyDiagonalInput)
  })
  // It opens at the end of a toolbar that is mostly full.
  layout.diagonalPanel.addEventListener('toggle', () => {
    if (layout.diagonalPanel.open) layout.diagonalPanel.scrollIntoView()
  })
  keepKeyboardOpen(layout)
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
