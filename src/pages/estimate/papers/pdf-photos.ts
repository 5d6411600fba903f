// A phone's photo takes some 50 MB once it is unpacked, and an estimate may hold sixty. Each is brought
// to the size of its place on paper first, one after another.

/** Canvas pixels for a layout pixel, as the pages are drawn. */
const SHARPNESS = 2

export async function shrinkPhotos(container: HTMLElement): Promise<void> {
  for (const place of container.querySelectorAll<HTMLImageElement>('.estimate-print-photos img')) {
    try {
      place.src = await fitted(place.src, place.clientHeight * SHARPNESS)
    } catch (error) {
      console.warn('[pdf] Фото печатается как есть', error)
    }
    place.loading = 'eager'
  }
}

/** Draws by way of a bitmap, whose memory can be given back; the browser keeps what an image element has loaded. */
async function fitted(address: string, height: number): Promise<string> {
  const photo = await (await fetch(address)).blob()
  const picture = await createImageBitmap(photo, { resizeHeight: height, resizeQuality: 'high' })
  const { width } = picture
  const canvas = Object.assign(document.createElement('canvas'), { width, height })
  canvas.getContext('2d')?.drawImage(picture, 0, 0)
  picture.close()
  // Not toBlob: a busy page makes it wait a second for each picture.
  const small = canvas.toDataURL('image/jpeg', 0.9)
  Object.assign(canvas, { width: 0, height: 0 })
  return small
}
