// The quick lines that the menus offer until the company's own price list arrives.

import type { QuantitySource } from '../../core/estimate-calculation/types.ts'
import type { PriceCatalogItem } from '../../data/data-source/contract.ts'

/** A line that a menu offers. The built-in ones have neither an id nor a price. */
export type QuickAddItem = Pick<PriceCatalogItem, 'label' | 'unit'> & Partial<PriceCatalogItem>

/**
 * Each tuple is read by position. Label and unit are both strings, so swapping them still
 * compiles, while a wrong third value fails against `QuantitySource`. Five rows name a source
 * other than 'manual': 'Угол' has 'corners', for example, but 'Доп. угол' stays 'manual'.
 */
const ROOM_ROWS: [label: string, unit: string, quantitySource: QuantitySource][] = [
  ['Полотно', 'м²', 'area'],
  ['Профиль', 'м', 'perimeter'],
  ['Багет', 'м', 'perimeter'],
  ['Доп. угол', 'шт.', 'manual'],
  ['Угол', 'шт.', 'corners'],
  ['Обход трубы', 'шт.', 'manual'],
  ['Карниз/ниша БП-40', 'м', 'manual'],
  ['Гардина 2.05', 'м', 'manual'],
  ['ПК-14', 'м', 'manual'],
  ['ПК-15', 'м', 'manual'],
  ['Брус', 'м', 'manual'],
  ['Шинопровод встроенный', 'м', 'manual'],
  ['Шинопровод накладной', 'м', 'manual'],
  ['Второй уровень', 'м²', 'manual'],
  ['Разделительный профиль', 'м', 'manual'],
  ['Криволинейный участок', 'м', 'arcs'],
  ['Светильник', 'шт.', 'manual'],
  ['Установка светильника', 'шт.', 'manual'],
  ['Подключение люстры', 'шт.', 'manual'],
  ['Подключение светильника', 'шт.', 'manual'],
  ['Световая линия', 'м', 'manual'],
  ['Угол/торец световой линии', 'шт.', 'manual'],
  ['Угол световой линии', 'шт.', 'manual'],
  ['Торец световой линии', 'шт.', 'manual'],
  ['Светодиодная лента', 'м', 'manual'],
  ['Блок', 'шт.', 'manual'],
  ['Пайка ленты', 'место', 'manual'],
  ['Работа с лентой', 'м', 'manual'],
  ['Работа с блоком', 'шт.', 'manual'],
  ['Разводка провода', 'м', 'manual'],
]

/**
 * Turns each tuple into an object and keeps the row order: the first becomes { label: 'Полотно',
 * unit: 'м²', quantitySource: 'area' }. The array is built once, at import, and shared by its
 * importers, so copy a line before changing it.
 */
export const DEFAULT_QUICK_ADD_ROOM_ITEMS: QuickAddItem[] = ROOM_ROWS.map(
  ([label, unit, quantitySource]) => ({ label, unit, quantitySource }),
)

/**
 * These lines carry no `quantitySource`, which `Partial` allows: code that handles both lists must
 * expect undefined here.
 */
export const DEFAULT_QUICK_ADD_COMMON_ITEMS: QuickAddItem[] = [
  { label: 'Допработа по объекту', unit: 'услуга' },
  { label: 'Демонтаж старого потолка', unit: 'м²' },
  { label: 'Выезд/замер', unit: 'услуга' },
]
