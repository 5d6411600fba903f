// One opening of the price screen. It starts from the service's record, and edits never outlive it.

import { USUAL_CURRENCY } from '../../core/estimate-calculation/index.ts'
import { PRICE_LIST_LIMITS } from '../../core/price-list.ts'
import type { CeilingSolution } from '../../data/data-source/contract.ts'
import { type CompanyScreenOptions, enableForm } from '../company-common.ts'
import { type CompanyScreen, createCompanyScreen } from '../company-navigation/index.ts'
import { createRecordSaver } from '../company-save.ts'
import { el, wrapField } from '../dom.ts'
import { messageOf } from '../failures.ts'
import { type CatalogFile, fileBase64, fileFormat } from './files.ts'
import { drawPriceForm, type PriceForm } from './form.ts'
import {
  bodyOf,
  type CompanyPrices,
  dropAllPrices,
  isStoredAsSent,
  newSolution,
  newWork,
  overRevisionsOf,
  readPrices,
  type Section,
} from './record.ts'
import { searchText } from './rows.ts'

/**
 * Also the base of the export and import addresses.
 */
const PATH = '/api/company/prices'

const TEXT = {
  hint: 'Цены подставляются в новые строки сметы. Уже сохранённые строки остаются без изменений.',
  personalHint:
    'Можно изменить свои цены. «Обновить цены» заменит их ценами компании. Сохранённые сметы не изменятся.',
  nothingFound: 'По этому запросу ничего не найдено.',
  saved: 'Цены сохранены.',
  notSaved: 'Не удалось сохранить цены. Попробуйте ещё раз.',
  taken: 'Цены обновлены из прайса компании.',
  savedButStale:
    'Цены сохранены на сервере. Обновите данные компании, чтобы обновить прайс на устройстве.',
  leave: 'Цены не сохранены. Выйти без сохранения?',
  takeCompanyPrices: 'Заменить все мои цены актуальными ценами компании?',
  changeCurrency:
    'Сменить валюту? Цены компании и личные цены сотрудников будут очищены. Введите новые цены вручную; пересчёта по курсу нет. Старые сметы сохранят свою валюту и цены.',
  tooManyWorks: `В разделе допускается до ${PRICE_LIST_LIMITS.works} работ.`,
  tooManySolutions: `Допускается до ${PRICE_LIST_LIMITS.solutions} решений.`,
  lastSolution: 'В каталоге должно остаться хотя бы одно решение.',
  deleteWork: (name: string) => `Удалить «${name}» из каталога? Старые сметы не изменятся.`,
  deleteSolution: (name: string) =>
    `Удалить «${name}»? Выпущенные документы сохранят прежнее решение.`,
  exportUnsaved: 'Сначала сохраните изменения: выгружается сохранённый каталог.',
  exported: 'Каталог выгружен.',
  bigFile: 'Файл должен быть не больше 512 КБ.',
  replaceCatalog: ({ catalog, solutions = [], currency }: CompanyPrices) =>
    `Заменить каталог содержимым файла: ${catalog.roomItems.length + catalog.commonItems.length} работ, ${solutions.length} решений, ${currency}? Данные попадут компании только после «Сохранить цены».`,
  otherCurrency: 'Валюта другая: личные цены сотрудников будут очищены.',
  imported: 'Файл проверен. Проверьте каталог ниже и сохраните изменения.',
}

interface PriceScreenOptions {
  title: string
  request: CompanyScreenOptions['request']
  onSaved(saved: CompanyPrices): Promise<unknown>
  saveFile(file: CatalogFile): Promise<unknown>
  /**
   * True while the person signed in has the same id and role as when the screen was opened.
   */
  isSameAccount(): boolean
  isLatest(): boolean
}

/**
 * Returns the screen before the prices have arrived; the caller shows it, and the form fills once
 * the request answers. isLatest compares with the value returned here, so it must not be called
 * during creation: the caller's constant has no value yet and reading it would throw.
 */
export function createPriceScreen(options: PriceScreenOptions): CompanyScreen {
  const { request, onSaved, saveFile, isSameAccount, isLatest } = options
  const screen = createCompanyScreen(options.title)
  const hint = el('p', { className: 'hint' }, TEXT.hint)
  const search = el('input', { type: 'search', placeholder: 'Название работы' })
  const notFound = el('p', { className: 'hint', hidden: true }, TEXT.nothingFound)
  const form = el('form', { className: 'company-prices' })
  const status = el('p', { className: 'hint', role: 'status' })
  const save = createRecordSaver({
    path: PATH,
    request,
    says: isStoredAsSent,
    // A PUT says what the record should hold afterwards. After a DELETE, isStoredAsSent has
    // nothing but the raised personalRevision to go by.
    isProvable: ({ method }) => method === 'PUT',
    over: overRevisionsOf,
    notSaved: TEXT.notSaved,
  })
  // Null until the first load. Rows edit this very object in place, and a save sends it as it then
  // stands.
  let record: CompanyPrices | null = null
  /** The currency of the stored record, whatever has been chosen here since. */
  let storedCurrency = USUAL_CURRENCY
  // Decides whether the save bar shows, whether an export may start and whether leaving needs a
  // question.
  let unsaved = false
  let busy = false

  // Answers arrive late: by then a newer screen may have taken over, this one may be closed, or
  // someone else may have signed in. In those cases nothing is to be shown or asked here.
  const isVisible = () => isLatest() && screen.isConnected && !screen.hidden && isSameAccount()
  const say = (text: string) => {
    if (isVisible()) status.textContent = text
  }

  // The status is cleared at the first edit after a saved state, not at later ones, so the reason
  // for a failed save stays readable while the user corrects the form. The save bar is looked up
  // anew because a drawing replaces it.
  function setUnsaved(value: boolean) {
    if (value && !unsaved) say('') // "Saved" is not true of what is typed now.
    unsaved = value
    const saveBar = form.querySelector<HTMLElement>('.company-save-bar')
    if (saveBar) saveBar.hidden = !value
  }

  // Hides rows instead of removing them, so their edits and validity stay part of the form.
  // Solutions lie outside the price groups and are not searched. An empty query is contained in
  // any name, so it shows the rows again.
  function filter() {
    const query = searchText(search.value.trim())
    let found = false
    for (const group of form.querySelectorAll<HTMLElement>('[data-price-group]')) {
      let shown = false
      for (const row of group.querySelectorAll<HTMLElement>('[data-price-row]')) {
        row.hidden = !row.dataset.priceRow?.includes(query)
        shown ||= !row.hidden
      }
      // A group without works is hidden even when nothing is searched for.
      group.hidden = !shown
      found ||= shown
    }
    // An empty price list with no query is not a failed search, so the note stays away.
    notFound.hidden = !query || found
  }

  // For records that the service holds. An import goes past this, so storedCurrency keeps telling
  // what is on the server.
  function showStored(stored: CompanyPrices) {
    record = stored
    storedCurrency = stored.currency ?? USUAL_CURRENCY
    draw()
  }

  // The steps after drawPriceForm repair what new controls have lost: the save bar's visibility,
  // the disabled state during an exchange, and the filter.
  function draw() {
    if (!record) return
    hint.textContent = record.personal ? TEXT.personalHint : TEXT.hint
    drawPriceForm(form, record, actions)
    setUnsaved(unsaved)
    enableForm(form, !busy)
    filter()
  }

  /** For edits that other fields of the form have to follow. */
  function restructure() {
    setUnsaved(true)
    draw()
  }

  /** One save or import at a time: a save's answer would take away what an import has just brought. */
  async function exchange(task: (sent: CompanyPrices) => Promise<void>) {
    // Set before the first await, so a second tap finds it and does nothing.
    if (!record || busy) return
    busy = true
    enableForm(form, false)
    try {
      await task(record)
    } catch (error) {
      // The record and the unsaved mark are left as they are, so the user can try again.
      say(messageOf(error))
    } finally {
      busy = false
      // Also reaches controls that the task has drawn meanwhile: those were disabled, as busy was
      // still true.
      enableForm(form, true)
    }
  }

  const send = (method: 'PUT' | 'DELETE', message: string) =>
    exchange(async (sent) => {
      const answer = await save(method, bodyOf(sent))
      // After a PUT, fields missing from the answer are filled from what was sent. After a DELETE
      // the sent prices are out of date, so the answer has to bring the price list itself, or
      // readPrices throws.
      const saved = readPrices(answer, method === 'PUT' ? sent : undefined)
      // Comes before showStored, whose drawing passes the mark on to the new save bar. It is also
      // done for a screen that is no longer visible.
      setUnsaved(false)
      if (isVisible()) {
        showStored(saved)
        say(message)
      }
      // Runs even when the screen has been left, but not for another account. A failure here
      // doesn't undo the save, so it gets a message of its own instead of reaching the catch in
      // exchange.
      if (isSameAccount()) await onSaved(saved).catch(() => say(TEXT.savedButStale))
    })

  async function exportFile(format: string) {
    if (unsaved) return say(TEXT.exportUnsaved)
    try {
      const file = await request<CatalogFile>(`${PATH}/export?format=${format}`)
      // A file that arrives after the screen was left is dropped.
      if (!isVisible()) return
      await saveFile(file)
      say(TEXT.exported)
    } catch (error) {
      say(messageOf(error))
    }
  }

  async function importFile(file: File) {
    if (file.size > PRICE_LIST_LIMITS.fileBytes) return say(TEXT.bigFile)
    await exchange(async (known) => {
      // The format comes from the name alone: "Prices.XLSX" gives "xlsx".
      const body = { base64: await fileBase64(file), format: fileFormat(file.name) }
      const preview = readPrices(
        await request<CompanyPrices>(`${PATH}/import`, { method: 'POST', body }),
      )
      // Compared with the stored currency, not with the one chosen in the form. If A is stored, B
      // chosen but not saved, and the file is in B, the warning still comes. A preview without a
      // currency counts as no change.
      const isOther = (preview.currency ?? storedCurrency) !== storedCurrency
      const question = TEXT.replaceCatalog(preview) + (isOther ? ` ${TEXT.otherCurrency}` : '')
      // Up to here the record is untouched, so a refusal or a closed screen leaves the form as it
      // was.
      if (!isVisible() || !confirm(question)) return
      // Copied into the existing object, which is the one record points to. Fields that the
      // preview lacks keep their values.
      Object.assign(known, preview)
      restructure()
      // Said after restructure, because the first unsaved change clears the status.
      say(TEXT.imported)
    })
  }

  // draw reads this constant, so nothing may be drawn before creation has come this far.
  const actions: PriceForm = {
    onEdit: () => setUnsaved(true),
    addWork(section: Section) {
      const works = record?.catalog[section]
      if (!works) return
      // The limit counts for each section by itself.
      if (works.length >= PRICE_LIST_LIMITS.works) return say(TEXT.tooManyWorks)
      const work = newWork(section)
      works.push(work)
      // Cleared before the drawing, whose filter would otherwise hide the new row.
      search.value = ''
      restructure()
      askForName(work)
    },
    deleteWork(section, work) {
      const works = record?.catalog[section]
      if (!works || !confirm(TEXT.deleteWork(work.label))) return
      // Found by identity, so the row must hold the section's present entry. Replacing entries
      // therefore calls for a redraw, as after dropAllPrices.
      works.splice(works.indexOf(work), 1)
      restructure()
    },
    addSolution() {
      if (!record) return
      record.solutions ??= []
      if (record.solutions.length >= PRICE_LIST_LIMITS.solutions) return say(TEXT.tooManySolutions)
      const solution = newSolution()
      record.solutions.push(solution)
      restructure()
      askForName(solution)
    },
    deleteSolution(solution: CeilingSolution) {
      const solutions = record?.solutions ?? []
      if (solutions.length <= 1) return say(TEXT.lastSolution)
      if (!confirm(TEXT.deleteSolution(solution.name))) return
      solutions.splice(solutions.indexOf(solution), 1)
      restructure()
    },
    changeCurrency(currency) {
      // Choosing the currency already in force changes nothing and needs no question; true leaves
      // the select as it is.
      if (!record || currency === (record.currency ?? USUAL_CURRENCY)) return true
      if (!confirm(TEXT.changeCurrency)) return false
      record.currency = currency
      // Nothing converts the amounts: a price of 500 would otherwise stand as 500 in the new
      // currency.
      dropAllPrices(record)
      restructure()
      return true
    },
    takeCompanyPrices() {
      // The record that comes back replaces the whole form, unsaved edits included.
      if (confirm(TEXT.takeCompanyPrices)) void send('DELETE', TEXT.taken)
    },
    exportFile: (format) => void exportFile(format),
    importFile: (file) => void importFile(file),
  }

  search.addEventListener('input', filter)
  // The browser sends this event once the fields have passed its checks, so a refused price or an
  // empty name doesn't reach the save.
  form.addEventListener('submit', (event) => {
    event.preventDefault()
    void send('PUT', TEXT.saved)
  })
  // Invalid events don't bubble, so the form has to listen in the capture phase.
  form.addEventListener('invalid', (event) => uncover(event.target as HTMLElement), true)
  screen.addEventListener('cancel', (event) => {
    if (unsaved && !confirm(TEXT.leave)) event.preventDefault()
  })

  /** The browser points at a faulty field only where it can be seen. */
  function uncover(field: HTMLElement) {
    // The field may sit in a row that the search has hidden. Setting the value by code fires no
    // input event, so filter is called by hand.
    if (search.value) {
      search.value = ''
      filter()
    }
    const details = field.closest('details')
    if (details) details.open = true
  }

  /** A new entry stands far down the list, where nobody would look for it. */
  function askForName({ id }: { id: string }) {
    // The price input is not required, so the first required input of an entry is its name, for a
    // work as for a solution. The row exists only after restructure has drawn it.
    const name = form.querySelector<HTMLInputElement>(`[data-entry="${id}"] input[required]`)
    if (!name) return
    // Comes before focus, since a field inside closed details can't take it.
    uncover(name)
    name.focus()
    name.select()
  }

  screen.append(
    el('h2', {}, options.title),
    hint,
    wrapField('Поиск по прайсу', search),
    notFound,
    form,
    status,
  )
  // If loading fails, record stays null: the form remains empty, and a save or an import does
  // nothing.
  request<CompanyPrices>(PATH)
    .then((loaded) => {
      if (isVisible()) showStored(readPrices(loaded))
    })
    .catch((error) => say(messageOf(error)))
  return screen
}
