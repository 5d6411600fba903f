// An estimate on paper: for the client, whether an employee prints it or the client opens a link, and for the
// workshop, with every size that a canvas is cut by.

import { html } from 'hono/html'
import type { RoomResult } from '../../../src/core/estimate-calculation/types.ts'
import {
  hasStartSizes,
  isUnmeasuredRoom,
  measurementIsValid,
} from '../../../src/core/estimate-model/index.ts'
import type { EstimateItem, EstimateRoom } from '../../../src/core/estimate-model/types.ts'
import type { ClientSelection } from '../../../src/core/three-d-project/types.ts'
import type { CompanyProfile } from '../../../src/data/data-source/contract.ts'
import {
  type CountedEstimate,
  commonWorksSum,
  draftNote,
  printedRooms,
  roomSum,
  totalAhead,
  totals,
} from './estimate-sums.ts'
import { branding, type Markup, NBSP } from './layout.ts'
import { localDate } from './local-date.ts'
import { clientPlan } from './plan.ts'
import { worksTable, worksToDo } from './works.ts'
import {
  canvasWishes,
  ceilingHeights,
  clientChoice,
  cuttingSizes,
  measurersNotes,
  shapeWarnings,
} from './workshop.ts'
import { canvasOf, canvasPlan, canvasWarnings } from './workshop-canvas.ts'

/**
 * What is needed to print one sheet, already looked up by the caller. The optional members may be
 * absent, and then their part of the page is left out.
 */
interface PrintedEstimate {
  /**
   * The counted estimate brings its `summary`, from which a room's discount error is read.
   */
  estimate: CountedEstimate & { number: number }
  revision: number
  profile: CompanyProfile
  /** ISO time. */
  date: string
  /**
   * Decides more than the wording: sums and the draft note go to the client's sheet, heights and
   * cutting sizes to the workshop's.
   */
  audience: 'client' | 'workshop'
  /** Address of the other sheet, for employees. */
  workshopSheet?: string
  /** A warning for employees. */
  notice?: string
  /** Address of the picture that was chosen for a room. */
  pictures: Record<string, string>
  /** Addresses of the room's photos. */
  photosOf?: (roomId: string) => string[]
  /** The ceiling that the client chose last in the room's 3D projects. */
  choiceOf?: (roomId: string) => ClientSelection | undefined
}

/**
 * At most two decimals, and no trailing zeros: 12 is printed as `12`, 12.346 as `12,35`.
 */
const decimals = new Intl.NumberFormat('ru-RU', { maximumFractionDigits: 2 })
const day = { dateStyle: 'long' } as const
/** Tells two prints of one day apart: a room may have been measured anew between them. */
const minute = { ...day, timeStyle: 'short' } as const
/** In lines of text: the highest part that stays on one sheet; heights of pictures and of the workshop's plan. */
const TOGETHER = 16
/**
 * Counted once for a room, whether it has the chosen picture, photos or both.
 */
const PICTURE = 8
/**
 * Used when there is no client's plan to ask for its height.
 */
const WORKSHOP_PLAN = 10
/** An order of one room and no more lines would look lost on its sheet. */
const SMALL = 12

/**
 * Builds the sections first, because the closing total belongs inside the last one, where the page
 * can keep it with its table. `html` prints nothing for `false`, `null` and `undefined`, so the
 * conditions throughout can simply yield one of these.
 */
export function estimateDocument(printed: PrintedEstimate): Markup {
  const { estimate, profile, audience, workshopSheet, notice } = printed
  const { customer, commonItems } = estimate
  const rooms = printedRooms(estimate)
  const isForWorkshop = audience === 'workshop'
  const draft = draftNote(estimate)
  // False on the workshop's sheet, which therefore ends without a total.
  const closing = !isForWorkshop && totals(estimate, draft)
  const hasCommonItems = commonItems.length > 0
  const items = [...rooms.flatMap((room) => room.items), ...commonItems]
  // Lines of common work count too, so one room with 12 lines of text is small, but not with a
  // common item added.
  const isSmall = rooms.length === 1 && textLines(items) <= SMALL
  const sections = rooms.map((room, index) => {
    // Common work comes after the rooms and takes the total with it; without it the last room
    // does.
    const isLast = !hasCommonItems && index === rooms.length - 1
    return roomSection(room, printed, { isFirst: index === 0, closing: isLast && closing })
  })
  if (hasCommonItems) sections.push(commonSection(printed, closing))
  // The last two sections share the `ending` block. Of three rooms, the first stands before it and
  // the other two inside; a single section goes inside alone. An estimate without sections puts
  // the bare total there.
  return html`<p class="above-sheet screen-only">
    ${workshopSheet && html`<a href="${workshopSheet}">Лист для цеха</a>`}
    <button type="button" onclick="print()">Напечатать или сохранить PDF</button>
  </p>
  ${notice && html`<p class="above-sheet notice warning screen-only">${notice}</p>`}
  <main class="sheet for-${audience} ${isSmall && 'with-air'}">
    ${branding(profile)}
    <header>
      <p class="muted">${heading(printed)}</p>
      <h1>${customer.name}</h1>
      ${[customer.address, customer.phone].filter(Boolean).map((line) => html`<p>${line}</p>`)}
      ${customer.employee && html`<p class="muted">Замер: ${customer.employee}</p>`}
      ${isForWorkshop ? measurersNotes(estimate.notes) : [draft, totalAhead(estimate)]}
    </header>
    ${sections.slice(0, -2)}
    <div class="ending">${sections.length > 0 ? sections.slice(-2) : closing}</div>
  </main>`
}

/** The client's sheet names its version: two of one day may have two totals. */
const heading = ({ estimate, revision, date, audience }: PrintedEstimate): Markup =>
  audience === 'workshop'
    ? html`Смета № ${estimate.number} от ${localDate(date, minute)}`
    : html`Смета № ${estimate.number} от ${localDate(date, day)}, версия${NBSP}${revision}`

/**
 * A block of 16 lines is kept on one sheet, one of 17 may be split. Otherwise the result is
 * `false`, which must not reach the class list as a word.
 */
const togetherIf = (lines: number) => lines <= TOGETHER && 'together'

/** On paper a name has room for 24 letters, a note for 30. */
const textLines = (items: EstimateItem[]) =>
  items.reduce(
    (sum, { label, notes }) =>
      sum + Math.max(1, Math.ceil(label.length / 24)) + Math.ceil(notes.length / 30),
    0,
  )

/**
 * Has no plan or picture, so its height is that of its text alone. For the client, the sum of this
 * part comes before the closing total.
 */
function commonSection({ estimate, audience }: PrintedEstimate, closing: Markup | false): Markup {
  const { commonItems } = estimate
  return html`<section class="room ${togetherIf(textLines(commonItems))}">
    <div class="about"><h2>Общие работы по объекту</h2></div>
    ${
      audience === 'workshop'
        ? worksToDo(commonItems)
        : worksTable(commonItems, estimate, [commonWorksSum(estimate), closing])
    }
  </section>`
}

function roomSection(
  room: EstimateRoom,
  printed: PrintedEstimate,
  { isFirst, closing }: { isFirst: boolean; closing: Markup | false },
): Markup {
  // A room without a chosen picture has no entry in `pictures`, and its figure is left out.
  const { estimate, audience, pictures, photosOf } = printed
  const picture = pictures[room.id]
  const photos = photosOf?.(room.id) ?? []
  // The workshop's drawing is made in `roomFacts` from the canvas instead.
  const plan = audience === 'client' ? clientPlan(room.measurement) : null
  // `??` keeps a client's plan with 0 lines above at 0; only a missing plan is counted as 10.
  const planLines = plan?.linesAbove ?? WORKSHOP_PLAN
  // For the workshop, a room with one line of work takes 1 + 10 = 11 lines and stays together; a
  // photo makes it 19, and it may be split.
  const lines = textLines(room.items) + (picture || photos.length > 0 ? PICTURE : 0) + planLines
  // `filter(Boolean)` below drops the entries that do not apply before they are joined into class
  // names.
  const layout = [isFirst && 'first', planLines > 0 && 'with-large-plan', togetherIf(lines)]
  return html`<section class="room ${layout.filter(Boolean).join(' ')}">
    ${roomFacts(room, printed, plan?.drawings)}
    ${
      picture &&
      html`<figure class="future">
        <img src="${picture}" alt="Будущий потолок помещения «${room.name}»" />
        <figcaption>Примерный вид нового потолка</figcaption>
      </figure>`
    }
    ${
      photos.length > 0 &&
      html`<div class="photos">
      ${photos.map((address) => html`<img src="${address}" alt="Фото помещения «${room.name}»" />`)}
    </div>`
    }
    ${
      audience === 'workshop'
        ? worksToDo(room.items)
        : worksTable(room.items, estimate, [roomSum(room, estimate), closing])
    }
  </section>`
}

/** What the room is called and how it was measured. */
function roomFacts(
  room: EstimateRoom,
  { audience, estimate, choiceOf }: PrintedEstimate,
  plan?: Markup,
): Markup {
  const { measurement, ceilingSelection } = room
  const { calculated } = measurement
  // A new room begins with a ready contour. Without this check its plan, area and cutting sizes
  // would be printed as if somebody had measured them.
  const isMeasured = !hasStartSizes(room)
  const isForWorkshop = audience === 'workshop'
  // Asked for the workshop alone, so the client's sheet does not mention the choice made in 3D.
  // The choice also goes into `canvasOf`.
  const choice = isForWorkshop ? choiceOf?.(room.id) : undefined
  const canvas = isForWorkshop && canvasOf(room, choice)
  const heights = isForWorkshop && ceilingHeights(room)
  const wishes = isForWorkshop && room.production && canvasWishes(room.production, measurement)
  // Matched by id, not by position. A room without a result simply has no discount warning.
  const result = estimate.summary.roomResults.find(({ id }) => id === room.id)
  // Areas are kept in square millimetres and perimeters in millimetres: 12,000,000 becomes 12 m²
  // and 14,000 becomes 14 m. Where there is a canvas, warnings about its shape take the place of
  // the one about the discount.
  return html`<div class="about">
    <h2>${room.name}</h2>
    <div class="plan">
      ${isMeasured && (canvas ? canvasPlan(canvas) : plan)}
      <dl>
        ${
          isMeasured &&
          calculated &&
          html`<dt>Площадь</dt>
          <dd>${decimals.format(calculated.areaMm2 / 1e6)}${NBSP}м²</dd>
          <dt>Периметр</dt>
          <dd>${decimals.format(calculated.perimeterMm / 1000)}${NBSP}м</dd>`
        }
        ${
          heights &&
          html`<dt>Высота</dt>
          <dd>${heights}</dd>`
        }
        ${
          isForWorkshop &&
          isMeasured &&
          html`<dt>План</dt>
          <dd>вид сверху</dd>`
        }
        ${
          ceilingSelection &&
          html`<dt>Потолок</dt>
          <dd>${ceilingSelection}</dd>`
        }
      </dl>
    </div>
    ${choice && clientChoice(choice)}
    ${isForWorkshop && measurersNotes(room.notes)}
    ${wishes && html`<p>Для цеха: ${wishes}</p>`}
    ${
      canvas &&
      isMeasured &&
      calculated &&
      html`<dl class="sizes">
      ${cuttingSizes(canvas.measurement, canvas.levels).map(
        ([title, sizes]) =>
          html`<dt>${title}</dt>
            <dd>${sizes}</dd>`,
      )}
    </dl>`
    }
    ${[
      ...measurementWarnings(room),
      ...(canvas ? [...shapeWarnings(room), ...canvasWarnings(canvas)] : sumWarnings(result)),
    ].map((text) => html`<p class="warning">${text}</p>`)}
  </div>`
}

/** A discount with an error is left out of the total. */
const sumWarnings = (result: RoomResult | undefined): string[] =>
  result?.discountError ? [result.discountError] : []

/**
 * Gives the reasons not to rely on the sizes, in the order in which they are printed.
 */
function measurementWarnings(room: EstimateRoom): string[] {
  // Returns at once: for a room with no sizes entered, the remarks about confirmation and contour
  // would only repeat that.
  if (isUnmeasuredRoom(room)) return ['Размеры ещё не введены.']
  const { measurement, dimensionsConfirmed } = room
  const warnings: string[] = []
  if (!dimensionsConfirmed) warnings.push('Размеры помещения ещё не подтверждены.')
  // The contour's own error goes before that of the cutouts, and the general sentence serves when
  // neither is given. An unconfirmed room with a bad contour gets both warnings.
  if (!measurementIsValid(measurement))
    warnings.push(
      measurement.validationError ?? measurement.cutoutsError ?? 'Контур помещения некорректен.',
    )
  return warnings
}
