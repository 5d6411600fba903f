// What each page of the build brings to the phone. A part that two pages share may end up in the file of
// one page's `main`: the other page then starts both.
import { relative, resolve, sep } from 'node:path'
import { build, type Rolldown } from 'vite'
import { expect, test } from 'vitest'

const root = resolve(import.meta.dirname, '../..')

type Chunk = Rolldown.OutputChunk

async function buildChunks(mode: string): Promise<Map<string, Chunk>> {
  const result = await build({ mode, logLevel: 'error', build: { write: false, minify: false } })
  const { output } = result as Rolldown.RolldownOutput
  return new Map(output.flatMap((file) => (file.type === 'chunk' ? [[file.fileName, file]] : [])))
}

/** The sources of a file and of all that it asks for: at once, or `later` too. */
function sourcesOf(entry: Chunk, chunks: Map<string, Chunk>, later: boolean): string[] {
  const found = new Set([entry])
  for (const { imports, dynamicImports } of found)
    for (const name of later ? [...imports, ...dynamicImports] : imports) {
      const chunk = chunks.get(name)
      if (chunk) found.add(chunk)
    }
  return [...found].flatMap(({ moduleIds }) =>
    moduleIds.map((id) => relative(root, id).split(sep).join('/')),
  )
}

const isLibrary = (source: string) => source.includes('node_modules/three/')

test.each(['web', 'phone'])(
  '%s: no page starts another one, or waits for the 3D library',
  async (mode) => {
    const chunks = await buildChunks(mode)
    const pages = [...chunks.values()].filter(({ facadeModuleId }) =>
      facadeModuleId?.endsWith('.html'),
    )
    const mains = pages.map((page) => {
      const all = sourcesOf(page, chunks, true)
      return all.filter((source) => /^src\/pages\/[^/]+\/main\.ts$/.test(source))
    })
    expect(mains.length).toBeGreaterThan(3)
    expect(mains.filter(({ length }) => length !== 1)).toEqual([])

    const early = pages.filter((page) => sourcesOf(page, chunks, false).some(isLibrary))
    expect(early.map(({ name }) => name)).toEqual([])
    const drawing = pages.filter((page) => sourcesOf(page, chunks, true).some(isLibrary))
    expect(drawing.map(({ name }) => name)).not.toContain('estimate')
    expect(drawing.map(({ name }) => name)).toContain('three-d')
  },
)
