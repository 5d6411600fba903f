// Between the room of an estimate and its 3D projects: taking the room over, and saying later whether
// the project still shows it as it is measured.

import { hasNobodysSizes, measurementIsValid } from '../../../src/core/estimate-model/index.ts'
import type { EstimateRoom } from '../../../src/core/estimate-model/types.ts'
import { buildRoomSpec, roomFingerprint } from '../../../src/core/room-spec/index.ts'
import type { RoomSpec } from '../../../src/core/room-spec/types.ts'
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

const TEXT = {
  notMeasured:
    'Сначала введите размеры помещения: длину и ширину или нарисуйте контур. 3D строится по замеру.',
  tooManyCorners: 'В контуре помещения слишком много точек для 3D-проекта.',
  missing: 'Помещения больше нет в смете. Проект хранит его последний замер.',
  invalid: 'Замер помещения в смете с ошибкой. Проверьте контур и обновите 3D из сметы.',
  unconfirmed: 'Размеры помещения в смете ещё не подтверждены.',
  changed: 'Замер в смете изменился после создания проекта. Обновите 3D из сметы.',
}

export interface MeasuredRoom {
  roomSpec: RoomSpec
  geometry: Pick<ProjectDesign, 'contour' | 'height' | 'openings'>
}

/** Openings that the project had keep their ids: the corners of doors are known on photos by them. */
export function takeRoom(
  room: EstimateRoom,
  known: readonly ProjectOpening[] = [],
): Checked<MeasuredRoom> {
  if (hasNobodysSizes(room)) return { error: TEXT.notMeasured }
  const { spec: roomSpec, error } = buildRoomSpec(room)
  if (error !== undefined) return { error }
  const { contour, height, openings } = linkedProjectGeometry(roomSpec, { newId })
  if (contour.length > LINKED_CONTOUR_MAX_POINTS) return { error: TEXT.tooManyCorners }
  const named = openings.map((opening) => {
    const before = known.find(({ sourceId }) => sourceId === opening.sourceId)
    return before ? { ...opening, id: before.id } : opening
  })
  return { value: { roomSpec, geometry: { contour, height, openings: named } } }
}

export function findRoom(records: Records, { estimateId, roomId }: ProjectSource) {
  const estimate = records.find('estimates', estimateId)
  return estimate?.document.rooms.find(({ id }) => id === roomId)
}

export function sourceStateOf({ source, roomSpec }: ProjectRoom, records: Records): SourceState {
  const room = findRoom(records, source)
  if (!room) return { status: 'missing', message: TEXT.missing }
  if (!measurementIsValid(room.measurement)) return { status: 'unmeasured', message: TEXT.invalid }
  if (room.dimensionsConfirmed === false) return { status: 'unmeasured', message: TEXT.unconfirmed }
  return roomFingerprint(room) === roomSpec.source.fingerprint
    ? { status: 'ok', message: '' }
    : { status: 'changed', message: TEXT.changed }
}
