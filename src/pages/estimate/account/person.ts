// Who works at this page, and whose work stays on its screen when somebody else comes.

import { byId } from '../../../widgets/dom.ts'
import { newEstimateDraft } from '../documents.ts'
import { ordersCache, removeOrder } from '../orders/list.ts'
import { closeDrawing } from '../rooms/shape/drawing.ts'
import { isDraftMeaningful, keepUnsavedInput } from '../saving/recovery.ts'
import { isAuthenticated } from '../session.ts'
import { type CompanyUser, state } from '../state.ts'

/**
 * Decides whose work stays on the screen, and notes who is here from now on; null: nobody, or whoever knows the
 * company's shared password. It never waits, so that nothing goes out in between in the wrong name.
 */
export function becomePerson(
  person: CompanyUser | null,
  { isActive, keepsInput = false }: { isActive: boolean; keepsInput?: boolean },
) {
  const { companyUser: former, employeeSessionActive: wasActive } = state
  const isOtherPerson = person?.id !== former?.id
  // A former owner may no longer see the order that is open.
  const seesLess = former?.role === 'owner' && person?.role !== 'owner'
  const isOther = (wasActive && !isActive) || isOtherPerson || seesLess
  const leavesWork = isOther && isWorkOfNobody()
  if (isOther && !keepsInput) clearForNextPerson()
  state.isSessionUnknown = false
  state.employeeSessionActive = isActive
  state.companyUser = person
  state.companyAccessRevoked = !isActive && (wasActive || state.companyAccessRevoked)
  return { isOther, isOtherPerson, leavesWork }
}

export const isWorkOfNobody = () =>
  !isAuthenticated() && !state.isSessionUnknown && isDraftMeaningful(state.draft)

/** The input stays with the person who typed it; the next one finds an empty editor. */
export function clearForNextPerson() {
  if (!state.draft) return // The page is only starting.
  keepUnsavedInput()
  byId<HTMLInputElement>('orders-search').value = '' // often a client's name
  for (const { id } of [...ordersCache()]) removeOrder(id)
  newEstimateDraft()
  closeDrawing()
  closeCompanyScreens()
  window.KORVANT_ESTIMATE_MENU?.show('orders')
}

function closeCompanyScreens() {
  window.KORVANT_COMPANY_NAV?.closeAll()
  state.webThreeDHost?.close()
  state.companyTeam?.close()
  state.companyPricesView?.close()
}
