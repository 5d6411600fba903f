// The open project, and the one door through which the service's answers come into it. Each request notes at its
// start of which project and version it speaks (`questions.ts`); by that, and by nothing that the page learns while it
// waits, it is decided here what the answer changes.

import { lampKind, newProjectDesign } from '../../../core/three-d-project/index.ts'
import type {
  ClientRelease,
  ProjectDesign,
  ThreeDProject,
} from '../../../core/three-d-project/types.ts'
import { type Checked, fieldsOf } from '../../../core/unknown-values.ts'
import { isInUse } from '../activity.ts'
import { operations } from '../operations.ts'
import { nothingStored, writableState as state } from '../state.ts'
import { listed, noteList, noteProject, wasHeardSince } from './listed.ts'
import {
  beginVisit,
  forgetOlderSaves,
  forgetSent,
  isOpen,
  isSameVisit,
  isShown,
  type Question,
  sentDesigns,
} from './questions.ts'
import { forgetStrip, settled, settledAfter, withStripAndLight } from './settled.ts'
import { designTest, signatureOf } from './signature.ts'
import { type Answered, isTold, PARTS, type Part, partNames, readStored } from './stored-parts.ts'
import { keepUnknown, readDesign } from './unknown-settings.ts'
import { refuseTorn, withEmptyLists } from './whole-design.ts'

// ---- The design on the page ----

/**
 * Members that were not named stay as they are; the lamps go on from where they hung in `entered`, the design before
 * the first letter of what is being typed.
 */
export function edit(
  change: Partial<ProjectDesign>,
  entered: Readonly<ProjectDesign> = state.design,
) {
  const before = state.design
  const { fixturePositions } = entered
  const next = { ...before, fixturePositions, ...withStripAndLight(before, change) }
  state.design = keepUnknown(before, settledAfter(entered, next))
  operations.refresh()
}

/**
 * The open project with unsaved edits laid over it; its measured geometry stays the service's. Null:
 * nobody can read them.
 */
export function designWith(draft: unknown): ProjectDesign | null {
  const { value } = readDesign({ ...state.design, ...fieldsOf(draft) })
  if (!value) return null
  const { contour, height, openings } = state.design
  return settled(state.stored.roomSpec ? { ...value, contour, height, openings } : value)
}

/** The new project as it came; whoever has drawn a room in it has something to lose. */
let untouched: Readonly<ProjectDesign> = state.design

/**
 * The service has another design, or may have: a save whose answer is on its way, or lost, counts until it is
 * known. A new project is compared with nothing until it has been saved once.
 */
export const isDirty = () =>
  state.stored.id !== null &&
  state.savedDesign !== null &&
  (signatureOf(state.savedDesign) !== signatureOf(state.design) ||
    sentDesigns().some((question) => isSameVisit(question) && !isShown(question)))

export const isWorkUnsaved = () =>
  isDirty() || (state.stored.id === null && signatureOf(state.design) !== signatureOf(untouched))

// ---- Answers ----

/** The version that each part of the open project came with. */
const versions = new Map<Part, number>()

/** Notes the answer in the project list. Answers whether something newer may have been heard of this project. */
function hear({ askedAt }: Question, project: Answered): boolean {
  const { revision = Number.POSITIVE_INFINITY } = project
  // A repeated request gets the answer of the first time, which may be older than what is known.
  const isOlder = (listed(project.id)?.revision ?? 0) > revision
  const isCrossed = isOlder || wasHeardSince(project.id, askedAt)
  noteProject(project, askedAt)
  operations.refresh()
  return isCrossed
}

/**
 * Takes what an answer tells of photos, pictures and the like, as far as it is not older than what stands there.
 * Answers whether the project that was asked about is open.
 */
export function take(question: Question, project: Answered): boolean {
  const isCrossed = hear(question, project)
  if (!isOpen(question) || project.id !== state.stored.id) return false
  takeNews(project, isCrossed)
  return true
}

/** The list tells of the open project, too. */
export function takeList(question: Question, answered: readonly ThreeDProject[]) {
  const projects = answered.map((project) => withEmptyLists(project, listed(project.id)))
  const isCrossed = wasHeardSince(state.stored.id ?? '', question.askedAt)
  noteList(projects, question.askedAt)
  const project = projects.find(({ id }) => id === state.stored.id) ?? listed()
  if (project) return takeNews(project, isCrossed)
  // The service doesn't have this project, so its client has neither got nor chosen anything.
  state.stored = { ...state.stored, clientSelections: [], clientReleases: [] }
  operations.refresh()
}

/**
 * The answer to a save. What was edited since it was sent stays, unsaved, on top of it. Answers whether nothing was
 * edited since: the service's design is then the one on the page.
 */
export function takeSaved(question: Question, project: ThreeDProject): boolean {
  const isCrossed = hear(question, project)
  forgetSent(question)
  if (!isOpen(question)) return false
  if (isCrossed && project.revision < (state.stored.revision ?? 0)) {
    takeNews(project, isCrossed) // It is stored all the same, below what has come since.
    return false
  }
  const isUntouched = isSameVisit(question)
    ? signatureOf(state.design) === signatureOf(question.design)
    : !isDirty() && !isInUse()
  const saved = designIn(project).value ?? question.design
  takeStored(project, isCrossed)
  followSaved(saved, isUntouched)
  return isUntouched
}

/**
 * Takes a project of the list as the open one, or the answer that somebody has waited for with the page locked: all
 * of it or nothing. Throws a sentence for the employee when the record can't be used; the open project then stays.
 */
export function takeProject(project: ThreeDProject, question?: Question) {
  const { value: design, error } = designIn(project)
  if (error !== undefined) throw new Error(error)
  const { id } = state.stored
  refuseTorn(project, listed(project.id))
  const isCrossed = question !== undefined && hear(question, project)
  if (id !== project.id) beginVisit()
  takeStored(project, isCrossed)
  state.design = design
  // A strip that was saved may still turn out to have been a trial: another lamp then takes its light away again.
  const isSameLamp = state.design.fixtureId === state.savedDesign?.fixtureId
  if (id !== project.id || !isSameLamp) forgetStrip()
  state.savedDesign = state.design
}

/** Read before anything of the project is taken: an unusable record shows here. */
function designIn(project: ThreeDProject): Checked<ProjectDesign> {
  const { value, error } = readDesign(project)
  return value ? { value: settled(value, { roomSpec: readStored(project).roomSpec }) } : { error }
}

function takeStored(project: ThreeDProject, isCrossed: boolean) {
  const answered = readStored(project)
  const isSame = project.id === state.stored.id
  if (!isSame) versions.clear()
  const known = isSame ? state.stored : answered
  state.stored = {
    ...answered,
    ...Object.fromEntries(partNames.map((part) => [part, known[part]])),
  }
  takeParts(project, isCrossed && isSame)
  forgetOlderSaves()
}

function takeNews(project: Answered, isCrossed: boolean) {
  const { revision = null } = project
  const known = state.stored.revision ?? 0
  const isOther = revision !== null && (isCrossed ? revision > known : revision !== known)
  // Some answers tell of photos or frames alone, without the design that shows whose version it is.
  if (isOther && !('contour' in project)) void operations.reloadProjects()
  const own = isOther ? ownDesignIn(project) : null
  if (own) {
    const isClean = !isDirty() && !isInUse()
    state.stored = { ...state.stored, revision }
    forgetOlderSaves()
    followSaved(own, isClean)
  }
  takeParts(project, isCrossed)
  operations.refresh()
}

/** Photos and pictures raise the version as a save does, and are no reason to ask anybody about the design. */
function followSaved(saved: Readonly<ProjectDesign>, isUntouched: boolean) {
  state.savedDesign = saved
  if (isUntouched && signatureOf(saved) !== signatureOf(state.design)) state.design = saved
}

function takeParts(project: Answered, isCrossed: boolean) {
  const answered = readStored(project)
  const { revision, sourceState } = answered
  const isNews = (part: Part) =>
    !isCrossed || (PARTS[part] === 'versioned' && (revision ?? 0) >= (versions.get(part) ?? 0))
  const parts = partNames.filter((part) => isTold(project, part) && isNews(part))
  for (const part of parts) versions.set(part, revision ?? versions.get(part) ?? 0)
  const frames = JSON.stringify(answered.measurementOverlays)
  // Of two answers that crossed nobody knows which is the later one.
  if (isCrossed && frames !== JSON.stringify(state.stored.measurementOverlays))
    void operations.reloadProjects()
  // Another version may have been brought level with the estimate already.
  const isSameVersion = revision !== null && revision === state.stored.revision
  state.stored = {
    ...state.stored,
    ...Object.fromEntries(parts.map((part) => [part, answered[part]])),
    ...(isSameVersion && !isCrossed && sourceState && { sourceState }),
  }
}

/** What the service had when we last heard, or what we have sent since; null: somebody else's work. */
function ownDesignIn(project: Answered): Readonly<ProjectDesign> | null {
  const ours = sentDesigns()
    .filter(({ id }) => id === project.id)
    .map(({ design }) => design)
  const { source, roomSpec } = state.stored
  // A new pipe may leave the whole design as it was. With the version's number alone the page would keep the old room.
  const measured = project.roomSpec?.source.fingerprint
  if (measured && roomSpec && measured !== roomSpec.source.fingerprint) return null
  const isStored = designTest({ source, roomSpec, ...project } as Answered)
  return [state.savedDesign, ...ours].find((design) => isStored(design, roomSpec)) ?? null
}

/** A version that has just been published; the service names it from now on. */
export function addClientRelease(release: ClientRelease) {
  state.stored = { ...state.stored, clientReleases: [release, ...state.stored.clientReleases] }
}

// ---- Another project ----

/** Back to a new, empty project, with the fixture that was chosen last; a strip would shine unasked. */
export function takeNewProject() {
  beginVisit()
  const design = newProjectDesign()
  forgetStrip(design.led)
  state.stored = nothingStored()
  state.savedDesign = null
  const usual = state.page.catalog.find(({ category }) => !lampKind(category).isStrip)
  const fixtureId = state.design.fixtureId ?? usual?.id ?? null
  state.design = settled({ ...design, fixtureId })
  untouched = state.design
}

/** What is on the screen stays, and the next save makes a new project of it. */
export function forgetProject() {
  beginVisit()
  const { id, origin } = state.stored
  state.stored = { ...state.stored, id: null, revision: null, origin: id ?? origin }
}
