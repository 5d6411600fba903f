// The size, colour and height above the floor that new furniture starts with.

import {
  FURNITURE_COLORS,
  FURNITURE_TYPES,
  type FurnitureType,
  isFurnitureType,
} from '../furniture-shapes/index.ts'

interface FurnitureTemplate {
  width: number
  depth: number
  /** Of a box: how far it hangs down from the ceiling. */
  height: number
  color: string
  elevation: number
}

type Sizes = [width: number, depth: number, height: number, elevation?: number]

const SIZES: Record<FurnitureType, Sizes> = {
  wardrobe: [1.2, 0.6, 2.4],
  box: [1.2, 0.45, 0.25],
  sofa: [2.2, 0.9, 0.85],
  bed: [1.6, 2, 0.58],
  table: [1.2, 0.75, 0.75],
  chair: [0.5, 0.5, 0.88],
  tvstand: [1.8, 0.45, 0.55],
  kitchen_base: [2.4, 0.6, 0.9],
  kitchen_wall: [2.4, 0.35, 0.65, 1.55],
  fridge: [0.75, 0.7, 1.9],
  kitchen_island: [1.8, 0.85, 0.9],
  armchair: [0.85, 0.85, 0.85],
  sideboard: [1.2, 0.45, 0.85],
  shelf: [0.9, 0.4, 1.8],
  desk: [1.2, 0.65, 0.75],
  bar_stool: [0.45, 0.45, 1.05],
  dining_table: [1.4, 0.8, 0.75],
  coffee_table: [1, 0.6, 0.45],
  air_conditioner: [0.9, 0.25, 0.3, 2.05],
  curtain_rail: [2.4, 0.2, 0.2, 2.15],
  tv: [1.2, 0.2, 0.7, 1],
}

export const objectTypes = FURNITURE_TYPES

/** An unknown type gets the box. */
export function templateFor(type: unknown): FurnitureTemplate {
  const known = isFurnitureType(type) ? type : 'box'
  const [width, depth, height, elevation = 0] = SIZES[known]
  return { width, depth, height, color: FURNITURE_COLORS[known], elevation }
}

export const defaultColor = (type: unknown) => templateFor(type).color
