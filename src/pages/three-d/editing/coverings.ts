// The blinds of the windows, one card each: how many leaves a window has and how far each blind is down.

import {
  canBeCovered,
  mostLeaves,
  normaliseOpeningCoverings,
  type OpeningCovering,
} from '../../../core/three-d-room/index.ts'
import { openingLeafCount } from '../../../scene/room-details/index.ts'
import { byId, el } from '../../../widgets/dom.ts'
import { createKeptList } from '../../../widgets/kept-list.ts'
import { fillSelect, setText } from '../../../widgets/parts.ts'
import { operations } from '../operations.ts'
import { edit } from '../project/record.ts'
import { state } from '../state.ts'
import { showChoice } from './fields.ts'

const TEXT = {
  noWindows: 'Добавьте окно или балконный проём, чтобы настроить шторы.',
  unavailable: 'Оформление такого проёма пока недоступно: нужна прямая стена и ширина от 18 см.',
  window: 'Окно',
  balcony: 'Балконный проём',
  title: (kind: string, wall: string | number, width: number) =>
    `${kind} · стена ${wall} · ${width.toFixed(2)} м`,
  covering: 'Оформление',
  leaves: 'Число створок',
  blind: (number: number) => `Штора ${number} · опущена`,
  level: (percent: string) => `${percent} %`,
  done: 'Оформление изменено. Сохраните проект, затем выпустите новую версию для клиента.',
}

const COVERINGS = [
  { value: 'none', text: 'Без штор' },
  { value: 'roller', text: 'Рулонные полосатые' },
]
/**
 * A share of the full drop, from 0 to 1: a new blind reads 42 %.
 */
const FIRST_LEVEL = 0.42

interface Window {
  id: string
  title: string
  width: number
  /** How many leaves it may have; 0: it can have no blinds. */
  most: number
}

/**
 * Set by wireCoverings, which has to run before the first refreshCoverings.
 */
let showCards: (windows: readonly Window[]) => void
const hint = el('p', { className: 'hint' }, TEXT.noWindows)

export function wireCoverings() {
  const cards = el('div')
  byId('opening-covering-list').append(hint, cards)
  // The key also says whether blinds are possible, because createCard builds a different card for
  // each case. When a window's width passes that limit, its key changes from "w1 true" to "w1
  // false", and it gets a new card instead of a refresh of the unsuitable one.
  showCards = createKeptList(cards, ({ id, most }) => `${id} ${most > 0}`, createCard)
}

export function refreshCoverings() {
  const windows = presentWindows()
  hint.hidden = windows.length > 0
  showCards(windows)
}

function presentWindows(): Window[] {
  const { roomSpec } = state.stored
  const round = (roomSpec?.walls ?? []).filter(({ arc }) => arc).map(({ id }) => id)
  // A stored room spec takes precedence over the openings drawn in the project. Its walls bring
  // their own labels and may be round; drawn openings count walls from 1 and are taken as
  // straight.
  const all = roomSpec
    ? roomSpec.openings.map(({ wallLabel, wallId, ...rest }) => ({
        ...rest,
        wall: wallLabel,
        isStraight: !round.includes(wallId),
      }))
    : state.design.openings.map(({ wallIndex, ...rest }) => ({
        ...rest,
        wall: wallIndex + 1,
        isStraight: true,
      }))
  // Openings that can't be covered by their kind get no card. One on a round wall stays in the
  // list with 0 leaves, so that its card can say why there is nothing to set.
  return all.filter(canBeCovered).map(({ id, type, width, wall, isStraight }) => ({
    id,
    title: TEXT.title(type === 'window' ? TEXT.window : TEXT.balcony, wall, width),
    width,
    most: isStraight ? mostLeaves(width) : 0,
  }))
}

// ---- One window ----

const settingOf = ({ id, width }: Window): OpeningCovering =>
  state.design.openingCoverings.find(({ openingId }) => openingId === id) ?? {
    openingId: id,
    covering: 'none',
    leaves: levels(openingLeafCount({ width })),
  }

/** Leaves that are there keep their blinds where they hang. */
const levels = (count: number, present: readonly number[] = []) =>
  Array.from({ length: count }, (_, leaf) => present[leaf] ?? FIRST_LEVEL)

function createCard(first: Window) {
  // The handlers below live as long as the card, so they read this variable, which each refresh
  // replaces, and not the record the card was first built with.
  let window = first
  const title = el('b')
  const card = el('div', { className: 'three-d-covering' }, title)
  const refreshTitle = (next: Window) => {
    window = next
    setText(title, next.title)
  }
  if (first.most === 0) {
    card.append(el('p', { className: 'hint' }, TEXT.unavailable))
    return { element: card, refresh: refreshTitle }
  }

  const [covering, count, blinds] = [el('select'), el('select'), el('div')]
  // Lays the change over the present setting, or over the default one if the window has none yet,
  // so commit gets a complete setting.
  const change = (next: Partial<OpeningCovering>) => commit({ ...settingOf(window), ...next })
  fillSelect(covering, COVERINGS)
  covering.addEventListener('change', () =>
    change({ covering: covering.value === 'roller' ? 'roller' : 'none' }),
  )
  // Going from leaves at 0.1 and 0.6 to three gives 0.1, 0.6 and 0.42; going down to one keeps
  // 0.1.
  count.addEventListener('change', () =>
    change({ leaves: levels(Number(count.value), settingOf(window).leaves) }),
  )
  // Keyed by leaf alone and not by level: a slider that is being dragged changes its level all the
  // time and must remain the same element.
  const showBlinds = createKeptList<Blind>(
    blinds,
    ({ leaf }) => String(leaf),
    ({ leaf }) =>
      createBlind(leaf, (level) =>
        change({
          leaves: settingOf(window).leaves.map((old, other) => (other === leaf ? level : old)),
        }),
      ),
  )
  card.append(el('label', {}, TEXT.covering, covering), el('label', {}, TEXT.leaves, count), blinds)
  return {
    element: card,
    refresh(next: Window) {
      refreshTitle(next)
      const setting = settingOf(next)
      showChoice(covering, setting.covering)
      // The choices must be there before the count is chosen, as a select can't show a value that
      // it has no option for.
      fillSelect(
        count,
        levels(next.most).map((_, leaf) => ({ value: `${leaf + 1}`, text: `${leaf + 1}` })),
      )
      showChoice(count, String(setting.leaves.length))
      // Without roller blinds the sliders go, while the number of leaves can still be chosen.
      showBlinds(
        setting.covering === 'roller' ? setting.leaves.map((level, leaf) => ({ leaf, level })) : [],
      )
    },
  }
}

interface Blind {
  leaf: number
  level: number
}

function createBlind(leaf: number, apply: (level: number) => void) {
  const slider = el('input', { type: 'range', min: '0', max: '100', step: '1' })
  // In a label an <output> would count as the labelled field, in place of the slider.
  const readout = el('b')
  slider.addEventListener('input', () => apply(Number(slider.value) / 100))
  return {
    element: el('label', {}, el('span', {}, TEXT.blind(leaf + 1), ' ', readout), slider),
    refresh({ level }: Blind) {
      // Rounding is needed because 0.29 * 100 is slightly below 29 in floating point; unrounded,
      // the text would never match the slider's value.
      const percent = String(Math.round(level * 100))
      // The thumb stays under the finger that moves it.
      if (slider.value !== percent) slider.value = percent
      setText(readout, TEXT.level(percent))
    },
  }
}

/**
 * Checks the one changed setting against the openings in use. A refusal is told in the status line
 * and leaves the design as it was. Otherwise the normalised result, not the raw setting, takes the
 * place of this window's old entry and goes to the end of the list; the other windows' entries
 * stay untouched.
 */
function commit(setting: OpeningCovering) {
  const openings = state.stored.roomSpec?.openings ?? state.design.openings
  const { value, error } = normaliseOpeningCoverings([setting], openings)
  if (error !== undefined) return operations.say('opening-status', error, 'refused')
  const others = state.design.openingCoverings.filter(
    ({ openingId }) => openingId !== setting.openingId,
  )
  edit({ openingCoverings: [...others, ...value] })
  operations.say('opening-status', TEXT.done)
}
