// Hands a file to the employee as an ordinary download of the browser.

const RELEASE_MS = 1000

export function downloadFile(file: Blob, filename: string) {
  const address = URL.createObjectURL(file)
  const link = Object.assign(document.createElement('a'), { href: address, download: filename })
  document.body.append(link)
  link.click()
  link.remove()
  setTimeout(() => URL.revokeObjectURL(address), RELEASE_MS)
}
