/*
 * Checks which 3D models pass validation, and how the two list readers drop bad records without
 * losing good ones. One valid set of metadata underlies everything: the catalogue entry nests it
 * under `model`, while the published snapshot spreads it beside its version and bounds. Most cases
 * replace one top-level field of a valid value, so the outcome depends on that field alone. The
 * shared values must therefore stay valid and unchanged.
 */
import { describe, expect, test } from 'vitest'
import { catalogModels, validatedSnapshots, validateModel } from './index.ts'

const VERSION = '0123456789abcdef01234567'
const metadata = {
  units: 'm',
  upAxis: 'Y',
  dimensions: { x: 0.6, y: 0.4, z: 0.6 },
  mount: { type: 'ceiling', point: { x: 0, y: 0.4, z: 0 }, direction: { x: 0, y: 1, z: 0 } },
  polygonLimit: 100_000,
  textureLimit: 2048,
  license: ' Своя модель ',
  categoryName: 'Люстры LED',
  tags: [' люстра '],
}
const box = { min: { x: -0.3, y: 0, z: -0.3 }, max: { x: 0.3, y: 0.4, z: 0.3 } }
/**
 * The version is part of the file name. catalogModels checks only the form of both, while
 * validatedSnapshots also wants them to match.
 */
const assetUrl = `/assets/demo/lamp-${VERSION}.glb`
const entry = {
  id: 'lamp',
  name: 'Люстра',
  category: 'chandelier',
  assetUrl,
  model: { ...metadata, version: VERSION, bounds: box },
}
const snapshot = {
  id: 'lamp',
  name: 'Люстра',
  assetUrl,
  ...metadata,
  version: VERSION,
  bounds: box,
}

const wall = (x: number, y: number, z: number) => ({
  mount: { type: 'wall', point: { x: 0, y: 0, z: 0 }, direction: { x, y, z } },
})

test('a good model comes back with its texts trimmed and nothing else', () => {
  // A side of exactly 20 m is still allowed. The unknown field disappears because validateModel
  // builds its answer from named fields.
  const { model } = validateModel({ ...metadata, script: '<b>', dimensions: { x: 20, y: 1, z: 1 } })
  expect(model).toMatchObject({ license: 'Своя модель', tags: ['люстра'] })
  expect(model).not.toHaveProperty('script')
})

describe('a model is refused with the reason', () => {
  // An undefined reason means that the model must be accepted. The wall pair shows the rule for
  // directions: (0.6, 0, 0.8) has length 1 and is level, while y = 0.5 makes the length about
  // 1.118 and tilts it as well.
  const cases: [what: string, change: object, reason: RegExp | undefined][] = [
    ['feet', { units: 'ft' }, /в метрах, ось Y/],
    ['a side of 20.0001 m', { dimensions: { x: 20.0001, y: 1, z: 1 } }, /габариты/],
    ['no height', { dimensions: { x: 1, z: 1 } }, /габариты/],
    ['no mount', { mount: null }, /Укажите крепление/],
    ['a slanting wall direction', wall(0.6, 0.5, 0.8), /единичный вектор/],
    ['a level wall direction', wall(0.6, 0, 0.8), undefined],
    ['half a triangle', { polygonLimit: 1.5 }, /Лимиты/],
    ['large pictures', { textureLimit: 4096 }, /Лимиты/],
    ['a blank licence', { license: '  ' }, /лицензию/],
    ['an English category', { categoryName: 'Lamps' }, /на русском/],
    ['21 tags', { tags: Array(21).fill('лампа') }, /на русском/],
    ['no tags', { tags: [] }, undefined],
  ]
  test.each(cases)('%s', (_what, change, reason) => {
    const { error } = validateModel({ ...metadata, ...change })
    if (reason) expect(error).toMatch(reason)
    else expect(error).toBeUndefined()
  })
  // None of these has the right units at its top level, so each stops at the first check, even the
  // list that holds good metadata.
  test.each([undefined, null, 5, 'm', [], [metadata]])('%j', (value) =>
    expect(validateModel(value).error).toMatch(/в метрах/),
  )
})

describe('the catalogue', () => {
  const withModel = (change: object) => ({ ...entry, model: { ...entry.model, ...change } })

  test('keeps the order of the good ones', () => {
    // The first two are no records, the next two have no model to read, and the last address has
    // dots where the pattern wants a plain folder name.
    const hostile = [
      null,
      7,
      {},
      { ...entry, model: null },
      { ...entry, assetUrl: '/assets/../x.glb' },
    ]
    const second = { ...entry, id: 'second' }
    expect(catalogModels([entry, ...hostile, second]).map(({ id }) => id)).toEqual([
      'lamp',
      'second',
    ])
    expect(catalogModels()).toEqual([])
    expect(catalogModels('all')).toEqual([])
  })
  // Bounds may be absent here, but when present they need both corners. Half a box drops the whole
  // model, not just its bounds.
  const cases: [what: string, change: object, isKept: boolean][] = [
    ['a version in capitals', { version: VERSION.toUpperCase() }, false],
    ['half a box', { bounds: { min: { x: 0, y: 0, z: 0 } } }, false],
    ['no box at all', { bounds: undefined }, true],
  ]
  test.each(cases)('%s', (_what, change, isKept) =>
    expect(catalogModels([withModel(change)])).toHaveLength(Number(isKept)),
  )
})

test('a published model must be the very file it was published with, and a real box', () => {
  // Both corners are complete, but max.y equals min.y at 0, and a solid box needs max above min on
  // every axis.
  const flat = { ...box, max: { ...box.max, y: 0 } }
  // Twenty-four times `f` is a well-formed version, so that record fails only because its address
  // ends in another one.
  const good = validatedSnapshots([
    null,
    { ...snapshot, version: 'f'.repeat(24) },
    { ...snapshot, bounds: flat },
    snapshot,
  ])
  expect(good).toEqual([snapshot])
  // Equal values in separate objects, nested ones included: changing a returned model leaves the
  // stored snapshot as it was.
  expect(good[0]).not.toBe(snapshot)
  expect(good[0]?.bounds).not.toBe(snapshot.bounds)
})
