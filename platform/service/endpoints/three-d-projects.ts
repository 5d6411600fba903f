// 3D projects: listed whole, saved by revision, copied under another name.

import { fieldsOf } from '../../../src/core/unknown-values.ts'
import { closedTo, maySee, personalAccount } from '../credentials.ts'
import { createFairTurns, withPause } from '../fair-turns.ts'
import { refuse, type Service } from '../http.ts'
import { findModule, type ThreeDProjectRecord } from '../state.ts'
import {
  changeProject,
  newProject,
  outdated,
  projectAnswer,
  visibleProject,
} from '../three-d/projects.ts'
import { readSentDesign } from '../three-d/sent-design.ts'

/**
 * Exported as the common root of the project addresses: the saving and copying routes below are
 * built from it with the id added.
 */
export const PROJECTS = '/api/admin/three-d-projects'

const TEXT = {
  noModule: 'Модуль не найден.',
  notFound: 'Проект не найден. Откройте проект заново.',
}

/**
 * Each route that writes ends at the first check that fails and reaches records.put or
 * changeProject only after the last one. The helpers closedTo, visibleProject and outdated give
 * back a finished answer when they object, which the handler returns as it is.
 */
export function addThreeDProjects(service: Service) {
  const { app, state, records, now } = service

  // Made once for the service and not inside the handler, because list requests can only take
  // turns if they share the same queue.
  const inTurn = createFairTurns()

  app.get(PROJECTS, (call) => {
    const moduleKey = call.req.query('module')
    const closed = closedTo(call, moduleKey)
    if (closed) return closed
    const module = findModule(state, moduleKey)
    if (!module) return refuse(call, 404, TEXT.noModule)
    // Only defined here. Filtering, sorting and building the answers wait until the turn of this
    // module key comes, so a request that is refused above never takes a place in the queue.
    const answer = () => {
      const projects = records
        .list('three-d-projects')
        .filter(
          (record) => record.moduleKey === module.key && maySee(call.get('credentials'), record),
        )
        .sort((one, other) => other.updatedAt.localeCompare(one.updatedAt))
      return call.json({ projects: projects.map((record) => projectAnswer(record, service)) })
    }
    return inTurn(module.key, () => withPause(answer))
  })

  app.post(PROJECTS, (call) => {
    const { moduleKey, project } = call.get('body')
    const closed = closedTo(call, moduleKey)
    if (closed) return closed
    const module = findModule(state, moduleKey)
    if (!module) return refuse(call, 404, TEXT.noModule)
    // A new project has no measured room behind it, hence null in place of the measured part.
    const { value: design, error } = readSentDesign(project, null)
    if (error !== undefined) return refuse(call, 400, error)
    const record = newProject({
      moduleKey: module.key,
      createdBy: personalAccount(call)?.id ?? null,
      updatedAt: now().toISOString(),
      design,
    })
    records.put('three-d-projects', record)
    return call.json({ project: projectAnswer(record, service) }, 201)
  })

  app.put(`${PROJECTS}/:id`, (call) => {
    const { moduleKey, project } = call.get('body')
    const closed = closedTo(call, moduleKey)
    if (closed) return closed
    const record = visibleProject(call, service)
    if (record instanceof Response) return record
    // Access was checked for the module named in the body, but the record was found by the id in
    // the address. The two must agree, or a project of one module could be saved under the key of
    // another.
    if (record.moduleKey !== moduleKey) return refuse(call, 404, TEXT.notFound)
    // Asked before the design is read, so someone with an old page hears about the conflict and
    // not about faults in a design that could not be saved anyway.
    const conflict = outdated(call, record)
    if (conflict) return conflict
    // The measured part comes from the stored record and not from the request.
    const { value: design, error } = readSentDesign(project, measuredPart(record))
    if (error !== undefined) return refuse(call, 400, error)
    // Warnings and overlays are worked out by comparing the stored design with the sent one, so
    // both need the record as it was before this save.
    const saved = changeProject(service, record, {
      design,
      photoAlignmentWarnings: warningsAfter(record, design),
      measurementOverlays: overlaysAfter(record, design),
    })
    return call.json({ project: projectAnswer(saved, service) })
  })

  app.post(`${PROJECTS}/:id/copy`, (call) => {
    const record = visibleProject(call, service)
    if (record instanceof Response) return record
    const conflict = outdated(call, record)
    if (conflict) return conflict
    const sent = fieldsOf(call.get('body').project)
    const { value: design, error } = readSentDesign(sent, measuredPart(record))
    if (error !== undefined) return refuse(call, 400, error)
    // The copy keeps the createdBy of its original, whoever asks for it. Measurement overlays are
    // not handed on to it.
    const { moduleKey, createdBy, room, photos, removedEstimatePhotoIds } = record
    // A room is added only if the original has one, and is then marked as a copy. For a project
    // without a room the spread adds no key at all.
    const copy = newProject({
      moduleKey,
      createdBy,
      photos,
      removedEstimatePhotoIds,
      design,
      updatedAt: now().toISOString(),
      photoAlignmentWarnings: warningsAfter(record, design),
      ...(room && { room: { ...room, isCopy: true } }),
    })
    records.put('three-d-projects', copy)
    return call.json({ project: projectAnswer(copy, service) }, 201)
  })
}

/**
 * Without a room there is nothing measured to hold a design to, so a drawn project is read just
 * like a new one.
 */
const measuredPart = ({ room, design }: ThreeDProjectRecord) =>
  room ? { room, geometry: geometryOf(design) } : null

const geometryOf = ({ contour, height, openings }: ThreeDProjectRecord['design']) => ({
  contour,
  height,
  openings,
})

/** A frame shows the ceiling as it was measured when the frame was drawn. */
function overlaysAfter(
  { design: before, measurementOverlays }: ThreeDProjectRecord,
  design: ThreeDProjectRecord['design'],
): ThreeDProjectRecord['measurementOverlays'] {
  // Compared as text, so the order of the points counts: the same outline begun at another corner
  // is a change. A height going from 2.7 to 2.8 marks each overlay stale, and going back to 2.7
  // does not clear the mark, since overlays are only ever passed on or marked. Openings play no
  // part.
  const ceilingOf = ({ contour, height }: typeof design) => JSON.stringify([contour, height])
  return ceilingOf(before) === ceilingOf(design)
    ? measurementOverlays
    : measurementOverlays.map((overlay) => ({ ...overlay, stale: true }))
}

/** A photo that was matched to the room anew needs no warning any more. */
function warningsAfter(
  { design: before, photoAlignmentWarnings }: ThreeDProjectRecord,
  { photoAlignments }: ThreeDProjectRecord['design'],
): Record<string, string> {
  // A photo without an alignment gives undefined. If it had none before and has none now, the two
  // are equal and its warning stays.
  const cameraOf = (alignments: typeof photoAlignments, filename: string) =>
    JSON.stringify(alignments.find(({ sourceFilename }) => sourceFilename === filename))
  // Only warnings already there are looked through, so this can drop entries but never add one.
  // Removing an alignment counts as a change too and drops the warning.
  return Object.fromEntries(
    Object.entries(photoAlignmentWarnings).filter(
      ([filename]) =>
        cameraOf(photoAlignments, filename) === cameraOf(before.photoAlignments, filename),
    ),
  )
}
