import { expect, test } from 'vitest'
import type { ProjectItem } from '../../../core/furniture-shapes/types.ts'
import { buildRoomSpec } from '../../../core/room-spec/index.ts'
import {
  newProjectDesign,
  type ProjectDesign,
  type ProjectRoom,
} from '../../../core/three-d-project/index.ts'
import { legacyProjectRoom } from '../../../core/three-d-room/index.ts'
import { snapshotName } from './pictures.ts'
import { sheetHtml } from './sheet-document.ts'
import { reportPlanSvg } from './sheet-plan.ts'
import { specificationOf } from './specification.ts'

const point = { x: 0, z: 0 }
const places = (count: number) => Array.from({ length: count }, () => point)
const spot = { name: 'Спот', category: 'spot' } as const
const wardrobe: ProjectItem = {
  ...{ id: 'w', type: 'wardrobe', x: 2, z: 1.7, width: 1, depth: 0.6, height: 2.7 },
  ...{ rotationY: 0, elevation: 0, topColor: '#ffffff', color: '#ffffff', templateId: null },
}

const rows: [
  change: Partial<ProjectDesign>,
  fixture: object | null,
  label: string,
  text: string,
][] = [
  [{}, null, 'Площадь полотна', '20.00 м²'],
  [{ obstacles: [wardrobe] }, null, 'Площадь полотна', '19.40 м² · вырезы 0.60 м²'],
  [{}, null, 'Периметр', '18.00 м'],
  [
    { curtainNiche: { wallIndex: 2, depth: 0.15, drop: 0.1 } },
    null,
    'Ниша под карниз',
    'Есть, стена 3, 0.15 м',
  ],
  [{ spots: 0 }, spot, 'Точечные светильники', 'Не выбраны'],
  [{ spots: 6, fixturePositions: places(6) }, null, 'Точечные светильники', '6 шт.'],
  [
    { spots: 6, fixturePositions: places(4) },
    spot,
    'Точечные светильники',
    '4 из 6 шт. (нужна корректировка) (Спот)',
  ],
  // It hangs alone, whatever number of spots was chosen before it.
  [
    { spots: 6, fixturePositions: places(1) },
    { name: 'Люстра', category: 'chandelier' },
    'Точечные светильники',
    '1 шт. (Люстра)',
  ],
  [
    { lightLines: [1.5, 2].map((length) => ({ id: 'l', ...point, length, angle: 0 })) },
    null,
    'Световые линии',
    '2 шт., 3.50 пог. м',
  ],
]
for (const [change, fixture, label, text] of rows)
  test(`${label}: ${text}`, () => {
    const design = { ...newProjectDesign(), ...change }
    const table = specificationOf(design, { room: design, fixture: fixture as typeof spot | null })
    expect(Object.fromEntries(table)[label]).toBe(text)
  })

const names: [name: string, file: string][] = [
  [' Гостиная №2 (Новая) ', 'гостиная-2-новая'],
  ['Ёлка/../A', 'ёлка-a'],
  ['№ !', 'проект-потолка'],
  ['', 'проект-потолка'],
]
for (const [name, file] of names)
  test(`a snapshot of "${name}" is the file "${file}"`, () => expect(snapshotName(name)).toBe(file))

test('the plan shows a measured room as it was measured, and a drawn one with its far wall on top', () => {
  const design = { ...newProjectDesign(), fixturePositions: [{ x: 0, z: -1 }] }
  const roomSpec = buildRoomSpec(legacyProjectRoom(design).room).spec
  const placeOfSpot = (room: ProjectRoom) =>
    reportPlanSvg(design, room)
      .match(/class="spot" cx="([\d.]+)" cy="([\d.]+)"/)
      ?.slice(1)
  // 81.5 pixels a metre; the corner at x -2.5, z -2 stands 52 pixels from two edges.
  expect(placeOfSpot(design)).toEqual(['255.8', '296.5'])
  expect(placeOfSpot({ ...design, roomSpec })).toEqual(['255.8', '133.5'])
})

test('what people have named stands in the sheet as text', () => {
  const name = `<img src=x onerror="alert('1')"> & Ко`
  const html = sheetHtml({
    ...{ title: name, company: name, accent: '#126ee8;"><script>', date: new Date() },
    ...{ view: '', plan: '<svg></svg>', specification: [['Светильник', name]] },
  })
  expect(html).not.toMatch(/<(?:img|script)/)
  expect(html.match(/&lt;img src=x/g)).toHaveLength(4)
  expect(html).toContain('3D-визуализация ещё не готова.')
})
