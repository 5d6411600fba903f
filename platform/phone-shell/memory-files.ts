// Attachment files in memory, for tests of the phone's store outside a browser.

import type { AttachmentFileStore } from '../../src/data/phone-store/types.ts'

export interface MemoryFiles extends AttachmentFileStore {
  /** Base64 by path; a test may read, add and damage files here. */
  files: Map<string, string>
}

export function memoryFiles(): MemoryFiles {
  const files = new Map<string, string>()
  const read = (path: string) => {
    const base64 = files.get(path)
    if (base64 === undefined) throw new Error('File does not exist.')
    return base64
  }
  return {
    files,
    async write({ dir, id, ext, base64 }) {
      const path = `${dir}/${id}.${ext}`
      files.set(path, base64)
      return path
    },
    async copyFrom(_source, from, to) {
      files.set(to, read(from))
    },
    read: async (path) => read(path),
    readUrl: async (path) => `file:///data/${path}`,
    async remove(path) {
      read(path)
      files.delete(path)
    },
    async listDir(path) {
      const entries = new Map<string, 'directory' | 'file'>()
      for (const file of files.keys()) {
        if (!file.startsWith(`${path}/`)) continue
        const [name = '', ...rest] = file.slice(path.length + 1).split('/')
        entries.set(name, rest.length > 0 ? 'directory' : 'file')
      }
      return [...entries].map(([name, type]) => ({ name, type }))
    },
  }
}
