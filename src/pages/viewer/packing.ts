// Makes picture files out of canvases.

/** The canvas is copied at once, and packed while the page goes on. */
export const packPicture = (canvas: HTMLCanvasElement) =>
  new Promise<Blob>((resolve, reject) => {
    canvas.toBlob((packed) => {
      if (packed) resolve(packed)
      else reject(new Error('The canvas gave no picture'))
    }, 'image/png')
  })
