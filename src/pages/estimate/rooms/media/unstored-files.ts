// What a full phone could not store. A photo is taken once, and a note is spoken once: they wait here
// until there is room for them, or until somebody lets them go.

import { localId } from '../../../../data/ids.ts'
import { refreshLocalAttachments } from './attachments.ts'
import { type FileHome, isSameHome } from './file-home.ts'

export interface UnstoredFile {
  id: string
  home: FileHome
  name: string
  error: string
  isBusy: boolean
  /** Answers the reason when it fails again. */
  store(): Promise<string | null>
}

let files: readonly UnstoredFile[] = []

export const unstoredFiles = (home: FileHome) => files.filter((file) => isSameHome(file.home, home))

export function keepUnstored(file: Omit<UnstoredFile, 'id' | 'isBusy'>) {
  files = [...files, { ...file, id: localId('file'), isBusy: false }]
  refreshLocalAttachments(file.home)
}

export function dropUnstored(file: UnstoredFile) {
  files = files.filter((entry) => entry !== file)
  refreshLocalAttachments(file.home)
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
