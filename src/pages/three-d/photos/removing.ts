// Takes a photo, or a check frame that was made of one, away on the service. What is gone there already, because an
// answer was lost or a colleague was faster, goes here too.

import type { ThreeDProject } from '../../../core/three-d-project/types.ts'
import { fieldsOf } from '../../../core/unknown-values.ts'
import { isServiceStatus } from '../../../data/service-request.ts'
import { reloadListQuietly } from '../project/list.ts'
import { listed } from '../project/listed.ts'
import { readStored } from '../project/stored-parts.ts'
import { change } from '../project/versions.ts'
import { requestChange } from '../service.ts'
import { framePath, photoPath } from './pictures.ts'

interface Removal {
  projectId: string
  /** By its file name. */
  photo?: string
  /** By its id. */
  frame?: string
  /** Said when the service refuses without a reason. */
  sentence: string
}

/** Throws a sentence for the employee. False: another project was opened meanwhile. */
export async function removeStored(removal: Removal): Promise<boolean> {
  return (await change(() => remove(removal), removal.sentence)) !== null
}

async function remove(removal: Removal) {
  const { projectId, photo, frame = '' } = removal
  const path = photo ? photoPath(projectId, photo) : framePath(projectId, frame)
  const answer = await requestChange(path, { method: 'DELETE', about: projectId })
  const { project: changed } = answer.data
  const known = listed(changed?.id)
  // A service may leave out the lists that the removal has emptied, or write null for them.
  if (changed && known) {
    const left = Object.entries(leftOf(known, removal))
    const untold = left.filter(([name]) => !fieldsOf(changed)[name])
    return { ...answer, data: { project: { ...changed, ...Object.fromEntries(untold) } } }
  }
  if (!isServiceStatus(answer, 404) || !(await reloadListQuietly())) return answer
  const project = listed(projectId)
  return project && !isIn(project, removal) ? { ok: true, status: 200, data: { project } } : answer
}

const isIn = (project: ThreeDProject, { photo, frame }: Removal) =>
  photo
    ? project.referencePhotos?.some(({ filename }) => filename === photo)
    : project.measurementOverlays?.some(({ id }) => id === frame)

/** What was made of a photo goes with it. */
function leftOf(known: ThreeDProject, { photo, frame }: Removal) {
  const { referencePhotos, photoRenders, measurementOverlays } = readStored(known)
  const isLeft = ({ sourceFilename }: { sourceFilename: string }) => sourceFilename !== photo
  return {
    referencePhotos: referencePhotos.filter(({ filename }) => filename !== photo),
    photoRenders: photoRenders.filter(isLeft),
    measurementOverlays: measurementOverlays.filter((one) => isLeft(one) && one.id !== frame),
  }
}
