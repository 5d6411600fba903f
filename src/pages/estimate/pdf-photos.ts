// A phone's photo takes some 50 MB once it is unpacked, and an estimate may hold sixty. Each is brought
// to the size of its place on paper first, one after another.

/** Canvas pixels for a layout pixel, as the pages are drawn. */
const SHARPNESS = 2

/** Answers a function that gives the pictures' memory back. */
export async function shrinkPhotos(container: HTMLElement): Promise<() => void> {
  const addresses: string[] = []
  for (const image of container.querySelectorAll<HTMLImageElement>('.estimate-print-photos img')) {
    const { width, height } = image.getBoundingClientRect()
    try {
      const photo = await (await fetch(image.src)).blob()
      const address = URL.createObjectURL(
        await fitted(photo, width * SHARPNESS, height * SHARPNESS),
      )
      addresses.push(address)
      image.src = address
    } catch (error) {
      console.warn('[pdf] Фото печатается в полном размере', error)
    }
  }
  return () => addresses.forEach(URL.revokeObjectURL)
}

/** The middle of the photo that fills the place. */
async function fitted(photo: Blob, width: number, height: number): Promise<Blob> {
  const picture = await createImageBitmap(photo)
  const canvas = Object.assign(document.createElement('canvas'), { width, height })
  const scale = Math.max(width / picture.width, height / picture.height)
  const [drawnWidth, drawnHeight] = [picture.width * scale, picture.height * scale]
  const context = canvas.getContext('2d')
  if (context) context.imageSmoothingQuality = 'high'
  context?.drawImage(
    picture,
    (width - drawnWidth) / 2,
    (height - drawnHeight) / 2,
    drawnWidth,
    drawnHeight,
  )
  picture.close()
  const small = await new Promise<Blob | null>((resolve) =>
    canvas.toBlob(resolve, 'image/jpeg', 0.9),
  )
  Object.assign(canvas, { width: 0, height: 0 })
  if (!small) throw new Error('The picture could not be packed')
  return small
}
