// Decides which models of the company's 3D catalogue may be placed in a room. Refused models are left
// out of the lists; whoever maintains the catalogue asks `validateModel` for the reason.

import { type Fields, isPlainRecord } from '../unknown-values.ts'
import type { Box3, CatalogModel, ModelMetadata, ModelMount, Point3 } from './types.ts'

export type * from './types.ts'

export const MODEL_LIMITS = { triangles: 100_000, textureSize: 2048, textures: 8 }

const MAX_SIZE_M = 20
const DIRECTION_ERROR = 1e-6
const MAX_LICENSE_LENGTH = 500
const MAX_WORD_LENGTH = 80
const MAX_TAGS = 20

const TEXT = {
  units: 'Модель должна быть в метрах, ось Y — вверх.',
  dimensions: 'Укажите габариты модели в метрах (от 0 до 20 м).',
  mount: 'Укажите крепление: пол, потолок или стена, точку и направление.',
  direction:
    'Направление крепления: единичный вектор к поверхности (пол: 0,-1,0; потолок: 0,1,0; стена: горизонтально).',
  limits: 'Лимиты: до 100000 треугольников и до 2048 пикселей на сторону текстуры.',
  license: 'Укажите лицензию и право использования модели.',
  words: 'Категория и теги для поиска должны быть на русском.',
}

const VERSION = /^[0-9a-f]{24}$/
const ASSET_URL = /^\/assets\/[a-z0-9-]+\/[a-z0-9-]+-[0-9a-f]{24}\.glb$/

type ModelAnswer =
  { model: ModelMetadata; error?: undefined } | { error: string; model?: undefined }

export function validateModel(value: unknown): ModelAnswer {
  if (!isPlainRecord(value) || value.units !== 'm' || value.upAxis !== 'Y')
    return { error: TEXT.units }
  const { polygonLimit, textureLimit, license, categoryName, tags } = value
  const dimensions = readPoint(value.dimensions)
  if (!dimensions || !hasModelSize(value.dimensions)) return { error: TEXT.dimensions }
  const mount = readMount(value.mount)
  if (!mount) return { error: TEXT.mount }
  if (!pointsAtSurface(mount)) return { error: TEXT.direction }
  if (
    !isWholeUpTo(polygonLimit, MODEL_LIMITS.triangles) ||
    !isWholeUpTo(textureLimit, MODEL_LIMITS.textureSize)
  )
    return { error: TEXT.limits }
  if (typeof license !== 'string' || !license.trim() || license.length > MAX_LICENSE_LENGTH)
    return { error: TEXT.license }
  if (!isRussian(categoryName) || !isTagList(tags)) return { error: TEXT.words }
  return {
    model: {
      units: 'm',
      upAxis: 'Y',
      dimensions,
      mount,
      polygonLimit,
      textureLimit,
      license: license.trim(),
      categoryName: categoryName.trim(),
      tags: tags.map((tag) => tag.trim()),
    },
  }
}

/** The models of the company's present catalogue. */
export function catalogModels(catalog: unknown = []): CatalogModel[] {
  return recordsOf(catalog).flatMap((entry) => {
    const { model: stored, assetUrl } = entry
    if (
      !isPlainRecord(stored) ||
      !matches(VERSION, stored.version) ||
      !matches(ASSET_URL, assetUrl)
    )
      return []
    const { model } = validateModel(stored)
    const { version, bounds } = stored
    // Half a box would break the check of every design that places the model.
    if (!model || (bounds !== undefined && !hasCorners(bounds))) return []
    const { id, name, category } = entry as { id: string; name: string; category: string }
    return [
      {
        id,
        name,
        catalogCategory: category,
        assetUrl,
        ...model,
        version,
        ...(bounds && { bounds }),
      },
    ]
  })
}

/** The models that a client's version was published with. */
export function validatedSnapshots(catalog: unknown = []): CatalogModel[] {
  return recordsOf(catalog)
    .filter(({ version, assetUrl, bounds, ...model }) => {
      if (!matches(VERSION, version) || !matches(ASSET_URL, assetUrl)) return false
      if (!assetUrl.endsWith(`-${version}.glb`)) return false
      return validateModel(model).model && hasCorners(bounds) && isSolid(bounds)
    })
    .map((record) => JSON.parse(JSON.stringify(record)) as CatalogModel)
}

/** Anything but a record is no model, and hides none of the others. */
const recordsOf = (catalog: unknown): Fields[] =>
  Array.isArray(catalog) ? catalog.filter(isPlainRecord) : []

const matches = (pattern: RegExp, value: unknown): value is string =>
  typeof value === 'string' && pattern.test(value)

function readPoint(value: unknown): Point3 | null {
  if (!isPlainRecord(value)) return null
  const { x, y, z } = value
  return [x, y, z].every(Number.isFinite) ? ({ x, y, z } as Point3) : null
}

const hasModelSize = (dimensions: unknown) =>
  Object.values(dimensions as Fields).every(
    (side) => typeof side !== 'number' || (side > 0 && side <= MAX_SIZE_M),
  )

function readMount(value: unknown): ModelMount | null {
  if (!isPlainRecord(value)) return null
  const { type } = value
  const point = readPoint(value.point)
  const direction = readPoint(value.direction)
  if ((type !== 'floor' && type !== 'ceiling' && type !== 'wall') || !point || !direction)
    return null
  return { type, point, direction }
}

function pointsAtSurface({ type, direction: { x, y, z } }: ModelMount): boolean {
  if (Math.abs(Math.hypot(x, y, z) - 1) > DIRECTION_ERROR) return false
  if (type === 'wall') return Math.abs(y) <= DIRECTION_ERROR
  return x === 0 && z === 0 && y === (type === 'floor' ? -1 : 1)
}

const isWholeUpTo = (value: unknown, limit: number): value is number =>
  Number.isInteger(value) && Number(value) >= 1 && Number(value) <= limit

const isRussian = (value: unknown): value is string =>
  typeof value === 'string' && value.length <= MAX_WORD_LENGTH && /[а-яё]/i.test(value)

const isTagList = (value: unknown): value is string[] =>
  Array.isArray(value) && value.length <= MAX_TAGS && value.every(isRussian)

const hasCorners = (value: unknown): value is Box3 =>
  isPlainRecord(value) && readPoint(value.min) !== null && readPoint(value.max) !== null

const isSolid = ({ min, max }: Box3) => max.x > min.x && max.y > min.y && max.z > min.z
