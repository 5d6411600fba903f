// The orders that a newcomer finds: a finished one to look at, an unfinished one to go on with, and
// one of each estimator to see who sees what.

import { buildRectangle } from '../../../src/core/measurement-plan/index.ts'
import type { PriceCatalogItem } from '../../../src/data/data-source/contract.ts'
import { DEMO_CATALOG, DEMO_MODULE } from './company.ts'

export interface DemoEstimate {
  id: string
  /**
   * An account id as demoAccounts builds it, module key and login joined by a hyphen. Nothing here
   * checks that such an account exists.
   */
  createdBy: string | null
  /**
   * Whole days before the service's current time. addEstimate derives both the creation time and
   * the customer's date from it, so the orders look recent whenever they are added.
   */
  daysAgo: number
  /** Rooms that get a drawn photo. */
  photographedRooms: string[]
  /**
   * When true, addEstimate stores a release made from the order next to the order itself.
   */
  isReleased: boolean
  /**
   * Typed loosely on purpose of brevity only up to `customer`; the rest is checked at run time by
   * `normalise`, and addEstimate throws with the estimate's id if that reports an error.
   */
  payload: { customer: object }
}

/**
 * The label must match a catalogue label exactly. Quantities typed by hand do not follow the
 * geometry: the studio's 8.74 for 'Второй уровень' is its kitchen zone, 1.9 m by 4.6 m, and has to
 * be changed together with that zone.
 */
type Work = [label: string, quantity?: number]

/**
 * An L-shaped outline in millimetres, corners in order around the room. It measures 5.4 × 2.6 +
 * 3.6 × 1.6 = 19.8 m², with a perimeter of 19.2 m.
 */
const LIVING_ROOM = [
  { id: 'A', xMm: 0, yMm: 0 },
  { id: 'B', xMm: 5400, yMm: 0 },
  { id: 'C', xMm: 5400, yMm: 2600 },
  { id: 'D', xMm: 3600, yMm: 2600 },
  { id: 'E', xMm: 3600, yMm: 4200 },
  { id: 'F', xMm: 0, yMm: 4200 },
]

/**
 * Copies label, unit and price from the catalogue into the line, so a line carries its own price.
 * `owner` is the room's id, or 'flat-common' for the works of the whole order, and keeps line ids
 * apart within an estimate: `bedroom-line-1`, `kitchen-line-1`.
 */
function lines(owner: string, works: Work[]) {
  const catalog = [...DEMO_CATALOG.roomItems, ...DEMO_CATALOG.commonItems]
  // An omitted quantity becomes 0. The orders below omit it only for works whose source is the
  // area, the perimeter or the corners; works with the source 'manual' state a number.
  return works.map(([label, quantity = 0], index) => {
    // Room works are searched before common ones and the first match wins. The cast hides a
    // missing label from the type checker, and reading `item.id` then throws while this module
    // loads.
    const item = catalog.find((entry) => entry.label === label) as PriceCatalogItem
    return {
      id: `${owner}-line-${index + 1}`,
      priceItemId: item.id,
      label,
      unit: item.unit,
      quantity,
      quantitySource: item.quantitySource ?? 'manual',
      unitPriceKopecks: item.unitPriceKopecks,
      notes: '',
    }
  })
}

/**
 * `more` is spread last, so it can replace the defaults above as well as add fields. The office
 * corridor uses this to set `dimensionsConfirmed` to false.
 */
function room(id: string, name: string, measurement: object, works: Work[], more: object = {}) {
  return {
    id,
    name,
    ceilingSelection: '',
    notes: '',
    activeMeasurementSource: 'legacy',
    dimensionsConfirmed: true,
    measurement,
    items: lines(id, works),
    ...more,
  }
}

/**
 * The length runs along x: the bedroom's lowered zone ends at x = 4100, which is that room's
 * `lengthMm`. Openings and zones refer to the vertices of buildRectangle by letter, so they depend
 * on the ids it gives.
 */
const rectangle = (lengthMm: number, widthMm: number, heightMm: number) => ({
  mode: 'rectangle',
  vertices: buildRectangle({ lengthMm, widthMm }),
  heightMm,
})

/**
 * The finished order, which exercises many features at once: a percent discount on one room and a
 * fixed one on the whole, a cutout, openings and a lowered zone. Amounts are in kopecks, so
 * 150_000 is 1500 rubles and the advance is 20 000. The zone is a strip of 4100 by 800 mm, 100 mm
 * below the bedroom's ceiling. The room ids 'living-room' and 'bedroom' are repeated in
 * `photographedRooms` and must stay equal to those.
 */
const flat = {
  currency: 'RUB',
  customer: {
    name: 'Квартира Соколовых',
    phone: '+7 921 000-45-67',
    address: 'Санкт-Петербург, ул. Северная, 12, кв. 48',
    employee: 'Ольга Северова',
    sentToClient: true,
  },
  rooms: [
    room(
      'living-room',
      'Гостиная',
      { mode: 'contour', vertices: LIVING_ROOM, heightMm: 2750 },
      [
        ['Полотно'],
        ['Профиль'],
        ['Угол'],
        ['Карниз/ниша БП-40', 3.2],
        ['Световая линия', 4.5],
        ['Подключение люстры', 1],
      ],
      { ceilingSelection: 'Матовый белый, теневой шов', discount: { type: 'percent', percent: 5 } },
    ),
    room(
      'bedroom',
      'Спальня',
      rectangle(4100, 3200, 2700),
      [['Полотно'], ['Профиль'], ['Угол'], ['Гардина 2.05', 3], ['Установка светильника', 6]],
      {
        ceilingSelection: 'Сатин белый',
        openings: [
          {
            id: 'window',
            type: 'window',
            wallId: 'A',
            centered: true,
            widthMm: 1400,
            heightMm: 1450,
            sillMm: 850,
          },
          {
            id: 'balcony',
            type: 'glass_door_balcony',
            wallId: 'C',
            offsetMm: 600,
            widthMm: 800,
            heightMm: 2150,
          },
        ],
        ceilingZones: [
          {
            id: 'lower',
            heightMm: 2600,
            boundary: [
              { vertexId: 'A' },
              { vertexId: 'B' },
              { id: 'right', xMm: 4100, yMm: 800 },
              { id: 'left', xMm: 0, yMm: 800 },
            ],
          },
        ],
      },
    ),
    room(
      'bathroom',
      'Ванная',
      {
        ...rectangle(2200, 1700, 2500),
        cutouts: [
          { id: 'riser', shape: 'circle', label: 'Стояк', xMm: 300, yMm: 300, widthMm: 120 },
        ],
      },
      [['Полотно'], ['Профиль'], ['Обход трубы', 1], ['Установка светильника', 4]],
      { ceilingSelection: 'Глянец белый' },
    ),
  ],
  commonItems: lines('flat-common', [
    ['Выезд/замер', 1],
    ['Демонтаж старого потолка', 13.1],
  ]),
  discount: { type: 'amount', kopecks: 150_000 },
  advanceKopecks: 2_000_000,
  notes: 'Монтаж после чистовой отделки стен.',
}

/**
 * The unfinished order: the corridor has no works and unconfirmed dimensions, the customer has no
 * phone, and 'Светильник' has no catalogue price, so its line carries null. Filling these gaps
 * would take away what there is to go on with.
 */
const office = {
  customer: {
    name: 'Офис на Лиговском',
    address: 'Лиговский пр., 87, офис 310',
  },
  rooms: [
    room('meeting-room', 'Переговорная', rectangle(6200, 4400, 3000), [
      ['Полотно'],
      ['Профиль'],
      ['Светильник', 12],
      ['Установка светильника', 12],
    ]),
    room('corridor', 'Коридор', rectangle(9000, 1600, 3000), [], { dimensionsConfirmed: false }),
  ],
}

/** A room for 3D: a slanted wall, two ceiling levels, a column, a window and a balcony door. */
const studio = room(
  'studio',
  'Студия',
  {
    mode: 'contour',
    vertices: [
      { id: 'A', xMm: 0, yMm: 0 },
      { id: 'B', xMm: 6200, yMm: 0 },
      { id: 'C', xMm: 6200, yMm: 3200 },
      { id: 'D', xMm: 4900, yMm: 4600 },
      { id: 'E', xMm: 0, yMm: 4600 },
    ],
    heightMm: 2800,
  },
  [['Полотно'], ['Профиль'], ['Угол'], ['Второй уровень', 8.74], ['Установка светильника', 8]],
  {
    ceilingSelection: 'Сатин белый, над кухней ниже',
    openings: [
      {
        id: 'window',
        type: 'window',
        wallId: 'B',
        centered: true,
        widthMm: 1800,
        heightMm: 1500,
        sillMm: 800,
      },
      {
        id: 'balcony',
        type: 'glass_door_balcony',
        wallId: 'A',
        offsetMm: 4900,
        widthMm: 800,
        heightMm: 2150,
      },
      {
        id: 'entrance',
        type: 'door',
        wallId: 'D',
        offsetMm: 3600,
        widthMm: 900,
        heightMm: 2050,
      },
    ],
    ceilingZones: [
      {
        id: 'kitchen',
        heightMm: 2600,
        boundary: [
          { vertexId: 'A' },
          { id: 'edge-1', xMm: 1900, yMm: 0 },
          { id: 'edge-2', xMm: 1900, yMm: 4600 },
          { vertexId: 'E' },
        ],
      },
    ],
    obstacles: [
      {
        id: 'column',
        type: 'column',
        attach: 'floor',
        xMm: 3200,
        yMm: 150,
        widthMm: 300,
        depthMm: 300,
        heightMm: 2800,
        rotationDeg: 0,
      },
    ],
  },
)

/**
 * Takes the customer and then exactly the arguments of `room`. Their types come from `room`
 * itself, so a change to its parameters shows up at the calls.
 */
const oneRoom = (customer: object, ...of: Parameters<typeof room>) => ({
  customer,
  rooms: [room(...of)],
})

/**
 * Ids have to stay stable: addDemoWork skips an order whose id is already recorded, so a renamed
 * one would be added again beside the old one. The list runs from the oldest to the newest, and
 * since orders are added one after another, change numbers rise in the same order.
 */
export const DEMO_ESTIMATES: DemoEstimate[] = [
  {
    id: 'estimate-demo-studio',
    createdBy: `${DEMO_MODULE}-owner`,
    daysAgo: 14,
    photographedRooms: [],
    isReleased: false,
    payload: {
      customer: {
        name: 'Студия, Вера Нестерова',
        phone: '+7 921 000-31-17',
        address: 'Санкт-Петербург, Заречная ул., 5, кв. 16',
        employee: 'Ольга Северова',
      },
      rooms: [studio],
    },
  },
  {
    id: 'estimate-demo-flat',
    createdBy: `${DEMO_MODULE}-owner`,
    daysAgo: 9,
    photographedRooms: ['living-room', 'bedroom'],
    isReleased: true,
    payload: flat,
  },
  {
    id: 'estimate-demo-office',
    createdBy: `${DEMO_MODULE}-owner`,
    daysAgo: 3,
    photographedRooms: [],
    isReleased: false,
    payload: office,
  },
  {
    id: 'estimate-demo-anna',
    createdBy: `${DEMO_MODULE}-anna`,
    daysAgo: 2,
    photographedRooms: [],
    isReleased: false,
    payload: oneRoom(
      { name: 'Кухня, Марина Белова', phone: '+7 911 000-88-21', employee: 'Анна Ковалёва' },
      'kitchen',
      'Кухня',
      rectangle(3400, 2900, 2650),
      [['Полотно'], ['Профиль'], ['Угол'], ['Установка светильника', 5]],
    ),
  },
  {
    id: 'estimate-demo-boris',
    createdBy: `${DEMO_MODULE}-boris`,
    daysAgo: 1,
    photographedRooms: [],
    isReleased: false,
    payload: oneRoom(
      {
        name: 'Детская, Рустам Алиев',
        address: 'Кудрово, Столичная ул., 4',
        employee: 'Борис Лукин',
      },
      'nursery',
      'Детская',
      rectangle(3800, 3100, 2700),
      [['Полотно'], ['Профиль'], ['Угол'], ['Подключение люстры', 1]],
    ),
  },
]
