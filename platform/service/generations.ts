// Ordered pictures of a room as their callers see them. A picture is painted while it is ordered; it
// shows after the time that an AI would take, so that people meet the waiting too.

import type { RoomVisualization } from '../../src/data/data-source/contract.ts'
import { secondsFrom } from './http.ts'
import type { EstimateRecord, StoredGeneration, StoredVisualization } from './state.ts'

const QUEUED_S = 1
const PROCESSING_S = 2

export const PICTURES = '/api/generation-pictures'

export function emptyVisualization(): StoredVisualization {
  return { generations: [], selectedGenerationId: null, selectedFor: null }
}

export function visualizationAnswer(
  { generations, selectedGenerationId, selectedFor }: StoredVisualization,
  ceilingSelection: string,
  now: Date,
): RoomVisualization {
  return {
    generations: generations.map((generation) => {
      const { id, solutionId, solutionName } = generation
      return { generationId: id, ...progressOf(generation, now), solutionId, solutionName }
    }),
    selectedGenerationId,
    needsReview: selectedGenerationId !== null && selectedFor !== ceilingSelection,
  }
}

export function progressOf({ orderedAt, picture }: StoredGeneration, now: Date) {
  const ordered = new Date(orderedAt)
  const time = now.toISOString()
  if (time < secondsFrom(ordered, QUEUED_S)) return { status: 'queued', resultUrl: null }
  if (time < secondsFrom(ordered, QUEUED_S + PROCESSING_S))
    return { status: 'processing', resultUrl: null }
  return picture
    ? { status: 'demo_complete', resultUrl: `${PICTURES}/${picture.token}` }
    : { status: 'failed', resultUrl: null }
}

/** The chosen picture of each room that has one: it goes with the estimate. */
export function chosenPictures({ media }: EstimateRecord): Record<string, string> {
  return Object.fromEntries(
    media.flatMap(({ roomId, visualization }) => {
      const { generations, selectedGenerationId } = visualization
      const picture = generations.find(({ id }) => id === selectedGenerationId)?.picture
      return picture ? [[roomId, `${PICTURES}/${picture.token}`]] : []
    }),
  )
}
