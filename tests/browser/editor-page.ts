// What tests of the 3D editor share: its frame, and what they put in place of the company and the scene.

import type { Frame, Page } from 'playwright-core'

/** Makes the company one without the estimate page: with it, an editor that is opened alone shows no projects. */
export const workWithoutEstimates = (page: Page) =>
  page.route('**/api/modules/*', async (route) => {
    const response = await route.fetch()
    const company = await response.json()
    await route.fulfill({ response, json: { ...company, fieldEstimateEnabled: false } })
  })

/** The editor itself, which stands in a frame of whatever page it was opened from. */
export async function editorIn(page: Page): Promise<Frame> {
  const frame = await (await page.waitForSelector('iframe')).contentFrame()
  if (!frame) throw new Error('The editor has no frame.')
  return frame
}

const EMPTY_SCENE = `export function startScene(container) {
  container.append(document.createElement('canvas'))
  return new Proxy({ fixturesReady: Promise.resolve() }, {
    get: (scene, name) => scene[name] ?? (() => undefined),
  })
}`

/** An empty canvas stands in for the scene, which would need seconds for each picture here. */
export const leaveSceneEmpty = (page: Page) =>
  page.route('**/assets/*.js', async (route) => {
    const response = await route.fetch()
    const [, names] = /export\s*\{([^}]*\bstartScene\b[^}]*)\}/.exec(await response.text()) ?? []
    if (!names) return route.fulfill({ response })
    // The client's page gets the scene through an export of the whole module, which the bundler gives a short name.
    const others = [...names.matchAll(/\bas (?!startScene\b)(\w+)/g)].map(
      ([, name]) => `export * as ${name} from '${route.request().url()}'`,
    )
    await route.fulfill({ response, body: [EMPTY_SCENE, ...others].join('\n') })
  })
