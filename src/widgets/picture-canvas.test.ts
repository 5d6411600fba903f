/*
 * Drives the markup tool and the region tool with made-up pointer events on a fake canvas, and
 * checks what they keep, draw and tell their listeners. Both tests run as one long story: each
 * step builds on the state left by the one before, and the listener's call count adds up to the
 * end, so a step put in the middle changes later expectations.
 */
import { expect, test, vi } from 'vitest'
import { createPhotoMarkupTool } from './photo-markup.ts'
import { createRegionSelectTool } from './region-select.ts'

/** 200 × 100 pixels in the page's upper left corner; `drawn` collects the calls of its drawing. */
function fakeCanvas() {
  const drawn: string[] = []
  // A field that was set, such as `lineWidth`, reads back its value. Any other name reads as a
  // function that writes its name and arguments into `drawn`, so no drawing method has to be
  // listed.
  const context = new Proxy({} as Record<string, unknown>, {
    get: (fields, name: string) =>
      fields[name] ?? ((...values: unknown[]) => drawn.push([name, ...values].join(' '))),
  })
  // With these sides pixel (20, 10) is the place (0.1, 0.1).
  const box = { left: 0, top: 0, width: 200, height: 100 }
  const canvas = Object.assign(new EventTarget(), {
    style: {},
    width: 200,
    height: 100,
    getContext: () => context,
    getBoundingClientRect: () => box,
    setPointerCapture() {},
  }) as unknown as HTMLCanvasElement
  const finger = (type: string, clientX = 0, clientY = 0, pointerId = 1) =>
    canvas.dispatchEvent(Object.assign(new Event(type), { clientX, clientY, pointerId }))
  // The first place presses and the others move. The lift carries (0, 0), which adds no point,
  // since lifting reads no place.
  function drag(...places: [x: number, y: number][]) {
    for (const [index, [x, y]] of places.entries())
      finger(index === 0 ? 'pointerdown' : 'pointermove', x, y)
    finger('pointerup')
  }
  return { canvas, finger, drag, drawn }
}

test('one finger draws lines and numbered lamps, each change is told once', () => {
  const { canvas, finger, drag, drawn } = fakeCanvas()
  const tool = createPhotoMarkupTool(canvas)
  const told = vi.fn()
  tool.onChange(told)

  drag([50, 50]) // A tap draws no line.
  expect([tool.getActions(), tool.hasMarkup()]).toEqual([[], false])
  finger('pointerdown', 20, 10)
  finger('pointermove', 100, 50)
  // A second finger is ignored from press to lift: its moves add no points and its lift does not
  // end the line. The one call counted so far comes from the tap.
  finger('pointerdown', 0, 0, 2)
  finger('pointermove', 10, 10, 2)
  // Outside the canvas: 500 / 200 and -30 / 100 are held to the edges, giving (1, 0).
  finger('pointermove', 500, -30)
  finger('pointerup', 0, 0, 2)
  expect(told).toHaveBeenCalledTimes(1)
  // A press taken away by the system keeps the line just as a lift does.
  finger('pointercancel')
  const line = {
    type: 'stroke',
    points: [
      { x: 0.1, y: 0.1 },
      { x: 0.5, y: 0.5 },
      { x: 1, y: 0 },
    ],
  }
  expect(tool.getActions()).toEqual([line])

  tool.setMode('point')
  // The lamp stays where the finger came down; the move to (120, 60) is ignored.
  drag([100, 50], [120, 60])
  drag([200, 100])
  expect(tool.getActions()).toEqual([
    line,
    { type: 'point', x: 0.5, y: 0.5 },
    { type: 'point', x: 1, y: 1 },
  ])
  // The radius is the larger of 11 and 0.02 × 200 = 4, and the digit sits 0.04 × 11 = 0.44 below
  // the centre at 100.
  expect(drawn.filter((call) => call.startsWith('fillText')).at(-1)).toBe('fillText 2 200 100.44')

  const kept = tool.getActions()
  tool.undo()
  expect(tool.getActions()).toEqual(kept.slice(0, 2))
  tool.clear()
  tool.undo()
  // One call each for the tap, the line, two lamps, `undo`, `clear`, and the `undo` on an empty
  // list.
  expect(told).toHaveBeenCalledTimes(7)
  // Marks set from outside are read leniently: a coordinate that is no number becomes 0, and an
  // entry that is no stroke becomes a lamp. Setting them does not call the listener.
  tool.setActions([...kept, { type: 'stroke', points: [{ x: 'left' }] }, 7])
  expect(tool.getActions()).toEqual([
    ...kept,
    { type: 'stroke', points: [{ x: 0, y: 0 }] },
    { type: 'point', x: 0, y: 0 },
  ])
  expect(told).toHaveBeenCalledTimes(7)
})

test('a rectangle is selected from any of its corners, and a slip selects nothing', () => {
  const { canvas, finger, drag } = fakeCanvas()
  const tool = createRegionSelectTool(canvas)
  const told = vi.fn()
  tool.onChange(told)
  const rectangle = (left: number, top: number, right: number, bottom: number) => ({
    points: [
      { x: left, y: top },
      { x: right, y: top },
      { x: right, y: bottom },
      { x: left, y: bottom },
    ],
  })

  drag([20, 10], [100, 50])
  expect(tool.getRegion()).toEqual(rectangle(0.1, 0.1, 0.5, 0.5))
  drag([100, 50], [20, 10])
  expect(tool.getRegion()).toEqual(rectangle(0.1, 0.1, 0.5, 0.5))
  drag([100, 50], [900, 900])
  expect(tool.getRegion()).toEqual(rectangle(0.5, 0.5, 1, 1))
  // The press alone already drops the former selection, before any move.
  finger('pointerdown', 20, 10)
  expect(tool.hasSelection()).toBe(false)
  // The strip is 0.8 high but only 2 / 200 = 0.01 wide, so one thin side is enough to select
  // nothing.
  finger('pointermove', 22, 90)
  finger('pointerup')
  expect(tool.getRegion()).toBeNull()
  expect(told).toHaveBeenCalledTimes(4)

  const triangle = [
    { x: 0.2, y: 0.9 },
    { x: 0.4, y: 0.1 },
    { x: 0.6, y: 0.5 },
  ]
  // Any outline is reduced to the rectangle around it: x runs from 0.2 to 0.6 and y from 0.1 to
  // 0.9. Two points are too few and leave no region.
  tool.setRegion({ points: triangle })
  expect(tool.getRegion()).toEqual(rectangle(0.2, 0.1, 0.6, 0.9))
  tool.setRegion({ points: triangle.slice(1) })
  expect(tool.getRegion()).toBeNull()
  // Still the four drags from above: `setRegion` tells nobody.
  expect(told).toHaveBeenCalledTimes(4)
})
