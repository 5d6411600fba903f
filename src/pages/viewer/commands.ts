// The one way in which a client's touch changes the ceiling: the session judges the command, the scene shows
// what came of it, and a refusal is told where the hand is.

import { LIGHT_SCHEMES, validateDesign } from '../../core/design-commands/index.ts'
import { sentenceOf } from '../../widgets/failures.ts'
import { operations } from './operations.ts'
import { noteUnsaved } from './selection.ts'
import { openedRoom, state } from './state.ts'
import { setStatus } from './status.ts'

const TEXT = {
  notShown: 'Не удалось показать этот вариант. Потолок остался прежним, попробуйте другой.',
}

interface RunOptions {
  /** For a dragged lamp: after a refusal the scene still shows it in its new place. */
  rebuildOnError?: boolean
  /** The touched control, which a refusal marks. */
  control?: Element
}

/** False: refused, and the design is as it was. */
type CommandRunner = (name: string, params: unknown, options?: RunOptions) => boolean

const LIGHT_COMMANDS = ['setBrightness', 'setTemperature', 'setDaylight']

/** These commands place the lamps by rule, even where the company has designed the variant's own. */
const LAYOUT_COMMANDS = ['setLightScheme', 'setSpotCount']

/** The slider under the finger, once it has changed something. */
let dragged: Element | null = null

/** Call it when a slider is let go: its next move is a new step for the undo. */
export function endDrag() {
  dragged = null
}

export const run: CommandRunner = (name, params, { rebuildOnError = false, control } = {}) => {
  const { session } = openedRoom()
  const shown = session.design
  // A dragged slider is one step for the undo: its hundred values would push out all other steps.
  const isSameDrag = control !== undefined && control === dragged
  if (isSameDrag) session.undo()
  const answer = session.execute(name, params)
  if (answer.error !== undefined) {
    if (isSameDrag) session.replace(shown) // The last value that was allowed.
    if (rebuildOnError) state.scene?.showDesign()
    refuse(answer.error, control)
    return false
  }
  if (answer.changed && LAYOUT_COMMANDS.includes(name)) hangDesignedLamps()
  // A button is pressed anew each time: two models put in one after the other are two steps.
  dragged = answer.changed && control instanceof HTMLInputElement ? control : null
  return session.design === shown || show(() => redraw(name), control)
}

/** At the variant's own scheme and number of spots its designed lamps come back, in the same undo step. */
function hangDesignedLamps() {
  const { release, context, session } = openedRoom()
  const { design, tag } = session
  const designed = release.variants.find(({ id }) => id === tag)?.design
  const isSameNumber = design.scheme !== 'spots' || designed?.spotCount === design.spotCount
  if (designed?.scheme !== design.scheme || !isSameNumber) return
  const own = validateDesign({ ...design, items: designed.items }, context).design
  if (!own) return
  session.undo()
  if (JSON.stringify(own) !== JSON.stringify(session.design)) session.replace(own)
}

/** `variantId`: the variant that the new design comes from. */
export function replaceDesign(design: unknown, variantId: string, control: Element) {
  endDrag()
  const answer = openedRoom().session.replace(design, variantId)
  if (answer.error !== undefined) refuse(answer.error, control)
  else show(() => state.scene?.showDesign(), control)
}

export function undo() {
  endDrag()
  if (openedRoom().session.undo().error !== undefined) return
  state.scene?.showDesign()
  operations.showPanel()
  noteUnsaved()
}

function redraw(command: string) {
  const { scheme } = openedRoom().session.design
  if (LIGHT_COMMANDS.includes(command)) state.scene?.showLight()
  // A glowing canvas has the colour of its light.
  else if (command === 'setColor' && LIGHT_SCHEMES[scheme].glow !== 'canvas')
    state.scene?.showColor()
  else state.scene?.showDesign()
}

/** What can't be shown is not chosen either, or the client would send a ceiling that nobody has seen. */
function show(draw: () => void, control?: Element): boolean {
  try {
    draw()
  } catch (error) {
    endDrag()
    openedRoom().session.undo()
    refuse(sentenceOf(error, TEXT.notShown), control)
    return false
  }
  operations.showPanel()
  noteUnsaved()
  return true
}

function refuse(reason: string, control?: Element) {
  operations.showPanel()
  setStatus(reason, 'error')
  control?.classList.add('is-refused')
}
