// How each part of a piece looks, so that every scene shows the same sofa.

import { isColor } from '../unknown-values.ts'
import { FURNITURE_COLORS, isFurnitureType, WORKTOP_COLOR } from './tables.ts'
import type { FurnitureItem, FurniturePart, PartRole } from './types.ts'

export interface FurnitureAppearance {
  color: string
  roughness: number
  metalness: number
  texture: 'fabric' | 'wood' | null
  /** How deep the cloth's relief looks. */
  bumpScale: number
  /** Of the bevelled edges, in metres. */
  radius: number
  segments: number
  grain: 'vertical' | 'horizontal'
  /**
   * This and the next two are set for glass only; other parts leave them out.
   */
  transparent?: true
  opacity?: number
  depthWrite?: false
}

/** Colours come from stored projects, so they may be anything. */
type ColouredItem = Pick<FurnitureItem, 'type'> & { color?: unknown; topColor?: unknown }

/**
 * For a stored type that the table does not know.
 */
const NO_TYPE_COLOR = '#70523c'

/**
 * Their body is cloth too, not only the cushions on it.
 */
const UPHOLSTERED = ['sofa', 'armchair', 'bed']
const CLOTH_ROLES: PartRole[] = ['cushion', 'linen', 'blanket', 'pillow']
const WITHOUT_WOOD = ['fridge', 'air_conditioner', 'tv', 'curtain_rail', 'box']
const SHARP_ROLES: PartRole[] = ['metal', 'gap', 'seam', 'dark']

/**
 * Only the exceptions; other hard parts get a roughness of 0.6 and a metalness of 0.
 */
const ROUGHNESS: Partial<Record<PartRole, number>> = { metal: 0.3, top: 0.35, screen: 0.12 }
const METALNESS: Partial<Record<PartRole, number>> = { metal: 0.8, screen: 0.2 }

const GLASS: FurnitureAppearance = {
  color: '#73867c',
  roughness: 0.18,
  metalness: 0.08,
  transparent: true,
  opacity: 0.45,
  depthWrite: false,
  texture: null,
  bumpScale: 0,
  radius: 0,
  segments: 1,
  grain: 'vertical',
}

/**
 * Sorts the part into glass, cloth, wood or plain, and takes the surface from that; colour is
 * worked out separately by colorOf.
 */
export function furniturePartAppearance(
  item: ColouredItem,
  { role, size, grain = 'vertical' }: FurniturePart,
): FurnitureAppearance {
  // A copy, so that a caller who changes its result does not change the shared constant.
  if (role === 'glass') return { ...GLASS }
  const isSoft = UPHOLSTERED.includes(item.type)
  const isCloth = CLOTH_ROLES.includes(role) || (isSoft && role === 'body')
  // A table's body is wood, a sofa's is cloth and a fridge's is neither, so it has no texture.
  const isWood = role === 'body' && !isSoft && !WITHOUT_WOOD.includes(item.type)
  // The radius is at most a quarter of the thinnest side, so that bevels cannot meet: a cushion
  // 0.14 m thick gets 0.035, one of 0.3 m stops at the cap of 0.045.
  return {
    color: colorOf(item, role),
    roughness: isCloth ? 0.94 : (ROUGHNESS[role] ?? 0.6),
    metalness: METALNESS[role] ?? 0,
    texture: isCloth ? 'fabric' : isWood ? 'wood' : null,
    bumpScale: isCloth ? 0.002 : 0,
    radius: SHARP_ROLES.includes(role)
      ? 0
      : Math.min(isCloth ? 0.045 : 0.006, Math.min(...size) / 4),
    segments: isCloth && role !== 'body' ? 2 : 1,
    grain,
  }
}

/**
 * The item's own colour drives the body, cushions, blanket, seams and gaps. Linen, pillows, metal,
 * dark parts and screens are fixed, and topColor affects the top alone.
 */
function colorOf(item: ColouredItem, role: PartRole): string {
  // Checked before mixing, since mixed cuts hex digits out of the string by position.
  const base = validColor(item.color, typeColor(item.type))
  switch (role) {
    case 'cushion':
      return mixed(base, 255, 0.08)
    case 'seam':
      return mixed(base, 0, 0.2)
    case 'blanket':
      return mixed(base, 255, 0.55)
    case 'gap':
      return mixed(base, 0, 0.55)
    case 'linen':
      return '#f1eee8'
    case 'pillow':
      return '#fbfaf6'
    case 'top':
      return validColor(item.topColor, WORKTOP_COLOR)
    case 'dark':
      return '#292d30'
    case 'metal':
      return '#b9b9b4'
    case 'screen':
      return '#10161c'
    default:
      return base
  }
}

const validColor = (value: unknown, otherwise: string) => (isColor(value) ? value : otherwise)

const typeColor = (type: string) => (isFurnitureType(type) ? FURNITURE_COLORS[type] : NO_TYPE_COLOR)

/** Mixes a colour with white (255) or black (0) by a share. */
function mixed(color: string, towards: number, share: number): string {
  // Needs the form #rrggbb; the three numbers are where each pair of digits starts.
  const channels = [1, 3, 5].map((start) => {
    const channel = Number.parseInt(color.slice(start, start + 2), 16)
    // Adding 0.5 before the floor rounds to the nearest whole. For a cushion on #70523c, red 112
    // gives 103.04 + 20.4 = 123.44, so 123, and the result is #7b604c.
    const value = Math.floor(channel * (1 - share) + towards * share + 0.5)
    // Without padding, a channel below 16 would give one digit and shorten the colour.
    return value.toString(16).padStart(2, '0')
  })
  return `#${channels.join('')}`
}
