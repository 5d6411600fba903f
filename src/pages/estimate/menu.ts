// What the navigation shell reads of the open estimate, and what its menu entries do.

import { miniContourSvg } from '../../core/drawn-plan/screen.ts'
import type { EstimateRoom } from '../../core/estimate-model/types.ts'
import { byId } from '../../widgets/dom.ts'
import { dotted } from '../../widgets/parts.ts'
import { hasUnfinishedWorks, isRoomUnfinished } from './completeness.ts'
import { duplicateCurrentEstimate } from './documents.ts'
import { edited } from './edits.ts'
import { hasStartSizes } from './facts.ts'
import { fixed2 } from './numbers/lengths.ts'
import { voiceEstimateEnabled } from './rooms/dictation.ts'
import { roomHasCaptureContour } from './rooms/media/attachments.ts'
import { roomThreeDPreviewSvg } from './rooms/room-preview.ts'
import { isOnPhone } from './session.ts'
import { openDraft, state } from './state.ts'

const UNNAMED_ROOM = 'Помещение'

export const menuOptions = {
  read,
  // It presses the page's own control, so whatever that control's handler does or refuses holds
  // for the menu too.
  pdf: () => byId(isOnPhone() ? 'local-pdf-button' : 'print-link').click(),
  // On a phone this presses the same button as `pdf`. Elsewhere the `?.` makes it do nothing while
  // the global menu object is absent.
  share: () =>
    isOnPhone() ? byId('local-pdf-button').click() : window.KORVANT_ESTIMATE_MENU?.show('client'),
  duplicate: () => void duplicateCurrentEstimate(),
  markSent: toggleSentMark,
}

/**
 * Built anew from `state` at each call, so a result kept for later goes stale. The company name is
 * the first non-empty one: `||` passes over '' as well as a missing name.
 */
function read() {
  const { draft, localSummary, id, dataSource } = state
  return {
    draft,
    summary: localSummary,
    id,
    kind: dataSource.kind,
    voiceEnabled: voiceEstimateEnabled(),
    companyName:
      state.companyBranding?.companyName ||
      dataSource.networkSession?.profile?.company.companyName ||
      state.companyStatusSnapshot?.companyName ||
      '',
    roomCards: (draft?.rooms ?? []).map(roomCardOf),
  }
}

/** Read on every key press: the drawings are made only for who looks at them. */
function roomCardOf(room: EstimateRoom) {
  return {
    id: room.id,
    name: room.name || UNNAMED_ROOM,
    canCapture: roomHasCaptureContour(room),
    caption: captionOf(room),
    isUnfinished: isRoomUnfinished(room),
    // A getter runs at each access and keeps no result. Spreading or serialising a card would run
    // all three, drawings included.
    get hasUnfinishedWorks() {
      return hasUnfinishedWorks(room)
    },
    get preview() {
      return roomThreeDPreviewSvg(room)
    },
    get scheme() {
      return hasStartSizes(room) ? '' : miniContourSvg(room.measurement.vertices)
    },
  }
}

/**
 * The first part is read from the room's card on the page, so it is undefined until that card
 * exists. A calculated perimeter of 14000 mm adds "14,00 м"; start sizes add nothing, since nobody
 * has entered them.
 */
function captionOf(room: EstimateRoom) {
  const line = state.roomDom.get(room.id)?.roomPreview.textContent
  const { calculated } = room.measurement
  const perimeter =
    calculated && !hasStartSizes(room) ? `${fixed2(calculated.perimeterMm / 1000)} м` : ''
  return dotted(line, perimeter)
}

/**
 * The mark is either true or absent, never false. `edited()` comes last, when the draft already
 * has the change.
 */
function toggleSentMark() {
  const { customer } = openDraft()
  if (customer.sentToClient) delete customer.sentToClient
  else customer.sentToClient = true
  edited()
}
