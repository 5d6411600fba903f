// What there is to draw of a measured room: floor, walls cut round their openings, the existing
// ceiling with its steps, and the fixed constructions. The designed ceiling is not known here.

import {
  ceilingPolygons,
  ceilingSteps,
  type PlanPoint,
  pointOnWall,
  type RoomSpec,
  roomOutline,
  type SpecWall,
  wallPolyline,
} from '../../core/room-spec/index.ts'
import type { ObstacleBox, OpeningFace, RoomScene, WallFace } from './types.ts'

export interface SceneOptions {
  /** Angle between the points of an arc; 5° when not given. */
  arcStepRad?: number | undefined
}

/**
 * The constant has the literal type that the primitives ask for; as a plain string it would not
 * fit them.
 */
const layer = 'architecture'
/** Shorter faces and closer cuts come from rounding. */
const EPSILON_M = 1e-7

export function describeRoomScene(spec: RoomSpec, { arcStepRad }: SceneOptions = {}): RoomScene {
  // Floor, walls and ceilings all get this same step, so that their edges follow the same points
  // along an arc. With different steps there would be gaps between them.
  const arcStep = { stepRad: arcStepRad }
  return {
    schemaVersion: 1,
    fingerprint: spec.source.fingerprint,
    bounds: spec.bounds,
    floor: { layer, tag: 'floor', id: 'floor', y: 0, polygon: roomOutline(spec, arcStep) },
    wallFaces: spec.walls.flatMap((wall) => facesOf(spec, wall, arcStep)),
    ceilings: ceilingPolygons(spec, arcStep).flatMap(({ zoneId, height, polygons }) =>
      polygons.map((polygon, index) => ({
        layer,
        tag: 'ceiling',
        id: `ceiling:${zoneId}:${index}`,
        zoneId,
        y: height,
        polygon,
      })),
    ),
    steps: ceilingSteps(spec).map(({ zoneId, a, b, low, high, lowSide }, index) => ({
      layer,
      tag: 'step',
      id: `step:${zoneId}:${index}`,
      zoneId,
      a,
      b,
      y0: low,
      y1: high,
      inward: lowSide,
    })),
    openings: openingFaces(spec),
    obstacles: obstacleBoxes(spec),
  }
}

function facesOf(spec: RoomSpec, wall: SpecWall, arcStep: { stepRad: number | undefined }) {
  const face = (a: PlanPoint, b: PlanPoint, y0: number, y1: number): WallFace => ({
    layer,
    tag: 'wall',
    id: `wall:${wall.id}`,
    wallId: wall.id,
    inward: wall.inward,
    a,
    b,
    y0,
    y1,
  })
  if (!wall.arc) return straightFaces(spec, wall, face)
  // An arc has one height over its whole length, that of its first segment, or the height of the
  // room when it has no segments.
  const height = wall.segments[0]?.height ?? spec.height
  const line = wallPolyline(spec, wall.index, arcStep)
  // After the slice, `line[index]` is the point before `b`, so n points give n - 1 faces.
  return line.slice(1).map((b, index) => face(line[index] ?? b, b, 0, height))
}

/** The faces of a wall, cut wherever the ceiling changes its height or an opening begins or ends. */
function straightFaces(
  spec: RoomSpec,
  wall: SpecWall,
  face: (a: PlanPoint, b: PlanPoint, y0: number, y1: number) => WallFace,
): WallFace[] {
  const openings = spec.openings.filter(({ wallId }) => wallId === wall.id)
  // A wall of 5 m with one segment and a door 0.9 wide at 0.5 gives 0, 0, 0.5, 1.4, 5, 5 once
  // sorted. Dropping the near duplicates leaves 0, 0.5, 1.4, 5, which are three pieces.
  const cuts = [
    0,
    wall.length,
    ...wall.segments.flatMap(({ from, to }) => [from, to]),
    ...openings.flatMap(({ offset, width }) => [offset, offset + width]),
  ]
    .sort((one, other) => one - other)
    .filter((cut, index, all) => index === 0 || cut - (all[index - 1] ?? 0) > EPSILON_M)

  return cuts.slice(1).flatMap((end, index) => {
    const start = cuts[index] ?? 0
    // Neither the height nor the opening changes between two cuts, so the middle can speak for the
    // whole piece. Its ends lie on the borders, where rounding could pick the neighbour.
    const middle = (start + end) / 2
    const height =
      wall.segments.find(({ from, to }) => from - EPSILON_M <= middle && middle <= to + EPSILON_M)
        ?.height ?? spec.height
    const opening = openings.find(({ offset, width }) => offset < middle && middle < offset + width)
    const a = pointOnWall(spec, wall.id, start)
    const b = pointOnWall(spec, wall.id, end)
    if (!a || !b) return []
    if (!opening) return [face(a, b, 0, height)]
    const top = opening.sill + opening.height
    // What is left of the wall lies below the sill and above the top. In a wall of 2.7, a window
    // with sill 0.9 and height 1.4 leaves 0–0.9 and 2.3–2.7. A door with sill 0 leaves only the
    // part above it, and one as high as the wall leaves nothing.
    return [
      ...(opening.sill > EPSILON_M ? [face(a, b, 0, opening.sill)] : []),
      ...(height - top > EPSILON_M ? [face(a, b, top, height)] : []),
    ]
  })
}

/**
 * The ends come from `pointOnWall` with the same offsets as the cuts in `straightFaces`, so the
 * face fills the gap left there. An opening whose wall or ends are not found is left out.
 */
function openingFaces(spec: RoomSpec): OpeningFace[] {
  return spec.openings.flatMap(({ id, type, wallId, offset, width, sill, height }) => {
    const a = pointOnWall(spec, wallId, offset)
    const b = pointOnWall(spec, wallId, offset + width)
    const wall = spec.walls.find((one) => one.id === wallId)
    if (!a || !b || !wall) return []
    return [
      {
        layer,
        tag: 'opening',
        id: `opening:${id}`,
        openingId: id,
        type,
        wallId,
        a,
        b,
        y0: sill,
        y1: sill + height,
        inward: wall.inward,
      },
    ]
  })
}

function obstacleBoxes(spec: RoomSpec): ObstacleBox[] {
  // A hanging box is measured down from its own `ceiling` value: 2.7 with height 0.3 spans 2.4 to
  // 2.7. Any other attachment stands on the floor at 0.
  return spec.obstacles.map(({ id, type, attach, height, ceiling, corners }) => ({
    layer,
    tag: 'obstacle',
    id: `obstacle:${id}`,
    obstacleId: id,
    type,
    corners,
    ...(attach === 'ceiling' ? { y0: ceiling - height, y1: ceiling } : { y0: 0, y1: height }),
  }))
}
