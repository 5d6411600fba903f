// The companies with which everybody starts: their accounts, looks and price lists.

import type {
  CeilingSolution,
  CompanyTheme,
  PriceCatalog,
  PriceCatalogItem,
} from '../../../src/data/data-source/contract.ts'
import { hashPassword } from '../secrets.ts'
import type { Account, CompanyModule } from '../state.ts'

/**
 * Account ids are built as `${moduleKey}-${login}`, and estimates.ts names its creators from this
 * key in the same form, as in `demo-taliven-nord-owner`. index.ts also finds the company by it
 * when it adds the demo orders, so all three follow a change made here.
 */
export const DEMO_MODULE = 'demo-taliven-nord'
const SECOND_MODULE = 'demo-3d'

/**
 * The plain form of an account, password included. demoAccounts hashes the password and leaves the
 * plain text out of what it returns.
 */
interface DemoLogin {
  moduleKey: string
  login: string
  password: string
  displayName: string
  role: Account['role']
  /**
   * Either `true` or absent. demoAccounts turns it into a `disabledAt` time, and absence into
   * null.
   */
  closed?: true
}

/** For trying only: a real company chooses its own. */
export const DEMO_LOGINS: DemoLogin[] = [
  {
    moduleKey: DEMO_MODULE,
    login: 'owner',
    password: 'demo-owner',
    displayName: 'Ольга Северова',
    role: 'owner',
  },
  {
    moduleKey: DEMO_MODULE,
    login: 'anna',
    password: 'demo-anna',
    displayName: 'Анна Ковалёва',
    role: 'estimator',
  },
  {
    moduleKey: DEMO_MODULE,
    login: 'boris',
    password: 'demo-boris',
    displayName: 'Борис Лукин',
    role: 'estimator',
  },
  {
    moduleKey: DEMO_MODULE,
    login: 'petr',
    password: 'demo-petr',
    displayName: 'Пётр Зимин',
    role: 'estimator',
    closed: true,
  },
  {
    moduleKey: SECOND_MODULE,
    login: 'owner',
    password: 'demo-owner',
    displayName: 'Илья Градов',
    role: 'owner',
  },
]
/**
 * index.ts hashes this once and hands the one hash to demoModules, so both companies share the
 * password.
 */
export const DEMO_SHARED_PASSWORD = 'demo-company'
export const DEMO_ADMINISTRATOR_PASSWORD = 'demo-admin'

/**
 * Required, so that a company can spread it and replace a single colour, as the second one does,
 * and still have a full theme.
 */
const THEME: Required<CompanyTheme> = {
  primaryColor: '#1565c0',
  backgroundColor: '#f3f6fa',
  surfaceColor: '#ffffff',
  headerTextColor: '#14213a',
  mutedTextColor: '#56657d',
  borderRadius: 16,
}

/**
 * Prices are in whole rubles. Null means that no price is set, which is not the same as zero. A
 * row without a fifth element gets the quantity source 'manual' in DEMO_CATALOG.
 */
type RoomWork = [
  id: string,
  label: string,
  unit: string,
  rubles: number | null,
  quantitySource?: PriceCatalogItem['quantitySource'],
]

/**
 * The labels serve as lookup keys too: `lines` in estimates.ts finds a work by its exact label.
 * Renaming one here without renaming it there stops that module from loading. The first element
 * becomes part of the item's id.
 */
const ROOM_WORKS: RoomWork[] = [
  ['canvas', 'Полотно', 'м²', 690, 'area'],
  ['profile', 'Профиль', 'м', 210, 'perimeter'],
  ['baguette', 'Багет', 'м', 160, 'perimeter'],
  ['extra-corner', 'Доп. угол', 'шт.', 180],
  ['corner', 'Угол', 'шт.', 120, 'corners'],
  ['pipe', 'Обход трубы', 'шт.', 450],
  ['cornice-bp40', 'Карниз/ниша БП-40', 'м', 2400],
  ['curtain-205', 'Гардина 2.05', 'м', 1350],
  ['pk-14', 'ПК-14', 'м', 2650],
  ['pk-15', 'ПК-15', 'м', 2900],
  ['timber', 'Брус', 'м', 380],
  ['track-built-in', 'Шинопровод встроенный', 'м', 3600],
  ['track-surface', 'Шинопровод накладной', 'м', 1700],
  ['second-level', 'Второй уровень', 'м²', 3200],
  ['divider', 'Разделительный профиль', 'м', 1150],
  ['curve', 'Криволинейный участок', 'м', 650, 'arcs'],
  ['spot', 'Светильник', 'шт.', null],
  ['spot-mount', 'Установка светильника', 'шт.', 590],
  ['chandelier', 'Подключение люстры', 'шт.', 950],
  ['spot-connect', 'Подключение светильника', 'шт.', 350],
  ['light-line', 'Световая линия', 'м', 3900],
  ['light-line-corner-end', 'Угол/торец световой линии', 'шт.', 700],
  ['light-line-corner', 'Угол световой линии', 'шт.', 850],
  ['light-line-end', 'Торец световой линии', 'шт.', 550],
  ['led-strip', 'Светодиодная лента', 'м', 620],
  ['power-unit', 'Блок', 'шт.', 2300],
  ['soldering', 'Пайка ленты', 'место', 200],
  ['strip-work', 'Работа с лентой', 'м', 280],
  ['power-unit-work', 'Работа с блоком', 'шт.', 450],
  ['wiring', 'Разводка провода', 'м', 140],
]

/**
 * These rows leave the fifth element out, and the mapping for common items would drop it anyway.
 * Estimate lines made from them fall back to 'manual'.
 */
const COMMON_WORKS: RoomWork[] = [
  ['extra-work', 'Допработа по объекту', 'услуга', null],
  ['dismantling', 'Демонтаж старого потолка', 'м²', 170],
  ['visit', 'Выезд/замер', 'услуга', 1000],
]

/**
 * Rubles become kopecks here: 690 turns into 69000. Null is passed through by hand, because null *
 * 100 would be 0 and an unpriced work would look free. The `room-` and `common-` prefixes keep ids
 * from the two lists apart even if a short id occurs in both.
 */
export const DEMO_CATALOG: PriceCatalog = {
  roomItems: ROOM_WORKS.map(([id, label, unit, rubles, quantitySource = 'manual']) => ({
    id: `room-${id}`,
    label,
    unit,
    quantitySource,
    unitPriceKopecks: rubles === null ? null : rubles * 100,
  })),
  commonItems: COMMON_WORKS.map(([id, label, unit, rubles]) => ({
    id: `common-${id}`,
    label,
    unit,
    unitPriceKopecks: rubles === null ? null : rubles * 100,
  })),
}

/**
 * Two texts describe one look: `description` tells a reader how it feels, `aiInstruction` gives
 * measurable details such as a 6 mm gap or light of 3000 К. A change to the look has to reach
 * both.
 */
const SOLUTIONS: Required<CeilingSolution>[] = [
  {
    id: 's-shadow-gap',
    name: 'Матовый с теневым швом',
    description:
      'Белое матовое полотно и узкий тёмный шов вдоль стен. Плинтус не нужен, потолок выглядит как оштукатуренный.',
    aiInstruction:
      'Ровный белый матовый потолок без плинтуса, по всему периметру теневой зазор 6 мм чёрного цвета.',
  },
  {
    id: 's-light-lines',
    name: 'Световые линии',
    description:
      'Матовый потолок с двумя яркими линиями света вместо люстры. Подходит для гостиной.',
    aiInstruction:
      'Белый матовый потолок, в нём две параллельные световые линии шириной 30 мм вдоль длинной стены, свет 4000 К.',
  },
  {
    id: 's-floating',
    name: 'Парящий потолок',
    description:
      'Мягкая подсветка по периметру отрывает потолок от стен. Вечером может заменить основной свет.',
    aiInstruction:
      'Белый сатиновый потолок с зазором от стен, из зазора по всему периметру мягко светит тёплая лента 3000 К.',
  },
]

/**
 * Builds new module objects on every call. The logo goes to the first company only; the second has
 * an empty string in its place.
 */
export function demoModules(logoDataUrl: string, sharedPasswordHash: string): CompanyModule[] {
  // Counters start at zero. addEstimate in index.ts raises `latestSeq` before it records a change,
  // so the first change has number 1.
  const common = {
    aiAllowed: true,
    sharedPasswordHash,
    personalPrices: [],
    lastNumber: 0,
    latestSeq: 0,
    changes: [],
  }
  const prices = { revision: 1, currency: 'RUB', solutions: SOLUTIONS, catalog: DEMO_CATALOG }
  // The clone detaches the result from THEME, SOLUTIONS and DEMO_CATALOG. Without it, a service
  // that edits its prices would change these constants for the next service made in the same
  // process.
  return structuredClone([
    {
      ...common,
      key: DEMO_MODULE,
      fieldEstimateEnabled: true,
      voiceEstimateEnabled: true,
      theme: THEME,
      profile: {
        revision: 1,
        companyName: 'Тавелон',
        contacts: 'Натяжные потолки, Санкт-Петербург\n+7 (812) 000-12-34, ежедневно с 9 до 21',
        logoDataUrl,
      },
      prices,
    },
    {
      ...common,
      key: SECOND_MODULE,
      fieldEstimateEnabled: false,
      voiceEstimateEnabled: false,
      theme: { ...THEME, primaryColor: '#2e7d5b' },
      profile: {
        revision: 1,
        companyName: 'Градов и партнёры',
        contacts: 'Проектирование потолков в 3D',
        logoDataUrl: '',
      },
      prices,
    },
  ])
}

/** The main page prints these passwords: guessing them need not be slow, trying things should be fast. */
export const hashDemoPassword = (password: string) => hashPassword(password, 1024)

/**
 * Hashes all passwords at once and keeps the order of DEMO_LOGINS; one failed hash rejects the
 * whole list. The login 'owner' occurs in both companies, and the module key in front keeps the
 * ids apart: `demo-taliven-nord-owner` and `demo-3d-owner`. `closedAt` reaches only the logins
 * marked as closed.
 */
export async function demoAccounts(closedAt: string): Promise<Account[]> {
  return Promise.all(
    DEMO_LOGINS.map(async ({ moduleKey, login, password, displayName, role, closed }) => ({
      id: `${moduleKey}-${login}`,
      moduleKey,
      login,
      displayName,
      role,
      passwordHash: await hashDemoPassword(password),
      disabledAt: closed ? closedAt : null,
    })),
  )
}
