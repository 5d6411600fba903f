// Between the room of an estimate and its 3D projects: taking the room over, and saying later whether
// the project still shows it as it is measured.

import { formatQuantity } from '../../../src/core/estimate-calculation/index.ts'
import {
  hasStartSizes,
  measurementIsValid,
  ROOM_MOUNT_NAMES,
} from '../../../src/core/estimate-model/index.ts'
import type { EstimateRoom } from '../../../src/core/estimate-model/types.ts'
import { buildRoomSpec, roomFingerprint, roomOutline } from '../../../src/core/room-spec/index.ts'
import { insideOrOnBoundary } from '../../../src/core/room-spec/polygons.ts'
import type { RoomSpec, ZonePoint } from '../../../src/core/room-spec/types.ts'
import type {
  ProjectDesign,
  ProjectSource,
  SourceState,
} from '../../../src/core/three-d-project/types.ts'
import {
  LINKED_CONTOUR_MAX_POINTS,
  linkedProjectGeometry,
} from '../../../src/core/three-d-room/index.ts'
import type { ProjectOpening } from '../../../src/core/three-d-room/types.ts'
import type { Checked } from '../../../src/core/unknown-values.ts'
import type { Records } from '../records.ts'
import type { ProjectRoom } from '../state.ts'
import { newId } from './sent-design.ts'

/**
 * In metres, a tenth of a millimetre. A corner that lies exactly on a wall could otherwise count
 * as outside through rounding, once its millimetres are divided by 1000.
 */
const ON_WALL_M = 0.0001

const TEXT = {
  notMeasured:
    'Сначала введите размеры помещения: длину и ширину или нарисуйте контур. 3D строится по замеру.',
  levelOutside: (name: string, height: string) =>
    `${name} ${height} м не помещается в новый замер. Проверьте длины в смете; 3D пока остаётся по прежнему замеру.`,
  lowered: 'Пониженный потолок',
  raised: 'Повышенный потолок',
  tooManyCorners: 'В контуре помещения слишком много точек для 3D-проекта.',
  missing: 'Помещения больше нет в смете. Проект хранит его последний замер.',
  invalid: 'Замер помещения в смете с ошибкой. Проверьте контур и обновите 3D из сметы.',
  unconfirmed: 'Размеры помещения в смете ещё не подтверждены.',
  changed: 'Замер в смете изменился после создания проекта. Обновите 3D из сметы.',
}

/**
 * Both parts come from one measurement, as `geometry` is worked out from `roomSpec`. Store them
 * together, or the fingerprint would belong to other walls than those that are shown.
 */
export interface MeasuredRoom {
  roomSpec: RoomSpec
  geometry: Pick<ProjectDesign, 'contour' | 'height' | 'openings'>
}

/**
 * `known` are the openings of a project that shows an earlier measurement. They keep their ids: the corners of doors
 * are known on photos by them.
 */
export function takeRoom(
  room: EstimateRoom,
  known?: readonly ProjectOpening[],
): Checked<MeasuredRoom> {
  if (hasStartSizes(room)) return { error: TEXT.notMeasured }
  const { spec: roomSpec, error } = buildRoomSpec(room)
  // Any `known`, even an empty list, means that a project exists already, and only then is a level
  // looked for. Where none is outside, the builder's own error is answered.
  if (error !== undefined) return { error: (known && levelOutside(room)) ?? error }
  const { contour, height, openings } = linkedProjectGeometry(roomSpec, { newId })
  if (contour.length > LINKED_CONTOUR_MAX_POINTS) return { error: TEXT.tooManyCorners }
  // Openings are matched by `sourceId`: a match takes over its former id, while its sizes are
  // those of the new measurement. Without a match the opening keeps the id it came with.
  const named = openings.map((opening) => {
    const before = known?.find(({ sourceId }) => sourceId === opening.sourceId)
    return before ? { ...opening, id: before.id } : opening
  })
  return { value: { roomSpec, geometry: { contour, height, openings: named } } }
}

/** A level of the ceiling keeps its place when walls are measured anew; core names it by an id that nobody sees. */
function levelOutside({ measurement, ceilingZones = [] }: EstimateRoom): string | null {
  // The walls are built once more without the ceiling zones, because the failed spec gives no
  // outline to compare with. If the walls alone fail, too, null lets the first error through.
  const { spec } = buildRoomSpec({ measurement })
  if (!spec) return null
  const outline = roomOutline(spec)
  // Zones are in millimetres and the outline in metres, and a zone's y is the outline's z: xMm
  // 2500, yMm 1200 is looked for at x 2.5, z 1.2. A point without `xMm` never counts as outside.
  const isOutside = (point: ZonePoint) =>
    'xMm' in point &&
    !insideOrOnBoundary({ x: point.xMm / 1000, z: point.yMm / 1000 }, outline, ON_WALL_M)
  // One corner outside is enough, and only the first such level is named.
  const level = ceilingZones.find(({ boundary }) => boundary.some(isOutside))
  if (!level) return null
  const height = level.heightMm / 1000
  // With walls of 2.7 m, a level of 2500 mm is 2.5 and so lowered; one at 2.7 or above is called
  // raised.
  const name = height < spec.height ? TEXT.lowered : TEXT.raised
  return TEXT.levelOutside(name, formatQuantity(height, 2).replace('.', ','))
}

export function findRoom(records: Records, { estimateId, roomId }: ProjectSource) {
  const estimate = records.find('estimates', estimateId)
  // An estimate that is gone and a room that is gone both give undefined.
  return estimate?.document.rooms.find(({ id }) => id === roomId)
}

export function sourceStateOf({ source, roomSpec }: ProjectRoom, records: Records): SourceState {
  const room = findRoom(records, source)
  if (!room) return { status: 'missing', message: TEXT.missing }
  const mount = mountOf(room)
  // The mounting is told whatever the state of the measurement, but not for a missing room.
  return { ...measurementState(room, roomSpec), ...(mount && { mount }) }
}

/**
 * `profileStyle` is the same for a shadow gap and a floating ceiling, so whoever must tell them
 * apart has to read `production.mount`, as `otherCeiling` does.
 */
export function mountOf({ production }: EstimateRoom): SourceState['mount'] {
  const mount = production?.mount
  if (!mount) return undefined
  // A floating ceiling has a gap, too.
  const hasGap = mount === 'shadow' || mount === 'floating'
  return { name: ROOM_MOUNT_NAMES[mount], profileStyle: hasGap ? 'shadow' : 'standard' }
}

/**
 * The order counts: fingerprints are compared only once the measurement is valid and not marked as
 * unconfirmed. Only an explicit false is such a mark; a room without the flag goes on to the
 * comparison.
 */
function measurementState(room: EstimateRoom, roomSpec: RoomSpec): SourceState {
  if (!measurementIsValid(room.measurement)) return { status: 'unmeasured', message: TEXT.invalid }
  if (room.dimensionsConfirmed === false) return { status: 'unmeasured', message: TEXT.unconfirmed }
  return roomFingerprint(room) === roomSpec.source.fingerprint
    ? { status: 'ok', message: '' }
    : { status: 'changed', message: TEXT.changed }
}
