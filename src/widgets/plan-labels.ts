// Plans are drawn in millimetres and fill their box; their labels keep one size on the screen, and
// stand beside each other where walls are short.

import { cornerLetters, HALF_DIGIT } from '../core/drawn-plan/letters.ts'

const LABEL_PX = 14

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
  const dots = [...plan.querySelectorAll('circle')].map((dot) => ({
    x: numberOf(dot, 'cx'),
    y: numberOf(dot, 'cy'),
    // A round dot leaves the corners of its box free.
    reach: 0.7 * numberOf(dot, 'r'),
  }))
  const letters = cornerLetters(
    dots.map(({ x, y }) => ({ xMm: x, yMm: y })),
    size,
  )
  const textsOf = (selector: string) => [...plan.querySelectorAll<SVGTextElement>(selector)]
  const lengthIn = ({ textContent }: Element) =>
    Number.parseFloat((textContent ?? '').replace(/^\D+/, ''))
  // Names come first, then the longest walls: a short one's length must not stand beside a neighbour's middle.
  const elements = [
    ...textsOf('text[data-of="corner"]'),
    ...textsOf('text:not([data-of="corner"])').sort(
      (one, other) => lengthIn(other) - lengthIn(one),
    ),
  ]
  const below = HALF_DIGIT * size
  const labels = elements.map((element, index): Label => {
    const [x, y] = [numberOf(element, 'x'), numberOf(element, 'y')]
    return {
      text: element.textContent ?? '',
      x,
      y,
      isFixed: element.dataset.of === 'cutout',
      ...(element.dataset.of === 'wall' && { best: [0, below] }),
      ...(element.dataset.of === 'corner' && {
        around: letters[index]?.usual.map(({ xMm, yMm }) => [xMm - x, yMm + below - y]),
      }),
    }
  })
  const moves = partLabels(labels, size, dots)
  for (const [index, element] of elements.entries())
    element.setAttribute('transform', `translate(${moves[index]})`)
}

type Move = [x: number, y: number]

interface Label {
  text: string
  /** The middle of its baseline. */
  x: number
  y: number
  isFixed: boolean
  /** On paper a length lies on its wall: its middle, not its feet. */
  best?: Move
  /** The only other places of a corner's letter. */
  around?: Move[] | undefined
}

interface Dot {
  x: number
  y: number
  reach: number
}

/** How far each label moves so that it covers no other and no dot of a corner; without a free place it stays. */
export function partLabels(labels: Label[], size: number, dots: Dot[] = []): Move[] {
  // Letters are wider than digits.
  const widthOf = ({ text, around }: Label) => (around ? 0.8 : 0.6) * size * text.length
  const placed = labels.filter(({ isFixed }) => isFixed)
  const middle = labels.reduce((sum, { x }) => sum + x, 0) / labels.length
  const isFree = (label: Label) =>
    !placed.some(
      (other) =>
        Math.abs(label.x - other.x) < (widthOf(label) + widthOf(other)) / 2 &&
        Math.abs(label.y - other.y) < 0.75 * size,
    ) &&
    !dots.some(
      ({ x, y, reach }) =>
        Math.abs(label.x - x) < widthOf(label) / 2 + reach &&
        Math.abs(label.y - HALF_DIGIT * size - y) < HALF_DIGIT * size + reach,
    )
  return labels.map((label) => {
    if (label.isFixed) return [0, 0]
    const aside = (widthOf(label) / 2 + 0.5 * size) * (label.x < middle ? -1 : 1)
    const { best = [0, 0] } = label
    const beside: Move[] = [
      [aside, 0],
      [-aside, 0],
      [0, -1.4 * size],
      [0, 1.4 * size],
      [aside, -1.4 * size],
      [aside, 1.4 * size],
      [-aside, -1.4 * size],
      [-aside, 1.4 * size],
      [0, -2.8 * size],
      [0, 2.8 * size],
    ]
    const fromBest = beside.map(([x, y]): Move => [x + best[0], y + best[1]])
    const movedBy = ([x, y]: Move) => ({ ...label, x: label.x + x, y: label.y + y })
    const moves = [best, [0, 0] satisfies Move, ...(label.around ?? fromBest)]
    const move = moves.find((each) => isFree(movedBy(each))) ?? [0, 0]
    placed.push(movedBy(move))
    return move
  })
}
