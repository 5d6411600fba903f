// "Показать на фото": the chosen photo in full size, with a canvas over it for lines of light and lamps.

import { el } from '../../../../widgets/dom.ts'
import { actionButton, markChosen } from '../../../../widgets/parts.ts'
import { createPhotoMarkupTool, type MarkupMode } from '../../../../widgets/photo-markup.ts'
import { state } from '../../state.ts'
import { mediaPath } from '../media/attachments.ts'
import { showServicePicture } from '../media/service-picture.ts'
import { ensureRoomVizUI, type RoomVizUIState } from './form.ts'

const TEXT = {
  toggle: '✏️ Показать на фото',
  hint: 'Проведите маршрут световой линии и отметьте места светильников прямо на фото. Разметка — только подсказка, в результате её не будет.',
  photo: 'Фото помещения',
  line: 'Линия света',
  point: 'Светильник',
  undo: 'Отменить',
  clear: 'Очистить',
}

export function createMarkupBlock(roomId: string) {
  const toggle = actionButton(TEXT.toggle, 'secondary-button')
  const photo = el('img', { alt: TEXT.photo, decoding: 'async' })
  const canvas = el('canvas')
  const modes: [MarkupMode, HTMLButtonElement][] = [
    ['line', actionButton(TEXT.line)],
    ['point', actionButton(TEXT.point)],
  ]
  const undoButton = actionButton(TEXT.undo, 'text-button')
  const clearButton = actionButton(TEXT.clear, 'text-button')
  const editor = el(
    'div',
    { className: 'visualization-markup' },
    el('p', { className: 'hint' }, TEXT.hint),
    el('div', { className: 'ui-segmented' }, ...modes.map(([, button]) => button)),
    el('div', { className: 'picture-canvas' }, photo, canvas),
    el('div', { className: 'estimate-action-row' }, undoButton, clearButton),
  )
  const tool = createPhotoMarkupTool(canvas)
  /** The photo whose marks the tool has. */
  let shownPhotoId: string | null = null

  function refresh(form: RoomVizUIState) {
    toggle.disabled = form.selectedPhotoId === null
    toggle.ariaExpanded = String(form.markupVisible)
    editor.hidden = !form.markupVisible
    for (const [mode, button] of modes) markChosen(button, mode === form.markupMode)
    tool.setMode(form.markupMode)
    // Unpacked, a photo takes 50 MB: only what is drawn on is kept.
    const isNeeded = form.markupVisible || form.markupActions.length > 0
    const photoId = isNeeded ? form.selectedPhotoId : null
    if (photoId === shownPhotoId) return
    shownPhotoId = photoId
    tool.setActions(form.markupActions)
    const path = photoId && mediaPath(state.id ?? '', roomId, 'photos', photoId, 'full')
    // Without this the former photo would stay in sight, to be drawn on, until the new one has come.
    photo.removeAttribute('src')
    photo.classList.add('is-awaited')
    void showServicePicture(photo, path)
  }

  function wire() {
    toggle.addEventListener('click', () => {
      const form = ensureRoomVizUI(roomId)
      form.markupVisible = !form.markupVisible
      refresh(form)
    })
    for (const [mode, button] of modes)
      button.addEventListener('click', () => {
        const form = ensureRoomVizUI(roomId)
        form.markupMode = mode
        refresh(form)
      })
    undoButton.addEventListener('click', tool.undo)
    clearButton.addEventListener('click', tool.clear)
    tool.onChange(() => {
      ensureRoomVizUI(roomId).markupActions = tool.getActions()
    })
    photo.addEventListener('load', () => photo.classList.remove('is-awaited'))
    photo.addEventListener('error', () => {
      shownPhotoId = null // The next redraw asks for it again.
    })
    // The canvas gets another size when the photo has come, the editor was opened, or the phone was turned.
    new ResizeObserver(tool.resize).observe(canvas)
  }

  wire()
  const element = el('div', { className: 'visualization-markup-block' }, toggle, editor)
  // The photo's own width tells whether it has come: on the screen a missing one has a size, too.
  const getMarkupImage = () => (photo.naturalWidth > 0 ? tool.exportMarkupDataUrl(photo) : null)
  return { element, refresh, getMarkupImage }
}
