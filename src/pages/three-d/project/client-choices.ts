// What the client has got and chosen: the link to the newest released room, and the ceilings that came back.

import { describeChoice } from '../../../core/design-commands/description.ts'
import { isSameRoom, newestChoice } from '../../../core/three-d-project/newest-choice.ts'
import type { ClientSelection } from '../../../core/three-d-project/types.ts'
import { byId, el } from '../../../widgets/dom.ts'
import { viewerAddress } from '../client-link.ts'
import { state } from '../state.ts'
import { nameOf, reloadListQuietly } from './list.ts'
import { takeNewerVersion } from './versions.ts'

const TEXT = {
  openRoom: 'Открыть интерактивную комнату',
  openVersion: (revision: number) => `Открыть интерактивную комнату · версия ${revision}`,
  heading: 'Выбор клиента',
  choice: ({ createdAt, variantName, design }: ClientSelection) =>
    `${new Date(createdAt).toLocaleString('ru-RU')} · ${describeChoice(variantName, design)}`,
  open: 'Открыть',
  elsewhere: (project: string) => `Выбрано в другом проекте: «${project}».`,
}

/**
 * Asks for news whenever somebody comes back to the page: the client may have chosen something, or a colleague gone on
 * with the project. The dialogs for presenting and saving ask, too, since the room may have been measured anew in the
 * estimate.
 */
export function followOthers() {
  document.addEventListener('visibilitychange', () => {
    if (!document.hidden && state.stored.id !== null) void takeNewerVersion()
  })
  for (const opened of ['presentation-opened', 'saving-opened'])
    document.addEventListener(opened, () => {
      if (state.stored.id !== null) void reloadListQuietly()
    })
}

export function showClientChoices() {
  showReleaseLink()
  const { clientSelections } = state.stored
  const box = byId('client-selections')
  box.classList.toggle('is-hidden', clientSelections.length === 0)
  box.replaceChildren(
    ...(clientSelections.length > 0 ? [el('b', {}, TEXT.heading)] : []),
    ...clientSelections.flatMap((selection) => {
      const { publicToken } = selection
      const newest = clientSelections.find((other) => other.publicToken === publicToken)
      return describeSelection(selection, { isShownByLink: selection === newest })
    }),
  )
}

/** The client's newest choice for this room, also in a copy of the project: a printed sheet may show another one. */
export function choiceForRoom(): { choice?: ClientSelection; sentence: string } {
  const { id, source, clientSelections } = state.stored
  const others = state.screen.projects.filter(
    (project) => project.id !== id && isSameRoom(project.source, source),
  )
  const newest = newestChoice([{ id, name: '', clientSelections }, ...others])
  if (!newest) return { sentence: '' }
  const { choice, project } = newest
  const sentences = [
    `${TEXT.heading}: ${TEXT.choice(choice)}`,
    ...(project.id === id ? [] : [TEXT.elsewhere(nameOf(project))]),
    ...(choice.warnings ?? []).map(({ reason }) => reason),
  ]
  return { choice, sentence: sentences.join(' ') }
}

function describeSelection(
  selection: ClientSelection,
  { isShownByLink }: { isShownByLink: boolean },
): HTMLElement[] {
  const link = el('a', {
    href: viewerAddress(selection.publicToken),
    target: '_blank',
    rel: 'noopener',
    textContent: TEXT.open,
  })
  const warnings = (selection.warnings ?? []).map(({ reason }) =>
    el('p', { className: 'three-d-client-warning' }, `⚠ ${reason}`),
  )
  const text = `${TEXT.choice(selection)} `
  return [el('p', {}, text, ...(isShownByLink ? [link] : [])), ...warnings]
}

/** Only in a frame: alone in its tab the page links to the version that it has published itself. */
function showReleaseLink() {
  if (!state.page.bridge) return
  const [release] = state.stored.clientReleases
  const link = byId<HTMLAnchorElement>('viewer-release-link')
  link.dataset.sourceRevision = String(release?.sourceRevision ?? '')
  link.textContent = release?.sourceRevision
    ? TEXT.openVersion(release.sourceRevision)
    : TEXT.openRoom
  link.classList.toggle('is-hidden', !release)
  if (release) link.href = viewerAddress(release.publicToken)
  else link.removeAttribute('href')
}
