// Furniture without model files: each piece is drawn from boxes worked out of its kind and size. The
// editor, the client's viewer and the service ask the same rules where it stands and what it blocks.

export { type FurnitureAppearance, furniturePartAppearance } from './appearance.ts'
export { blocksWalking, furnitureOverlaps } from './collisions.ts'
export { batchFurnitureGeometry, finishFurnitureGeometry } from './geometry.ts'
export { describeFurniture, furnitureBottom, furniturePartBounds } from './shape.ts'
export {
  FURNITURE_COLORS,
  FURNITURE_LABELS,
  isFurnitureType,
  MOUNTED_TYPES,
  WORKTOP_COLOR,
} from './tables.ts'
export { furnitureTextureData } from './textures.ts'
export * from './types.ts'
