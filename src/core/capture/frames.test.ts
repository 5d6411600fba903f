/*
 * Checks which frames of a capture walk become photos of the room, and what is said about the walk
 * afterwards. `frame` and `walk` build small sessions, and `idsOf` shortens the chosen frames to a
 * string, so one comparison covers both the choice and its order. The tests follow a frame's way:
 * the last take of each waypoint, the ones not yet taken over, the cut to a limit, the data stored
 * with the photo, and the closing sentence.
 */
import { expect, test } from 'vitest'
import {
  type CaptureFrame,
  type CaptureSession,
  chooseFramesByPriority,
  describeCaptureSession,
  frameCaptureMetadata,
  latestFramePerWaypoint,
  unimportedFrames,
} from './frames.ts'

const frame = (waypointId: string, more: Partial<CaptureFrame> = {}): CaptureFrame => ({
  role: 'frame',
  path: `/walk/${waypointId}-${more.attempt ?? 0}.jpg`,
  waypointId,
  ...more,
})
const walk = (attachments: unknown[], more: Partial<CaptureSession> = {}): CaptureSession => ({
  estimateId: 'estimate',
  roomId: 'room',
  sessionId: 'walk',
  finished: true,
  attachments,
  ...more,
})
/**
 * Cuts "/walk/" and ".jpg" off, so "/walk/a-3.jpg" reads "a-3": waypoint, then attempt, with 0 for
 * none.
 */
const idsOf = (frames: CaptureFrame[]) => frames.map(({ path }) => path.slice(6, -4)).join(' ')

test('of each waypoint the last take counts, and only frames that have a file', () => {
  const session = walk([
    frame('a', { attempt: 1 }),
    frame('b', { attempt: 2 }),
    frame('a', { attempt: 3 }),
    frame('a', { attempt: 2 }),
    { ...frame('c'), role: 'depth' },
    frame('d', { path: '' }),
    null,
  ])
  // Attempt 3 wins although attempt 2 is listed after it, and "a" stands where its winning take
  // stands, behind "b".
  expect(idsOf(latestFramePerWaypoint(session))).toBe('b-2 a-3')
  // With equal attempts the later entry wins.
  const sameTake = [frame('a', { path: '/walk/one.jpg' }), frame('a', { path: '/walk/two.jpg' })]
  expect(idsOf(latestFramePerWaypoint(walk(sameTake)))).toBe('two')
})

test('a frame is taken over once; a newer take of it may come again', () => {
  const longId = frame('w'.repeat(300))
  const session = walk([
    frame('old', { capturedAtEpochMs: 1 }),
    frame('taken anew', { capturedAtEpochMs: 9 }),
    frame('without time', { capturedAtEpochMs: 9 }),
    frame('missing'),
    longId,
  ])
  // The stored id of the long waypoint is cut to 256 characters, so the comparison must allow for
  // the cut or the frame would come again. A photo without a time counts as taken, and one from
  // another session does not.
  const photos = [
    { capture: frameCaptureMetadata(session, longId) },
    { capture: { sessionId: 'walk', waypointId: 'old', capturedAtEpochMs: 1 } },
    { capture: { sessionId: 'walk', waypointId: 'taken anew', capturedAtEpochMs: 1 } },
    { capture: { sessionId: 'walk', waypointId: 'without time' } },
    { capture: { sessionId: 'another', waypointId: 'missing' } },
    {},
  ]
  expect(idsOf(unimportedFrames(session, photos))).toBe('taken anew-0 missing-0')
})

test('a small limit keeps the views that say most, in the order of the walk', () => {
  const frames = [
    frame('spare', { waypointType: 'OVERVIEW', required: false }),
    frame('wall 1', { waypointType: 'WALL' }),
    frame('wall 2', { waypointType: 'WALL' }),
    frame('pipe', { waypointType: 'OBSTACLE' }),
    frame('whole', { waypointType: 'OVERVIEW' }),
    frame('other', { waypointType: 'ANYTHING' }),
  ]
  // With room for two, the required overview goes before the second wall. 4.9 counts as 4, and the
  // overview that is not required is still left out at 5.
  const chosen: [limit: number, ids: string][] = [
    [2, 'wall 1-0 whole-0'],
    [4.9, 'wall 1-0 wall 2-0 pipe-0 whole-0'],
    [5, 'wall 1-0 wall 2-0 pipe-0 whole-0 other-0'],
    [0, ''],
    [-3, ''],
    [Number.NaN, ''],
  ]
  for (const [limit, ids] of chosen)
    expect(idsOf(chooseFramesByPriority(frames, limit)), `limit ${limit}`).toBe(ids)
})

test('a frame tells the photo where it was taken', () => {
  const taken = frame('w'.repeat(300), { waypointLabel: 'Стена А', camera: { fx: 900, secret: 1 } })
  // `secret` is not passed on: what is kept of the camera is limited to known fields.
  expect(frameCaptureMetadata({ sessionId: 'walk' }, taken)).toEqual({
    sessionId: 'walk',
    waypointId: 'w'.repeat(256),
    label: 'Стена А',
    camera: { fx: 900 },
  })
})

test('the walk is summed up', () => {
  // These counts are used even though the session's attachments are empty; without a summary, as
  // in the last case, the frames are counted from the attachments.
  const summary = { frames: 12, requiredDone: 10, requiredTotal: 10, lowLightFrames: 2 }
  const done = 'Съёмка завершена: обязательных пунктов 10 из 10, кадров 12; при плохом свете — 2.'
  expect(describeCaptureSession(walk([], { summary }), 12)).toBe(
    `${done} Все кадры добавлены в фото помещения.`,
  )
  expect(describeCaptureSession(walk([], { summary }), 8, { limitReached: true })).toBe(
    `${done} В фото помещения добавлено 8 (лимит 8 фото), остальные кадры сохранены в съёмке на телефоне.`,
  )
  expect(describeCaptureSession(walk([frame('a')], { finished: false }), 0)).toBe(
    'Съёмка не завершена: обязательных пунктов 0 из 0, кадров 1. Нажмите «Снять помещение», чтобы продолжить с того же места.',
  )
})
