// Runs the control examples inside the phone's web view, without network or service. That the first
// text is replaced at all proves that module scripts load there.

import * as contourMeasurementModule from '../../core/contour-measurement/index.ts'
import * as estimateCalculation from '../../core/estimate-calculation/index.ts'
import * as estimateModel from '../../core/estimate-model/index.ts'
import { runAllScenarios, type ScenarioResult } from '../../core/fixtures.ts'
import * as measurementPlan from '../../core/measurement-plan/index.ts'
import { $, el } from '../../widgets/dom.ts'
import { messageOf } from '../../widgets/failures.ts'

const TEXT = {
  allPassed: (total: number) =>
    `Все примеры пройдены: ${total}/${total}. A1 подтверждён самим фактом, что эта страница отрисовалась (модульные скрипты загрузились в WebView).`,
  somePassed: (passed: number, total: number) =>
    `Пройдено ${passed} из ${total} — есть расхождение, см. ниже.`,
  crashed: (message: string) => `Ошибка выполнения: ${message}`,
  uuid: (uuid: string) => `✅ A3 crypto.randomUUID(): ${uuid}`,
  noUuid: (message: string) => `❌ A3 crypto.randomUUID() недоступен: ${message}`,
  native: (isNative: boolean) => `Нативное приложение: ${isNative ? 'да' : 'нет'}`,
  noShell: '(нативная оболочка не подключена на этой странице)',
}

/** The phone's shell puts this on the window before any script of the page. */
type ShellWindow = Window & { Capacitor?: { isNativePlatform?: () => boolean } }

// Must stand below TEXT: the function is hoisted, but the constant is not, and reading it earlier
// would throw even inside the catch block. The function handles its own failures, so the lines
// about the environment still appear when the examples break down.
showResults()
$('#env')?.replaceChildren(
  [uuidLine(), `userAgent: ${navigator.userAgent}`, shellLine()].join('\n'),
)

function showResults() {
  try {
    const results = runAllScenarios({
      measurementPlan,
      estimateCalculation,
      estimateModel,
      contourMeasurementModule,
    })
    // Cards come before the summary, so an error while one is being built lands in the catch
    // block, and the summary then tells of it instead of giving a score.
    $('#cases')?.replaceChildren(...results.map(resultCard))
    $('#summary')?.replaceChildren(summaryText(results))
  } catch (error) {
    console.error(error)
    $('#summary')?.replaceChildren(TEXT.crashed(messageOf(error)))
  }
}

function summaryText(results: ScenarioResult[]): string {
  const passed = results.filter(({ ok }) => ok).length
  // 11 good results out of 12 give the second text; an empty list counts as passed, with 0/0.
  return passed === results.length
    ? TEXT.allPassed(passed)
    : TEXT.somePassed(passed, results.length)
}

function resultCard({ name, ok, fails }: ScenarioResult): HTMLElement {
  const card = el(
    'section',
    { className: `case ${ok ? 'ok' : 'fail'}` },
    el('h2', {}, `${ok ? '✅' : '❌'} ${name}`),
  )
  if (!ok) card.append(el('ul', {}, ...fails.map((text) => el('li', {}, text))))
  return card
}

function uuidLine(): string {
  // Browsers offer randomUUID only in a secure context. Elsewhere the call throws, and that
  // becomes a line of the report instead of ending the script.
  try {
    return TEXT.uuid(crypto.randomUUID())
  } catch (error) {
    return TEXT.noUuid(messageOf(error))
  }
}

function shellLine(): string {
  // Undefined means that the window has no shell, or one without this method. False is a real
  // answer and must not be mixed up with that, hence the strict comparison.
  const isNative = (window as ShellWindow).Capacitor?.isNativePlatform?.()
  return isNative === undefined ? TEXT.noShell : TEXT.native(isNative)
}
