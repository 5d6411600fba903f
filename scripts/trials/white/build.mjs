// node build.mjs ROOT OUT : the client's page alone, built from that checkout
import { pathToFileURL } from 'node:url'
const [root, out] = process.argv.slice(2)
const { build, loadConfigFromFile } = await import('/work/main/node_modules/vite/dist/node/index.js')
process.chdir(root)
const { config } = await loadConfigFromFile({ command: 'build', mode: 'web' }, `${root}/vite.config.ts`)
config.build.rolldownOptions.input = [`${root}/src/viewer.html`]
config.build.outDir = out
await build({ ...config, configFile: false, mode: 'web', logLevel: 'warn' })
