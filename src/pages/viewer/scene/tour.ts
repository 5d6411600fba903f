// The walk on which the camera shows the room by itself. Each step is checked in the room as it is now, since the
// ceiling may come down on the way.

import type { Point3 } from '../../../core/catalog-model/types.ts'
import type { RoomSpec } from '../../../core/room-spec/index.ts'
import {
  createRoomTour,
  planRoomTour,
  type RoomTour,
  safeTourSegment,
  type TourSnapshot,
} from '../../../core/room-tour/index.ts'
import type { WalkSpace } from '../../../core/room-walk.ts'
import type { ViewerCamera } from './camera.ts'

interface Parts {
  view: { camera: { position: Point3 } }
  camera: Pick<ViewerCamera, 'isInside' | 'setView' | 'stand' | 'gaze' | 'follow'>
  bounds: RoomSpec['bounds']
  walkSpace(): WalkSpace
  /** The tour's time runs from this call on, however long nothing was drawn. */
  startClock(): void
  onChange(tour: TourSnapshot): void
}

export function createTour({ view, camera, bounds, walkSpace, startClock, onChange }: Parts) {
  let tour: RoomTour | null = null

  const isPlaying = () => tour?.snapshot().state === 'playing'

  function start(): boolean {
    stop()
    if (!camera.isInside()) camera.setView('room')
    camera.stand()
    const { x, y, z } = view.camera.position
    const plan = planRoomTour(walkSpace(), bounds, { x, y, z })
    if (!plan) return false
    tour = createRoomTour(plan, camera.gaze())
    startClock()
    onChange(tour.snapshot())
    return true
  }

  function stop() {
    tour?.stop()
    end()
  }

  /** Forgets the tour first: whoever hears of its end may start another one. */
  function end() {
    const last = tour?.snapshot()
    tour = null
    if (last) onChange(last)
  }

  return {
    start,
    stop,
    isPlaying,
    pause() {
      if (!tour) return
      tour.pause()
      onChange(tour.snapshot())
    },
    resume() {
      if (!tour) return
      tour.resume()
      startClock()
      onChange(tour.snapshot())
    },

    /** Answers whether the tour goes on. */
    advance(seconds: number): boolean {
      if (!tour || !isPlaying()) return false
      const next = tour.advance(seconds)
      if (!safeTourSegment(walkSpace(), view.camera.position, next.position)) {
        stop()
        return false
      }
      camera.follow(next)
      if (next.state === 'finished') end()
      else onChange(next)
      return tour !== null
    },
  }
}
