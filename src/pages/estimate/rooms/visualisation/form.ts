// What the employee has chosen for the next picture of a room. It outlives the room's card, which a
// save may build anew, and ends with the open estimate.

import type { RoomVisualization } from '../../../../data/data-source/contract.ts'
import type { MarkupMode, PhotoMarkupAction } from '../../../../widgets/photo-markup.ts'
import type { PhotoRegion } from '../../../../widgets/region-select.ts'
import { keepsDocument, state } from '../../state.ts'
import { roomWithAttachments } from '../media/attachments.ts'

export interface RoomVizUIState {
  selectedPhotoId: string | null
  solutionId: string
  features: Set<string>
  /** What the picture must not change. */
  notes: string
  /** What it should show. */
  buildNotes: string
  /** A picture is being ordered or made. */
  generating: boolean
  error: string
  markupActions: PhotoMarkupAction[]
  markupMode: MarkupMode
  markupVisible: boolean
  /** The photo that the marks were drawn on. */
  markupPhotoId: string | null
  /** The picture whose part is being corrected. */
  touchUpBaseGenerationId: string | null
  touchUpRegion: PhotoRegion | null
  touchUpInstruction: string
  touchUpGenerating: boolean
  touchUpError: string
}

const roomVizUI = new Map<string, RoomVizUIState>()
let isOfOpenDocument = () => false

export function ensureRoomVizUI(roomId: string): RoomVizUIState {
  if (!isOfOpenDocument()) roomVizUI.clear()
  isOfOpenDocument = keepsDocument()
  const form = roomVizUI.get(roomId) ?? emptyForm()
  roomVizUI.set(roomId, form)
  return form
}

const emptyForm = (): RoomVizUIState => ({
  selectedPhotoId: null,
  solutionId: state.moduleCatalog[0]?.id ?? '',
  features: new Set(),
  notes: '',
  buildNotes: '',
  generating: false,
  error: '',
  markupActions: [],
  markupMode: 'line',
  markupVisible: false,
  markupPhotoId: null,
  touchUpBaseGenerationId: null,
  touchUpRegion: null,
  touchUpInstruction: '',
  touchUpGenerating: false,
  touchUpError: '',
})

/** A chosen photo or ceiling that is no longer there gives way to the first one that is. */
export function completeChoices(roomId: string): RoomVizUIState {
  const form = ensureRoomVizUI(roomId)
  const photos = roomWithAttachments(roomId)?.photos ?? []
  if (!photos.some(({ id }) => id === form.selectedPhotoId))
    form.selectedPhotoId = photos[0]?.id ?? null
  if (!state.moduleCatalog.some(({ id }) => id === form.solutionId))
    form.solutionId = state.moduleCatalog[0]?.id ?? ''
  if (form.markupPhotoId !== form.selectedPhotoId) {
    form.markupActions = []
    form.markupPhotoId = form.selectedPhotoId
  }
  return form
}

const NOTHING: RoomVisualization = {
  generations: [],
  selectedGenerationId: null,
  needsReview: false,
}

export type Generation = RoomVisualization['generations'][number]

/** The service may leave out what is empty. */
export function visualizationOf(roomId: string): RoomVisualization {
  const { visualization } = roomWithAttachments(roomId) ?? {}
  return { ...NOTHING, ...visualization, generations: visualization?.generations ?? [] }
}

export const isPending = ({ status }: Pick<Generation, 'status'>) =>
  status === 'queued' || status === 'processing'
