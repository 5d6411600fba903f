// Photos that only members of the company may see, in an image of the page.

import { apiUrl } from '../../../../data/data-source/api-url.ts'
import { authHeaders, authToken } from '../../session.ts'

/** The path that each image is to show by now: the answer for an earlier one may come late. */
const wanted = new WeakMap<HTMLImageElement, string | null>()

/**
 * An employee's cookie goes with each image. The owner's typed password is a header, which only a
 * request of the page can carry. Null shows nothing.
 */
export async function showServicePicture(image: HTMLImageElement, path: string | null) {
  wanted.set(image, path)
  const picture = path !== null && authToken() ? await readPicture(path) : null
  if (wanted.get(image) !== path) return
  if (path === null) return image.removeAttribute('src')
  // Asked for by the image itself, a picture that does not come is reported by its `error` event.
  const address = picture ? URL.createObjectURL(picture) : apiUrl(path)
  if (picture) image.addEventListener('load', () => URL.revokeObjectURL(address), { once: true })
  image.src = address
}

const readPicture = (path: string): Promise<Blob | null> =>
  fetch(apiUrl(path), { headers: authHeaders(), credentials: 'same-origin' })
    .then((response) => (response.ok ? response.blob() : null))
    .catch(() => null)
