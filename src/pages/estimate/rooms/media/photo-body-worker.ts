// Writes the request that carries a photo. As text a photo has eleven million letters, and the page
// would stand still over each.

addEventListener('message', ({ data: file }: MessageEvent<File>) => {
  const reader = new FileReader()
  reader.onload = () => {
    const body = JSON.stringify({ imageDataUrl: reader.result })
    postMessage(new Blob([body], { type: 'application/json' }))
  }
  reader.onerror = () => postMessage(null)
  reader.readAsDataURL(file)
})
