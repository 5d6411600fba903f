// Moves the price catalogue to and from spreadsheet files. The service builds and reads the files;
// the page only carries them.

import { base64ToBytes, blobToBase64 } from '../../data/base64.ts'
import { downloadFile } from '../download.ts'

export interface CatalogFile {
  filename: string
  base64: string
  mime: string
}

export async function downloadCatalog({ filename, base64, mime }: CatalogFile) {
  downloadFile(new Blob([base64ToBytes(base64)], { type: mime }), filename)
}

export const fileBase64 = (file: File) =>
  blobToBase64(file).catch((cause) => {
    throw new Error('Не удалось прочитать файл.', { cause })
  })

export const fileFormat = (name: string) => name.slice(name.lastIndexOf('.') + 1).toLowerCase()
