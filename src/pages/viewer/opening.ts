// From the link to a room that the client can change: the service's answer, the session over it, and the
// header that says whose room it is.

import {
  createDesignSession,
  createSaveTracker,
  designRoom,
} from '../../core/design-commands/index.ts'
import { formatQuantity } from '../../core/estimate-calculation/index.ts'
import { partsWithPhones } from '../../core/phone-numbers.ts'
import { isHeightAssumed } from '../../core/room-spec/index.ts'
import { type Checked, fieldsOf } from '../../core/unknown-values.ts'
import { answerBody } from '../../data/answer-body.ts'
import { applyCompanyBranding } from '../../widgets/company-branding.ts'
import { applyCompanyTheme } from '../../widgets/company-theme.ts'
import { byId, el } from '../../widgets/dom.ts'
import { dotted } from '../../widgets/parts.ts'
import { type ClientRelease, readRelease } from './release.ts'
import { requestRelease, sentenceIn } from './service.ts'
import { type OpenedRoom, signatureOf } from './state.ts'
import type { FailureOptions } from './status.ts'

const TEXT = {
  notLoaded: 'Не удалось загрузить комнату. Проверьте связь и обновите страницу.',
  notFound: 'Версия проекта не найдена.',
  noVariant: 'Не удалось открыть варианты потолка этой версии.',
  area: (area: string) => `По замеру · ${area} м²`,
  ceiling: (heights: string) => `потолок ${heights} м`,
}

/**
 * Whatever stands beside the value and the error, boot hands on to fail. Once the service has
 * found the release, mayRetry is false, even if readRelease then refuses its content.
 */
export async function loadRelease(): Promise<Checked<ClientRelease> & FailureOptions> {
  const { isFound, status, body } = await askForRelease()
  // Without a body the status is not looked at, so even a 404 gets the general reason here.
  if (!body) return { error: TEXT.notLoaded }
  if (isFound) return { ...readRelease(body.release), mayRetry: false }
  const isLinkWrong = status === 404
  const usualReason = isLinkWrong ? TEXT.notFound : TEXT.notLoaded
  // The service's own sentence goes before ours. A 404 without one gives notFound and a wrong
  // link; a 500 without one gives notLoaded, and the link is not blamed.
  return { error: sentenceIn(body.error) ?? usualReason, isLinkWrong }
}

/**
 * A request that throws takes the same shape as an answer without a body, so loadRelease needs no
 * catch of its own.
 */
async function askForRelease() {
  try {
    const answer = await requestRelease()
    return { isFound: answer.ok, status: answer.status, body: await answerBody(answer) }
  } catch (error) {
    console.warn(error)
    return { isFound: false, body: null }
  }
}

/** A saved choice that the rules refuse by now counts as none: the client would be told of another ceiling. */
export function openRoom(release: ClientRelease): Checked<OpenedRoom> {
  const context = designRoom(release.roomSpec, release.placementCatalog, {
    snapshot: true,
    sceneObstacles: release.obstacles,
  })
  const [first] = release.variants
  // A refused design becomes null here, which lets the ?? below fall through from the saved choice
  // to the first variant.
  const openWith = (design: unknown, variantId: string) => {
    const session = createDesignSession(design, context, variantId)
    return 'error' in session ? null : session
  }
  const chosen = release.choice && openWith(release.choice.design, release.choice.variantId)
  const session = chosen ?? openWith(first.design, first.id)
  if (!session) return { error: TEXT.noVariant }
  // The tracker gets this signature only if the session opened with the saved choice; otherwise it
  // starts from null, and the release goes on without its choice. If boot then sets the blinds, it
  // takes firstSignature anew.
  const signature = signatureOf({ session })
  return {
    value: {
      release: { ...release, choice: chosen && release.choice },
      context,
      session,
      saves: createSaveTracker(chosen ? signature : null),
      firstSignature: signature,
    },
  }
}

export function showHeader({ release, context }: OpenedRoom) {
  const { name, profile, theme } = release.company
  const company = byId('company')
  company.textContent = name
  applyCompanyBranding(company, profile)
  // Phone numbers in the contacts become links, and the text between them stays plain text.
  byId('contacts').replaceChildren(
    ...partsWithPhones(profile.contacts ?? '').map(({ text, address }) =>
      address ? el('a', { href: address }, text) : text,
    ),
  )
  const { name: roomName } = fieldsOf(release.roomSpec.source)
  // The name is put before the present title, so a second call would add it twice.
  if (roomName) document.title = `${roomName} · ${document.title}`
  // The set holds heights as they are written, so levels that read the same are named once.
  const heights = new Set(context.levels.map(({ height }) => decimal(height, 2)))
  byId('room-info').textContent = dotted(
    TEXT.area(decimal(release.roomSpec.area, 1)),
    !isHeightAssumed(release.roomSpec) && TEXT.ceiling([...heights].join(' и ')),
  )
  if (fieldsOf(theme).primaryColor) applyCompanyTheme(theme)
}

/**
 * The number is formatted with a point, which Russian text writes as a comma: 12.5 becomes 12,5.
 */
const decimal = (value: number, digits: 1 | 2) => formatQuantity(value, digits).replace('.', ',')
