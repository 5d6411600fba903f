// The rows of the project sheet's table. Lengths and areas have two decimals and a point, as everywhere
// in the editor.

import { roundQuantity } from '../../../core/estimate-calculation/index.ts'
import {
  ceilingCoverage,
  type ProjectDesign,
  type ProjectRoom,
  perimeterOf,
  roomHeight,
} from '../../../core/three-d-project/index.ts'
import type { CatalogFixture } from '../state.ts'

export type SpecificationRow = [label: string, value: string]

const TEXT = {
  area: (area: string) => `${area} м²`,
  cutouts: (area: string) => ` · вырезы ${area} м²`,
  length: (length: string) => `${length} м`,
  shadow: 'Теневой',
  standard: 'Стандартный',
  niche: (wall: number, depth: string) => `Есть, стена ${wall}, ${depth} м`,
  noSpots: 'Не выбраны',
  spots: (count: number) => `${count} шт.`,
  fewerSpots: (placed: number, count: number) => `${placed} из ${count} шт. (нужна корректировка)`,
  led: 'По периметру',
  lines: (count: number, length: string) => `${count} шт., ${length} пог. м`,
  openings: (count: number) => `${count} проём(а)`,
  noOpenings: 'Не указаны',
  furniture: (count: number) => `${count} предмет(а)`,
  noFurniture: 'Не указана',
  no: 'Нет',
}

const CANVASES: Record<ProjectDesign['material'], string> = {
  matte: 'Белое матовое полотно',
  satin: 'Белое сатиновое полотно',
  glossy: 'Белое глянцевое полотно',
}

type Fixture = Pick<CatalogFixture, 'name' | 'category'>

export function specificationOf(
  design: Readonly<ProjectDesign>,
  { room, fixture }: { room: ProjectRoom; fixture: Fixture | null },
): SpecificationRow[] {
  const { contour, material, profileStyle, curtainNiche, led, lightLines } = design
  const { materialArea, cutArea } = ceilingCoverage(room)
  const cutouts = cutArea === 0 ? '' : TEXT.cutouts(metres(cutArea))
  const lineLength = lightLines.reduce((sum, { length }) => sum + length, 0)
  const [openings, furniture] = [design.openings.length, design.obstacles.length]
  return [
    ['Площадь полотна', TEXT.area(metres(materialArea)) + cutouts],
    ['Периметр', TEXT.length(metres(perimeterOf(contour)))],
    ['Высота помещения', TEXT.length(metres(roomHeight(room)))],
    ['Полотно', CANVASES[material]],
    ['Профиль', profileStyle === 'standard' ? TEXT.standard : TEXT.shadow],
    [
      'Ниша под карниз',
      curtainNiche ? TEXT.niche(curtainNiche.wallIndex + 1, metres(curtainNiche.depth)) : TEXT.no,
    ],
    ['Точечные светильники', lampsText(design, fixture)],
    ['LED-подсветка', led ? TEXT.led : TEXT.no],
    [
      'Световые линии',
      lightLines.length > 0 ? TEXT.lines(lightLines.length, metres(lineLength)) : TEXT.no,
    ],
    ['Окна и двери', openings > 0 ? TEXT.openings(openings) : TEXT.noOpenings],
    ['Мебель на плане', furniture > 0 ? TEXT.furniture(furniture) : TEXT.noFurniture],
  ]
}

/** Rounded as in the estimate: 16.145 m² are 16.15 on both. */
export const metres = (value: number) => roundQuantity(value).toFixed(2)

function lampsText(
  { spots, fixturePositions }: Readonly<ProjectDesign>,
  fixture: Fixture | null,
): string {
  // A chandelier is one, whatever number of spots was chosen before it.
  const count = fixture?.category === 'chandelier' ? 1 : spots
  if (count === 0) return TEXT.noSpots
  const placed = fixturePositions.length
  const amount = placed === count ? TEXT.spots(count) : TEXT.fewerSpots(placed, count)
  return fixture ? `${amount} (${fixture.name})` : amount
}
