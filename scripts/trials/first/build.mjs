// node build.mjs ROOT OUT
import { build } from '/tmp/base/node_modules/vite/dist/node/index.js'
const [root, out] = process.argv.slice(2)
// Vite takes the working folder as its root, so this precedes the build. Setting PLAIN leaves the
// room sheets out.
process.chdir(root)
if (!process.env.PLAIN) process.env.ROOM_SHEETS = 'true'
await build({ configFile: root + '/vite.config.ts', mode: 'web', logLevel: 'warn', build: { outDir: out, emptyOutDir: true } })
