// The company's fixtures, how many spots there are, and the light around the ceiling.

import { lampKind, SPOT_CHOICES } from '../../../core/three-d-project/index.ts'
import { byId } from '../../../widgets/dom.ts'
import { dotted, fillSelect, setText } from '../../../widgets/parts.ts'
import { plural } from '../../../widgets/plural.ts'
import { formatPrice, selectedFixture } from '../facts.ts'
import { operations } from '../operations.ts'
import { edit } from '../project/record.ts'
import { type CatalogFixture, state } from '../state.ts'
import { input, select, showChoice, typed } from './fields.ts'

const TEXT = {
  noSpots: 'Без точек',
  spots: (count: number) => `${count} ${plural(count, 'точка', 'точки', 'точек')}`,
  note: (fixture: CatalogFixture) => {
    const { name, price, currency, unit, widthMm, heightMm, category, assetUrl } = fixture
    return dotted(
      `${name}: ${formatPrice(price, currency)}/${unit}`,
      widthMm && heightMm && `${widthMm} × ${heightMm} мм`,
      lampKind(category).isAlone && '1 люстра по центру помещения',
      assetUrl && '3D-модель подключена',
    )
  },
  noCatalog: 'Каталог ещё не заполнен: на сцене показаны условные светильники без цены.',
  laidOut: 'Раскладка светильников пересчитана. Сохраните проект, чтобы зафиксировать её.',
}

export function wireLighting() {
  fillSelect(
    select('spot-count'),
    SPOT_CHOICES.map((count) => ({
      value: String(count),
      text: count === 0 ? TEXT.noSpots : TEXT.spots(count),
    })),
  )
  select('fixture-select').addEventListener('input', () =>
    edit({ fixtureId: typed('fixture-select') || null }),
  )
  // Without kept places the spots are laid out anew.
  select('spot-count').addEventListener('input', () =>
    edit({ spots: Number(typed('spot-count')), fixturePositions: [] }),
  )
  const led = input('perimeter-led')
  led.addEventListener('input', () => edit({ led: led.checked }))
  byId('recalculate-spots').addEventListener('click', () => {
    edit({ fixturePositions: [] })
    operations.say('object-status', TEXT.laidOut)
  })
}

export function refreshLighting() {
  const { fixtureId, spots, led } = state.design
  const fixture = selectedFixture()
  showChoice(select('fixture-select'), fixtureId ?? '')
  showChoice(select('spot-count'), String(spots))
  input('perimeter-led').checked = led
  setText(byId('fixture-note'), fixture ? TEXT.note(fixture) : TEXT.noCatalog)
  byId('spot-count-field').classList.toggle('is-hidden', lampKind(fixture?.category).isAlone)
}
