// The client's room has its light from a file, since working it out would keep him waiting.

import { expect, test } from 'vitest'
import { openPage, useSite } from './site.ts'

const site = useSite()

test('the light from the file is the one that the 3D library would work out', async () => {
  const { page } = await openPage(site, `${site.web}/room-sheet.html`)
  const average = await page.evaluate(async () => (await window.neutralLight()).compareLight())
  expect(average, 'node scripts/neutral-light.mjs writes it anew').toBeLessThan(1)
})
