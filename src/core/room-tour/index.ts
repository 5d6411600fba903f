// The guided tour of a room: planned through its free part, then played at eye height.

export { planRoomTour, type RoomTourPlan, safeTourSegment } from './plan.ts'
export { createRoomTour, type RoomTour, type TourSnapshot } from './player.ts'
