// Plans are drawn in millimetres and fill their box; their labels keep one size on the screen, and
// stand beside each other where walls are short.

import {
  areApart,
  type Box,
  boundsOf,
  doCross,
  grownBy,
  isCrossed,
  type Line,
  linesAlong,
  pointsFromMiddle,
} from '../core/drawn-plan/cover.ts'
import { cornerLetters, HALF_DIGIT } from '../core/drawn-plan/letters.ts'
import { distanceMm } from '../core/measurement-plan/contour.ts'
import type { Point } from '../core/measurement-plan/types.ts'

const LABEL_PX = 14
/** Two lengths side by side must not read as one. */
const APART = 0.16
/** Between a length and its wall, in heights of letters: as near as there is room. */
const GAPS = [0.35, 0.9, 1.6]
/** How far a length moves along its wall at each of these distances, from the middle to beyond an end. */
const SHIFTS = [0, 0.3, -0.3, 0.6, -0.6, 1, -1]

/** Does nothing while the plan is out of sight: it has no size then. */
export function fitPlanLabels(plan: SVGSVGElement): void {
  const matrix = plan.getScreenCTM()
  const scale = matrix ? Math.hypot(matrix.a, matrix.b) : 0
  if (!scale || !plan.getBoundingClientRect().width) return
  const size = LABEL_PX / scale
  const elements = [...plan.querySelectorAll('text')]
  if (elements.every(({ style }) => style.fontSize === `${size}px`)) return
  for (const { style } of elements) style.fontSize = `${size}px`
  partPlanLabels(plan, size)
}

/** `size` is that of the letters, in the plan's own measure. */
function partPlanLabels(plan: SVGSVGElement, size: number): void {
  const numberOf = (element: Element, name: string) => Number(element.getAttribute(name))
  const dots = [...plan.querySelectorAll('circle')].map((dot): Box => {
    const middle = { xMm: numberOf(dot, 'cx'), yMm: numberOf(dot, 'cy') }
    // A little more than the dot: something of a short wall is seen between it and a label.
    const reach = 1.2 * numberOf(dot, 'r')
    return { middle, halfWidth: reach, halfHeight: reach }
  })
  const corners = dots.map(({ middle }) => middle)
  const sides = linesAlong([...corners, ...corners.slice(0, 1)])
  const letters = cornerLetters(corners, size)
  const elements = [...plan.querySelectorAll('text')]
  const ofPart = (...parts: string[]) =>
    elements.filter(({ dataset }) => parts.includes(dataset.of ?? ''))
  const [names, lengths] = [ofPart('corner'), ofPart('wall', 'arc')]
  const drawn = elements.map((element) => ({
    xMm: numberOf(element, 'x'),
    yMm: numberOf(element, 'y') - HALF_DIGIT * size,
  }))
  const labels = elements.map((element, index): Label => {
    const halfWidth = element.getComputedTextLength() / 2
    const place = drawn[index] as Point
    const { of } = element.dataset
    if (of === 'cutout') return { halfWidth, places: [place] }
    if (of === 'corner')
      return { halfWidth, places: [place, ...(letters[names.indexOf(element)]?.usual ?? [])] }
    const side = of === 'wall' ? sides[lengths.indexOf(element)] : undefined
    return { halfWidth, line: side ?? { from: place, to: place } }
  })
  const places = partLabels(labels, size, { dots, width: plan.viewBox.baseVal.width })
  for (const [index, element] of elements.entries()) {
    const [from, to] = [drawn[index] as Point, places[index] as Point]
    element.setAttribute('transform', `translate(${to.xMm - from.xMm} ${to.yMm - from.yMm})`)
  }
}

interface Label {
  halfWidth: number
  /** The only places for the label's middle, the best one first. */
  places?: readonly Point[]
  /** The wall whose length the label tells: it stands on that line, or else beside it. */
  line?: Line
}

interface Sheet {
  /** The corners' dots, which no label covers. */
  dots?: readonly Box[]
  /** A label beyond the plan's width may lie beyond the screen's edge, too. */
  width?: number
}

/**
 * Where the middle of each label stands. None covers another one or a corner's dot, and no length seems to be that
 * of another wall, as long as there is such a place.
 */
export function partLabels(
  labels: readonly Label[],
  size: number,
  { dots = [], width }: Sheet = {},
): Point[] {
  const taken = [...dots]
  const walls = labels.flatMap(({ line }) => line ?? [])
  const placed = new Map<Label, Point>()
  for (const label of labels.toSorted((one, other) => claimOf(other) - claimOf(one))) {
    const { halfWidth, line, places = line ? placesAt(line, halfWidth, size) : [] } = label
    const boxAt = (middle: Point) => ({ middle, halfWidth, halfHeight: HALF_DIGIT * size })
    const isFree = (place: Point) => taken.every((box) => areApart(box, boxAt(place)))
    const isWithin = ({ xMm }: Point) =>
      width === undefined || Math.abs(xMm - width / 2) < width / 2 - halfWidth
    const isOwn = (place: Point) =>
      !line ||
      isCrossed(boxAt(place), line) ||
      !walls.some(
        (wall) =>
          isCrossed(boxAt(place), wall) ||
          doCross({ from: boundsOf([line.from, line.to]).middle, to: place }, wall),
      )
    const place =
      places.find((each) => isFree(each) && isWithin(each) && isOwn(each)) ??
      places.find(isFree) ??
      (places[0] as Point)
    taken.push(line ? grownBy(boxAt(place), APART * size) : boxAt(place))
    placed.set(label, place)
  }
  return labels.map((label) => placed.get(label) as Point)
}

/** Names are placed first, the fixed ones before all; then long walls: beside a short one there is always room. */
const claimOf = ({ line, places = [] }: Label) =>
  line ? distanceMm(line.from, line.to) : Number.MAX_VALUE / places.length

/** Places on the line, beside it, and last beyond its ends. */
function placesAt({ from, to }: Line, halfWidth: number, size: number): Point[] {
  const { middle, ...half } = boundsOf([from, to])
  const isLying = half.halfWidth > half.halfHeight
  const around = (areAbove: boolean) =>
    GAPS.flatMap((gap) =>
      SHIFTS.flatMap((shift) =>
        [-1, 1].map((side) => {
          const [x, y] = areAbove ? [shift, side] : [side, shift]
          return {
            xMm: middle.xMm + x * (half.halfWidth + halfWidth + gap * size),
            yMm: middle.yMm + y * (half.halfHeight + (HALF_DIGIT + gap) * size),
          }
        }),
      ),
    ).sort((one, other) => distanceMm(one, middle) - distanceMm(other, middle))
  return [...pointsFromMiddle([from, to], 0.5 * size), ...around(isLying), ...around(!isLying)]
}
