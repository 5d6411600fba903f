import { readFileSync } from 'node:fs'

/** The icons that the pages use by id, and the drawing in `icons/` that each one takes. */
const icons: Record<string, string> = {
  phone: 'phone',
  route: 'route',
  mic: 'mic',
  user: 'user',
  'sync-ok': 'cloud-check',
  'sync-pending': 'cloud',
  'sync-progress': 'cloud-sync',
  'sync-error': 'cloud-alert',
}

/** One sheet of symbols, drawn with the same stroke in the colour of the text around them. */
export function iconSheet(): string {
  const symbols = Object.entries(icons).map(([id, name]) => {
    const drawing = readFileSync(new URL(`../icons/${name}.svg`, import.meta.url), 'utf8')
    const shapes = drawing.replace(/^[\s\S]*?<svg[^>]*>/, '').replace(/<\/svg>\s*$/, '')
    return `<symbol id="${id}" viewBox="0 0 24 24" fill="none" stroke="currentColor" stroke-width="2" stroke-linecap="round" stroke-linejoin="round">${shapes.trim()}</symbol>`
  })
  return `<svg xmlns="http://www.w3.org/2000/svg">\n${symbols.join('\n')}\n</svg>\n`
}
