// node rooms.mjs : writes /tmp/white/rooms/*.json, releases as the service sends them
import { writeFileSync } from 'node:fs'
import { ROOMS as REAL } from 'ROOMS/rooms.mjs'
import { load } from './core.mjs'
const V = (plan) => plan.split(',').map((p, i) => { const [xMm, yMm] = p.trim().split(' ').map(Number); return { id: 'v' + i, xMm, yMm } })
const op = (type, w, offsetMm, widthMm, heightMm, sillMm = 0) => ({ id: `${type}-${w}-${offsetMm}`, type, wallId: 'v' + w, fromVertexId: 'v' + w, offsetMm, widthMm, heightMm, sillMm })
const ROOMS = [...REAL,
  { id: 'U', v: V('0 0, 6400 0, 6400 5000, 4400 5000, 4400 2000, 2000 2000, 2000 5000, 0 5000'), h: 2700, openings: [op('window', 0, 2300, 1800, 1450, 850), op('door', 2, 500, 900, 2050)], f: [['sofa', 3.2, 0.5, 180], ['bed', 5.4, 4, 0, { width: 1.4 }], ['desk', 0.4, 4, -90]] },
  { id: 'high', v: V('0 0, 5000 0, 5000 5600, 0 5600'), h: 3800, openings: [op('window', 0, 800, 1400, 2400, 700), op('window', 0, 2800, 1400, 2400, 700), op('door', 2, 400, 1000, 2300)], f: [['sofa', 2.5, 5.1, 0], ['coffee_table', 2.5, 4], ['shelf', 0.25, 2.5, -90], ['armchair', 4.3, 3, 90]] },
  { id: 'nursery', v: V('0 0, 3800 0, 3800 2900, 0 2900'), h: 2600, openings: [op('window', 1, 800, 1300, 1400, 850), op('door', 3, 200, 800, 2050)], f: [['bed', 0.6, 1.9, -90, { width: 0.9, depth: 1.9 }], ['wardrobe', 2.2, 0.3, 180, { width: 1.6, height: 2.3 }], ['desk', 2.6, 2.55, 0]] },
]
const FIN = [['white', 'oak'], ['warm', 'dark'], ['grey', 'stone'], ['warm', 'oak'], ['grey', 'dark'], ['white', 'stone']]
const { buildRoomSpec, designRoom, snapshotCatalog, variantsForProject, templateFor, threeDCatalog } = await load()
const catalog = snapshotCatalog(threeDCatalog())
ROOMS.forEach((r, n) => {
  const { spec, error } = buildRoomSpec({ measurement: { mode: 'contour', heightMm: r.h, vertices: r.v }, openings: r.openings.map((o) => ({ ...o, origin: 'manual', confirmed: true })), ceilingZones: r.zones?.map((z) => ({ ...z, origin: 'manual', confirmed: true })), obstacles: r.obst?.map((o) => ({ ...o, origin: 'manual', confirmed: true })), cutouts: r.cutouts })
  if (!spec) return console.log(r.id, error)
  const obstacles = r.f.map(([type, x, z, rotationY = 0, more], i) => ({ ...templateFor(type), ...more, id: `i${i}`, type, x, z, rotationY }))
  const context = designRoom(spec, catalog, { snapshot: true, sceneObstacles: obstacles })
  const [wall, floor] = FIN[n % FIN.length]
  writeFileSync(`/tmp/white/rooms/${r.id}.json`, JSON.stringify({ roomSpec: spec, placementCatalog: catalog, scene: { obstacles, interior: { wall, floor } }, variants: variantsForProject({}, context) }))
  console.log(r.id, wall, floor, context.levels.map((l) => l.height).join())
})
process.exit()
