// What is kept of the view on the screen: one picture for the client, and for employees an archive of passes
// that an outside renderer works from.

import { byId } from '../../widgets/dom.ts'
import { handOverFile } from '../../widgets/download.ts'
import { roomFilename } from './filenames.ts'
import { packPicture } from './packing.ts'
import { state } from './state.ts'
import { setStatus } from './status.ts'

const TEXT = {
  noFrame: 'Не получилось сохранить кадр на этом устройстве.',
  preparing: 'Готовим проходы для ИИ…',
  saved: (width: number, height: number) =>
    `Проходы сохранены: 5 картинок ${width} × ${height} и описание, одним архивом.`,
  noPasses: 'Не получилось сохранить проходы на этом устройстве.',
}

/**
 * True from the press until the archive is handed over or has failed. Both exports look at it, so
 * no single frame is taken while passes are being made.
 */
let isExporting = false

export function wireExports() {
  byId('frame-save').addEventListener('click', () => void saveFrame())
  const passes = byId('passes-save')
  // The parameter's presence is enough, whatever its value: ?passes shows the button.
  passes.hidden = !new URLSearchParams(location.search).has('passes')
  passes.addEventListener('click', () => void savePasses())
}

async function saveFrame() {
  const { scene } = state
  if (!scene) return
  scene.tour.pause()
  await scene.mirrorsReady
  // Checked after the wait, since an export may have begun while the mirrors were getting ready.
  if (isExporting) return
  try {
    const picture = await scene.still(packPicture)
    if (picture) await handOver(picture, roomFilename('png'))
  } catch (error) {
    console.warn(error)
    setStatus(TEXT.noFrame, 'error')
  }
}

/**
 * The flag is set before the first await, so a second call finds it and returns. The finally block
 * frees the button after a failure too.
 */
async function savePasses() {
  const { scene } = state
  if (isExporting || !scene) return
  const button = byId<HTMLButtonElement>('passes-save')
  isExporting = true
  button.disabled = true
  setStatus(TEXT.preparing)
  try {
    await scene.mirrorsReady
    const { packPasses } = await import('./pass-archive.ts')
    const { archive, width, height } = await packPasses(scene)
    const isSaved = await handOver(archive, roomFilename('zip', { prefix: 'komnata-prohody' }))
    // A file that was not handed over, without an error, is no failure: the line about preparing
    // is just cleared.
    if (isSaved) setStatus(TEXT.saved(width, height), 'saved')
    else setStatus('')
  } catch (error) {
    console.warn(error)
    setStatus(TEXT.noPasses, 'error')
  } finally {
    isExporting = false
    button.disabled = false
  }
}

/**
 * The bridge is looked up at each call; without one, handOverFile gets undefined in place of
 * saveFile.
 */
const handOver = (file: Blob, name: string) => handOverFile(file, name, state.page.bridge?.saveFile)
