// Moves the price catalogue to and from spreadsheet files. The service builds and reads the files;
// the page only carries them.

export interface CatalogFile {
  filename: string
  base64: string
  mime: string
}

const RELEASE_MS = 1000

/** Offers the file to the browser as a download. */
export async function downloadCatalog({ filename, base64, mime }: CatalogFile) {
  const bytes = Uint8Array.from(atob(base64), (letter) => letter.charCodeAt(0))
  const address = URL.createObjectURL(new Blob([bytes], { type: mime }))
  const link = Object.assign(document.createElement('a'), { href: address, download: filename })
  document.body.append(link)
  link.click()
  link.remove()
  setTimeout(() => URL.revokeObjectURL(address), RELEASE_MS)
}

export const fileBase64 = (file: File) =>
  new Promise<string>((resolve, reject) => {
    const reader = new FileReader()
    reader.onload = () => {
      const dataUrl = String(reader.result)
      resolve(dataUrl.slice(dataUrl.indexOf(',') + 1))
    }
    reader.onerror = () => reject(new Error('Не удалось прочитать файл.'))
    reader.readAsDataURL(file)
  })

/** The part of the name after its last point. */
export const fileFormat = (name: string) => name.slice(name.lastIndexOf('.') + 1).toLowerCase()
