// The rules of the product, as they were before today's mends: both versions are measured by the same.
import { createRequire } from 'node:module'
process.chdir('/tmp/base')
const { runnerImport } = await import('/work/main/node_modules/vite/dist/node/index.js')
const imp = async (p) => (await runnerImport('/tmp/base/' + p, { configFile: false, logLevel: 'error' })).module
export async function load() {
  const parts = await Promise.all(['src/core/room-spec/index.ts', 'src/core/design-commands/index.ts', 'src/core/three-d-project/index.ts', 'platform/service/demo/catalog.ts'].map(imp))
  return Object.assign({}, ...parts)
}
