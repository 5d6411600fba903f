// Draws one room of the sheet in plain light, with those parts of the scene that editor and viewer share.

import {
  ACESFilmicToneMapping,
  Color,
  DoubleSide,
  Group,
  HemisphereLight,
  type Light,
  Mesh,
  MeshPhysicalMaterial,
  MeshStandardMaterial,
  PerspectiveCamera,
  PointLight,
} from 'three'
import { mergeGeometries } from 'three/addons/utils/BufferGeometryUtils.js'
import { ceilingSteps } from '../../../core/room-spec/index.ts'
import {
  ceilingAt,
  ceilingPieces,
  contourBounds,
  fixturePositionsFor,
  perimeterEdges,
} from '../../../core/three-d-project/index.ts'
import type { PhotoCamera, Vector3 } from '../../../core/three-d-project/types.ts'
import { interiorAppearance, wallsFacingCamera } from '../../../core/three-d-room/index.ts'
import { buildCeilingSheet, buildFascias } from '../../../scene/ceiling-sheet.ts'
import { dayLights } from '../../../scene/day-lights.ts'
import { buildBar, joinBars, LIGHT_STRIP, stripBars } from '../../../scene/edge-bars.ts'
import { buildStandingFurniture } from '../../../scene/furniture.ts'
import { library } from '../../../scene/library.ts'
import { mergeMeshes } from '../../../scene/merging.ts'
import { buildRollerBlindMeshes } from '../../../scene/roller-blinds.ts'
import { describeRollerBlinds, describeRoomDetails } from '../../../scene/room-details/index.ts'
import { buildThreeRoom, buildWalls, describeRoomScene } from '../../../scene/room-scene/index.ts'
import { floorPicture, layOnPlan } from '../../../scene/surfaces.ts'
import { createView } from '../../../scene/view/index.ts'
import type { SheetRoom } from '../rooms.ts'
import { addMarks } from './marks.ts'

/**
 * Metres between the measured ceiling and the canvas below it. Canvas, fascias, furniture, wall
 * details and blinds take it through `Look`, so that they agree on where the room ends above.
 */
const DROP_M = 0.02
/**
 * Thickness of the drawn walls in metres. Skirting and light strip are inset by half of it.
 */
const WALL_M = 0.09

export interface SheetOptions {
  isEvening?: boolean
  /** Draws walls and ceiling just where they were measured: the walls have no thickness, and no canvas hangs lower. */
  isBare?: boolean
}

interface Look {
  /**
   * Evening changes background and lights, stops the canvas from glowing and adds lamps and a
   * light strip.
   */
  isEvening: boolean
  wallM: number
  dropM: number
}

type SheetView = 'general' | 'ceiling' | 'plan' | 'inside' | 'outside'

export function showRoom(
  container: HTMLElement,
  room: SheetRoom,
  { isEvening = false, isBare = false }: SheetOptions = {},
) {
  const appearance = { isEvening, wallM: isBare ? 0 : WALL_M, dropM: isBare ? 0 : DROP_M }
  // The drawing buffer is preserved so that the picture can still be read from the canvas after
  // the frame is over.
  const view = createView({
    container,
    maxPixelRatio: 2,
    camera: new PerspectiveCamera(42, 1, 0.1, 100),
    renderer: { preserveDrawingBuffer: true },
    // The camera may have moved since the last frame, so the walls are sorted out right before
    // each drawing.
    frame(draw) {
      hideWalls()
      draw()
      return false
    },
  })
  const { scene, camera, renderer } = view
  renderer.toneMapping = ACESFilmicToneMapping
  renderer.toneMappingExposure = 1.08
  scene.background = new Color(isEvening ? '#1d2430' : '#e8edf2')
  scene.add(...(isEvening ? eveningLights() : dayLights()))

  let built: Group | undefined
  function build() {
    // The new room is finished before the old one goes: if building throws, the old one stays in
    // the scene. `room` is read again each time, so changes made to that object show after the
    // next `build`.
    const next = buildRoom(room, appearance)
    if (built) view.retire(built)
    built = next
    scene.add(next)
    view.invalidate()
  }

  /** Hides the walls that stand between the camera and the room, and the ceiling from a camera above it. */
  function hideWalls() {
    const { vertices, walls, height } = room.roomSpec
    const ends = walls.flatMap(({ id, index }) => {
      // The last wall ends at the first corner: with four corners, wall 3 runs from corner 3 to
      // corner 0.
      const [a, b] = [vertices[index], vertices[(index + 1) % vertices.length]]
      return a && b ? [{ id, a, b }] : []
    })
    const hidden = wallsFacingCamera(ends, room.contour, camera.position)
    // Only direct children of the room's group are looked at, so the marks in `userData` have to
    // be on these and not deeper down.
    for (const part of built?.children ?? []) {
      const { wallId, isCeiling } = part.userData
      if (wallId) part.visible = !hidden.includes(wallId)
      if (isCeiling || part.userData.tag === 'step') part.visible = camera.position.y < height
    }
  }

  function look(name: SheetView) {
    const { minX, maxX, minZ, maxZ } = contourBounds(room.contour)
    const [x, z, wide] = [(minX + maxX) / 2, (minZ + maxZ) / 2, Math.max(maxX - minX, maxZ - minZ)]
    const eye = room.standing
    // An upright picture shows less from side to side, so the camera moves back as the picture
    // gets narrower. For the living room `wide` is 5.2: at aspect 1 or more the distance is 5.72,
    // at aspect 0.5 it is 11.96.
    const away = camera.aspect < 1 ? (1.15 * wide) / camera.aspect : 1.1 * wide
    // `ceiling` and `inside` look from a standing visitor's place and below the ceiling, which
    // therefore stays visible; the other three look from above or outside. In `plan` the camera is
    // 0.01 off the middle, since a look straight down would run along its own upward axis and
    // leave the picture's turn open.
    const places: Record<SheetView, [fov: number, from: Vector3, to: Vector3]> = {
      general: [44, [x + 0.7 * away, away + 1, z + 1.1 * away], [x, 0.9, z]],
      ceiling: [70, [eye.x, 0.4, eye.z], [minX + 0.8, 2.6, minZ + 0.8]],
      plan: [44, [x, 1.5 * away + 2.7, z + 0.01], [x, 0, z]],
      inside: [68, [eye.x, 1.6, eye.z], [minX, 1.1, minZ]],
      outside: [44, [x - 0.8 * away, 0.5 * away + 1, z - away], [x, 1.2, z]],
    }
    const [fov, position, target] = places[name]
    lookFrom({ fov, position, target })
  }

  function lookFrom({ position, target, fov, roll = 0 }: PhotoCamera) {
    camera.fov = fov
    camera.position.fromArray(position)
    // `lookAt` sets the whole rotation, so the roll has to come after it or it would be lost.
    camera.lookAt(...target)
    camera.rotateZ((roll * Math.PI) / 180)
    camera.updateProjectionMatrix()
    hideWalls()
    view.invalidate()
  }

  build()
  look('general')
  return {
    ...view,
    build,
    look,
    lookFrom,
    // Size and visibility of the balls are worked out for the camera as it stands now, so the view
    // has to be chosen first. They go into the scene itself, not into the group that `build`
    // replaces.
    mark: (points: Parameters<typeof addMarks>[1]) => addMarks(view, points),
  }
}

const eveningLights = (): Light[] => [new HemisphereLight('#ffe9cc', '#8a7256', 0.5)]

function buildRoom(room: SheetRoom, look: Look): Group {
  const { isEvening, dropM } = look
  const group = new Group()
  const walls = addWalls(group, room, look)
  addDetails(walls, room, look)
  // Merging waits until skirting, frames and blinds hang in the wall groups, so that they are
  // taken in too.
  for (const wall of walls.values()) mergeMeshes(wall)
  // No light of the scene shines upwards, so the canvas itself gives off what walls and floor would throw back.
  const canvas = new MeshPhysicalMaterial({
    color: '#fafafa',
    roughness: 0.3,
    side: DoubleSide,
    emissive: '#fafafa',
    emissiveIntensity: isEvening ? 0 : 0.5,
  })
  for (const sheet of buildCeilingSheet(ceilingPieces(room).pieces, canvas, { below: dropM })) {
    // `hideWalls` finds canvas and fascias by this mark.
    sheet.userData.isCeiling = true
    group.add(sheet)
  }
  const white = new MeshStandardMaterial({ color: '#f4f2ec', roughness: 0.93, side: DoubleSide })
  for (const fascia of buildFascias(ceilingSteps(room.roomSpec), white, { below: dropM })) {
    fascia.userData.isCeiling = true
    group.add(fascia)
  }
  // The ceiling is asked for at each piece's own place: in the kitchen, pieces under the low zone
  // get 2.5 less the drop, 2.48, and the others 2.78.
  for (const item of room.obstacles)
    group.add(buildStandingFurniture(item, { ceiling: ceilingAt(room, item) - dropM }))
  if (isEvening) addLamps(group, room, look)
  return group
}

/** One group for each wall, which is hidden as a whole; the rest stands in the room's own group. */
function addWalls(group: Group, { roomSpec }: SheetRoom, { wallM }: Look): Map<string, Group> {
  const { wall, floor } = interiorAppearance({})
  // Kind and tile size are no settings of a material, so they are split off; the rest is passed on
  // whole.
  const { kind, tileMetres, ...surface } = floor
  const scene = describeRoomScene(roomSpec)
  const architecture = buildThreeRoom(library, scene, {
    materials: {
      floor: new MeshStandardMaterial({ ...surface, map: floorPicture(kind) }),
      step: new MeshStandardMaterial({ ...wall, side: DoubleSide }),
    },
    include: ['floor', 'step', 'obstacle'],
  })
  // Adding a mesh to another group takes it out of `children`, so the loop runs over a copy;
  // otherwise it would skip meshes.
  for (const mesh of [...architecture.children]) {
    if (mesh.userData.tag === 'floor' && mesh instanceof Mesh) layOnPlan(mesh.geometry, tileMetres)
    group.add(mesh)
  }
  const material = new MeshStandardMaterial(wall)
  const bodies = buildWalls(scene.wallFaces, { material, thickness: wallM })
  const walls = new Map(
    bodies.map((body) => {
      // The wall's body gets a group around it, so that all that is hung on the wall later
      // vanishes together with it.
      const own = new Group().add(body)
      own.userData.wallId = body.userData.wallId
      return [body.userData.wallId as string, own]
    }),
  )
  group.add(...walls.values())
  return walls
}

function addDetails(
  walls: Map<string, Group>,
  { roomSpec, openingCoverings }: SheetRoom,
  { wallM, dropM }: Look,
) {
  const paint = new MeshStandardMaterial({ color: '#f7f5f0', roughness: 0.55 })
  const wood = new MeshStandardMaterial({ color: '#8a6a4f', roughness: 0.5 })
  const metal = new MeshStandardMaterial({ color: '#b9b9b4', roughness: 0.3, metalness: 0.8 })
  const glass = new MeshPhysicalMaterial({
    color: '#9bc5df',
    roughness: 0.12,
    transparent: true,
    opacity: 0.38,
  })
  const details = describeRoomDetails(roomSpec, { openingCoverings })
  const materials = { leaf: wood, handle: metal, glass }
  // Skirting lies on the face of the wall, half the wall's thickness inside the measured line.
  for (const bar of details.skirting) bar.inset += wallM / 2
  // This has to follow the shift above and precede the loop below, which draws whatever `details`
  // then holds.
  details.skirting = joinBars(details.skirting)
  for (const bar of Object.values(details).flat()) {
    // Roles without a material of their own are painted. `hasOwn` keeps names that every object
    // inherits from counting as a match.
    const material = Object.hasOwn(materials, bar.role)
      ? materials[bar.role as keyof typeof materials]
      : paint
    const mesh = buildBar(bar, material)
    if (mesh) walls.get(bar.wallId)?.add(mesh)
  }
  for (const panel of describeRollerBlinds(roomSpec, { drop: dropM, openingCoverings })) {
    // A blind knows just its opening, so the wall is found through that: `o0` of the living room
    // leads to `v0`. Without a wall group the blind is left out.
    const wallId = roomSpec.openings.find(({ id }) => id === panel.openingId)?.wallId
    const parent = walls.get(wallId ?? '')
    if (parent) buildRollerBlindMeshes(library, [panel], { parent, mergeGeometries })
  }
}

function addLamps(group: Group, room: SheetRoom, { wallM }: Look) {
  // An emissive material looks bright but lights nothing around it; the point lights below do
  // that.
  const strip = new MeshStandardMaterial({ emissive: '#ffd98a', emissiveIntensity: 2.2 })
  const place = { edges: perimeterEdges(room), outline: room.contour, inset: wallM / 2 }
  for (const edge of stripBars(LIGHT_STRIP, place)) {
    const bar = buildBar(edge, strip)
    if (bar) group.add(bar)
  }
  for (const { x, z } of fixturePositionsFor(room, { kept: [], count: 4 })) {
    const lamp = new PointLight('#ffefd0', 6, 7, 2)
    // Each lamp hangs 0.3 below the ceiling at its own place, which is 2.4 in a room 2.7 high.
    lamp.position.set(x, ceilingAt(room, { x, z }) - 0.3, z)
    group.add(lamp)
  }
}
