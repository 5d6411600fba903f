// On a phone the app lies on the device. Here it comes from a server, so this worker keeps its page: a reload
// without a network finds it too. What the page loads stays in the browser's own cache, and the framed pages
// open only for whom the service has answered.

const FILES = ['estimate.html', 'mobile-config.js']
const STORE = 'phone-pages'

interface FetchEvent extends Event {
  request: Request
  respondWith(answer: Promise<Response>): void
}

addEventListener('install', (event) => {
  const kept = caches.open(STORE).then((store) => store.addAll(FILES.map(addressOf)))
  ;(event as Event & { waitUntil(work: Promise<void>): void }).waitUntil(kept)
})

addEventListener('fetch', (event) => {
  const asked = event as FetchEvent
  const { origin, pathname } = new URL(asked.request.url)
  if (FILES.map(addressOf).includes(origin + pathname)) asked.respondWith(newest(asked.request))
})

/** The worker itself lies in a folder below them. */
const addressOf = (file: string) => new URL(`../${file}`, location.href).href

/** A page that was built anew comes at once. */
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
