/*
 * Drives the voice dialog of the estimate page, from the microphone to the values that land in a
 * room. A test opens a new estimate with one room through `openRoom`, opens the dialog, and hands
 * a sentence to `dictate`, which replaces the page's microphone and speech recogniser, records,
 * and ends the recording. The proposal then appears as rows with checkboxes, and only applying
 * them changes the room. Two tests go round that path: one puts canned answers in place of the
 * service's, the other never gets as far as a recording. One browser, started with a fake
 * microphone, serves them all.
 */
import { type Browser, chromium, type Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { findBrowser } from '../../scripts/install.mjs'
import { addPipe, expectInReach, startRecording, watchScreen } from './estimate-page.ts'
import { openEstimates, useSite } from './site.ts'

const site = useSite()
let browser: Browser
beforeAll(async () => {
  const args = ['--use-fake-device-for-media-stream', '--use-fake-ui-for-media-stream']
  // The two flags give Chromium a made-up microphone and answer its permission question, so
  // `getUserMedia` works on a machine without sound and nobody has to click.
  browser = await chromium.launch({ executablePath: findBrowser(), args })
})
// The browser is still undefined here if its launch failed, and the question mark keeps that first
// error from being followed by a second one.
afterAll(() => browser?.close())

async function openRoom() {
  // The spread hands `openEstimates` this file's browser, since only that one was started with the
  // fake microphone.
  const opened = await openEstimates({ ...site, browser }, 'anna')
  const { page } = opened
  await page.getByRole('button', { name: '+ Новый замер' }).click()
  await page.getByLabel('Название объекта / клиент').fill('Иванова')
  await page.getByRole('button', { name: '+ Добавить помещение' }).last().click()
  return opened
}

/**
 * A locator is looked up anew at each use, so this one may be made before the dialog opens and
 * used again after it has closed.
 */
const dialogOf = (page: Page) => page.getByRole('dialog', { name: 'Голосовой ввод сметы' })
const openDictation = (page: Page) => page.getByRole('button', { name: '🎙 Надиктовать' }).click()

/**
 * The test's browser recognises no speech: it is made to hear this text. Each sentence has a tone of its own, since the
 * service knows a recording by its bytes, and those of the fake microphone may be the same twice.
 */
async function dictate(page: Page, text: string) {
  await page.evaluate((transcript) => {
    navigator.mediaDevices.getUserMedia = async () => {
      const audio = new AudioContext()
      // The pitch follows from the length of the text: the 20 characters of "пять на четыре метра"
      // give 300 Hz, the 18 of "шесть на три метра" give 280 Hz. Two sentences of equal length
      // would sound alike, so sentences within one test should differ in length.
      const voice = new OscillatorNode(audio, { frequency: 100 + 10 * transcript.length })
      const microphone = audio.createMediaStreamDestination()
      voice.connect(microphone)
      voice.start()
      return microphone.stream
    }
    // Only what a recogniser needs here: it stays silent while recording, and delivers the whole
    // text in one result when it is stopped, followed by its end. The nesting is that of the real
    // event, a list of results that each list their alternatives.
    class Ear extends EventTarget {
      start() {}
      stop() {
        this.dispatchEvent(Object.assign(new Event('result'), { results: [[{ transcript }]] }))
        this.dispatchEvent(new Event('end'))
      }
    }
    Object.assign(window, { SpeechRecognition: Ear })
  }, text)
  // The count has to be in place before the recording starts, or the request to keep the screen on
  // would go to the real wake lock. It begins at zero with each call, goes to 1 while recording,
  // and must be back at 0 once the recording is over.
  const countLocks = await watchScreen(page)
  await startRecording(page, 'Начать запись')
  await expect.poll(countLocks).toBe(1)
  await dialogOf(page).getByRole('button', { name: 'Готово' }).click()
  await expect.poll(countLocks).toBe(0)
}

test('ticked rows reach the room, a refused one is shown, and undo leads back', async () => {
  const { page, errors } = await openRoom()
  await page.getByRole('tab', { name: 'Смета' }).click()
  await page.getByText('+ Добавить', { exact: true }).click()
  await page.getByRole('button', { name: 'Полотно', exact: true }).click()
  await page.getByRole('tab', { name: 'Замер' }).click()
  await openDictation(page)
  await dictate(
    page,
    'высота два семьдесят, пять на четыре метра, вырез в углу сорок на шестьдесят, шесть светильников, люстра, блок один, брус три метра',
  )
  const dialog = dialogOf(page)
  const row = (label: string) => dialog.locator('.estimate-voice-field', { hasText: label })
  const apply = dialog.getByRole('button', { name: 'Применить выбранное' })
  await apply.waitFor()
  // A question that the dictation left open starts unticked, so the cut-out reaches the room only
  // if somebody ticks it, as happens further down.
  expect(await row('Какой угол?').getByRole('checkbox').isChecked()).toBe(false)

  const leaves = [
    () => page.keyboard.press('Escape'),
    () => page.goBack(),
    () => page.mouse.click(5, 5), // beside the panel
  ]
  // Each way out must raise a question, and dismissing it must keep the panel, whose rows are used
  // right after the loop. The wait is set up before the action so that the question is not missed,
  // and the action is awaited only after the dismissal, since an open question can hold it up.
  for (const leave of leaves) {
    const question = page.waitForEvent('dialog')
    const left = leave()
    await (await question).dismiss()
    await left
  }
  // A click on the label must put the cursor in the field with its old value selected: a 5 typed
  // behind the dictated 5 would give "55". The checkbox of the row must stay ticked through that
  // click.
  await row('Прямоугольник').getByText('Длина, м', { exact: true }).click()
  await page.keyboard.type('5')
  expect(await row('Прямоугольник').getByRole('textbox', { name: 'Длина, м' }).inputValue()).toBe(
    '5',
  )
  expect(await row('Прямоугольник').getByRole('checkbox').isChecked()).toBe(true)
  const lamps = row('Светильник').getByRole('textbox', { name: 'Количество' })
  await lamps.tap()
  await page.keyboard.type('6')
  expect(await lamps.inputValue()).toBe('6')
  await row('Брус').getByRole('textbox', { name: 'Количество' }).fill('1,005')
  // Scrolls to another row first, so that the refused one has to be brought into view by the page
  // itself.
  await row('Высота').scrollIntoViewIfNeeded()
  await apply.click()
  expect(await dialog.getByRole('status').innerText()).toBe('Проверьте количество для «Брус».')
  const refused = dialog.locator('.is-refused')
  expect(await refused.innerText()).toContain('Брус')
  // The refused row must lie wholly between the top 100 pixels and the button that applies the
  // rows. A missing box fails the checks too, since its position is then undefined or zero.
  const [place, foot] = [await refused.boundingBox(), await apply.boundingBox()]
  expect(place?.y).toBeGreaterThan(100)
  expect((place?.y ?? 0) + (place?.height ?? 0)).toBeLessThan(foot?.y ?? 0)
  // An unticked row is not held to a valid amount: "1,005" still stands in it, and yet the dialog
  // closes.
  await row('Брус').getByRole('checkbox').uncheck()
  await row('Какой угол?').getByRole('checkbox').check()
  await apply.click()
  await dialog.waitFor({ state: 'detached' })

  // 20 m² less 0,24 m² at 690 ₽, a lamp's connection at 950 ₽ and a unit at 2300 ₽.
  const total = page.locator('.estimate-summary-total')
  expect(await total.innerText()).toContain('16\u00A0884,40 ₽')
  await page.getByRole('tab', { name: 'Смета' }).click()
  const names = page.locator('.estimate-item-row').getByLabel('Название')
  // The list keeps the item that was there before the dictation in first place, and lacks the
  // beam, which was unticked.
  expect(
    await names.evaluateAll((fields) => fields.map((f) => (f as HTMLInputElement).value)),
  ).toEqual(['Полотно', 'Светильник', 'Подключение люстры', 'Блок'])
  await page.getByRole('tab', { name: 'Замер' }).click()
  expect(await page.getByLabel(/^Высота потолка/).inputValue()).toBe('270')
  await page.getByText('Усложнить форму').click()
  // One step back must undo the dictated outline as a whole, down to a room without sizes.
  await page.getByRole('button', { name: 'Отменить последнее изменение контура' }).first().click()
  await page.getByText('Размеры ещё не введены').first().waitFor()

  await openDictation(page)
  await dictate(page, 'высота три, шесть светильников, брус три метра')
  await apply.waitFor()
  // Comes last because it leaves the page with another window size and other letters.
  await expectInReach(page, [row('Брус').getByRole('checkbox'), row('Высота').getByRole('textbox')])
  expect(errors).toEqual([])
})

test('a failed sending keeps the recording, and says in Russian what happened', async () => {
  const { page } = await openRoom()
  // Collects the id of each sending. The six sendings of this test, one by `dictate` and five by
  // the retry button, must share one id.
  const requestIds = new Set<string>()
  const answers: [answer: { status: number; body: string } | null, text: string][] = [
    [{ status: 413, body: '{"error":"Запрос слишком большой."}' }, 'Запрос слишком большой.'],
    [{ status: 429, body: '{}' }, 'Ошибка сервера (429).'],
    [{ status: 500, body: '<html>Bad gateway</html>' }, 'Ошибка сервера (500).'],
    [{ status: 200, body: '{"proposal":{}}' }, 'Не удалось обработать запись.'],
    [null, 'Не удалось обработать запись.'],
  ]
  // Read by the route at each request: an object is sent as the answer, null breaks the
  // connection, and undefined lets the request through to the service.
  let answer = answers[0]?.[0]
  await page.route('**/api/admin/estimates/voice', (route) => {
    requestIds.add(route.request().postDataJSON().requestId)
    if (answer === undefined) return route.continue()
    return answer === null ? route.abort() : route.fulfill(answer)
  })
  await page.getByRole('button', { name: '‹ Помещения' }).click()
  await page.getByRole('button', { name: 'Надиктовать смету' }).click()
  await dictate(page, 'высота два семьдесят')
  const status = dialogOf(page).getByRole('status')
  const retry = dialogOf(page).getByRole('button', { name: 'Повторить обработку' })
  for (const [next, text] of answers) {
    // The first answer has already been used up by the sending inside `dictate`, so the button is
    // pressed only from the second one on.
    if (next !== answer) {
      answer = next
      await retry.click()
    }
    await retry.waitFor()
    expect(await status.innerText()).toBe(text)
  }
  answer = undefined
  await retry.click()
  await dialogOf(page).getByText('Проверьте данные').waitFor()
  expect(requestIds.size).toBe(1)
})

test('without a microphone nothing records, and a closed dialog lets go of it', async () => {
  const { page } = await openRoom()
  await page.evaluate(() => {
    const { mediaDevices } = navigator
    const open = mediaDevices.getUserMedia.bind(mediaDevices)
    const opened: MediaStream[] = []
    let refusal: string | null = 'NotAllowedError'
    let allow = () => {}
    // Holds the microphone back until `allow` is called, like a permission question that nobody
    // has answered yet.
    const isAllowed = new Promise<void>((resolve) => {
      allow = resolve
    })
    mediaDevices.getUserMedia = async (wanted) => {
      if (refusal) throw new DOMException('Permission denied', refusal)
      await isAllowed
      const stream = await open(wanted)
      opened.push(stream)
      return stream
    }
    Object.assign(window, {
      allow,
      refuse: (name: string | null) => {
        refusal = name
      },
      trackStates: () => opened.flatMap((s) => s.getTracks().map(({ readyState }) => readyState)),
    })
  })
  await openDictation(page)
  const start = page.getByRole('button', { name: 'Начать запись' })
  const status = dialogOf(page).getByRole('status')
  const refusals = [
    ['NotAllowedError', 'Разрешите доступ к микрофону в браузере.'],
    ['NotFoundError', 'Не удалось включить микрофон.'],
  ]
  for (const [name, text] of refusals) {
    await page.evaluate(`refuse('${name}')`)
    await start.click()
    await status.getByText(text as string).waitFor()
    // After a refusal the button must work again, or the next round could not start.
    expect(await start.isEnabled()).toBe(true)
  }
  await page.evaluate('refuse(null)')
  await start.click()
  // The dialog closes while the microphone is still being asked for. The stream arrives only after
  // `allow`, when no dialog is left to use it, and its single track must end all the same.
  await page.keyboard.press('Escape')
  await dialogOf(page).waitFor({ state: 'detached' })
  await page.evaluate('allow()')
  await page.waitForFunction('trackStates().join() === "ended"')
})

test('dictated sizes stand in the fields, whatever was typed there before', async () => {
  const { page, errors } = await openRoom()
  const fields = ['Длина, см', 'Ширина, см'].map((name) =>
    page.getByLabel(name, { exact: true }).first(),
  )
  const shown = () => Promise.all(fields.map((field) => field.inputValue()))
  const say = async (text: string) => {
    await openDictation(page)
    await dictate(page, text)
    const apply = dialogOf(page).getByRole('button', { name: 'Применить выбранное' })
    await apply.waitFor()
    // Values that the room has already are replaced only where somebody ticks them.
    for (const box of await dialogOf(page).getByRole('checkbox').all()) await box.check()
    await apply.click()
    await dialogOf(page).waitFor({ state: 'detached' })
  }
  // Leaves the room with a length but no width, so the first sentence meets a half-filled form and
  // the second one a complete room.
  await fields[0]?.fill('520')
  for (const [text, sizes] of [
    ['пять на четыре метра', ['500', '400']],
    ['шесть на три метра', ['600', '300']],
  ] as const) {
    await say(text)
    expect(await shown()).toEqual(sizes)
  }

  await page.getByText('Усложнить форму').click()
  await addPipe(page)
  // Four walls of 5, 3, 5 and 3 metres with a right turn between them, which closes a rectangle.
  // `join` puts the turn only between walls, so the last one has none.
  const walls = ['пять', 'три', 'пять', 'три'].map((length) => `стена ${length} метров`)
  for (const text of ['пять на три метра', walls.join(' направо, ')]) {
    await say(text)
    // With a pipe in the room, both ways of dictating an outline must lead to this request to
    // check what stands in it.
    await page.getByText('Проверьте вырезы, уровни и препятствия').click()
  }
  expect(errors).toEqual([])
})
