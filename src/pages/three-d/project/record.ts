// The open project: every edit is a new value through `edit`, every answer of the service comes in
// through `openProject` or `adopt`. What is unsaved is asked of the values themselves.

import {
  fixturePositionsFor,
  newProjectDesign,
  normaliseFixturePositions,
  readProjectDesign,
  sentContour,
} from '../../../core/three-d-project/index.ts'
import type {
  ClientRelease,
  ProjectDesign,
  ThreeDProject,
} from '../../../core/three-d-project/types.ts'
import { fittingCoverings } from '../../../core/three-d-room/index.ts'
import { fieldsOf, listOf } from '../../../core/unknown-values.ts'
import { newItemId } from '../../../data/ids.ts'
import { fixtureById } from '../facts.ts'
import { operations } from '../operations.ts'
import { nothingStored, type StoredParts, state } from '../state.ts'

/** Members that were not named stay as they are. */
export function edit(change: Partial<ProjectDesign>) {
  state.design = settled({ ...state.design, ...change })
  operations.refresh()
}

/**
 * Draws the consequences of an edit for the rest of the design: lamps hang where nothing is in their way,
 * blinds only at windows. So what is seen, compared and saved is one and the same.
 */
function settled(design: ProjectDesign): ProjectDesign {
  const { roomSpec } = state.stored
  const fixture = fixtureById(design.fixtureId)
  const kept = design.fixturePositions
  const places = fixturePositionsFor(
    { ...design, roomSpec },
    { kept, count: design.spots, category: fixture?.category },
  )
  const coverings = fittingCoverings(design.openingCoverings, (roomSpec ?? design).openings)
  return {
    ...design,
    fixtureId: fixture?.id ?? null,
    fixturePositions: unlessSame(kept, normaliseFixturePositions(places)),
    openingCoverings: unlessSame(design.openingCoverings, coverings),
  }
}

/** Whatever shows a member draws it anew when it is another value. */
const unlessSame = <Value>(before: Value, next: Value): Value =>
  JSON.stringify(before) === JSON.stringify(next) ? before : next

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

/** A new project has nothing to lose until it has been saved once. */
export const isDirty = () =>
  state.stored.id !== null &&
  state.savedDesign !== null &&
  signatureOf(state.design) !== signatureOf(state.savedDesign)

function readStored(project: ThreeDProject): StoredParts {
  // Both or neither: a source without its room can't be drawn from it.
  const isLinked = Boolean(project.source && project.roomSpec)
  const { source, roomSpec, sourceState } = project
  return {
    ...nothingStored(),
    id: project.id ?? null,
    revision: Number.isInteger(project.revision) ? project.revision : null,
    ...(isLinked && { source, roomSpec, ...(sourceState && { sourceState }) }),
    ...(project.photoAnalysis && { photoAnalysis: project.photoAnalysis }),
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

function take(project: ThreeDProject) {
  const { value: design, error } = readProjectDesign(project, newItemId)
  if (error !== undefined) throw new Error(error)
  state.stored = readStored(project)
  state.design = settled(design)
  state.savedDesign = state.design
}

/** Back to a new, empty project, with the fixture that was chosen last. */
export function takeNewProject() {
  opened += 1
  state.stored = nothingStored()
  state.savedDesign = null
  const fixtureId = state.design.fixtureId ?? state.page.catalog[0]?.id ?? null
  state.design = settled({ ...newProjectDesign(), fixtureId })
}

/** Nothing else of the open project changes; without a record the client has nothing. */
export function takeClientChoices(project: ThreeDProject | undefined) {
  const { clientSelections, clientReleases } = project ? readStored(project) : nothingStored()
  state.stored = { ...state.stored, clientSelections, clientReleases }
}

/** A version that has just been published; the service names it from now on. */
export function addClientRelease(release: ClientRelease) {
  state.stored = { ...state.stored, clientReleases: [release, ...state.stored.clientReleases] }
}

/** What is on the screen stays, and the next save makes a new project of it. */
export function forgetProject() {
  opened += 1
  state.stored = { ...state.stored, id: null, revision: null }
}

/**
 * Lays unsaved edits over the open project; its measured geometry stays the service's. False: nobody can
 * read them.
 */
export function takeDraft(draft: unknown): boolean {
  const { value } = readProjectDesign({ ...state.design, ...fieldsOf(draft) }, newItemId)
  if (!value) return false
  const { contour, height, openings } = state.design
  state.design = settled(state.stored.roomSpec ? { ...value, contour, height, openings } : value)
  return true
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
  state.stored = readStored(project)
  state.savedDesign = sent
  return false
}

/** Cameras and regions of photos change with the photos themselves; they are nobody's design. */
const roomOf = (design: Readonly<ProjectDesign>) =>
  signatureOf({ ...design, photoAlignments: [], protectionMasks: [] })

/** The answer holds another design than the service had when we last looked: a colleague's work. */
function hasForeignEdits(project: ThreeDProject): boolean {
  if (!('contour' in project) || !state.savedDesign) return false
  const { value } = readProjectDesign(project, newItemId)
  return !value || roomOf(settled(value)) !== roomOf(state.savedDesign)
}

/**
 * Takes the named members from the answer to a request that carried no revision (photos, analysis,
 * renders). The new revision comes along only when nobody else has changed the design meanwhile: else
 * the next save would overwrite their work without a question.
 */
export function adopt(project: ThreeDProject, ...members: (keyof StoredParts)[]) {
  const answered = readStored(project)
  const taken = Object.fromEntries(members.map((member) => [member, answered[member]]))
  const revision = hasForeignEdits(project) ? state.stored.revision : answered.revision
  state.stored = { ...state.stored, ...taken, revision } as StoredParts
  operations.refreshPhotos()
}
