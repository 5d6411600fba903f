// Before another project takes the place of the open one: nobody loses edits without having agreed to it.

import { lock } from '../activity.ts'
import { operations } from '../operations.ts'
import { keepDraft } from './drafts.ts'
import { isWorkUnsaved } from './record.ts'
import { endOfSave } from './saving.ts'

const TEXT = { saving: 'Сохраняем проект…' }

/** Asks the question only where something is unsaved. What has a draft waits there for whoever comes back. */
export async function mayLeave(question: string): Promise<boolean> {
  // A save that is refused only after its project has gone would take the edits with it.
  if (!(await isSaveOver())) return false
  if ((isWorkUnsaved() || operations.isTypedInForm()) && !confirm(question)) return false
  operations.applyForms()
  keepDraft()
  return true
}

/** False: the save has failed, and whoever leaves reads why before anything else. */
async function isSaveOver(): Promise<boolean> {
  let ending = endOfSave()
  if (!ending) return true
  const unlock = lock('open')
  operations.say('project-status', TEXT.saving)
  try {
    for (; ending; ending = endOfSave()) if (!(await ending)) return false
    return true
  } finally {
    unlock()
  }
}
