// Writes the request that carries a photo. As text a photo has eleven million letters, and the page
// would stand still over each.

import { blobToDataUrl } from '../../../../data/base64.ts'

addEventListener('message', ({ data: file }: MessageEvent<File>) => {
  blobToDataUrl(file).then(
    (imageDataUrl) => {
      const body = JSON.stringify({ imageDataUrl })
      postMessage(new Blob([body], { type: 'application/json' }))
    },
    () => postMessage(null),
  )
})
