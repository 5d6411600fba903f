// One view of the designed room as a set of images for an outside renderer, with their description in
// one archive.

export { depthRangeFor, refineDepthNear, refineDepthRange } from './depth.ts'
export { edgeMap, type Pixels } from './edges.ts'
export {
  PASS_CLASSES,
  PASS_FILES,
  type PassCamera,
  type PassClass,
  type PassManifest,
  passManifest,
} from './manifest.ts'
export { type ArchiveFile, crc32, zipStore } from './zip.ts'
