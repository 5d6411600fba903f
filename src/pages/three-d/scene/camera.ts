// The scene's camera and what turns it: a hand that circles the room, a view that somebody chose, a photo's
// lens. The readouts of the panels follow it.

import { OrbitControls } from 'three/addons/controls/OrbitControls.js'
import { cameraUpFromForward } from '../../../core/camera-solve/index.ts'
import type { Point3 } from '../../../core/catalog-model/types.ts'
import { clamp } from '../../../core/three-d-project/index.ts'
import type { PhotoCamera } from '../../../core/three-d-project/types.ts'
import { glide, halt } from '../../../scene/orbit.ts'
import type { View } from '../../../scene/view/index.ts'
import { STEEPEST_RAD } from './client-views.ts'
import { showFov, showHeight } from './readouts.ts'
import { EYE_HEIGHTS, type Eye } from './walking.ts'

export type SceneCamera = ReturnType<typeof createSceneCamera>

/** Degrees: what a hand may choose, and what a photo's lens may have. */
const FOV = { min: 28, max: 80, usual: 42 }
const CALIBRATED_FOV = { min: 20, max: 100, usual: 42 }
const BELOW_CEILING_M = 0.17

interface Options {
  /** The ceiling over this place, during a walk. */
  ceilingOver(place: Point3): number | null
}

export function createSceneCamera(
  { camera, renderer, invalidate }: View,
  { ceilingOver }: Options,
) {
  const orbit = new OrbitControls(camera, renderer.domElement)
  let roll = 0

  orbit.enableDamping = true
  // The camera comes to rest twice as soon as usual: each frame of the way costs a phone its battery.
  orbit.dampingFactor = 0.1
  orbit.minPolarAngle = STEEPEST_RAD
  orbit.maxPolarAngle = Math.PI - STEEPEST_RAD
  orbit.minDistance = 0.2
  orbit.maxDistance = 35
  orbit.addEventListener('change', followMove)

  /** Everything that shows where the camera is, the picture included. */
  function followMove() {
    const { position } = camera
    const ceiling = ceilingOver(position)
    const highest =
      ceiling === null
        ? Math.max(EYE_HEIGHTS.highest, position.y)
        : Math.max(EYE_HEIGHTS.lowest, ceiling - BELOW_CEILING_M)
    showHeight(position.y, highest)
    invalidate()
  }

  /** What is left of the last gesture would carry the camera off from where it is being put. */
  function settled(place: () => void) {
    orbit.enableDamping = false
    orbit.update()
    place()
    orbit.update()
    orbit.enableDamping = true
    aim()
    followMove()
  }

  /** Adds the roll after each turn of the orbit, which knows none. */
  function aim() {
    const { position } = camera
    const forward = orbit.target.clone().sub(position)
    const { x, y, z } = cameraUpFromForward(forward, roll)
    camera.up.set(x, y, z)
    camera.lookAt(orbit.target)
    camera.updateMatrixWorld()
  }

  function setFov(degrees: number, { isCalibrated = false } = {}) {
    const { min, max, usual } = isCalibrated ? CALIBRATED_FOV : FOV
    camera.fov = clamp(degrees, min, max, usual)
    camera.updateProjectionMatrix()
    showFov(camera.fov, { min, max })
    invalidate()
  }

  const eye = (): Eye => ({ position: pointOf(camera.position), target: pointOf(orbit.target) })

  /** For a walk, which minds its own limits. */
  function setEye({ position, target }: Eye) {
    camera.position.copy(position)
    orbit.target.copy(target)
    aim()
    followMove()
  }

  function setCamera({ position, target, fov, roll: degrees = 0 }: PhotoCamera, options = {}) {
    roll = degrees
    setFov(fov, options)
    settled(() => {
      camera.position.fromArray(position)
      orbit.target.fromArray(target)
    })
  }

  return {
    orbit,
    eye,
    setEye,
    setFov,
    setCamera,

    /** Answers whether the camera still moves by itself. */
    turn(): boolean {
      const isMoving = glide(orbit)
      aim()
      return isMoving
    },
    turnAbout: (point: Point3) => settled(() => orbit.target.copy(point)),
    settle: () => settled(() => {}),
    distance: () => orbit.getDistance(),
    /** Multiplies the camera's distance from the point that it turns about; the direction stays. */
    goBack: (share: number) =>
      settled(() => camera.position.sub(orbit.target).multiplyScalar(share).add(orbit.target)),
    /** Ends the glide of the last gesture: what a hand takes in the picture may not move on below it. */
    halt() {
      halt(orbit)
      aim()
    },

    camera(): PhotoCamera {
      const { position, target } = eye()
      return {
        position: [position.x, position.y, position.z],
        target: [target.x, target.y, target.z],
        fov: camera.fov,
        ...(roll !== 0 && { roll }),
      }
    },
    setRoll(degrees: number) {
      roll = Number.isFinite(degrees) ? degrees : 0
      aim()
      invalidate()
    },
    setHeight(metres: number) {
      const { lowest, highest } = EYE_HEIGHTS
      settled(() => {
        camera.position.y = clamp(metres, lowest, highest, camera.position.y)
      })
    },
    showReadouts: followMove,

    /** Whether nobody has turned the camera away from this view. */
    isAt(other: PhotoCamera): boolean {
      const { x, y, z } = camera.position
      const places = [x, y, z, orbit.target.x, orbit.target.y, orbit.target.z]
      const others = [...other.position, ...other.target]
      const isNear = places.every((value, index) => Math.abs(value - (others[index] ?? 0)) < 0.001)
      return isNear && camera.fov === other.fov
    },

    /** For one picture from elsewhere; the camera comes back exactly as it was. */
    lend<Result>(other: PhotoCamera, draw: () => Result): Result {
      const usual = { eye: eye(), fov: camera.fov, roll }
      try {
        roll = other.roll ?? 0
        camera.fov = other.fov
        settled(() => {
          camera.position.fromArray(other.position)
          orbit.target.fromArray(other.target)
        })
        return draw()
      } finally {
        roll = usual.roll
        camera.fov = usual.fov
        camera.updateProjectionMatrix()
        setEye(usual.eye)
      }
    },
    dispose: () => orbit.dispose(),
  }
}

const pointOf = ({ x, y, z }: Point3): Point3 => ({ x, y, z })
