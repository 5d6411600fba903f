// On a phone the app lies on the device. Here it comes from a server, so this worker keeps its page: a reload
// without a network finds it too. What the page loads, now or later, it takes into the browser's own cache; the
// framed pages open only for whom the service has answered.

const FILES = ['estimate.html', 'mobile-config.js']
const STORE = 'phone-pages'

interface WorkerEvent extends Event {
  waitUntil(work: Promise<unknown>): void
}

interface FetchEvent extends WorkerEvent {
  request: Request
  respondWith(answer: Promise<Response>): void
}

addEventListener('install', (event) => {
  const kept = caches.open(STORE).then((store) => store.addAll(FILES.map(addressOf)))
  ;(event as WorkerEvent).waitUntil(Promise.all([kept, takeAlong()]))
})

addEventListener('fetch', (event) => {
  const asked = event as FetchEvent
  const { origin, pathname } = new URL(asked.request.url)
  if (!FILES.map(addressOf).includes(origin + pathname)) return
  asked.respondWith(newest(asked.request))
  asked.waitUntil(takeAlong().catch(() => {})) // without a network the files loaded before serve
})

/** The pages' files lie one folder above this worker. */
const addressOf = (file: string) => new URL(`../${file}`, location.href).href

/** Asks the server first, so that a page that was built anew shows at once. */
async function newest(request: Request): Promise<Response> {
  const store = await caches.open(STORE)
  const [address = ''] = request.url.split('?')
  try {
    const answer = await fetch(request)
    if (answer.ok) await store.put(address, answer.clone())
    return answer
  } catch {
    return (await store.match(address)) ?? Response.error()
  }
}

/** Loads every file once for each build. */
async function takeAlong() {
  const list = addressOf('assets/')
  const [store, answer] = await Promise.all([caches.open(STORE), fetch(list)])
  const names = await answer.clone().text()
  if (names === (await (await store.match(list))?.text())) return
  const files = (JSON.parse(names) as string[]).map((name) => fetch(addressOf(`assets/${name}`)))
  for (const file of await Promise.all(files)) await file.arrayBuffer()
  await store.put(list, answer)
}
