// The company's fixtures, how many spots there are, and the light around the ceiling.

import { byId } from '../../../widgets/dom.ts'
import { dotted, setText } from '../../../widgets/parts.ts'
import { formatPrice, selectedFixture } from '../facts.ts'
import { operations } from '../operations.ts'
import { edit } from '../project/record.ts'
import { type CatalogFixture, state } from '../state.ts'
import { input, select, showChoice, typed } from './fields.ts'

const TEXT = {
  note: ({ name, price, unit, widthMm, heightMm, category, assetUrl }: CatalogFixture) =>
    dotted(
      `${name}: ${formatPrice(price)} ₽/${unit}`,
      widthMm && heightMm && `${widthMm} × ${heightMm} мм`,
      category === 'chandelier' && '1 люстра по центру помещения',
      assetUrl && '3D-модель подключена',
    ),
  noCatalog: 'Каталог ещё не заполнен: на сцене показаны условные светильники без цены.',
  laidOut: 'Раскладка светильников пересчитана. Сохраните проект, чтобы зафиксировать её.',
}

export function wireLighting() {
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
  byId('spot-count-field').classList.toggle('is-hidden', fixture?.category === 'chandelier')
}
