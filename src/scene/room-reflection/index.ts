// The room mirrored in its satin or glossy ceiling. Each height of the canvas has small pictures of its own: one of the
// view of a visitor who stands still, and one of the whole ceiling while he looks about. They are drawn anew only when
// there is something new to see in them.

import { type Material, type Mesh, Vector4 } from 'three'
import type { Finish } from '../../core/design-commands/types.ts'
import { type MirroredRoom, pictureOfCeiling, pictureOfView } from './pictures.ts'
import { mirrorOf } from './shader.ts'

export type ReflectionMode = 'auto' | 'clear' | 'off'

export interface ReflectionSettings {
  /** Side of the square picture that is shown while the view moves, in pixels. */
  size: number
  /** The least time between two pictures while the view moves. */
  interval: number
  /** The reflection's share of the ceiling's colour. */
  strength: number
  /** In pixels of that picture. */
  blur: number
}

interface Options extends MirroredRoom {
  /**
   * The canvases. Each has a material of its own, stands at its height, and is drawn from below alone: a mirror looks
   * down through it.
   */
  meshes: readonly Mesh[]
  settings: ReflectionSettings
}

const MOST_PLANES = 4
/** A camera level with the canvas sees nothing in it. */
const BELOW_M = 0.001

/** Null: this ceiling reflects nothing. */
export function reflectionSettings(
  finish: Finish,
  mode: ReflectionMode = 'auto',
  compact = false,
): ReflectionSettings | null {
  if (finish === 'matte' || mode === 'off') return null
  const quality =
    mode === 'clear' ? { size: 512, interval: 66 } : { size: compact ? 256 : 384, interval: 100 }
  return {
    ...quality,
    ...(finish === 'glossy' ? { strength: 0.34, blur: 0.5 } : { strength: 0.12, blur: 5 }),
  }
}

export type CeilingReflections = ReturnType<typeof createCeilingReflections>

type Kind = 'view' | 'ceiling'

export function createCeilingReflections({ meshes, settings, ...room }: Options) {
  const { renderer, scene, camera } = room
  const heightOf = ({ position }: Mesh) => Math.round(position.y * 10_000) / 10_000
  const heights = [...new Set(meshes.map(heightOf))]
  if (heights.length > MOST_PLANES) throw new Error('Too many ceiling reflection planes')
  const planes = heights.map((height) => {
    const own = meshes.filter((mesh) => heightOf(mesh) === height)
    return {
      height,
      pictures: {
        view: pictureOfView(room, height),
        ceiling: pictureOfCeiling(room, { height, ...settings, canvases: own }),
      },
      canvases: own.map(({ material }) => mirrorOf(material as Material)),
    }
  })
  /** The place, and whatever else has changed, for which each kind of picture was last drawn. */
  const drawn = { view: '', ceiling: '' }
  let lastView = ''
  let shown: Kind = 'view'
  let lastTime = Number.NEGATIVE_INFINITY
  let isDisposed = false

  const isAbove = (height: number) => camera.position.y < height - BELOW_M
  function showMirrors(kind: Kind) {
    shown = kind
    for (const { height, pictures, canvases } of planes)
      for (const canvas of canvases) {
        canvas.roomReflection.value = pictures[kind].texture
        canvas.roomReflectionMatrix.value.copy(pictures[kind].place)
        canvas.roomReflectionStrength.value = isAbove(height) ? settings.strength : 0
        canvas.roomReflectionBlur.value = settings.blur / settings.size
      }
  }

  /** The ceilings in the mirrors reflect nothing themselves: no picture may be read while it is drawn. */
  function hideMirrors() {
    for (const canvas of planes.flatMap(({ canvases }) => canvases)) {
      canvas.roomReflection.value = null
      canvas.roomReflectionStrength.value = 0
    }
  }

  function drawMirrors(kind: Kind) {
    const target = renderer.getRenderTarget()
    const viewport = renderer.getViewport(new Vector4())
    const { enabled: isXr } = renderer.xr
    const { autoUpdate } = renderer.shadowMap
    const { toneMappingExposure } = renderer
    hideMirrors()
    renderer.toneMappingExposure = 0
    try {
      for (const { height, pictures } of planes) if (isAbove(height)) pictures[kind].draw()
    } finally {
      renderer.setRenderTarget(target)
      renderer.setViewport(viewport)
      renderer.xr.enabled = isXr
      renderer.toneMappingExposure = toneMappingExposure
      renderer.shadowMap.autoUpdate = autoUpdate
      showMirrors(kind)
    }
  }

  return {
    count: planes.length,

    /**
     * Answers whether the ceiling looks different now. `force`: the camera has come to rest, or its view is to be
     * kept. `revision` changes with whatever else the mirrors show.
     */
    update(now: number, { force = false, revision = 0, view = 'room' } = {}): boolean {
      if (isDisposed || view === 'top' || scene.overrideMaterial) return false
      camera.updateMatrixWorld()
      const { matrixWorld, projectionMatrix, position } = camera
      const ownView = [...matrixWorld.elements, ...projectionMatrix.elements].join()
      const kind = force || ownView === lastView ? 'view' : 'ceiling'
      const wanted = [revision, kind === 'view' ? ownView : position.toArray()].join()
      if (drawn[kind] === wanted) {
        if (shown === kind) return false
        showMirrors(kind)
        return true
      }
      if (!force && now - lastTime < settings.interval) return false
      scene.updateMatrixWorld()
      drawMirrors(kind)
      drawn[kind] = wanted
      if (kind === 'view') lastView = ownView
      lastTime = now
      return true
    },

    dispose() {
      if (isDisposed) return
      isDisposed = true
      hideMirrors()
      for (const { pictures } of planes)
        for (const picture of Object.values(pictures)) picture.dispose()
    },
  }
}
