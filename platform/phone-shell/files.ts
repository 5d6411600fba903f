// The simulated phone's file system: real folders in the browser's private storage. As on the phone,
// a missing folder or file is refused.

interface FileOptions {
  directory: string
  path: string
  data: string
  recursive?: boolean
  encoding?: string
}

const ROOT = 'file:///phone/'

/** The picture addresses given out so far, by native address. */
const pictures = new Map<string, string>()

/**
 * Answers at once from the map, so `getUri` must have run for the file before; an address it has
 * not prepared comes back unchanged.
 */
export const addressInWebView = (uri: string): string => pictures.get(uri) ?? uri

/** The file behind a native address. */
export function fileOf(uri: string): Promise<File> {
  // The first part after the root is the directory and the rest is the path: `DATA/a/1.jpg`
  // becomes `DATA` and `a/1.jpg`.
  const [directory = '', ...path] = uri.slice(ROOT.length).split('/')
  return fileAt({ directory, path: path.join('/'), data: '' })
}

export const filesystemPlugin = {
  async writeFile(options: FileOptions) {
    const { folder, name } = await placeOf(options, options.recursive === true)
    const file = await folder.getFileHandle(name, { create: true })
    const stream = await file.createWritable()
    // With an encoding the data is plain text and is written as it stands; without one it is
    // base64 and must be decoded first. `readFile` makes the same distinction.
    await stream.write(options.encoding ? options.data : await bytesOf(options.data))
    // The new content takes the file's place only on closing, so the old picture address is
    // dropped after this.
    await stream.close()
    forgetPicture(options)
    return { uri: uriOf(options) }
  },
  async readFile(options: FileOptions) {
    const file = await fileAt(options)
    return { data: options.encoding ? await file.text() : await base64Of(file) }
  },
  async deleteFile(options: FileOptions) {
    const { folder, name } = await placeOf(options)
    await existing(folder.removeEntry(name))
    forgetPicture(options)
  },
  async readdir(options: FileOptions) {
    const folder = await folderAt(options.directory, partsOf(options.path), false)
    const files = []
    for await (const [name, { kind }] of folder.entries())
      files.push({ name, type: kind, uri: `${uriOf(options)}/${name}` })
    return { files }
  },
  /** The phone answers an address for any path, written or not. */
  async getUri(options: FileOptions) {
    const uri = uriOf(options)
    // A file keeps the address of its first call until it is written or deleted. If there is no
    // file, nothing is remembered, so a later call can still find one.
    const file = pictures.has(uri) ? null : await fileAt(options).catch(() => null)
    if (file) pictures.set(uri, URL.createObjectURL(file))
    return { uri }
  },
}

/**
 * Empty parts fall out, so `a//b/` and `a/b` name the same place and share one entry in
 * `pictures`.
 */
const partsOf = (path: string) => path.split('/').filter((part) => part !== '')

const uriOf = ({ directory, path }: FileOptions) => `${ROOT}${directory}/${partsOf(path).join('/')}`

async function folderAt(directory: string, parts: string[], create: boolean) {
  let folder = await navigator.storage.getDirectory()
  for (const part of ['phone-files', directory]) {
    // These two upper folders are made even for a read, so only a folder within the path itself
    // can be missing.
    folder = await folder.getDirectoryHandle(part, { create: true })
  }
  for (const part of parts) folder = await existing(folder.getDirectoryHandle(part, { create }))
  return folder
}

async function placeOf({ directory, path }: FileOptions, create = false) {
  const parts = partsOf(path)
  const name = parts.pop() ?? ''
  return { folder: await folderAt(directory, parts, create), name }
}

async function fileAt(options: FileOptions): Promise<File> {
  const { folder, name } = await placeOf(options)
  return (await existing(folder.getFileHandle(name))).getFile()
}

/**
 * Whatever the reason for the rejection, the caller gets this one message.
 */
async function existing<Found>(found: Promise<Found>): Promise<Found> {
  try {
    return await found
  } catch {
    throw new Error('File or folder does not exist.')
  }
}

function forgetPicture(options: FileOptions) {
  const uri = uriOf(options)
  URL.revokeObjectURL(pictures.get(uri) ?? '')
  pictures.delete(uri)
}

async function bytesOf(base64: string): Promise<ArrayBuffer> {
  // The browser decodes the base64 itself when it loads a data address.
  return (await fetch(`data:application/octet-stream;base64,${base64}`)).arrayBuffer()
}

function base64Of(file: File): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader()
    // The reader gives `data:<type>;base64,<content>`; everything up to the first comma goes.
    reader.onload = () => resolve(String(reader.result).replace(/^[^,]*,/, ''))
    reader.onerror = () => reject(reader.error)
    reader.readAsDataURL(file)
  })
}
