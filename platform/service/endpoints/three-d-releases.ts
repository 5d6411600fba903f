// Versions of a 3D project for the client. The employee makes one and sends its three pictures; with
// the last of them its link opens, for anybody who has it, and takes the client's choice.

import type { Point3 } from '../../../src/core/catalog-model/types.ts'
import {
  type CeilingDesign,
  designWarnings,
  type RoomPlacementContext,
  validateDesign,
} from '../../../src/core/design-commands/index.ts'
import type { RoomSpec } from '../../../src/core/room-spec/types.ts'
import { maySee, notSignedIn } from '../credentials.ts'
import { threeDCatalog } from '../demo/catalog.ts'
import { type Call, refuse, type Service, textIn } from '../http.ts'
import { readPicture } from '../images.ts'
import { FRAME_KINDS, findModule, type ThreeDReleaseRecord } from '../state.ts'
import { outdated, visibleProject } from '../three-d/projects.ts'
import { isReady, releasedRoom, releaseOf, withSelection } from '../three-d/releases.ts'
import { PROJECTS } from './three-d-projects.ts'

const PUBLIC_RELEASE = '/api/three-d-releases/:token'
/**
 * The number of releases whose rooms stay in memory at once. When a twenty-first is asked for, the
 * one that was asked for longest ago goes.
 */
const MAX_KEPT_ROOMS = 20

const TEXT = {
  noModule: 'Модуль не найден.',
  badMode: 'Неизвестный вид презентации.',
  noRender:
    'Сначала выберите ИИ-визуализацию для клиента или отметьте «Без AI-визуализации (только технический план)».',
  noRelease: 'Версия проекта не найдена.',
  badFrame: 'Кадр презентации не читается. Зафиксируйте версию ещё раз.',
  noVariant: 'Такого варианта в этой версии проекта нет. Обновите страницу.',
}

export function addThreeDReleases(service: Service) {
  const { app, state, records, files, now } = service
  // Made once for the service, so that all choices sent to its releases share the same kept rooms.
  const roomOf = keepRooms()

  app.post(`${PROJECTS}/:id/releases`, (call) => {
    const project = visibleProject(call, service)
    if (project instanceof Response) return project
    const conflict = outdated(call, project)
    if (conflict) return conflict
    const { mode } = call.get('body')
    if (mode !== 'technical' && mode !== 'measured-ai') return refuse(call, 400, TEXT.badMode)
    // Approving a picture takes the mark from the others, so at most one is found here.
    const chosen = project.photoRenders.find(({ approvedAt }) => approvedAt)
    // Only the mode with a picture needs an approved one. A technical version goes on without it.
    if (mode === 'measured-ai' && !chosen) return refuse(call, 409, TEXT.noRender)
    const module = findModule(state, project.moduleKey)
    if (!module) return refuse(call, 404, TEXT.noModule)
    // The file of the chosen picture goes in only for the mode "measured-ai". A technical version
    // leaves it out even when a picture has been approved.
    const release = releaseOf(module, project, {
      catalog: threeDCatalog(),
      createdAt: now().toISOString(),
      ...(mode === 'measured-ai' && chosen && { photoRender: chosen.file }),
    })
    // Stored before any picture has come, so the employee has an id to send them to. Until isReady
    // accepts the record, publicRelease doesn't find it.
    records.put('three-d-releases', release)
    return call.json({ release: answerOf(release) }, 201)
  })

  app.post('/api/admin/three-d-releases/:id/renders', async (call) => {
    const release = ownRelease(call, service)
    if (release instanceof Response) return release
    const body = call.get('body')
    // Looking the kind up in the list, instead of taking the body's word, keeps unknown keys out
    // of the frames.
    const kind = FRAME_KINDS.find((one) => one === body.kind)
    const picture = await readPicture(textIn(body, 'imageDataUrl'))
    // An unknown kind, an unreadable picture and one that isn't a PNG get the same answer, before
    // a file is written.
    if (!kind || picture?.type !== 'image/png') return refuse(call, 400, TEXT.badFrame)
    const file = await files.write(picture.bytes)
    // Read anew: meanwhile another picture may have come, or the client's choice.
    const current = records.find('three-d-releases', release.id) ?? release
    // A second picture of the same kind replaces the first, and the other kinds stay: with
    // "general" kept, a "ceiling" gives both. No await stands between the reading above and the
    // storing below, so uploads that run side by side don't lose each other's frames.
    const next = { ...current, frames: { ...current.frames, [kind]: file } }
    records.put('three-d-releases', next)
    return call.json({ release: answerOf(next) })
  })

  // No sign-in is asked for, the token alone opens it. The fields are picked by name, so whatever
  // else the record holds stays out of the answer.
  app.get(PUBLIC_RELEASE, (call) => {
    const release = publicRelease(service, call.req.param('token'))
    if (!release) return refuse(call, 404, TEXT.noRelease)
    const { roomSpec, variants, placementCatalog, scene, company, selection } = release
    const { name, profile, theme } = company
    return call.json({
      release: {
        roomSpec: roomSpec && withoutNotes(roomSpec),
        variants,
        placementCatalog,
        scene,
        ...(selection && { selection: selectionAnswer(selection) }),
        company: { name, profile, theme: { primaryColor: theme.primaryColor } },
      },
    })
  })

  app.post(`${PUBLIC_RELEASE}/selection`, (call) => {
    const release = publicRelease(service, call.req.param('token'))
    if (!release) return refuse(call, 404, TEXT.noRelease)
    const { variantId, design: sent } = call.get('body')
    const variant = release.variants.find(({ id }) => id === variantId)
    const room = roomOf(release)
    // A room that couldn't be worked out is answered like an unknown variant.
    if (!variant || !room) return refuse(call, 400, TEXT.noVariant)
    const { design, error } = validateDesign(sent, room)
    if (error !== undefined) return refuse(call, 400, error)
    // The variant's name comes from the release and not from what was sent. The warnings are
    // stored with the choice, but selectionAnswer takes them out before the client gets it back.
    const selection = {
      variantId: variant.id,
      variantName: variant.name,
      design: withoutExtras(design),
      createdAt: now().toISOString(),
      warnings: designWarnings(design, room),
    }
    records.put('three-d-releases', withSelection(release, selection))
    return call.json({ selection: selectionAnswer(selection) })
  })
}

/**
 * Gives either the release or a finished refusal, which the caller must return. Access is decided
 * by the project that the release was made from, so a release whose project is gone can't be
 * reached here.
 */
function ownRelease(call: Call, { records }: Service): ThreeDReleaseRecord | Response {
  const credentials = call.get('credentials')
  if (credentials.length === 0) return notSignedIn(call)
  const release = records.find('three-d-releases', call.req.param('id') ?? '')
  const project = release && records.find('three-d-projects', release.projectId)
  // An unknown id and somebody else's release get the same 404, which doesn't tell that the
  // release exists.
  return release && project && maySee(credentials, project)
    ? release
    : refuse(call, 404, TEXT.noRelease)
}

/**
 * A version that still waits for pictures looks to the client just like a wrong token.
 */
export const publicRelease = ({ records }: Pick<Service, 'records'>, token: string | undefined) =>
  records
    .list('three-d-releases')
    .find((release) => release.publicToken === token && isReady(release))

/**
 * The answer for the employee. The status isn't stored but worked out each time, and here the room
 * keeps the notes of its openings.
 */
function answerOf(release: ThreeDReleaseRecord) {
  const { id, publicToken, sourceRevision, createdAt, roomSpec } = release
  const status = isReady(release) ? 'ready' : 'preparing'
  return { id, publicToken, status, sourceRevision, createdAt, ...(roomSpec && { roomSpec }) }
}

const selectionAnswer = ({
  warnings: _own,
  ...selection
}: NonNullable<ThreeDReleaseRecord['selection']>) => selection

/** Measurers write to each other in the notes of openings. */
const withoutNotes = (roomSpec: RoomSpec): RoomSpec => ({
  ...roomSpec,
  openings: roomSpec.openings.map(({ note: _, ...opening }) => opening),
})

/** A design keeps whatever stands inside its points, and here anybody may send one. */
function withoutExtras(design: CeilingDesign): CeilingDesign {
  if (!design.placements) return design
  // Only the two points are rebuilt, the rest of a placement is copied. A position { x: 1, y: 0,
  // z: 2, more: 'text' } is stored as { x: 1, y: 0, z: 2 }.
  const placements = design.placements.map((placement) => ({
    ...placement,
    position: pointOf(placement.position),
    scale: pointOf(placement.scale),
  }))
  return { ...design, placements }
}

const pointOf = ({ x, y, z }: Point3): Point3 => ({ x, y, z })

/** Working a room out takes up to half a second, in which nobody else is answered. */
function keepRooms() {
  // A Map lists its keys in the order they were set, and that order serves as the order of use.
  const rooms = new Map<string, RoomPlacementContext | null>()
  return (release: ThreeDReleaseRecord) => {
    const room = rooms.get(release.id) ?? releasedRoom(release)
    rooms.delete(release.id) // The room that was asked for last is dropped last.
    rooms.set(release.id, room)
    // Runs from the oldest key on and checks the size anew each time: with 21 rooms the first is
    // dropped, and the other 20 steps do nothing.
    for (const oldest of rooms.keys()) if (rooms.size > MAX_KEPT_ROOMS) rooms.delete(oldest)
    return room
  }
}
