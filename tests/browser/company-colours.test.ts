// A company may have any colour: its buttons and links stay readable on the pages and on the service's own.

import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { lettersOnAccent } from '../../src/core/letters-on-accent.ts'
import { MODULE, openEstimates, openPage, useSite } from './site.ts'

const site = useSite()

/** 216 colours, spread evenly: red, green and blue have six steps each. */
const COLORS = Array.from({ length: 216 }, (_, index) => {
  // Index 100 gives the steps 4, 4 and 2, thus 204, 204 and 102, which is `#cccc66`. Step 5 gives
  // 255. The padding turns a zero into `00`.
  const steps = [index % 6, Math.floor(index / 6) % 6, Math.floor(index / 36)]
  return `#${steps.map((step) => (step * 51).toString(16).padStart(2, '0')).join('')}`
})

/** For buttons, text and lines: the lowest contrast that any of the colours leaves. */
async function lowestContrasts(path: string, variable: string, theme: string, isOld: boolean) {
  const { page } = await openPage(site, site.web + path)
  return measure(page, variable, theme, isOld)
}

/**
 * Works on a page that is already open, so a test can prepare its surfaces first. The function
 * runs inside the browser and sees nothing of this module, which is why colours and letters are
 * worked out beforehand and passed in as plain data.
 */
function measure(page: Page, variable: string, theme: string, isOld: boolean) {
  return page.evaluate(
    ({ colors, variable, theme, isOld }) => {
      // An older browser skips the rule whose condition it does not understand.
      for (const sheet of isOld ? document.styleSheets : [])
        for (const [at, rule] of [...sheet.cssRules].entries())
          if (rule instanceof CSSSupportsRule && rule.conditionText.includes('from red')) {
            // Deleting moves the later rules up, so the numbers in the copied list no longer fit.
            // The loop therefore stops after one rule in each sheet.
            sheet.deleteRule(at)
            break
          }
      const root = document.documentElement
      root.dataset.theme = theme
      const context = document
        .createElement('canvas')
        .getContext('2d', { willReadFrequently: true })
      if (!context) throw new Error('no canvas')
      // Painting one pixel turns any notation that the browser computes into red, green and blue
      // bytes.
      const luminance = (color: string) => {
        context.fillStyle = color
        context.fillRect(0, 0, 1, 1)
        // The formula of WCAG for a channel: 3294.6 is 255 × 12.92, so values up to 10 take the
        // straight part and the rest the curve. The fourth value, for opacity, is not taken.
        const [red = 0, green = 0, blue = 0] = Array.from(
          context.getImageData(0, 0, 1, 1).data,
          (value) =>
            value / 255 <= 0.03928 ? value / 3294.6 : ((value / 255 + 0.055) / 1.055) ** 2.4,
        )
        return 0.2126 * red + 0.7152 * green + 0.0722 * blue
      }
      const sample = document.body.appendChild(document.createElement('p'))
      const contrast = (ink: string, ground: string) => {
        Object.assign(sample.style, { color: ink, background: ground })
        // The canvas cannot resolve `var()`, so a real element in the page does it.
        const { color, backgroundColor } = getComputedStyle(sample)
        // The ground is drawn first: a focus ring lets it shine through.
        const [dark = 0, light = 0] = [luminance(backgroundColor), luminance(color)].sort(
          (a, b) => a - b,
        )
        // Black on white gives 1.05 / 0.05 = 21, the highest contrast there is. The search for the
        // lowest therefore starts from 21.
        return (light + 0.05) / (dark + 0.05)
      }
      const found = { button: 21, text: 21, line: 21 }
      for (const [color, letters] of colors) {
        // Set on the root element itself, these values win over those of ordinary rules in the
        // style sheets, and each round replaces the colour of the one before.
        root.style.setProperty(variable, color)
        for (const [name, ink] of Object.entries(letters)) root.style.setProperty(name, ink)
        const paper = 'var(--card, #fff)'
        found.button = Math.min(found.button, contrast('var(--on-accent)', 'var(--accent)'))
        // Text in the accent colour has to be readable on the card and on the soft tint, so the
        // worse of the two counts. Lines and focus rings are measured against the card alone.
        for (const ground of [paper, 'var(--accent-soft, #fff)'])
          found.text = Math.min(found.text, contrast('var(--accent-text)', ground))
        for (const ink of ['var(--accent-line)', 'var(--focus)'])
          found.line = Math.min(found.line, contrast(ink, paper))
      }
      return found
    },
    {
      colors: COLORS.map((color) => [color, lettersOnAccent(color)] as const),
      variable,
      theme,
      isOld,
    },
  )
}

test.each([
  ['/selftest.html', '--blue', 'light', 'new'],
  ['/selftest.html', '--blue', 'dark', 'new'],
  ['/selftest.html', '--blue', 'light', 'old'],
  ['/selftest.html', '--blue', 'dark', 'old'],
  ['/', '--accent', 'light', 'new'],
  ['/', '--accent', 'light', 'old'],
])(
  'any company colour can be read on %s (%s, %s, %s browser)',
  async (path, variable, theme, age) => {
    const { button, text, line } = await lowestContrasts(path, variable, theme, age === 'old')
    // WCAG asks for 4.5 for text of normal size and 3 for parts that are not text. As these are
    // the lowest values of 216 colours, a single bad one fails the row.
    expect(button).toBeGreaterThanOrEqual(4.5)
    expect(text).toBeGreaterThanOrEqual(4.5)
    expect(line).toBeGreaterThanOrEqual(3)
  },
)

test('a company with dark surfaces has readable links by day, night colours by night, and light paper', async () => {
  const { page } = await openEstimates(site, 'owner')
  const own = { backgroundColor: '#0e1622', surfaceColor: '#1d2a3c', headerTextColor: '#f2f5fa' }
  // The real answer is kept except for its theme. The page was opened with the old one, hence the
  // reload.
  await page.route(`**/api/modules/${MODULE}`, async (route) => {
    const company = await (await route.fetch()).json()
    await route.fulfill({ json: { ...company, theme: { primaryColor: '#1565c0', ...own } } })
  })
  await page.reload()
  await page.locator('.estimate-order-card').first().waitFor()
  const card = () =>
    page
      .locator('.estimate-order-card')
      .first()
      .evaluate((one) => {
        const { backgroundColor, color } = getComputedStyle(one)
        return [backgroundColor, color]
      })
  const choose = (theme: string) =>
    page.locator('html').evaluate((root, theme) => root.setAttribute('data-theme', theme), theme)
  // By day the card has the company's own colours: `#1d2a3c` is 29, 42, 60 and `#f2f5fa` is 242,
  // 245, 250. By night neither of them may remain.
  const [byDay, byNight] = [
    ['rgb(29, 42, 60)', 'rgb(242, 245, 250)'],
    ['rgb(25, 32, 43)', 'rgb(238, 242, 248)'],
  ]
  // A chosen theme is paired with the opposite setting of the system and must win over it; `auto`
  // has to follow the system.
  for (const [theme, colorScheme, colours] of [
    ['light', 'dark', byDay],
    ['auto', 'light', byDay],
    ['auto', 'dark', byNight],
    ['dark', 'light', byNight],
  ] as const) {
    await page.emulateMedia({ colorScheme })
    await choose(theme)
    // Theme and scheme stand on both sides only so that a failure names its case.
    expect([theme, colorScheme, ...(await card())]).toEqual([theme, colorScheme, ...colours])
  }
  await choose('light')
  await page.emulateMedia({ media: 'print' })
  expect(await card()).toEqual(['rgb(255, 255, 255)', 'rgb(23, 32, 51)'])
  // Back from paper to the screen, as the contrasts are to be measured on the dark surfaces of
  // this company.
  await page.emulateMedia({ media: null })
  const { text, line } = await measure(page, '--blue', 'light', false)
  expect(text).toBeGreaterThanOrEqual(4.5)
  expect(line).toBeGreaterThanOrEqual(3)
})
