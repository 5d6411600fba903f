// The passes as one archive, in a chunk of its own: no client ever needs it.

import {
  type ArchiveFile,
  edgeMap,
  PASS_FILES,
  passManifest,
  zipStore,
} from '../../core/pass-export/index.ts'
import { packPicture } from './packing.ts'
import type { ViewerScene } from './scene-port.ts'
import { openedRoom } from './state.ts'

/** The description is written first: while pictures are packed, the client may choose another ceiling. */
export async function packPasses(scene: ViewerScene) {
  const { color, depth, normal, mask, ...shown } = await scene.takePasses()
  const { width, height } = shown
  const { tag: variantId, design } = openedRoom().session
  const description = JSON.stringify(passManifest({ ...shown, variantId, design }), null, 2)
  const edges = edgeMap({
    width,
    height,
    mask: mask.data,
    depth: depth.data,
    normal: normal.data,
  })
  const pictures = [color, depth, normal, new ImageData(edges, width, height), mask]
  const files: ArchiveFile[] = []
  for (const [index, picture] of pictures.entries())
    files.push({ name: PASS_FILES[index] ?? '', data: await packPixels(picture) })
  files.push({ name: 'manifest.json', data: new TextEncoder().encode(description) })
  return { width, height, archive: new Blob([zipStore(files)], { type: 'application/zip' }) }
}

async function packPixels(picture: ImageData): Promise<Uint8Array> {
  const canvas = document.createElement('canvas')
  canvas.width = picture.width
  canvas.height = picture.height
  canvas.getContext('2d')?.putImageData(picture, 0, 0)
  const packed = await packPicture(canvas)
  return new Uint8Array(await packed.arrayBuffer())
}
