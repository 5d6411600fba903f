/*
 * Drives the render loop by hand: bare event targets take the place of document, window and
 * canvas, and requested frames wait in a map until a test runs them. `page()` joins one loop to
 * these fakes and counts draws and pauses. The tests send events or call the loop, run frames with
 * `tick()`, and compare the counts, which add up over a whole test.
 */
import { expect, test } from 'vitest'
import { createRenderLifecycle } from './render-lifecycle.ts'

/** A page whose animation frames run when the test says so. */
function page({ hidden = false, continuous = false } = {}) {
  const document = Object.assign(new EventTarget(), { hidden }) as unknown as Document
  const window = new EventTarget() as Window
  const canvas = new EventTarget() as HTMLCanvasElement
  const seen = { draws: 0, pauses: 0 }
  const pending = new Map<number, (time: number) => void>()
  let requests = 0
  let isMoving = false
  let whileDrawing = () => {}
  const loop = createRenderLifecycle({
    document,
    window,
    canvas,
    continuous,
    draw() {
      seen.draws += 1
      // Runs inside the frame, so a step set by `during` can change the scene while it is being
      // drawn.
      whileDrawing()
      return isMoving
    },
    onPause: () => {
      seen.pauses += 1
    },
    requestFrame(frame) {
      requests += 1
      pending.set(requests, frame)
      return requests
    },
    cancelFrame: (id) => pending.delete(id),
  })
  return {
    loop,
    seen,
    pending,
    canvas,
    window,
    tick() {
      // Two waiting frames would draw the same picture twice, so the loop may have one request
      // open at most.
      expect(pending.size).toBeLessThanOrEqual(1)
      const frames = [...pending.values()]
      // Emptied before the frames run: what they request while drawing waits for the next tick.
      pending.clear()
      for (const frame of frames) frame(0)
      return seen.draws
    },
    hide(isHidden: boolean) {
      // The flag changes before the event goes out, so a listener that reads it finds the new
      // value.
      Object.assign(document, { hidden: isHidden })
      document.dispatchEvent(new Event('visibilitychange'))
    },
    move(moves: boolean) {
      isMoving = moves
    },
    during(step: () => void) {
      whileDrawing = step
    },
  }
}

test('a still scene draws once for many changes, and nothing after that', () => {
  const { loop, tick, pending } = page()
  expect(tick()).toBe(1)
  expect(pending.size).toBe(0)
  for (let time = 0; time < 5; time += 1) loop.invalidate()
  expect(tick()).toBe(2)
  expect(tick()).toBe(2)
})

test('frames follow while the view moves, and after a change during a frame', () => {
  const { loop, tick, move, during } = page()
  move(true)
  expect([tick(), tick(), tick()]).toEqual([1, 2, 3])
  move(false)
  during(() => {
    // The step first puts an empty one in its place, so only the fourth frame reports a change.
    // That gives a fifth draw, and the third tick finds nothing to do.
    during(() => {})
    loop.invalidate()
  })
  expect([tick(), tick(), tick()]).toEqual([4, 5, 5])
})

test('a continuous loop goes on whatever is drawn', () => {
  const { tick } = page({ continuous: true })
  expect([tick(), tick(), tick()]).toEqual([1, 2, 3])
})

test('the reasons to stand still are independent of each other', () => {
  const { loop, tick, hide, seen, pending } = page()
  loop.setActive(false)
  expect(pending.size).toBe(0)
  hide(true)
  hide(false)
  // A change is no reason to draw while the loop is inactive, and it adds no pause to the three
  // from `setActive(false)`, `hide(true)` and `hide(false)`.
  loop.invalidate()
  expect(tick()).toBe(0)
  expect(seen.pauses).toBe(3) // for each change of a reason, also while the loop stands still
  loop.setActive(true)
  expect([tick(), tick()]).toEqual([1, 1])
})

test('a page that opens hidden draws once it is seen', () => {
  const { tick, hide } = page({ hidden: true })
  expect(tick()).toBe(0)
  hide(false)
  expect([tick(), tick()]).toEqual([1, 1])
})

test('a lost graphics context is asked back, and the room drawn again', () => {
  const { canvas, tick, seen } = page()
  tick()
  // Without `cancelable`, `defaultPrevented` would stay false whatever a listener did. A browser
  // restores a WebGL context only if the default of this event was prevented.
  const lost = new Event('webglcontextlost', { cancelable: true })
  canvas.dispatchEvent(lost)
  expect(lost.defaultPrevented).toBe(true)
  expect([tick(), seen.pauses]).toEqual([1, 1])
  canvas.dispatchEvent(new Event('webglcontextrestored'))
  expect(tick()).toBe(2)
})

test('nothing happens after the end', () => {
  const { loop, tick, window, seen, hide } = page()
  let clicks = 0
  loop.listen(window, 'click', () => {
    clicks += 1
  })
  window.dispatchEvent(new Event('click'))
  loop.dispose()
  loop.dispose()
  window.dispatchEvent(new Event('click'))
  hide(true)
  loop.setActive(true)
  loop.invalidate()
  // Even the frame requested at the start is never drawn, two disposals and the later calls make
  // one pause in all, and only the click before the end counts.
  expect([tick(), seen.pauses, clicks]).toEqual([0, 1, 1])
})
