// node serve.mjs ROOT OUT PORT : builds web pages, serves with a fresh service; writes OUT/info.json
import { writeFileSync, mkdirSync } from 'node:fs'
import { createRequire } from 'node:module'
const [root, out, port] = process.argv.slice(2)
process.chdir(root)
const { runnerImport, build } = await import('/work/main/node_modules/vite/dist/node/index.js')
mkdirSync(out, { recursive: true })
if (!process.env.NOBUILD) await build({ configFile: `${root}/vite.config.ts`, mode: 'web', logLevel: 'warn', build: { outDir: `${out}/web`, emptyOutDir: true } })
const { module: server } = await runnerImport(`${root}/platform/server/index.ts`)
const { module: svc } = await runnerImport(`${root}/platform/service/index.ts`)
let service
const s = await server.serve({ web: `${out}/web`, phone: `${out}/web`, port: Number(port ?? 0),
  service: (o) => { service = svc.createService({ appOrigins: [o.phone] }); return svc.serviceMiddleware(service) } })
const sv = await service
const releases = sv.records.list('three-d-releases').map(({ publicToken, roomSpec, variants }) => ({ publicToken, variants: variants.map(v=>v.design) }))
writeFileSync(`${out}/info.json`, JSON.stringify({ web: s.web, pid: process.pid, releases }))
console.log('ready', s.web)
