// Fixes the saved project as a version for the client. The service copies the project, the editor adds
// three pictures of the very same state, and only with the last of them does the version's link open.

import { normaliseFixturePositions } from '../../../core/three-d-project/index.ts'
import type { ClientRelease, ProjectDesign } from '../../../core/three-d-project/types.ts'
import { blobToDataUrl } from '../../../data/base64.ts'
import type { SourceResult } from '../../../data/data-source/contract.ts'
import { createRepeatKey } from '../../../data/repeat-key.ts'
import { mayHaveArrived } from '../../../data/service-request.ts'
import { byId } from '../../../widgets/dom.ts'
import { refusalOf, sentenceOf } from '../../../widgets/failures.ts'
import { lock } from '../activity.ts'
import { viewerAddress } from '../client-link.ts'
import { operations } from '../operations.ts'
import { reloadListQuietly, sayWithSource } from '../project/list.ts'
import { listed } from '../project/listed.ts'
import { asked, isShown } from '../project/questions.ts'
import { addClientRelease, isDirty } from '../project/record.ts'
import { saveProject } from '../project/saving.ts'
import { projectPayload } from '../project/signature.ts'
import { isUpdateUnanswered, onVersion, versionName } from '../project/versions.ts'
import { PROJECTS, request } from '../service.ts'
import { state } from '../state.ts'
import { chosenPicture } from './client-page.ts'
import { capturePresentationRender, PRESENTATION_KINDS } from './pictures.ts'

const RELEASES = '/api/admin/three-d-releases'

const TEXT = {
  saveProject: 'Сначала сохраните проект, затем можно зафиксировать его версию.',
  saveEdits: 'Сначала сохраните текущие правки, затем зафиксируйте версию.',
  taking: 'Готовим клиентские ракурсы: общий вид и потолок…',
  notPublished: 'Не удалось зафиксировать версию.',
  noFrame: 'Не удалось сохранить кадр презентации.',
  otherRoom: 'Проект изменился, пока готовились ракурсы. Зафиксируйте версию ещё раз.',
  notReady: 'Версия создана, но не помечена готовой к показу. Соберите версию заново.',
  published: (createdAt: string, isTechnical: boolean) => {
    const when = new Date(createdAt).toLocaleString('ru-RU')
    const kind = isTechnical ? ' (технический план без AI)' : ''
    return `Версия для клиента зафиксирована с тремя ракурсами${kind} · ${when}.`
  },
}

interface Release extends ClientRelease {
  status: string
  /** Without it the room can't be walked through. */
  roomSpec?: unknown
}

type Mode = 'measured-ai' | 'technical'

/** Never rejects: the status line says what was refused. */
export async function publishProjectSheet(): Promise<void> {
  const { id, revision } = state.stored
  if (!id || !revision) return refuse(TEXT.saveProject)
  if (isAnythingUnsaved()) return refuse(TEXT.saveEdits)
  const isTechnical = byId<HTMLInputElement>('publish-technical-only').checked
  const picture = chosenPicture()?.id
  const unlock = holdEditor()
  try {
    // The service copies the project that it has: lamps that were laid out on this page go there first.
    if (isBehind()) await saveProject()
    if (isBehind()) return // The save has said why.
    sayWhatHappens()
    const release = await publish(id, isTechnical ? 'technical' : 'measured-ai', picture)
    published = { projectId: id, release }
    if (release.roomSpec) addClientRelease(release)
    showPublishedLinks()
    operations.refresh()
    await reloadListQuietly() // The room may have been measured anew since it was opened here.
    sayWithSource(TEXT.published(release.createdAt, isTechnical))
  } catch (error) {
    refuse(sentenceOf(error, TEXT.notPublished))
  } finally {
    unlock()
  }
}

const refuse = (reason: string) => operations.say('project-status', reason, 'refused')

/** What is typed into an open form is in no version yet, either. */
const isAnythingUnsaved = () => isDirty() || operations.isTypedInForm()

const publishButton = () => byId<HTMLButtonElement>('publish-project-sheet')

const lampsIn = ({ fixturePositions, led }: Pick<ProjectDesign, 'fixturePositions' | 'led'>) =>
  JSON.stringify([normaliseFixturePositions(fixturePositions), Boolean(led)])

/** A project that was only opened counts as saved, though its lamps may have been laid out here just now. */
function areLampsStored(): boolean {
  const project = listed()
  return project !== undefined && lampsIn(project) === lampsIn(projectPayload())
}

/** Whether the service may lack something of the page. A save finds out what became of an unanswered update. */
const isBehind = () => isDirty() || !areLampsStored() || isUpdateUnanswered()

/** An edit now would be on the pictures, but not in the version. */
function holdEditor(): () => void {
  const unlock = lock('publish')
  publishButton().disabled = true
  return () => {
    publishButton().disabled = false
    unlock()
  }
}

/** Said again for each picture: a notice fades, and the editor is locked for as long as the network takes. */
const sayWhatHappens = () => operations.say('project-status', TEXT.taking)

/**
 * Stays open until the last picture is stored: after a lost answer the next try goes on with the same version, or the
 * client would have two links.
 */
const releaseKey = createRepeatKey<SourceResult<ReleaseAnswer>>({
  isDone: (answer) =>
    answer.ok ? answer.data.release?.status === 'ready' : !mayHaveArrived(answer, true),
})

/**
 * Whatever fails, the client never sees the unfinished version. `picture` was chosen for the client when somebody
 * pressed the button.
 */
async function publish(projectId: string, mode: Mode, picture?: string): Promise<Release> {
  let version = ''
  const answer = await onVersion((expectedRevision) => {
    if (isDirty()) throw new Error(TEXT.saveEdits)
    // A colleague has chosen another picture, which nobody here has seen.
    if (mode === 'measured-ai' && chosenPicture()?.id !== picture) throw new Error(TEXT.otherRoom)
    version = `${versionName(projectId, expectedRevision)} ${mode}`
    const body = { expectedRevision, mode }
    return releaseKey.ask(version, (idempotencyKey) =>
      request<ReleaseAnswer>(`${PROJECTS}/${projectId}/releases`, {
        method: 'POST',
        body,
        idempotencyKey,
      }),
    )
  })
  const created = releaseIn(answer, TEXT.notPublished)
  const question = asked()
  let { status } = created
  for (const kind of PRESENTATION_KINDS) {
    sayWhatHappens()
    const picture = await capturePresentationRender(kind)
    if (!isShown(question)) throw new Error(TEXT.otherRoom)
    const options = { method: 'POST', body: { kind, imageDataUrl: await blobToDataUrl(picture) } }
    const answer = await request<ReleaseAnswer>(`${RELEASES}/${created.id}/renders`, options)
    releaseKey.hear(version, answer)
    ;({ status } = releaseIn(answer, TEXT.noFrame))
  }
  if (status !== 'ready') {
    releaseKey.end(version)
    throw new Error(TEXT.notReady)
  }
  return created
}

interface ReleaseAnswer {
  release: Release
}

/** Throws the refusal. */
function releaseIn({ ok, status, data }: SourceResult<ReleaseAnswer>, sentence: string): Release {
  if (ok && data.release) return data.release
  throw new Error(refusalOf({ status, data }, sentence))
}

// ---- Links ----

/** What this page has published last, and of which project. */
let published: { projectId: string; release: Release } | null = null

/** Hides the links once another project is open: nobody may take them for its own. */
export function showPublishedLinks() {
  const release = published?.projectId === state.stored.id ? published?.release : undefined
  const query = new URLSearchParams({ release: release?.publicToken ?? '' })
  const room = release?.roomSpec ? viewerAddress(release.publicToken) : null
  showLink('release-link', release ? `/presentation.html?${query}` : null)
  showLink('d2-release-link', release ? `/pathtrace.html?${query}` : null)
  showLink('viewer-passes-link', room && `${room}&passes=1`)
  // In a frame `client-choices.ts` sets this link: it leads to the newest version of all, whoever published it.
  if (state.page.bridge) return
  showLink('viewer-release-link', room)
  byId('viewer-release-link').dataset.sourceRevision = String(release?.sourceRevision ?? '')
}

function showLink(id: string, address: string | null) {
  const link = byId<HTMLAnchorElement>(id)
  link.classList.toggle('is-hidden', address === null)
  if (address !== null) link.href = address
}
