/*
 * Publishes room projects through a running service and checks what clients, employees and the
 * printed estimate get to see of them. One service and one project made from an estimate serve
 * several tests, so what one test saves is there for the next. The order therefore matters: the
 * first test saves the project and so brings it to revision 2, which the second and third ask for
 * by number. Requests by owner and anna are signed in, those by client are not.
 */
import sharp from 'sharp'
import { expect, test } from 'vitest'
import { catalogModels, validatedSnapshots } from '../../../src/core/catalog-model/index.ts'
import { createDesignSession, designRoom } from '../../../src/core/design-commands/index.ts'
import { newProjectDesign } from '../../../src/core/three-d-project/index.ts'
import { createService } from '../index.ts'
import { caller, MODULE, signIn, withDepth } from '../test-client.ts'

const service = await createService()
const owner = await signIn(service, 'owner')
const anna = await signIn(service, 'anna')
const client = caller(service)

const PROJECTS = '/api/admin/three-d-projects'
const room = { estimateId: 'estimate-demo-studio', roomId: 'studio' }
const { project } = (await owner('POST', `${PROJECTS}/from-estimate`, room)).body

const png = await sharp({ create: { width: 16, height: 10, channels: 3, background: '#888' } })
  .png()
  .toBuffer()
const imageDataUrl = `data:image/png;base64,${png.toString('base64')}`

/**
 * Leaves the version without pictures, so that a test can send them one by one and as another
 * person. Employees reach a version by its id, clients by its public token, and the two are not
 * interchangeable here.
 */
async function publish(id: string, expectedRevision: number) {
  const fields = { expectedRevision, mode: 'technical' }
  const { status, body } = await owner('POST', `${PROJECTS}/${id}/releases`, fields)
  expect(status).toBe(201)
  const frames = `/api/admin/three-d-releases/${body.release.id}/renders`
  const send = (kind: string, who = owner) => who('POST', frames, { kind, imageDataUrl })
  return {
    release: body.release,
    send,
    address: `/api/three-d-releases/${body.release.publicToken}`,
  }
}

/**
 * All three kinds go out at once, so the version must become ready whatever order they arrive in.
 */
async function publishWhole(expectedRevision: number, id = project.id) {
  const { release, send, address } = await publish(id, expectedRevision)
  // On a slow line one picture may be repeated while the next is on its way.
  await Promise.all(['general', 'ceiling', 'detail'].map((kind) => send(kind)))
  return { release, address }
}

test('a version opens for its client with the third picture, and never changes', async () => {
  const releases = `${PROJECTS}/${project.id}/releases`
  // Fields are spread last, so a case can replace the valid revision 1 with its own.
  const ask = (fields: object) => owner('POST', releases, { expectedRevision: 1, ...fields })
  expect((await ask({ expectedRevision: 9, mode: 'technical' })).status).toBe(409)
  // The revision is right this time, so the conflict comes from the mode alone.
  expect((await ask({ mode: 'measured-ai' })).status).toBe(409)

  const { release, send, address } = await publish(project.id, 1)
  expect(release).toMatchObject({ status: 'preparing', sourceRevision: 1, roomSpec: {} })
  // Neither the other employee's picture nor the unknown kind may count towards the three. If one
  // did, the version would already be open after two good pictures, and the client's request below
  // would not get 404.
  expect((await send('general', anna)).status).toBe(404)
  expect((await send('selfie')).status).toBe(400)
  await send('general')
  await send('ceiling')
  expect((await client('GET', address)).status).toBe(404)
  expect((await send('detail')).body.release.status).toBe('ready')

  // The client's address needs no rights, so even a wrong admin token must not get in the way.
  const seen = await client('GET', address, undefined, { 'x-admin-token': 'wrong' })
  expect(seen.status).toBe(200)
  expect(seen.headers.get('access-control-allow-origin')).toBe('*')
  expect(seen.body.release).toMatchObject({
    roomSpec: project.roomSpec,
    company: { name: 'Тавелон', theme: { primaryColor: '#1565c0' } },
    scene: { obstacles: project.obstacles },
  })
  const { variants, placementCatalog, scene } = seen.body.release
  // The editor's session is opened with the catalogue and obstacles that the client received. Each
  // variant must come out as it went in, which shows that the published data is enough to open it
  // without corrections.
  const context = designRoom(project.roomSpec, placementCatalog, {
    snapshot: true,
    sceneObstacles: scene.obstacles,
  })
  for (const { design } of variants)
    expect(createDesignSession(design, context)).toMatchObject({ design })

  const page = await client('GET', `/presentation.html?release=${release.publicToken}`)
  // If the page holds no picture, the address becomes an empty string and the comparison of bytes
  // below fails.
  const picture = new TextDecoder().decode(page.body).match(/src="(\/api[^"]+)"/)?.[1] ?? ''
  expect((await client('GET', picture)).body).toEqual(new Uint8Array(png))

  // Saving without obstacles raises the project to revision 2. The client's answer must still
  // equal the one seen before, old obstacles included.
  await owner('PUT', `${PROJECTS}/${project.id}`, {
    moduleKey: MODULE,
    project: { ...project, obstacles: [] },
  })
  expect((await client('GET', address)).body).toEqual(seen.body)
})

test('a client’s choice is checked, answered at the next visit and shown to the employee', async () => {
  const { release, address } = await publishWhole(2)
  const { variants, placementCatalog } = (await client('GET', address)).body.release
  const [{ id: variantId, name, design }] = variants
  const choose = (fields: object) =>
    client('POST', `${address}/selection`, withDepth({ variantId, design, ...fields }))

  const plant = placementCatalog.find((model: { id: string }) => model.id === 'plant')
  // Everything but the position is valid, so the position alone decides whether the plant is
  // accepted.
  const place = (position: unknown) => ({
    id: 'my-plant',
    modelId: plant.id,
    modelVersion: plant.version,
    position,
    rotationY: 0,
    scale: { x: 1, y: 1, z: 1 },
  })
  // Each case spoils one thing in an otherwise valid choice, so that a 400 can have only one
  // cause.
  const refused: [what: string, fields: object][] = [
    ['an unknown variant', { variantId: 'variant-9' }],
    ['no design', { design: null }],
    ['depth for a design', { design: 'DEEP' }],
    ['another drop', { design: { ...design, drop: 3 } }],
    ['depth for lamps', { design: { ...design, items: ['DEEP'] } }],
    ['a plant in the wall', { design: { ...design, placements: [place({ x: 0, y: 0, z: 0 })] } }],
    ['a load of plants', { design: { ...design, placements: Array(9_000).fill({}) } }],
  ]
  for (const [what, fields] of refused) {
    const answer = await choose(fields)
    // The name of the case is part of the comparison, so a failure tells which one it was.
    expect([what, answer.status, typeof answer.body.error]).toEqual([what, 400, 'string'])
  }
  // None of the refused choices may have left a trace.
  expect((await client('GET', address)).body.release).not.toHaveProperty('selection')

  // The unknown key is not a reason to refuse: the choice is accepted and the position is kept
  // with x, y and z only.
  const position = { x: 5, y: 0, z: 2, more: 'DEEP' }
  const chosen = await choose({ design: { ...design, drop: 0.2, placements: [place(position)] } })
  expect(chosen.status).toBe(200)
  const { selection } = chosen.body
  expect(selection).toMatchObject({ variantId, variantName: name, design: { drop: 0.2 } })
  expect(selection.design.placements[0].position).toEqual({ x: 5, y: 0, z: 2 })
  expect((await client('GET', address)).body.release.selection).toEqual(selection)

  const { projects } = (await owner('GET', `${PROJECTS}?module=${MODULE}`)).body
  const listed = projects.find((entry: { id: string }) => entry.id === project.id)
  // A client's choice is not a change of the project, so its revision stays at 2 and an employee's
  // open page does not become outdated.
  expect(listed.revision).toBe(2)
  expect(listed.clientReleases[0]).toMatchObject({ publicToken: release.publicToken })
  expect(listed.clientSelections).toMatchObject([{ design: selection.design, variantName: name }])
  expect(listed.clientSelections[0].warnings).toContainEqual({
    what: 'obstacle:column',
    reason: expect.stringContaining('column'),
  })
  expect(listed.clientSelections[0].warnings).toContainEqual({
    what: 'placements',
    reason: `Клиент поставил: ${plant.name}.`,
  })
})

test('of all who choose by one link nobody’s choice is lost, nor taken for one of today’s room', async () => {
  const { address } = await publishWhole(2)
  const [{ id: variantId, design }] = (await client('GET', address)).body.release.variants
  // Takes whole centimetres and sends metres, so 12 goes out as 0.12. Each choice waits for the
  // answer to the one before, because the order in the list is what is being checked.
  const choose = async (...centimetres: number[]) => {
    for (const drop of centimetres.map((value) => value / 100)) {
      const answer = await client('POST', `${address}/selection`, {
        variantId,
        design: { ...design, drop },
      })
      expect(answer.status).toBe(200)
    }
  }
  // Looks only at choices made by this link, since the project still holds the one from the test
  // above. Rounding is needed because 0.07 * 100 gives 7.000000000000001.
  const chosen = async () => {
    const { projects } = (await owner('GET', `${PROJECTS}?module=${MODULE}`)).body
    const { clientSelections } = projects.find(({ id }: { id: string }) => id === project.id)
    return clientSelections
      .filter(({ publicToken }: { publicToken: string }) => address.endsWith(publicToken))
      .map(({ design: { drop }, warnings }: { design: typeof design; warnings: object[] }) => ({
        centimetres: Math.round(drop * 100),
        isOfToday: !JSON.stringify(warnings).includes('по прежнему замеру'),
      }))
  }
  await choose(10, 12, 12, 10)
  // Newest first. The second 12 repeats the choice just before it and is kept once, while the last
  // 10 differs from the 12 before it and is listed again.
  const ofToday = [10, 12, 10].map((centimetres) => ({ centimetres, isOfToday: true }))
  expect(await chosen()).toEqual(ofToday)
  const back = (await client('GET', address)).body.release.selection
  expect(back.design.drop).toBe(0.1)

  const path = `/api/admin/estimates/${room.estimateId}`
  const { estimate } = (await owner('GET', path)).body
  const measured = estimate.rooms.find(({ id }: { id: string }) => id === room.roomId)
  const right = measured.measurement.vertices.filter(({ xMm }: { xMm: number }) => xMm > 0)
  // The vertices belong to the estimate fetched above and are changed in place, so sending the
  // estimate sends the moved wall. Calls add up: 10 and then -10 bring the room back to its first
  // size.
  const lengthen = (byMm: number, expectedRevision: number) => {
    for (const vertex of right) vertex.xMm += byMm
    return owner('PUT', path, { moduleKey: MODULE, estimate, expectedRevision })
  }
  await lengthen(10, estimate.revision)
  const outdated = ofToday.map((one) => ({ ...one, isOfToday: false }))
  expect(await chosen()).toEqual(outdated)
  // Syncing brings the project up to the longer room, but the choices were made for the shorter
  // one and must stay marked.
  const sync = `${PROJECTS}/${project.id}/sync-from-estimate`
  const { clientReleases } = (await owner('POST', sync, { expectedRevision: 2 })).body.project
  expect(clientReleases[0].stale).toBe(true)
  expect(await chosen()).toEqual(outdated)
  // The estimate in hand still carries its old revision, and the first save raised it by one. With
  // the old size back, the same choices count as today's again, so the mark follows the
  // measurements and is not set for good.
  await lengthen(-10, estimate.revision + 1)
  expect(await chosen()).toEqual(ofToday)

  // Drops from 4 to 24 centimetres make 21 choices, and the list holds 20: from 24 down to 5. The
  // 4 and the three choices made earlier fall out.
  await choose(...Array.from({ length: 21 }, (_, index) => index + 4))
  expect((await chosen()).map(({ centimetres }: { centimetres: number }) => centimetres)).toEqual(
    Array.from({ length: 20 }, (_, index) => 24 - index),
  )
})

test('whichever project of a room was chosen in last, its choice holds, and is asked about where the estimate has another ceiling', async () => {
  // Fetches the list anew and returns a lookup into that one answer, so it has to be called again
  // after each choice.
  const listed = async () => {
    const { projects } = (await owner('GET', `${PROJECTS}?module=${MODULE}`)).body
    return (id: string) => projects.find((one: { id: string }) => one.id === id)
  }
  // The revision is read and not written as a number, because the sync in the test above has
  // changed the project.
  const first = (await listed())(project.id)
  const fields = { expectedRevision: first.revision, project: { ...first, name: 'Копия' } }
  const copy = (await owner('POST', `${PROJECTS}/${first.id}/copy`, fields)).body.project
  const both = [first, copy]
  const links = [await publishWhole(first.revision), await publishWhole(copy.revision, copy.id)]
  const sheet = `/estimate-print.html?module=${MODULE}&estimate=${room.estimateId}&workshop`
  // The third pass repeats the first choice on the same link, down to the colour. It must still
  // take over from the copy's choice made in between, though nothing in it is new.
  for (const at of [0, 1, 0]) {
    const address = links[at]?.address
    const [{ id: variantId, design }] = (await client('GET', address ?? '')).body.release.variants
    const color = `#10101${at}`
    await client('POST', `${address}/selection`, { variantId, design: { ...design, color } })
    const projectOf = await listed()
    const asked = both.map(({ id }) =>
      projectOf(id).clientSelections.map(({ warnings }: { warnings: object[] }) =>
        JSON.stringify(warnings).includes('В смете потолок «Сатин белый'),
      ),
    )
    // Each number is the place of the first choice that carries the question about the ceiling, or
    // -1 if none does. So [0, -1] means that the first project's newest choice asks and the copy
    // is silent.
    expect(asked.map((each) => each.indexOf(true))).toEqual(at === 0 ? [0, -1] : [-1, 0])
    const printed = new TextDecoder().decode((await owner('GET', sheet)).body)
    // All shades on the sheet are collected, so a second one left over from the other project
    // would fail the test.
    expect(printed.match(/оттенок #\w+/g)).toEqual([`оттенок ${color}`])
  }
  // The question appears in answers but not in the stored versions, so it has to be worked out on
  // reading.
  expect(JSON.stringify(service.records.list('three-d-releases'))).not.toContain('В смете')
})

test('what a measurer notes on a window stays in the company', async () => {
  const path = '/api/admin/estimates/estimate-demo-flat'
  const { estimate } = (await owner('GET', path)).body
  const { id: roomId, openings } = estimate.rooms.find(
    ({ openings }: { openings?: object[] }) => openings,
  )
  openings[0].note = 'Хозяин спорит о цене'
  // Saved before the project is made, so that the note is in the measurements the project takes
  // over.
  await owner('PUT', path, { moduleKey: MODULE, estimate, expectedRevision: estimate.revision })
  const made = await owner('POST', `${PROJECTS}/from-estimate`, { estimateId: estimate.id, roomId })
  const { release, address } = await publishWhole(1, made.body.project.id)
  expect(release.roomSpec.openings[0].note).toBe(openings[0].note)
  const { roomSpec } = (await client('GET', address)).body.release
  // Only the note is taken away; the rest of the window must reach the client unchanged.
  const { note: _, ...window } = release.roomSpec.openings[0]
  expect(roomSpec.openings[0]).toEqual(window)
})

test('a room that was only drawn in the editor can be published too', async () => {
  // No estimate stands behind this project, so area and height have to come from the drawn design
  // itself.
  const drawn = await owner('POST', PROJECTS, { moduleKey: MODULE, project: newProjectDesign() })
  const { release } = await publish(drawn.body.project.id, 1)
  expect(release.roomSpec).toMatchObject({ area: 20, height: 2.7 })
})

test('every model of the catalogue may be placed, and lies at its address for everybody', async () => {
  const { threeDCatalog } = (await client('GET', `/api/modules/${MODULE}`)).body
  const models = validatedSnapshots(catalogModels(threeDCatalog))
  // Catalogue entries without an assetUrl have no model and are left out. The ids are compared in
  // order, so a model lost in validation shows up here.
  const withModel = threeDCatalog.filter((item: object) => 'assetUrl' in item)
  expect(models.map(({ id }) => id)).toEqual(withModel.map(({ id }: { id: string }) => id))
  expect(new Set(models.map(({ mount }) => mount.type)).size).toBe(3)
  for (const { assetUrl } of models) {
    const { status, headers, body } = await client('GET', assetUrl)
    expect([status, headers.get('access-control-allow-origin')]).toEqual([200, '*'])
    // A binary glTF file begins with these four letters, so this tells a real model from an error
    // page sent with status 200.
    expect(new TextDecoder().decode(body.slice(0, 4))).toBe('glTF')
  }
  // Puts zeros in place of the 24 characters before the extension. The file must be found only
  // under its exact address, not under one that merely looks alike.
  const changed = models[0]?.assetUrl.replace(/\w{24}(?=\.glb)/, '0'.repeat(24)) ?? ''
  expect((await client('GET', changed)).status).toBe(404)
})
