// The view once more for an outside renderer: as the client sees it, and in the flat colours of depth, of
// surfaces and of classes. All shots are taken in one turn, so they show one ceiling from one place.

import {
  Color,
  type Material,
  MathUtils,
  Mesh,
  MeshBasicMaterial,
  MeshNormalMaterial,
  NoToneMapping,
  type Object3D,
  type PerspectiveCamera,
  ShaderMaterial,
} from 'three'
import {
  depthRangeFor,
  PASS_CLASSES,
  type PassClass,
  refineDepthNear,
  refineDepthRange,
} from '../../../core/pass-export/index.ts'
import type { View } from '../../../scene/view/index.ts'
import { hideWithWall } from '../../../scene/wall-fittings.ts'
import type { PassShots } from '../scene-port.ts'
import { openedRoom } from '../state.ts'
import { takeStill } from './stills.ts'

/** Draws the scene and answers its pixels. */
type Shoot = () => ImageData

export function takePasses(view: View, refreshMirrors: () => void): PassShots {
  const restoreLens = straightenLens(view.camera)
  try {
    refreshMirrors()
    const shots = takeStill(view, (canvas, size) => {
      const shoot = createShoot(view, canvas, size)
      const color = shoot()
      const flat = inFlatColours(view, () => ({
        ...takeDepth(view, shoot),
        normal: takeIn(view, () => new MeshNormalMaterial(), shoot),
        mask: takeIn(view, maskPaint, shoot),
      }))
      return { ...size, color, ...flat, camera: describeCamera(view) }
    })
    if (!shots) throw new Error('The room has no size on the screen')
    return shots
  } finally {
    restoreLens()
  }
}

/**
 * The description beside the pictures knows only a lens that looks straight ahead. Without its shift the lens gets a
 * wider field, or most of the ceiling would be missing. Call the answer to put both back.
 */
export function straightenLens(camera: PerspectiveCamera): () => void {
  const { fov, view: frame } = camera
  const shift = frame?.enabled ? Math.abs(frame.offsetY / frame.fullHeight) : 0
  const halfHeight = Math.tan(MathUtils.degToRad(fov / 2)) * (1 + 2 * shift)
  const setLens = (degrees: number, isShifted: boolean) => {
    camera.fov = degrees
    if (frame) frame.enabled = isShifted
    camera.updateProjectionMatrix()
  }
  const wasShifted = frame?.enabled ?? false
  setLens(2 * MathUtils.radToDeg(Math.atan(halfHeight)), false)
  return () => setLens(fov, wasShifted)
}

function createShoot(
  { renderer, scene, camera }: View,
  canvas: HTMLCanvasElement,
  { width, height }: { width: number; height: number },
): Shoot {
  const paper = Object.assign(document.createElement('canvas'), { width, height })
  const context = paper.getContext('2d', { willReadFrequently: true })
  if (!context) throw new Error('No canvas to read from')
  return () => {
    renderer.render(scene, camera)
    context.clearRect(0, 0, width, height)
    context.drawImage(canvas, 0, 0, width, height)
    return context.getImageData(0, 0, width, height)
  }
}

/** Without sky, soft shadows and the film's curve, each of which would change a colour that means something. */
function inFlatColours<Result>({ scene, renderer }: View, take: () => Result): Result {
  const { background } = scene
  const { toneMapping } = renderer
  const shades: Object3D[] = []
  scene.traverse((node) => {
    if (node.userData.overlay && node.visible) shades.push(node)
  })
  const showShades = (isVisible: boolean) => {
    for (const shade of shades) shade.visible = isVisible
  }
  showShades(false)
  scene.background = new Color('#000000')
  renderer.toneMapping = NoToneMapping
  try {
    return take()
  } finally {
    showShades(true)
    scene.background = background
    renderer.toneMapping = toneMapping
  }
}

/** Draws everything in the paint of its class, each thing seen from the same sides as in its own colours. */
function takeIn({ scene }: View, paintOf: (name: PassClass) => Material, shoot: Shoot): ImageData {
  const paints = new Map<string, Material>()
  const painted: [mesh: Mesh, material: Mesh['material']][] = []
  scene.traverse((node) => {
    // The invisible boxes round the lamps, made for fingers, are left out.
    const own = node instanceof Mesh && [node.material].flat().find(({ visible }) => visible)
    const name = own && passClassOf(node)
    if (!name) return
    const { side, wireframe } = own
    const key = [name, side, wireframe].join()
    const paint = paints.get(key) ?? Object.assign(paintOf(name), { side, wireframe })
    paint.onBeforeCompile = hideWithWall
    paints.set(key, paint)
    painted.push([node, node.material])
    node.material = paint
  })
  try {
    return shoot()
  } finally {
    for (const [mesh, material] of painted) mesh.material = material
    for (const paint of paints.values()) paint.dispose()
  }
}

/** Draws twice: the first shot finds the nearest and farthest distance, between which the second has its greys. */
function takeDepth(view: View, shoot: Shoot) {
  const { bounds, levels } = openedRoom().context
  const highest = Math.max(...levels.map(({ height }) => height))
  const farthest = depthRangeFor(view.camera.position, bounds, highest)
  const { data } = takeIn(view, () => depthPaint(0, farthest), shoot)
  const depthNear = refineDepthNear(data, farthest)
  const depthRange = refineDepthRange(data, farthest)
  const depth = takeIn(view, () => depthPaint(depthNear, depthRange), shoot)
  return { depth, depthNear, depthRange }
}

/** White at `near`, almost black at `far`; black is left for where nothing is. */
const depthPaint = (near: number, far: number) =>
  new ShaderMaterial({
    uniforms: { limits: { value: [near, far] } },
    vertexShader: `
varying float away;
void main() {
  #include <begin_vertex>
  #include <project_vertex>
  away = -mvPosition.z;
}`,
    fragmentShader: `
uniform vec2 limits;
varying float away;
void main() {
  float share = clamp((away - limits.x) / (limits.y - limits.x), 0.0, 0.98);
  gl_FragColor = vec4(vec3(1.0 - share), 1.0);
}`,
  })

const maskPaint = (name: PassClass) =>
  new MeshBasicMaterial({ color: PASS_CLASSES[name].color, toneMapped: false })

const GROUP_CLASSES: Record<string, (object: Object3D) => PassClass> = {
  furniture: () => 'furniture',
  design: () => 'light',
  details: ({ userData }) => DETAIL_CLASSES[userData.detailRole] ?? 'opening',
  architecture: ({ userData }) => (userData.tag === 'floor' ? 'floor' : 'wall'),
}
const DETAIL_CLASSES: Record<string, PassClass> = { glass: 'window', skirting: 'wall' }

/** Null: only a shade on something else. An object's own mark counts before that of its group. */
export function passClassOf(object: Object3D): PassClass | null {
  if (object.userData.overlay) return null
  if (object.userData.passClass) return object.userData.passClass
  for (let node: Object3D | null = object; node; node = node.parent) {
    const classOf = Object.hasOwn(GROUP_CLASSES, node.name) && GROUP_CLASSES[node.name]
    if (classOf) return classOf(object)
  }
  return 'wall'
}

function describeCamera({ camera }: View): PassShots['camera'] {
  const { position, quaternion, fov, aspect, near, far } = camera
  return {
    position: position.toArray(),
    quaternion: quaternion.toArray(),
    fovDegrees: fov,
    aspect,
    near,
    far,
  }
}
