// Stands in for the phone's native shell in a desktop browser: it offers the native bridge that
// @capacitor/core looks for, so the phone's pages run unchanged. Load it before any page module.
//
// A test sends the app's events itself: dispatchEvent(new CustomEvent('phone:backButton')).

import { addressInWebView, filesystemPlugin } from './files.ts'
import { offerMicrophone } from './microphone.ts'
import pagesWorker from './pages-worker.ts?worker&url'
import { roomCapturePlugin } from './room-capture.ts'
import { openShareSheet, type ShareOptions } from './share-sheet.ts'

// biome-ignore lint/suspicious/noExplicitAny: every plugin method takes a record of its own.
type Method = (options: any, tell?: (event: unknown) => void) => unknown

/** Started with the first call: a framed page must not lock its parent out of the database. */
let worker: Worker | undefined
const waiting = new Map<number, { resolve(value: unknown): void; reject(error: Error): void }>()
let calls = 0

function startWorker(): Worker {
  const started = new Worker(new URL('./sqlite-worker.ts', import.meta.url), { type: 'module' })
  started.addEventListener('message', ({ data: { id, value, error } }) => {
    const call = waiting.get(id)
    waiting.delete(id)
    if (error) call?.reject(new Error(error))
    else call?.resolve(value)
  })
  return started
}

const sqlite =
  (method: string): Method =>
  (options) =>
    new Promise((resolve, reject) => {
      worker ??= startWorker()
      calls += 1
      waiting.set(calls, { resolve, reject })
      worker.postMessage({ id: calls, method, options })
    })

const SQLITE_METHODS = [
  'createConnection',
  'checkConnectionsConsistency',
  'isDBOpen',
  'open',
  'execute',
  'query',
  'run',
]

const VAULT_KEY = 'phone-vault'
const appListeners = new Map<string, () => void>()

const plugins: Record<string, Record<string, Method>> = {
  CapacitorSQLite: Object.fromEntries(SQLITE_METHODS.map((method) => [method, sqlite(method)])),
  Filesystem: filesystemPlugin,
  RoomCapture: roomCapturePlugin,
  SessionVault: {
    get: () => ({ value: localStorage.getItem(VAULT_KEY) }),
    set({ value }) {
      if (value === null) localStorage.removeItem(VAULT_KEY)
      else localStorage.setItem(VAULT_KEY, value)
    },
  },
  App: {
    addListener({ eventName }, tell) {
      const listener = (event: Event) => tell?.((event as CustomEvent).detail ?? {})
      const id = String(appListeners.size + 1)
      addEventListener(`phone:${eventName}`, listener)
      appListeners.set(id, () => removeEventListener(`phone:${eventName}`, listener))
      return id
    },
    removeListener: ({ callbackId }) => appListeners.get(callbackId)?.(),
    exitApp: () => send('exit'),
  },
  Share: {
    share: (options: ShareOptions) => openShareSheet(options),
  },
}

function send(eventName: string, detail: object = {}) {
  dispatchEvent(new CustomEvent(`phone:${eventName}`, { detail }))
}

document.addEventListener('visibilitychange', () => {
  const isActive = !document.hidden
  send('appStateChange', { isActive })
  send(isActive ? 'resume' : 'pause')
})

/** The camera: a desktop has none, so the employee picks a picture. */
function takePhoto(): Promise<Blob> {
  const input = document.createElement('input')
  input.type = 'file'
  input.accept = 'image/*'
  return new Promise((resolve, reject) => {
    const cancelled = () => reject(new Error('съёмка отменена'))
    input.onchange = () => (input.files?.[0] ? resolve(input.files[0]) : cancelled())
    input.oncancel = cancelled
    input.click()
  })
}

async function call(plugin: string, method: string, ...options: Parameters<Method>) {
  const answer = plugins[plugin]?.[method]
  if (!answer) throw new Error(`The simulated phone has no ${plugin}.${method}`)
  return answer(...options)
}

offerMicrophone()
// A private window may refuse the worker; the pages then need the server at each start.
navigator.serviceWorker?.register(pagesWorker, { type: 'module', scope: './' }).catch(() => {})

Object.assign(window, {
  KORVANT_TAKE_PHOTO: takePhoto,
  androidBridge: {},
  Capacitor: {
    isNativePlatform: () => true,
    getPlatform: () => 'android',
    PluginHeaders: Object.entries(plugins).map(([name, methods]) => ({
      name,
      methods: Object.keys(methods).map((method) => ({
        name: method,
        rtype: method === 'addListener' ? 'callback' : 'promise',
      })),
    })),
    nativePromise: call,
    nativeCallback: call,
    convertFileSrc: addressInWebView,
  },
})
