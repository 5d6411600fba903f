/*
 * Builds the pages in memory and prints the gzipped size of the scripts behind the viewer and its
 * scene, then their sum.
 */
import { build } from '/work/main/node_modules/vite/dist/node/index.js'
import { gzipSync } from 'node:zlib'
process.chdir('/work/main')
if (process.argv[2]) process.env.ROOM_SHEETS = 'true'
const { output } = await build({ mode: 'web', logLevel: 'error', build: { write: false } })
const chunks = new Map(output.filter((c) => c.type === 'chunk').map((c) => [c.fileName, c]))
/**
 * Follows static imports only; what is loaded on demand must be named as a start below. Chunks
 * already seen are skipped, so shared ones count once and circles end.
 */
const seen = new Set(); const add = (n) => { if (seen.has(n) || !chunks.has(n)) return; seen.add(n); chunks.get(n).imports.forEach(add) }
for (const c of chunks.values()) if (c.facadeModuleId?.endsWith('viewer.html') || c.facadeModuleId?.endsWith('viewer/scene/index.ts')) add(c.fileName)
let sum = 0
// The first number is gzipped, those beside the modules are not, so they do not add up to it. The
// 14 largest modules are shown.
for (const n of seen) { const c = chunks.get(n), z = gzipSync(c.code).length; sum += z; console.log(z, n, Object.entries(c.modules).map(([m, x]) => [m.split('/').slice(-3).join('/'), x.renderedLength]).sort((a, b) => b[1] - a[1]).slice(0, 14).map((x) => x.join(':')).join('  ')) }
console.log(sum)
