/*
 * Runs the whole way from saved notes and a client's choice to the printed sheet, through the
 * service's own endpoints. The owner stores notes and releases the estimate, then the client picks
 * a variant with a changed look. The workshop sheet must show all of this without prices, and the
 * pages and answers without the workshop parameter must not leak it.
 */
import { expect, test } from 'vitest'
import { createService } from '../index.ts'
import { type Answer, caller, MODULE, signIn } from '../test-client.ts'

const ESTIMATE = 'estimate-demo-studio'
const NOTES = ['Над окном кабель: не сверлить', 'Ключ у консьержа']
const CHOICE = 'глянцевое, точечные светильники (8), теневой контур, опуск 8 см, оттенок #101010.'
const DOUBT = 'В смете потолок «Сатин белый, над кухней ниже». Что верно, уточните в офисе.'
const LAMP = 'В 3D-проекте вместо точечных: Люстра с шестью плафонами. Что верно, уточните в офисе.'

test('who cuts and hangs a ceiling reads what its client has chosen and its measurer noted, and no client does', async () => {
  const service = await createService()
  const owner = await signIn(service, 'owner')
  const client = caller(service)
  const path = `/api/admin/estimates/${ESTIMATE}`
  const { estimate } = (await owner('GET', path)).body
  ;[estimate.rooms[0].notes, estimate.notes] = NOTES
  // The save sends back the revision that was just read, along with the changed estimate. It comes
  // before the release, so the released page is made from an estimate that already has the notes.
  const expectedRevision = estimate.revision
  await owner('PUT', path, { moduleKey: MODULE, estimate, expectedRevision })
  const { release } = (await owner('POST', `${path}/releases`)).body

  const { projects } = (await owner('GET', `/api/admin/three-d-projects?module=${MODULE}`)).body
  const [{ publicToken }] = projects[0].clientReleases
  const project = { ...projects[0], fixtureId: 'chandelier-balls' }
  await owner('PUT', `/api/admin/three-d-projects/${project.id}`, { moduleKey: MODULE, project })
  const room = `/api/three-d-releases/${publicToken}`
  const [variant] = (await client('GET', room)).body.release.variants
  // These values come back as words in CHOICE, apart from the temperature, which is expected in a
  // sentence of its own.
  const look = { finish: 'glossy', color: '#101010', edge: 'shadow', temperature: 4500 }
  const design = { ...variant.design, ...look }
  const chosen = await client('POST', `${room}/selection`, { variantId: variant.id, design })
  expect(chosen.status).toBe(200)

  const sheet = `/estimate-print.html?module=${MODULE}&estimate=${ESTIMATE}`
  const workshop = wordsOf(await owner('GET', `${sheet}&workshop`))
  for (const text of [...NOTES, `${CHOICE} ${DOUBT} ${LAMP}`, 'Клиент выбрал свет 4500 К.'])
    expect(workshop).toContain(text)
  expect(workshop).toMatch(/Потолок Сатин белый.*Выбор клиента: .* · Вариант 1: полотно/)
  expect(workshop).toContain('Полотно 27,61 м²')
  expect(workshop).not.toMatch(/₽|Итого|Черновик/)

  // The owner's ordinary sheet is checked as well: it differs from the workshop's only by the
  // missing parameter.
  const seen = [
    await owner('GET', sheet),
    await client('GET', release.url),
    await client('GET', `/presentation.html?release=${publicToken}`),
    await client('GET', room),
  ].map(wordsOf)
  for (const text of seen)
    for (const secret of [...NOTES, 'Выбор клиента', 'Клиент выбрал', 'Что верно'])
      expect(text).not.toContain(secret)
})

/**
 * Pages arrive as bytes and API answers as objects, so both become text first. Scripts and styles
 * go with their contents, other tags alone. Folding whitespace also turns non-breaking spaces into
 * plain ones, so the expected texts can be typed normally.
 */
const wordsOf = ({ body }: Answer) =>
  (body instanceof Uint8Array ? new TextDecoder().decode(body) : JSON.stringify(body))
    .replace(/<(script|style)>.*?<\/\1>|<[^>]*>/gs, ' ')
    .replace(/\s+/g, ' ')
