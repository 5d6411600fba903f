// The build promises some browsers that are years old. What one of them lacks, nothing here may use, unless it
// has a substitute (`widgets/older-browsers.ts`) or a reason why it can be missed.

import { execFile } from 'node:child_process'
import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { expect, inject, test, vi } from 'vitest'
import { STYLES } from '../../platform/service/pages/styles.ts'
import { compilerOptions } from '../../tsconfig.json'
import {
  api,
  css,
  html,
  type Identifier,
  isLacked,
  isLackedBy,
  javascript,
  svg,
  together,
} from './browser-support.ts'

const root = resolve(import.meta.dirname, '../..')

// ---- Scripts ----

/** Calls that some promised browser lacks, by the object that has them, each with the reason why it can be missed. */
const CALLS_TO_MISS: Record<string, string> = {
  'AbortSignal.timeout': 'Chrome gives the end another name, and nobody asks for it',
  'CanvasRenderingContext2D.font': 'Safari does not read it back; it is only written',
  'HTMLElement.autocapitalize': 'Safari on a computer, whose keys are no phone’s',
  'Navigator.canShare': 'asked for first; a computer saves the film as a file',
  'Navigator.share': 'only after `canShare`',
  'Navigator.wakeLock': 'asked for first; without it the screen may turn itself off',
  'WakeLock.request': 'only after `wakeLock`',
  'WakeLockSentinel.release': 'only after `wakeLock`',
}

/**
 * Stands in for the browser's `Element`: whatever the module imported below puts on
 * `Element.prototype` lands on this empty class, whose property names then tell which members have
 * a substitute.
 */
class BareElement {}
vi.stubGlobal('Element', BareElement)
// A static import would be hoisted and run the module before the stub is in place.
await import('../../src/widgets/older-browsers.ts')
vi.unstubAllGlobals()
const filledIn = Object.getOwnPropertyNames(BareElement.prototype)

const styleProperties = Object.entries(css.properties ?? {}).map(([name, feature]) => [
  name.replace(/-([a-z])/g, (_, letter: string) => letter.toUpperCase()),
  feature,
])

/** The data's entries for all that has members, by the names that the compiler's descriptions give it. */
const owners = together(javascript.builtins?.Intl, javascript.builtins, api, {
  CSSStyleProperties: Object.fromEntries(styleProperties),
})

/** One of the compiler's descriptions of what scripts can call, without what some promised browser lacks. */
function describeOldest(description: string): string {
  // `interface Window extends EventTarget, GlobalEventHandlers` files `Window` under both parents.
  // `ownersOf` follows these entries down to names that the data has; a name with neither data nor
  // heirs ends as an empty list.
  const heirs = new Map<string, string[]>()
  for (const [, heir = '', parents = ''] of description.matchAll(
    /^interface (\w+)[^{]*? extends ([^{]+)/gm,
  ))
    for (const [parent] of parents.matchAll(/\w+/g))
      heirs.set(parent, [...(heirs.get(parent) ?? []), heir])
  /** The data does not know every description: some are only parts of others, which it knows. */
  const ownersOf = (name: string): string[] =>
    name in owners ? [name] : (heirs.get(name) ?? []).flatMap(ownersOf)

  // `member` is the name as scripts write it, by which exceptions are found; `names` are the keys
  // under which the data may hold it, such as `timeout_static` for `timeout`.
  const isMissing = (owner: string, member: string, names: string[]) => {
    const known = ownersOf(owner)
    if (filledIn.includes(member) || known.some((one) => `${one}.${member}` in CALLS_TO_MISS))
      return false
    return isLackedBy(known.flatMap((one) => names.map((name) => owners[one]?.[name])))
  }
  let space = ''
  let owner = ''
  let isStatic = false
  // Carries `space`, `owner` and `isStatic` over from earlier lines, so it must see the lines in
  // the order of the text. A declaration that opens a block is kept, since dropping its line alone
  // would leave its members and closing brace behind.
  const keeps = (line: string) => {
    const [, depth, kind, name = ''] =
      /^( *)(?:declare )?(namespace|interface|var|const|function) (\w+)/.exec(line) ?? []
    // An unindented declaration belongs to `Window`, unless the next line finds a namespace. An
    // indented one, as in `Intl`, stays in its namespace. Where nothing is declared, `kind` is
    // undefined and the space stays too.
    if (!depth) space = kind ? 'Window' : space
    if (kind === 'namespace') space = name
    if (kind && !line.endsWith('{')) return !isMissing(space, name, [name, `${name}_static`])
    if (kind) {
      // `ArrayConstructor` describes what `Array` itself has, so the owner becomes `Array` and its
      // members count as static, as do those of a `var` that opens a block.
      owner = name.replace(/(?<=\w)Constructor$/, '')
      isStatic = kind !== 'interface' || owner !== name
      return true
    }
    const member = /^ +(?:readonly |get |set )?(\w+)\??(?: \(|[(:<])/.exec(line)?.[1]
    if (!member || member === 'prototype') return true
    // The data keeps a constructor under its owner's own name: `new` in `Segmenter` is looked up
    // as `Segmenter.Segmenter`.
    if (member === 'new') return !isMissing(owner, member, [owner])
    const event = `${member.replace(/^on/, '')}_event`
    // In the data, static members of browser interfaces have an ending and those of the language
    // have none: `timeout_static` for `AbortSignal.timeout`, but `from` for `Array.from`.
    const ownName = isStatic && owner in api ? `${member}_static` : member
    return !isMissing(owner, member, isStatic ? [ownName] : [member, event])
  }
  return description.split('\n').filter(keeps).join('\n')
}

/** Both must be lacked: if the descriptions were read wrongly, nothing would be any more. */
const LACKED = `
// @ts-expect-error
new Intl.Segmenter()
// @ts-expect-error
new PerformanceResourceTiming().responseStatus`

test('the pages call nothing that a promised browser lacks', async () => {
  const libraries = join(root, 'node_modules/@typescript')
  const [compiler = ''] = readdirSync(libraries).filter((name) => name.startsWith('typescript-'))
  // The folder lies in `node_modules` because the compiler looks for packages in the folders above
  // a project; in the system's temporary folder it would not find `vite/client`.
  const folder = mkdtempSync(join(root, 'node_modules/.oldest-'))
  const described = new Set<string>()
  function describe(library: string) {
    const file = `lib.${library.toLowerCase()}.d.ts`
    if (described.has(file)) return
    described.add(file)
    const description = readFileSync(join(libraries, compiler, 'lib', file), 'utf8')
    writeFileSync(join(folder, file), describeOldest(description))
    for (const [, part = ''] of description.matchAll(/<reference lib="(.+?)"/g)) describe(part)
  }
  try {
    for (const library of compilerOptions.lib) describe(library)
    writeFileSync(join(folder, 'lacked.ts'), LACKED)
    // `noLib` shuts out the compiler's uncut descriptions, so the cut ones have to be listed in
    // `files`. `lib: undefined` removes that option, since `JSON.stringify` leaves such keys out.
    const project = {
      compilerOptions: { ...compilerOptions, lib: undefined, noLib: true, types: ['vite/client'] },
      files: [...described, 'lacked.ts'],
      include: [join(root, 'src')],
      exclude: [join(root, 'src/**/*.test.ts'), join(root, 'src/**/*.bench.ts')],
    }
    writeFileSync(join(folder, 'tsconfig.json'), JSON.stringify(project))
    // The compiler exits with an error code when it complains, so the callback ignores the error
    // and hands on the printed text.
    const complaints = await new Promise<string>((done) => {
      execFile(join(root, 'node_modules/.bin/tsc'), ['-p', folder], (_, output) => done(output))
    })
    expect(complaints).toBe('')
  } finally {
    rmSync(folder, { recursive: true })
  }
})

// ---- Styles ----

/** Styles that some promised browser lacks, each with the reason why it can be missed. */
const STYLES_TO_MISS: Record<string, string> = {
  ':has':
    'Firefox up to 120: only spaces and places may hang on it, never whether something is there',
  '-webkit-tap-highlight-color': 'only the flash under a finger',
  '@page': 'Safari prints with margins of its own',
  'accent-color': 'Safari draws a paler tick',
  'anchor-name': 'what is placed by it asks first, and has a place without it',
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

/** The features of all kinds of values, by their names. */
const valueTypes = new Map<string, Identifier[]>()
/**
 * A sheet names a value's function but not its place in the data, so nested features are filed
 * under their last name alone. One name may occur in several places, hence the lists. `__compat`
 * is a feature's support record, not a feature.
 */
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
  // Needs a packed sheet, as in `{color:red;margin:0}`: a space after the brace or semicolon would
  // hide the property.
  for (const [, property = '', value = ''] of sheet.matchAll(/[{;]([\w-]+):([^{};]+)/g)) {
    const feature = css.properties?.[property]
    yield [property, feature]
    if (property === 'content' && value.includes('/')) yield ['content: … / …', feature?.alt_text]
    // Without this, `var(--red)` would count as using the word `red`.
    const words = value.replace(/--[\w-]+/g, '')
    for (const [word] of words.matchAll(/[a-z][\w-]*/g))
      yield [`${property}: ${word}`, feature?.[word]]
    for (const [, name = '', from] of words.matchAll(/([\w-]+)\((from )?/g))
      for (const one of valueTypes.get(name) ?? valueTypes.get(`${name}-function`) ?? []) {
        yield [`${name}()`, one]
        if (from) yield [`${name}(from)`, one.relative_syntax]
      }
    for (const [, unit = ''] of words.matchAll(/\d([a-z]+)\b/g))
      yield [unit, css.types?.length?.[unit]]
  }
}

/** Leaves out the rules under `@supports`, which ask first: a page does without them. */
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
  // The styles of the service's own pages are packed here, since no build has done it.
  const sheets = [STYLES.replace(/\/\*.*?\*\//gs, '').replace(/\s*([{}:;])\s*/g, '$1')]
  for (const file of built) sheets.push(readFileSync(join(assets, file), 'utf8'))

  const missing = new Set<string>()
  for (const written of sheets) {
    // Addresses and strings go first, as their text would be read as words, units or braces.
    const sheet = withoutConditions(written.replace(/url\([^)]*\)|"[^"]*"/g, ''))
    for (const [name, feature] of featuresOf(sheet)) {
      const [property = ''] = name.split(': ')
      if (isLacked(feature, written, name.replace(/^:+/, '')))
        missing.add(property in STYLES_TO_MISS ? property : name)
    }
  }
  // Equality works both ways: a new lack fails, and so does a reason that nothing needs any more.
  expect([...missing].sort()).toEqual(Object.keys(STYLES_TO_MISS).sort())
})

// ---- Markup ----

/** Markup that some promised browser lacks, each with the reason why it can be missed there. */
const MARKUP_TO_MISS: Record<string, string> = {
  '<input autocapitalize>': 'Safari on a computer, whose keys are no phone’s',
  '<link rel="icon">': 'an iPhone shows none',
  '<meta name="viewport">': 'only phones make a page narrower',
  '<video playsinline>': 'only an iPhone would play it over the whole screen',
  'event animationcancel': 'Chrome lacks only the property of that name',
  'event beforeunload': 'an iPhone asks nobody who leaves',
  'event touchend': 'Safari on a computer, whose screen nobody touches',
  'event wheel': 'an iPhone has none',
}

type Named = [name: string, features: (Identifier | undefined)[]]

const tags = together(svg.elements, html.elements)

/** The markup in a page, or in a script that writes one. */
function* markupOf(text: string): Generator<Named> {
  // An `input` with `type="checkbox"` gives three names: the element, the element with `type`, and
  // that with its value. In scripts a type argument such as `string` matches too, and finds no
  // entry in `tags`.
  for (const [, tag = '', inside = ''] of text.matchAll(/<([a-z]\w*)\b([^<>]*)/g)) {
    const element = tags[tag]
    yield [`<${tag}>`, [element]]
    for (const [, name = '', value = ''] of inside.matchAll(/\s([a-z][\w-]*)(?:="([\w-]*)")?/g)) {
      // An element's own entry comes before the global one. A value is sought in the attribute and
      // then beside it on the element, so `checkbox` may be found as `type_checkbox`.
      const attribute = element?.[name] ?? html.global_attributes?.[name]
      yield [`<${tag} ${name}>`, [attribute]]
      yield [`<${tag} ${name}="${value}">`, [attribute?.[value] ?? element?.[`${name}_${value}`]]]
    }
  }
}

/** Markup that scripts name in strings, where no compiler looks: nobody knows to which element an attribute belongs. */
function* namedIn(script: string): Generator<Named> {
  for (const [, tag = ''] of script.matchAll(/\b(?:el|createElement)\(\s*'(\w+)'/g))
    yield [`<${tag}>`, [tags[tag]]]
  // Gathers names from two forms: `setAttribute('hidden'` is turned into `'hidden':`, which looks
  // like a key in `attrs: { hidden: … }`, so the inner pattern reads both.
  for (const [, set = '', list = ''] of script.matchAll(
    /\b(?:[st]\w+Attribute\(\s*('[\w-]+')|attrs: \{([^}]*))/g,
  ))
    for (const [name] of `${set}:${list}`.matchAll(/[\w-]+(?='?:)/g)) {
      const all = Object.values(tags).map((element) => element?.[name])
      yield [`attribute ${name}`, [html.global_attributes?.[name], ...all]]
    }
  // The object that listens is not known from the text, so the event is looked up in the entries
  // of all interfaces.
  for (const [, name = ''] of script.matchAll(/\baddEventListener\(\s*'(\w+)'/g))
    yield [`event ${name}`, Object.values(together(api)).map((owner) => owner[`${name}_event`])]
}

test('the markup needs nothing that a promised browser lacks', () => {
  const missing = new Set<string>()
  for (const folder of ['src', 'platform/service/pages'])
    for (const file of readdirSync(join(root, folder), { recursive: true, encoding: 'utf8' })) {
      if (!/(?<!\.test|\.bench)\.ts$|\.html$/.test(file)) continue
      const text = readFileSync(join(root, folder, file), 'utf8')
      for (const [name, features] of [...markupOf(text), ...namedIn(text)])
        if (isLackedBy(features)) missing.add(name)
    }
  expect([...missing].sort()).toEqual(Object.keys(MARKUP_TO_MISS).sort())
})
