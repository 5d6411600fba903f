// The room on paper: browsers keep nothing of its canvas that they could print, so a copy stands in its place
// meanwhile, over the words for its ceiling.

import { byId, el } from '../../widgets/dom.ts'
import { state } from './state.ts'

const picture = el('canvas')
const words = el('figcaption')
const sheet = el('figure', { className: 'viewer-paper' }, picture, words)

export function wirePaper() {
  window.addEventListener('beforeprint', showSheet)
  window.addEventListener('afterprint', () => sheet.remove())
}

function showSheet() {
  words.textContent = byId('current-design').textContent
  try {
    state.scene?.still(copy)
  } catch (error) {
    console.warn(error) // The graphics memory is gone: the last picture stays.
  }
  document.body.append(sheet)
}

function copy(room: HTMLCanvasElement) {
  Object.assign(picture, { width: room.width, height: room.height })
  // Kept in plain memory: what WebKit keeps on the graphics card, it prints as a black rectangle.
  picture.getContext('2d', { willReadFrequently: true })?.drawImage(room, 0, 0)
}
