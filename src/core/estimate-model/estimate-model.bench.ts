/*
 * Times the normaliser and the summary on a large estimate of 30 rooms with 200 lines each.
 * Payloads are built before the clock starts, and normalising is judged against a JSON round trip
 * of the same estimate, which makes the result depend less on the speed of the machine. The
 * summary is timed in plain milliseconds on one normalised estimate.
 */
import { expect, test } from 'vitest'
import * as estimateCalculation from '../estimate-calculation/index.ts'
import { computeEstimateSummary } from './index.ts'
import { estimateWith, lineWith, normalise, sketchedRoomWith, typedLengths } from './sample.ts'

const RUNS = 30
/**
 * The first 10 of the 30 timings are dropped, which leaves 20 for the median.
 */
const WARM_UP = 10
/**
 * Three of the five are linked sources, so 120 of the 200 lines in a room need a derived quantity.
 */
const sources = ['area', 'perimeter', 'corners', 'manual', 'manual']

/** Every room of every run has lengths of its own, so no earlier solution can be used again. */
function payloadOf(run: number) {
  // Room numbers stay below 30, so the lengths never meet: run 0 ends at 4029 mm and run 1 starts
  // at 4030 mm.
  const lengthsOf = (room: number) => ({
    ...typedLengths,
    edges: {
      ...typedLengths.edges,
      'p1|p2': { lengthMm: 4000 + run * 30 + room, source: 'measured' },
    },
  })
  const rooms = Array.from({ length: 30 }, (_, room) =>
    sketchedRoomWith({
      id: `room-${room}`,
      name: `Помещение ${room}`,
      contourMeasurement: lengthsOf(room),
      items: Array.from({ length: 200 }, (_, line) =>
        lineWith({
          id: `line-${room}-${line}`,
          label: `Работа ${line}`,
          quantitySource: sources[line % sources.length],
          quantity: line / 8 + 0.37,
          unitPriceKopecks: line * 1007,
          notes: 'по согласованию',
        }),
      ),
    }),
  )
  return estimateWith({ rooms })
}

function medianMs(run: (index: number) => unknown): number {
  const times = Array.from({ length: RUNS }, (_, index) => {
    const start = performance.now()
    run(index)
    return performance.now() - start
  })
  const sorted = times.slice(WARM_UP).sort((a, b) => a - b)
  // With 20 timings this takes index 10, the upper of the two middle values.
  return sorted[Math.floor(sorted.length / 2)] as number
}

test('a full estimate of 30 rooms with 200 lines each', () => {
  const payloads = Array.from({ length: RUNS }, (_, run) => payloadOf(run))
  const text = JSON.stringify(payloads[0])
  const jsonMs = medianMs(() => JSON.stringify(JSON.parse(text)))
  const normaliseMs = medianMs((run) => normalise(payloads[run]))
  const ratio = normaliseMs / jsonMs

  const { value: estimate } = normalise(payloads[0])
  // Without this a refused sample would leave no estimate to time the summary on.
  if (!estimate) throw new Error('The sample was refused.')
  const summaryMs = medianMs(() => computeEstimateSummary(estimate, estimateCalculation))
  console.log(
    `bench: normalising 30 × 200 lines, against its JSON work: ${ratio.toFixed(1)} times, ${normaliseMs.toFixed(1)} ms (aim: 10 times)`,
  )
  console.log(`bench: summary of 30 × 200 lines: ${summaryMs.toFixed(2)} ms (aim: 5 ms)`)
  // Both bounds are ten times the printed aims, so the test fails on a gross slowdown and not on
  // ordinary noise.
  expect(ratio).toBeLessThan(100)
  expect(summaryMs).toBeLessThan(50)
})
