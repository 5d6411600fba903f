// Tells an outside renderer what the images of one export show and how they were taken.

import type { CeilingDesign } from '../design-commands/types.ts'

/** Each channel is off or full, so a pixel's class can be read from its colour alone. */
export const PASS_CLASSES = {
  ceiling: { color: '#ff0000', title: 'натяжной потолок (полотно)' },
  light: { color: '#ffff00', title: 'светильники, световые линии, подсветка' },
  wall: { color: '#0000ff', title: 'стены, переходы уровней, короба, плинтус' },
  floor: { color: '#00ff00', title: 'пол' },
  furniture: { color: '#ff00ff', title: 'мебель и предметы' },
  opening: { color: '#00ffff', title: 'двери, рамы окон и дверей' },
  window: { color: '#ffffff', title: 'остекление' },
  background: { color: '#000000', title: 'вне комнаты' },
}

export type PassClass = keyof typeof PASS_CLASSES

/**
 * The literal names are the keys of files in the manifest, so a name added here without a text
 * there does not compile.
 */
export const PASS_FILES = ['color.png', 'depth.png', 'normal.png', 'edges.png', 'mask.png'] as const

const TEXT = {
  color: 'обычный вид комнаты — тот же, что видит клиент',
  // Both distances are in metres and grey falls evenly between them: from 1 to 5 m, a middle grey
  // means about 3 m.
  depth: (near: number, range: number) =>
    `глубина: белое — близко, чёрное — далеко или вне комнаты; линейно, от ${near} м (белое) до ${range} м (почти чёрное) от плоскости камеры`,
  normal: 'нормали поверхностей в системе камеры (кодировка MeshNormalMaterial из three.js)',
  edges: 'контуры: границы классов, перепады глубины и рёбра поверхностей',
  mask: 'маска классов, цвета — в classes',
  notes: [
    'Все файлы одного размера и сняты одной камерой.',
    'На границах классов в mask.png возможны смешанные пиксели (сглаживание).',
  ],
}

export interface PassCamera {
  /** Metres. */
  position: [x: number, y: number, z: number]
  /**
   * The real part w comes last, the order three.js uses too.
   */
  quaternion: [x: number, y: number, z: number, w: number]
  /** Vertical. */
  fovDegrees: number
  /** Width over height. */
  aspect: number
  near: number
  far: number
}

/** Members stand in this order in the file. */
export interface PassManifest {
  version: 1
  createdAt: string
  width: number
  height: number
  /**
   * Null, not left out, where there is none: JSON would drop an undefined member.
   */
  variantId: string | null
  design: CeilingDesign | null
  camera: PassCamera
  files: Record<(typeof PASS_FILES)[number], string>
  depth: { encoding: 'linear'; near: 'white'; nearMetres: number; rangeMetres: number }
  classes: Record<PassClass, { color: string; title: string }>
  notes: string[]
}

/**
 * What the caller knows about the export. Texts, classes and notes are the same for each one and
 * are added by passManifest.
 */
interface Export {
  width: number
  height: number
  camera: PassCamera
  /** The distance drawn almost black, in metres. */
  depthRange: number
  /** The distance drawn white. */
  depthNear?: number
  variantId?: string | null
  design?: CeilingDesign | null
  createdAt?: Date | string
}

/**
 * The defaults stand in for undefined only. Without depthNear, white means the plane of the camera
 * itself, 0 m. The design and the camera are handed on as they are, not copied, so a later change
 * to them shows in the manifest. A createdAt that is no valid date makes toISOString throw.
 */
export function passManifest({
  width,
  height,
  camera,
  depthRange,
  depthNear = 0,
  variantId = null,
  design = null,
  createdAt = new Date(),
}: Export): PassManifest {
  // JSON.stringify writes members in the order they are set here, so moving a line changes the
  // file.
  return {
    version: 1,
    createdAt: new Date(createdAt).toISOString(),
    width,
    height,
    variantId,
    design,
    camera,
    files: {
      'color.png': TEXT.color,
      'depth.png': TEXT.depth(depthNear, depthRange),
      'normal.png': TEXT.normal,
      'edges.png': TEXT.edges,
      'mask.png': TEXT.mask,
    },
    depth: { encoding: 'linear', near: 'white', nearMetres: depthNear, rangeMetres: depthRange },
    classes: copyOfClasses(),
    notes: [...TEXT.notes],
  }
}

/**
 * Copies each entry as well as the record, so that whoever changes a manifest leaves PASS_CLASSES
 * as it was.
 */
function copyOfClasses(): PassManifest['classes'] {
  const entries = Object.entries(PASS_CLASSES).map(([key, look]) => [key, { ...look }])
  // Object.fromEntries gives any here, so the compiler does not check that each class is present;
  // that follows from going through all of PASS_CLASSES.
  return Object.fromEntries(entries)
}
