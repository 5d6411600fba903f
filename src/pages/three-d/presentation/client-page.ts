// What the client's page shows otherwise than the project: it knows spots, but no lamp of the catalogue, and
// lays lines of light out by itself.

import { schemeOfProject } from '../../../core/design-commands/variants.ts'
import { byId } from '../../../widgets/dom.ts'
import { setText } from '../../../widgets/parts.ts'
import { selectedFixture } from '../facts.ts'
import { state } from '../state.ts'

const TEXT = {
  spotsInstead: 'На странице клиента вместо выбранного светильника показаны точечные.',
  otherLines: 'На странице клиента линии света стоят иначе, чем в проекте.',
}

/** Empty: the client sees the lamps of the project. */
export function clientPageNews(): string {
  const scheme = schemeOfProject(state.design)
  if (scheme === 'lines') return TEXT.otherLines
  const { category = 'spot' } = selectedFixture() ?? {}
  return scheme === 'spots' && category !== 'spot' ? TEXT.spotsInstead : ''
}

/** Beside the link; the styles hide it as long as there is none. */
export function showClientPageNews() {
  const news = clientPageNews()
  const line = byId('client-page-news')
  setText(line, news)
  line.classList.toggle('is-hidden', news === '')
}
