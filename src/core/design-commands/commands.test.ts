/*
 * Checks that a command yields either a new design or just an error text, and that a session can
 * step back through what was accepted. The first group hands default designs, or copies with extra
 * members, to applyCommand and looks at the answer. The second drives a session in which execute
 * and replace add steps and undo takes them off, with the variant's tag going along. The save
 * tracker is tested apart from the session, by comparing the state that was sent with a later one.
 * Each session test builds its own session, so their order does not matter.
 */
import { describe, expect, test } from 'vitest'
import {
  applyCommand,
  type CeilingDesign,
  createDesignSession,
  createSaveTracker,
  defaultDesign,
  layoutItems,
} from './index.ts'
import { furnished, placement } from './sample-rooms.ts'

const hall = furnished(6, 3)

describe('commands', () => {
  const design = defaultDesign(hall)
  // Covers each stage of the check: the command's name, the shape of the parameters, unknown keys,
  // then single values. 'constructor' exists on every plain object and must still be unknown, and
  // an id whose toString is not a function must not make the message itself throw.
  const refusals: [name: string, params: unknown, error: string][] = [
    ['constructor', {}, 'Неизвестная команда «constructor».'],
    ['setDrop', null, 'Параметры команды должны быть объектом.'],
    ['setDrop', {}, '«drop»: число от 0.04 до 0.25 м.'],
    ['setDrop', { drop: 0.3 }, '«drop»: число от 0.04 до 0.25 м.'],
    ['setDrop', { extra: 1 }, 'Неизвестный параметр «extra».'],
    ['setBrightness', { brightness: '1' }, '«brightness»: число от 0 до 1.5.'],
    ['setSpotCount', { count: 7 }, '«count»: допустимо одно из 2, 4, 6, 8, 10, 12.'],
    ['removeItem', { id: 'spot-1' }, 'Предмета «spot-1» в этом дизайне нет.'],
    [
      'moveItem',
      { id: { toString: 1 }, x: 1, z: 1 },
      'Светильника «[object Object]» в этом дизайне нет.',
    ],
    ['addCatalogItem', { placement: [] }, '«placement»: нужен объект.'],
  ]
  test.each(refusals)('%s %j: refused', (name, params, error) =>
    expect(applyCommand(design, name, params, hall)).toEqual({ error }),
  )
  test('a preset that does not fit says so', () => {
    const corridor = furnished(3, 1.1)
    const answer = applyCommand(
      defaultDesign(corridor),
      'setCeilingPreset',
      { preset: 'cross' },
      corridor,
    )
    // This wording belongs to the availability check that runs before a preset is applied.
    expect(answer.error).toMatch(/^Это решение не помещается/)
  })
  test('the canvas takes hanging models along, and stops at standing ones', () => {
    const hung = { ...design, placements: [placement('lamp', [3, 2.62, 1.5])] }
    const lowered = applyCommand(hung as CeilingDesign, 'setDrop', { drop: 0.2 }, hall)
    // The hall's ceiling is at 2.7 m, so a drop of 0.2 puts the lamp at 2.5, down from 2.62.
    expect(lowered.design?.placements?.[0]?.position.y).toBeCloseTo(2.5, 9)
    const tall = { scale: { x: 1, y: 2.9, z: 1 } }
    // A standing model keeps its y when the canvas comes down, so the stretched chest leads to a
    // refusal.
    const standing = { ...design, placements: [placement('chest', [3, 0, 1.5], tall)] }
    expect(applyCommand(standing as CeilingDesign, 'setDrop', { drop: 0.2 }, hall).error).toMatch(
      /«chest» не помещается/,
    )
  })
  test('standard choices leave no member behind', () => {
    const decorated = { ...design, edge: 'shadow', windowCovering: 'roller' } as CeilingDesign
    // The member has to be gone, not set to 'standard', so that a design put back to the usual
    // choice has the same shape as one that never left it.
    const plain = applyCommand(decorated, 'setCeilingEdge', { edge: 'standard' }, hall).design
    expect(plain).not.toHaveProperty('edge')
    const bare = applyCommand(decorated, 'setWindowCovering', { covering: 'project' }, hall).design
    expect(bare).not.toHaveProperty('windowCovering')
  })
  test('a preset keeps drop, spot count and blinds', () => {
    // The first three members have to survive the preset; the shadow edge belongs to the ceiling
    // solution and is taken away with the old lamps.
    const own = { ...design, drop: 0.15, spotCount: 8, windowCovering: 'roller', edge: 'shadow' }
    const items = layoutItems('spots', hall, { spotCount: 8 })
    const warm = applyCommand(
      { ...own, items } as CeilingDesign,
      'setCeilingPreset',
      { preset: 'warm' },
      hall,
    )
    expect(warm.design).toMatchObject({
      drop: 0.15,
      spotCount: 8,
      windowCovering: 'roller',
      finish: 'satin',
      temperature: 2700,
      items: [],
    })
    expect(warm.design).not.toHaveProperty('edge')
  })
})

describe('the way back', () => {
  const start = () => {
    const session = createDesignSession(defaultDesign(hall), hall, 'variant-1')
    if ('error' in session) throw new Error(session.error)
    return session
  }
  // Neither an unchanged design nor a refused command may enter the history, or undo would appear
  // to do nothing.
  test('the same colour in capitals is no step; a refusal neither', () => {
    const session = start()
    expect(session.execute('setColor', { color: '#F6F4EE' })).toMatchObject({ changed: false })
    expect(session.execute('moveItem', { id: 'spot-1', x: 0.1, z: 1 })).toHaveProperty('error')
    expect(session.canUndo).toBe(false)
    expect(session.undo().error).toBe('Отменять нечего.')
  })
  test('undo brings back the very same record, with its variant', () => {
    const session = start()
    const before = session.design
    // Replacing the design is one step and sets the tag; the drop after it is another step under
    // the same tag. The first undo therefore still shows variant-2, and only the second brings
    // back variant-1.
    session.replace({ ...before, finish: 'satin' }, 'variant-2')
    session.execute('setDrop', { drop: 0.1 })
    session.undo()
    expect(session.tag).toBe('variant-2')
    session.undo()
    expect(session.tag).toBe('variant-1')
    // Compares by identity: undo has to return the stored record, not an equal copy.
    expect(session.design).toBe(before)
  })
  test('a hundred steps are kept', () => {
    const session = start()
    // 101 steps are one more than the history holds, so the oldest is given up. A hundred undos
    // then end at 2701, the state after the first step, and not at the default.
    for (let step = 1; step <= 101; step += 1)
      session.execute('setTemperature', { temperature: 2700 + step })
    let steps = 0
    while (session.canUndo) {
      session.undo()
      steps += 1
    }
    expect([steps, session.design.temperature]).toEqual([100, 2701])
  })
  test('what was sent counts as saved, not what came after', () => {
    const tracker = createSaveTracker()
    // The ticket remembers the state that was sent. Nothing counts as saved until finish is
    // called, and then only 'A' does; a change to 'B' in the meantime stays unsaved.
    const ticket = tracker.begin('A')
    expect(tracker.hasSaved).toBe(false)
    tracker.finish(ticket)
    expect([tracker.isDirty('A'), tracker.isDirty('B')]).toEqual([false, true])
  })
})
