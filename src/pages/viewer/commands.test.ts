/*
 * Drives run and undo over a real design session with stubbed page globals. Choosing a variant's
 * own light scheme or spot count again must bring back its designed lamps, in one undo step.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { leaveAsFound } from '../../../tests/state-as-found.ts'
import { createDesignSession, variantsForProject } from '../../core/design-commands/index.ts'
import { layoutItems } from '../../core/design-commands/layout.ts'
import { furnished } from '../../core/design-commands/sample-rooms.ts'
import { run, undo } from './commands.ts'
import { operations } from './operations.ts'
import { type OpenedRoom, state } from './state.ts'

leaveAsFound(state)
afterEach(() => vi.unstubAllGlobals())

test('whoever tries another light and comes back has the lamps of the project again', () => {
  const context = furnished(4, 3)
  // Each lamp hangs 0.01 off the place the rule gives it; without that shift, lamps merely laid by
  // rule would pass too.
  const fixturePositions = layoutItems('spots', context).map(({ x, z }) => ({ x, z: z + 0.01 }))
  const variants = variantsForProject({ spots: 6, fixturePositions }, context)
  const [{ id = '', design } = {}] = variants
  expect(design?.items).toMatchObject(fixturePositions)
  const session = createDesignSession(design, context, id)
  state.room = { release: { variants }, context, session, saves: {} } as unknown as OpenedRoom
  // run names this class in an instanceof check even without a control, so the global has to
  // exist.
  vi.stubGlobal('HTMLInputElement', class {})
  vi.stubGlobal('document', { getElementById: () => ({}), querySelectorAll: () => [] })
  operations.showPanel = () => {}

  const changes = [
    ['setLightScheme', { scheme: 'floating' }, { scheme: design?.scheme }],
    ['setSpotCount', { count: 8 }, { count: design?.spotCount }],
  ] as const
  for (const [command, there, back] of changes) {
    run(command, back) // Choosing what is chosen already is no step.
    run(command, there)
    run(command, back)
    expect(session).toMatchObject({ design, canUndo: true })
    undo()
    // Back from 8 spots to 6 is one step: this undo shows 8 again, and the next one the designed
    // 6.
    expect(session).not.toMatchObject({ design })
    undo()
    expect(session).toMatchObject({ design, canUndo: false })
  }
})
