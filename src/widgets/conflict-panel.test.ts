/*
 * Checks the lines that sum up one version: an empty customer name and a null perimeter get
 * substitutes, and 1 234 567 kopecks become 12 345,67.
 */
import { expect, test } from 'vitest'
import { versionLines } from './conflict-panel.ts'

test('a version is told in its own currency, with dashes for what is unknown', () => {
  const room = { name: 'Зал', areaM2: 12, perimeterM: null, items: 3 }
  const version = { customerName: '', totalKopecks: 1_234_567, currency: 'USD', rooms: [room] }
  expect(versionLines({ ...version, commonItems: 1 })).toEqual([
    'Объект: Без названия',
    'Итог: 12\u00a0345,67 $',
    'Зал: 12,00 м², периметр —, строк работ 3',
    'Общих работ: 1',
  ])
})
