// The corners of a room that is drawn in its project, as a table, and their plan for every room.

import type { PlanPoint } from '../../../core/room-spec/types.ts'
import {
  contourBounds,
  type ProjectDesign,
  roomCorners,
  withMovedCorner,
  withNewCorner,
  withoutCorner,
} from '../../../core/three-d-project/index.ts'
import { $, byId, el } from '../../../widgets/dom.ts'
import { createKeptList } from '../../../widgets/kept-list.ts'
import { isLinked, projectRoom } from '../facts.ts'
import { edit } from '../project/record.ts'
import { state } from '../state.ts'
import { followTyping, metresText, showNumber } from './fields.ts'

const TEXT = {
  remove: 'Удалить точку',
  field: (axis: string, number: number) => `${axis} точки ${number}, м`,
}

/** Units of the drawing, whose view is 240 × 180. */
const PLAN = { width: 190, height: 130, centre: { x: 120, y: 90 } }

type Corner = PlanPoint & { index: number }

/**
 * Set by wireContour, which therefore has to run before the first refreshContour.
 */
let showTable: (corners: Corner[]) => void

export function wireContour() {
  showTable = createKeptList(byId('contour-table'), ({ index }) => String(index), createCornerRow)
  byId('add-contour-point').addEventListener('click', () =>
    edit(reshaped(withNewCorner(state.design.contour))),
  )
}

/** A lamp for which there was no place may have one in another room. */
export function reshaped(
  contour: PlanPoint[],
  { spots, fixturePositions }: Readonly<ProjectDesign> = state.design,
): Partial<ProjectDesign> {
  // With 6 spots and 5 positions the positions are emptied together with the new contour. With 6
  // and 6 the key is left out altogether, so the edit doesn't touch them.
  return { contour, ...(fixturePositions.length < spots && { fixturePositions: [] }) }
}

export function refreshContour() {
  const { contour } = state.design
  // A linked room gets an empty table, since its corners are not edited here; its plan is drawn
  // all the same.
  showTable(isLinked() ? [] : contour.map((corner, index) => ({ ...corner, index })))
  const plan = $('#contour-svg')
  const drawing = planOf(contour, roomCorners(projectRoom()))
  // The drawing is compared with the string kept in the data attribute, not with innerHTML,
  // because the browser writes markup back in its own form and the two would differ on every
  // refresh.
  if (plan && plan.dataset.drawn !== drawing) plan.innerHTML = plan.dataset.drawn = drawing
}

/** A row belongs to a place in the contour, not to a corner: removing one moves the others up. */
function createCornerRow({ index }: Corner) {
  const fields = (['x', 'z'] as const).map((axis) => {
    const caption = axis.toUpperCase()
    const field = el('input', {
      type: 'number',
      step: '0.1',
      ariaLabel: TEXT.field(caption, index + 1),
    })
    // Reads the design at the time of the call, so a row shows whichever corner now has its place.
    // If that place is gone, it shows 0.
    const show = () => showNumber(field, state.design.contour[index]?.[axis] ?? 0, metresText)
    const apply = (entered: Readonly<ProjectDesign>) => {
      // The corner is moved in the present contour, but whether lamps lack a place is judged by
      // the design handed in as entered, which also goes on to edit.
      const contour = withMovedCorner(state.design.contour, index, axis, field.value)
      edit(reshaped(contour, entered), entered)
      return true
    }
    followTyping(field, apply, show)
    return { label: el('label', {}, caption, field), show }
  })
  const remove = el('button', { type: 'button', ariaLabel: TEXT.remove, title: TEXT.remove }, '×')
  remove.addEventListener('click', () => edit(reshaped(withoutCorner(state.design.contour, index))))
  return {
    element: el(
      'div',
      { className: 'three-d-corner' },
      el('b', {}, String(index + 1)),
      ...fields.map(({ label }) => label),
      remove,
    ),
    refresh() {
      for (const { show } of fields) show()
    },
  }
}

function planOf(contour: readonly PlanPoint[], corners: readonly PlanPoint[]): string {
  const { minX, maxX, minZ, maxZ } = contourBounds(contour)
  // The smaller scale wins, so that the room fits both ways: 5 × 4 m gives min(38, 32.5) = 32.5
  // units per metre. Taking at least 1 m avoids a division by zero for a flat contour and keeps
  // the scale at 130 or less.
  const scale = Math.min(
    PLAN.width / Math.max(maxX - minX, 1),
    PLAN.height / Math.max(maxZ - minZ, 1),
  )
  // The middle of the bounds lands on the centre of the drawing, and z runs down the page. In a 5
  // × 4 m room starting at 0, the corner (5, 0) lands at (201.25, 25).
  const place = ({ x, z }: PlanPoint) => ({
    x: PLAN.centre.x + (x - (minX + maxX) / 2) * scale,
    y: PLAN.centre.y + (z - (minZ + maxZ) / 2) * scale,
  })
  // The outline follows the contour, the numbered dots follow the room's corners. Both go through
  // the same placing, so they line up even where the lists differ in length.
  const outline = contour.map(place).map(({ x, y }) => `${x},${y}`)
  const numbers = corners
    .map(place)
    .map(
      ({ x, y }, index) =>
        `<circle cx="${x}" cy="${y}" r="5"/><text x="${x + 8}" y="${y - 8}">${index + 1}</text>`,
    )
  return `<polygon points="${outline.join(' ')}"/>${numbers.join('')}`
}
