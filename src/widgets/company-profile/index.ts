// The company's own details: name, contacts and logo, which clients see on estimates and versions.

import { blobToDataUrl } from '../../data/base64.ts'
import type { CompanyProfile } from '../../data/data-source/contract.ts'
import { type CompanyScreenOptions, enableForm, openOnTap } from '../company-common.ts'
import { accountRow, type CompanyScreen, createCompanyScreen } from '../company-navigation/index.ts'
import { createRecordSaver, isSame } from '../company-save.ts'
import { el, wrapField } from '../dom.ts'
import { messageOf } from '../failures.ts'
import { mountCompanyTeam } from './team.ts'

interface CompanyCabinetOptions extends CompanyScreenOptions {
  /** Awaited with the stored profile after each save. */
  onSaved?(profile: CompanyProfile): Promise<unknown>
}

const PATH = '/api/company/profile'
/**
 * Applies to the file itself, not to the longer data URL made from it.
 */
const MAX_LOGO_BYTES = 300_000
/**
 * Used twice: as the picker's filter, which is a mere hint to the browser, and for the check in
 * chooseLogo.
 */
const LOGO_TYPES = ['image/png', 'image/jpeg', 'image/webp']

const TEXT = {
  row: 'Компания',
  rowHint: 'Реквизиты, логотип и контакты для клиента',
  cabinet: 'Кабинет компании',
  details: 'Реквизиты компании',
  intro:
    'Название, логотип и контакты появятся в следующих версиях для клиента и PDF. Уже выпущенные версии сохраняют прежние реквизиты.',
  name: 'Название компании',
  contacts: 'Контакты для клиента',
  logoRule: 'Логотип: PNG, JPEG или WebP до 300 КБ',
  logo: 'Логотип компании',
  upload: 'Загрузить логотип',
  removeLogo: 'Убрать логотип',
  noLogo: 'Логотип не выбран.',
  hasLogo: 'Логотип выбран.',
  badLogo: 'Выберите PNG, JPEG или WebP до 300 КБ.',
  unreadableLogo: 'Не удалось прочитать логотип.',
  save: 'Сохранить реквизиты',
  saved: 'Реквизиты сохранены. Они появятся в следующей версии для клиента.',
  notSaved: 'Не удалось сохранить реквизиты. Попробуйте ещё раз.',
  savedButStale:
    'Реквизиты сохранены на сервере. Обновите данные компании, чтобы обновить их на устройстве.',
  leave: 'Реквизиты ещё не сохранены. Закрыть без сохранения?',
}

/**
 * Adds the row and mounts the team part beside it. The returned refresh is for changes of the
 * signed-in account; close shuts both parts and then brings the rows up to date.
 */
export function mountCompanyCabinet(options: CompanyCabinetOptions) {
  const { parent, profile, beforeOpen = async () => true } = options
  const row = el('button', { type: 'button' })
  accountRow(row, TEXT.row, TEXT.rowHint)
  parent.append(row)
  const team = mountCompanyTeam(options)
  let screen: CompanyScreen | undefined
  // Asks profile anew at each call, as the account may change while the page is open.
  const isOwner = () => profile()?.role === 'owner'

  function refresh() {
    team.refresh()
    row.hidden = !isOwner()
    // Someone who is no longer the owner must not keep the open form.
    if (row.hidden) screen?.close()
  }

  openOnTap(row, async () => {
    // The role is asked again after the wait, because the account may have changed while
    // beforeOpen was running.
    if (!isOwner() || !(await beforeOpen()) || !isOwner()) return
    // Each opening gets a new screen with a fresh load; nothing typed in the former one is carried
    // over.
    screen?.remove()
    screen = createProfileScreen(options)
    screen.show()
  })
  refresh()
  return {
    refresh,
    close() {
      team.close()
      screen?.close()
      refresh()
    },
  }
}

/**
 * The form starts disabled and is filled by load. From then on, edits live in the fields and in
 * pendingLogo, save sends them, and take puts the stored result back into the form.
 */
function createProfileScreen({ request, onSaved = async () => {} }: CompanyCabinetOptions) {
  const screen = createCompanyScreen(TEXT.row)
  screen.ariaLabel = TEXT.cabinet
  const { form, fields, showLogo } = createForm()
  const status = el('p', { className: 'hint', role: 'status' })
  const store = createRecordSaver<StoredProfile, SentProfile>({
    path: PATH,
    request,
    // Reads stored at the time of the call. It is still the profile from before the save, since
    // take runs after the saver has answered.
    says: (answer, sent) => isStoredAsSent(answer, sent, stored?.logoDataUrl),
    // Of a new logo it can be seen that the stored one has changed, not that it is this picture. A
    // removed or untouched logo leaves no such doubt.
    isProvable: ({ body }) => !body.logoDataUrl,
    // Keeps what the user wrote and takes the service's present revision, if it tells one.
    over: ({ profile }, body) => ({ ...body, revision: profile.revision ?? body.revision }),
    notSaved: TEXT.notSaved,
  })
  /** Null until the service has told it. */
  let stored: CompanyProfile | null = null
  /** Undefined: the stored logo stays; an empty text takes it away. */
  let pendingLogo: string | undefined
  let unsaved = false
  // While a file is being read, pendingLogo is not yet the chosen one, so a save has to wait.
  let readingLogo = false

  const say = (text: string) => {
    status.textContent = text
  }

  // Overwrites whatever is in the fields, so it belongs after a load or a finished save. Setting
  // values by code fires no input event, so the form counts as unsaved only after the next edit.
  function take(profile: CompanyProfile) {
    stored = profile
    fields.name.value = profile.companyName
    fields.contacts.value = profile.contacts
    showLogo(profile.logoDataUrl)
    pendingLogo = undefined
    unsaved = false
  }

  async function load() {
    enableForm(form, false)
    try {
      take(readProfile((await request<StoredProfile>(PATH)).profile))
      // Not reached after a failed load: the form stays disabled, because there is no stored
      // profile to build a save on.
      enableForm(form, true)
    } catch (error) {
      say(messageOf(error))
    }
  }

  function noteEdit() {
    if (!unsaved) say('') // "Saved" is not true of what is typed now.
    unsaved = true
  }

  // Takes a data URL for a new logo or an empty text for removal. The choice is kept in
  // pendingLogo and reaches the service with the next save.
  function changeLogo(dataUrl: string) {
    pendingLogo = dataUrl
    noteEdit()
    // The refusal of an earlier file is out of date now; the reason why a save was refused is not.
    if ([TEXT.badLogo, TEXT.unreadableLogo].includes(status.textContent ?? '')) say('')
    showLogo(dataUrl)
  }

  async function chooseLogo() {
    const file = fields.file.files?.[0]
    if (!file) return
    // A refused file changes neither pendingLogo nor the preview, so an earlier choice stays in
    // force.
    if (file.size > MAX_LOGO_BYTES || !LOGO_TYPES.includes(file.type)) {
      fields.file.value = ''
      say(TEXT.badLogo)
      return
    }
    readingLogo = true
    // The text fields stay usable during the reading; just the controls that depend on the logo
    // are held.
    for (const button of [fields.upload, fields.removeLogo, fields.save]) button.disabled = true
    try {
      changeLogo(await blobToDataUrl(file))
    } catch {
      say(TEXT.unreadableLogo)
    }
    // Reached after success and failure alike, since the catch above ends the error there.
    readingLogo = false
    fields.upload.disabled = false
    fields.removeLogo.disabled = false
    fields.save.disabled = stored === null
  }

  async function save() {
    // Without a stored profile there is no revision to send and nothing to merge the answer into.
    if (readingLogo || stored === null) return
    // The fields must not change until the answer is in, because take will overwrite them.
    enableForm(form, false)
    try {
      // The logo is put in only after a choice. The test is against undefined, not for truth: an
      // empty text has to be sent, as it removes the logo, while a missing field keeps the stored
      // one.
      const sent = {
        revision: stored.revision ?? 0,
        companyName: fields.name.value,
        contacts: fields.contacts.value,
        ...(pendingLogo !== undefined && { logoDataUrl: pendingLogo }),
      }
      // If this rejects, the fields, pendingLogo and the unsaved mark stay for another try. In the
      // merge below, the answer's fields win over the sent ones, and those over the formerly
      // stored.
      const answer = await store('PUT', sent)
      // What the service has been told, it need not repeat.
      const profile = readProfile({ ...stored, ...sent, ...answer.profile })
      // Done before onSaved, so a failure there leaves the form already marked as saved.
      take(profile)
      // The profile is stored now, whatever becomes of the page's own copy.
      say(
        await onSaved(profile).then(
          () => TEXT.saved,
          () => TEXT.savedButStale,
        ),
      )
    } catch (error) {
      say(messageOf(error))
    } finally {
      enableForm(form, true)
    }
  }

  // Input events bubble, so one listener on the form covers the name and the contacts.
  form.addEventListener('input', noteEdit)
  form.addEventListener('submit', (event) => {
    event.preventDefault()
    void save()
  })
  // The file input is hidden; this button opens its picker.
  fields.upload.addEventListener('click', () => {
    if (readingLogo) return
    fields.file.value = '' // The same file may be chosen again.
    fields.file.click()
  })
  fields.file.addEventListener('change', () => void chooseLogo())
  fields.removeLogo.addEventListener('click', () => {
    // Otherwise the picker would still hold the file whose logo has just been taken away.
    fields.file.value = ''
    changeLogo('')
  })
  // The question comes only while something is unsaved; a refusal prevents the event's default
  // action.
  screen.addEventListener('cancel', (event) => {
    if (unsaved && !confirm(TEXT.leave)) event.preventDefault()
  })

  screen.append(
    el('h2', {}, TEXT.row),
    el('h3', {}, TEXT.details),
    el('p', { className: 'hint' }, TEXT.intro),
    form,
    status,
  )
  // Not awaited: load reports its own failure in the status line.
  void load()
  return screen
}

interface StoredProfile {
  /**
   * Fields may be missing here, so readProfile fills them before use.
   */
  profile: Partial<CompanyProfile>
}

/** The service may leave out what the company has not told yet. */
const readProfile = (profile: StoredProfile['profile']): CompanyProfile => ({
  ...profile,
  companyName: profile.companyName ?? '',
  contacts: profile.contacts ?? '',
  logoDataUrl: profile.logoDataUrl ?? '',
})

interface SentProfile {
  /**
   * The revision that the edit started from, or 0 when the service told none.
   */
  revision: number
  companyName: string
  contacts: string
  /** Missing: the stored logo stays. */
  logoDataUrl?: string
}

/** The service keeps a logo in a form of its own: a new one is known only by not being the one `before`. */
function isStoredAsSent(stored: StoredProfile, { body }: { body: SentProfile }, before?: string) {
  const profile = readProfile(stored.profile)
  // Line breaks are brought to one form before comparing: "a\r\nb" and "a\rb" both become "a\nb".
  // A textarea gives "\n", so another style in the stored text would otherwise look like a
  // different one.
  const textsOf = ({ companyName, contacts }: CompanyProfile | SentProfile) => [
    companyName,
    contacts.replace(/\r\n?/g, '\n'),
  ]
  // With no logo sent, the stored one stands in and the presence check below passes by itself. An
  // empty text is not replaced: if a logo is still stored, the check compares true with false, and
  // the removal counts as not done.
  const { logoDataUrl = profile.logoDataUrl } = body
  return (
    isSame(textsOf(profile), textsOf(body)) &&
    Boolean(profile.logoDataUrl) === Boolean(logoDataUrl) &&
    !(body.logoDataUrl && profile.logoDataUrl === before)
  )
}

/**
 * Builds the controls without values; take fills them once the profile is known.
 */
function createForm() {
  const fields = {
    name: el('input', { name: 'companyName', required: true, minLength: 2, maxLength: 80 }),
    contacts: el('textarea', { name: 'contacts', maxLength: 500, rows: 3 }),
    file: el('input', {
      type: 'file',
      name: 'logo',
      accept: LOGO_TYPES.join(),
      hidden: true,
      ariaLabel: TEXT.logo,
    }),
    upload: el(
      'button',
      {
        type: 'button',
        className: 'secondary-button',
        attrs: { 'aria-describedby': 'company-logo-rule' },
      },
      TEXT.upload,
    ),
    removeLogo: el('button', { type: 'button', className: 'text-button' }, TEXT.removeLogo),
    save: el('button', { type: 'submit', className: 'ui-btn ui-btn--primary' }, TEXT.save),
  }
  const caption = el('p', { className: 'hint' }, TEXT.noLogo)
  const preview = el('img', { className: 'company-logo', alt: TEXT.logo, hidden: true })
  const form = el(
    'form',
    { className: 'company-form' },
    wrapField(TEXT.name, fields.name),
    wrapField(TEXT.contacts, fields.contacts),
    el('p', { id: 'company-logo-rule', className: 'hint' }, TEXT.logoRule),
    fields.file,
    fields.upload,
    caption,
    preview,
    fields.removeLogo,
    fields.save,
  )
  // The preview needs an image data URL, while the caption and the remove button go by any
  // non-empty text. A logo given as an address thus still counts as chosen and can be removed,
  // though the picture itself is not loaded.
  function showLogo(dataUrl: string) {
    // A picture from an address would tell its server who looks at the screen.
    if (dataUrl.startsWith('data:image/')) preview.src = dataUrl
    else preview.removeAttribute('src')
    preview.hidden = !dataUrl
    fields.removeLogo.hidden = !dataUrl
    caption.textContent = dataUrl ? TEXT.hasLogo : TEXT.noLogo
  }
  // Until the profile has arrived, the form shows the state without a logo.
  showLogo('')
  return { form, fields, showLogo }
}
