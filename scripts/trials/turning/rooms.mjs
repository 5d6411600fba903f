import { writeFileSync, mkdirSync } from 'node:fs'
import { ROOMS } from 'ROOMS/rooms.mjs'
process.chdir('/tmp/turning/base')
const { runnerImport } = await import('/work/main/node_modules/vite/dist/node/index.js')
const imp = async (p) => (await runnerImport('/tmp/turning/base/' + p)).module
const { buildRoomSpec } = await imp('src/core/room-spec/index.ts')
const { CEILING_PRESETS, designRoom, presetDesign, snapshotCatalog, variantsForProject } = await imp('src/core/design-commands/index.ts')
const { templateFor } = await imp('src/core/three-d-project/index.ts')
const { threeDCatalog } = await imp('platform/service/demo/catalog.ts')
mkdirSync('/tmp/turning/rooms', { recursive: true })
const catalog = snapshotCatalog(threeDCatalog())
for (const r of ROOMS) {
  const { spec, error } = buildRoomSpec({ measurement: { mode: 'contour', heightMm: r.h, vertices: r.v }, openings: r.openings.map((o) => ({ ...o, origin: 'manual', confirmed: true })), ceilingZones: r.zones, obstacles: r.obst, cutouts: r.cutouts,
    features: { levels: r.zones, obstacles: r.obst } })
  if (!spec) { console.log(r.id, error); continue }
  const obstacles = r.f.map(([type, x, z, rotationY, more], i) => ({ ...templateFor(type), ...more, id: `i${i}`, type, x, z, rotationY }))
  const context = designRoom(spec, catalog, { snapshot: true, sceneObstacles: obstacles })
  const variants = variantsForProject({}, context)
  writeFileSync(`/tmp/turning/rooms/${r.id}.json`, JSON.stringify({ roomSpec: spec, placementCatalog: catalog, scene: { obstacles }, variants }))
  console.log(r.id, variants.length, JSON.stringify(spec.levels ?? spec.ceilingLevels)?.slice(0, 120))
}
process.exit()
