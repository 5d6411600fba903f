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
  /** Its file name, when a photo goes and not what was made of one. */
  photo?: string
  /** For a refusal without words. */
  sentence: string
  isIn(project: ThreeDProject): boolean
}

/** Throws a sentence. False: another project was opened meanwhile. */
export async function removeStored({ sentence, ...removal }: Removal): Promise<boolean> {
  return (await change(() => remove(removal), sentence)) !== null
}

async function remove({ projectId, path, photo, isIn }: Omit<Removal, 'sentence'>) {
  const answer = await requestChange(path, { method: 'DELETE' })
  const { project: changed } = answer.data
  if (changed && photo) return { ...answer, data: { project: withPhotos(changed, photo) } }
  if (!isServiceStatus(answer, 404) || !(await reloadListQuietly())) return answer
  const project = listed(projectId)
  return project && !isIn(project) ? { ok: true, status: 200, data: { project } } : answer
}

/** A service may leave out the list that this has emptied. */
function withPhotos(project: ThreeDProject, removed: string): ThreeDProject {
  const known = listed(project.id)?.referencePhotos ?? []
  const left = known.filter(({ filename }) => filename !== removed)
  return { ...project, referencePhotos: project.referencePhotos ?? left }
}
