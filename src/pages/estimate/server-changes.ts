// What a pass of the phone's synchronisation brought for the open estimate. Input that is not stored
// yet always goes first: the store then records a conflict that shows both versions.

import type { EstimateRoom } from '../../core/estimate-model/types.ts'
import type { LocalPhoto } from '../../data/phone-store/types.ts'
import { $, el } from '../../widgets/dom.ts'
import { leaveDeletedEstimate } from './deletion.ts'
import { applyLoadedEstimate } from './documents.ts'
import { setSaveStatus } from './elements.ts'
import { showCurrentEstimateOption } from './estimate-select.ts'
import { orderNumberOf } from './facts.ts'
import { keepOfferOver } from './recovery.ts'
import { hasPendingInput } from './saving.ts'
import { authHeaders } from './session.ts'
import { openDraft, state } from './state.ts'
import { captureEditorView, restoreEditorView } from './view-keeper.ts'

const TEXT = {
  deleted: 'Смета удалена на сервере.',
  updated: (revision: number) => `Обновлено с сервера · версия ${revision}`,
}

/** Rooms as the phone store gives them. */
type PhoneRoom = EstimateRoom & { localPhotos?: LocalPhoto[] }

/** Reports go on after a pass; what it changed is opened once. */
let shownChanges: string[] | undefined

export async function reloadIfChangedFromServer(): Promise<void> {
  const { dataSource, id, documentCount } = state
  const changes = dataSource.sync?.lastChanged
  if (id === null || changes === shownChanges || !changes?.includes(id)) return
  if (hasPendingInput() || isHalfTyped()) return
  const { ok, status, data } = await dataSource.loadEstimate(id, { authHeaders })
  if (state.documentCount !== documentCount || hasPendingInput() || isHalfTyped()) return
  const { estimate } = data
  if (ok && estimate) {
    shownChanges = changes
    const view = captureEditorView()
    keepOfferOver(estimate.revision, () => applyLoadedEstimate(estimate))
    restoreEditorView(view) // Somebody may be filling in a form, tape in hand.
    // In a conflict the phone keeps its own version until the employee has chosen.
    if (estimate.syncState !== 'conflict') setSaveStatus(TEXT.updated(estimate.revision))
  } else if (status === 404) await leaveDeletedEstimate(TEXT.deleted)
}

/** A drawing and some fields reach the estimate only when they are left, and would go with the card. */
const isHalfTyped = () => $('[data-half-typed], .contour-editor-overlay') !== null

/** Refreshes the upload marks of photos and the order's number; the editor stays as it is. */
export async function refreshLocalSyncMetadata(): Promise<void> {
  const { dataSource, id, documentCount } = state
  if (dataSource.kind !== 'local' || id === null) return
  const { data } = await dataSource.loadEstimate(id, { authHeaders })
  if (!data.estimate || state.documentCount !== documentCount) return
  state.number = orderNumberOf(data.estimate) ?? state.number
  const loaded = photosById(data.estimate.rooms)
  for (const room of openDraft().rooms as PhoneRoom[])
    for (const photo of room.localPhotos ?? []) {
      const fresh = loaded.get(photo.id)
      if (fresh) takeUploadMarks(room.id, photo, fresh)
    }
  showCurrentEstimateOption()
}

const photosById = (rooms: PhoneRoom[]) =>
  new Map(rooms.flatMap(({ localPhotos = [] }) => localPhotos.map((photo) => [photo.id, photo])))

function takeUploadMarks(roomId: string, photo: LocalPhoto, fresh: LocalPhoto) {
  const { uploadState, uploadLabel, uploadError } = fresh
  Object.assign(photo, { uploadState, uploadLabel, uploadError })
  const cells = state.roomDom.get(roomId)?.localAttachmentsContainer
  const cell = cells && $(`[data-local-photo-id="${CSS.escape(photo.id)}"]`, cells)
  if (!cell) return
  const badge = $('.estimate-photo-upload', cell) ?? (uploadLabel ? el('span') : null)
  if (!badge) return
  badge.className = `estimate-photo-upload is-${uploadState}`
  badge.textContent = [uploadLabel ?? '', uploadError].filter(Boolean).join(': ')
  badge.title = uploadError ?? ''
  if (!badge.isConnected) cell.append(badge)
}
