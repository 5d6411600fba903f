// node build.mjs ROOT OUT
import { build } from '/tmp/base/node_modules/vite/dist/node/index.js'
const [root, out] = process.argv.slice(2)
process.chdir(root)
process.env.ROOM_SHEETS = 'true'
// Left unminified, so that function names stay readable in profiles and traces of the built pages.
await build({ configFile: root + '/vite.config.ts', mode: 'web', logLevel: 'warn', build: { minify: false, outDir: out, emptyOutDir: true } })
