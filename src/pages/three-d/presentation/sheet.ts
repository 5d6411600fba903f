// Opens the printed sheet of the project: in the app over the editor, in a browser in a window of its own.
// Whoever waits for it gets the sheet or a reason, never an endless wait.

import { withTimeout } from '../../../data/with-timeout.ts'
import { sentenceOf } from '../../../widgets/failures.ts'
import { isLocked } from '../activity.ts'
import { projectRoom, selectedFixture } from '../facts.ts'
import { operations } from '../operations.ts'
import { choiceForRoom } from '../project/client-choices.ts'
import { sourceMessage } from '../project/list.ts'
import { overtakenNews, takeNewerVersion } from '../project/versions.ts'
import { type Bridge, state } from '../state.ts'
import { otherLamps, otherMount } from './other-papers.ts'
import { isBlank } from './pictures.ts'
import { projectSheetMessageHtml, sheetHtml } from './sheet-document.ts'
import { reportPlanSvg } from './sheet-plan.ts'
import { specificationOf } from './specification.ts'

const PROJECT_SHEET_TIMEOUT_MS = 15_000
const NEWS_MS = 3000
const VIEW_SIZE = { width: 1400, height: 875 }

const TEXT = {
  blocked: 'Браузер заблокировал новое окно. Разрешите всплывающие окна и попробуйте снова.',
  preparing: 'Подготавливаем лист проекта…',
  late: 'Лист проекта не успел подготовиться за 15 секунд. Проверьте связь и попробуйте ещё раз.',
  failed: 'Не удалось подготовить лист проекта.',
  unnamed: 'Проект потолка',
}

/** Answers the number that the next views of this sheet carry. */
type Display = NonNullable<Bridge['showProjectSheet']>

/** Never rejects. */
export async function openProjectSheet(): Promise<void> {
  // At once: later the browser would not take the window for an answer to the press.
  const show = state.page.bridge?.showProjectSheet ?? openWindow()
  if (!show) return operations.say('object-status', TEXT.blocked, 'refused')
  const requestId = show({ loading: true })
  try {
    const sheet = await withTimeout(buildProjectSheet(), PROJECT_SHEET_TIMEOUT_MS, TEXT.late)
    show({ ...sheet, requestId })
  } catch (error) {
    show({ error: sentenceOf(error, TEXT.failed), requestId })
  }
}

function openWindow(): Display | null {
  const view = window.open('')
  if (!view) return null
  return ({ html, error }) => {
    if (view.closed) return undefined
    const message = { text: error ?? TEXT.preparing, isError: error !== undefined }
    view.document.open()
    view.document.write(html ?? projectSheetMessageHtml(message))
    view.document.close()
    return undefined
  }
}

async function buildProjectSheet(): Promise<{ title: string; html: string }> {
  // The room may have been measured anew since it was opened here. Without a network what is known counts.
  const enough = new Promise<void>((resolve) => setTimeout(resolve, NEWS_MS))
  await Promise.race([takeNewerVersion(), enough])
  await state.scene?.fixturesReady
  const room = projectRoom()
  const title = state.design.name.trim() || TEXT.unnamed
  const { choice, sentence } = choiceForRoom()
  const warnings = [
    overtakenNews(),
    sourceMessage(),
    otherMount(state.design, state.stored.sourceState, choice),
    sentence,
    otherLamps(state.design, choice),
  ]
  const html = sheetHtml({
    title,
    company: state.access.company?.companyName ?? '',
    accent: getComputedStyle(document.documentElement).getPropertyValue('--company-accent').trim(),
    date: new Date(),
    view: captureReportView(),
    plan: reportPlanSvg(state.design, room),
    specification: specificationOf(state.design, { room, fixture: selectedFixture() }),
    warning: warnings.filter(Boolean).join(' '),
  })
  return { title, html }
}

/** Empty when there is nothing to photograph, or the camera is lent already. */
function captureReportView(): string {
  if (!state.scene || isLocked('capture', 'publish')) return ''
  const read = (canvas: HTMLCanvasElement) => (isBlank(canvas) ? '' : canvas.toDataURL('image/png'))
  return state.scene.still(read, { size: VIEW_SIZE, preset: 'general', isOpened: true })
}
