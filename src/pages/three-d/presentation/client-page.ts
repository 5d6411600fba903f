// Tells how the client's page differs from the project. That page shows either lamps, or lines of light, or light at
// the edge. It knows spots, but no lamp of the catalogue and no curtain niche, lays lines of light out by itself, and
// keeps the room as it was measured when it was published.

import { catalogModels } from '../../../core/catalog-model/index.ts'
import { schemeOfProject } from '../../../core/design-commands/variants.ts'
import { ceilingText, keepsPlacesForClient, lampKind } from '../../../core/three-d-project/index.ts'
import { byId } from '../../../widgets/dom.ts'
import { setText } from '../../../widgets/parts.ts'
import { selectedFixture } from '../facts.ts'
import { sourceMessage, wayToUpdate } from '../project/list.ts'
import { type CatalogFixture, state } from '../state.ts'

/** A lamp that reaches further below the canvas is no recessed one. */
const RECESSED_M = 0.03
/** A wider lamp doesn't look like a spot: those of the client's page are far smaller. */
const WIDEST_SPOT_MM = 200

const TEXT = {
  spotsInstead: 'На странице клиента вместо выбранного светильника показаны точечные.',
  recessedInstead: 'На странице клиента вместо накладных светильников показаны встроенные белые.',
  spotsAdded: 'На странице клиента показаны точечные светильники, которых в проекте нет.',
  otherPlaces: 'На странице клиента светильники стоят иначе, чем в проекте.',
  otherLines: 'На странице клиента линии света другие: их число, длина и места не из проекта.',
  notShown: (parts: string[]) => `На странице клиента не показано: ${parts.join(', ')}.`,
  lamps: 'светильники проекта',
  led: 'LED-подсветка',
  niche: 'ниша под карниз',
  picture: 'ИИ-визуализация',
  earlierPicture:
    'ИИ-визуализация, выбранная для клиента, заказана до изменений потолка. Проверьте, подходит ли она.',
  earlierRoom: 'По ссылке — комната по прежнему замеру. Зафиксируйте новую версию для клиента.',
}

/** Empty: the client sees the ceiling of the project. */
export function clientPageNews(): string {
  const { led, spots, curtainNiche } = state.design
  const scheme = schemeOfProject(state.design)
  const fixture = selectedFixture()
  const { isAlone, isStrip, isKnownToClient } = lampKind(fixture?.category)
  const hasLamps = isAlone || spots > 0
  const isLikeSpots = isKnownToClient && (isStrip || (fixture?.widthMm ?? 0) <= WIDEST_SPOT_MM)
  const missing = [
    hasLamps && scheme !== 'spots' && TEXT.lamps,
    led && scheme !== 'floating' && TEXT.led,
    curtainNiche && TEXT.niche,
    // Alone in its tab the version opens as a sheet, which has the picture.
    state.page.bridge && chosenPicture() && TEXT.picture,
  ].filter((part) => typeof part === 'string')
  return [
    scheme === 'lines' && TEXT.otherLines,
    scheme === 'spots' && !hasLamps && TEXT.spotsAdded,
    scheme === 'spots' && hasLamps && !isLikeSpots && TEXT.spotsInstead,
    scheme === 'spots' && hasLamps && isLikeSpots && hangsLow(fixture) && TEXT.recessedInstead,
    scheme === 'spots' && spots > 0 && !isAlone && !keepsPlaces() && TEXT.otherPlaces,
    missing.length > 0 && TEXT.notShown(missing),
  ]
    .filter(Boolean)
    .join(' ')
}

const keepsPlaces = () => keepsPlacesForClient({ ...state.design, roomSpec: state.stored.roomSpec })

function hangsLow(fixture: CatalogFixture | null): boolean {
  if (lampKind(fixture?.category).isStrip) return false
  const [model] = catalogModels([fixture])
  return model?.bounds !== undefined && model.mount.point.y - model.bounds.min.y > RECESSED_M
}

/** Tells that the room was measured anew since the project, or the client's newest version, was made. */
export function clientRoomNews(): string {
  if (sourceMessage()) return `${sourceMessage()}${wayToUpdate()}`
  return state.stored.clientReleases[0]?.stale ? TEXT.earlierRoom : ''
}

export const chosenPicture = () => state.stored.photoRenders.find(({ approvedAt }) => approvedAt)

/** Each version takes the chosen picture along, however much of the ceiling has changed since. */
export function clientPictureNews(): string {
  const chosen = chosenPicture()
  const isOutdated = chosen?.orderedFor && chosen.orderedFor !== ceilingText(state.design)
  return isOutdated ? TEXT.earlierPicture : ''
}

/** Above the button that makes the client's version: afterwards it would be too late. */
export function showClientPageNews() {
  const news = [clientRoomNews(), clientPictureNews(), clientPageNews()].filter(Boolean).join(' ')
  const line = byId('client-page-news')
  setText(line, news)
  line.classList.toggle('is-hidden', news === '')
}
