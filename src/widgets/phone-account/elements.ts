// The elements of the phone's account panel and of its sync screen, without what they do.

import { el, wrapField } from '../dom.ts'

const TEXT = {
  bound:
    'Прежняя работа привязывается к одному выбранному аккаунту. Повторить копирование можно только в него. Оригиналы доступны после выхода. Скопированные сметы на сервер сами не отправляются — только по отдельной кнопке.',
  choose: 'Выберите сметы для отправки. Остальные останутся только на телефоне.',
}

/**
 * `name` is a key of `dataset`, so a camel-case one such as `syncNow` becomes the attribute
 * `data-sync-now`. The explicit type keeps a press from submitting a form, should the button ever
 * stand in one.
 */
const button = (caption: string, name: string) =>
  el('button', { type: 'button', className: 'secondary-button', dataset: { [name]: '' } }, caption)

export function createPanelElements() {
  const login = createLogin()
  // Each node is made once and listed flat, so that callers can reach it by name; the groups below
  // place these same nodes and not copies. `sendLocal` starts without a caption because its words
  // carry a count, which is written when the summary arrives.
  const elements = {
    ...login,
    profile: el('p', { className: 'hint', dataset: { profile: '' } }),
    status: el('p', { role: 'status', dataset: { status: '' } }),
    refresh: button('Обновить данные компании', 'refresh'),
    copy: button('Копировать старую локальную работу', 'copy'),
    logout: button('Выйти, оставив данные на телефоне', 'logout'),
    syncSummary: el('p', { role: 'status', dataset: { sync: '' }, hidden: true }),
    syncNow: button('Синхронизировать сейчас', 'syncNow'),
    options: el('div', { className: 'company-local-options', dataset: { localOptions: '' } }),
    sendSelected: button('Отправить выбранные', 'sendSelected'),
    cancelSelection: button('Отмена', 'cancelSelection'),
    sendLocal: button('', 'sendLocal'),
    catalogList: el('div', { className: 'company-saved-catalog' }),
  }
  const catalog = el(
    'details',
    { dataset: { catalog: '' } },
    el('summary', {}, 'Сохранённый каталог компании'),
    elements.catalogList,
  )
  const selection = el(
    'div',
    { className: 'company-local-selection', hidden: true, dataset: { localSelection: '' } },
    el('p', {}, TEXT.choose),
    elements.options,
    elements.sendSelected,
    elements.cancelSelection,
  )
  const support = el(
    'details',
    { className: 'company-support' },
    el('summary', {}, 'Для поддержки'),
    elements.refresh,
    elements.copy,
  )
  // Only the profile line, the status and the sign-in block go in here. `catalog`, `selection`,
  // `support` and the loose buttons are returned unattached, and `mountPhoneAccount` puts them on
  // the sync screen or at the panel's end.
  const panel = el(
    'section',
    { ariaLabel: 'Аккаунт компании' },
    el('h2', {}, 'Аккаунт компании'),
    elements.profile,
    elements.status,
    elements.loginBlock,
  )
  return { ...elements, catalog, selection, support, panel }
}

export type PanelElements = ReturnType<typeof createPanelElements>

/**
 * The form leans on the browser's own checks. The first choice of `transferChoice` has an empty
 * value, so `required` refuses the form until the employee has decided about the old work. The
 * hyphen in `pattern` is escaped because browsers that read the pattern with the `v` flag reject a
 * bare one there and then ignore the whole check.
 */
function createLogin() {
  const fields = {
    moduleKey: el('input', {
      name: 'moduleKey',
      required: true,
      minLength: 3,
      maxLength: 60,
      pattern: '[a-z0-9\\-]+',
      title: 'Строчные латинские буквы, цифры и дефис',
      autocapitalize: 'none',
      spellcheck: false,
    }),
    login: el('input', {
      name: 'login',
      required: true,
      autocomplete: 'username',
      autocapitalize: 'none',
      spellcheck: false,
    }),
    password: el('input', {
      name: 'password',
      type: 'password',
      required: true,
      autocomplete: 'current-password',
    }),
    transferChoice: el(
      'select',
      { name: 'transferChoice', required: true },
      el('option', { value: '' }, 'Выберите действие'),
      el('option', { value: 'keep' }, 'Оставить отдельно на телефоне'),
      el('option', { value: 'copy' }, 'Копировать в выбранную компанию, сохранив оригиналы'),
    ),
  }
  // A phone's keyboard ends a chosen word with a space, and begins with a capital.
  fields.moduleKey.addEventListener('change', () => {
    // " Firma-1 " becomes "firma-1", which the pattern accepts. Setting the value from code fires
    // no further `change`, so this cannot loop.
    fields.moduleKey.value = fields.moduleKey.value.trim().toLowerCase()
  })
  const form = el(
    'form',
    { className: 'company-form' },
    wrapField('Код компании', fields.moduleKey),
    wrapField('Логин сотрудника', fields.login),
    wrapField('Пароль', fields.password),
    wrapField('Старые локальные сметы и фото', fields.transferChoice),
    el('p', { className: 'hint' }, TEXT.bound),
    el('button', { type: 'submit', className: 'ui-btn ui-btn--primary' }, 'Войти'),
  )
  const loginBlock = el(
    'details',
    { open: true, dataset: { login: '' } },
    el('summary', {}, 'Войти сотрудником'),
    form,
  )
  return { fields, form, loginBlock }
}
