// Ordered pictures of a room as their callers see them. A picture is painted while it is ordered; it
// shows after the time that an AI would take, so that people meet the waiting too.

import type { RoomVisualization } from '../../src/data/data-source/contract.ts'
import { secondsFrom } from './http.ts'
import type {
  EstimateRecord,
  StoredChoice,
  StoredGeneration,
  StoredVisualization,
} from './state.ts'

const QUEUED_S = 1
const PROCESSING_S = 2

export const PICTURES = '/api/generation-pictures'

export function emptyVisualization(): StoredVisualization {
  return { generations: [], selectedGenerationId: null, selectedFor: null }
}

export function visualizationAnswer(
  visualization: StoredVisualization,
  ceilingSelection: string,
  now: Date,
): RoomVisualization {
  const { generations } = visualization
  const hasFailed = (generation: StoredGeneration) =>
    progressOf(generation, now).status === 'failed'
  const { selectedGenerationId, selectedFor } = choiceOf(visualization, hasFailed)
  return {
    generations: generations.map((generation) => {
      const { id, solutionId, solutionName } = generation
      return { generationId: id, ...progressOf(generation, now), solutionId, solutionName }
    }),
    selectedGenerationId,
    needsReview: selectedGenerationId !== null && selectedFor !== ceilingSelection,
  }
}

/** A picture that failed gives the choice back to the one that it was to replace. */
function choiceOf(
  { generations, ...newest }: StoredVisualization,
  hasFailed: (generation: StoredGeneration) => boolean,
): StoredChoice {
  let choice: StoredChoice = newest
  for (;;) {
    const chosen = generations.find(({ id }) => id === choice.selectedGenerationId)
    if (!chosen || !hasFailed(chosen)) return choice
    choice = chosen.replaced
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
      const { selectedGenerationId } = choiceOf(visualization, ({ picture }) => picture === null)
      const picture = visualization.generations.find(
        ({ id }) => id === selectedGenerationId,
      )?.picture
      return picture ? [[roomId, `${PICTURES}/${picture.token}`]] : []
    }),
  )
}
