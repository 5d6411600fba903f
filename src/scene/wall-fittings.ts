// Which walls are seen, and with them doors, windows and blinds. Whoever stands in the room sees each wall from both
// sides, such as one beyond a window. On a turned plan those that would hide the room are left out; their shadows stay.

import {
  type BufferGeometry,
  Float32BufferAttribute,
  type WebGLProgramParametersWithUniforms,
} from 'three'
import type { PlanPoint } from '../core/room-spec/index.ts'

type Shader = Pick<WebGLProgramParametersWithUniforms, 'vertexShader' | 'uniforms'>

/** The attribute of each corner: its wall's direction into the room, and how far along it the wall stands. */
const SIDE = 'roomSide'
const ON_SCREEN = '#include <project_vertex>'

/** One for all materials: a page shows one room. */
const isPlan = { value: false }

export function showAsPlan(isShown: boolean) {
  isPlan.value = isShown
}

/** On a turned plan, hides a mesh together with its wall. Nothing happens to meshes that stand in no wall. */
export function hideWithWall(shader: Shader) {
  shader.uniforms.isPlan = isPlan
  shader.vertexShader =
    `uniform bool isPlan;\nattribute vec3 ${SIDE};\n${shader.vertexShader}`.replace(
      ON_SCREEN,
      `${ON_SCREEN}
  if ( isPlan && dot( ${SIDE}.xy, cameraPosition.xz ) < ${SIDE}.z ) gl_Position = vec4( 0.0, 0.0, 2.0, 1.0 );`,
    )
}

export function fitIntoWall(
  geometry: BufferGeometry,
  { a, inward }: { a: PlanPoint; inward: PlanPoint },
) {
  const side = [inward.x, inward.z, inward.x * a.x + inward.z * a.z]
  const corners = Array.from({ length: geometry.getAttribute('position').count }, () => side)
  geometry.setAttribute(SIDE, new Float32BufferAttribute(corners.flat(), 3))
}
