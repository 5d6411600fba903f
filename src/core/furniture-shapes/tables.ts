// What every kind of furniture is called and which colour it has unless somebody chose another.

import { FURNITURE_TYPES, type FurnitureType } from './types.ts'

/**
 * The Record type demands a label for each entry of FURNITURE_TYPES, so a new kind doesn't compile
 * until it is named here. The texts are Russian.
 */
export const FURNITURE_LABELS: Record<FurnitureType, string> = {
  wardrobe: 'Шкаф',
  box: 'Короб',
  sofa: 'Диван',
  bed: 'Кровать',
  table: 'Стол',
  chair: 'Стул',
  tvstand: 'Тумба под ТВ',
  kitchen_base: 'Кухня: нижние шкафы',
  kitchen_wall: 'Кухня: верхние шкафы',
  fridge: 'Холодильник',
  kitchen_island: 'Остров / полуостров',
  armchair: 'Кресло',
  sideboard: 'Комод',
  shelf: 'Стеллаж',
  desk: 'Письменный стол',
  bar_stool: 'Барный стул',
  dining_table: 'Обеденный стол',
  coffee_table: 'Журнальный стол',
  air_conditioner: 'Кондиционер',
  curtain_rail: 'Карниз',
  tv: 'Телевизор',
}

/**
 * Needs an entry for each kind as well. Cushions don't show these values directly: a sofa's are a
 * step lighter than its entry.
 */
export const FURNITURE_COLORS: Record<FurnitureType, string> = {
  wardrobe: '#70523c',
  box: '#4b5664',
  sofa: '#718397',
  bed: '#70523c',
  table: '#70523c',
  chair: '#70523c',
  tvstand: '#4b5664',
  kitchen_base: '#55534f',
  kitchen_wall: '#55534f',
  fridge: '#b9bdbd',
  kitchen_island: '#e4e3df',
  armchair: '#aaa397',
  sideboard: '#77736c',
  shelf: '#434747',
  desk: '#4b443c',
  bar_stool: '#434747',
  dining_table: '#4b443c',
  coffee_table: '#70523c',
  air_conditioner: '#efefeb',
  curtain_rail: '#f0f0ea',
  tv: '#11151b',
}

/**
 * Stands in when a worktop's stored colour can't be used, such as the short form #fff.
 */
export const WORKTOP_COLOR = '#e6e3db'

/** These hang on a wall above the floor. */
export const MOUNTED_TYPES: FurnitureType[] = [
  'kitchen_wall',
  'air_conditioner',
  'curtain_rail',
  'tv',
]

/**
 * The list is widened because includes would otherwise accept nothing but known kinds.
 * describeFurniture asks this before it looks for a builder.
 */
export const isFurnitureType = (type: unknown): type is FurnitureType =>
  (FURNITURE_TYPES as readonly unknown[]).includes(type)
