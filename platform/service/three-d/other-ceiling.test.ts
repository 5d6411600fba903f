/*
 * Tables of cases check when a difference between the estimate or project and the client's choice
 * is reported. The first table varies the words of the ceiling and sets no mounting, the second
 * varies the mounting under fixed words, and a single test has both differ at once. The last table
 * sets the project's lamps beside the chosen scheme. Rows change a few fields of one base design,
 * and the casts let rooms and projects carry only the fields that a case needs.
 */
import { expect, test } from 'vitest'
import type { CeilingDesign } from '../../../src/core/design-commands/types.ts'
import type { EstimateRoom, RoomMountType } from '../../../src/core/estimate-model/types.ts'
import { OTHER_MOUNT } from '../../../src/core/three-d-project/index.ts'
import type { ProjectDesign } from '../../../src/core/three-d-project/types.ts'
import { otherLamp } from './lamps.ts'
import { otherCeiling } from './other-ceiling.ts'

/**
 * Has no `edge` and no floating scheme, so a row has a gap only if it adds one. Changing a value
 * here changes what the rows with an empty object are compared with.
 */
const CHOSEN = { finish: 'satin', color: '#f6f4ee', scheme: 'spots' } as CeilingDesign

/**
 * `isOther` means that one warning is expected. "Глянец белый" differs from satin by its finish,
 * and "Сатин белый" beside #efe6d6 by its colour. "Сатин белый, чёрный трек" doesn't differ: the
 * black belongs to the track, not to the canvas.
 */
const canvases: [words: string, chosen: Partial<CeilingDesign>, isOther: boolean][] = [
  ['', {}, false],
  ['Сатин белый, над кухней ниже', {}, false],
  ['Сатин белый, чёрный трек', {}, false],
  ['Белый', { finish: 'glossy', color: '#ffffff' }, false],
  ['Сатиновое полотно', { color: '#8b4513' }, false],
  ['Натяжной потолок, мат.', { finish: 'matte' }, false],
  ['Мат или сатин', {}, false],
  ['Глянец белый', {}, true],
  ['Глянец чёрный', { finish: 'glossy' }, true],
  ['Глянец, чёрный', { finish: 'glossy', color: '#101010' }, false],
  ['Сатин белый', { color: '#efe6d6' }, true],
  ['Сатин беж.', { color: '#d2b48c' }, false],
  ['Сатин бежевый', { color: '#8b4513' }, true],
  ['Сатин серый', { color: '#808080' }, false],
  ['Сатин графит', { color: '#c3c6c9' }, true],
  ['Сатин голубой', { color: '#87ceeb' }, false],
  ['Сатин розовый', { color: '#ffc0cb' }, false],
  ['Сатин зелёный', { color: '#87ceeb' }, true],
  ['Глянец бордо', { finish: 'glossy', color: '#800020' }, false],
  ['Сатин бордо', {}, true],
  ['Сатин, бордо без шва', {}, true],
  ['Сатин коричневый', { color: '#ffa500' }, true],
  ['Сатин золотой', { color: '#efe6d6' }, true],
  ['Сатин 303', {}, false],
  ['Сатин, чёрный трек', {}, false],
  ['Сатин с чёрным профилем', {}, false],
  ['Сатин, профиль RAL 9005', {}, false],
  ['Сатин, поливинилхлорид', {}, false],
  ['Сатин RAL 9010', {}, false],
  ['Сатин RAL 3005', {}, true],
  ['Сатин белый, фотопечать', {}, true],
  ['Сатин, оттенок #EFE6D6', { color: '#efe6d6' }, false],
  ['Сатин белый, теневой шов', {}, true],
  ['Сатин белый, теневой шов', { edge: 'shadow' }, false],
  ['Сатин белый, без теневого шва', {}, false],
  ['Сатин, теневой профиль', { edge: 'shadow' }, false],
  ['Сатин с теневым швом', { edge: 'shadow' }, false],
]
test.each(canvases)('"%s" in the estimate beside %o', (ceilingSelection, chosen, isOther) => {
  const room = { ceilingSelection } as EstimateRoom
  // Without `production` there is no mounting to name, so the sentence has the words of the
  // ceiling alone.
  const reason = `В смете потолок «${ceilingSelection}». Что верно, уточните в офисе.`
  expect(otherCeiling(room, { ...CHOSEN, ...chosen }).map((one) => one.reason)).toEqual(
    isOther ? [reason] : [],
  )
})

/**
 * `mountOf` gives these the standard profile style, which stands for no gap.
 */
const PLAIN: RoomMountType[] = ['harpoon', 'invisible', 'glazing-bead', 'clip']
/**
 * `same` has the mountings that agree with the choice. A shadow edge needs just some gap, so both
 * mountings with one agree; the floating scheme is compared with the mounting itself, and a shadow
 * gap isn't enough.
 */
const mounts: [what: string, chosen: Partial<CeilingDesign>, same: RoomMountType[]][] = [
  ['no gap', {}, PLAIN],
  // A floating ceiling with spots is published as one with a shadow gap.
  ['a shadow gap', { edge: 'shadow' }, ['shadow', 'floating']],
  ['a floating ceiling', { scheme: 'floating' }, ['floating']],
]
test.each(mounts)('a client who chose %s needs a mounting of his own', (_, chosen, same) => {
  // `filter` keeps this order, and `toEqual` compares it, so the lists in `same` have to follow
  // it.
  const all: RoomMountType[] = [...PLAIN, 'shadow', 'floating']
  const isSame = (mount: RoomMountType) => {
    // The words speak of a shadow gap, yet a harpoon agrees with a choice without one: as soon as
    // a mounting is set, it decides about the gap and the words aren't asked.
    const room = { ceilingSelection: 'Сатин белый, теневой шов', production: { mount } }
    return otherCeiling(room as EstimateRoom, { ...CHOSEN, ...chosen }).length === 0
  }
  expect(all.filter(isSame)).toEqual(same)
})

// The finish differs, glossy against satin, and so does the gap, as a harpoon has none. Both share
// one entry, and its `what` is that of the mounting, which goes before the canvas.
test('only what differs is named, in one sentence', () => {
  const room = { ceilingSelection: 'Глянец чёрный', production: { mount: 'harpoon' } }
  const asked = otherCeiling(room as EstimateRoom, { ...CHOSEN, edge: 'shadow' })
  const reason = 'В смете потолок «Глянец чёрный», крепление «Гарпун». Что верно, уточните в офисе.'
  expect(asked).toEqual([{ what: OTHER_MOUNT, reason }])
})

/**
 * A chandelier differs from chosen spots even with 0 spots in the project, but not from lines. A
 * track differs with 4 spots beside it and not with 0. The other fixtures, and none at all, bring
 * no warning beside spots.
 */
const lamps: [fixtureId: string | null, spots: number, scheme: string, isOther: boolean][] = [
  ['chandelier-balls', 0, 'spots', true],
  ['chandelier-balls', 0, 'lines', false],
  ['track-1m', 4, 'spots', true],
  ['track-1m', 0, 'spots', false],
  ['spot-surface', 8, 'spots', false],
  ['led-warm', 8, 'spots', false],
  [null, 8, 'spots', false],
]
test.each(lamps)(
  '%s and %i spots in the project beside "%s"',
  (fixtureId, spots, scheme, isOther) => {
    const project = { fixtureId, spots } as ProjectDesign
    expect(otherLamp(project, { ...CHOSEN, scheme } as CeilingDesign)).toHaveLength(isOther ? 1 : 0)
  },
)
