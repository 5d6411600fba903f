// Columns and the corners of levels as holes in the ceiling: they are known by their distances from the walls, too,
// and so can be told, drawn and asked about in the same way.

import type { EstimateRoom } from '../estimate-model/types.ts'
import type { Cutout, Point } from '../measurement-plan/types.ts'
import type { RoomObstacle } from '../room-spec/types.ts'

/** Columns go through the canvas, too. */
export const withColumnsAsHoles = ({ measurement, obstacles = [] }: EstimateRoom) => ({
  vertices: measurement.vertices,
  cutouts: [
    ...(measurement.cutouts ?? []),
    ...obstacles.map((obstacle) => obstacleAsHole(obstacle)),
  ],
})

export const obstacleAsHole = (
  { id, xMm, yMm, widthMm, depthMm, rotationDeg }: RoomObstacle,
  label = '',
): Cutout => ({
  id,
  shape: 'rect',
  label,
  xMm,
  yMm,
  widthMm,
  heightMm: depthMm,
  rotationDeg,
})

export const pointAsHole = (id: string, { xMm, yMm }: Point): Cutout => ({
  id,
  shape: 'circle',
  label: '',
  xMm,
  yMm,
  widthMm: 0,
  heightMm: 0,
})
