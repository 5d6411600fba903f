// What a full phone could not store. A photo is taken once, and a note is spoken once: they wait here
// until there is room for them, or until somebody lets them go.

import { localId } from '../../../../data/ids.ts'
import { refreshLocalAttachments } from './attachments.ts'

export interface UnstoredFile {
  id: string
  name: string
  error: string
  isBusy: boolean
  /** Answers the reason when it fails again. */
  store(): Promise<string | null>
}

const files = new Map<string, UnstoredFile[]>()

export const unstoredFiles = (roomId: string): readonly UnstoredFile[] => files.get(roomId) ?? []

export function keepUnstored(roomId: string, file: Pick<UnstoredFile, 'name' | 'error' | 'store'>) {
  const kept = { ...file, id: localId('file'), isBusy: false }
  files.set(roomId, [...unstoredFiles(roomId), kept])
  refreshLocalAttachments(roomId)
}

export function dropUnstored(roomId: string, file: UnstoredFile) {
  files.set(
    roomId,
    unstoredFiles(roomId).filter((entry) => entry !== file),
  )
  refreshLocalAttachments(roomId)
}

export async function storeAgain(roomId: string, file: UnstoredFile): Promise<void> {
  if (file.isBusy) return
  file.isBusy = true
  refreshLocalAttachments(roomId)
  const error = await file.store()
  file.isBusy = false
  if (error === null) dropUnstored(roomId, file)
  else {
    file.error = error
    refreshLocalAttachments(roomId)
  }
}
