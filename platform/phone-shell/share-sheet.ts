// The simulated phone's share sheet. A desktop has no apps to hand a file to, so whoever tries the
// app opens or downloads it here.

import { fileOf } from './files.ts'

export interface ShareOptions {
  title?: string
  text?: string
  url?: string
  files?: string[]
  dialogTitle?: string
}

const TEXT = {
  title: 'Поделиться',
  note: 'Так имитация показывает меню «Поделиться» телефона.',
  open: 'Открыть',
  download: 'Скачать',
  close: 'Закрыть',
}

/**
 * Also used by the camera screen in `room-capture.ts`. Both put it into a shadow root, so bare
 * selectors such as `button` do not touch the page's own elements.
 */
export const STYLES = `
  dialog { width: min(26rem, 100% - 2rem); margin: auto auto 1rem; padding: 1.25rem; border: 0;
    border-radius: 1.25rem; background: Canvas; color: CanvasText; font: 1rem/1.4 system-ui;
    box-shadow: 0 8px 40px rgb(0 0 0 / 40%) }
  dialog::backdrop { background: rgb(0 0 0 / 45%) }
  h2, p { margin: 0 0 .75rem; font-size: 1.1rem } p { font-size: .85rem; opacity: .75 }
  .choice { display: flex; flex-wrap: wrap; gap: .5rem; margin-bottom: .75rem }
  .choice span { flex: 1 0 100%; overflow-wrap: anywhere }
  a, button { padding: .75rem 1rem; border: 1px solid; border-radius: .75rem; background: none;
    color: inherit; font: inherit; text-decoration: none; cursor: pointer }`

/** Settles when something was chosen; a closed sheet is refused, as phones do it. */
export async function openShareSheet(options: ShareOptions): Promise<object> {
  const { title, text, url, files = [], dialogTitle = TEXT.title } = options
  const addresses = [...(url ? [url] : []), ...files]
  // The files are looked up before anything is shown: if one is missing, the call is refused and
  // no sheet appears.
  const choices = await Promise.all(addresses.map((address) => choiceFor(address)))
  const host = document.createElement('div')
  const sheet = document.createElement('dialog')
  const closeButton = element('button', TEXT.close)
  const head = element('h2', dialogTitle)
  const words = [title, text].filter((line) => line !== undefined).map((line) => element('p', line))
  sheet.append(head, ...words, ...choices, element('p', TEXT.note), closeButton)
  host.attachShadow({ mode: 'open' }).append(element('style', STYLES), sheet)
  document.body.append(host)
  sheet.showModal()
  try {
    return await new Promise((resolve, reject) => {
      // The click settles the promise and the browser still follows the link, as nothing prevents
      // its default action.
      for (const link of sheet.querySelectorAll('a')) link.onclick = () => resolve({})
      // Only closes the dialog; the refusal comes from `onclose`, which the Escape key reaches as
      // well.
      closeButton.onclick = () => sheet.close()
      sheet.onclose = () => reject(new Error('Share canceled'))
    })
  } finally {
    // Takes the sheet off the page after a choice and after a refusal alike.
    host.remove()
  }
}

async function choiceFor(address: string): Promise<HTMLElement> {
  const row = element('div', '')
  row.className = 'choice'
  // Only native file addresses are looked up and get a download link; a web address is offered for
  // opening as it is.
  const file = address.startsWith('file:') ? await fileOf(address) : null
  // The browser cannot open the simulated phone's native address, so the links need an object
  // address for the file.
  const href = file ? URL.createObjectURL(file) : address
  const open = Object.assign(element('a', TEXT.open), { href, target: '_blank', rel: 'noopener' })
  row.append(element('span', file?.name ?? address), open)
  if (file) row.append(Object.assign(element('a', TEXT.download), { href, download: file.name }))
  return row
}

/**
 * The tag name decides the returned type, so `canvas` gives a canvas element. The text is set as
 * plain text, so markup in a shared title or file name is shown and not interpreted.
 */
export function element<Name extends keyof HTMLElementTagNameMap>(name: Name, text: string) {
  const made = document.createElement(name)
  made.textContent = text
  return made
}
