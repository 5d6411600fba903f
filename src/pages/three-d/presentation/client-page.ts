// What the client's page shows otherwise than the project: it knows spots, but no lamp of the catalogue, lays
// lines of light out by itself, and keeps the room as it was measured when it was published.

import { schemeOfProject } from '../../../core/design-commands/variants.ts'
import { lampKind } from '../../../core/three-d-project/lamp-kinds.ts'
import { byId } from '../../../widgets/dom.ts'
import { setText } from '../../../widgets/parts.ts'
import { selectedFixture } from '../facts.ts'
import { sourceNews } from '../project/list.ts'
import { state } from '../state.ts'

const TEXT = {
  spotsInstead: 'На странице клиента вместо выбранного светильника показаны точечные.',
  otherLines: 'На странице клиента линии света стоят иначе, чем в проекте.',
  earlierRoom: 'По ссылке — комната по прежнему замеру. Зафиксируйте новую версию для клиента.',
}

/** Empty: the client sees the lamps of the project. */
export function clientPageNews(): string {
  const scheme = schemeOfProject(state.design)
  if (scheme === 'lines') return TEXT.otherLines
  const { isKnownToClient } = lampKind(selectedFixture()?.category)
  return scheme === 'spots' && !isKnownToClient ? TEXT.spotsInstead : ''
}

/** A version that is published now has none. */
export function clientRoomNews(): string {
  const { sourceState, clientReleases } = state.stored
  if (sourceState?.status === 'changed') return sourceNews().trim()
  return clientReleases[0]?.stale ? TEXT.earlierRoom : ''
}

/** Beside the link; the styles hide it as long as there is none. */
export function showClientPageNews() {
  const news = [clientRoomNews(), clientPageNews()].filter(Boolean).join(' ')
  const line = byId('client-page-news')
  setText(line, news)
  line.classList.toggle('is-hidden', news === '')
}
