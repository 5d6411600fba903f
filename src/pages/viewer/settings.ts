// The second page of the panel: each control sends one command, and shows what the design says afterwards.

import {
  LIGHT_SCHEMES,
  SCHEMES,
  type Scheme,
  SPOT_COUNTS,
} from '../../core/design-commands/index.ts'
import type { ReflectionMode } from '../../scene/room-reflection/index.ts'
import { byId, el } from '../../widgets/dom.ts'
import { markChosen, setText } from '../../widgets/parts.ts'
import { endDrag, run } from './commands.ts'
import { openedRoom, state } from './state.ts'

const TEXT = {
  day: '☀ День',
  evening: '☾ Вечер',
  // Shown only when fewer lamps found a place than the client asked for.
  fitting: (count: number) => `Помещается ${count}.`,
}

type Control = HTMLInputElement | HTMLSelectElement

/** What a control sends, by its id; sliders and colours send at every move. */
const COMMANDS: [id: string, command: string, paramsOf: (value: string) => object][] = [
  ['spot-count', 'setSpotCount', (value) => ({ count: Number(value) })],
  ['brightness', 'setBrightness', (value) => ({ brightness: Number(value) / 100 })],
  ['temperature', 'setTemperature', (value) => ({ temperature: Number(value) })],
  ['window-covering', 'setWindowCovering', (covering) => ({ covering })],
  ['edge', 'setCeilingEdge', (edge) => ({ edge })],
  ['finish', 'setCeilingFinish', (finish) => ({ finish })],
  ['color', 'setColor', (color) => ({ color })],
  ['drop', 'setDrop', (value) => ({ drop: Number(value) / 100 })],
]

/**
 * Filled once by `wireSettings`, in the order in which the buttons stand; `showSettings` goes
 * through it to mark the chosen one.
 */
const schemeButtons = new Map<Scheme, HTMLButtonElement>()

/**
 * Runs once, and before the first `showSettings`: a select can't take a value for which it has no
 * option yet. A second call would double the options and the listeners.
 */
export function wireSettings() {
  byId('spot-count').append(
    ...SPOT_COUNTS.map((count) => el('option', { value: String(count) }, String(count))),
  )
  for (const [id, command, paramsOf] of COMMANDS) {
    const control = byId<Control>(id)
    // A select has only its final choice to report, while an input sends at every move.
    const isDragged = control instanceof HTMLInputElement
    control.addEventListener(isDragged ? 'input' : 'change', () =>
      run(command, paramsOf(control.value), { control }),
    )
    // Added after the listener above, so a select runs its command first and then ends the drag.
    // For a slider, `change` comes when it is let go.
    control.addEventListener('change', endDrag)
  }
  for (const scheme of schemesAsOffered()) {
    const { label } = LIGHT_SCHEMES[scheme]
    const button = el('button', { type: 'button', dataset: { scheme } }, label)
    button.addEventListener('click', () => run('setLightScheme', { scheme }, { control: button }))
    schemeButtons.set(scheme, button)
  }
  byId('schemes').append(...schemeButtons.values())
  const dayToggle = byId('day-toggle')
  // The design is read at the click, not at wiring, so each click turns the hour that is shown
  // now.
  dayToggle.addEventListener('click', () =>
    run('setDaylight', { day: !openedRoom().session.design.day }, { control: dayToggle }),
  )
  const reflections = byId<HTMLSelectElement>('reflection-mode')
  // Goes straight to the scene and not through `run`: reflections are no part of the design.
  // Before the scene stands, the choice has no effect here.
  reflections.addEventListener('change', () =>
    state.scene?.setReflections(reflections.value as ReflectionMode),
  )
}

/** The luminous ceiling is offered last, after the schemes with lamps. */
function schemesAsOffered(): Scheme[] {
  // True for the schemes whose glow is 'canvas'; these move to the end, and both groups keep their
  // order from `SCHEMES`.
  const isLamp = (scheme: Scheme) => LIGHT_SCHEMES[scheme].glow === 'canvas'
  return [...SCHEMES.filter((scheme) => !isLamp(scheme)), ...SCHEMES.filter(isLamp)]
}

/**
 * Writes the whole design back into the controls. Setting a value from code fires no `input` or
 * `change`, so this never sends a command of its own.
 */
export function showSettings() {
  const { design } = openedRoom().session
  const { scheme, spotCount, brightness, temperature, day, drop, items } = design
  for (const [own, button] of schemeButtons) markChosen(button, own === scheme, 'active')
  byId('spot-count-field').hidden = scheme !== 'spots'
  show('spot-count', spotCount)
  // With 12 spots asked for and 8 items placed, the line says that 8 fit; in other schemes it
  // stays empty.
  const isCrowded = scheme === 'spots' && items.length < spotCount
  setText(byId('spot-count-value'), isCrowded ? TEXT.fitting(items.length) : '')
  // A design may lack an edge or a window covering; the select then shows the option that stands
  // for this.
  show('edge', design.edge ?? 'standard')
  show('window-covering', design.windowCovering ?? 'project')
  show('finish', design.finish)
  show('color', design.color)
  // The reverse of the division by 100 in `COMMANDS`. Rounding is needed because 0.29 * 100 gives
  // 28.999999999999996.
  show('drop', Math.round(drop * 100), 'см')
  show('brightness', Math.round(brightness * 100), '%')
  show('temperature', temperature, 'К')
  const toggle = byId('day-toggle')
  toggle.textContent = day ? TEXT.day : TEXT.evening
  toggle.ariaPressed = String(day)
}

/**
 * With a unit, the page must also have an element named after the control with "-value" added,
 * such as "drop-value".
 */
function show(id: string, value: string | number, unit?: string) {
  byId<Control>(id).value = String(value)
  if (unit) byId(`${id}-value`).textContent = `${value} ${unit}`
}
