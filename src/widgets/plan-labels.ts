// Plans are drawn in millimetres and fill their box; their labels keep one size on the screen, and
// stand beside each other where walls are short.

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
  const elements = [...plan.querySelectorAll('text')]
  const labels = elements.map((element) => ({
    text: element.textContent ?? '',
    x: Number(element.getAttribute('x')),
    y: Number(element.getAttribute('y')),
    isFixed: ['corner', 'cutout'].includes(element.dataset.of ?? ''),
  }))
  const moves = partLabels(labels, size)
  for (const [index, element] of elements.entries())
    element.setAttribute('transform', `translate(${moves[index]})`)
}

interface Label {
  text: string
  /** The middle of its baseline. */
  x: number
  y: number
  isFixed: boolean
}

type Move = [x: number, y: number]

/** How far each label moves so that it covers no other; without a free place it stays. */
export function partLabels(labels: Label[], size: number): Move[] {
  const widthOf = ({ text }: Label) => 0.6 * size * text.length
  const placed = labels.filter(({ isFixed }) => isFixed)
  const middle = labels.reduce((sum, { x }) => sum + x, 0) / labels.length
  const isFree = (label: Label) =>
    !placed.some(
      (other) =>
        Math.abs(label.x - other.x) < (widthOf(label) + widthOf(other)) / 2 &&
        Math.abs(label.y - other.y) < 0.8 * size,
    )
  return labels.map((label) => {
    if (label.isFixed) return [0, 0]
    const aside = (widthOf(label) / 2 + 0.5 * size) * (label.x < middle ? -1 : 1)
    const moves: Move[] = [
      [0, 0],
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
    const movedBy = ([x, y]: Move) => ({ ...label, x: label.x + x, y: label.y + y })
    const move = moves.find((each) => isFree(movedBy(each))) ?? [0, 0]
    placed.push(movedBy(move))
    return move
  })
}
