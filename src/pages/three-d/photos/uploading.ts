// Photos from this device, on their way to the project: one after another, each stored as soon as it is
// there.

import { photoViewFromName } from '../../../core/furniture-plan/index.ts'
import { PHOTO_LIMITS } from '../../../core/photo-limits.ts'
import { PROJECT_LIMITS } from '../../../core/three-d-project/index.ts'
import type { ThreeDProject } from '../../../core/three-d-project/types.ts'
import { blobToDataUrl } from '../../../data/base64.ts'
import { createRepeatKey } from '../../../data/repeat-key.ts'
import { byId } from '../../../widgets/dom.ts'
import { operations } from '../operations.ts'
import { change } from '../project/versions.ts'
import { PROJECTS, requestChange } from '../service.ts'
import { state } from '../state.ts'
import { analysisPlan } from './facts.ts'

const TYPES = ['image/jpeg', 'image/png', 'image/webp']

const TEXT = {
  saveFirst: 'Сначала сохраните проект.',
  chooseFiles: 'Выберите хотя бы одно фото.',
  tooMany: `В одном проекте можно хранить до ${PROJECT_LIMITS.photos} фото.`,
  badFile: `Подойдут JPG, PNG или WebP до ${PHOTO_LIMITS.megabytes} МБ каждое.`,
  unreadable: 'Не удалось прочитать фото.',
  notStored: 'Не удалось сохранить фото.',
  added: (count: number) => `Добавлено фото: ${count}.`,
}

interface Upload {
  /** Asked by project, since the same file may go into another one. */
  key: ReturnType<typeof createRepeatKey>
  storedIn: string | null
}

/** How far each chosen file has come: when one fails, the next try sends only the rest. */
const uploads = new WeakMap<File, Upload>()

function uploadOf(file: File): Upload {
  const upload = uploads.get(file) ?? { key: createRepeatKey(), storedIn: null }
  uploads.set(file, upload)
  return upload
}

const picker = () => byId<HTMLInputElement>('project-photo-files')

/** Chosen, but not in the project yet: on their way, refused, or waiting for the button. */
export const photosToSend = (projectId = state.stored.id): File[] =>
  [...(picker().files ?? [])].filter((file) => uploadOf(file).storedIn !== projectId)

/** Throws a sentence for the employee; what was stored before stays. */
export async function uploadPhotos(): Promise<void> {
  const { id } = state.stored
  const files = photosToSend()
  const problem = problemOf(files)
  if (problem || !id) throw new Error(problem)
  const button = byId<HTMLButtonElement>('upload-project-photos')
  button.disabled = true
  try {
    for (const file of files) {
      const isOpen = await change(() => store(file, id), TEXT.notStored)
      if (photosToSend(id).length === 0) picker().value = '' // Others may have been chosen meanwhile.
      if (!isOpen) return
    }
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

async function store(file: File, projectId: string) {
  const upload = uploadOf(file)
  const labels = analysisPlan().vertices.map(({ label }) => label)
  const view = photoViewFromName(file.name, labels)
  const [imageDataUrl, size] = [await dataUrlOf(file), await sizeOf(file)]
  const body = { imageDataUrl, metadata: { ...size, ...(view && { view }) } }
  const answer = await upload.key.ask(projectId, (idempotencyKey) =>
    requestChange<{ project: ThreeDProject }>(`${PROJECTS}/${projectId}/photos`, {
      method: 'POST',
      body,
      idempotencyKey,
      about: projectId,
    }),
  )
  if (answer.ok) upload.storedIn = projectId
  return answer
}

const dataUrlOf = (file: File) =>
  blobToDataUrl(file).catch((cause) => {
    throw new Error(TEXT.unreadable, { cause })
  })

/** Undefined for a file that this browser can't show; the service may still read it. */
function sizeOf(file: File): Promise<{ width: number; height: number } | undefined> {
  const address = URL.createObjectURL(file)
  const image = new Image()
  return new Promise<{ width: number; height: number } | undefined>((resolve) => {
    image.onload = () => resolve({ width: image.naturalWidth, height: image.naturalHeight })
    image.onerror = () => resolve(undefined)
    image.src = address
  }).finally(() => URL.revokeObjectURL(address))
}
