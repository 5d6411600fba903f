// Takes a photo, or what was made of one, away on the service. What is gone there already, because an
// answer was lost or a colleague was faster, goes here too.

import type { ThreeDProject } from '../../../core/three-d-project/types.ts'
import { keepsProject } from '../project/record.ts'
import { catchUp } from '../project/versions.ts'
import { refusalOf, request } from '../service.ts'

interface Removal {
  path: string
  /** For a refusal without words. */
  sentence: string
  /** Whether the open project still shows it. */
  isListed(): boolean
  adopt(project: ThreeDProject): void
}

/** Throws a sentence. False: another project was opened meanwhile. */
export async function removeStored({ path, sentence, isListed, adopt }: Removal): Promise<boolean> {
  const isStillOpen = keepsProject()
  const answer = await request<{ project: ThreeDProject }>(path, { method: 'DELETE' })
  if (!isStillOpen()) return false
  const { project } = answer.data
  if (answer.ok && project) adopt(project)
  else if (answer.status === 404) await catchUp()
  if (!isStillOpen()) return false
  if (isListed()) throw new Error(refusalOf(answer, sentence))
  return true
}
