// The bar from which the camera is sent through the room, and the ways in which a tour ends.

import type { TourSnapshot } from '../../core/room-tour/index.ts'
import { $, byId } from '../../widgets/dom.ts'
import {
  discardRecording,
  finishRecording,
  holdRecording,
  isRecording,
  record,
} from './recording.ts'
import { state } from './state.ts'
import { setStatus } from './status.ts'
import { hasVideo, openVideo, wireVideo } from './video.ts'

const TEXT = {
  noPlace: 'Здесь нет безопасного места для показа. Выберите другой ракурс.',
  hidden: 'Запись отменена: комната была скрыта. Можно записать снова.',
  pause: 'Пауза',
  resume: 'Продолжить',
  stop: 'Завершить',
  discard: 'Отменить запись',
  time: (elapsed: number, duration: number) => `${elapsed} / ${duration} с`,
}

/** Null while the client leads the camera. */
let tour: TourSnapshot | null = null

export function wireTour() {
  byId('tour-start').addEventListener('click', startTour)
  byId('tour-record').addEventListener('click', recordTour)
  byId('tour-pause').addEventListener('click', togglePause)
  byId('tour-stop').addEventListener('click', stopTour)
  byId('tour-last').addEventListener('click', openVideo)
  wireVideo()
}

function startTour(): boolean {
  const hasStarted = state.scene?.tour.start() ?? false
  if (!hasStarted) setStatus(TEXT.noPlace, 'error')
  // On the canvas, Escape and the arrow keys stop the tour.
  else state.scene?.canvas.focus({ preventScroll: true })
  return hasStarted
}

function recordTour() {
  if (isRecording() || !startTour()) return
  state.scene?.tour.pause()
  void record()
}

function togglePause() {
  if (tour?.state === 'paused') state.scene?.tour.resume()
  else state.scene?.tour.pause()
}

/** Answers whether there was anything to stop. */
export function stopTour(): boolean {
  const wasBusy = tour !== null || isRecording()
  discardRecording()
  state.scene?.tour.stop()
  return wasBusy
}

/** Nobody sees the room: a tour can wait, but a video would show it standing still, and is given up. */
export function pauseUnseen() {
  if (!isRecording()) return state.scene?.tour.pause()
  stopTour()
  if (!state.isDisposed) setStatus(TEXT.hidden)
}

/** What the scene tells of its tour. */
export function followTour(next: TourSnapshot) {
  const { state: last } = tour ?? {}
  const isOver = next.state === 'stopped' || next.state === 'finished'
  tour = isOver ? null : next
  if (next.state === 'stopped') discardRecording()
  if (next.state === 'finished') {
    void finishRecording()
    // The tour ends close to a wall, where nobody should find himself. The video doesn't show this last move.
    state.scene?.setView('room')
  }
  if (next.state === last) return showProgress()
  holdRecording(next.state === 'paused')
  showTour()
}

export function showTour() {
  const focused = document.activeElement
  const isActive = tour !== null
  const isBusy = isActive || isRecording()
  document.body.classList.toggle('tour-active', isActive)
  byId('viewer-tour-panel').hidden = state.panelPage !== 'selection' && !isBusy
  byId('tour-start').hidden = isBusy
  byId('tour-record').hidden = isBusy
  byId('tour-last').hidden = isBusy || !hasVideo()
  for (const id of ['tour-pause', 'tour-stop', 'tour-progress']) byId(id).hidden = !isActive
  byId('tour-pause').textContent = tour?.state === 'paused' ? TEXT.resume : TEXT.pause
  byId('tour-stop').textContent = isRecording() ? TEXT.discard : TEXT.stop
  showProgress()
  // The focused button has gone: the focus moves to the tour's start or, on other pages, to the tab.
  if (byId('viewer-tour-panel').contains(focused) && !focused?.checkVisibility())
    [byId('tour-start'), $('.viewer-tabs > .active')]
      .find((button) => button?.checkVisibility())
      ?.focus({ preventScroll: true })
}

function showProgress() {
  const { progress = 0, elapsed = 0, duration = 0 } = tour ?? {}
  byId<HTMLProgressElement>('tour-progress').value = progress
  const time = tour ? TEXT.time(Math.floor(elapsed), duration) : ''
  const line = byId('tour-time')
  if (line.textContent !== time) line.textContent = time
}
