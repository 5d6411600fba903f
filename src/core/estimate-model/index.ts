// The estimate document: its normalisation, its summary and the client's view of it.

export { isMeasurementValid as measurementIsValid } from '../measurement-plan/index.ts'
export { customerOf, normaliseEstimate, orderNotesOf } from './document.ts'
export {
  lineTextsOf,
  normaliseDiscount,
  normaliseEstimateItem,
  unnamedItemError,
} from './items.ts'
export { normaliseCutouts, normaliseMeasurement } from './measurement.ts'
export {
  carrySeamOver,
  normaliseRoomProduction,
  ROOM_MOUNT_NAMES,
  ROOM_MOUNT_TYPES,
} from './production.ts'
export { normaliseRoom, roomTextsOf } from './room.ts'
export { contourSpan, isTinyRoom, isTinySpan } from './room-span.ts'
export { normaliseContourMeasurement, normaliseContourSketch } from './sketch.ts'
export {
  allEstimateItems,
  clientEstimateView,
  computeEstimateSummary,
} from './summary.ts'
export {
  hasStartSizes,
  isUnmeasuredRoom,
  type MeasuredRoom,
  rectangleDimsFromRoom,
  startMeasurement,
} from './unmeasured-room.ts'
