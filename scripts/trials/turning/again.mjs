/*
 * Turns the viewer by touch in three situations: repeated gestures, during a recorded walk, and
 * after that recording is cancelled. For each it prints the width and time of every picture, to
 * show how picture size and cost change.
 */
import { launch, info, open, still, reset, seen } from './lib.mjs'
const browser = await launch()
const page = await open(browser, info(process.argv[2] ?? 'mine'), { dsf: 2 })
const cdp = await page.context().newCDPSession(page)
const touch = (type, ...p) => cdp.send('Input.dispatchTouchEvent', { type, touchPoints: p.map(([x, y], id) => ({ x, y, id })) })
/**
 * The finger moves 3 pixels at a time and turns back past 50 or 350. Each move is awaited, so the
 * browser's replies set the pace.
 */
const turn = async (ms) => { let x = 60, dx = 3; await touch('touchStart', [x, 200]); const end = Date.now() + ms; while (Date.now() < end) { x += dx; if (x > 350 || x < 50) dx = -dx; await touch('touchMove', [x, 200]) } await touch('touchEnd') }
/**
 * A picture 824 wide with one mirror and 16.4 ms prints as 824m1:16; the m part is dropped when
 * there are no mirrors.
 */
const ws = async () => (await seen(page)).pictures.map((p) => `${p.w}${p.mirrors ? 'm' + p.mirrors : ''}:${Math.round(p.ms)}`).join(' ')
for (let i = 0; i < 3; i++) { await reset(page, false); await turn(2500); await still(page); console.log('gesture', i, await ws()) }
await page.getByRole('button', { name: 'Мой выбор', exact: true }).tap()
// Notes the canvas size at the moment recording asks for its stream, so it has to be in place
// before the record button is tapped.
await page.evaluate(() => { const { captureStream } = HTMLCanvasElement.prototype; HTMLCanvasElement.prototype.captureStream = function (...a) { window.copySize = [this.width, this.height]; return captureStream.apply(this, a) } })
await reset(page, false)
await turn(600)
await page.getByRole('button', { name: 'Записать прогулку' }).tap()
await page.waitForTimeout(5000)
console.log('recorded', await ws(), await page.evaluate(() => window.copySize))
await page.getByRole('button', { name: 'Отменить запись' }).tap()
await still(page); await reset(page, false)
await turn(600); await still(page); console.log('after', await ws())
await browser.close()
