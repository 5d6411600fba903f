// The files of photos and voice notes: where they lie, and the clean-up of those that no row names.

import { selectRows } from './rows.ts'
import type { AttachmentFileStore, DatabaseAdapter } from './types.ts'

const TEXT = {
  badName: (name: string) => `недопустимое имя файла или папки «${name}».`,
}

const EXTENSIONS: Record<string, string> = {
  'image/png': 'png',
  'image/webp': 'webp',
  'audio/webm': 'webm',
  'audio/mp4': 'm4a',
  'audio/m4a': 'm4a',
  'audio/ogg': 'ogg',
}

/** Recorders add their codec to the type: "audio/webm;codecs=opus". */
export function attachmentExtension(mime: string): string {
  const [type = ''] = mime.toLowerCase().split(';')
  return EXTENSIONS[type.trim()] ?? 'jpg'
}

/** Ids also come from the service, and must not lead out of the folder. */
export function attachmentPlace(
  root: string,
  file: { estimateId: string; roomId: string; id: string; mime: string },
): { dir: string; id: string; ext: string } {
  for (const name of [file.estimateId, file.roomId, file.id]) {
    if (/^\.?$|\.\.|[/\\\0]/.test(name)) throw new Error(TEXT.badName(name))
  }
  return {
    dir: `${root}/${file.estimateId}/${file.roomId}`,
    id: file.id,
    ext: attachmentExtension(file.mime),
  }
}

/** Empty when the shell gives no address: one photo must not keep the whole estimate closed. */
export async function addressOf(files: AttachmentFileStore, path: string): Promise<string> {
  try {
    return await files.readUrl(path)
  } catch (error) {
    console.warn('[phone-store] Нет адреса файла', path, error)
    return ''
  }
}

/**
 * Deletes the files without a row: an app that is closed between a file and its row leaves them. Run
 * it before anything can be added. The folders are root / estimate / room.
 */
export async function removeOrphanFiles(
  db: DatabaseAdapter,
  files: AttachmentFileStore,
  root: string,
): Promise<{ removed: number }> {
  const estimateFolders = await entriesOf(files, [root], 'directory')
  const roomFolders = await entriesOf(files, estimateFolders, 'directory')
  const paths = await entriesOf(files, roomFolders, 'file')
  if (paths.length === 0) return { removed: 0 }
  const rows = await selectRows<{ id: string }>(
    db,
    'SELECT id FROM attachments UNION ALL SELECT id FROM access_review_attachments',
  )
  const named = new Set(rows.map(({ id }) => id))
  const orphans = paths.filter((path) => !named.has(attachmentIdOf(path)))
  await Promise.all(orphans.map((path) => files.remove(path).catch(() => {})))
  return { removed: orphans.length }
}

async function entriesOf(
  files: AttachmentFileStore,
  folders: string[],
  wanted: 'directory' | 'file',
): Promise<string[]> {
  const lists = await Promise.all(
    folders.map(async (folder) =>
      (await files.listDir(folder))
        .filter(({ type }) => (type === 'directory') === (wanted === 'directory'))
        .map(({ name }) => `${folder}/${name}`),
    ),
  )
  return lists.flat()
}

/** A photo's thumbnail is named after the photo. */
function attachmentIdOf(path: string): string {
  const name = path.slice(path.lastIndexOf('/') + 1)
  return name.replace(/\.[^.]*$/, '').replace(/-thumb$/, '')
}
