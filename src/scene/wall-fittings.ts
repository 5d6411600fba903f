// On a turned plan a wall seen from outside lets one look in. What is fitted into it must go with it, or doors
// and windows would stand in the air. Their shadows stay, as the wall's does.

import { Float32BufferAttribute, type Mesh, type WebGLProgramParametersWithUniforms } from 'three'
import type { PlanPoint } from '../core/room-spec/index.ts'

/** Of each corner: the wall's direction into the room, and how far along it the wall stands. */
const SIDE = 'roomSide'
const ON_SCREEN = '#include <project_vertex>'

/** Nothing happens to meshes that stand in no wall. */
export function hideWithWall(shader: Pick<WebGLProgramParametersWithUniforms, 'vertexShader'>) {
  shader.vertexShader = `attribute vec3 ${SIDE};\n${shader.vertexShader}`.replace(
    ON_SCREEN,
    `${ON_SCREEN}
  if ( dot( ${SIDE}.xy, cameraPosition.xz ) < ${SIDE}.z ) gl_Position = vec4( 0.0, 0.0, 2.0, 1.0 );`,
  )
}

export function fitIntoWall(
  { geometry }: Mesh,
  { a, inward }: { a: PlanPoint; inward: PlanPoint },
) {
  const side = [inward.x, inward.z, inward.x * a.x + inward.z * a.z]
  const corners = Array.from({ length: geometry.getAttribute('position').count }, () => side)
  geometry.setAttribute(SIDE, new Float32BufferAttribute(corners.flat(), 3))
}
