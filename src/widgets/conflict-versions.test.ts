/*
 * Checks the wording a conflict shows for two versions of an order: the short lines of one
 * version, the details in which two versions differ, and the lines that name the differing places.
 * The first two tests share one version and spread changed copies from it, so a new value there
 * shifts several expected texts at once.
 */
import { expect, test } from 'vitest'
import type { ConflictVersionSummary, RoomDifference } from '../data/sync/types.ts'
import { differenceLines, differingDetails, versionLines } from './conflict-versions.ts'

const version: ConflictVersionSummary = {
  customerName: '',
  customer: { phone: '+7 900', address: '', date: '2026-05-04', employee: 'Анна' },
  totalKopecks: 1_234_567,
  advanceKopecks: 0,
  currency: 'USD',
  rooms: [{ name: 'Зал', areaM2: 16.145, perimeterM: null, items: 3, notes: '' }],
  commonItems: 1,
  notes: 'Ключ у соседа',
}

test('a version is told in its own currency, with dashes for what is unknown', () => {
  // 1 234 567 kopecks become 12345.67, and the Russian format groups thousands with a no-break
  // space, which a plain space here would not match.
  expect(versionLines(version)).toEqual([
    'Объект: Без названия',
    'Итог: 12\u00a0345,67 $',
    'Зал: 16,15 м², периметр —, строк работ 3',
    'Общих работ: 1',
  ])
})

test('details that differ are named on both sides, also where one of them has none', () => {
  const rooms = version.rooms.map((room) => ({ ...room, notes: 'Труба слева' }))
  const customer = { ...version.customer, date: '2026-05-05' }
  const other = { ...version, customer, rooms, notes: '', advanceKopecks: 500_000 }
  expect(differingDetails(version, other)).toEqual([
    'Дата замера: 04.05.2026',
    'Аванс: —',
    'Заметки: Ключ у соседа',
    'Зал, заметки: —',
  ])
  expect(differingDetails(other, version)).toContain('Зал, заметки: Труба слева')
  expect(differingDetails(version, version)).toEqual([])
})

test('places are named once, in the words of the screens', () => {
  const rooms = [
    { name: 'Зал', places: ['cutouts', 'vertices', 'contourMeasurement', 'height'] },
    { name: 'Холл', onlyIn: 'server' },
  ] satisfies RoomDifference[]
  // The cutouts come first in the input but last in the text, and two places share one word.
  expect(differenceLines({ order: ['advance'], rooms }).map((line) => line.join(''))).toEqual([
    'Зал, отличается: размеры, высота, вырезы',
    'Холл: есть только на сервере',
    'Объект в целом, отличается: аванс',
  ])
})
