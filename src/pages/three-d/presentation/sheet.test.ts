/*
 * Checks the builders behind the project sheet one by one: the rows of its table, the drawn plan,
 * the file name of a snapshot, the remarks about other lamps or another mounting, and the finished
 * HTML. Each builder is called directly with plain data, so no window, scene or network takes
 * part. A design starts from newProjectDesign() and gets only the fields that matter to the case.
 * For a measured room, built() makes the specification, linkedProjectGeometry() turns it into
 * design geometry, and the same specification goes in again as the room's roomSpec.
 */
import { expect, test } from 'vitest'
import type { ProjectItem } from '../../../core/furniture-shapes/types.ts'
import { built, cutout, vertices } from '../../../core/room-spec/sample-rooms.ts'
import {
  fixturePositionsFor,
  isLampCategory,
  LAMP_KINDS,
  newProjectDesign,
  OTHER_MOUNT,
  type ProjectDesign,
} from '../../../core/three-d-project/index.ts'
import type { ClientSelection } from '../../../core/three-d-project/types.ts'
import { linkedProjectGeometry } from '../../../core/three-d-room/index.ts'
import { otherLamps, otherMount } from './other-papers.ts'
import { snapshotName } from './pictures.ts'
import { sheetHtml } from './sheet-document.ts'
import { reportPlanSvg } from './sheet-plan.ts'
import { specificationOf } from './specification.ts'

const point = { x: 0, z: 0 }
/**
 * The places may coincide, since the table reads only how many there are.
 */
const places = (count: number) => Array.from({ length: count }, () => point)
const spot = { name: 'Спот', category: 'spot' } as const
/**
 * Its footprint of 1 × 0.6 m is the 0.60 m² that the second row below takes off the 20.00 m² of
 * the default room, which leaves 19.40.
 */
const wardrobe: ProjectItem = {
  id: 'w',
  type: 'wardrobe',
  x: 2,
  z: 1.7,
  width: 1,
  depth: 0.6,
  height: 2.7,
  rotationY: 0,
  elevation: 0,
  topColor: '#ffffff',
  color: '#ffffff',
  templateId: null,
}

/**
 * Each row lays one change over the default design and looks at one line of the table. The pairs
 * matter: a spot is named beside the lamps but not beside the LED strip, and a strip is named
 * beside the LED.
 */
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
  // A chandelier hangs alone, whatever number of spots was chosen before it.
  [
    { spots: 6, fixturePositions: places(1) },
    { name: 'Люстра', category: 'chandelier' },
    'Точечные светильники',
    '1 шт. (Люстра)',
  ],
  [{ led: true }, { name: 'Лента', category: 'led' }, 'LED-подсветка', 'По периметру (Лента)'],
  [{ led: true }, spot, 'LED-подсветка', 'По периметру'],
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
    // The design serves as its own room here. It has no roomSpec, so its own contour, height and
    // openings count.
    const table = specificationOf(design, { room: design, fixture: fixture as typeof spot | null })
    expect(Object.fromEntries(table)[label]).toBe(text)
  })

test.each(Object.keys(LAMP_KINDS).filter(isLampCategory))(
  'a lamp of the kind "%s" is named once, and as many hang as the sheet counts',
  (category) => {
    // The strip is switched on for each category: a lamp of the strip kind is named only in the
    // LED row, and without `led` it would be named nowhere.
    const design = { ...newProjectDesign(), led: true }
    const wish = { kept: [], count: design.spots, category }
    // The places come from the same function that hangs the lamps, so this ties two modules
    // together. If it gave a chandelier more than one place, the table would ask for a correction,
    // and the last expectation would fail.
    const hung = { ...design, fixturePositions: fixturePositionsFor(design, wish) }
    const texts = specificationOf(hung, { room: hung, fixture: { name: 'Сатурн', category } })
    expect(texts.filter(([, text]) => text.includes('(Сатурн)'))).toHaveLength(1)
    expect(texts.join()).not.toContain('нужна корректировка')
  },
)

/**
 * Letters become small, each run of other signs becomes one hyphen, and none is left at the ends:
 * "Ёлка/../A" gives "ёлка-a". Where neither a letter nor a digit remains, a fixed name steps in,
 * so that no file is nameless.
 */
const names: [name: string, file: string][] = [
  [' Гостиная №2 (Новая) ', 'гостиная-2-новая'],
  ['Ёлка/../A', 'ёлка-a'],
  ['№ !', 'проект-потолка'],
  ['', 'проект-потолка'],
]
for (const [name, file] of names)
  test(`a snapshot of "${name}" is the file "${file}"`, () => expect(snapshotName(name)).toBe(file))

test('the plan shows the room as the editor and the scene do, and not its mirror image', () => {
  // The lamp stands 2.5 m and 1 m from that corner: 52 + 2.5 × 81.5 = 255.75 and 52 + 81.5 =
  // 133.5. With z turned round it would be drawn 3 m down, at 296.5.
  const design = { ...newProjectDesign(), fixturePositions: [{ x: 0, z: -1 }] }
  // 81.5 pixels a metre; the corner at x -2.5, z -2 stands 52 pixels from two edges.
  expect(reportPlanSvg(design, design)).toContain('class="spot" cx="255.8" cy="133.5"')
})

test('a height that nobody measured is no measured one', () => {
  // No heightMm is given, so the 2.70 m in the table are an assumption, and the row has to say so.
  const roomSpec = built({ measurement: { vertices: vertices('0 0, 4200 0, 4200 4000, 0 4000') } })
  const design = { ...newProjectDesign(), ...linkedProjectGeometry(roomSpec) }
  const table = specificationOf(design, { room: { ...design, roomSpec }, fixture: null })
  expect(table).toContainEqual(['Высота помещения', '2.70 м (условно, не измерена)'])
})

test('a measured bay has the figures, doors, windows, walls and columns of its estimate', () => {
  const opening = { widthMm: 900, heightMm: 2000, sillMm: 0, offsetMm: 400 }
  // The first wall bulges outwards by 700 mm over its 4.2 m, an arc of radius 3.5 m. It adds about
  // 2.00 m² to the 16.80 of the rectangle and is about 4.50 m long, hence the perimeter of 4.50 +
  // 4 + 4.2 + 4 = 16.70. The pipe (0.03 m²) and the column (0.16 m²) take 0.19 away, which leaves
  // 18.61.
  const roomSpec = built({
    measurement: {
      vertices: vertices('0 0, 4200 0, 4200 4000, 0 4000', { 0: [700, 'out'] }),
      heightMm: 2800,
      cutouts: [cutout('circle', '1000 1000', '200 × 200')],
    },
    obstacles: [
      {
        id: 'column',
        type: 'column',
        attach: 'floor',
        xMm: 3000,
        yMm: 3000,
        widthMm: 400,
        depthMm: 400,
        heightMm: 2800,
        rotationDeg: 0,
      },
    ],
    openings: [
      { ...opening, id: 'window', type: 'window', wallId: 'v1', fromVertexId: 'v1' },
      { ...opening, id: 'door', type: 'door', wallId: 'v2', fromVertexId: 'v2' },
    ],
  })
  const design: ProjectDesign = {
    ...newProjectDesign(),
    ...linkedProjectGeometry(roomSpec),
    curtainNiche: { wallIndex: 3, depth: 0.15, drop: 0.1 }, // One of the short sides that make up the arc.
    fixturePositions: [{ x: 2, z: 2 }],
  }
  const room = { ...design, roomSpec }
  expect(Object.fromEntries(specificationOf(design, { room, fixture: null }))).toMatchObject({
    'Площадь полотна': '18.61 м² · вырезы 0.19 м²',
    Периметр: '16.70 м',
    'Ниша под карниз': 'Есть, стена 1, 0.15 м',
    'Окна и двери': '2 проём(а)',
  })
  const plan = reportPlanSvg(design, room)
  const countOf = (shape: string) => plan.split(shape).length - 1
  // The contour holds the arc as many short sides. Three walls are straight and have one side
  // each, so the rest belongs to the arc.
  const sidesOfArc = design.contour.length - 3
  const shapes = ['<line class="opening"', '<line class="niche"', '<text x=']
  // The niche follows the whole arc, though the design names just one of its sides. Numbers stand
  // at the four measured corners, not at the points between the short sides.
  expect(shapes.map(countOf)).toEqual([2, sidesOfArc, 4])
  // Holes are cut by this plan: nothing that stands there may cover one, and no lamp is covered by it.
  const order = [...plan.matchAll(/class="(furniture|cutout|opening|niche|spot)"/g)].map(
    ([, name]) => name,
  )
  // What comes later in an SVG is painted over what came before. The Set keeps the order in which
  // the names first appear.
  expect([...new Set(order)]).toEqual(['furniture', 'cutout', 'opening', 'niche', 'spot'])
  expect(['cutout', 'furniture'].map((name) => countOf(`<path class="${name}"`))).toEqual([1, 1])
})

test('the number of a corner makes way for a pipe that it would cover, but never covers another one', () => {
  const room = '0 0, 4200 0, 4200 4000, 0 4000'
  // Answers where the numbers of the corners are drawn, as "x y" in the order of the corners.
  const numbersOf = (corners: string, ...holes: ReturnType<typeof cutout>[]) => {
    const measurement = { vertices: vertices(corners), cutouts: holes }
    const roomSpec = built({ measurement })
    const design = { ...newProjectDesign(), ...linkedProjectGeometry(roomSpec) }
    const plan = reportPlanSvg(design, { ...design, roomSpec })
    return [...plan.matchAll(/<text x="([^"]+)" y="([^"]+)">/g)].map(([, x, y]) => `${x} ${y}`)
  }
  const usual = numbersOf(room)
  const [, , , lowerLeft = ''] = usual
  // The room's lower left corner is drawn at 52, 378.
  expect(lowerLeft).toBe('60.0 370.0')
  // The first pipe is drawn at about 66, 364, right where the number of the lower left corner
  // begins, so that number moves out to the left of the room. The second one, near the upper left
  // corner, covers no number, and the first three stay.
  const withPipes = numbersOf(
    room,
    cutout('circle', '175 3825', '110 × 110'),
    cutout('circle', '175 175', '110 × 110'),
  )
  expect(withPipes).toEqual([...usual.slice(0, 3), '33.0 370.0'])

  // Beside a chimney the fourth number would go to where the seventh stands.
  const chimney = '0 0, 4200 0, 4200 4000, 1250 4000, 1250 3650, 850 3650, 850 4000, 0 4000'
  // The number that finds no free place is left out, and the others keep theirs.
  expect(numbersOf(chimney, cutout('circle', '1350 3800', '150 × 150'))).toEqual(
    numbersOf(chimney).toSpliced(3, 1),
  )
})

const spotAt = (x: number, z: number) => ({ type: 'spot', x, z })
const lineAt = (x: number, z: number, length: number, angle: number, type = 'line') => ({
  type,
  x,
  z,
  length,
  angle,
})
const spots = [spotAt(1, 1), spotAt(2, 2)]
/**
 * The order of the lamps doesn't matter, nor does the end from which a line is measured: 270° is
 * the same line as 90°. A shift of 4 mm passes, one of 10 cm doesn't. An undefined list means that
 * nothing is known, while an empty one means no lamps.
 */
const choices: [what: string, items: object[] | undefined, isOther: boolean][] = [
  ['an earlier ceiling, which has no places', undefined, false],
  ['these, within a centimetre', [lineAt(3, 1, 2, 270), spotAt(2, 2.004), spotAt(1, 1)], false],
  ['one that hangs elsewhere', [spotAt(1, 1), spotAt(2, 2.1), lineAt(3, 1, 2, 90)], true],
  ['spots without the line', spots, true],
  ['no lamps at all', [], true],
  ['a shorter line', [...spots, lineAt(3, 1, 1.8, 90)], true],
  ['a line across', [...spots, lineAt(3, 1, 2, 0)], true],
  ['a track in place of the line', [...spots, lineAt(3, 1, 2, 90, 'track')], true],
]
test.each(choices)(
  'the client chose %s: the plan says when its lamps are others',
  (_, items, isOther) => {
    const fixturePositions = spots.map(({ x, z }) => ({ x, z }))
    const lightLines = [{ id: 'l', x: 3, z: 1, length: 2, angle: 90 }]
    const design = { ...newProjectDesign(), fixturePositions, lightLines }
    // An empty string stands for "nothing to tell", which lets the sheet drop the remark when it
    // joins its warnings.
    expect(otherLamps(design, { design: { items } } as ClientSelection) !== '').toBe(isOther)
    expect(otherLamps(design, undefined)).toBe('')
  },
)

test('the sheet names the mounting of the estimate where that is another one', () => {
  const design = { ...newProjectDesign(), profileStyle: 'shadow' } as const
  const mount = { name: 'Гарпун', profileStyle: 'standard' } as const
  expect(otherMount(design, { mount })).toBe('В смете другое крепление: «Гарпун».')
  expect(otherMount({ ...design, profileStyle: 'standard' }, { mount })).toBe('')
  expect(otherMount(design)).toBe('')
  // The client's choice already carries a warning about the mounting, and the sheet must not tell
  // the same thing twice.
  const warnings = [{ what: OTHER_MOUNT, reason: 'В смете крепление «Гарпун».' }]
  expect(otherMount(design, { mount }, { warnings } as ClientSelection)).toBe('')
})

test('what people have named stands in the sheet as text', () => {
  // The quotes, the angle brackets and the ampersand would each change the markup if they went in
  // as they are. Four fields carry this name, and it is expected five times, so the document
  // repeats one of them.
  const name = `<img src=x onerror="alert('1')"> & Ко`
  const html = sheetHtml({
    title: name,
    company: name,
    accent: '#126ee8;"><script>',
    date: new Date(),
    view: '',
    plan: '<svg></svg>',
    specification: [['Светильник', name]],
    warning: name,
  })
  expect(html).not.toMatch(/<(?:img|script)/)
  expect(html.match(/&lt;img src=x/g)).toHaveLength(5)
  // An empty view puts this sentence in the picture's place.
  expect(html).toContain('3D-визуализация ещё не готова.')
})
