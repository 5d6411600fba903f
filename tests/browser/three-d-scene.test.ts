// The scene of the project editor, as a phone shows it over the estimate: it draws only when something has
// changed, leaves nothing behind, and a finger can do everything.

import type { CDPSession, Frame, Page } from 'playwright-core'
import { beforeAll, expect, test } from 'vitest'
import { projectPoint, viewOf } from '../../src/core/camera-solve/projection.ts'
import type { Point3 } from '../../src/core/catalog-model/types.ts'
import type { ProjectItem } from '../../src/core/furniture-shapes/types.ts'
import type { PlanPoint } from '../../src/core/room-spec/types.ts'
import type { ThreeDProject } from '../../src/core/three-d-project/types.ts'
import { cameraPreset } from '../../src/pages/three-d/scene/presets.ts'
import { countFrames, makeSmallAgain, stillness, tapTwice } from './drawn-room.ts'
import { editorIn } from './editor-page.ts'
import { openPage, signIn, useSite } from './site.ts'

const site = useSite()
/** Header and drawer leave a scene of 320 × 256. */
const SCREEN = { viewport: { width: 320, height: 400 }, hasTouch: true, isMobile: true }
/**
 * In pixels of the page: 48 above the scene and 400 − 48 − 256 = 96 below it. Every finger and
 * mouse position here is reckoned from these numbers, so they have to follow a change of the
 * layout.
 */
const SCENE = { left: 0, top: 48, width: 320, height: 256 }
const PROJECTS = '/api/admin/three-d-projects?module=demo-taliven-nord'

/**
 * All tests share these and run in order: what one of them moves or chooses stays so for the next.
 * As placeOf knows the general view only, a test that turns the camera presses reset-camera before
 * positions are needed again.
 */
let page: Page
let frame: Frame
let fingers: CDPSession
let errors: string[]
/**
 * The project as the service answered it at the start. Its furniture does not follow later moves;
 * standsAt reads where a piece is now.
 */
let project: ThreeDProject

// A first frame costs seconds without a graphics card: one page serves the whole file.
beforeAll(async () => {
  const opened = await openPage(site, site.blank, SCREEN)
  ;({ page, errors } = opened)
  await signIn(site, opened.context, 'owner')
  const answer = await page.request.get(`${site.web}${PROJECTS}`)
  ;[project] = (await answer.json()).projects
  // Comes before the address is opened, so that the counting is in place when the editor starts to
  // draw.
  await countFrames(page)
  await page.goto(`${site.web}/estimate.html?threeD=1&project=${project.id}`)
  frame = await editorIn(page)
  // Playwright's own touchscreen can only tap. Drags, cancelled touches and a second finger have
  // to be sent through the browser's protocol.
  fingers = await opened.context.newCDPSession(page)
  await frame.locator('#project-status', { hasText: 'Открыт' }).waitFor({ state: 'attached' })
  await stillness(frame)
})

/** What the scene tells of its last frame and of the graphics memory. */
const figures = () =>
  frame.evaluate(() => {
    // The canvas carries its figures as text in data attributes. The time is dropped, and the
    // others become numbers that can be compared.
    const { ms, ...counts } = document.querySelector('canvas')?.dataset ?? {}
    return Object.fromEntries(Object.entries(counts).map(([name, value]) => [name, Number(value)]))
  })

/**
 * Reckons the camera with the editor's own functions instead of asking the page. It holds only
 * while the page shows the untouched general view at 320 × 256.
 */
const general = () =>
  viewOf(
    cameraPreset('general', { room: project, aspect: SCENE.width / SCENE.height }),
    SCENE.width / SCENE.height,
  )

type Place = { x: number; y: number }

/** Where the general view shows this point of the room, on the screen. */
function placeOf(point: Point3): Place {
  // The projection runs from −1 to 1 with y upwards, the screen downwards from its top. The point
  // (0, 0) comes to 160, 176 and the point (1, 1) to 320, 48.
  const { x, y } = projectPoint(general(), point)
  return {
    x: SCENE.left + ((x + 1) / 2) * SCENE.width,
    y: SCENE.top + ((1 - y) / 2) * SCENE.height,
  }
}

const isBackground = ({ x, y }: Place) =>
  frame.evaluate(
    ([left, top]) => {
      const canvas = document.querySelector('canvas') as HTMLCanvasElement
      // The pixels are read from a flat copy, since a canvas that draws in 3D gives out no 2D
      // context of its own. Positions count from the corner of the scene, hence the subtraction
      // below.
      const copy = new OffscreenCanvas(canvas.width, canvas.height).getContext('2d')
      copy?.drawImage(canvas, 0, 0)
      const [red, green, blue] = copy?.getImageData(left, top, 1, 1).data ?? []
      return red === 0xe8 && green === 0xed && blue === 0xf2
    },
    [Math.round(x - SCENE.left), Math.round(y - SCENE.top)] as const,
  )

test('five changes in one turn draw one frame, an idle page and a new name none', async () => {
  const before = await stillness(frame)
  // All five events are sent within one call, so the page cannot draw between them. An editor that
  // drew at each event would be four frames ahead.
  await frame.evaluate(() => {
    const finish = document.getElementById('ceiling-material') as HTMLSelectElement
    for (const value of ['matte', 'glossy', 'satin', 'matte', 'glossy']) {
      finish.value = value
      finish.dispatchEvent(new Event('input'))
    }
  })
  expect(await stillness(frame)).toBe(before + 1)
  await frame.evaluate(() => {
    const name = document.getElementById('project-name') as HTMLInputElement
    name.value = 'Зал'
    name.dispatchEvent(new Event('input'))
  })
  expect(await stillness(frame)).toBe(before + 1)
})

test('the corners of the room stand where the plan has them', async () => {
  const corners = project.contour.map(({ x, z }) => placeOf({ x, y: 0, z }))
  const middle = { x: SCENE.width / 2, y: SCENE.top + SCENE.height / 2 }
  // No wall hides the corners nearest to the camera.
  const nearest = corners.toSorted((one, other) => other.y - one.y).slice(0, 2)
  // Goes from the middle of the picture through each corner: 3 px before it there has to be floor,
  // 1.5 px behind it background. The corner may therefore be off by very little.
  for (const { x, y } of nearest) {
    const length = Math.hypot(x - middle.x, y - middle.y)
    const beyond = (pixels: number) => ({
      x: x + ((x - middle.x) / length) * pixels,
      y: y + ((y - middle.y) / length) * pixels,
    })
    expect([await isBackground(beyond(-3)), await isBackground(beyond(1.5))]).toEqual([false, true])
  }
})

// ---- Fingers ----

type Change = 'touchStart' | 'touchMove' | 'touchEnd' | 'touchCancel'
/**
 * The list holds all fingers that are on the screen at that moment, not just the one that moved.
 * An end or a cancel is sent with an empty list.
 */
const touch = (type: Change, ...touchPoints: object[]) =>
  fingers.send('Input.dispatchTouchEvent', { type, touchPoints: touchPoints as [] })

/**
 * The row is found by its number, so the list in the panel has to keep the order in which the
 * project was loaded.
 */
const itemText = (id: string) =>
  frame.evaluate(
    (index) => document.querySelectorAll('#obstacle-list .three-d-row-text')[index]?.textContent,
    project.obstacles.findIndex((item) => item.id === id),
  )

const cameraHeight = () => frame.locator('#photo-camera-height-value').textContent()

/**
 * Rows read like "1.2 × 0.5 × 2.4 м · X 1.9, Z 0"; the part behind the dot is the place, here "X
 * 1.9, Z 0".
 */
const place = (text: string | undefined | null) => text?.split(' · ')[1]

/**
 * Takes the two numbers out of that text: "X 1.9, Z 0" becomes x 1.9 and z 0. The precision is
 * that of the panel, not of the scene.
 */
async function standsAt({ id }: ProjectItem) {
  const [x = 0, z = 0] =
    place(await itemText(id))
      ?.match(/[\d.]+/g)
      ?.map(Number) ?? []
  return { x, z }
}

/**
 * Fails with the name of the missing piece, so that a changed demo room is not mistaken for a
 * broken scene.
 */
const itemOf = (type: ProjectItem['type']) => {
  const item = project.obstacles.find((one) => one.type === type)
  if (!item) throw new Error(`The demo room has lost its ${type}.`)
  return item
}

/**
 * Goes by way of the halfway point, as a hand would, and returns when the scene has come to rest.
 * Ended with touchCancel, a pull still chooses the piece it began on but leaves it in place; many
 * tests choose their piece that way.
 */
async function pull(from: Place, end: Change, to = { x: from.x + 20, y: from.y + 8 }) {
  await touch('touchStart', from)
  await touch('touchMove', { x: (from.x + to.x) / 2, y: (from.y + to.y) / 2 })
  await touch('touchMove', to)
  await touch(end)
  await stillness(frame)
}

test('what the device takes for a palm moves no furniture', async () => {
  const chair = itemOf('armchair')
  const before = place(await itemText(chair.id))
  await pull(placeOf({ x: chair.x, y: 0.4, z: chair.z }), 'touchCancel')
  await pull(placeOf({ x: chair.x + 0.8, y: 0, z: chair.z }), 'touchCancel') // pulls one of its arrows
  // The next finger turns the camera, instead of pulling on.
  await pull({ x: SCENE.left + 20, y: SCENE.top + 20 }, 'touchEnd')
  expect(place(await itemText(chair.id))).toBe(before)
  // The last pull has turned the camera, and the next test aims by the general view.
  await frame.locator('#reset-camera').click()
})

test.each([
  ['just outside its ring', 'coffee_table', 'sofa', { x: -0.9, y: 0.4, z: 0 }, 'Диван'],
  [
    'where its ring is not drawn',
    'sofa',
    'coffee_table',
    { x: 0, y: 0.45, z: 0.25 },
    'Журнальный стол',
  ],
  ['just outside its arrow', 'coffee_table', 'sofa', { x: -0.2, y: 0, z: -0.05 }, 'Диван'],
] as const)(
  'a finger beside the chosen piece means what lies %s',
  async (where, chosen, other, at, name) => {
    // Every pull in this test is cancelled, so both pieces still stand where the loaded project
    // has them.
    const [moved, { x, z }] = [itemOf(chosen), itemOf(other)]
    // Sends the event straight to the button, which need not be visible or uncovered for that.
    const press = (id: string) => frame.locator(`#${id}`).dispatchEvent('click')
    await pull(placeOf({ x: moved.x, y: 0.4, z: moved.z }), 'touchCancel')
    if (where.includes('ring')) await press('transform-rotate')
    await stillness(frame)
    // The offset is in metres from the middle of the other piece, and picks a spot that lies
    // beside the handles of the chosen one.
    await pull(placeOf({ x: x + at.x, y: at.y, z: z + at.z }), 'touchCancel')
    await press('transform-translate')
    expect(await frame.locator('#object-editor-title').textContent()).toBe(name)
  },
)

test('a finger on an arrow of the chosen piece moves that one, though another piece lies behind the arrow', async () => {
  const [table, sofa] = [itemOf('coffee_table'), itemOf('sofa')]
  const before = await Promise.all([table, sofa].map(standsAt))
  await pull(placeOf({ x: table.x, y: 0.4, z: table.z }), 'touchCancel')
  // A point on the floor 0.9 m from the middle of the table along Z, where its arrow is and the
  // sofa lies behind it.
  const arrow = placeOf({ x: table.x, y: 0, z: table.z + 0.9 })
  await pull(arrow, 'touchEnd', { x: arrow.x + 6, y: arrow.y - 4 })
  const after = await Promise.all([table, sofa].map(standsAt))
  // Both halves are needed: the table has to move, and the sofa must not have been taken in its
  // place.
  expect(after[0]).not.toEqual(before[0])
  expect(after[1]).toEqual(before[1])
})

test('a finger on the chosen piece moves it freely, though an arrow lies over it there', async () => {
  const chair = itemOf('armchair')
  const from = placeOf({ x: chair.x + 0.25, y: 0, z: chair.z })
  await pull(from, 'touchCancel') // This press chooses the chair, which then has its arrows.
  // The way leads 0.5 m back along X and 0.35 m on along Z. A pull bound to an arrow would change
  // only one of them, so the limits of 0.3 and 0.2 below tell the two apart and leave room for
  // rounding.
  await pull(from, 'touchEnd', placeOf({ x: chair.x - 0.25, y: 0, z: chair.z + 0.35 }))
  const { x, z } = await standsAt(chair)
  expect(x).toBeLessThan(chair.x - 0.3)
  expect(z).toBeGreaterThan(chair.z + 0.2)
})

test('the mouse moves the chosen piece freely beside an arrow, and along the arrow on it', async () => {
  const chair = itemOf('armchair')
  const drag = async (from: Place, way: Place) => {
    await page.mouse.move(from.x, from.y)
    await page.mouse.down()
    await page.mouse.move(from.x + way.x / 2, from.y + way.y / 2)
    await page.mouse.move(from.x + way.x, from.y + way.y)
    await page.mouse.up()
    await stillness(frame)
    return standsAt(chair)
  }
  // A spot on the chair away from its arrows. It is reckoned from the present place, because the
  // chair has been moved since the project was loaded.
  const back = ({ x, z }: PlanPoint) => placeOf({ x: x + 0.35, y: 0.5, z: z - 0.2 })
  // After this drag the chair is surely the chosen piece; the next one is the drag that is tested.
  const chosen = await drag(back(await standsAt(chair)), { x: 4, y: -8 })
  const moved = await drag(back(chosen), { x: 4, y: -8 })
  expect([moved.x !== chosen.x, moved.z !== chosen.z]).toEqual([true, true])
  // The spot lies on the arrow along X, 0.7 m from the middle. The mouse goes up as far as it goes
  // left, yet Z has to stay as it was.
  const pulled = await drag(placeOf({ ...moved, x: moved.x + 0.7, y: 0 }), { x: -8, y: -8 })
  expect([pulled.x !== moved.x, pulled.z !== moved.z]).toEqual([true, false])
})

test('a finger that comes down a little beside the ring still turns the piece', async () => {
  const chair = await standsAt(itemOf('armchair'))
  const angle = () => frame.locator('#edit-obstacle-rotation').inputValue()
  const press = (id: string) => frame.locator(`#${id}`).dispatchEvent('click')
  await pull(placeOf({ ...chair, y: 0.4 }), 'touchCancel') // This press chooses the chair.
  await press('transform-rotate')
  await stillness(frame)
  const before = await angle()
  const { x, y } = placeOf({ ...chair, y: 0 })
  const beside = { x, y: y + 36 } // The ring itself passes some 25 px below the middle.
  // 36 px below the middle is some 11 px outside the ring. The finger then goes sideways, which
  // along the lower edge of the ring means turning.
  await pull(beside, 'touchEnd', { x: x + 8, y: beside.y })
  expect(await angle()).not.toBe(before)
  await press('transform-translate')
})

test('a finger drags furniture, and a second one gives the gesture to the camera', async () => {
  const sofa = itemOf('sofa')
  const { x, y } = placeOf({ x: sofa.x, y: 0.4, z: sofa.z })
  const before = place(await itemText(sofa.id))
  const height = await cameraHeight()
  const second = { x: x + 60, y, id: 1 }

  // The identifiers let the browser follow each finger through the events; without them the second
  // could not be told from the first.
  await touch('touchStart', { x, y, id: 0 })
  await touch('touchMove', { x: x - 20, y: y - 20, id: 0 })
  await touch('touchStart', { x: x - 20, y: y - 20, id: 0 }, second)
  // The fingers go apart from 80 to 160 px across, which moves the camera. The sofa, already
  // pulled by 20 px, must return to where the first finger found it.
  await touch('touchMove', { x: x - 60, y: y - 20, id: 0 }, { ...second, x: x + 100 })
  await touch('touchEnd')
  await stillness(frame)
  expect(place(await itemText(sofa.id))).toBe(before)
  expect(await cameraHeight()).not.toBe(height)

  // With the general view back, the same spot on the screen meets the sofa again and the height
  // can be compared with the first one.
  await frame.locator('#reset-camera').click()
  await touch('touchStart', { x, y })
  await touch('touchMove', { x: x - 10, y: y - 10 })
  await touch('touchMove', { x: x - 20, y: y - 20 })
  await touch('touchEnd')
  await stillness(frame)
  const moved = place(await itemText(sofa.id))
  expect(moved).not.toBe(before)
  // One finger on the furniture leaves the camera alone.
  expect(await cameraHeight()).toBe(height)
  expect(await frame.locator('#object-status').textContent()).toBe('')

  await touch('touchStart', { x: x - 20, y: y - 20 })
  await touch('touchMove', { x: x - 20, y: y - 30 })
  // Ends just below the upper edge of the scene, far behind the wall. The sofa still moves, but
  // only until it touches the wall, and the panel says so.
  await touch('touchMove', { x: x - 20, y: SCENE.top + 5 })
  await touch('touchEnd')
  await stillness(frame)
  expect(place(await itemText(sofa.id))).not.toBe(moved)
  expect(await frame.locator('#object-status').textContent()).toBe('Предмет остановлен у стены.')
})

test('a double tap turns the camera about that place', async () => {
  const centre = { x: SCENE.width / 2, y: SCENE.top + SCENE.height / 2 }
  // The corner that is lowest on the screen is the one nearest to the camera, which no wall hides.
  const [corner] = project.contour
    .map(({ x, z }) => placeOf({ x, y: 0, z }))
    .toSorted((one, other) => other.y - one.y)
  if (!corner) throw new Error('The demo room has no corners.')
  const below = { x: centre.x, y: centre.y + 12 }
  expect(await isBackground(below)).toBe(false)
  // Aims 4 px above the corner, to hit the floor and not the background beside it.
  await tapTwice(fingers, { x: corner.x, y: corner.y - 4 })
  await stillness(frame)
  // The corner has come to the middle of the picture, so 12 px below it the room has ended. Before
  // the taps the same spot showed the room.
  expect(await isBackground(below)).toBe(true)
  await frame.locator('#reset-camera').click()
})

test('the ceiling stays in the picture when the drawer or the phone gives it another shape', async () => {
  const lens = () => frame.locator('#photo-camera-fov-value').textContent()
  const show = async () => {
    await frame.locator('#ceiling-view').click()
    await stillness(frame)
    return lens()
  }
  const aroundScene = () =>
    frame.locator('#three-d-scene').evaluate((scene) => getComputedStyle(scene).boxShadow)
  const before = await show()
  await page.setViewportSize({ width: 320, height: 700 })
  // The view is fitted some time after the window has changed, so the value is asked for until it
  // differs.
  await expect.poll(lens).not.toBe(before)
  await stillness(frame)
  // The left side is read before the button is pressed. The view that followed the window by
  // itself has to equal the one that a fresh press gives.
  expect(await lens()).toBe(await show())
  // A narrow picture shows all lamps from below the floor only; from farther below, the light space around the room, too.
  expect(await aroundScene()).toMatch(/^rgb/)
  for (let turn = 0; turn < 5; turn += 1)
    await frame.locator('canvas').dispatchEvent('wheel', { deltaY: 200 })
  await expect.poll(aroundScene).toBe('none')
  await show()
  await page.setViewportSize(SCREEN.viewport)
  await expect.poll(lens).toBe(before)
  // From inside, no light space surrounds the room: the page beside the scene is darker.
  expect(await aroundScene()).toMatch(/^rgb/)
  await frame.locator('#reset-camera').click()
  await expect.poll(aroundScene).toBe('none')
})

/** How much of the picture's width or height the room takes; 1: it is cut off. */
const shareOfRoom = () =>
  frame.evaluate(() => {
    const canvas = document.querySelector('canvas') as HTMLCanvasElement
    const { width, height } = canvas
    const copy = new OffscreenCanvas(width, height).getContext('2d')
    copy?.drawImage(canvas, 0, 0)
    const { data = [] } = copy?.getImageData(0, 0, width, height) ?? {}
    // For each pixel of the room, its distance from the middle as a part of half the picture. In a
    // picture 320 wide the outermost column gives 1 − 1/320, about 0.997, so a result below 0.99
    // means that background is left at the edge.
    const shares = Array.from({ length: width * height }, (_, pixel) => {
      if (data[4 * pixel] === 0xe8 && data[4 * pixel + 2] === 0xf2) return 0
      const [x, y] = [(pixel % width) + 0.5, Math.floor(pixel / width) + 0.5]
      return Math.max(Math.abs((2 * x) / width - 1), Math.abs((2 * y) / height - 1))
    })
    // Some 80,000 values are too many to be handed to Math.max as arguments in one call; they are
    // compared in pairs.
    return shares.reduce((one, other) => Math.max(one, other))
  })

const slide = (id: string, value: string) =>
  frame.locator(`#${id}`).evaluate((slider: HTMLInputElement, to) => {
    slider.value = to
    // Setting a value by script sends no event, so the editor would not notice the slider. The
    // event bubbles, to reach listeners farther up as well.
    slider.dispatchEvent(new Event('input', { bubbles: true }))
  }, value)

/**
 * Comes nearer while the drawer is open: there the whole room is seen from farther away than beside the shut drawer,
 * for which this is still far enough.
 */
async function comeNearBesideDrawer() {
  const drawerHandle = frame.locator('#editor-panel-toggle')
  await drawerHandle.click()
  await stillness(frame)
  for (let turn = 0; turn < 2; turn += 1)
    await frame.locator('canvas').dispatchEvent('wheel', { deltaY: -200 })
  await stillness(frame)
  await drawerHandle.click()
}

test.each([
  ['a finger', () => pull({ x: 20, y: 70 }, 'touchEnd', { x: 120, y: 76 }), true],
  ['a hand that came near beside it', () => comeNearBesideDrawer(), false],
  ['the slider of the height', () => slide('photo-camera-height', '3'), false],
  ['the slider of the lens', () => slide('photo-camera-fov', '60'), false],
])('the general view, changed by %s, beside the open drawer', async (_name, change, isFitted) => {
  // Toggles the drawer, which is shut when the test begins: the first call opens it and the next
  // one shuts it. The height of the camera stands for the whole view.
  const moveDrawer = async () => {
    await frame.locator('#editor-panel-toggle').click()
    await stillness(frame)
    return cameraHeight()
  }
  await change()
  await stillness(frame)
  const shut = await cameraHeight()
  // The second round shows that opening and shutting adds nothing up: the camera comes back to
  // exactly the same height.
  for (const _ of ['once', 'and once more']) {
    const opened = await moveDrawer()
    // A view that a finger has only turned is still fitted to the scene and changes with the
    // drawer. One whose distance, height or lens was chosen by hand stays as it is.
    expect(opened !== shut).toBe(isFitted)
    // The whole room is in the picture and still fills a good part of it: it is neither cut off at
    // 0.99 nor lost below 0.6.
    if (isFitted) expect(await shareOfRoom()).toSatisfy((share) => share > 0.6 && share < 0.99)
    expect(await moveDrawer()).toBe(shut)
  }
  await frame.locator('#reset-camera').click()
})

test('two fingers on the room make an enlarged page small again', async () => {
  await makeSmallAgain(page, { x: 160, y: 280 })
  await frame.locator('#reset-camera').click()
})

test('a walk goes on as long as a button or a key is held', async () => {
  /** Waits for several frames: a room that is drawn once for a press never has them. */
  const goesOn = async () => {
    const before = (await figures()).frames ?? 0
    await expect.poll(async () => (await figures()).frames).toBeGreaterThan(before + 2)
  }
  // The panel writes a decimal comma: "1,5 м" becomes "1.5 м", and parseFloat stops at the unit.
  // Text without a number gives NaN, which is below no limit, so the poll goes on.
  const height = async () => {
    const shown = await frame.locator('#walk-height-value').textContent()
    return Number.parseFloat(shown?.replace(',', '.') ?? '')
  }
  await frame.locator('#walk-view').click()
  await stillness(frame)
  // The box is measured from the corner of the page, not of the frame, and so can serve for a
  // finger as it is. Ten pixels inwards is on the button.
  const button = await frame.locator('[data-walk-height="down"]').boundingBox()
  await touch('touchStart', { x: (button?.x ?? 0) + 10, y: (button?.y ?? 0) + 10 })
  await goesOn()
  await expect.poll(height).toBeLessThan(1.5)
  await touch('touchEnd')
  // Comes to an end only if the walk stops with the finger lifted; otherwise frames would go on
  // being drawn.
  await stillness(frame)

  await page.keyboard.down('w')
  await goesOn()
  await page.keyboard.up('w')
  await stillness(frame)
  await page.keyboard.press('Escape')
  expect(await frame.locator('#walk-view').getAttribute('aria-pressed')).toBe('false')

  // Leaving by the button has to give the focus back to the button that began the walk, for
  // whoever works with the keyboard.
  await frame.locator('#walk-view').click()
  await frame.getByRole('button', { name: 'Выйти из прогулки' }).click()
  expect(await frame.locator(':focus').getAttribute('id')).toBe('walk-view')
})

test('fifty switches of the project leave nothing on the graphics card', async () => {
  // Without a listener Playwright would dismiss each question of the page and thereby refuse the
  // switch. This one stays for the tests that follow.
  page.on('dialog', (question) => void question.accept())
  // Each time there are two switches, to a new project and back, so 25 times make the fifty.
  const switchProject = async (times: number) => {
    await frame.evaluate(
      async ([id, count]) => {
        const list = document.getElementById('project-select') as HTMLSelectElement
        for (let time = 1; time <= count; time += 1) {
          document.getElementById('new-project')?.click()
          list.value = id
          list.dispatchEvent(new Event('change'))
          // Lets the page draw after every fifth time. Some rooms thus reach the graphics card,
          // while others are replaced before they were ever drawn.
          if (time % 5 === 0) await new Promise(requestAnimationFrame)
        }
      },
      [project.id, times] as const,
    )
    await stillness(frame)
    // The number of frames grows with every picture and is left out; what remains has to be the
    // same before and after.
    const { frames, ...held } = await figures()
    return held
  }
  // One switch comes first, so that what is loaded once and then kept is already counted. The
  // check of the geometries makes sure that there are figures to compare at all.
  const before = await switchProject(1)
  expect(before.geometries).toBeGreaterThan(20)
  expect(await switchProject(25)).toEqual(before)
  expect(errors).toEqual([])
})

const isDrawerOpen = () => frame.locator('#editor-panel-toggle').getAttribute('aria-expanded')

test('a piece that is grabbed while the view still glides comes back to where the hand brings it back', async () => {
  const chair = itemOf('armchair')
  const before = await standsAt(chair)
  // A short pull beside the furniture sets the view gliding. No wait for stillness follows, as the
  // chair has to be grabbed while the view is still moving.
  await page.mouse.move(SCENE.left + 20, SCENE.top + 20)
  await page.mouse.down()
  await page.mouse.move(SCENE.left + 26, SCENE.top + 20)
  await page.mouse.up()
  const { x, y } = placeOf({ ...before, y: 0.4 })
  await page.mouse.move(x, y)
  await page.mouse.down()
  const frames = async () => (await figures()).frames ?? 0
  // There and back: the mouse ends where it took hold. Waiting for a frame after each move makes
  // the scene deal with both, instead of seeing only the last.
  for (const aside of [12, 0]) {
    const drawn = await frames()
    await page.mouse.move(x + aside, y)
    await expect.poll(frames).toBeGreaterThan(drawn)
  }
  await page.mouse.up()
  await stillness(frame)
  const after = await standsAt(chair)
  // The panel rounds the place, so a difference of 0.01 along one axis is allowed.
  expect(Math.hypot(after.x - before.x, after.z - before.z)).toBeLessThan(0.011)
  await frame.locator('#reset-camera').click()
})

test('what stands typed counts before the piece is moved; what does not fit stays typed, and is told', async () => {
  const chair = itemOf('armchair')
  const width = frame.locator('#edit-obstacle-width')
  // Gives the width in the row and the width in the field after a small move. The first is what
  // the piece really has, the second is what stands typed.
  const move = async () => {
    const { x, z } = await standsAt(chair)
    const from = placeOf({ x: x + 0.35, y: 0.5, z: z - 0.2 })
    await pull(from, 'touchEnd', { x: from.x - 8, y: from.y - 6 })
    return [(await itemText(chair.id))?.match(/[\d.]+/)?.[0], await width.inputValue()]
  }
  await move() // The first pull chooses the chair.
  // Set without an event, so the editor has not heard of the 0.9. It has to look into the form
  // itself when the finger takes hold of the chair.
  await width.evaluate((field: HTMLInputElement) => {
    field.value = '0.9'
  })
  expect(await move()).toEqual(['0.9', '0.9'])
  await width.evaluate((field: HTMLInputElement) => {
    field.value = '9'
  })
  // A refused width does not hold the chair back: it moves with its old 0.9 m, the 9 stays in the
  // field, and the second move tells of it again.
  for (const _ of ['once', 'and once more']) {
    const place = await standsAt(chair)
    expect(await move()).toEqual(['0.9', '9'])
    expect(await standsAt(chair)).not.toEqual(place)
    expect(await frame.locator('#object-status').textContent()).toContain('внутри контура комнаты')
  }
  // Takes the refused 9 out of the form, or it would be told again in the next test.
  await frame.locator('#cancel-obstacle-edit').dispatchEvent('click')
})

test.each([
  ['an arrow', 'transform-translate', { x: 0.8, y: 0, z: 0 }, { x: 0, y: 0 }],
  ['the ring', 'transform-rotate', { x: 0, y: 0, z: 0 }, { x: 0, y: 36 }],
])(
  'what stands typed is added once to the way of a finger on %s, and there and back is no way',
  async (_name, mode, { x, y, z }, aside) => {
    const chair = await standsAt(itemOf('armchair'))
    const press = (id: string) => frame.locator(`#${id}`).dispatchEvent('click')
    await pull(placeOf({ ...chair, y: 0.4 }), 'touchCancel') // This press chooses the chair.
    await press(mode)
    await stillness(frame)
    // Place, angle and sizes all differ from what the chair has, and together they still fit into
    // the room.
    const typed = { x: chair.x - 0.3, z: chair.z - 0.2, rotation: 30, width: 0.7, height: 1 }
    const fields = Object.entries(typed).map(([name, value]) => {
      return [frame.locator(`#edit-obstacle-${name}`), value] as const
    })
    // No event is sent here either: the typed values are first noticed when the finger comes down.
    for (const [field, value] of fields)
      await field.evaluate((input: HTMLInputElement, text) => {
        input.value = text
      }, value.toFixed(2))
    // The handles are still drawn around the old place, so the finger aims there and not at the
    // typed one.
    const place = placeOf({ x: chair.x + x, y, z: chair.z + z })
    const from = { x: place.x + aside.x, y: place.y + aside.y }
    await touch('touchStart', from)
    // Ends where it began, so only the typed values may remain. Were they added at every move, X
    // would be 0.9 m off after three moves instead of 0.3 m.
    for (const way of [6, 12, 0]) {
      await touch('touchMove', { x: from.x + way, y: from.y })
      await stillness(frame)
    }
    await touch('touchEnd')
    await stillness(frame)
    for (const [field, value] of fields)
      expect(Number(await field.inputValue())).toBeCloseTo(value, 2)
    await press('transform-translate')
  },
)

test('a double click on furniture over a shut drawer turns the view, and opens nothing under the mouse', async () => {
  // The button toggles, so it is pressed only if an earlier test has left the drawer open.
  if ((await isDrawerOpen()) === 'true') await frame.locator('#editor-panel-toggle').click()
  await frame.locator('#reset-camera').click()
  await stillness(frame)
  // Notes the kind of element under each press. The listener remains on the window, which is why
  // the next test keeps its notes under another name.
  await frame.evaluate(() => {
    document.body.dataset.pressed = ''
    window.addEventListener('pointerdown', ({ target }) => {
      document.body.dataset.pressed += `${(target as Element).tagName} `
    })
  })
  const { x, y } = placeOf({ ...(await standsAt(itemOf('sofa'))), y: 0.4 })
  await page.mouse.dblclick(x, y)
  await expect.poll(isDrawerOpen).toBe('true')
  // Both presses met the canvas. Had the drawer opened after the first, the second would have
  // landed on one of its elements.
  expect(await frame.locator('body').getAttribute('data-pressed')).toBe('CANVAS CANVAS ')
  await frame.locator('#editor-panel-toggle').click()
  await frame.locator('#reset-camera').click()
  await stillness(frame)
})

test('two quick taps on furniture reach the room, not the drawer that opens for it', async () => {
  const spot = placeOf({ ...(await standsAt(itemOf('armchair'))), y: 0.4 })
  await frame.evaluate(() => {
    document.body.dataset.touched = ''
    window.addEventListener('pointerdown', ({ target }) => {
      document.body.dataset.touched += `${(target as Element).tagName} `
    })
  })
  await tapTwice(fingers, spot)
  // The title shows that the taps have chosen the chair; only then are the notes of what they
  // touched read.
  await frame.locator('#object-editor-title', { hasText: 'Кресло' }).waitFor()
  expect(await frame.locator('body').getAttribute('data-touched')).toBe('CANVAS CANVAS ')
})
