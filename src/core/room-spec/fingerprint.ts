// A short text that changes with the room's geometry, and with nothing else. The service keeps it
// beside each 3D project to see that the estimate was measured anew.

import { hashText } from '../hash-text.ts'
import { fieldsOf, listOf } from '../unknown-values.ts'

/** 16 hexadecimal digits. */
export function roomFingerprint(room: unknown): string {
  const { measurement, ceilingZones, openings, obstacles } = fieldsOf(room)
  const { vertices, heightMm, cutouts } = fieldsOf(measurement)
  const holes = listOf(cutouts)
  return hashText(
    canonicalJson({
      vertices: listOf(vertices).map((vertex) => {
        const { id, xMm, yMm, arc } = fieldsOf(vertex)
        return { id, xMm, yMm, arc: arc ?? null }
      }),
      heightMm: heightMm ?? null,
      cutouts: holes.length > 0 ? holes.map(cutoutShape) : undefined,
      ceilingZones: ceilingZones ?? [],
      openings: openings ?? [],
      obstacles: obstacles ?? [],
    }),
  )
}

function cutoutShape(cutout: unknown) {
  const { id, shape, xMm, yMm, widthMm, heightMm, rotationDeg } = fieldsOf(cutout)
  return { id, shape, xMm, yMm, widthMm, heightMm, rotationDeg: rotationDeg ?? 0 }
}

/** JSON with sorted keys. Written out here, since an object would put keys like "2" first again. */
function canonicalJson(value: unknown): string {
  if (Array.isArray(value)) return `[${value.map(canonicalJson).join(',')}]`
  if (typeof value !== 'object' || value === null) return JSON.stringify(value) ?? 'null'
  const members = Object.entries(value)
    .filter(([, member]) => member !== undefined)
    .sort(([one], [other]) => (one < other ? -1 : 1))
  return `{${members.map(([key, member]) => `${JSON.stringify(key)}:${canonicalJson(member)}`).join(',')}}`
}
