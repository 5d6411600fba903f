// The client's eyes: a person who stands in the room, looks about and walks, or a hand that turns the plan.
// It never leaves the room's free space.

import { MathUtils, Vector3 } from 'three'
import { OrbitControls } from 'three/addons/controls/OrbitControls.js'
import type { Point3 } from '../../../core/catalog-model/types.ts'
import type { PlanPoint } from '../../../core/room-spec/index.ts'
import { dist, lerp } from '../../../core/room-spec/polygons.ts'
import type { TourSnapshot } from '../../../core/room-tour/index.ts'
import type { Viewpoints, WalkSpace } from '../../../core/room-walk.ts'
import { glide } from '../../../scene/orbit.ts'
import { sunThroughWindow } from '../../../scene/room-details/index.ts'
import type { View } from '../../../scene/view/index.ts'
import { byId } from '../../../widgets/dom.ts'
import type { ViewName } from '../scene-port.ts'
import { openedRoom, state } from '../state.ts'
import { firstSight, sightFromEnd } from './first-sight.ts'
import { seesLamps } from './lamps-in-sight.ts'
import { FIELD, looksHigherBy, roomField, type Standing, shiftUp, USUAL, WAYS } from './lens.ts'

const TEXT = {
  hint: 'Потяните — осмотреться. Нажмите на пол — подойти. В виде «Сверху» светильник можно перетащить.',
  crowded: 'В комнате слишком тесно, чтобы пройтись: показан вид сверху. Его можно вращать.',
}

const EYE_M = 1.5
const LOW_EYE_M = 1.2
const BELOW_CANVAS_M = 0.17
const LOWEST_M = 0.31
const STEEPEST = 1.42
const WALK_M_PER_S = 2.4
const ARRIVED_M = 0.05
/** A walk counts as blocked when it gets less than this share of a step ahead. */
const LEAST_PROGRESS = 0.2
/** Least share of the picture's height for the plan: in a very low picture its foot lies under the view's bar. */
const LEAST_FREE = 0.6

export type ViewerCamera = ReturnType<typeof createViewerCamera>

interface Options {
  walkSpace(): WalkSpace
  onView(view: ViewName): void
  /** Called when a hand takes over the camera, or when a room that has changed moves it. */
  onTakeOver(): void
  invalidate(): void
}

export function createViewerCamera(
  view: View,
  { walkSpace, onView, onTakeOver, invalidate }: Options,
) {
  const { camera, renderer } = view
  const { context, session } = openedRoom()
  const { bounds, spec, sceneObstacles } = context
  const [width, depth] = [bounds.maxX - bounds.minX, bounds.maxZ - bounds.minZ]
  const span = Math.max(width, depth)
  const orbit = new OrbitControls(camera, renderer.domElement)
  const window = sunThroughWindow(spec)?.target ?? null
  const tall = sceneObstacles.filter(
    ({ type, elevation = 0, height }) =>
      type !== 'box' && elevation < EYE_M && elevation + height > EYE_M,
  )
  let current: ViewName = 'room'
  let yaw = 0
  let pitch = 0
  /** The tapped place on the floor to which the camera walks. */
  let goal: PlanPoint | null = null
  let fields = FIELD
  let standing = USUAL
  /** The camera's distance from the plan, and the share of the picture's height above the view's bar. */
  let plan = { away: 1, free: 1 }

  camera.rotation.order = 'YXZ'
  orbit.enabled = false
  orbit.enableDamping = true
  orbit.dampingFactor = 0.1
  orbit.enablePan = false
  orbit.maxPolarAngle = 0.45 * Math.PI
  orbit.minDistance = 0.4 * span
  orbit.maxDistance = 3 * span
  orbit.addEventListener('change', invalidate)

  const isInside = () => current !== 'top'

  function orient() {
    camera.rotation.set(pitch, yaw, 0)
    invalidate()
  }

  function lookFrom(from: Point3, to: PlanPoint & { y?: number }) {
    const [x, y, z] = [to.x - from.x, (to.y ?? from.y) - from.y, to.z - from.z]
    camera.position.copy(from)
    yaw = Math.atan2(-x, -z)
    pitch = Math.atan2(y, Math.hypot(x, z))
    orient()
  }

  /** Ends whatever leads the camera by itself, a walk or a tour. */
  function takeOver() {
    goal = null
    onTakeOver()
  }

  /** In the general view the lens is shifted up, not tilted: it shows more of the ceiling, with upright walls. */
  function setLens(next: ViewName) {
    const { aspect } = camera
    camera.fov = fields[next]
    const down = { room: -shiftUp(spec.height, standing), ceiling: 0, top: (1 - plan.free) / 2 }[
      next
    ]
    camera.setViewOffset(1, 1, 0, down, 1, 1)
    camera.aspect = aspect // `setViewOffset` has changed it.
    camera.updateProjectionMatrix()
  }

  function setView(next: ViewName) {
    takeOver()
    const places = walkSpace().viewpoints(EYE_M)
    current = places ? next : 'top'
    showChoice(places !== null)
    orbit.enabled = !isInside()
    camera.up.set(0, 1, 0)
    plan = measurePlan()
    if (places) fields = { ...FIELD, room: roomField(places) }
    setLens(current)
    if (!places || current === 'top') lookDown()
    else lookAround(places, current)
    onView(current)
    invalidate()
  }

  /** From how far away the whole plan is seen above the view's bar, also on an upright phone. */
  function measurePlan() {
    const picture = renderer.domElement.getBoundingClientRect()
    const above = byId('viewer-view').getBoundingClientRect().top - picture.top
    const free = picture.height > 0 ? MathUtils.clamp(above / picture.height, LEAST_FREE, 1) : 1
    return { free, away: 1.15 * Math.max(span, depth / free, width / camera.aspect) }
  }

  function lookDown() {
    const centre = new Vector3((bounds.minX + bounds.maxX) / 2, 0, (bounds.minZ + bounds.maxZ) / 2)
    camera.position.set(centre.x, bounds.maxY + plan.away, centre.z + 0.01)
    orbit.target.copy(centre)
    orbit.update()
  }

  /** On the full screen, or on a phone that was turned, as much of the plan is seen as before. */
  function keepPlanInSight() {
    const next = measurePlan()
    if (next.away === plan.away && next.free === plan.free) return
    const { position } = camera
    position
      .sub(orbit.target)
      .multiplyScalar(next.away / plan.away)
      .add(orbit.target)
    plan = next
    setLens(current)
  }

  /** Stands in one way after another until the chosen lamps are in sight. */
  function lookAround(places: Viewpoints, next: ViewName) {
    const showsLamps = (way: Standing) => {
      stand(way, places, next)
      return seesLamps(camera, session.design, context)
    }
    if (!showsLamps(standing) && !WAYS.some(showsLamps)) stand(USUAL, places, next)
  }

  function stand(way: Standing, places: Viewpoints, next: ViewName) {
    standing = way
    setLens(next)
    const towards = state.page.looksAtCentre ? null : window
    const wished = sightFromEnd(places, towards, way)
    const { from: start, to: aim } = firstSight(wished, { tall, window, ...walkSpace() })
    if (next === 'room') lookFrom(start, aim)
    else {
      const low = { ...start, y: Math.min(start.y, LOW_EYE_M) }
      lookFrom(low, { ...aim, y: walkSpace().ceilingAround(start) + 1.2 })
    }
    stayInside()
  }

  const lift = () => (current === 'room' ? looksHigherBy(spec.height, standing) : 0)

  /** Moves the camera out of a lower canvas, or of a new thing on the floor. */
  function stayInside() {
    if (!isInside()) return
    const { position } = camera
    const highest = Math.max(LOWEST_M, walkSpace().ceilingAround(position) - BELOW_CANVAS_M)
    if (position.y > highest) position.y = highest
    if (walkSpace().isSafe(position)) return
    takeOver()
    const places = walkSpace().viewpoints(EYE_M)
    if (places) position.copy(places.from)
    else setView(current)
  }

  function showChoice(canStand: boolean) {
    for (const option of byId('viewer-view').querySelectorAll('option')) {
      option.disabled = !canStand && option.dataset.view !== 'top'
      option.classList.toggle('active', option.dataset.view === current)
    }
    byId<HTMLSelectElement>('viewer-view').value = current
    byId('walk-controls').hidden = !isInside()
    const hint = byId('hint')
    hint.textContent = canStand ? TEXT.hint : TEXT.crowded
    hint.classList.toggle('is-crowded', !canStand)
  }

  function walk(seconds: number): boolean {
    if (!goal || !isInside()) return false
    const { position } = camera
    const away = dist(position, goal)
    if (away < ARRIVED_M) {
      goal = null
      return false
    }
    const stride = Math.min(away, WALK_M_PER_S * seconds)
    const ahead = lerp(position, goal, stride / away)
    const next = walkSpace().move(position, { ...ahead, y: position.y })
    if (dist(next, position) < LEAST_PROGRESS * stride) goal = null
    position.copy(next)
    return goal !== null
  }

  return {
    view: () => current,
    isInside,
    orbit,
    takeOver,
    setView,
    stayInside,

    /**
     * Call it after each build: there may be more room to stand, or less. Otherwise the camera stays where it is, even
     * with the new lamps out of sight, since people compare ceilings.
     */
    followRoom() {
      stayInside()
      if (!isInside()) showChoice(walkSpace().viewpoints(EYE_M) !== null)
    },

    /** Goes on with what needs no hand, such as a walk; answers whether the view still moves. */
    advance(seconds: number): boolean {
      if (!isInside()) keepPlanInSight()
      const isTurning = !isInside() && glide(orbit)
      return walk(seconds) || isTurning
    },

    /** Ends the walk to a tapped place. */
    stand() {
      goal = null
    },

    gaze: () => ({ yaw, pitch: pitch > 0 ? pitch + lift() : pitch }),

    /** A guide looks up as through the usual lens: one shifted farther up would show nothing but the ceiling. */
    follow(guide: Pick<TourSnapshot, 'position' | 'yaw' | 'pitch'>) {
      camera.position.copy(guide.position)
      yaw = guide.yaw
      pitch = Math.max(Math.min(0, guide.pitch), guide.pitch - lift())
      orient()
    },

    walkTo(place: PlanPoint) {
      goal = { x: place.x, z: place.z }
      invalidate()
    },

    turn(sideways: number, upwards = 0) {
      yaw += sideways
      pitch = MathUtils.clamp(pitch + upwards, -STEEPEST, STEEPEST)
      orient()
    },

    /** Metres forwards, or to the right. */
    step(metres: number, { sideways = false } = {}) {
      takeOver()
      if (!isInside()) return
      const ahead = camera.getWorldDirection(new Vector3()).setY(0)
      if (ahead.length() < 0.001) ahead.set(-Math.sin(yaw), 0, -Math.cos(yaw))
      ahead.normalize()
      if (sideways) ahead.cross(new Vector3(0, 1, 0))
      const wanted = camera.position.clone().addScaledVector(ahead, metres)
      camera.position.copy(walkSpace().move(camera.position, wanted))
      invalidate()
    },

    dispose: () => orbit.dispose(),
  }
}
