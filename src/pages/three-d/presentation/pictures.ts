// Pictures of the designed room: a snapshot of what the scene shows now, and the three views for the
// client, which also go into a published version. The editor stands still while one is taken.

import { handOverFile } from '../../../widgets/download.ts'
import { sentenceOf } from '../../../widgets/failures.ts'
import { isLocked, lock } from '../activity.ts'
import { operations } from '../operations.ts'
import type { CameraPreset, EditorScene } from '../scene-port.ts'
import { state } from '../state.ts'

const TEXT = {
  notReady: '3D-сцена ещё не готова.',
  busy: 'Снимок уже подготавливается.',
  moving: 'Сначала завершите перемещение предмета.',
  noSnapshot: 'Не удалось подготовить снимок. Попробуйте ещё раз.',
  snapshotTaken: 'Снимок 3D-комнаты скачивается.',
  noFrame: 'Не удалось подготовить кадр.',
  frameTaken: 'Кадр презентации скачивается.',
}

const UNNAMED = 'проект-потолка'
const FRAME_SIZE = { width: 1600, height: 1000 }

/** In the order in which a version takes them. */
export const PRESENTATION_KINDS: readonly CameraPreset[] = ['general', 'ceiling', 'detail']

const FRAME_NAMES: Record<CameraPreset, string> = {
  general: 'общий-вид',
  ceiling: 'потолок',
  detail: 'деталь',
}

export async function downloadScene(): Promise<void> {
  if (!state.scene) return
  const filename = `${snapshotName(state.design.name)}-3d.png`
  await download(() => takePicture(), filename, {
    done: TEXT.snapshotTaken,
    failed: TEXT.noSnapshot,
  })
}

export function downloadPresentationRender(kind: CameraPreset): Promise<void> {
  const filename = `${UNNAMED}-${FRAME_NAMES[kind]}.png`
  const texts = { done: TEXT.frameTaken, failed: TEXT.noFrame }
  return download(() => capturePresentationRender(kind), filename, texts)
}

/** The room from inside, with all its walls. Throws a sentence for the employee. */
export async function capturePresentationRender(kind: CameraPreset): Promise<Blob> {
  try {
    return await takePicture({ preset: kind, size: FRAME_SIZE })
  } catch (error) {
    throw new Error(sentenceOf(error, TEXT.noFrame), { cause: error })
  }
}

export function snapshotName(projectName: string): string {
  const words = projectName.toLowerCase().match(/[a-zа-яё0-9]+/g)
  return words?.join('-') ?? UNNAMED
}

async function download(
  take: () => Promise<Blob>,
  filename: string,
  { done, failed }: { done: string; failed: string },
) {
  try {
    const isHandedOver = await handOverFile(await take(), filename, state.page.bridge?.saveFile)
    operations.say('object-status', isHandedOver ? done : '')
  } catch (error) {
    operations.say('object-status', sentenceOf(error, failed), 'refused')
  }
}

async function takePicture(options?: Parameters<EditorScene['still']>[1]): Promise<Blob> {
  const { scene } = state
  if (!scene) throw new Error(TEXT.notReady)
  // Between two pictures of a version a snapshot would be in the next one's way.
  if (isLocked('capture') || (!options && isLocked('publish'))) throw new Error(TEXT.busy)
  if (isLocked('drag', 'gizmo')) throw new Error(TEXT.moving)
  const unlock = lock('capture')
  try {
    await scene.fixturesReady
    const picture = await scene.still(readPng, options)
    if (!picture) throw new Error('The canvas gave no picture')
    return picture
  } finally {
    unlock()
  }
}

/** The canvas is copied at once, and packed while the scene goes on. */
const readPng = (canvas: HTMLCanvasElement) =>
  new Promise<Blob | null>((resolve) => {
    if (isBlank(canvas)) resolve(null)
    else canvas.toBlob(resolve, 'image/png')
  })

/** A phone may have taken its graphics memory back: the picture would be an empty one. */
export const isBlank = (canvas: HTMLCanvasElement) =>
  canvas.getContext('webgl2')?.isContextLost() !== false
