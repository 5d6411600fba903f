// The catalogue models that the client has placed. Each comes from the network once; until then its outline stands
// in its place.

import {
  BoxGeometry,
  Group,
  LoaderUtils,
  MathUtils,
  Mesh,
  MeshBasicMaterial,
  type Object3D,
} from 'three'
import type { CatalogModel } from '../../../core/catalog-model/types.ts'
import type { CatalogPlacement } from '../../../core/design-commands/index.ts'
import { isLampCategory } from '../../../core/three-d-project/lamp-kinds.ts'
import { fetchAsNobody } from '../../../data/fetch-as-nobody.ts'
import { copyModel, createModels } from '../../../scene/models.ts'
import { askAgainLater } from '../../../widgets/ask-again.ts'
import { byId } from '../../../widgets/dom.ts'
import { resourceUrl } from '../service.ts'
import type { OpenedRoom } from '../state.ts'

const TEXT = {
  loading: 'Загружаю модели…',
  failed: (names: string[]) =>
    `Не загрузились модели: ${names.join(', ')}. Показаны только их габариты.`,
}

/**
 * One placement on show. It outlives a call of `show` as long as its id keeps the same model, so
 * moving it needs no new load.
 */
interface Placed {
  group: Group
  model: CatalogModel
  /** The box that stands in for the model; null once the model is there. */
  outline: Mesh | null
}

interface Options {
  catalog: OpenedRoom['context']['catalog']
  /**
   * Receives a group or outline that is no longer needed; the code here neither detaches nor
   * disposes of it.
   */
  retire(object: Object3D): void
  /** Called when a model has come: mirrors and shadows must show it, too. */
  onArrival(): void
}

export function createPlacements({ catalog, retire, onArrival }: Options) {
  const group = new Group()
  const models = createModels({ read: readModel })
  let shown = new Map<string, Placed>()
  // Counts the calls of `show`, so that an older round of loading can tell that a newer one has
  // taken over the status text.
  let generation = 0

  function show(placements: readonly CatalogPlacement[]) {
    generation += 1
    const next = new Map<string, Placed>()
    for (const placement of placements) {
      const { id, modelId, modelVersion, position, rotationY, scale } = placement
      // A placement whose model or version isn't in the catalogue is skipped, and what stood under
      // its id is retired below.
      const model = catalog.find((one) => one.id === modelId && one.version === modelVersion)
      if (!model) continue
      const last = shown.get(id)
      const placed = last?.model === model ? last : outlined(model)
      placed.group.position.copy(position)
      placed.group.rotation.y = MathUtils.degToRad(rotationY)
      placed.group.scale.copy(scale)
      group.add(placed.group)
      next.set(id, placed)
    }
    // Catches removed and replaced placements alike: if an id changes its model, `next` holds
    // another object under that id, and the old group goes.
    for (const [id, placed] of shown) if (next.get(id) !== placed) retire(placed.group)
    shown = next
    byId('catalog-load-status').textContent = missing().length > 0 ? TEXT.loading : ''
    void loadMissing()
  }

  const missing = () => [...shown.values()].filter(({ outline }) => outline !== null)

  // Tries everything that still has an outline. A later retry reads the generation and the missing
  // models afresh, so it also covers what was placed meanwhile.
  async function loadMissing() {
    const own = generation
    const failures = await Promise.all(missing().map(fill))
    if (own !== generation) return
    const names = failures.filter((name) => name !== null)
    byId('catalog-load-status').textContent = names.length > 0 ? TEXT.failed(names) : ''
    if (names.length > 0) askAgainLater(loadMissing)
  }

  /** Answers the name of a model that didn't come. */
  async function fill(placed: Placed): Promise<string | null> {
    const { model } = placed
    try {
      const original = await models.load(resourceUrl(model.assetUrl))
      // Checked after the wait: the client may have removed the placement, or an overlapping round
      // may have filled it already. Without this the model could be added twice.
      const isWanted = placed.outline !== null && [...shown.values()].includes(placed)
      if (isWanted) replaceOutline(placed, original)
      return null
    } catch (error) {
      // A failure becomes a name instead of a rejection, so `Promise.all` waits for the other
      // models and the text can list all that failed.
      console.warn(model.assetUrl, error)
      return model.name
    }
  }

  function replaceOutline(placed: Placed, original: Object3D) {
    const { x, y, z } = placed.model.mount.point
    const anchor = new Group().add(copyModel(original))
    // Puts the mount point on the group's origin, so that the placement's position, rotation and
    // scale apply to that point. With a mount point at y = 2 the model moves down by 2.
    anchor.position.set(-x, -y, -z)
    anchor.traverse((node) => {
      if (!(node instanceof Mesh)) return
      node.castShadow = true
      node.receiveShadow = true
      node.userData.passClass = passClassOf(placed.model)
    })
    if (placed.outline) retire(placed.outline)
    // From here on `missing` passes over this placement; it must be so before `onArrival` is
    // called.
    placed.outline = null
    placed.group.add(anchor)
    onArrival()
  }

  return { group, show }
}

/** The library's own loader would send the cookie of whoever is signed in. */
async function readModel(address: string): Promise<Object3D> {
  const { GLTFLoader } = await import('three/addons/loaders/GLTFLoader.js')
  const answer = await fetchAsNobody(address)
  // `fetch` doesn't reject on a status such as 503, so it has to be thrown for `fill` to report
  // the model.
  if (!answer.ok) throw new Error(`${address}: ${answer.status}`)
  // A model's pictures and geometry may lie in files beside it.
  const folder = LoaderUtils.extractUrlBase(address)
  const { scene } = await new GLTFLoader().parseAsync(await answer.arrayBuffer(), folder)
  return scene
}

const passClassOf = ({ catalogCategory }: CatalogModel) =>
  isLampCategory(catalogCategory) ? 'light' : 'furniture'

function outlined(model: CatalogModel): Placed {
  const { dimensions, bounds, mount } = model
  const outline = new Mesh(
    new BoxGeometry(dimensions.x, dimensions.y, dimensions.z),
    new MeshBasicMaterial({ color: '#86755c', wireframe: true }),
  )
  // The same shift as the model's own: bounds from y = 0 to 2 with a mount point at y = 2 put the
  // middle of the box at 1 - 2 = -1. Without bounds the box is centred on the mount point.
  if (bounds) {
    const middle = (axis: 'x' | 'y' | 'z') => (bounds.min[axis] + bounds.max[axis]) / 2
    outline.position.set(middle('x'), middle('y'), middle('z')).sub(mount.point)
  }
  outline.userData.passClass = passClassOf(model)
  return { group: new Group().add(outline), model, outline }
}
