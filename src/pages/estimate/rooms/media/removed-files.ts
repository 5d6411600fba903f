// The phone deletes a photo or a note at once, and often it was the only copy. So its content is read
// first, and can be stored again for some seconds.

import type { LocalVoiceNote } from '../../../../data/data-source/contract.ts'
import { offerUndo } from '../undo-notice.ts'
import { isDiscarded } from './attachments.ts'
import type { FileHome } from './file-home.ts'

interface Removal {
  text: string
  /** False: the file is still there. */
  remove(): Promise<boolean>
  storeAgain(content: Blob): Promise<unknown>
}

export async function removeFile(
  home: FileHome,
  file: LocalVoiceNote,
  { text, remove, storeAgain }: Removal,
) {
  const content = await contentOf(file)
  // Each removed file has a notice of its own: a second tap in the same place removes the next one.
  if ((await remove()) && content)
    offerUndo(`removed-${file.id}`, text, () => {
      if (!isDiscarded(home)) void storeAgain(content)
    })
}

/** Null for a file that the phone has lost; nothing is left of it to bring back. */
async function contentOf({ url, mime }: LocalVoiceNote): Promise<Blob | null> {
  if (!url) return null
  try {
    const answer = await fetch(url)
    return answer.ok ? new Blob([await answer.blob()], { type: mime }) : null
  } catch (error) {
    console.warn('[attachments]', error)
    return null
  }
}
