// The build promises some browsers that are years old. What one of them lacks, nothing here may use, unless it
// has a substitute (`widgets/older-browsers.ts`) or a reason why it can be missed.

import { execFile } from 'node:child_process'
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { expect, inject, test, vi } from 'vitest'
import { STYLES } from '../../platform/service/pages/styles.ts'
import { api, css, type Identifier, isLacked } from './browser-support.ts'

const root = resolve(import.meta.dirname, '../..')

// ---- Scripts ----

/** By what has it. */
const CALLS_TO_MISS: Record<string, string> = {
  'AbortSignal.timeout': 'Chrome gives the end another name, and nobody asks for it',
  'CanvasRenderingContext2D.font': 'Safari does not read it back; it is only written',
  'HTMLElement.autocapitalize': 'Safari on a computer, whose keys are no phone’s',
  'Navigator.canShare': 'asked for first; a computer saves the film as a file',
  'Navigator.share': 'only after `canShare`',
}

class BareElement {}
vi.stubGlobal('Element', BareElement)
await import('../../src/widgets/older-browsers.ts')
vi.unstubAllGlobals()
const filledIn = Object.getOwnPropertyNames(BareElement.prototype)

/** The library's description of what a page can call, without what some promised browser lacks. */
function describeOldest(description: string): string {
  const heirs = new Map<string, string[]>()
  for (const [, heir = '', parents = ''] of description.matchAll(
    /^interface (\w+)[^{]*? extends ([^{]+)/gm,
  ))
    for (const [parent] of parents.matchAll(/\w+/g))
      heirs.set(parent, [...(heirs.get(parent) ?? []), heir])
  /** Some descriptions are only parts of others, which alone are known to the data. */
  const ownersOf = (name: string): string[] =>
    name in api ? [name] : (heirs.get(name) ?? []).flatMap(ownersOf)

  const isMissing = (owner: string, member: string, names: string[]) => {
    const owners = ownersOf(owner)
    if (filledIn.includes(member) || owners.some((one) => `${one}.${member}` in CALLS_TO_MISS))
      return false
    const features = owners.flatMap((one) => names.flatMap((name) => api[one]?.[name] ?? []))
    return features.length > 0 && features.every((feature) => isLacked(feature))
  }
  let owner = ''
  let isStatic = false
  const keeps = (line: string) => {
    const [, kind, name = ''] = /^(?:declare )?(interface|var|function) (\w+)/.exec(line) ?? []
    if (kind) [owner, isStatic] = [name, kind === 'var']
    if (kind) return line.endsWith('{') || !isMissing('Window', name, [name])
    const member = /^ {4}(?:readonly |get |set )?(\w+)\??[(:<]/.exec(line)?.[1]
    if (!member || member === 'prototype') return true
    const event = `${member.replace(/^on/, '')}_event`
    return !isMissing(owner, member, isStatic ? [`${member}_static`] : [member, event])
  }
  return description.split('\n').filter(keeps).join('\n')
}

test('the pages call nothing that a promised browser lacks', async () => {
  const libraries = join(root, 'node_modules/@typescript')
  const [compiler = ''] = readdirSync(libraries).filter((name) => name.startsWith('typescript-'))
  const description = readFileSync(join(libraries, compiler, 'lib/lib.dom.d.ts'), 'utf8')
  const oldest = describeOldest(description)
  expect(['responseStatus', 'innerText'].map((member) => oldest.includes(` ${member}:`))).toEqual([
    false,
    true,
  ])

  // The compiler takes a package of this name in place of its own description.
  const folder = mkdtempSync(join(root, 'node_modules/.oldest-'))
  try {
    const replacement = join(folder, 'node_modules/@typescript/lib-dom')
    mkdirSync(replacement, { recursive: true })
    writeFileSync(join(replacement, 'package.json'), '{ "types": "index.d.ts" }')
    writeFileSync(join(replacement, 'index.d.ts'), oldest)
    const project = {
      extends: join(root, 'tsconfig.json'),
      compilerOptions: { libReplacement: true, types: ['vite/client'] },
      include: [join(root, 'src')],
      exclude: [join(root, 'src/**/*.test.ts'), join(root, 'src/**/*.bench.ts')],
    }
    writeFileSync(join(folder, 'tsconfig.json'), JSON.stringify(project))
    const complaints = await new Promise<string>((done) => {
      execFile(join(root, 'node_modules/.bin/tsc'), ['-p', folder], (_, output) => done(output))
    })
    expect(complaints).toBe('')
  } finally {
    rmSync(folder, { recursive: true })
  }
})

// ---- Styles ----

/** What is only nicer, faster or finer with it. */
const STYLES_TO_MISS: Record<string, string> = {
  ':has':
    'Firefox up to 120: only spaces and places may hang on it, never whether something is there',
  '-webkit-tap-highlight-color': 'only the flash under a finger',
  '@page': 'Safari prints with margins of its own',
  'accent-color': 'Safari draws a paler tick',
  'anchor-name': 'what is placed by it asks first, and has a place without it',
  'break-after': 'Firefox keeps together what is one block',
  'contain-intrinsic-size': 'belongs to `content-visibility`',
  'content-visibility': 'long lists are drawn whole, later',
  cursor: 'an iPhone has none',
  'forced-color-adjust': 'Safari forces no colours',
  'overscroll-behavior': 'it need not hold where nothing scrolls',
  'paint-order': 'it is only used for drawings',
  'reading-flow': 'the keyboard comes to a line’s last button first',
  'scrollbar-width': 'scrollbars are wider, or seen',
  size: 'belongs to `@page`',
  'text-size-adjust': 'browsers without it change no letters',
  'text-wrap': 'lines are less even',
}

type Found = [name: string, feature: Identifier | undefined]

/** Of all kinds of values, by their names. */
const valueTypes = new Map<string, Identifier[]>()
function collectTypes(features: Identifier) {
  for (const name of Object.keys(features)) {
    const feature = features[name]
    if (!feature || name === '__compat') continue
    valueTypes.set(name, [...(valueTypes.get(name) ?? []), feature])
    collectTypes(feature)
  }
}
collectTypes(css.types ?? {})

/** What a built style sheet asks of a browser. */
function* featuresOf(sheet: string): Generator<Found> {
  for (const [rule, name = ''] of sheet.matchAll(/@([\w-]+)/g))
    yield [rule, css['at-rules']?.[name]]
  for (const [, selector = ''] of sheet.matchAll(/(?:^|[{}])([^{}@;]+)(?={)/g))
    for (const [sign, name = ''] of selector.matchAll(/::?([\w-]+)/g))
      yield [sign, css.selectors?.[name]]
  for (const [, property = '', value = ''] of sheet.matchAll(/[{;]([\w-]+):([^{};]+)/g)) {
    const feature = css.properties?.[property]
    yield [property, feature]
    if (property === 'content' && value.includes('/')) yield ['content: … / …', feature?.alt_text]
    const words = value.replace(/--[\w-]+/g, '')
    for (const [word] of words.matchAll(/[a-z][\w-]*/g))
      yield [`${property}: ${word}`, feature?.[word]]
    for (const [, name = '', from] of words.matchAll(/([\w-]+)\((from )?/g))
      for (const one of valueTypes.get(name) ?? []) {
        yield [`${name}()`, one]
        if (from) yield [`${name}(from)`, one.relative_syntax]
      }
    for (const [, unit = ''] of words.matchAll(/\d([a-z]+)\b/g))
      yield [unit, css.types?.length?.[unit]]
  }
}

/** What asks first does without. */
function withoutConditions(sheet: string): string {
  const start = sheet.indexOf('@supports')
  if (start < 0) return sheet
  let end = sheet.indexOf('{', start) + 1
  for (let depth = 1; depth > 0; end += 1) {
    if (sheet[end] === '{') depth += 1
    if (sheet[end] === '}') depth -= 1
  }
  return sheet.slice(0, start) + withoutConditions(sheet.slice(end))
}

test('the styles need nothing that a promised browser lacks', async () => {
  const { web } = await (await fetch(inject('pages'))).json()
  const assets = join(web, 'assets')
  const built = readdirSync(assets).filter((file) => file.endsWith('.css'))
  // No build has packed those of the service's own pages.
  const sheets = [STYLES.replace(/\/\*.*?\*\//gs, '').replace(/\s*([{}:;])\s*/g, '$1')]
  for (const file of built) sheets.push(readFileSync(join(assets, file), 'utf8'))

  const missing = new Set<string>()
  for (const written of sheets) {
    const sheet = withoutConditions(written.replace(/url\([^)]*\)|"[^"]*"/g, ''))
    for (const [name, feature] of featuresOf(sheet)) {
      const [property = ''] = name.split(': ')
      if (isLacked(feature, written, name.replace(/^:+/, '')))
        missing.add(property in STYLES_TO_MISS ? property : name)
    }
  }
  expect([...missing].sort()).toEqual(Object.keys(STYLES_TO_MISS).sort())
})
