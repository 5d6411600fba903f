// A phone's photo takes some 50 MB once it is unpacked, and an estimate may hold sixty. Each is brought
// to the size of its place on paper first, one after another.

/** Canvas pixels for a layout pixel, as the pages are drawn. */
const SHARPNESS = 2

export async function shrinkPhotos(container: HTMLElement): Promise<void> {
  for (const place of container.querySelectorAll<HTMLImageElement>('.estimate-print-photos img')) {
    try {
      place.src = fitted(await loaded(place.src), place.clientHeight * SHARPNESS)
    } catch (error) {
      console.warn('[pdf] Фото печатается как есть', error)
    }
    place.loading = 'eager'
  }
}

/** Through a blob: the browser would keep a picture from an address in its memory for minutes. */
async function loaded(address: string): Promise<HTMLImageElement> {
  const file = URL.createObjectURL(await (await fetch(address)).blob())
  try {
    return await new Promise((resolve, reject) => {
      const photo = new Image()
      photo.onload = () => resolve(photo)
      photo.onerror = () => reject(new Error(`No picture at ${address}`))
      photo.src = file
    })
  } finally {
    URL.revokeObjectURL(file)
  }
}

/** An element, unlike a bitmap, is unpacked no larger than it is drawn: that takes a third of the time. */
function fitted(photo: HTMLImageElement, height: number): string {
  const width = Math.round((height * photo.naturalWidth) / photo.naturalHeight)
  const canvas = Object.assign(document.createElement('canvas'), { width, height })
  const context = canvas.getContext('2d')
  if (!context) throw new Error('The browser gives no canvas')
  context.imageSmoothingQuality = 'high'
  context.drawImage(photo, 0, 0, width, height)
  // Not toBlob: a busy page makes it wait a second for each picture.
  const small = canvas.toDataURL('image/jpeg', 0.9)
  Object.assign(canvas, { width: 0, height: 0 })
  return small
}
