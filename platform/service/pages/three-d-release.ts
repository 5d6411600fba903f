// A released room on paper: its three pictures and the ceilings to choose from, for whoever has the link.

import { html } from 'hono/html'
import { publicRelease } from '../endpoints/three-d-releases.ts'
import { type Call, refuse, type Service } from '../http.ts'
import { pictureAnswer } from '../images.ts'
import { FRAME_KINDS, type FrameKind, type ThreeDReleaseRecord } from '../state.ts'
import { branding, type Markup, messagePage, page } from './layout.ts'
import { localDate } from './local-date.ts'

/** The editor links to both; without a render farm they show the same. */
const PAGES = ['/presentation', '/pathtrace']
/**
 * Serves as route pattern and link template at once: Hono reads :token as a parameter, and
 * presentation puts the release's publicToken in its place.
 */
const FRAMES = '/api/three-d-releases/:token/frames'

const TEXT = {
  notFound: 'Версия не найдена',
  askAgain: 'Проверьте ссылку или попросите новую у компании.',
  noFrame: 'Кадр не найден.',
  photoRender: 'Новый потолок на фото комнаты',
}

/**
 * A frame kind without a caption is a type error here, so presentation can look one up for each of
 * FRAME_KINDS.
 */
const CAPTIONS: Record<FrameKind, string> = {
  general: 'Общий вид',
  ceiling: 'Потолок',
  detail: 'Детали',
}

/** Where the client tries ceilings on; of a room without measurements there are only pictures. */
export const clientRoomAddress = ({ publicToken, roomSpec }: ThreeDReleaseRecord) =>
  `${roomSpec ? '/viewer' : PAGES[0]}.html?${new URLSearchParams({ release: publicToken })}`

export function addThreeDReleasePages(service: Service) {
  const { app, files } = service
  // One handler answers four addresses, with and without .html. It takes the token from the
  // release query parameter, the one clientRoomAddress writes, and sends a message page with
  // status 404 when publicRelease finds nothing.
  const show = (call: Call) => {
    const release = publicRelease(service, call.req.query('release'))
    if (!release) return call.html(messagePage(TEXT.notFound, TEXT.askAgain), 404)
    const { company, projectName } = release
    return call.html(page(`${company.name}: ${projectName}`, company.theme, presentation(release)))
  }
  for (const address of PAGES) {
    app.get(address, show)
    app.get(`${address}.html`, show)
  }

  // A picture that is sent again gets another address.
  app.get(`${FRAMES}/:file`, async (call) => {
    const release = publicRelease(service, call.req.param('token'))
    // An unknown token leaves photoRender undefined and frames empty, so it ends in the same 404
    // as an unknown file name.
    const { frames = {}, photoRender } = release ?? {}
    // The name from the address is only compared with the names this release holds, and files.read
    // gets the one that matched. Any other name is refused before storage is read.
    const file = [photoRender, ...Object.values(frames)].find(
      (name) => name === call.req.param('file'),
    )
    if (!file) return refuse(call, 404, TEXT.noFrame)
    // The content type follows from the field that held the name, not from its ending.
    return pictureAnswer(await files.read(file), file === photoRender ? 'image/jpeg' : 'image/png')
  })
}

/**
 * photoRender and roomSpec may be missing. The html helper prints nothing for undefined or null,
 * so the photo, or the variants together with the link to the room, then drop out while the frames
 * stay.
 */
function presentation(release: ThreeDReleaseRecord): Markup {
  const { company, projectName, createdAt, variants, roomSpec, publicToken } = release
  const { frames, photoRender } = release
  const folder = FRAMES.replace(':token', publicToken)
  return html`<main class="sheet">
    ${branding(company.profile)}
    <header>
      <p class="muted">Версия от ${localDate(createdAt, { dateStyle: 'long' })}</p>
      <h1>${projectName}</h1>
    </header>
    ${
      photoRender &&
      html`<figure>
        <img src="${folder}/${photoRender}" alt="${TEXT.photoRender}" />
        <figcaption>${TEXT.photoRender}</figcaption>
      </figure>`
    }
    ${FRAME_KINDS.map(
      (kind) =>
        html`<figure>
          <img src="${folder}/${frames[kind]}" alt="${CAPTIONS[kind]}" width="1600" height="1000" />
          <figcaption>${CAPTIONS[kind]}</figcaption>
        </figure>`,
    )}
    ${
      roomSpec &&
      html`<section>
        <h2>Варианты потолка</h2>
        <ul>
          ${variants.map(({ name, description }) => html`<li>${name}: ${description}</li>`)}
        </ul>
      </section>
      <p class="links screen-only"><a class="button" href="${clientRoomAddress(release)}">Открыть интерактивную комнату</a></p>`
    }
  </main>`
}
