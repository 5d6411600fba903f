// The models that a client puts into the room: chosen here, placed by numbers, judged by the session.

import type { CatalogModel } from '../../core/catalog-model/types.ts'
import {
  type CatalogPlacement,
  designWarnings,
  freePlacement,
  mountedPlacement,
} from '../../core/design-commands/index.ts'
import { centreOf } from '../../core/room-spec/polygons.ts'
import { localId } from '../../data/ids.ts'
import { byId, el, scrollToElement } from '../../widgets/dom.ts'
import { run } from './commands.ts'
import { openedRoom } from './state.ts'

const modelSelect = () => byId<HTMLSelectElement>('catalog-model')
const placementSelect = () => byId<HTMLSelectElement>('catalog-placement')
const field = (name: string) => byId<HTMLInputElement>(`catalog-${name}`)
/**
 * An empty field gives NaN, not zero.
 */
const numberIn = (name: string) => field(name).valueAsNumber

/** Whether the client has said where the next thing is to stand. */
let isPlaceTyped = false

/**
 * Two versions of one model are two different choices, so the id alone would not do.
 */
const keyOf = ({ id, version }: Pick<CatalogModel, 'id' | 'version'>) => `${id}:${version}`

/**
 * Needs an opened room, and runs once: a second call would append the models again and double the
 * listeners.
 */
export function wireCatalogue() {
  const { catalog, bounds } = openedRoom().context
  const panel = byId<HTMLDetailsElement>('catalog-panel')
  panel.hidden = catalog.length === 0
  // Once opened, the section reaches below the panel's lower edge.
  panel.addEventListener('toggle', () => panel.open && scrollToElement(panel, 'nearest'))
  modelSelect().append(
    ...catalog.map((model) =>
      el('option', { value: keyOf(model) }, `${model.name} · ${model.categoryName}`),
    ),
  )
  setNumbers({ ...centreOf(bounds) })
  for (const name of ['x', 'y', 'z'])
    field(name).addEventListener('input', () => {
      // Only the client's own typing fires this event. Values set by script do not, so filling the
      // fields never counts as a typed place.
      isPlaceTyped = true
    })
  byId('catalog-add').addEventListener('click', addModel)
  placementSelect().addEventListener('change', showChosen)
  byId('catalog-move').addEventListener('click', moveChosen)
  byId('catalog-remove').addEventListener('click', removeChosen)
}

function addModel() {
  const model = openedRoom().context.catalog.find((one) => keyOf(one) === modelSelect().value)
  if (!model) return
  const placement = newPlacement(model)
  const isAdded = run('addCatalogItem', { placement }, { control: byId('catalog-add') })
  if (!isAdded) return
  // A select takes only a value that one of its options has, so the list must hold the new thing
  // by now. Setting it fires no change event, hence the call that follows.
  placementSelect().value = placement.id
  showChosen()
}

/**
 * Keeps the chosen id and takes all else from the fields. Nothing happens when no thing is chosen
 * or the catalogue lacks its model.
 */
function moveChosen() {
  const chosen = chosenPlacement()
  const model = chosen && modelOf(chosen)
  if (!model) return
  const { id, position, rotationY, scale } = placementInFields(model, chosen.id)
  run('transformCatalogItem', { id, position, rotationY, scale }, { control: byId('catalog-move') })
}

function removeChosen() {
  run('removeItem', { id: placementSelect().value }, { control: byId('catalog-remove') })
}

const placements = () => openedRoom().session.design.placements ?? []
const chosenPlacement = () => placements().find(({ id }) => id === placementSelect().value)
/**
 * Undefined when the catalogue has no such version: the list then shows an empty name, and moving
 * does nothing.
 */
const modelOf = ({ modelId: id, modelVersion: version }: CatalogPlacement) =>
  openedRoom().context.catalog.find((model) => keyOf(model) === keyOf({ id, version }))

/**
 * Untouched, the fields name the room's middle or the last thing's place, where the next one seldom fits: it
 * goes to the nearest place that will do.
 */
function newPlacement(model: CatalogModel): CatalogPlacement {
  const wanted = placementInFields(model, localId('item'))
  // A typed place is kept even where the thing does not fit, and the command decides on it.
  if (isPlaceTyped) return wanted
  const { context, session } = openedRoom()
  // The default is the height written in the page's markup. The current value may be that of the
  // last thing shown.
  const heightM = Number(field('y').defaultValue)
  return freePlacement(wanted, model, session.design, context, heightM) ?? wanted
}

function placementInFields(model: CatalogModel, id: string): CatalogPlacement {
  // One field scales all three axes alike, which is why the x scale alone is enough to fill it
  // again.
  const scale = numberIn('scale')
  const placement = {
    id,
    modelId: model.id,
    modelVersion: model.version,
    position: { x: numberIn('x'), y: numberIn('y'), z: numberIn('z') },
    rotationY: numberIn('angle'),
    scale: { x: scale, y: scale, z: scale },
  }
  const { context, session } = openedRoom()
  return mountedPlacement(placement, model, session.design, context)
}

export function showCatalogue() {
  const select = placementSelect()
  // Replacing the options loses the selection, so it is remembered and set again if that thing
  // still exists. Otherwise the browser's own choice stands, and the fields follow it.
  const chosen = select.value
  select.replaceChildren(
    ...placements().map((placement) =>
      el(
        'option',
        { value: placement.id },
        `${modelOf(placement)?.name ?? ''} · ${placement.id.slice(-6)}`,
      ),
    ),
  )
  if (placements().some(({ id }) => id === chosen)) select.value = chosen
  showChosen()
  showWarnings()
}

/** What the fields were last filled with: numbers typed since then outlive a refusal. */
let shown = ''

/**
 * Fills the fields only when the chosen placement differs from the one last shown. After a refused
 * move the placement is the same, so the typed numbers stay. With nothing chosen the remembered
 * text becomes undefined, and choosing the same thing again fills the fields anew.
 */
function showChosen() {
  const chosen = chosenPlacement()
  const text = JSON.stringify(chosen)
  if (chosen && text !== shown) {
    const { position, rotationY, scale } = chosen
    setNumbers({ ...position, angle: rotationY, scale: scale.x })
  }
  shown = text
  for (const id of ['catalog-move', 'catalog-remove'])
    byId<HTMLButtonElement>(id).disabled = !chosen
}

/** Rounds to millimetres: a sum of centimetres may end in 0000000001. */
function setNumbers(values: Record<string, number>) {
  // The keys must be names of fields. 0.1 + 0.2 gives 0.30000000000000004, which becomes "0.300"
  // and then 0.3.
  for (const [name, value] of Object.entries(values))
    field(name).value = String(Number(value.toFixed(3)))
  // Numbers put here by script are no wish of the client, so the next new thing may again look for
  // a free place.
  isPlaceTyped = false
}

function showWarnings() {
  const { context, session } = openedRoom()
  // Warnings about other parts of the design are left out here; the line hides when none remain.
  const reasons = designWarnings(session.design, context)
    .filter(({ what }) => what.startsWith('placement:'))
    .map(({ reason }) => reason)
  const line = byId('catalog-warning')
  line.textContent = reasons.join(' ')
  line.hidden = reasons.length === 0
}
