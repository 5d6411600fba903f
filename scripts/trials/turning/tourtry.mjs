import { launch, info, open, still } from './lib.mjs'
for (const site of process.argv[2].split(',')) {
const browser = await launch()
const page = await open(browser, info(site), { dsf: 1 })
await page.getByRole('button', { name: 'Мой выбор', exact: true }).tap()
for (const v of ['Общий вид', 'Потолок', 'План', 'Общий вид']) {
  await page.getByLabel('Ракурс').selectOption(v); await still(page)
  await page.getByRole('button', { name: '▶ Показать комнату' }).tap(); await page.waitForTimeout(1500)
  console.log(site, v, 'pause visible', await page.getByRole('button', { name: 'Пауза' }).isVisible(), await page.locator('#status').textContent(), await page.locator('#tour-time').textContent())
  if (await page.getByRole('button', { name: 'Завершить' }).isVisible()) await page.getByRole('button', { name: 'Завершить' }).tap()
  await still(page)
}
await browser.close()
}
