// Seven control examples whose figures are known without any calculation of ours: the area of a
// rectangle, πr², a percentage of a sum. Each goes the whole road of a saved estimate, so a phone can
// show without the service that it reaches the same figures.

import type { EstimateDraft, EstimateRoom, EstimateSummary } from './estimate-model/types.ts'
import type { CalculatedFigures, ContourVertex } from './measurement-plan/types.ts'

/**
 * Only the type is taken; the module itself is handed in by the caller.
 */
type MeasurementPlan = typeof import('./measurement-plan/index.ts')

/**
 * The test replaces one function of a module in this set to see an example fail, so the code below
 * should reach the calculations through it and not import them.
 */
interface ScenarioModules {
  measurementPlan: MeasurementPlan
  estimateCalculation: typeof import('./estimate-calculation/index.ts')
  estimateModel: typeof import('./estimate-model/index.ts')
  contourMeasurementModule: typeof import('./contour-measurement/index.ts')
}

/** A room as a page would send it. Fields that begin with "__" stand in the first room and hold for the whole order. */
interface RoomPayload {
  name: string
  measurement: { mode: string; vertices: ContourVertex[]; heightMm: number }
  dimensionsConfirmed: boolean
  items: object[]
  discount?: object
  includeInEstimate?: boolean
  __discount?: object
  __advanceKopecks?: number
}

/**
 * An example gives either one room or several. The builders receive the measurement module, so
 * that the contours are made by the same code that is being checked.
 */
export interface CalculationScenario {
  name: string
  room?: (measurementPlan: MeasurementPlan) => RoomPayload
  rooms?: (measurementPlan: MeasurementPlan) => RoomPayload[]
  /**
   * Gets the first room after normalisation, the summary and the whole estimate. It returns a text
   * for each figure that differs, so an empty list means success.
   */
  check: (room: EstimateRoom, summary: EstimateSummary, estimate: EstimateDraft) => string[]
}

/**
 * `ok` is true exactly when `fails` is empty; a refused estimate counts as a failure too.
 */
export interface ScenarioResult {
  name: string
  ok: boolean
  fails: string[]
}

const HEIGHT_MM = 2700
/**
 * The square of 3000 × 3000 mm before one wall is bent outwards; the area with the arc has to
 * exceed it.
 */
const STRAIGHT_AREA_MM2 = 9_000_000
/**
 * About 7 068 583 mm², for a radius of 1500 mm.
 */
const CIRCLE_AREA_MM2 = Math.PI * 1500 ** 2
/**
 * About 9425 mm, for the diameter of 3000 mm.
 */
const CIRCLE_PERIMETER_MM = Math.PI * 3000

/**
 * The quantity of 0 is only a start: normalisation has to replace it with the figure named by the
 * source, and the examples check the result.
 */
const SHEET = { label: 'Полотно', unit: 'м²', quantitySource: 'area', quantity: 0 }
const PROFILE = { label: 'Профиль', unit: 'м', quantitySource: 'perimeter', quantity: 0 }
const ARC_PIECE = { label: 'Криволинейный участок', unit: 'м', quantitySource: 'arcs', quantity: 0 }
/**
 * Nothing in the geometry gives a number of lamps, so the quantity is typed here.
 */
const LAMP = { label: 'Светильник', unit: 'шт.', quantitySource: 'manual', quantity: 2 }

/**
 * The order matters: the tests look up the first and the last example by position and expect seven
 * of them.
 */
export const scenarios: CalculationScenario[] = [
  {
    name: 'Прямоугольник 3×4 м — площадь и периметр',
    room: ({ buildRectangle }) =>
      roomPayload('Комната', 'rectangle', buildRectangle({ lengthMm: 3000, widthMm: 4000 }), [
        { ...SHEET, unitPriceKopecks: 100_000 },
      ]),
    // These figures are whole numbers, so they are compared exactly and without a tolerance.
    check(room, { subtotalKopecks, totalKopecks, isComplete }) {
      const { areaMm2, perimeterMm } = figuresOf(room)
      const quantity = quantityOf(room, 0)
      return failures([
        [areaMm2 === 12_000_000, `areaMm2 = ${areaMm2}, ожидалось 12 000 000 (3м×4м)`],
        [perimeterMm === 14_000, `perimeterMm = ${perimeterMm}, ожидалось 14 000 (2×(3+4)м)`],
        [quantity === 12, `quantity = ${quantity}, ожидалось 12 м²`],
        [
          subtotalKopecks === 1_200_000,
          `subtotalKopecks = ${subtotalKopecks}, ожидалось 1 200 000 (12м²×1000₽)`,
        ],
        [totalKopecks === 1_200_000, `totalKopecks = ${totalKopecks}, ожидалось 1 200 000`],
        [isComplete, 'isComplete должен быть true — все цены заданы, геометрия подтверждена'],
      ])
    },
  },
  {
    name: 'Г-образный контур (вырез угла) — площадь и периметр по формуле Гаусса',
    // Cutting 1 m × 1 m from a corner takes 1 m² from 12 m². The two new sides are as long as the
    // two pieces cut away, so the perimeter stays at 14 m.
    room({ applyCornerNotch, buildRectangle }) {
      const rectangle = buildRectangle({ lengthMm: 4000, widthMm: 3000 })
      const vertices = applyCornerNotch(rectangle, 1, { alongPrevMm: 1000, alongNextMm: 1000 })
      return roomPayload('Комната Г-образная', 'contour', vertices, [
        { ...SHEET, unitPriceKopecks: 100_000 },
        { ...PROFILE, unitPriceKopecks: 20_000 },
      ])
    },
    // Two lines with different sources show that each gets its own figure. In kopecks, 11 × 100
    // 000 and 14 × 20 000 make 1 380 000.
    check(room, { subtotalKopecks, isComplete }) {
      const { areaMm2, perimeterMm } = figuresOf(room)
      const [sheet, profile] = [quantityOf(room, 0), quantityOf(room, 1)]
      return failures([
        [areaMm2 === 11_000_000, `areaMm2 = ${areaMm2}, ожидалось 11 000 000 (12м² − вырез 1м²)`],
        [
          perimeterMm === 14_000,
          `perimeterMm = ${perimeterMm}, ожидалось 14 000 — вырез не меняет периметр`,
        ],
        [sheet === 11, `quantity полотна = ${sheet}, ожидалось 11 м²`],
        [profile === 14, `quantity профиля = ${profile}, ожидалось 14 м`],
        [
          subtotalKopecks === 1_380_000,
          `subtotalKopecks = ${subtotalKopecks}, ожидалось 1 380 000 (11×1000₽ + 14×200₽)`,
        ],
        [isComplete, 'isComplete должен быть true'],
      ])
    },
  },
  {
    name: 'Дуга (радиусная стена) — площадь больше прямой стены, дуга длиннее хорды',
    // A rise of 300 mm over a chord of 3000 mm belongs to a radius of (1500² + 300²) / 600 = 3900
    // mm. The arc is then about 3079 mm long, a little more than the chord.
    room({ applyEdgeArc, buildRectangle }) {
      const square = buildRectangle({ lengthMm: 3000, widthMm: 3000 })
      const vertices = applyEdgeArc(square, 0, { sagittaMm: 300, side: 'out' })
      return roomPayload('Комната с дугой', 'contour', vertices, [
        { ...ARC_PIECE, unitPriceKopecks: 50_000 },
      ])
    },
    // Checks lower bounds and not exact figures: a curved wall has to be longer than its chord,
    // and bending it outwards has to add area.
    check(room, { isComplete }) {
      const { areaMm2, arcLengthMm } = figuresOf(room)
      const quantity = quantityOf(room, 0)
      return failures([
        [
          Number(areaMm2) > STRAIGHT_AREA_MM2,
          `areaMm2 = ${areaMm2} — дуга наружу обязана увеличить площадь относительно прямой стены (${STRAIGHT_AREA_MM2})`,
        ],
        [
          Number(arcLengthMm) > 3000,
          `arcLengthMm = ${arcLengthMm} — длина дуги обязана быть больше хорды (3000 мм), это свойство любой выпуклой дуги`,
        ],
        [
          Number(quantity) > 3,
          `quantity = ${quantity} — количество «по дугам» должно быть больше длины хорды в метрах (3)`,
        ],
        [isComplete, 'isComplete должен быть true'],
      ])
    },
  },
  {
    name: 'Круглое помещение — площадь и периметр совпадают с πr² и πd',
    room: ({ buildCircle }) =>
      roomPayload('Круглая комната', 'contour', buildCircle({ diameterMm: 3000 }), [
        { ...SHEET, unitPriceKopecks: 100_000 },
      ]),
    // The figures of a circle are not whole, so a difference is allowed: 5000 mm², less than a
    // tenth of a percent of the area, and 5 mm of the perimeter.
    check(room, { isComplete }) {
      const { areaMm2, perimeterMm } = figuresOf(room)
      return failures([
        [
          Math.abs(Number(areaMm2) - CIRCLE_AREA_MM2) <= 5000,
          `areaMm2 = ${areaMm2}, ожидалось ≈${Math.round(CIRCLE_AREA_MM2)} (πr²)`,
        ],
        [
          Math.abs(Number(perimeterMm) - CIRCLE_PERIMETER_MM) <= 5,
          `perimeterMm = ${perimeterMm}, ожидалось ≈${Math.round(CIRCLE_PERIMETER_MM)} (πd)`,
        ],
        [isComplete, 'isComplete должен быть true'],
      ])
    },
  },
  {
    name: 'Скидка 10% — вычитается из подытога арифметически верно',
    // The discount belongs to the whole order, but an example returns only rooms, so it travels on
    // the room until `estimatePayload` takes it out.
    room: (measurementPlan) => ({
      ...smallRoom(measurementPlan),
      __discount: { type: 'percent', percent: 10 },
    }),
    check: (_room, { subtotalKopecks, discountKopecks, totalKopecks, isComplete }) =>
      failures([
        [
          subtotalKopecks === 2_000_000,
          `subtotalKopecks = ${subtotalKopecks}, ожидалось 2 000 000 (4м²×5000₽)`,
        ],
        [
          discountKopecks === 200_000,
          `discountKopecks = ${discountKopecks}, ожидалось 200 000 (10% от 2 000 000)`,
        ],
        [totalKopecks === 1_800_000, `totalKopecks = ${totalKopecks}, ожидалось 1 800 000`],
        [isComplete, 'isComplete должен быть true — скидка валидна'],
      ]),
  },
  {
    name: 'Аванс больше итога — явная ошибка, а не отрицательный остаток',
    // The advance is 500 000 kopecks above the total of 2 000 000. The expected remainder is null
    // and not -500 000.
    room: (measurementPlan) => ({ ...smallRoom(measurementPlan), __advanceKopecks: 2_500_000 }),
    check: (_room, { totalKopecks, remainderKopecks, remainderError, isComplete }) =>
      failures([
        [totalKopecks === 2_000_000, `totalKopecks = ${totalKopecks}, ожидалось 2 000 000`],
        [
          remainderKopecks === null,
          `remainderKopecks = ${remainderKopecks}, ожидался null (аванс больше итога — это ошибка, не отрицательное число)`,
        ],
        [Boolean(remainderError), 'remainderError должен быть задан'],
        [!isComplete, 'isComplete должен быть false — аванс больше итога'],
      ]),
  },
  {
    name: 'Помещение не в смете и скидка на помещение — итог без них',
    // The kitchen costs 1 200 000 and its own discount leaves 1 000 000. The order's 10% is taken
    // from that, 100 000 and not 120 000, which gives 900 000. The balcony's sheet would add 400
    // 000 if it were counted.
    rooms: ({ buildRectangle }) => [
      {
        ...roomPayload('Кухня', 'rectangle', buildRectangle({ lengthMm: 3000, widthMm: 4000 }), [
          { ...SHEET, unitPriceKopecks: 100_000 },
        ]),
        discount: { type: 'amount', kopecks: 200_000 },
        __discount: { type: 'percent', percent: 10 },
      },
      {
        ...roomPayload('Балкон', 'rectangle', buildRectangle({ lengthMm: 2000, widthMm: 2000 }), [
          { ...SHEET, unitPriceKopecks: 100_000 },
          { ...LAMP, unitPriceKopecks: null },
        ]),
        dimensionsConfirmed: false,
        includeInEstimate: false,
      },
    ],
    // Looks at the estimate's own rooms as well, since right totals alone would not show that the
    // balcony is still in the order.
    check(_room, summary, { rooms }) {
      const { subtotalKopecks, roomsDiscountKopecks, discountKopecks, totalKopecks } = summary
      const { missingPriceCount, isComplete } = summary
      return failures([
        [
          rooms.length === 2,
          `помещений ${rooms.length}, ожидалось 2 — выключенное остаётся в заказе`,
        ],
        [rooms[1]?.includeInEstimate === false, 'Балкон должен остаться выключенным из сметы'],
        [
          subtotalKopecks === 1_200_000,
          `subtotalKopecks = ${subtotalKopecks}, ожидалось 1 200 000 (только Кухня)`,
        ],
        [
          roomsDiscountKopecks === 200_000,
          `roomsDiscountKopecks = ${roomsDiscountKopecks}, ожидалось 200 000`,
        ],
        [
          discountKopecks === 100_000,
          `discountKopecks = ${discountKopecks}, ожидалось 100 000 (10% от 10 000 ₽)`,
        ],
        [totalKopecks === 900_000, `totalKopecks = ${totalKopecks}, ожидалось 900 000`],
        [
          missingPriceCount === 0,
          `missingPriceCount = ${missingPriceCount}, ожидалось 0 — строка без цены только в выключенном помещении`,
        ],
        [isComplete, 'isComplete должен быть true — выключенное помещение не мешает итогу'],
      ])
    },
  },
]

/**
 * Each example builds its own estimate, so a failure in one does not stop the others.
 */
export function runAllScenarios(modules: ScenarioModules): ScenarioResult[] {
  return scenarios.map((scenario) => runScenario(scenario, modules))
}

/**
 * Builds the rooms, normalises them as a saved estimate, sums it up and hands the result to the
 * example's check. A refusal by `normaliseEstimate` becomes a failed result with its reason, not
 * an exception.
 */
export function runScenario(
  scenario: CalculationScenario,
  modules: ScenarioModules,
): ScenarioResult {
  const { measurementPlan, estimateCalculation, estimateModel, contourMeasurementModule } = modules
  const { name } = scenario
  // A list of rooms takes precedence; a single room is wrapped in a list. An example with neither
  // ends as a failure below, for want of a first room.
  const rooms =
    scenario.rooms?.(measurementPlan) ?? (scenario.room ? [scenario.room(measurementPlan)] : [])
  const { value: estimate, error } = estimateModel.normaliseEstimate(
    estimatePayload(rooms),
    measurementPlan,
    estimateCalculation,
    contourMeasurementModule,
  )
  // The check needs a room to look at, so it is not called without one.
  const [firstRoom] = estimate?.rooms ?? []
  if (!estimate || !firstRoom)
    return { name, ok: false, fails: [`normaliseEstimate вернул ошибку: ${error}`] }
  // The same calculation serves normalisation and totals, so a replaced one affects both the
  // quantities and the sums.
  const summary = estimateModel.computeEstimateSummary(estimate, estimateCalculation)
  const fails = scenario.check(firstRoom, summary, estimate)
  return { name, ok: fails.length === 0, fails }
}

/**
 * Only the first room is asked for the order's discount and advance. Without them the order has a
 * null discount and an advance of 0.
 */
function estimatePayload(rooms: RoomPayload[]) {
  return {
    customer: { name: 'Контрольный пример' },
    rooms,
    commonItems: [],
    discount: rooms[0]?.__discount ?? null,
    advanceKopecks: rooms[0]?.__advanceKopecks ?? 0,
  }
}

/**
 * Dimensions are confirmed from the start, because a counted room without that would keep the
 * order incomplete. The balcony overrides this after spreading the result.
 */
function roomPayload(
  name: string,
  mode: 'rectangle' | 'contour',
  vertices: ContourVertex[],
  items: object[],
): RoomPayload {
  const measurement = { mode, vertices, heightMm: HEIGHT_MM }
  return { name, measurement, dimensionsConfirmed: true, items }
}

/**
 * 4 m² at 500 000 kopecks make 2 000 000, the round sum from which the discount and advance
 * examples start.
 */
function smallRoom({ buildRectangle }: MeasurementPlan): RoomPayload {
  const vertices = buildRectangle({ lengthMm: 2000, widthMm: 2000 })
  return roomPayload('Комната', 'rectangle', vertices, [{ ...SHEET, unitPriceKopecks: 500_000 }])
}

/**
 * Without calculated figures an empty object comes back. Each figure is then undefined, and the
 * comparison reports it instead of the run breaking off.
 */
function figuresOf(room: EstimateRoom): Partial<CalculatedFigures> {
  return room.measurement.calculated ?? {}
}

/**
 * Undefined for a line that does not exist, which fails the check in the same way.
 */
function quantityOf(room: EstimateRoom, index: number): number | undefined {
  return room.items[index]?.quantity
}

/**
 * Keeps the texts of the failed checks in their order. The texts are built before this runs, even
 * for checks that pass, so they have to cope with absent figures.
 */
function failures(checks: [passed: boolean, failure: string][]): string[] {
  return checks.filter(([passed]) => !passed).map(([, failure]) => failure)
}
