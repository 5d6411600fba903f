// The project sheet as a document that needs nothing else: one page of A4 to print, or to send as a PDF.
// What people have named comes in as text only.

import { lettersOnAccent } from '../../../core/letters-on-accent.ts'
import sheetStyles from '../../../styles/project-sheet.css?inline'
import { escapeXml } from '../../../widgets/dom.ts'
import type { SpecificationRow } from './specification.ts'

const TEXT = {
  print: 'Сохранить / печать',
  kind: 'Предварительный лист проекта',
  view: 'Общий вид',
  viewAlt: '3D-визуализация комнаты',
  noView: '3D-визуализация ещё не готова.',
  plan: 'План потолка',
  specification: 'Предварительная спецификация',
  note: 'Это предварительная визуализация по данным замера. Окончательная конструкция, количество материалов, расположение света и стоимость подтверждаются после технической проверки и замера на объекте.',
  sheet: 'Лист проекта',
  close: 'Закрыть',
}

interface ProjectSheet {
  title: string
  company: string
  /** The company's colour, as a style has it. */
  accent: string
  date: Date
  /** The address of a picture, or empty. */
  view: string
  /** Markup. */
  plan: string
  specification: readonly SpecificationRow[]
  /** What whoever works by this sheet must know first; may be empty. */
  warning: string
}

export function sheetHtml(sheet: ProjectSheet): string {
  const { title, company, accent, date, view, plan, specification, warning } = sheet
  const picture = view
    ? `<img src="${escapeXml(view)}" alt="${TEXT.viewAlt}">`
    : `<p>${TEXT.noView}</p>`
  const letters = Object.entries(lettersOnAccent(accent)).map((pair) => pair.join(': '))
  const rows = specification.map(
    ([label, value]) =>
      `<tr><th scope="row">${escapeXml(label)}</th><td>${escapeXml(value)}</td></tr>`,
  )
  return `<!doctype html>
<html lang="ru" style="${escapeXml([`--accent: ${accent}`, ...letters].join('; '))}">
<head>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1">
<title>${escapeXml(title)}</title>
<style>${sheetStyles}</style>
</head>
<body>
<button type="button" class="print" onclick="window.print()">${TEXT.print}</button>
<header class="sheet-head" data-pdf-atomic>
  <div>
    <p class="sheet-company">${escapeXml(company)}</p>
    <h1>${escapeXml(title)}</h1>
  </div>
  <p>${TEXT.kind}<br>${date.toLocaleDateString('ru-RU')}</p>
</header>
<div class="sheet-views" data-pdf-atomic>
  <section class="sheet-card"><h2>${TEXT.view}</h2>${picture}</section>
  <section class="sheet-card"><h2>${TEXT.plan}</h2>${plan}</section>
</div>
<section class="sheet-card" data-pdf-atomic>
  <h2>${TEXT.specification}</h2>
  <table><tbody>${rows.join('')}</tbody></table>
</section>
${warning && `<p class="sheet-warning" data-pdf-atomic>${escapeXml(warning)}</p>`}
<p class="sheet-note" data-pdf-atomic>${TEXT.note}</p>
</body>
</html>`
}

/** In place of a sheet that is still on its way, or will not come. */
export const projectSheetMessageHtml = ({ text, isError }: { text: string; isError: boolean }) =>
  `<!doctype html>
<html lang="ru">
<head><meta charset="utf-8"><title>${TEXT.sheet}</title></head>
<body style="margin: 24px; font: 16px sans-serif">
<p>${escapeXml(text)}</p>
${isError ? `<button type="button" onclick="window.close()">${TEXT.close}</button>` : ''}
</body>
</html>`
