import { basename, resolve } from 'node:path'
import { defineConfig, type Plugin } from 'vite'
import { configurationSource } from './platform/host/mobile-config.ts'
import { iconSheet } from './scripts/icon-sheet.ts'
import { FINISH_CHOICES, FINISHES } from './src/core/design-commands/tables.ts'
import { FURNITURE_LABELS } from './src/core/furniture-shapes/tables.ts'

const root = resolve(import.meta.dirname, 'src')
const pages = ['index', 'estimate', 'three-d', 'viewer', 'selftest']
// The oldest browsers in which all pages work. What they lack stands in `widgets/older-browsers.ts`.
const browsers = ['chrome111', 'firefox115', 'safari16.4', 'ios16.4']
// On a slow machine `npm start` would begin with pages of warnings about the bundler's own timing.
const checks = { bundlerTimings: false }
// Rooms to look at, for the tests and `scripts/room-sheets.mjs`.
if (process.env.VITEST || process.env.ROOM_SHEETS) pages.push('room-sheet')

function buildConfiguration(phone: boolean): Plugin {
  return {
    name: 'build-configuration',
    transformIndexHtml: {
      order: 'post',
      handler: () => [
        { tag: 'script', attrs: { src: './mobile-config.js' }, injectTo: 'head-prepend' },
      ],
    },
    generateBundle() {
      this.emitFile({
        type: 'asset',
        fileName: 'mobile-config.js',
        source: configurationSource(phone),
      })
    },
  }
}

/** Keeps `<script data-only="phone">` on the phone's pages only, and so for `phone-shell`. */
function scriptsOfSetting(mode: string): Plugin {
  return {
    name: 'scripts-of-setting',
    transformIndexHtml: {
      order: 'pre',
      handler: (html) =>
        html.replace(/^.*<script[^>]* data-only="([\w-]+)".*\n/gm, (line, setting) =>
          mode.startsWith(setting) ? line.replace(/ data-only="[\w-]+"/, '') : '',
        ),
    },
  }
}

/**
 * What a page finds around it: before its own scripts what older browsers lack, on the phone the app's
 * bootstrap script after them, and in `phone-shell` the simulated native shell before them.
 */
function hostAround(mode: string): Plugin {
  const script = (src: string, injectTo: 'head-prepend' | 'body') => ({
    tag: 'script',
    attrs: { type: 'module', src },
    injectTo,
  })
  return {
    name: 'host-around',
    transformIndexHtml: {
      order: 'pre',
      handler: () => [
        script('./widgets/older-browsers.ts', 'head-prepend'),
        ...(mode === 'phone-shell'
          ? [script('../platform/phone-shell/phone-shell.ts', 'head-prepend')]
          : []),
        ...(mode.startsWith('phone') ? [script('../platform/host/app-bootstrap.ts', 'body')] : []),
      ],
    },
  }
}

/** The sheet stands in the page: a file would be asked for at every drawn icon, and fail offline. */
function icons(): Plugin {
  return {
    name: 'icon-sheet',
    transformIndexHtml: () => [
      { tag: 'div', attrs: { hidden: true }, children: iconSheet(), injectTo: 'body-prepend' },
    ],
  }
}

/** Writes the tables' choices into the page, so that they are there as soon as it is seen. */
function choices(): Plugin {
  const finishesFor = (reader: 'client' | 'editor') =>
    FINISHES.map((finish) => [finish, FINISH_CHOICES[finish][reader]])
  const lists = {
    furniture: Object.entries(FURNITURE_LABELS),
    finishes: finishesFor('editor'),
    'finishes for clients': finishesFor('client'),
  }
  return {
    name: 'choices',
    transformIndexHtml: (html) =>
      Object.entries(lists).reduce((page, [name, entries]) => {
        const options = entries.map(
          ([value, label]) => `<option value="${value}">${label}</option>`,
        )
        return page.replace(`<!-- ${name} -->`, options.join('\n'))
      }, html),
  }
}

/** The client waits for the room: what draws it is asked for with the page, not by the page's own script. */
function scenesAtOnce(): Plugin {
  return {
    name: 'scenes-at-once',
    transformIndexHtml: {
      order: 'post',
      handler(html, { path, bundle = {} }) {
        const chunks = Object.values(bundle).filter((file) => file.type === 'chunk')
        const scene = resolve(root, 'pages', basename(path, '.html'), 'scene/index.ts')
        const files = new Set<string>()
        const add = (name: string | undefined) => {
          const chunk = chunks.find(({ fileName }) => fileName === name)
          if (!chunk || files.has(chunk.fileName) || html.includes(chunk.fileName)) return
          files.add(chunk.fileName)
          for (const imported of chunk.imports) add(imported)
        }
        add(chunks.find(({ facadeModuleId }) => facadeModuleId === scene)?.fileName)
        return Array.from(files, (file) => ({
          tag: 'link',
          attrs: { rel: 'modulepreload', crossorigin: true, href: `./${file}` },
          injectTo: 'head',
        }))
      },
    },
  }
}

/**
 * The modes: `web` (the service's pages), `phone` (the pages inside the native shell) and
 * `phone-shell` (the phone's pages with a simulated shell, for a desktop browser).
 */
export default defineConfig(({ mode }) => ({
  root,
  publicDir: false,
  base: './',
  plugins: [
    hostAround(mode),
    scriptsOfSetting(mode),
    buildConfiguration(mode.startsWith('phone')),
    icons(),
    choices(),
    scenesAtOnce(),
  ],
  worker: { format: 'es', rolldownOptions: { checks } },
  build: {
    target: browsers,
    outDir: resolve(import.meta.dirname, 'dist', mode),
    emptyOutDir: true,
    chunkSizeWarningLimit: 1200,
    rolldownOptions: {
      checks,
      input: pages.map((page) => resolve(root, `${page}.html`)),
      // The PDF library names these for features that no page uses: 390 KB that nothing loads.
      external: ['canvg', 'dompurify', 'html2canvas'],
    },
  },
}))
