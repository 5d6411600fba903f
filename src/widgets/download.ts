// Hands a file to the employee: as a download of the browser, or in the app through the phone's share sheet.

/** How long the file's address holds: some browsers ask first whether the file is wanted. */
const RELEASE_MS = 10_000

export function downloadFile(file: Blob, filename: string) {
  const address = URL.createObjectURL(file)
  const link = Object.assign(document.createElement('a'), { href: address, download: filename })
  document.body.append(link)
  link.click()
  link.remove()
  setTimeout(() => URL.revokeObjectURL(address), RELEASE_MS)
}

/**
 * For pages that also run in the app, whose web view ignores downloads: there the bridge saves the file.
 * False: the employee has closed the share sheet.
 */
export async function handOverFile(
  file: Blob,
  filename: string,
  saveFile?: (file: Blob, filename: string) => Promise<void>,
): Promise<boolean> {
  if (!saveFile) {
    downloadFile(file, filename)
    return true
  }
  try {
    await saveFile(file, filename)
    return true
  } catch (error) {
    if ((error as Error | undefined)?.name === 'AbortError') return false
    throw error
  }
}
