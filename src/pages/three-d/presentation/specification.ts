// The rows of the project sheet's table. Lengths and areas have two decimals and a point, as everywhere
// in the editor.

import { formatQuantity } from '../../../core/estimate-calculation/index.ts'
import { isHeightAssumed } from '../../../core/room-spec/index.ts'
import {
  ceilingCoverage,
  lampKind,
  type ProjectDesign,
  type ProjectRoom,
  roomHeight,
  roomPerimeter,
  wallNumbers,
} from '../../../core/three-d-project/index.ts'
import type { CatalogFixture } from '../state.ts'

/**
 * The order of the rows is the order of the table. Labels have to stay unique, as the tests look a
 * value up by its label.
 */
export type SpecificationRow = [label: string, value: string]

const TEXT = {
  area: (area: string) => `${area} м²`,
  cutouts: (area: string) => ` · вырезы ${area} м²`,
  length: (length: string) => `${length} м`,
  assumed: ' (условно, не измерена)',
  shadow: 'Теневой',
  standard: 'Стандартный',
  niche: (wall: number, depth: string) => `Есть, стена ${wall}, ${depth} м`,
  noSpots: 'Не выбраны',
  spots: (count: number) => `${count} шт.`,
  fewerSpots: (placed: number, count: number) => `${placed} из ${count} шт. (нужна корректировка)`,
  led: 'По периметру',
  named: (amount: string, lamp: string) => `${amount} (${lamp})`,
  lines: (count: number, length: string) => `${count} шт., ${length} пог. м`,
  openings: (count: number) => `${count} проём(а)`,
  noOpenings: 'Не указаны',
  furniture: (count: number) => `${count} предмет(а)`,
  noFurniture: 'Не указана',
  no: 'Нет',
}

/**
 * The Record makes the compiler ask for a name as soon as a new material is added.
 */
const CANVASES: Record<ProjectDesign['material'], string> = {
  matte: 'Белое матовое полотно',
  satin: 'Белое сатиновое полотно',
  glossy: 'Белое глянцевое полотно',
}

type Fixture = Pick<CatalogFixture, 'name' | 'category'>

/**
 * Area, perimeter and height are taken from `room`, lamps, lines, furniture and finish from
 * `design`.
 */
export function specificationOf(
  design: Readonly<ProjectDesign>,
  { room, fixture }: { room: ProjectRoom; fixture: Fixture | null },
): SpecificationRow[] {
  const { material, profileStyle, lightLines } = design
  // materialArea has the holes taken off already: 20.00 m² with a hole of 0.60 come as 19.40 and
  // 0.60. Subtracting cutArea again would count it twice.
  const { materialArea, cutArea } = ceilingCoverage(room)
  const cutouts = cutArea === 0 ? '' : TEXT.cutouts(metres(cutArea))
  const lineLength = lightLines.reduce((sum, { length }) => sum + length, 0)
  // A measured room answers for its openings even when its list is empty. The design's own list
  // counts only without a roomSpec.
  const openings = (room.roomSpec ?? design).openings.length
  const furniture = design.obstacles.length
  return [
    ['Площадь полотна', TEXT.area(metres(materialArea)) + cutouts],
    ['Периметр', TEXT.length(metres(roomPerimeter(room)))],
    ['Высота помещения', heightText(room)],
    ['Полотно', CANVASES[material]],
    ['Профиль', profileStyle === 'standard' ? TEXT.standard : TEXT.shadow],
    ['Ниша под карниз', nicheText(design, room)],
    ['Точечные светильники', lampsText(design, fixture)],
    ['LED-подсветка', ledText(design, fixture)],
    [
      'Световые линии',
      lightLines.length > 0 ? TEXT.lines(lightLines.length, metres(lineLength)) : TEXT.no,
    ],
    ['Окна и двери', openings > 0 ? TEXT.openings(openings) : TEXT.noOpenings],
    ['Мебель на плане', furniture > 0 ? TEXT.furniture(furniture) : TEXT.noFurniture],
  ]
}

/** Rounded as in the estimate: 16.145 m² are 16.15 on both. */
export const metres = (value: number) => formatQuantity(value, 2)

const heightText = (room: ProjectRoom) =>
  TEXT.length(metres(roomHeight(room))) + (isHeightAssumed(room.roomSpec ?? {}) ? TEXT.assumed : '')

function nicheText({ curtainNiche }: Readonly<ProjectDesign>, room: ProjectRoom): string {
  // The niche names a side of the contour, where an arc has many sides, and wallNumbers() gives
  // the wall that people count from 1. In a plain room index 2 is wall 3. No niche, or an index
  // without a number, reads as "Нет".
  const wall = curtainNiche && wallNumbers(room)[curtainNiche.wallIndex]
  return wall ? TEXT.niche(wall, metres(curtainNiche.depth)) : TEXT.no
}

function lampsText(
  { spots, fixturePositions }: Readonly<ProjectDesign>,
  fixture: Fixture | null,
): string {
  const { isAlone, isStrip } = lampKind(fixture?.category)
  // A lamp that hangs alone counts as one, even when six spots were chosen before it.
  const count = isAlone ? 1 : spots
  if (count === 0) return TEXT.noSpots
  const placed = fixturePositions.length
  // Any difference asks for a correction, so too many places are told of as well as too few.
  const amount = placed === count ? TEXT.spots(count) : TEXT.fewerSpots(placed, count)
  // A strip is named in the LED row instead.
  return fixture && !isStrip ? TEXT.named(amount, fixture.name) : amount
}

function ledText({ led }: Readonly<ProjectDesign>, fixture: Fixture | null): string {
  if (!led) return TEXT.no
  // Any other lamp belongs to the row of spots, so the strip then stays without a name.
  return fixture && lampKind(fixture.category).isStrip
    ? TEXT.named(TEXT.led, fixture.name)
    : TEXT.led
}
