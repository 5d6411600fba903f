// Takes recognised furniture into the project, one piece or all of it. It is an edit like any other, and
// unsaved until the project is saved.

import type { FurnitureProposal } from '../../../core/furniture-plan/types.ts'
import { newItemId } from '../../../data/ids.ts'
import { selectItem } from '../editing/index.ts'
import { projectRoom } from '../facts.ts'
import { operations } from '../operations.ts'
import { edit } from '../project/record.ts'
import { state } from '../state.ts'
import { analysisPlan } from './facts.ts'
import { placeSuggestion, placeSuggestions, type SuggestedRoom } from './suggested-items.ts'

const TEXT = {
  added: 'Добавлен черновой предмет: проверьте размеры и положение.',
}

export const suggestedRoom = (): SuggestedRoom => ({ room: projectRoom(), plan: analysisPlan() })

export function addSuggestion(proposal: FurnitureProposal) {
  const { photoAnalysis } = state.stored
  if (!photoAnalysis) return
  operations.say('project-photo-status', '')
  const { value, error } = placeSuggestion(proposal, photoAnalysis, suggestedRoom(), newItemId)
  if (error !== undefined) return operations.say('project-photo-status', error, 'refused')
  edit({ obstacles: [...state.design.obstacles, value] })
  // Its form stays closed: the next piece of the list is waiting.
  selectItem(value.id, { opensForm: false })
  operations.say('object-status', TEXT.added)
}

export function addAllSuggestions({ replace = false } = {}) {
  const { photoAnalysis } = state.stored
  if (!photoAnalysis) return
  const options = { replace, newId: newItemId }
  const { obstacles, text } = placeSuggestions(photoAnalysis, suggestedRoom(), options)
  if (obstacles) {
    edit({ obstacles })
    selectItem(null)
  }
  operations.say('project-photo-status', text, obstacles ? undefined : 'refused')
}
