// Installs what a fresh machine lacks, so that `npm start` and `npm test` work on a clean clone.
import { execFileSync, spawnSync } from 'node:child_process'
import { existsSync, lstatSync, statSync } from 'node:fs'
import { delimiter, join } from 'node:path'
import { fileURLToPath } from 'node:url'

export const root = fileURLToPath(new URL('..', import.meta.url))

/** Runs `npm ci` when packages are missing or older than the lock file. */
export function installPackages() {
  const packages = join(root, 'node_modules')
  // A link leads into another checkout, whose packages `npm ci` would delete first.
  if (lstatSync(packages, { throwIfNoEntry: false })?.isSymbolicLink()) return
  const installed = join(packages, '.package-lock.json')
  const wanted = join(root, 'package-lock.json')
  if (existsSync(installed) && statSync(installed).mtimeMs >= statSync(wanted).mtimeMs - 1000)
    return
  console.log('Installing packages …')
  execFileSync('npm', ['ci', '--no-audit', '--no-fund', '--loglevel=error'], {
    cwd: root,
    stdio: 'inherit',
  })
}

/** The Chromium that drives the browser tests: the setting CHROMIUM, else the first one on the PATH. */
export function findBrowser() {
  if (process.env.CHROMIUM) return process.env.CHROMIUM
  const names = ['chromium-headless-shell', 'chromium', 'google-chrome', 'chrome']
  return names
    .flatMap((name) =>
      (process.env.PATH ?? '').split(delimiter).map((folder) => join(folder, name)),
    )
    .find(existsSync)
}

/** Takes Chromium from Debian's packages when there is none and this user may install it. */
export function installBrowser() {
  if (findBrowser()) return
  const mayInstall = process.getuid?.() === 0 && spawnSync('apt-get', ['--version']).status === 0
  if (mayInstall) {
    console.log('Installing Chromium for the browser tests …')
    const apt = (...words) =>
      spawnSync('apt-get', words, { stdio: ['ignore', 'ignore', 'inherit'] })
    apt('update', '-qq')
    apt('install', '-yqq', '--no-install-recommends', 'chromium-headless-shell', 'fonts-liberation')
  }
  if (!findBrowser()) {
    console.error(
      'No Chromium found: install the package "chromium", or name the program in the setting CHROMIUM.',
    )
    process.exit(1)
  }
}
