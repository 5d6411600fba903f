/*
 * Runs the placements against a stubbed network that first refuses every model and then delivers
 * them. Fake timers carry the test across the pauses before models are asked for again. The status
 * text shows when a round of loading has ended.
 */
import { afterEach, expect, test, vi } from 'vitest'
import type { CatalogModel } from '../../../core/catalog-model/types.ts'
import { createPlacements } from './placements.ts'

const origin = { x: 0, y: 0, z: 0 }
const dimensions = { x: 1, y: 1, z: 1 }
const catalog = ['Зеркало', 'Торшер'].map((name) => ({
  id: name,
  version: '1',
  name,
  assetUrl: `/${name}.glb`,
  dimensions,
  mount: { point: origin },
})) as unknown as CatalogModel[]
const placed = (modelId: string) => ({
  id: modelId,
  modelId,
  modelVersion: '1',
  position: origin,
  rotationY: 0,
  scale: dimensions,
})
/**
 * A glTF with one empty scene parses without any further request.
 */
const emptyModel = { asset: { version: '2.0' }, scene: 0, scenes: [{}] }

afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

test('models that did not come are asked for again, also while others are placed', async () => {
  vi.useFakeTimers()
  vi.spyOn(console, 'warn').mockReturnValue()
  const status = { textContent: '' }
  vi.stubGlobal('document', { getElementById: () => status })
  const request = vi.fn(async () => new Response(null, { status: 503 }))
  vi.stubGlobal('fetch', request)
  const onArrival = vi.fn()
  const { show } = createPlacements({ catalog, retire() {}, onArrival })
  const said = (text: string) => vi.waitFor(() => expect(status.textContent).toBe(text))

  show([placed('Зеркало')])
  await said('Не загрузились модели: Зеркало. Показаны только их габариты.')
  show([placed('Зеркало'), placed('Торшер')])
  expect(status.textContent).toBe('Загружаю модели…')
  await said('Не загрузились модели: Зеркало, Торшер. Показаны только их габариты.')
  await vi.advanceTimersByTimeAsync(5000)
  // One request for the first call of `show`, two for the second, and two more when both models
  // are asked for again.
  expect(request).toHaveBeenCalledTimes(5)

  request.mockImplementation(async () => Response.json(emptyModel))
  await vi.advanceTimersByTimeAsync(10_000)
  await said('')
  // Once for each model, and not for the rounds that failed.
  expect(onArrival).toHaveBeenCalledTimes(2)
})
