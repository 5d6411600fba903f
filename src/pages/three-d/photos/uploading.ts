// Photos from this device, on their way to the project: one after another, each stored as soon as it is
// there.

import { photoViewFromName } from '../../../core/furniture-plan/index.ts'
import { PHOTO_LIMITS } from '../../../core/photo-limits.ts'
import { PROJECT_LIMITS } from '../../../core/three-d-project/index.ts'
import type { ThreeDProject } from '../../../core/three-d-project/types.ts'
import { blobToDataUrl } from '../../../data/base64.ts'
import { opId } from '../../../data/ids.ts'
import { byId } from '../../../widgets/dom.ts'
import { operations } from '../operations.ts'
import { showInList } from '../project/list.ts'
import { adopt, keepsProject } from '../project/record.ts'
import { isInDoubt, PROJECTS, refusalOf, request } from '../service.ts'
import { state } from '../state.ts'
import { analysisPlan } from './facts.ts'

const TYPES = ['image/jpeg', 'image/png', 'image/webp']

const TEXT = {
  saveFirst: 'Сначала сохраните проект.',
  chooseFiles: 'Выберите хотя бы одно фото.',
  tooMany: 'В одном проекте можно хранить до 8 фото.',
  badFile: 'Подойдут JPG, PNG или WebP до 12 МБ каждое.',
  unreadable: 'Не удалось прочитать фото.',
  notStored: 'Не удалось сохранить фото.',
  added: (count: number) => `Добавлено фото: ${count}.`,
}

interface Upload {
  /** The same files may go into another project, too. */
  projectId: string
  /** The service may have stored a file whose answer was lost; under the same key it does so only once. */
  idempotencyKey: string
  isStored: boolean
}

/** Of the present choice: when a later one fails, the next try sends the rest. */
const uploads = new WeakMap<File, Upload>()

function uploadOf(file: File): Upload {
  const projectId = state.stored.id ?? ''
  const known = uploads.get(file)
  if (known?.projectId === projectId) return known
  const upload = { projectId, idempotencyKey: opId(), isStored: false }
  uploads.set(file, upload)
  return upload
}

/** Throws a sentence; what was stored before stays. */
export async function uploadPhotos(): Promise<void> {
  const picker = byId<HTMLInputElement>('project-photo-files')
  const files = [...(picker.files ?? [])].filter((file) => !uploadOf(file).isStored)
  const problem = problemOf(files)
  if (problem) throw new Error(problem)
  const button = byId<HTMLButtonElement>('upload-project-photos')
  const isStillOpen = keepsProject()
  button.disabled = true
  try {
    for (const file of files) {
      const answer = await store(file)
      if (!isStillOpen()) return
      const { project } = answer.data
      if (!answer.ok || !project) throw new Error(refusalOf(answer, TEXT.notStored))
      adopt(project, 'referencePhotos', 'photoAnalysis', 'photoRenders', 'measurementOverlays')
      showInList(project)
    }
    picker.value = ''
    operations.say('project-photo-status', TEXT.added(state.stored.referencePhotos.length))
  } finally {
    button.disabled = false
  }
}

function problemOf(files: readonly File[]): string {
  const isBad = ({ type, size }: File) => !TYPES.includes(type) || size > PHOTO_LIMITS.bytes
  if (!state.stored.id) return TEXT.saveFirst
  if (files.length === 0) return TEXT.chooseFiles
  if (state.stored.referencePhotos.length + files.length > PROJECT_LIMITS.photos)
    return TEXT.tooMany
  return files.some(isBad) ? TEXT.badFile : ''
}

async function store(file: File) {
  const upload = uploadOf(file)
  const path = `${PROJECTS}/${upload.projectId}/photos`
  const labels = analysisPlan().vertices.map(({ label }) => label)
  const view = photoViewFromName(file.name, labels)
  const [imageDataUrl, size] = [await dataUrlOf(file), await sizeOf(file)]
  const answer = await request<{ project: ThreeDProject }>(path, {
    method: 'POST',
    body: { imageDataUrl, metadata: { ...size, ...(view && { view }) } },
    idempotencyKey: upload.idempotencyKey,
  })
  upload.isStored = answer.ok && answer.data.project !== undefined
  // Under the same key a refusal would be answered again; any other failure says nothing of the tries before.
  if (!isInDoubt(answer, true)) upload.idempotencyKey = opId()
  return answer
}

const dataUrlOf = (file: File) =>
  blobToDataUrl(file).catch((cause) => {
    throw new Error(TEXT.unreadable, { cause })
  })

/** Nothing for a file that is no picture here; the service may still read it. */
function sizeOf(file: File): Promise<{ width: number; height: number } | undefined> {
  const address = URL.createObjectURL(file)
  const image = new Image()
  return new Promise<{ width: number; height: number } | undefined>((resolve) => {
    image.onload = () => resolve({ width: image.naturalWidth, height: image.naturalHeight })
    image.onerror = () => resolve(undefined)
    image.src = address
  }).finally(() => URL.revokeObjectURL(address))
}
