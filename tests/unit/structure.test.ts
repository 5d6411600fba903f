// Keeps the map of the source true: which folder may import which.
import { readdirSync, readFileSync } from 'node:fs'
import { dirname, join, relative, resolve, sep } from 'node:path'
import { expect, test } from 'vitest'

const root = resolve(import.meta.dirname, '../..')

/**
 * Imports within one folder are not looked up here. A folder that is missing on the left may
 * import nothing from the others.
 */
const mayImport: Record<string, string[]> = {
  'src/pages': ['src/widgets', 'src/scene', 'src/data', 'src/core', 'src/styles'],
  'src/bridges': ['src/widgets', 'src/data', 'src/core', 'src/styles'],
  'src/widgets': ['src/data', 'src/core'],
  'src/data': ['src/core'],
  'src/scene': ['src/core'],
  'src/core': [],
  platform: ['src/scene', 'src/core', 'src/styles'],
}
/** `platform` plays what these folders describe, so it may know their types, but not their code. */
const mayImportTypes: Record<string, string[]> = { platform: ['src/data', 'src/bridges'] }

/**
 * `src/core/a/b.ts` belongs to `src/core`, but `platform/a/b.ts` to `platform`: only below `src`
 * does the second level count.
 */
const folderOf = (path: string) =>
  path.split(sep)[0] === 'src' ? path.split(sep).slice(0, 2).join('/') : (path.split(sep)[0] ?? '')

/**
 * Tests, benchmarks and declaration files are left out, so they may import what they like.
 */
const sources = ['src', 'platform'].flatMap((folder) =>
  readdirSync(join(root, folder), { recursive: true, encoding: 'utf8' })
    .filter((file) => file.endsWith('.ts') && !/\.(test|bench|d)\.ts$/.test(file))
    .map((file) => join(folder, file)),
)

/** The 3D library weighs more than all the rest: a page asks for it in one chunk, when it draws. */
const mayNameTheLibrary = /^src\/(scene|pages\/[^/]+\/scene)\//

const textOf = (file: string) => readFileSync(join(root, file), 'utf8')

/**
 * Lists folders as well as files, with forward slashes on any system, so that the map can name
 * either.
 */
const filesOf = (folder: string) =>
  readdirSync(join(root, folder), { recursive: true, encoding: 'utf8' }).map((file) =>
    join(folder, file).split(sep).join('/'),
  )

function importsOf(file: string) {
  const text = textOf(file)
  // Three ways to import: with `from`, lazily, and for the effect alone. Only relative paths
  // count, so packages pass unseen. An import is of types only if `type` follows the first word;
  // inside the braces it does not count.
  const pattern =
    /(?:^|\n)\s*(?:import|export)\s+(type\s)?[^'"]*?from\s+'(\.[^']+)'|import\(\s*'(\.[^']+)'\s*\)|(?:^|\n)import\s+'(\.[^']+)'/g
  return Array.from(text.matchAll(pattern), ([, type, from, lazy, effect]) => ({
    typeOnly: Boolean(type),
    target: relative(root, resolve(root, dirname(file), from ?? lazy ?? effect ?? '')),
  }))
}

test('each folder imports only what stands below it on the map', () => {
  const wrong: string[] = []
  // Guards the test itself: if the pattern found no imports any more, the list of wrong ones would
  // be empty too.
  let crossings = 0
  for (const file of sources) {
    const from = folderOf(file)
    for (const { typeOnly, target } of importsOf(file)) {
      const to = folderOf(target)
      if (to === from) {
        // The third part of the path is the page. A file of `estimate` may not import from
        // `three-d`, although both lie in `src/pages`.
        const [page, otherPage] = [file, target].map((path) => path.split(sep)[2])
        if (from === 'src/pages' && page !== otherPage) wrong.push(`${file} → ${target}`)
        continue
      }
      crossings += 1
      // `platform` may thus import a type from `src/data`, but the same import without `type` is
      // wrong.
      const allowed = [
        ...(mayImport[from] ?? []),
        ...(typeOnly ? (mayImportTypes[from] ?? []) : []),
      ]
      if (!allowed.includes(to)) wrong.push(`${file} → ${target}`)
    }
  }
  expect(wrong).toEqual([])
  expect(crossings).toBeGreaterThan(20)
})

test('only the files that draw in 3D name its library', () => {
  // The quote or slash after the name keeps out paths that merely begin with it, such as
  // `three-d`. Imports of types count as well.
  const named = sources.filter((file) => /(?:from|import)\s*\(?\s*'three[/']/.test(textOf(file)))
  expect(named.filter((file) => !mayNameTheLibrary.test(file.split(sep).join('/')))).toEqual([])
})

test.each([
  ['a late answer reaches the open 3D project', 'three-d', 'project/record.ts'],
  ['how far an estimate is stored is noted', 'estimate', 'saving/progress.ts'],
])('%s through its record only', (_, page, record) => {
  const mayWrite = ['state.ts', record].map((file) => `src/pages/${page}/${file}`)
  const writes = /\bwritableState\b|Object\.assign\(\s*state(\.(design|stored|savedDesign))?\s*,/
  const writers = sources
    .map((file) => file.split(sep).join('/'))
    .filter((file) => file.startsWith(`src/pages/${page}/`) && writes.test(textOf(file)))
  // The lists must be equal, so it also fails when one of the two files no longer writes.
  expect(writers.sort()).toEqual(mayWrite.sort())
})

test('a room of the estimate tells what has changed, and asks nothing of the page around it', () => {
  const rooms = sources.filter((file) =>
    file.split(sep).join('/').startsWith('src/pages/estimate/rooms/'),
  )
  const asks = (file: string) =>
    importsOf(file).some(({ target }) => target.endsWith('operations.ts'))
  expect(rooms.filter(asks)).toEqual([])
  // Fails if the folder is moved or renamed, when the check above would pass with no files to look
  // at.
  expect(rooms.length).toBeGreaterThan(20)
})

test('every file and folder that the map names is there', () => {
  const folders = ['src', 'platform', 'tests', 'scripts']
  const paths = [...readdirSync(root), ...folders.flatMap(filesOf)]
  // Takes what stands in backticks, without a leading `node `, and keeps only what looks like a
  // path or a file name.
  const named = Array.from(
    textOf('ARCHITECTURE.md').matchAll(/`(?:node )?([\w./-]+)/g),
    ([, name]) => (name ?? '').replace(/\/$/, ''),
  ).filter((name) => /[a-z]\/|\.(ts|html|css|mjs)$/.test(name))
  // The map may shorten a path from the left and drop `.ts`. The slash in front makes whole names
  // match: `state.ts` does not find `my-state.ts`.
  const isThere = (name: string) =>
    paths.some((path) => `/${path}`.endsWith(`/${name}`) || `/${path}`.endsWith(`/${name}.ts`))
  expect(named.filter((name) => !isThere(name))).toEqual([])
  expect(named.length).toBeGreaterThan(100)
})

test('no object is written out inside another: the compiler overlooks misspelt members there', () => {
  const code = ['src', 'platform', 'tests'].flatMap(filesOf).filter((file) => file.endsWith('.ts'))
  // Searches the plain text, comments included. Give the inner object a name first and spread
  // that, as `found` in `things.ts` is.
  expect(code.filter((file) => /\.{3}\(?\{/.test(textOf(file)))).toEqual([])
})
