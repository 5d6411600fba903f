// What the page says about its own speed: how soon the room was there and, for whoever asks, how fast it is drawn.

import type { View } from '../../../scene/view/index.ts'
import { byId } from '../../../widgets/dom.ts'
import { state } from '../state.ts'

const TEXT = {
  opened: (seconds: string, kilobytes: number) =>
    `Комната открылась за ${seconds} с · загружено ${kilobytes} КБ.`,
  speed: (fps: number, triangles: number, calls: number, mirrors: number) =>
    `${fps} кадров/с · треугольников ${triangles} · отрисовок ${calls} · отражения ${mirrors}`,
}
const MEASURED_MS = 2000

export function createFrameNotes() {
  let isFirst = true
  let frames = 0
  let since = performance.now()

  return {
    drawn({ figures }: View, mirrors: number) {
      const now = performance.now()
      if (isFirst) {
        const seconds = (now / 1000).toFixed(1).replace('.', ',')
        byId('perf').textContent = TEXT.opened(seconds, loadedKilobytes())
      }
      isFirst = false
      frames += 1
      if (!state.page.isMeasured || now - since < MEASURED_MS) return
      const fps = Math.round((frames * 1000) / (now - since))
      byId('perf').textContent = TEXT.speed(fps, figures.triangles, figures.calls, mirrors)
      frames = 0
      since = now
    },
  }
}

/** What came from the browser's cache counts as nothing. */
function loadedKilobytes(): number {
  const entries = [
    ...performance.getEntriesByType('navigation'),
    ...performance.getEntriesByType('resource'),
  ] as PerformanceResourceTiming[]
  return Math.round(entries.reduce((sum, { transferSize }) => sum + transferSize, 0) / 1024)
}
