// What stands in place of the orders while there are none to show: a company with orders must never read
// that it has none.

import type { DataSource } from '../../../data/data-source/contract.ts'
import { byId, el } from '../../../widgets/dom.ts'
import { state } from '../state.ts'
import { setAsideText } from './select.ts'

const TEXT = {
  emptyTitle: 'Здесь будут ваши объекты',
  empty: 'Начните с нового замера. Клиент, помещения и итог соберутся в одну смету.',
  awaitedTitle: 'Загружаем ваши объекты…',
  awaited: 'По слабой связи большой список идёт около минуты. Новый замер можно начать уже сейчас.',
  missingTitle: 'Список объектов пока не получен',
  missing: 'Ваши сметы целы. Проверьте связь и загрузите список ещё раз.',
  setAsideTitle: 'Ваши объекты на месте',
}

/** Only a list that is here can be empty; a closed one waits for a sign-in. */
export type ListState = 'closed' | 'awaited' | 'missing' | 'here'
let listState: ListState = 'awaited'

export function showListState(next: ListState) {
  listState = next
  byId('orders-ask-again').classList.toggle('is-hidden', next !== 'missing')
}

/** Call it when the list is asked for. One that was here already stays in sight meanwhile. */
export function awaitList() {
  if (listState === 'here') return
  showListState('awaited')
  byId('estimate-list-hint').textContent = ''
}

/** Says that the list is yet to come: an order that was opened or stored meanwhile must not look like the only one. */
export function sayIfAwaited() {
  if (listState === 'awaited') byId('estimate-list-hint').textContent = TEXT.awaitedTitle
}

export function emptyBlock() {
  const [title, text] = whyEmpty()
  return el('div', { className: 'estimate-empty' }, el('h3', {}, title), el('p', {}, text))
}

function whyEmpty(): [title: string, text: string] {
  const setAside = setAsideText()
  if (setAside) return [TEXT.setAsideTitle, setAside]
  if (listState === 'awaited') return [TEXT.awaitedTitle, TEXT.awaited]
  return listState === 'missing' ? [TEXT.missingTitle, TEXT.missing] : [TEXT.emptyTitle, TEXT.empty]
}

/**
 * A phone's own list is here at once, yet holds nothing of the company before the first synchronisation, nor after one
 * in which no order came whole.
 */
export async function stateOfReceived(
  asked: ReturnType<DataSource['listEstimates']>,
): Promise<ListState> {
  const { sync } = state.dataSource
  try {
    if (!sync) return 'here'
    if ((await sync.inbound.readCursor()) !== null) {
      const isEmpty = (await asked).data.estimates?.length === 0
      return isEmpty && (await sync.inbound.readIncomplete()).length > 0 ? 'missing' : 'here'
    }
    const isOnItsWay = sync.inbound.isRunning || sync.lastPass.kind === 'idle'
    return isOnItsWay ? 'awaited' : 'missing'
  } catch (error) {
    console.error(error)
    return 'here'
  }
}
