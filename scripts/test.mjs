// `npm test`: types, lint, unit and browser tests. Closes with "tests: N passed, N failed".
import { spawnSync } from 'node:child_process'
import { installBrowser, installPackages, root } from './install.mjs'

installPackages()
installBrowser()
const steps = [
  ['tsc', '-p', '.'],
  ['tsc', '-p', 'src/core'],
  ['biome', 'check', '--error-on-warnings', '.'],
  ['vitest', 'run', '--project', 'unit', '--project', 'browser'],
]
for (const [program, ...words] of steps) {
  const { status } = spawnSync(`${root}node_modules/.bin/${program}`, words, {
    cwd: root,
    stdio: 'inherit',
  })
  if (status !== 0) {
    console.error(`\n${program} found something to mend.`)
    process.exit(status ?? 1)
  }
}
