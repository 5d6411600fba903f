// The rows that change the room's shape: a notch, niche or bump, and a contour walked wall by wall. They
// are never ticked beforehand.

import {
  buildRectangle,
  buildWalkedContour,
  measurementSummary,
  vertexLabel,
} from '../../core/measurement-plan/index.ts'
import type { ContourVertex } from '../../core/measurement-plan/types.ts'
import type { Checked } from '../../core/unknown-values.ts'
import type { VoiceFeature, VoiceProposal } from '../../data/voice-proposal.ts'
import { el } from '../dom.ts'
import { sentenceOf } from '../failures.ts'
import { isRectangle, parseMetersToMm, readFeature } from './readers.ts'
import { createRow, hint, metersInput, metersText, type Row, valuesLine, warning } from './rows.ts'
import type { ReviewSession, VoiceChange } from './types.ts'
import { contourPreviewSvg } from './walk-preview.ts'

const TEXT = {
  corner: 'Вырез в углу по записи',
  wall: 'Ниша/выступ на стене по записи',
  featureOnContour:
    'У помещения уже сложный контур — этот вырез/выступ нужно добавить вручную в редакторе контура, чтобы не потерять текущую форму.',
  whichCorner: 'Какой угол?',
  whichSide: 'Какая сторона?',
  cornerValues: 'Отступы от угла:',
  wallValues: 'Отступ/ширина/глубина:',
  toPrevious: 'К предыдущей, м',
  toNext: 'К следующей, м',
  offset: 'Отступ от начала, м',
  width: 'Ширина, м',
  depth: 'Глубина, м',
  draftFeature:
    'Это черновой вырез — после применения проверьте форму на схеме и поправьте вручную при необходимости.',
  walk: 'Контур по обходу стен (черновой)',
  walkFailed: (reason: string) => `Фигура не построилась: ${reason} Продиктуйте обход стен заново.`,
  walkFigures: (areaM2: number, perimeterM: number, walls: number) =>
    `Площадь ${areaM2} м² · периметр ${perimeterM} м · стен: ${walls}`,
  walkCutouts: (count: number) => ` · вырезов: ${count}`,
  // The argument follows «у», so it has to come in the genitive, as renderWalk builds it.
  centred: (which: string) =>
    `Отступ не назван у ${which} — на схеме он поставлен по центру стены. Проверьте положение и поправьте вручную при необходимости.`,
  walkReplaces:
    'Обход ЗАМЕНИТ текущий контур помещения целиком (это не накладывается на прежнюю форму). Проверьте фигуру на схеме и поправьте вручную при необходимости — это черновик.',
  applyWalk: 'Применить как контур помещения',
  badWalk: 'Обход не распознан.',
  walkNotBuilt: (reason: string) => `Контур не построился: ${reason}`,
}

// --- One notch, niche or bump

/** `rectangle` is the row with the dictated sides: once ticked, the feature stands on those. */
export function renderFeature(
  feature: VoiceFeature | null,
  { getRoom }: ReviewSession,
  rectangle: Row | undefined,
): (Row | HTMLElement)[] {
  // No feature gives no parts at all. A room that is no longer a rectangle gets the heading and a
  // warning but no row, so there is nothing to tick.
  if (!feature) return []
  const isCorner = feature.location === 'corner'
  const title = isCorner ? TEXT.corner : TEXT.wall
  const heading = el('h4', {}, feature.description ? `${title} — ${feature.description}` : title)
  const room = getRoom()
  if (!isRectangle(room)) return [heading, warning(TEXT.featureOnContour)]

  // The numbers in the select refer to these corners. The copy stays as it was at rendering, and
  // readFeature gets it beside the room as it is at the press, which may have another contour by
  // then.
  const reference = structuredClone(room.measurement.vertices)
  const label = isCorner ? TEXT.whichCorner : TEXT.whichSide
  const options = isCorner ? cornerOptions(reference) : edgeOptions(reference)
  const select = el('select', { ariaLabel: label })
  // One option for each corner, in contour order, so selectedIndex serves directly as the index of
  // the corner or side.
  select.append(...options.map((text, index) => new Option(text, String(index))))
  const inputs = isCorner ? cornerInputs(feature) : wallInputs(feature)
  const row = createRow({
    label,
    isTicked: false,
    fields: [select, valuesLine(isCorner ? TEXT.cornerValues : TEXT.wallValues, inputs)],
    read: () => {
      const texts = inputs.map(({ value }) => value)
      return readFeature(feature, select.selectedIndex, texts, getRoom(), reference)
    },
  })
  // For a wall feature the first two fields are offset and width, by the order in wallInputs. For
  // a corner they are other distances, hence the isCorner test. A dictated offset of 0 is a number
  // and is left alone.
  const [offset, width] = inputs
  if (!isCorner && typeof feature.offsetFromStartMm !== 'number' && offset && width) {
    // A function, not a figure: the length changes with the chosen side and with the tick and
    // fields of the rectangle row.
    const sideMm = () => sideLengthMm(contourToBe(reference, rectangle), select.selectedIndex)
    fillCenterOffset({ offset, width, sideMm }, [row, rectangle])
  }
  return [heading, row, hint(TEXT.draftFeature)]
}

const cornerOptions = (vertices: readonly ContourVertex[]) =>
  vertices.map((_, index) => `Угол ${vertexLabel(index)}`)

/**
 * Side i runs from corner i to the next one. The remainder closes the contour: with four corners
 * the last side joins index 3 to index 0.
 */
const edgeOptions = (vertices: readonly ContourVertex[]) =>
  vertices.map((_, index) =>
    [index, (index + 1) % vertices.length].map((place) => vertexLabel(place)).join(' → '),
  )

const cornerInputs = ({ alongPrevMm, alongNextMm }: VoiceFeature) => [
  metersInput(TEXT.toPrevious, alongPrevMm),
  metersInput(TEXT.toNext, alongNextMm),
]

/**
 * The order matters: readFeature receives the texts in it, and renderFeature takes the first two
 * as offset and width.
 */
const wallInputs = ({ offsetFromStartMm, widthMm, depthMm }: VoiceFeature) => [
  metersInput(TEXT.offset, offsetFromStartMm),
  metersInput(TEXT.width, widthMm),
  metersInput(TEXT.depth, depthMm),
]

/** An offset that was not named puts the feature in the middle of its side, until somebody types one. */
function fillCenterOffset(
  { offset, width, sideMm }: Record<'offset' | 'width', HTMLInputElement> & { sideMm(): number },
  rows: (Row | undefined)[],
) {
  // Aborting it removes the listeners from both rows at once, after which the offset belongs to
  // the employee.
  const typed = new AbortController()
  const fill = () => {
    // A width that cannot be read counts as 0, which puts the offset at the middle of the side.
    const widthMm = parseMetersToMm(width.value) || 0
    // A side of 4000 mm and a width of 1000 mm give (4000 − 1000) / 2 = 1500 mm. A feature wider
    // than its side would give a negative offset, so it starts at 0. Setting the value from a
    // script fires no input event and does not count as typing.
    offset.value = metersText(Math.max(0, Math.round((sideMm() - widthMm) / 2)))
  }
  // The event reaches the field before it bubbles to the row, so the abort takes fill away in
  // time. Otherwise the first typed character would be overwritten with the centre.
  offset.addEventListener('input', () => typed.abort())
  // Ticking a box, choosing a side and typing a size all bubble up here as input events, and each
  // centres the feature again.
  for (const row of rows) row?.element.addEventListener('input', fill, { signal: typed.signal })
  fill()
}

function contourToBe(reference: readonly ContourVertex[], rectangle: Row | undefined) {
  // A ticked rectangle whose fields cannot be read has no value, so the sides of the room at
  // rendering are used until they can be.
  const change = rectangle?.checkbox.checked ? rectangle.read().value : undefined
  return change?.key === 'rectangle' ? buildRectangle(change.value) : reference
}

function sideLengthMm(vertices: readonly ContourVertex[], index: number): number {
  // Without a selected side the index is −1, no corner is found and the length is 0.
  const [from, to] = [vertices[index], vertices[(index + 1) % vertices.length]]
  return from && to ? Math.hypot(to.xMm - from.xMm, to.yMm - from.yMm) : 0
}

// --- A walk along the walls

export function renderWalk({ walk, cutouts }: VoiceProposal): (Row | HTMLElement)[] {
  if (!walk) return []
  const input = { walls: walk, cutouts: cutouts ?? [] }
  const heading = el('h4', {}, TEXT.walk)
  // Built once at rendering for the drawing and its figures. A walk that cannot be built shows the
  // reason and offers no row to apply.
  const built = tryWalk(input)
  if (built.error !== undefined) return [heading, warning(TEXT.walkFailed(built.error))]
  const { areaM2Display: area, perimeterMDisplay: perimeter } = measurementSummary(built.value)
  const count = input.cutouts.length
  // The loose comparison counts both null and undefined as not named, but not an offset of 0.
  const centred = input.cutouts.filter(({ offsetFromStartMm: offset }) => offset == null).length
  const which = centred === 1 ? 'выреза' : `вырезов (${centred})`
  return [
    heading,
    el('div', { innerHTML: contourPreviewSvg(built.value) }),
    el(
      'p',
      {},
      TEXT.walkFigures(area, perimeter, walk.length) + (count ? TEXT.walkCutouts(count) : ''),
    ),
    ...(centred > 0 ? [hint(TEXT.centred(which))] : []),
    hint(TEXT.walkReplaces),
    createRow({
      label: TEXT.applyWalk,
      isTicked: false,
      fields: [],
      // The change carries the dictated walls and cutouts, not the corners built from them;
      // building here only checks that they still make a contour.
      read: () => {
        const { error } = tryWalk(input)
        if (error !== undefined) return { error: TEXT.walkNotBuilt(error) }
        return { value: { key: 'walkContour', value: input } }
      },
    }),
  ]
}

/**
 * Taken from VoiceChange, so that what is drawn and what is applied keep one shape.
 */
type WalkInput = Extract<VoiceChange, { key: 'walkContour' }>['value']

/** The geometry throws the sentence for the employee. */
function tryWalk(input: WalkInput): Checked<ContourVertex[]> {
  try {
    return { value: buildWalkedContour(input) }
  } catch (failure) {
    return { error: sentenceOf(failure, TEXT.badWalk) }
  }
}
