// `npm test`: types, lint, unit and browser tests. Closes with "tests: N passed, N failed".
import { spawn } from 'node:child_process'
import { installBrowser, installPackages, root } from './install.mjs'

installPackages()
installBrowser()
const steps = [
  ['tsc', '-p', '.'],
  ['tsc', '-p', 'src/core'],
  ['biome', 'check', '--error-on-warnings', '.'],
  ['vitest', 'run', '--project', 'tests'],
]

// The steps run side by side: the tests load their code at first, and leave processors free.
const runs = steps.map(([program, ...words]) => {
  const run = spawn(`${root}node_modules/.bin/${program}`, words, { cwd: root, stdio: 'inherit' })
  return run.on('exit', (status) => {
    if (status === 0 || process.exitCode) return
    console.error(`\n${program} found something to mend.`)
    process.exitCode = status ?? 1
    for (const other of runs) other.kill()
  })
})
