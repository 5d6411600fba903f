// The first page of the panel: ready ceilings for any room, and the variants that the company has made for
// this one.

import {
  CEILING_PRESETS,
  type CeilingDesign,
  type CeilingPreset,
  type ClientVariant,
  itemsForNewDesign,
  placementsAtDrop,
  presetAvailable,
  presetDesign,
  type RoomPlacementContext,
  visibleScheme,
} from '../../core/design-commands/index.ts'
import { byId, el } from '../../widgets/dom.ts'
import { markChosen } from '../../widgets/parts.ts'
import { replaceDesign, run } from './commands.ts'
import { openedRoom } from './state.ts'

const TEXT = { noSpace: 'Недостаточно места с учётом замера' }

const COMPARED = ['scheme', 'finish', 'color', 'temperature', 'brightness', 'edge'] as const

const presetButtons = new Map<CeilingPreset, HTMLButtonElement>()
const variantButtons = new Map<ClientVariant, HTMLButtonElement>()

export function wireSolutions() {
  const { release, context } = openedRoom()
  for (const preset of CEILING_PRESETS) {
    const { id, name } = preset
    const seen = asBuilt(preset, context)
    const fits = presetAvailable(preset, context)
    const button = card(name, fits ? seen.description : TEXT.noSpace)
    button.dataset.preset = id
    button.disabled = !fits
    button.style.setProperty('--n', String(pictureOf(preset, seen)))
    button.addEventListener('click', () =>
      run('setCeilingPreset', { preset: id }, { control: button }),
    )
    presetButtons.set(preset, button)
  }
  for (const variant of release.variants) {
    const button = card(variant.name, variant.description)
    button.addEventListener('click', () =>
      replaceDesign(withClientsThings(variant.design), variant.id, button),
    )
    variantButtons.set(variant, button)
  }
  byId('presets').append(...presetButtons.values())
  byId('variants').append(...variantButtons.values())
}

/** The card's place in the strip of pictures. Only a track may be built otherwise: its two black rails come last. */
const pictureOf = (preset: CeilingPreset, seen: CeilingPreset) =>
  seen === preset ? CEILING_PRESETS.indexOf(preset) : CEILING_PRESETS.length

/** In some rooms a solution is built as another one: answers the one whose description is true here. */
function asBuilt(preset: CeilingPreset, room: RoomPlacementContext): CeilingPreset {
  const scheme = visibleScheme(preset.scheme, itemsForNewDesign(preset.scheme, room))
  const other = CEILING_PRESETS.find((one) => one.scheme === scheme)
  return scheme === preset.scheme || !other ? preset : other
}

const card = (name: string, description: string) =>
  el('button', { type: 'button' }, el('b', {}, name), el('small', {}, description))

/** Blinds and placed models are no part of a variant: the client keeps them. */
function withClientsThings(design: CeilingDesign): CeilingDesign {
  const { context, session } = openedRoom()
  const { windowCovering, placements } = session.design
  return {
    ...design,
    ...(windowCovering && { windowCovering }),
    ...(placements && { placements: placementsAtDrop({ placements }, design.drop, context) }),
  }
}

export function showSolutions() {
  const { session } = openedRoom()
  for (const [preset, button] of presetButtons) {
    // An earlier choice may have lines that are no longer offered as a solution.
    const isChosen = !button.disabled && isPresetOn(preset)
    markChosen(button, isChosen, 'active')
  }
  for (const [variant, button] of variantButtons) {
    button.classList.toggle('active', variant.id === session.tag)
    button.ariaPressed = String(isVariantOn(variant))
  }
}

/** The chosen card may lie outside the visible part of the list when the client comes back. */
export function scrollToChosen() {
  const cards = [...presetButtons.values(), ...variantButtons.values()]
  cards
    .find(({ ariaPressed }) => ariaPressed === 'true')
    ?.scrollIntoView({ block: 'nearest', inline: 'center' })
}

/** Compares only what the variant's card describes: another brightness or hour makes no other ceiling. */
function isVariantOn({ id, design }: ClientVariant): boolean {
  const { design: shown, tag } = openedRoom().session
  return id === tag && shown.finish === design.finish && shown.scheme === design.scheme
}

function isPresetOn(preset: CeilingPreset): boolean {
  const { context, session } = openedRoom()
  const fresh = presetDesign(session.design, preset, context)
  return (
    COMPARED.every((member) => fresh[member] === session.design[member]) &&
    JSON.stringify(fresh.items) === JSON.stringify(session.design.items)
  )
}
