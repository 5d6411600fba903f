// `npm start`: the web pages, the phone's pages and the company's service from one server.
import { installPackages, root } from './install.mjs'

installPackages()
// Node 20 runs no TypeScript, so Vite loads the server; it exists only once packages are installed.
const { runnerImport } = await import('vite')
const { module } = await runnerImport(`${root}platform/server/start.ts`)
await module.start()
