/*
 * Has room-sheet.html, served from the folder given as argument, work out its neutral light, and
 * saves the result as JSON. It then prints what the page's own comparison returns.
 */
import { launch } from './rig.mjs'
import { readFile } from 'node:fs/promises'
import { writeFileSync } from 'node:fs'
const b = await launch(true), page = await b.newPage()
page.on('pageerror', (e) => console.log(e.message)); page.on('console', (e) => console.log(e.text().slice(0, 300)))
await page.route('http://rooms.test/**', (r) => r.fulfill({ path: process.argv[2] + new URL(r.request().url()).pathname }))
await page.goto('http://rooms.test/room-sheet.html')
/**
 * The result crosses from the page to Node by value, so it has to be plain data.
 */
const light = await page.evaluate(async () => (await window.neutralLight()).workOutLight())
writeFileSync('/tmp/first/mine/src/scene/neutral-light.json', JSON.stringify(light, null, 2) + '\n')
console.log(await page.evaluate(async () => (await window.neutralLight()).compareLight()))
await b.close(); process.exit(0)
