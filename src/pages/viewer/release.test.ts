/*
 * Tests how a release is read from loose data, down to the client's choice. The table feeds small
 * hand-made releases to `readRelease`; the last test takes a built room through JSON, then through
 * `readRelease` and `openRoom`.
 */
import { expect, test } from 'vitest'
import { designRoom, variantsForProject } from '../../core/design-commands/index.ts'
import { roomWith } from '../../core/estimate-model/sample.ts'
import { buildRoomSpec } from '../../core/room-spec/index.ts'
import { openRoom } from './opening.ts'
import { readRelease } from './release.ts'

const design = { finish: 'matte' }
/**
 * The name comes from the released variant with the same id, not from the selection: an object
 * sent as the name still ends as "Вариант 2". Nothing released has the id `variant-9`, so that
 * choice is null.
 */
const cases: [selection: object | undefined, chosen: string | undefined][] = [
  [undefined, undefined],
  [{ variantId: 'variant-2', variantName: 'Вариант 2', design }, 'Вариант 2'],
  [{ variantId: 'variant-2', design }, 'Вариант 2'],
  [{ variantId: 'variant-2', variantName: { ru: 'Второй' }, design }, 'Вариант 2'],
  [{ variantId: 'variant-9', variantName: 'Вариант 9', design }, undefined],
]
test.each(cases)('of the choice %j the client reads "%s"', (selection, chosen) => {
  const variants = [1, 2].map((number) => ({ id: `variant-${number}`, name: `Вариант ${number}` }))
  const { value } = readRelease({ roomSpec: { openings: [] }, variants, selection })
  expect(value?.choice?.variantName).toBe(chosen)
})

test('a room opens without its empty lists, and with it the choice of a ceiling without lamps', () => {
  const { spec: roomSpec } = buildRoomSpec(roomWith({}))
  if (!roomSpec) throw new Error('There is no room.')
  const [variant] = variantsForProject({}, designRoom(roomSpec, []))
  const design = { ...variant?.design, scheme: 'luminous', items: [], edge: null }
  const sent = { roomSpec, variants: [variant], selection: { variantId: variant?.id, design } }
  // The replacer answers undefined for an empty array, so JSON drops the key: `items` is gone from
  // the text, while `edge` stays in it as null.
  const inBrief = JSON.parse(
    JSON.stringify(sent, (_, value) =>
      Array.isArray(value) && value.length === 0 ? undefined : value,
    ),
  )
  const { value: release } = readRelease(inBrief)
  const { value: room } = release ? openRoom(release) : {}
  expect(room?.release.choice?.design.scheme).toBe('luminous')
})
