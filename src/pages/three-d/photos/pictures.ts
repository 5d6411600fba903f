// Pictures of the open project as addresses that an image can show. Each is fetched once, and its memory
// given back when the project has it no longer.

import { createTurns, type InTurn } from '../../../core/turns.ts'
import { apiUrl } from '../../../data/data-source/api-url.ts'
import { transferTimeoutMs, withinTime } from '../../../data/transfer-time.ts'
import { authHeaders, PROJECTS } from '../service.ts'
import { state } from '../state.ts'

const TEXT = {
  noPhoto: 'Не удалось загрузить исходное фото.',
  noFrame: 'Не удалось загрузить проверочный кадр.',
}

const photos = createPictures(TEXT.noPhoto)
/** Loaded one after another: frames have megabytes each, and side by side would leave a save no connection. */
const frames = createPictures(TEXT.noFrame, createTurns())

export const photoPath = (projectId: string, filename: string) =>
  `${PROJECTS}/${projectId}/photos/${encodeURIComponent(filename)}`

export const framePath = (projectId: string, frameId: string) =>
  `${PROJECTS}/${projectId}/measurement-overlays/${encodeURIComponent(frameId)}`

/** Throws a sentence for the employee, as `frameAddress` does. */
export const photoAddress = (projectId: string, filename: string) =>
  photos.addressOf(`${photoPath(projectId, filename)}/preview`)

export const frameAddress = (projectId: string, frameId: string) =>
  frames.addressOf(`${framePath(projectId, frameId)}/image`)

/** Call it whenever the project or its lists may have changed. */
export function releaseGonePictures() {
  const { id, referencePhotos, measurementOverlays } = state.stored
  const own = id ?? ''
  photos.keepOnly(referencePhotos.map(({ filename }) => `${photoPath(own, filename)}/preview`))
  frames.keepOnly(measurementOverlays.map((frame) => `${framePath(own, frame.id)}/image`))
}

function createPictures(sentence: string, inTurn?: InTurn) {
  const addresses = new Map<string, Promise<string>>()

  function ask(path: string): Promise<string> {
    if (!inTurn) return load(path)
    const address: Promise<string> = inTurn(() => {
      // The project, or the whole page, was left while this picture waited for its turn.
      if (addresses.get(path) !== address || state.page.isDisposed) throw new Error(sentence)
      return load(path)
    })
    return address
  }

  async function load(path: string): Promise<string> {
    const send = state.page.bridge?.fetch
    const picture = await withinTime(transferTimeoutMs(0), async ({ signal, whole }) => {
      const options = { headers: authHeaders(), credentials: 'same-origin', signal } as const
      const response = await (send ? send(path, options) : fetch(apiUrl(path), options))
      return response.ok ? (await whole(response)).blob() : null
    }).catch(() => null)
    if (!picture) throw new Error(sentence)
    return URL.createObjectURL(picture)
  }

  return {
    addressOf(path: string): Promise<string> {
      const address = addresses.get(path) ?? ask(path)
      addresses.set(path, address)
      address.catch(() => {
        if (addresses.get(path) === address) addresses.delete(path) // Whoever asks next tries again.
      })
      return address
    },

    /** Frees all other pictures; one that is still on its way, as soon as it has come. */
    keepOnly(paths: readonly string[]) {
      for (const [path, address] of addresses) {
        if (paths.includes(path)) continue
        addresses.delete(path)
        address.then(URL.revokeObjectURL, () => {}) // The failure was told to whoever asked.
      }
    },
  }
}
