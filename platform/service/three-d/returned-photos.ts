// Photos that were taken out of an estimate and brought back: it has them under other ids since, and its 3D
// project must not take them for new ones.

import type { Service } from '../http.ts'
import { hashOf } from '../secrets.ts'
import type { ProjectPhoto, StoredPhoto, ThreeDProjectRecord } from '../state.ts'

/** What somebody took out of the project is known to it, too. */
export function unknownPhotos(
  { photos, removedEstimatePhotoIds }: ThreeDProjectRecord,
  inRoom: readonly StoredPhoto[],
): StoredPhoto[] {
  const known = [...removedEstimatePhotoIds, ...photos.map((photo) => photo.estimatePhotoId)]
  return inRoom.filter(({ id }) => !known.includes(id))
}

/** Gives returned photos the ids that the estimate has for them now. Nobody sees these, so the version stays. */
export async function withReturnedPhotos(
  { files, records }: Service,
  project: ThreeDProjectRecord,
  inRoom: readonly StoredPhoto[],
): Promise<ThreeDProjectRecord> {
  const unknown = new Set(unknownPhotos(project, inRoom))
  const { size } = unknown
  const photos: ProjectPhoto[] = []
  for (const photo of project.photos) {
    const { estimatePhotoId: formerId, file } = photo
    const isGone = formerId !== undefined && !inRoom.some(({ id }) => id === formerId)
    // A lost file can't be compared: its photo counts as none that has returned.
    const bytes = isGone && unknown.size > 0 ? await files.read(file).catch(() => null) : null
    const sha256 = bytes && hashOf(bytes)
    const returned = [...unknown].find((one) => one.sha256 === sha256)
    photos.push(returned ? { ...photo, estimatePhotoId: returned.id } : photo)
    if (returned) unknown.delete(returned)
  }
  if (unknown.size === size) return project
  const next = { ...project, photos }
  records.put('three-d-projects', next)
  return next
}
