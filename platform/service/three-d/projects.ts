// 3D projects as their callers find, change and see them.

import { roomFingerprint } from '../../../src/core/room-spec/index.ts'
import { isSameRoom, newestChoice } from '../../../src/core/three-d-project/index.ts'
import type {
  ClientSelection,
  MeasurementOverlay,
  PhotoRender,
  ProjectSource,
  ReferencePhoto,
  ThreeDProject,
} from '../../../src/core/three-d-project/types.ts'
import { maySee, notSignedIn } from '../credentials.ts'
import { type Call, refuse, type Service } from '../http.ts'
import type { Records } from '../records.ts'
import type {
  ProjectPhoto,
  ProjectRoom,
  StoredOverlay,
  StoredRender,
  ThreeDProjectRecord,
  ThreeDReleaseRecord,
} from '../state.ts'
import { otherLamp } from './lamps.ts'
import { findRoom, sourceStateOf } from './measured-room.ts'
import { otherCeiling } from './other-ceiling.ts'
import { isReady, releasesOf } from './releases.ts'
import { publicSelections } from './selections.ts'

const TEXT = {
  notFound: 'Проект не найден. Откройте проект заново.',
  badRevision: 'Не указано, какую версию проекта меняет этот запрос.',
  outdated:
    'Проект изменён в другом месте. Откройте его заново, чтобы увидеть новую версию; ваши правки остаются в редакторе.',
}

/**
 * Callers have to tell a Response from a record before they go on. A project that these
 * credentials may not see gets the same 404 as one that doesn't exist, so the answer doesn't give
 * its existence away.
 */
export function visibleProject(call: Call, { records }: Service): ThreeDProjectRecord | Response {
  const credentials = call.get('credentials')
  if (credentials.length === 0) return notSignedIn(call)
  const record = records.find('three-d-projects', call.req.param('id') ?? '')
  return record && maySee(credentials, record) ? record : refuse(call, 404, TEXT.notFound)
}

/** The refusal of a change that was made to an earlier version; without one nothing is compared. */
export function outdated(call: Call, { revision }: ThreeDProjectRecord): Response | null {
  const { expectedRevision } = call.get('body')
  if (expectedRevision === undefined || expectedRevision === null) return null
  // A revision sent as the text "3" is a malformed request and gets 400. Without this line the
  // strict comparison below would call it outdated, even if the project is at 3.
  if (!Number.isInteger(expectedRevision)) return refuse(call, 400, TEXT.badRevision)
  return expectedRevision === revision ? null : refuse(call, 409, TEXT.outdated)
}

/**
 * `fields` come last and so replace the defaults: a caller can bring photos or a revision of its
 * own.
 */
export const newProject = (
  fields: Pick<ThreeDProjectRecord, 'moduleKey' | 'createdBy' | 'updatedAt' | 'design'> &
    Partial<ThreeDProjectRecord>,
): ThreeDProjectRecord => ({
  id: crypto.randomUUID(),
  revision: 1,
  photos: [],
  removedEstimatePhotoIds: [],
  photoAlignmentWarnings: {},
  photoRenders: [],
  measurementOverlays: [],
  ...fields,
})

const FILE_ENDINGS: Record<string, string> = {
  'image/jpeg': 'jpg',
  'image/png': 'png',
  'image/webp': 'webp',
}

/**
 * The type has to be one that `FILE_ENDINGS` lists, as the ending is looked up without a fallback.
 */
export const photoFilename = (type: string) => `${crypto.randomUUID()}.${FILE_ENDINGS[type]}`

/** Stores the next version of a project and answers it. */
export function changeProject(
  { records, now }: Service,
  record: ThreeDProjectRecord,
  changes: Partial<ThreeDProjectRecord>,
): ThreeDProjectRecord {
  // `revision` and `updatedAt` stand after `changes`, so a change can't set them. From 4 the
  // project goes to 5, and `outdated` then refuses a request that still expects 4. The given
  // record stays as it was: go on with the answered one, or a second change would store 5 again
  // and lose the first.
  const next = {
    ...record,
    ...changes,
    revision: record.revision + 1,
    updatedAt: now().toISOString(),
  }
  records.put('three-d-projects', next)
  return next
}

/**
 * The state of the source, the stale marks and the doubts are worked out for each answer and not
 * stored, because the estimate can change without the project being touched.
 */
export function projectAnswer(record: ThreeDProjectRecord, service: Service): ThreeDProject {
  const { id, revision, updatedAt, design, room, photos, photoAnalysis } = record
  const releases = readyReleases(record, service)
  const sourceState = room && sourceStateOf(room, service.records)
  /** Of the room as its estimate measures it, whether the project has taken that over or not. */
  const measured =
    room &&
    (sourceState?.status === 'changed'
      ? roomFingerprint(findRoom(service.records, room.source))
      : room.roomSpec.source.fingerprint)
  // If the project took over measurement A and the estimate now has a valid B, `measured` is B and
  // a release of A is stale. It stays so after the project takes B over. For a missing or
  // unmeasured room the project's own fingerprint counts. Without a room nothing is stale.
  const isStale = ({ roomSpec }: ThreeDReleaseRecord) =>
    measured !== undefined && roomSpec?.source.fingerprint !== measured
  return {
    id,
    revision,
    updatedAt,
    ...design,
    referencePhotos: photos.map(publicPhoto),
    ...(room && {
      source: nowCalled(room, service.records),
      roomSpec: room.roomSpec,
      sourceState,
    }),
    photoAlignmentWarnings: record.photoAlignmentWarnings,
    ...(photoAnalysis && { photoAnalysis }),
    photoRenders: record.photoRenders.map(publicRender),
    measurementOverlays: record.measurementOverlays.map(publicOverlay),
    clientReleases: releases.map((release) => {
      // This `id` is the release's and hides the project's.
      const { id, createdAt, sourceRevision, publicToken } = release
      return { id, createdAt, sourceRevision, publicToken, stale: isStale(release) }
    }),
    clientSelections: withDoubt(
      releases.flatMap((release) => publicSelections(release, isStale(release))).sort(newestFirst),
      record,
      service,
    ),
  }
}

/**
 * `releaseOf` starts a release without frames. Until it has each of the required kinds, neither it
 * nor what was chosen by it is told.
 */
const readyReleases = (record: ThreeDProjectRecord, service: Service) =>
  releasesOf(record, service).filter(isReady)

/** The choice that holds is told with what estimate and project have in its place; an earlier one is history. */
function withDoubt(
  selections: ClientSelection[],
  { id, room, design }: ThreeDProjectRecord,
  service: Service,
): ClientSelection[] {
  // Relies on the caller's sorting, newest first.
  const [newest, ...earlier] = selections
  if (!newest) return selections
  // If the room is gone from its estimate, the ceiling can't be compared, but the lamps still are.
  const measured = room && findRoom(service.records, room.source)
  const doubt = [
    ...(measured ? otherCeiling(measured, newest.design) : []),
    ...otherLamp(design, newest.design),
  ]
  // Other projects are searched only when there is a doubt to tell.
  if (doubt.length === 0) return selections
  const others = projectsOf(room?.source, service).filter((one) => one.id !== id)
  // Built from `publicSelections` and not from `projectAnswer`, which would come back here for
  // each of the others and could go round without end between two projects of one room. Only the
  // order of the choices matters, so the stale mark is simply false.
  const choices = others.map((one) => ({
    id: one.id,
    clientSelections: readyReleases(one, service).flatMap((each) => publicSelections(each, false)),
  }))
  // A newer choice in another project of the room takes the doubt away from this one.
  if (newestChoice([{ id, clientSelections: selections }, ...choices])?.project.id !== id)
    return selections
  return [{ ...newest, warnings: [...doubt, ...newest.warnings] }, ...earlier]
}

/** A room that has only got another name needs no update. */
function nowCalled({ source }: ProjectRoom, records: Records): ProjectSource {
  // The stored name serves once the room can't be found.
  return { ...source, roomName: findRoom(records, source)?.name ?? source.roomName }
}

/**
 * Fields are picked by name, so a new one stays inside until it is added here. `publicRender` and
 * `publicOverlay` work the other way round: a new stored field gets out unless it is taken off
 * there.
 */
function publicPhoto({ filename, addedAt, view, capture }: ProjectPhoto): ReferencePhoto {
  return { filename, addedAt, ...(view && { view }), ...(capture && { capture }) }
}

const publicRender = ({ requestId: _id, file: _file, ...render }: StoredRender): PhotoRender =>
  render

export const publicOverlay = ({
  requestId: _id,
  sha256: _hash,
  file: _file,
  light: _light,
  ...overlay
}: StoredOverlay): MeasurementOverlay => overlay

/**
 * Only the two ids that make a room the same, unlike the interface of this name in
 * measured-room.ts.
 */
type MeasuredRoom = Pick<ProjectSource, 'estimateId' | 'roomId'>

/** The projects of one room, copies included. */
const projectsOf = (source: MeasuredRoom | undefined, { records }: Service) =>
  records.list('three-d-projects').filter(({ room }) => isSameRoom(room?.source, source))

/**
 * Whole answers are built because the choice has to carry the warnings that `projectAnswer` adds.
 * Undefined if nobody has chosen.
 */
export const choiceForRoom = (
  source: MeasuredRoom,
  service: Service,
): ClientSelection | undefined =>
  newestChoice(projectsOf(source, service).map((record) => projectAnswer(record, service)))?.choice

/**
 * Compares dates as text, which is the order of time only while all are ISO strings of one format
 * and zone.
 */
const newestFirst = (one: { createdAt: string }, other: { createdAt: string }) =>
  other.createdAt.localeCompare(one.createdAt)
