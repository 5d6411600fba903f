/*
 * Checks in a browser where the focus goes, and whether the page beneath can be reached, while
 * layers cover it and close again. Vite bundles the layer code in memory as a script that sets the
 * global `layers`, and each test calls it from within a small page of its own. The page's content
 * has to be set before the script is added, as `setContent` replaces the document.
 */
import { join } from 'node:path'
import { build, type Rollup } from 'vite'
import { expect, test } from 'vitest'
import type * as layer from '../../src/widgets/layer.ts'
import { openPage, useSite } from './site.ts'

declare global {
  /** `widgets/layer.ts`, as this file loads it into its page. */
  var layers: typeof layer
}

const site = useSite()

/** Builds `widgets/layer.ts` alone, since no page has three layers yet. */
async function bundleLayers() {
  const entry = join(import.meta.dirname, '../../src/widgets/layer.ts')
  const lib = { entry, name: 'layers', formats: ['iife' as const] }
  const options = { configFile: false as const, logLevel: 'warn' as const }
  // With `lib` and without watching, Vite gives a list with one output per format. There is one
  // format here, so the first chunk of the first output is the whole script.
  const result = await build({ ...options, build: { lib, write: false } })
  return (result as Rollup.RollupOutput[])[0]?.output[0].code ?? ''
}

test('of several layers only the topmost is in reach, in whichever order they close', async () => {
  const { page, errors } = await openPage(site, `${site.web}/selftest.html`)
  await page.setContent('<main><button id="opener"></button></main>')
  await page.addScriptTag({ content: await bundleLayers() })
  await page.evaluate(() => {
    const add = (id: string, tag: 'div' | 'dialog') => {
      const element = document.createElement(tag)
      element.innerHTML = `<button id="${id}"></button>`
      return element
    }
    const { coverPage, openDialog } = layers
    document.getElementById('opener')?.focus()
    // The callback names the constant that is being set. That works because it runs only later,
    // when the layer is asked to close.
    const closeEditor = coverPage(add('editor', 'div'), () => closeEditor())
    document.getElementById('editor')?.focus()
    const closeMarkup = coverPage(add('markup', 'div'), () => closeMarkup())
    const question = add('question', 'dialog') as HTMLDialogElement
    const closeQuestion = openDialog(question, () => closeQuestion())
    // The service may take the editor away while somebody still reads the question.
    question.addEventListener('click', closeEditor)
  })
  const focused = () => page.evaluate(() => document.activeElement?.id)
  const isPageInReach = () => page.evaluate(() => !document.querySelector('main')?.inert)

  expect(await focused()).toBe('question')
  // Enter clicks the focused button and the click bubbles up to the dialog, which closes the
  // editor, the lowest of the three. The question has to keep the focus, and `main` stays inert
  // under the other two.
  await page.locator('#question').press('Enter')
  expect([await focused(), await isPageInReach()]).toEqual(['question', false])
  await page.keyboard.press('Escape')
  expect(await page.locator('dialog').count()).toBe(0)
  expect(await isPageInReach()).toBe(false)
  // The markup is the last layer. The editor, where the focus was before it, is gone, so the focus
  // goes back to the opener.
  await page.keyboard.press('Escape')
  expect([await focused(), await isPageInReach()]).toEqual(['opener', true])
  expect(errors).toEqual([])
})

test('a keyboard that leaves a frame at its end finds the way back into it', async () => {
  const { page } = await openPage(site, `${site.web}/selftest.html`)
  await page.setContent('<main><button></button></main>')
  await page.addScriptTag({ content: await bundleLayers() })
  await page.evaluate(() => {
    const frame = document.createElement('iframe')
    frame.srcdoc = '<button></button>'
    layers.coverPage(frame, () => {})
    return new Promise((resolve) => frame.addEventListener('load', resolve))
  })
  const isInFrame = () => page.evaluate(() => document.activeElement?.localName === 'iframe')
  const seen: boolean[] = []
  for (let step = 0; step < 5; step += 1) {
    await page.keyboard.press('Tab')
    seen.push(await isInFrame())
  }
  // With true, false, true, false, true the last visit is at 4 and the first absence at 1. A focus
  // that never comes back gives true, false, false, false, false, and 0 is not greater than 1.
  expect(seen.lastIndexOf(true)).toBeGreaterThan(seen.indexOf(false))
})
