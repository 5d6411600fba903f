/*
 * Sends recordings to the voice endpoint of one service and checks what is proposed or refused.
 * The text of a recording arrives by a separate request, which names the recording by the hash of
 * its bytes. The tests share the service with its remembered texts and answers, so `record` gives
 * each of them new bytes and a new request id.
 */
import { expect, test } from 'vitest'
import { createService } from '../index.ts'
import { hashOf } from '../secrets.ts'
import { caller, MODULE, signIn } from '../test-client.ts'

const service = await createService()
const anna = await signIn(service, 'anna')
const anybody = caller(service)

let recordings = 0
function record(fields: object = {}) {
  recordings += 1
  const sound = Buffer.from(`звук ${recordings}`)
  const audioDataUrl = `data:audio/webm;codecs=opus;base64,${sound.toString('base64')}`
  const request = { moduleKey: MODULE, estimateId: null, roomId: 'room-new' }
  return {
    hear: (text: string) =>
      anybody('POST', '/api/heard-speech', { recording: hashOf(sound), text }),
    body: { ...request, requestId: `request-${recordings}`, audioDataUrl, ...fields },
  }
}
const send = (body: object, call = anna) => call('POST', '/api/admin/estimates/voice', body)

test('what the browser has heard beside the recording is proposed, once for each request', async () => {
  const { hear, body } = record()
  // Not awaited yet: the text is sent while this request is already under way.
  const waiting = send(body)
  await hear('Высота два семьдесят')
  const answer = await waiting
  expect(answer.status).toBe(200)
  expect(answer.body).toMatchObject({
    transcript: 'Высота два семьдесят',
    proposal: { heightMm: 2700, warnings: [], items: [] },
  })
  // The repeated request id brings back the stored answer, transcript included.
  expect((await send(body)).body).toEqual(answer.body)
})

test('a typed sentence is heard in one recording, and in silence nothing is', async () => {
  const first = record()
  await first.hear('')
  const refused = await send(first.body)
  expect([refused.status, refused.body.error]).toEqual([
    422,
    expect.stringContaining('Речь не распознана'),
  ])
  await anybody('POST', '/api/typed-speech', { moduleKey: MODULE, text: '3 на 4' })
  // The refused request may be sent again under its own id, because a refusal is not remembered as
  // an answer.
  expect((await send(first.body)).body.proposal).toMatchObject({ lengthMm: 3000, widthMm: 4000 })
  // The typed sentence was used up by the first recording, so this silent one is refused again.
  const second = record()
  await second.hear('')
  expect((await send(second.body)).status).toBe(422)
})

test('only members dictate, and only a recording', async () => {
  const { body } = record()
  expect((await send(body, anybody)).status).toBe(401)
  expect((await send({ ...body, moduleKey: 'demo-3d' })).status).toBe(403)
  expect((await send({ ...body, audioDataUrl: 'data:text/plain;base64,0J4=' })).status).toBe(400)
  // One byte more than the limit, counted before base64 makes it longer.
  const large = `data:audio/webm;base64,${Buffer.alloc(8 * 1024 * 1024 + 1).toString('base64')}`
  expect((await send({ ...body, audioDataUrl: large })).status).toBe(413)
})
