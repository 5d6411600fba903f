// Takes a photo, or what was made of one, away on the service. What is gone there already, because an
// answer was lost or a colleague was faster, goes here too.

import type { ThreeDProject } from '../../../core/three-d-project/types.ts'
import { isServiceStatus } from '../../../data/service-request.ts'
import { reloadListQuietly } from '../project/list.ts'
import { listed } from '../project/listed.ts'
import { change } from '../project/versions.ts'
import { requestChange } from '../service.ts'

interface Removal {
  projectId: string
  path: string
  /** For a refusal without words. */
  sentence: string
  isIn(project: ThreeDProject): boolean
}

/** Throws a sentence. False: another project was opened meanwhile. */
export async function removeStored({ sentence, ...removal }: Removal): Promise<boolean> {
  return (await change(() => remove(removal), sentence)) !== null
}

async function remove({ projectId, path, isIn }: Omit<Removal, 'sentence'>) {
  const answer = await requestChange(path, { method: 'DELETE' })
  if (!isServiceStatus(answer, 404) || !(await reloadListQuietly())) return answer
  const project = listed(projectId)
  return project && !isIn(project) ? { ok: true, status: 200, data: { project } } : answer
}
