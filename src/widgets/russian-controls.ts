// Dialogs whose texts are Russian whatever the system's language: the calendar of a date field, and the
// reason why the camera is needed. One is open in a window at a time.

import {
  addDays,
  calendarCaption,
  calendarMonth,
  calendarValue,
  localDate,
  parseCalendarDate,
} from './calendar-dates.ts'
import { $, el } from './dom.ts'
import { isOnBackdrop, openDialog } from './layer.ts'
import { setText } from './parts.ts'

export {
  calendarCaption,
  calendarMonth,
  calendarValue,
  parseCalendarDate,
} from './calendar-dates.ts'

const HEADING_ID = 'russian-control-heading'
const WEEKDAYS = ['Пн', 'Вт', 'Ср', 'Чт', 'Пт', 'Сб', 'Вс']
const FIRST_MONTH = '0001-01'
const LAST_MONTH = '9999-12'
const DAYS_BY_KEY: Record<string, number> = {
  ArrowLeft: -1,
  ArrowRight: 1,
  ArrowUp: -7,
  ArrowDown: 7,
}

const monthAndYear = new Intl.DateTimeFormat('ru-RU', { month: 'long', year: 'numeric' })

// ---- The dialog ----

/** Fills the dialog and shows it; the answer is null when it ended without a choice. */
function askInDialog<Value>(
  doc: Document,
  title: string,
  fill: (finish: (value: Value | null) => void) => Node[],
): Promise<Value | null> {
  const view = doc.defaultView ?? window
  // A dialog still open in this window answers null to whoever waits for it, before the new one
  // takes its place.
  view.KORVANT_RUSSIAN_CONTROL?.close()
  return new Promise((resolve) => {
    const finish = (value: Value | null) => {
      // Only a dialog that is in the document can answer, so a call after it was taken out does
      // nothing.
      if (!dialog.isConnected) return
      // Removes only its own control, not that of another dialog.
      if (view.KORVANT_RUSSIAN_CONTROL === control) delete view.KORVANT_RUSSIAN_CONTROL
      closeDialog()
      resolve(value)
    }
    const control = {
      close(): true {
        finish(null)
        return true
      },
    }
    // `fill` runs while the dialog is being built, so it may only hand `finish` on to handlers.
    // Called at once, `finish` would reach `dialog` before it has a value and throw.
    const dialog = el(
      'dialog',
      {
        className: 'ui-dialog russian-control-dialog',
        lang: 'ru',
        attrs: { 'aria-labelledby': HEADING_ID },
      },
      el('h2', { id: HEADING_ID }, title),
      ...fill(finish),
    )
    dialog.addEventListener('click', (event) => {
      if (isOnBackdrop(dialog, event)) finish(null)
    })
    view.KORVANT_RUSSIAN_CONTROL = control
    const closeDialog = openDialog(dialog, control.close, doc)
  })
}

function actionButton(textContent: string, act: () => void, isPrimary = false) {
  const className = `ui-btn ui-btn--${isPrimary ? 'primary' : 'secondary'}`
  const button = el('button', { type: 'button', className, textContent })
  button.addEventListener('click', act)
  return button
}

const row = (...children: Node[]) => el('div', { className: 'russian-control-row' }, ...children)

export async function explainCamera(doc: Document = document): Promise<boolean> {
  const isAgreed = await askInDialog<boolean>(doc, 'Зачем нужна камера', (finish) => [
    el(
      'p',
      {},
      'Камера нужна, чтобы снять помещение и добавить фото к замеру. Снимки попадут в фото выбранного помещения. Разрешение можно изменить в настройках приложения.',
    ),
    row(
      actionButton('Не сейчас', () => finish(false)),
      actionButton('Продолжить', () => finish(true), true),
    ),
  ])
  // A dialog closed without a button answers null, which counts as a refusal.
  return isAgreed === true
}

// ---- The date field ----

interface DatePickerOptions {
  /** Holds the date's text; it is hidden. */
  input: HTMLInputElement
  /** Shows the date and opens the calendar. */
  trigger: HTMLButtonElement
  now?: () => Date
}

/** Call `refresh` after the field's value was set by a script, which raises no event. */
export function mountRussianDatePicker({
  input,
  trigger,
  now = () => new Date(),
}: DatePickerOptions): { refresh(): void } {
  const refresh = () => {
    const caption = calendarCaption(input.value)
    trigger.textContent = caption
    trigger.ariaLabel = `Дата замера: ${input.value ? caption : 'не указана'}`
  }
  const choose = async () => {
    // `now` is asked at each opening, so a page left open overnight offers the new day.
    const date = await chooseDate(trigger.ownerDocument, input.value, calendarValue(now()))
    // Null leaves the field as it was, while an empty text is an answer and clears it. The date
    // that is already there raises no events.
    if (date !== null && date !== input.value) {
      input.value = date
      // Both events bubble, as those of a user's own input do, so listeners higher up the page
      // hear of the choice.
      for (const type of ['input', 'change'])
        input.dispatchEvent(new Event(type, { bubbles: true }))
    }
    refresh()
  }
  input.hidden = true
  trigger.ariaHasPopup = 'dialog'
  trigger.onclick = () => void choose()
  for (const type of ['input', 'change']) input.addEventListener(type, refresh)
  refresh()
  return { refresh }
}

/** Answers the chosen date, an empty text for none, or null when nothing was chosen. */
function chooseDate(doc: Document, value: string, today: string): Promise<string | null> {
  const tomorrow = calendarValue(addDays(parseCalendarDate(today) as Date, 1))
  return askInDialog<string>(doc, 'Дата замера', (finish) => [
    row(
      actionButton('Сегодня', () => finish(today)),
      actionButton('Завтра', () => finish(tomorrow)),
    ),
    ...calendarElements({ value, today, choose: finish }),
    row(
      actionButton('Убрать дату', () => finish('')),
      actionButton('Отмена', () => finish(null)),
    ),
  ])
}

// ---- The calendar ----

interface CalendarOptions {
  value: string
  today: string
  choose(date: string): void
}

function calendarElements(options: CalendarOptions): HTMLElement[] {
  // The day whose month is shown and which the Tab key reaches. It must parse, as `draw` and
  // `turn` do not check it: an empty or unreadable value gives way to today, and later changes go
  // through `show`.
  let focused = parseCalendarDate(options.value) ? options.value : options.today
  const title = el('strong', { ariaLive: 'polite' })
  const previous = actionButton('‹', () => turn(-1))
  const next = actionButton('›', () => turn(1))
  previous.ariaLabel = 'Предыдущий месяц'
  next.ariaLabel = 'Следующий месяц'
  const weekdays = el(
    'div',
    { className: 'russian-calendar-weekdays', ariaHidden: 'true' },
    ...WEEKDAYS.map((day) => el('span', {}, day)),
  )
  const grid = el('div', {
    className: 'russian-calendar-grid',
    role: 'group',
    ariaLabel: 'Дни месяца',
  })

  function draw() {
    const text = monthAndYear.format(parseCalendarDate(focused) as Date)
    // Russian months come in lower case, so `март 2025 г.` becomes `Март 2025 г.` as a heading.
    setText(title, text.charAt(0).toLocaleUpperCase('ru-RU') + text.slice(1))
    // A date's text begins with its year and month, so the buttons are off in the first and the
    // last month.
    previous.disabled = focused.startsWith(FIRST_MONTH)
    next.disabled = focused.startsWith(LAST_MONTH)
    // Every cell is made anew, so a day that had the focus loses it: the key handler has to focus
    // the new cell.
    grid.replaceChildren(...calendarMonth(focused).map((date) => dayCell(date, focused, options)))
  }

  /** The day that the arrow keys start from lies in the shown month. */
  function show(date: Date): boolean {
    // A day whose text cannot be read back is refused: the grid stays as it is, and the caller
    // learns not to move the focus.
    if (!parseCalendarDate(calendarValue(date))) return false
    focused = calendarValue(date)
    draw()
    return true
  }

  function turn(months: number) {
    const date = parseCalendarDate(focused) as Date
    // Goes to the 1st whichever day was focused, since 31 January has no counterpart in February.
    // The field's value stays until a day is pressed.
    show(localDate(date.getFullYear(), date.getMonth() + months, 1))
  }

  grid.addEventListener('keydown', (event) => {
    // Counts from the cell that has the focus, not from `focused`. Other keys keep their usual
    // effect.
    const days = DAYS_BY_KEY[event.key]
    const { date } = (event.target as HTMLElement).dataset
    if (!days || !date) return
    // Stops the arrows from scrolling, even where `show` then refuses the day.
    event.preventDefault()
    // ArrowDown on 31 January adds 7 and gives 7 February: `show` must draw February first, or
    // there may be no such cell to focus.
    if (show(addDays(parseCalendarDate(date) as Date, days)))
      $(`[data-date="${focused}"]`, grid)?.focus()
  })
  draw()
  const months = el('div', { className: 'russian-calendar-months' }, previous, title, next)
  return [months, weekdays, grid]
}

function dayCell(date: string, focused: string, { value, today, choose }: CalendarOptions) {
  const day = parseCalendarDate(date)
  // An entry that is no date still takes a cell, so the days after it keep their places.
  if (!day) return el('span')
  const cell = actionButton(String(day.getDate()), () => choose(date))
  cell.classList.add('russian-calendar-day')
  cell.classList.toggle('is-outside', date.slice(0, 7) !== focused.slice(0, 7))
  cell.dataset.date = date
  cell.ariaLabel = calendarCaption(date)
  // The field's value is pressed, today is current and `focused` has the tab stop: these may be
  // three different days.
  cell.ariaPressed = String(date === value)
  if (date === today) cell.ariaCurrent = 'date'
  // Tab stops at one day only; the arrow keys lead to the others.
  cell.tabIndex = date === focused ? 0 : -1
  cell.autofocus = date === focused // The dialog opens with the focus on this day.
  return cell
}
