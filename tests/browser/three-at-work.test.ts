// Three people at one order, two in browsers and one on a phone, on lines that lose, delay and repeat answers.
// After each round all of them and the service say the same, and nobody's work is gone unless somebody has
// chosen so after a question.

import { beforeAll, expect, test } from 'vitest'
import { backupOf, restoreBackup } from '../../platform/service/test-client.ts'
import { seededRandom } from '../../src/core/contour-measurement/sample-rooms.ts'
import { formatMoney } from '../../src/core/estimate-calculation/index.ts'
import { photoWith } from '../signed-in-phone.ts'
import { ordersOf } from './estimate-page.ts'
import { beginOrder, nameOf, newOrder, openOrder } from './order-at-work.ts'
import {
  answerFirst,
  type Cells,
  CLOSED,
  cellsAround,
  cellsIn,
  cellsOf,
  comeBack,
  type Deed,
  hasLeftInput,
  isInConflict,
  LINES,
  openPerson,
  type Person,
  partOf,
  passTime,
  setLine,
  statusOf,
  syncStatusOf,
} from './people-at-work.ts'
import { caughtUp, HANGING_MS, MODULE, useSite } from './site.ts'

const site = useSite()

// ---- People ----

let people: Person[]
let story: string[] = []
const log = (text: string) => void story.push(text)

beforeAll(async () => {
  people = await Promise.all([
    openPerson(site, 'A', { login: 'owner', log }),
    openPerson(site, 'B', { login: 'anna', log }),
    openPerson(site, 'C', { login: 'anna', isPhone: true, log }),
  ])
})

// ---- A round ----

const MENDING_MS = 5 * 60_000

interface Edit {
  who: string
  cell: string
  from: string | undefined
  to: string | undefined
  /** Somebody was asked, and has decided for another version. */
  isChosenAway: boolean
}

/** Plays one round; answers what is wrong in the end. */
async function play(seed: number) {
  const chance = seededRandom(seed)
  const pick = <Choice>(choices: readonly Choice[]) =>
    choices[Math.floor(chance() * choices.length)] as Choice
  story = []
  const [, anna] = people as [Person, Person, Person]
  const isBegun = seed % 3 === 0
  const id = isBegun
    ? await beginOrder(site, anna, seed, { line: pick(LINES), isLeft: seed % 2 === 0 })
    : await newOrder(site, anna, seed)
  const others = isBegun ? people.filter((person) => person !== anna) : people
  await Promise.all(others.map((person) => openOrder(site, person, id)))
  const stored = () => {
    const order = site.service.records.find('estimates', id)
    if (!order) throw new Error('The order is gone')
    return order
  }
  const storedCells = () => cellsIn(stored().document)
  const start = storedCells()
  const edits: Edit[] = []
  /**
   * Values replaced by choosing the own version: on the phone a whole order, with parts that nobody has edited there.
   */
  const chosen: { who: string; cell: string }[] = []
  /** The ids of the rooms that were photographed. */
  const photographed: string[] = []
  const wrong: string[] = []
  let isFromBackup = false

  async function edit(person: Person, text: string) {
    const deed = pick<Deed>([
      { kind: 'type', selector: '#customer-phone', text },
      { kind: 'type', selector: '#customer-address', text },
      { kind: 'type', selector: '#estimate-notes', text },
      { kind: 'type', selector: '#advance-amount', text },
      { kind: 'price', chance: chance(), text },
      { kind: 'price', chance: chance(), text },
      { kind: 'price', chance: chance(), text },
      { kind: 'line', chance: chance(), label: `line ${text}`, text },
      { kind: 'line', chance: chance(), label: `line ${text}`, text },
      { kind: 'copy', chance: chance() },
      { kind: 'remove', chance: chance() },
      { kind: 'mark' },
    ])
    const [before, after] = await cellsAround(person, deed)
    for (const cell of new Set([...Object.keys(before), ...Object.keys(after)])) {
      const [from, to] = [before[cell], after[cell]]
      if (from === to) continue
      edits.push({ who: person.name, cell, from, to, isChosenAway: false })
      log(`${person.name} ${cell}: ${from} → ${to}`)
    }
  }

  /** Somebody else photographs a room, at a desk of their own. */
  async function photograph() {
    const { id: roomId = '' } = pick(stored().document.rooms)
    const imageDataUrl = `data:image/jpeg;base64,${photoWith(String(photographed.length))}`
    const path = `${site.web}/api/admin/estimates/${id}/rooms/${roomId}/photos`
    const { ok } = await anna.context.request
      .post(path, { data: { imageDataUrl } })
      .then((response) => ({ ok: response.ok() }))
    photographed.push(roomId)
    log(`a photo of ${roomId}: ${ok}`)
  }

  /**
   * Notes a question that was asked without need. Somebody may be asked where two have changed the same part, and about
   * a photo if its room was removed. The phone compares whole orders.
   */
  function askedFor({ name, isPhone }: Person, what: string) {
    const own = edits.filter(({ who }) => who === name)
    const removed = own.flatMap(({ cell, to }) => (to === undefined ? partOf(cell) : []))
    const others = [...edits, ...chosen].flatMap(({ who, cell }) =>
      who === name ? [] : partOf(cell),
    )
    const isShared = own.some(({ cell }) => isPhone || others.includes(partOf(cell)))
    const isMeant =
      (isShared && others.length > 0) || photographed.some((room) => removed.includes(room))
    log(`${name} is asked: ${what}`)
    if (!isMeant && !isFromBackup) wrong.push(`${name} is asked without need: ${what}`)
  }

  /** Reloads the page while the service is silent: only the page comes, and the input that was left in this browser. */
  async function reloadWithoutService(person: Person) {
    const { page, name } = person
    log(`${name} reloads without the service`)
    setLine(person, 'unheard')
    await page.goto(`${site.web}/estimate.html?estimate=${id}`)
    await page.locator('#save-status', { hasText: 'связаться' }).waitFor({ state: 'attached' })
    await passTime(person, 600)
    const offer = page.getByRole('button', { name: 'Восстановить' })
    if ((await offer.count()) > 0) {
      log(`${name} takes the copy`)
      await offer.dispatchEvent('click')
      await page.locator('.estimate-room').first().waitFor({ state: 'attached' })
    } else {
      setLine(person, 'good')
      await openOrder(site, person, id)
    }
  }

  /** `heldBefore`: what the page showed until it was loaded anew. */
  async function answerQuestions(person: Person, heldBefore?: Cells) {
    const { page, name, isPhone } = person
    const held = heldBefore ?? (await cellsOf(person))
    if (!isPhone && (await isInConflict(person))) {
      askedFor(person, 'conflict')
      await openOrder(site, person, id)
      await passTime(person, 600)
      await page.getByRole('button', { name: 'Восстановить' }).waitFor({ state: 'attached' })
    }
    const isMine = chance() < 0.5
    const [before, shown] = [storedCells(), await cellsOf(person)]
    const text = await page.evaluate(answerFirst, isMine)
    if (!text) return
    const isChoice = text.startsWith('Конфликт')
    if (isChoice) askedFor(person, 'which version')
    log(`${name} answers "${text.slice(0, 50)}…": ${isMine ? 'mine' : 'theirs'}`)
    const ownParts = edits.flatMap(({ who, cell }) => (who === name ? partOf(cell) : []))
    if (isChoice && isMine)
      for (const cell of new Set([...Object.keys(before), ...Object.keys(shown)]))
        if (before[cell] !== shown[cell]) chosen.push({ who: name, cell })
    const mayReplace = isMine && (isChoice || text.includes('изменилась'))
    for (const edit of edits) {
      const { who, cell, to } = edit
      const isStored = before[cell] === to
      if (who === name && !isMine && !isStored) edit.isChosenAway = true
      // After a restored backup the page may ask for whatever the service has lost, whoever has typed it.
      if (isFromBackup && isStored === isMine && (held[cell] === to) !== isMine)
        edit.isChosenAway = true
      if (who !== name && mayReplace && isStored && (isChoice || ownParts.includes(partOf(cell))))
        edit.isChosenAway = true
    }
    await passTime(person, 1000)
    if (!mayReplace) return
    const now = await cellsOf(person)
    const isTypedBefore = (cell: string) =>
      edits.some((edit) => edit.who === name && edit.cell === cell && edit.to === now[cell])
    // This person's own older input has come back in the same place.
    for (const edit of edits)
      if (edit.who === name && edit.to === shown[edit.cell] && isTypedBefore(edit.cell))
        edit.isChosenAway ||= edit.to !== now[edit.cell]
  }

  /** The service is restored from a backup made earlier in the round, and somebody else is the first there. */
  async function goBack(copy: string) {
    for (const person of people) {
      setLine(person, 'unheard')
      await passTime(person, MENDING_MS)
    }
    log('the service is restored from its backup')
    const { phoneSessions } = site.service.state
    restoreBackup(site.service, copy)
    site.service.state.phoneSessions = phoneSessions
    isFromBackup = true
    for (let count = Math.floor(chance() * 4); count > 0; count -= 1) await typeElsewhere(count)
    for (const person of people) {
      setLine(person, 'good')
      const shown = await cellsOf(person)
      const revision = Number(/Версия (\d+)/.exec(await syncStatusOf(person))?.[1])
      log(`${person.name} has version ${revision}, the service ${stored().revision}`)
      // A page takes a version with a higher number without a question.
      if (!person.isPhone && revision < stored().revision)
        for (const edit of edits)
          edit.isChosenAway ||= shown[edit.cell] === edit.to && storedCells()[edit.cell] !== edit.to
      if (chance() < 0.5) await edit(person, String(seed * 100 + 50 + people.indexOf(person)))
      else {
        // The page asks first who is signed in.
        const isAnswered = person.isPhone || person.page.waitForResponse('**/api/module-session')
        await comeBack(person)
        await isAnswered
        await caughtUp(person.page)
      }
      await passTime(person, person.isPhone ? 6000 : 1500)
      await answerQuestions(person)
    }
  }

  async function typeElsewhere(count: number) {
    const { revision: expectedRevision, document } = stored()
    const notes = `somebody ${seed} ${count}`
    const data = { moduleKey: MODULE, expectedRevision, estimate: { ...document, notes } }
    await anna.context.request.put(`${site.web}/api/admin/estimates/${id}`, { data })
    const change = { cell: 'notes', from: document.notes, to: notes }
    edits.push({ who: 'somebody', ...change, isChosenAway: false })
    log(`somebody notes: ${document.notes} → ${notes}`)
  }

  const copiedAt = seed % 3 === 2 ? Math.floor(chance() * 12) : null
  let copy = ''
  for (let step = 0; step < 24; step += 1) {
    if (step === copiedAt) copy = backupOf(site.service)
    if (copy && step === 16) await goBack(copy)
    const person = pick(people)
    const deed = chance()
    if (deed < 0.5) await edit(person, String(seed * 100 + step + 1))
    else if (deed < 0.65) {
      setLine(person, chance() < 0.1 ? pick(CLOSED) : pick(LINES))
      log(`${person.name} has a line: ${person.line}`)
    } else if (deed < 0.85) await passTime(person, 900)
    else if (deed < 0.9) {
      await comeBack(person)
      await passTime(person, 600)
    } else if (deed < 0.92 && !person.isPhone) await reloadWithoutService(person)
    else if (deed < 0.94) {
      log(`${person.name} reloads`)
      const held = await cellsOf(person)
      setLine(person, 'good')
      await openOrder(site, person, id)
      await passTime(person, 600)
      await answerQuestions(person, held)
    } else if (deed < 0.96) {
      log('the service forgets the keys of requests')
      site.service.answers.held.clear()
    } else await photograph()
  }

  for (const person of people) setLine(person, 'good')
  // The phone fetches photos first, and its store takes its time.
  for (const giveUpAt = Date.now() + HANGING_MS; Date.now() < giveUpAt; ) {
    for (const person of people) {
      await comeBack(person)
      await passTime(person, person.isPhone ? 6000 : 1500)
      await answerQuestions(person)
    }
    const shown = await Promise.all(people.map(cellsOf))
    const isLeft = await Promise.all(people.map((person) => hasLeftInput(person, id)))
    const texts = new Set([...shown, storedCells()].map((cells) => textOf(cells)))
    if (texts.size === 1 && !isLeft.includes(true)) break
  }
  const end = storedCells()
  const total = formatMoney(stored().summary.totalKopecks)
  for (const person of people) {
    const shown = await cellsOf(person)
    for (const cell of new Set([...Object.keys(shown), ...Object.keys(end)]))
      if (shown[cell] !== end[cell])
        wrong.push(`${person.name} shows ${cell} = ${shown[cell]}, not ${end[cell]}`)
    const totals = (await person.page.locator('#summary-rows').textContent()) ?? ''
    if (!totals.includes(total)) wrong.push(`${person.name} shows ${totals}, not ${total}`)
  }
  for (const { who, cell, to, isChosenAway } of edits) {
    const isReplaced = edits.some((next) => next.cell === cell && next.from === to)
    if (end[cell] !== to && !isReplaced && !isChosenAway)
      wrong.push(`${who}'s ${cell} = ${to} is lost: ${end[cell]}`)
  }
  const { length: count } = ordersOf(site, nameOf(seed))
  if (count !== 1) wrong.push(`the order is there ${count} times`)
  const known = new Set([...Object.keys(start), ...edits.map(({ cell }) => cell)])
  wrong.push(...Object.keys(end).flatMap((cell) => (known.has(cell) ? [] : `${cell} is nobody's`)))
  if (wrong.length > 0) story.push(...(await Promise.all(people.map(statusOf))))
  return wrong
}

const textOf = (cells: Cells) => JSON.stringify(Object.entries(cells).sort())

/** For a longer play: SEEDS=1-300. */
const [first = 0, last = 0] = (process.env.SEEDS ?? '').split('-').map(Number)
const longer = Array.from({ length: last - first + 1 }, (_, index) => first + index)
/** These rounds have once lost work. */
const seeds = first ? longer : [18, 19, 218]

test.each(seeds)('round %i: nobody loses anything, and all agree', async (seed) => {
  expect(await play(seed), story.join('\n')).toEqual([])
})
