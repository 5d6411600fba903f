// A furnished room in 3D with a version for its client, so that editor and client's page have something
// to show at the first start.

import type { FurnitureType, ProjectItem } from '../../../src/core/furniture-shapes/index.ts'
import { type ProjectDesign, templateFor } from '../../../src/core/three-d-project/index.ts'
import { projectOfRoom } from '../endpoints/three-d-from-estimate.ts'
import type { Service } from '../http.ts'
import { findModule, type ThreeDReleaseRecord } from '../state.ts'
import { withLamps } from '../three-d/lamps.ts'
import { releaseOf } from '../three-d/releases.ts'
import { threeDCatalog } from './catalog.ts'
import { type DrawnView, drawRoom } from './drawn-room.ts'

/**
 * Both must name an estimate and a room that are in the records before addDemoProject runs; it
 * throws otherwise.
 */
const ESTIMATE = 'estimate-demo-studio'
const ROOM = 'studio'

/**
 * The rotation is in degrees. What stands in the last place overrides the values of the type's
 * template.
 */
type Placed = [
  type: FurnitureType,
  x: number,
  z: number,
  rotationY: number,
  more?: Partial<ProjectItem>,
]

/**
 * The position in this list becomes the item's id: the dining table, at index 3, gets the one
 * ending in 0003. A row inserted in the middle would shift the ids of all rows after it.
 */
const FURNITURE: Placed[] = [
  ['kitchen_base', 0.3, 1.5, -90, { color: '#5b7a78' }],
  ['kitchen_wall', 0.175, 1.5, -90, { color: '#e9e6df' }],
  ['fridge', 0.35, 3.1, -90],
  ['dining_table', 2.55, 1.6, 90],
  ['chair', 1.95, 1.3, -90],
  ['chair', 1.95, 1.9, -90],
  ['chair', 3.15, 1.3, 90],
  ['chair', 3.15, 1.9, 90],
  ['tvstand', 4.1, 0.225, 180, { width: 1.3 }],
  ['tv', 4.1, 0.1, 180],
  ['sofa', 3.4, 4.15, 0, { color: '#6f8a9c' }],
  ['coffee_table', 3.4, 3.1, 0],
  ['armchair', 5.2, 3.2, 45, { color: '#c08457' }],
]

/** The same ids at every start. */
const itemId = (index: number) => `00000000-0000-4000-8000-${String(index).padStart(12, '0')}`

/**
 * The overrides are spread last and therefore win: the TV stand is 1.3 wide whatever its template
 * says, and keeps the template's depth and height.
 */
const furniture = FURNITURE.map(([type, x, z, rotationY, more], index): ProjectItem => {
  const { width, depth, height, elevation, color } = templateFor(type)
  return {
    id: itemId(index),
    type,
    x,
    z,
    width,
    depth,
    height,
    rotationY,
    elevation,
    topColor: '#e6e3db',
    color,
    templateId: null,
    ...more,
  }
})

/**
 * Turns the demo estimate's room into a project, then a release of that project, and stores both.
 * Estimate and module have to be there first.
 */
export async function addDemoProject(service: Service) {
  const { state, records, files, now } = service
  const estimate = records.find('estimates', ESTIMATE)
  const module = estimate && findModule(state, estimate.moduleKey)
  if (!module) throw new Error(`${ESTIMATE} is missing`)
  const { value, error } = projectOfRoom(estimate, ROOM, now())
  if (error !== undefined) throw new Error(error)
  // The room's own design comes first, so that the values below replace it and the rest is kept.
  const design: ProjectDesign = {
    ...value.design,
    fixtureId: 'spot-surface',
    material: 'satin',
    interior: { wall: 'warm', floor: 'oak' },
    spots: 8,
    led: true,
    curtainNiche: { wallIndex: 1, depth: 0.15, drop: 0.08 },
    openingCoverings: [{ openingId: 'window', covering: 'roller', leaves: [0.35, 0.35] }],
    obstacles: furniture,
  }
  // The lamps are added to the finished design, so the number of spots and the fixture have to be
  // set before this step.
  const project = { ...value, design: withLamps(design, value.room?.roomSpec) }
  const createdAt = now().toISOString()
  const release = releaseOf(module, project, { catalog: threeDCatalog(), createdAt })
  records.put('three-d-projects', project)
  // The promise itself is kept, so a second call shares the drawing even while the first is still
  // running. Later releases get the first one's pictures, which fits as long as the demo room is
  // the same each time.
  pictures ??= drawFrames(release)
  const [general, ceiling, detail] = await pictures
  // The drawn bytes are shared, but every service writes them to its own files and gets its own
  // references. This comes before the release is stored, so that the record has its frames.
  release.frames = {
    general: await files.write(general),
    ceiling: await files.write(ceiling),
    detail: await files.write(detail),
  }
  records.put('three-d-releases', release)
}

/** Drawing takes a while, which not every test should pay. */
let pictures: ReturnType<typeof drawFrames> | null = null

async function drawFrames({ roomSpec, variants }: ThreeDReleaseRecord) {
  if (!roomSpec) throw new Error(`${ROOM} has no room to draw`)
  // The lamps shown are those of the first variant; without one the room is drawn with none.
  const lamps = variants[0]?.design.items ?? []
  const draw = (view: Omit<DrawnView, 'lamps'>) => drawRoom(roomSpec, { ...view, lamps })
  // The order must match the destructuring in addDemoProject: general, ceiling, detail. The second
  // eye is at height -5.5 and looks up from under the floor, so the furniture, which would stand
  // in the way, is left out.
  return Promise.all([
    draw({ eye: [9.5, 7.5, 10.5], target: [3, 0.9, 2.2], zoom: 1.75, furniture }),
    draw({ eye: [3.7, -5.5, 7.5], target: [3.1, 1.9, 2], zoom: 1.15, furniture: [] }),
    draw({ eye: [8.5, 3.2, 7], target: [3.6, 0.9, 1.9], zoom: 1.6, furniture }),
  ])
}
