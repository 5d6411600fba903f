// The service's own pages: its main page, the printed estimate, and the client's version of one.

import { html } from 'hono/html'
import { checkPictureOf } from '../../../src/core/former-picture.ts'
import { mayEnter, maySee } from '../credentials.ts'
import { DEMO_MODULE } from '../demo/company.ts'
import { mediaOf } from '../endpoints/estimates.ts'
import { RELEASE_PAGE } from '../endpoints/releases.ts'
import { chosenPictures, visualizationAnswer } from '../generations.ts'
import type { Service } from '../http.ts'
import { type EstimateRecord, findModule } from '../state.ts'
import { choiceForRoom } from '../three-d/projects.ts'
import { estimateDocument } from './estimate-document.ts'
import { printedRooms } from './estimate-sums.ts'
import { addFont } from './font.ts'
import { type Markup, messagePage, page } from './layout.ts'
import { mainPage } from './main-page.ts'
import { addThreeDReleasePages } from './three-d-release.ts'

/**
 * Sets up the routes for the main page, the printed estimate and the released version, then lets
 * two other modules add theirs. Both estimate routes take the same path: find the stored entry,
 * decide whether this reader may see it, build the sheet with `estimateDocument` and frame it with
 * `page`. They differ in what opens them: the printed estimate needs credentials and reads the
 * current record, while a release needs its token and is printed from its own fields. Refusals are
 * pages too, with a fitting status.
 */
const TEXT = {
  noModule: 'Такой компании здесь нет.',
  noEstimate: 'Такой сметы нет, или она вам не видна.',
  noRelease: 'Проверьте ссылку или попросите новую у компании.',
  revoked: 'Компания отозвала эту ссылку. Попросите у неё новую.',
  revokedForClient: 'Ссылка отозвана: эту версию видит только компания.',
}

/** Asks for the workshop's sheet in the address of a printed estimate. */
const WORKSHOP = 'workshop'

/**
 * Handlers look up `state` and `records` when a request comes, so a page shows the data of that
 * moment.
 */
export function addPages(service: Service) {
  const { app, state, records, now } = service
  app.get('/', (call) => {
    // `??` stands in for a missing parameter only: "/" opens the demo company, while "/?module="
    // with an unknown key ends in the 404 below instead of falling back to the demo.
    const module = findModule(state, call.req.query('module') ?? DEMO_MODULE)
    if (!module) return call.html(messagePage('Компания не найдена', TEXT.noModule), 404)
    return call.html(mainPage(service, module))
  })

  app.get('/estimate-print.html', (call) => {
    call.header('Cache-Control', 'no-store') // Somebody else may sign in next.
    const credentials = call.get('credentials')
    const module = findModule(state, call.req.query('module'))
    if (!module) return call.html(messagePage('Компания не найдена', TEXT.noModule), 404)
    // Stands before the search for the estimate, so a reader without access gets the same form and
    // 401 whether or not that estimate exists. After signing in, the form reloads this same
    // address and the checks run again.
    if (!mayEnter(credentials, module.key)) return call.html(signInPage(module.key), 401)
    const record = records.find('estimates', call.req.query('estimate') ?? '')
    // For a missing record `record?.moduleKey` is undefined and differs from the key. So an
    // unknown estimate, another company's and one hidden from this reader all get the same answer,
    // and below this line `record` is certain to exist.
    if (record?.moduleKey !== module.key || !maySee(credentials, record))
      return call.html(messagePage('Смета не найдена', TEXT.noEstimate), 404)
    const { document, number, summary, revision, updatedAt } = record
    // Only the presence of the parameter counts: "&workshop" without a value reads as an empty
    // string, which is not undefined.
    const isForWorkshop = call.req.query(WORKSHOP) !== undefined
    // Gives addresses, not pictures; the browser asks for each one itself. Photo p1 of room r2 in
    // estimate e3 becomes "/api/admin/estimates/e3/rooms/r2/photos/p1/full".
    const photosOf = (roomId: string) =>
      mediaOf(record, roomId).photos.map(({ id }) =>
        ['/api/admin/estimates', record.id, 'rooms', roomId, 'photos', id, 'full'].join('/'),
      )
    const choiceOf = (roomId: string) => choiceForRoom({ estimateId: record.id, roomId }, service)
    // `number` and `summary` lie beside the document in the record and are merged in, because the
    // sums are printed from `summary`. Photos and choices go to the workshop's sheet alone; the
    // client's gets a notice and a link to the workshop's. That link is the present query with one
    // more parameter: "?module=a&estimate=b" becomes "?module=a&estimate=b&workshop", and being
    // relative it keeps the path.
    const printed = estimateDocument({
      estimate: { ...document, number, summary },
      revision,
      profile: module.profile,
      date: updatedAt,
      audience: isForWorkshop ? 'workshop' : 'client',
      pictures: chosenPictures(record),
      ...(isForWorkshop
        ? { photosOf, choiceOf }
        : {
            workshopSheet: `${new URL(call.req.url).search}&${WORKSHOP}`,
            notice: pictureNotice(record, now()),
          }),
    })
    // Pages of the same origin may show the estimate in a frame, other sites may not.
    call.header('Content-Security-Policy', "frame-ancestors 'self'")
    return call.html(page(`Смета № ${number}`, module.theme, printed))
  })

  app.get(RELEASE_PAGE, (call) => {
    call.header('Cache-Control', 'no-store') // "Back" would still show what was revoked.
    // The token is all that a client needs: credentials are looked at only if the release has been
    // revoked.
    const release = records
      .list('estimate-releases')
      .find(({ token }) => token === call.req.query('release'))
    if (!release) return call.html(messagePage('Смета не найдена', TEXT.noRelease), 404)
    // Profile and theme come from the release as well, not from the module as in the route above.
    const { estimate, revision, profile, theme, createdAt, pictures, estimateId } = release
    const isRevoked = release.revokedAt !== null
    // Needed only to decide who may see a revoked release. Without the record a valid release
    // still opens, but a revoked one answers 410 to everybody, the company included.
    const record = records.find('estimates', estimateId)
    // The company still sees what it has revoked: it has to answer for it months later.
    if (isRevoked && !(record && maySee(call.get('credentials'), record)))
      return call.html(messagePage('Ссылка больше не действует', TEXT.revoked), 410)
    const printed = estimateDocument({
      estimate,
      revision,
      profile,
      date: createdAt,
      audience: 'client',
      pictures,
      ...(isRevoked && { notice: TEXT.revokedForClient }),
    })
    return call.html(page(`${profile.companyName}: смета № ${estimate.number}`, theme, printed))
  })

  addThreeDReleasePages(service)
  addFont(service)
}

function pictureNotice(record: EstimateRecord, now: Date): string {
  // Only rooms that are printed count: a warning about a room left out of the estimate would point
  // at nothing on the sheet.
  const rooms = printedRooms(record.document).filter(({ id, ceilingSelection }) => {
    const { visualization } = mediaOf(record, id)
    return visualizationAnswer(visualization, ceilingSelection, now).needsReview
  })
  // Two such rooms, Кухня and Зал, are passed on as "«Кухня», «Зал»". With none the notice is an
  // empty string.
  return rooms.length > 0 ? checkPictureOf(rooms.map(({ name }) => `«${name}»`).join(', ')) : ''
}

/** A new tab has the session's cookie only; whoever came by another way signs in here. */
function signInPage(moduleKey: string): Markup {
  // The script sends the form, and `preventDefault` has to come first: a form without a method
  // would go by GET, with the password in the address. The company's key travels in `data-module`,
  // since `html` escapes for markup and not for script. A refusal shows the `error` of the answer;
  // an answer that is not JSON lands in `catch`, like a lost connection.
  return messagePage(
    'Войдите, чтобы открыть смету',
    'Подойдёт тот же вход, что и на странице смет.',
    html`<form data-module="${moduleKey}">
        <label>Логин<input name="login" autocomplete="username" /></label>
        <label>Пароль<input name="password" type="password" autocomplete="current-password" /></label>
        <button>Войти</button>
        <p class="warning" role="status"></p>
      </form>
      <script>
        document.forms[0].addEventListener('submit', async (event) => {
          event.preventDefault()
          const form = event.target
          const { login, password } = Object.fromEntries(new FormData(form))
          const moduleKey = form.dataset.module
          const status = form.querySelector('[role=status]')
          try {
            const answer = await fetch('/api/module-login', {
              method: 'POST',
              headers: { 'Content-Type': 'application/json' },
              body: JSON.stringify({ moduleKey, login, password }),
            })
            if (answer.ok) location.reload()
            else status.textContent = (await answer.json()).error
          } catch {
            status.textContent = 'Сервер не отвечает. Проверьте подключение.'
          }
        })
      </script>`,
  )
}
