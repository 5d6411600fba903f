// Plans are drawn in millimetres and fill their box; their labels keep one size on the screen.

const LABEL_PX = 14

/** Does nothing while the plan is out of sight: it has no size then. */
export function fitPlanLabels(plan: SVGSVGElement): void {
  const matrix = plan.getScreenCTM()
  const scale = matrix ? Math.hypot(matrix.a, matrix.b) : 0
  if (!scale || !plan.getBoundingClientRect().width) return
  const size = `${LABEL_PX / scale}px`
  for (const label of plan.querySelectorAll('text'))
    if (label.style.fontSize !== size) label.style.fontSize = size
}
