// The chosen photo as it is shown in the panel and laid behind the scene. It follows the choice: whoever
// chooses another photo, or another project, finds nothing of the last one.

import type { ReferencePhoto } from '../../../core/three-d-project/types.ts'
import { answerBody } from '../../../data/answer-body.ts'
import { apiUrl } from '../../../data/data-source/api-url.ts'
import { byId } from '../../../widgets/dom.ts'
import { sentenceOf } from '../../../widgets/failures.ts'
import { setText } from '../../../widgets/parts.ts'
import { endMatching } from '../photo-choice.ts'
import { authHeaders, isAuthenticated } from '../service.ts'
import { state } from '../state.ts'
import { captureCaption, chosenPhoto } from './facts.ts'
import { dropPhoto } from './layer.ts'
import { photoPath } from './pictures.ts'

const TEXT = {
  loading: 'Загружаю исходное фото…',
  failed: 'Не удалось открыть исходное фото.',
  ready: (number: number, caption: string) =>
    `Исходный ракурс: фото ${number}${caption && ` · ${caption}`}. В визуализации будут меняться только потолок и новое освещение.`,
}

interface Preview {
  path: string
  /** Of the picture in this browser's memory; null once loading has failed. */
  address: Promise<string | null>
  isReady: boolean
}

let shown: Preview | null = null

/** Null when there is no picture; the line below its place has said why. */
export async function previewAddress(): Promise<string | null> {
  const own = shown
  const address = (await own?.address) ?? null
  if (address || !own || own !== shown) return address
  show(own.path) // The connection may be back.
  return shown.address
}

export function refreshPreview() {
  const { id } = state.stored
  const photo = chosenPhoto()
  const path = id && photo && isAuthenticated() ? `${photoPath(id, photo.filename)}/preview` : null
  if (path !== (shown?.path ?? null)) {
    clear()
    if (path) show(path)
  } else if (photo && shown?.isReady) showNote(photo) // The photo's number may have changed.
}

function showNote(photo: ReferencePhoto) {
  const number = state.stored.referencePhotos.indexOf(photo) + 1
  setText(byId('photo-render-source-note'), TEXT.ready(number, captureCaption(photo)))
}

function clear() {
  shown?.address.then((address) => address && URL.revokeObjectURL(address))
  shown = null
  endMatching()
  dropPhoto()
  byId('photo-render-source-preview').classList.add('is-hidden')
  byId('photo-render-source-image').removeAttribute('src')
}

function show(path: string) {
  const note = byId('photo-render-source-note')
  byId('photo-render-source-preview').classList.remove('is-hidden')
  setText(note, TEXT.loading)
  const own: Preview = { path, address: load(path).then(showPicture, showFailure), isReady: false }
  shown = own

  function showPicture(picture: Blob): string {
    const address = URL.createObjectURL(picture)
    const photo = chosenPhoto()
    if (own !== shown || !photo) return address // `clear` frees it.
    byId<HTMLImageElement>('photo-render-source-image').src = address
    own.isReady = true
    showNote(photo)
    return address
  }

  function showFailure(error: unknown): null {
    if (own === shown) setText(note, sentenceOf(error, TEXT.failed))
    return null
  }
}

/** Throws the service's refusal. */
async function load(path: string): Promise<Blob> {
  const options = { headers: authHeaders(), credentials: 'same-origin' } as const
  const send = state.page.bridge?.fetch
  const response = await (send ? send(path, options) : fetch(apiUrl(path), options))
  if (response.ok) return response.blob()
  const { error } = (await answerBody(response)) ?? {}
  throw new Error(typeof error === 'string' && error ? error : TEXT.failed)
}
