// What a full phone could not store. A photo is taken once, and a note is spoken once: they wait here
// until there is room for them, or until somebody lets them go.

import { localId } from '../../../../data/ids.ts'
import { isDiscarded, refreshLocalAttachments } from './attachments.ts'
import { type FileHome, isSameHome, roomAt } from './file-home.ts'

export interface UnstoredFile {
  id: string
  home: FileHome
  name: string
  error: string
  isBusy: boolean
  /** Answers why it has failed again; null: the file is stored. */
  store(): Promise<string | null>
}

let files: readonly UnstoredFile[] = []

export const unstoredFiles = (home: FileHome) => files.filter((file) => isSameHome(file.home, home))

/** The places of all files that still have their room: the estimate may be stored and sent without them. */
export const homesOfUnstored = () =>
  files.map(({ home }) => home).filter((home) => !isDiscarded(home))

export function keepUnstored(file: Omit<UnstoredFile, 'id' | 'isBusy'>) {
  files = [...files, { ...file, id: localId('file'), isBusy: false }]
  refreshLocalAttachments(file.home)
}

export function dropUnstored(file: UnstoredFile) {
  files = files.filter((entry) => entry !== file)
  refreshLocalAttachments(file.home)
}

/** Whether a file waits in a room that is not among these: in such a version nobody would see it any more. */
export const isFileWaitingOutside = (rooms: readonly { id: string }[]) =>
  files.some(({ home }) => roomAt(home) && !rooms.some(({ id }) => id === home.roomId))

/** Call it before another version is chosen. Answers the name of a file that still does not fit. */
export async function storeAllAgain(): Promise<string | undefined> {
  const waiting = files.filter(({ home }) => roomAt(home))
  for (const file of waiting) await storeAgain(file)
  return waiting.find((file) => files.includes(file))?.name
}

export async function storeAgain(file: UnstoredFile): Promise<void> {
  if (file.isBusy) return
  file.isBusy = true
  refreshLocalAttachments(file.home)
  const error = await file.store()
  file.isBusy = false
  if (error === null) dropUnstored(file)
  else {
    file.error = error
    refreshLocalAttachments(file.home)
  }
}
