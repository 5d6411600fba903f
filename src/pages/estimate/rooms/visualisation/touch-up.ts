// Corrects one part of a finished picture: a rectangle drawn over it, and what is to change there.

import { el, wrapField } from '../../../../widgets/dom.ts'
import { actionButton, setText } from '../../../../widgets/parts.ts'
import { createRegionSelectTool } from '../../../../widgets/region-select.ts'
import { readAiState } from '../../session.ts'
import { ensureRoomVizUI, type Generation } from './form.ts'
import { submitRoomTouchUp } from './requests.ts'

/**
 * Shows a finished picture with a canvas over it and sends the marked rectangle and an instruction
 * as a correction. Both go into the room's shared form as they are entered, and submitRoomTouchUp
 * reads them from there, while the picture's id is handed to it. A refresh touches the button and
 * the error alone, so typing is not disturbed.
 */
const MAX_INSTRUCTION_LENGTH = 400

const TEXT = {
  hint: 'Выделите на результате участок, который нужно исправить, перетащив прямоугольник, и опишите, что там изменить.',
  result: 'Результат визуализации',
  caption: 'Что исправить',
  example: 'Например: убрать светильник у шкафа',
  clear: 'Сбросить область',
  submit: 'Исправить участок',
  busy: 'Исправляем…',
}

/** One for each picture that is corrected. */
export function createTouchUpEditor(roomId: string, { generationId, resultUrl }: Generation) {
  const form = ensureRoomVizUI(roomId)
  const canvas = el('canvas')
  const instruction = el('textarea', {
    rows: 2,
    maxLength: MAX_INSTRUCTION_LENGTH,
    placeholder: TEXT.example,
    value: form.touchUpInstruction,
  })
  const clearButton = actionButton(TEXT.clear, 'text-button')
  const submitButton = actionButton(TEXT.submit, 'ui-btn ui-btn--primary')
  const error = el('p', { className: 'estimate-error', role: 'alert' })
  const tool = createRegionSelectTool(canvas)
  // An editor that is built anew goes on with the rectangle from the form, as with the text above.
  // The listener is added later, in wire, so this step does not write back to the form.
  if (form.touchUpRegion) tool.setRegion(form.touchUpRegion)

  function refresh() {
    setText(submitButton, form.touchUpGenerating ? TEXT.busy : TEXT.submit)
    submitButton.disabled = form.touchUpGenerating || !readAiState().available
    setText(error, form.touchUpError)
  }

  function wire() {
    instruction.addEventListener('input', () => {
      form.touchUpInstruction = instruction.value
    })
    clearButton.addEventListener('click', tool.clear)
    submitButton.addEventListener('click', () => void submitRoomTouchUp(roomId, generationId))
    tool.onChange(() => {
      form.touchUpRegion = tool.getRegion()
    })
    // The picture's size is known after it has loaded, so the canvas may change size well after
    // this point. An observer also reports once when it starts, which brings the first resize.
    new ResizeObserver(tool.resize).observe(canvas)
  }

  wire()
  const picture = el('img', { alt: TEXT.result, src: resultUrl ?? '' })
  const element = el(
    'div',
    { className: 'visualization-touch-up' },
    el('p', { className: 'hint' }, TEXT.hint),
    el('div', { className: 'picture-canvas' }, picture, canvas),
    wrapField(TEXT.caption, instruction),
    el('div', { className: 'estimate-action-row' }, submitButton, clearButton),
    error,
  )
  return { element, refresh }
}
