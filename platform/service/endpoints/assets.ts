// Models of the 3D catalogue. A changed model gets another address, so each may be kept for ever.

import { modelFile } from '../demo/catalog.ts'
import { refuse, type Service } from '../http.ts'

const TEXT = { noModel: 'Модель не найдена.' }

export function addAssets({ app }: Service) {
  app.get('/assets/:folder/:file', (call) => {
    const bytes = modelFile(call.req.path)
    if (!bytes) return refuse(call, 404, TEXT.noModel)
    return call.body(bytes, 200, {
      'Content-Type': 'model/gltf-binary',
      'Cache-Control': 'public, max-age=31536000, immutable',
    })
  })
}
