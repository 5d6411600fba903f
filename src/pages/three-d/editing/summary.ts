// What the ceiling comes to: canvas, lamps, and the price of the equipment.

import { formatQuantity } from '../../../core/estimate-calculation/index.ts'
import {
  blocksCeilingLighting,
  ceilingCoverage,
  ceilingLevels,
  lampKind,
  planItems,
  roomCorners,
  roomPerimeter,
} from '../../../core/three-d-project/index.ts'
import { byId, el } from '../../../widgets/dom.ts'
import { dotted } from '../../../widgets/parts.ts'
import { formatPrice, projectRoom, selectedFixture } from '../facts.ts'
import { state } from '../state.ts'

const TEXT = {
  area: (squareMetres: number) => `${formatQuantity(squareMetres, 1)} м²`,
  canvas: (corners: number, perimeter: number) =>
    `Площадь полотна · ${corners} точек · ${formatQuantity(perimeter, 1)} м периметр`,
  cutouts: (squareMetres: number) => `вырезы ${formatQuantity(squareMetres, 1)} м²`,
  levels: (heights: string[]) => `уровни потолка: ${heights.join(' и ')} м`,
  chandelier: '1 люстра по центру',
  noSpots: 'Без точек',
  spots: (count: number) => `${count} точек`,
  fewerSpots: (placed: number, count: number) =>
    `${placed} из ${count} точек — нужно скорректировать контур или конструкции`,
  led: 'LED по периметру',
  items: (count: number) => `предметов: ${count}`,
  atCeiling: (count: number) => `конструкций у потолка: ${count}`,
  equipment: (price: string) => `Оборудование: от ${price}`,
}

/**
 * The joined text is kept on the element itself and compared first, so a refresh that changes no
 * figure leaves the DOM alone. Empty lines, such as a missing price, stay in that key but get no
 * paragraph.
 */
export function refreshSummary() {
  const { materialArea, cutArea } = ceilingCoverage(projectRoom())
  const [area, ...lines] = [TEXT.area(materialArea), canvasLine(cutArea), lampsLine(), priceLine()]
  const summary = byId('three-d-summary')
  const text = [area, ...lines].join('\n')
  if (summary.dataset.shown === text) return
  summary.dataset.shown = text
  summary.replaceChildren(
    el('b', {}, area),
    ...lines.filter(Boolean).map((line) => el('p', {}, line)),
  )
}

function canvasLine(cutArea: number): string {
  const room = projectRoom()
  const heights = ceilingLevels(room)
    .filter(({ polygons }) => polygons.length > 0)
    .map(({ height }) => formatQuantity(height, 2))
  // Duplicates are dropped after formatting, so two heights that read the same count as one level.
  // A single level is not mentioned.
  const levels = [...new Set(heights)]
  return dotted(
    TEXT.canvas(roomCorners(room).length, roomPerimeter(room)),
    cutArea !== 0 && TEXT.cutouts(cutArea),
    levels.length > 1 && TEXT.levels(levels),
  )
}

function lampsLine(): string {
  const { led, obstacles } = state.design
  const room = projectRoom()
  // Counted over the plan's items rather than `obstacles`, so this number is independent of the
  // item count beside it.
  const atCeiling = planItems(room).filter((item) => blocksCeilingLighting(room, item)).length
  return dotted(
    lampsText(),
    led && TEXT.led,
    obstacles.length > 0 && TEXT.items(obstacles.length),
    atCeiling > 0 && TEXT.atCeiling(atCeiling),
  )
}

/**
 * The order of the checks matters: a lamp that hangs alone is named whatever `spots` says.
 * Otherwise the wanted number is compared with the positions found: 12 wanted and 10 placed gives
 * the warning "10 из 12", while 12 placed gives the plain count.
 */
function lampsText(): string {
  const { spots, fixturePositions } = state.design
  if (lampKind(selectedFixture()?.category).isAlone) return TEXT.chandelier
  if (spots === 0) return TEXT.noSpots
  const placed = fixturePositions.length
  return placed < spots ? TEXT.fewerSpots(placed, spots) : TEXT.spots(spots)
}

function priceLine(): string {
  const { price = 0, currency, category } = selectedFixture() ?? {}
  const isStrip = lampKind(category).isStrip
  // A strip is charged by the metre of perimeter, other lamps by the positions really placed: with
  // 10 of 12 placed, ten are paid for. Without a chosen lamp the price is 0 and the line stays
  // empty.
  const amount = isStrip ? roomPerimeter(projectRoom()) : state.design.fixturePositions.length
  return price * amount > 0 ? TEXT.equipment(formatPrice(price * amount, currency)) : ''
}
