import { load } from './core.mjs'
import { roomOf } from './lib.mjs'
const core = await load()
process.chdir('/tmp/base')
const { runnerImport } = await import('/work/main/node_modules/vite/dist/node/index.js')
const { ceilingEdges } = (await runnerImport('/tmp/base/src/core/three-d-room/index.ts', { configFile: false })).module
const { distanceToSegment } = (await runnerImport('/tmp/base/src/core/room-spec/polygons.ts', { configFile: false })).module
for (const id of ['r3x5', 'L', 'bay', 'circle', 'three']) {
  const e = ceilingEdges(roomOf(id).roomSpec)
  const t = performance.now()
  let s = 0
  for (let i = 0; i < 1024; i++) s += Math.min(...e.map(({ a, b }) => distanceToSegment({ x: i % 32 / 8, z: i / 256 }, a, b)))
  console.log(id, e.length, (performance.now() - t).toFixed(1))
}
process.exit()
