// The open project: every edit is a new value through `edit`, every answer of the service comes in
// through `takeProject`, `adoptSave` or `adopt`. What is unsaved is asked of the values themselves.

import {
  checkedPositionsFor,
  lampKind,
  newProjectDesign,
  normaliseFixturePositions,
  readPhotoAnalysis,
  readProjectDesign,
  sentContour,
} from '../../../core/three-d-project/index.ts'
import type {
  ClientRelease,
  ProjectDesign,
  ThreeDProject,
} from '../../../core/three-d-project/types.ts'
import { fieldsOf, listOf } from '../../../core/unknown-values.ts'
import { newItemId } from '../../../data/ids.ts'
import { operations } from '../operations.ts'
import { nothingStored, type StoredParts, state } from '../state.ts'
import { settled, settledAfter } from './settled.ts'

/** Members that were not named stay as they are. */
export function edit(change: Partial<ProjectDesign>) {
  state.design = settledAfter(state.design, { ...state.design, ...change })
  operations.refresh()
}

/**
 * Before the client sees the lamps: those that hang where no new one would are laid out anew. Answers whether
 * there were any.
 */
export function checkLamps(): boolean {
  const before = state.design.fixturePositions
  state.design = settled(state.design, checkedPositionsFor)
  operations.refresh()
  return state.design.fixturePositions !== before
}

let opened = 0

/** Call it before a wait; its answer tells afterwards whether the same project is still open. */
export function keepsProject(): () => boolean {
  const own = opened
  return () => own === opened
}

/** What is sent and compared: members in their fixed order, a drawn contour to the centimetre. */
const bodyOf = (design: Readonly<ProjectDesign>) => ({
  name: design.name.trim(),
  fixtureId: design.fixtureId,
  contour: sentContour(design.contour),
  height: design.height,
  material: design.material,
  interior: design.interior,
  spots: design.spots,
  fixturePositions: normaliseFixturePositions(design.fixturePositions),
  led: design.led,
  lightLines: design.lightLines,
  profileStyle: design.profileStyle,
  curtainNiche: design.curtainNiche,
  openingCoverings: design.openingCoverings,
  openings: design.openings,
  obstacles: design.obstacles,
  photoAlignments: design.photoAlignments,
  protectionMasks: design.protectionMasks,
})

/** Each design is written out once, however often somebody asks whether it is saved. */
const signatures = new WeakMap<Readonly<ProjectDesign>, string>()

export function signatureOf(design: Readonly<ProjectDesign>): string {
  const signature = signatures.get(design) ?? JSON.stringify(bodyOf(design))
  signatures.set(design, signature)
  return signature
}

/** The body of a save; photos go along as the service gave them. */
export function projectPayload(design: Readonly<ProjectDesign> = state.design) {
  const { photoAlignments, protectionMasks, ...rest } = bodyOf(design)
  return {
    ...rest,
    referencePhotos: state.stored.referencePhotos,
    photoAlignments,
    protectionMasks,
  }
}

/** A new project is compared with nothing until it has been saved once. */
export const isDirty = () =>
  state.stored.id !== null &&
  state.savedDesign !== null &&
  signatureOf(state.design) !== signatureOf(state.savedDesign)

/** The members that the service does not have yet. */
export function editsSinceSave(): Partial<ProjectDesign> {
  const saved = fieldsOf(state.savedDesign)
  return Object.fromEntries(
    Object.entries(state.design).filter(
      ([name, value]) => JSON.stringify(value) !== JSON.stringify(saved[name]),
    ),
  )
}

/** The new project as it came; whoever has drawn a room in it has something to lose. */
let untouched: Readonly<ProjectDesign> = state.design

export const isWorkUnsaved = () =>
  isDirty() || (state.stored.id === null && signatureOf(state.design) !== signatureOf(untouched))

/** Some answers tell of no version. */
type Answered = Omit<ThreeDProject, 'revision'> & Partial<Pick<ThreeDProject, 'revision'>>

function readStored(project: Answered): StoredParts {
  // Both or neither: a source without its room can't be drawn from it.
  const isLinked = Boolean(project.source && project.roomSpec)
  const { source, roomSpec, sourceState } = project
  const photoAnalysis = readPhotoAnalysis(project.photoAnalysis)
  return {
    ...nothingStored(),
    id: project.id ?? null,
    revision: Number.isInteger(project.revision) ? project.revision : null,
    ...(isLinked && { source, roomSpec, ...(sourceState && { sourceState }) }),
    ...(photoAnalysis && { photoAnalysis }),
    referencePhotos: listOf(project.referencePhotos) as StoredParts['referencePhotos'],
    photoAlignmentWarnings: fieldsOf(
      project.photoAlignmentWarnings,
    ) as StoredParts['photoAlignmentWarnings'],
    photoRenders: listOf(project.photoRenders) as StoredParts['photoRenders'],
    measurementOverlays: listOf(project.measurementOverlays) as StoredParts['measurementOverlays'],
    clientSelections: listOf(project.clientSelections) as StoredParts['clientSelections'],
    clientReleases: listOf(project.clientReleases) as StoredParts['clientReleases'],
  } as StoredParts
}

/**
 * Takes a project of the service as the open one, all of it or nothing. Throws a sentence for the
 * employee when the record can't be used; the open project then stays.
 */
export function takeProject(project: ThreeDProject) {
  const { id } = state.stored
  take(project)
  if (state.stored.id !== id) opened += 1
}

type Part = Exclude<keyof StoredParts, 'id' | 'revision' | 'origin'>

/** The version that the stored parts came with, and that of each part which an answer has brought since. */
let cameWith = 0
const broughtBy = new Map<Part, number>()

/** The lamps of the open project as the service sent them. */
let storedLamps = ''

const lampsIn = ({ fixturePositions, led }: Pick<ProjectDesign, 'fixturePositions' | 'led'>) =>
  JSON.stringify([normaliseFixturePositions(fixturePositions), Boolean(led)])

function takeStored(project: ThreeDProject) {
  state.stored = readStored(project)
  storedLamps = lampsIn(project)
  cameWith = state.stored.revision ?? 0
  broughtBy.clear()
}

function take(project: ThreeDProject) {
  const { value: design, error } = readProjectDesign(project, newItemId)
  if (error !== undefined) throw new Error(error)
  takeStored(project)
  state.design = settled(design)
  state.savedDesign = state.design
}

/** A project that was only opened counts as saved, though its lamps may have been laid out here just now. */
export const areLampsStored = () => lampsIn(state.design) === storedLamps

/** Back to a new, empty project, with the fixture that was chosen last; a strip would shine unasked. */
export function takeNewProject() {
  opened += 1
  state.stored = nothingStored()
  state.savedDesign = null
  const usual = state.page.catalog.find(({ category }) => !lampKind(category).isStrip)
  const fixtureId = state.design.fixtureId ?? usual?.id ?? null
  state.design = settled({ ...newProjectDesign(), fixtureId })
  untouched = state.design
}

/**
 * What happens around the open project: the client chooses, somebody measures the room anew. Nothing else
 * of it changes; without a record the client has nothing.
 */
export function takeNews(project: ThreeDProject | undefined) {
  const stored = project ? readStored(project) : nothingStored()
  const { clientSelections, clientReleases, revision, sourceState } = stored
  // Another version may have been brought level with the estimate already.
  const isSameVersion = revision !== null && revision === state.stored.revision
  state.stored = {
    ...state.stored,
    ...{ clientSelections, clientReleases },
    ...(isSameVersion && sourceState && { sourceState }),
  }
}

/** A version that has just been published; the service names it from now on. */
export function addClientRelease(release: ClientRelease) {
  state.stored = { ...state.stored, clientReleases: [release, ...state.stored.clientReleases] }
}

/** What is on the screen stays, and the next save makes a new project of it. */
export function forgetProject() {
  opened += 1
  const { id, origin } = state.stored
  state.stored = { ...state.stored, id: null, revision: null, origin: id ?? origin }
}

/**
 * The open project with unsaved edits laid over it; its measured geometry stays the service's. Null:
 * nobody can read them.
 */
export function designWith(draft: unknown): ProjectDesign | null {
  const { value } = readProjectDesign({ ...state.design, ...fieldsOf(draft) }, newItemId)
  if (!value) return null
  const { contour, height, openings } = state.design
  return settled(state.stored.roomSpec ? { ...value, contour, height, openings } : value)
}

/**
 * The answer to a save. Nobody edited meanwhile: it becomes the open project. Otherwise the edits stay,
 * unsaved, on top of what the service has now.
 */
export function adoptSave(project: ThreeDProject, sent: Readonly<ProjectDesign>): boolean {
  if (signatureOf(state.design) === signatureOf(sent)) {
    take(project)
    return true
  }
  const { value } = readProjectDesign(project, newItemId)
  takeStored(project)
  state.savedDesign = value ? settled(value) : sent
  return false
}

// ---- Answers to what changes beside the design: photos, their analysis, pictures ----

/** Cameras and regions go together with their photo; nobody has edited them then. */
function signatureOn(photos: StoredParts['referencePhotos'], design: Readonly<ProjectDesign>) {
  const isThere = ({ sourceFilename }: { sourceFilename: string }) =>
    photos.some(({ filename }) => filename === sourceFilename)
  return signatureOf({
    ...design,
    photoAlignments: design.photoAlignments.filter(isThere),
    protectionMasks: design.protectionMasks.filter(isThere),
  })
}

/** By project: on its way to the service, or there already, since the answer may have been lost. */
const sent = new Map<string | null, Readonly<ProjectDesign>>()

export function designToSend(): Readonly<ProjectDesign> {
  sent.set(state.stored.id, state.design)
  return state.design
}

export const lastSent = () => sent.get(state.stored.id) ?? null

/** What the service had when we last looked, or what we have sent since; null: somebody else's work. */
function ownDesignIn(project: Answered): Readonly<ProjectDesign> | null {
  if (!('contour' in project)) return state.savedDesign
  const { value } = readProjectDesign(project, newItemId)
  if (!value) return null
  const { referencePhotos: photos } = readStored(project)
  const stored = signatureOn(photos, settled(value))
  const isThere = (own: Readonly<ProjectDesign> | null) =>
    own !== null && signatureOn(photos, own) === stored
  return [state.savedDesign, lastSent()].find(isThere) ?? null
}

/**
 * Takes the named members from the answer to a request that carried no revision (photos, analysis,
 * renders), unless a later one was faster. The new revision comes along only when nobody else has
 * changed the design meanwhile: else the next save would overwrite their work without a question.
 */
export function adopt(project: Answered, ...members: Part[]) {
  const { revision, ...answered } = readStored(project)
  const isOvertaken = (member: Part) =>
    revision !== null && revision < (broughtBy.get(member) ?? cameWith)
  const taken = members.filter((member) => !isOvertaken(member))
  if (revision !== null) for (const member of taken) broughtBy.set(member, revision)
  const isNewer = revision !== null && revision > (state.stored.revision ?? 0)
  const own = isNewer ? ownDesignIn(project) : null
  state.stored = {
    ...state.stored,
    ...Object.fromEntries(taken.map((member) => [member, answered[member]])),
    ...(own && { revision }),
  }
  if (own) state.savedDesign = own
  operations.refreshPhotos()
}
