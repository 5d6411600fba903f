// Puts files into one ZIP archive without packing them: images are packed already. The format lays
// down every byte; its numbers stand with the low byte first.

export interface ArchiveFile {
  /** In Latin letters. */
  name: string
  data: Uint8Array
}

/**
 * Written low byte first, 0x04034b50 becomes the bytes 50 4b 03 04.
 */
const SIGNATURE = { file: 0x04034b50, entry: 0x02014b50, end: 0x06054b50 }
/**
 * The fixed part of each record, without name or data.
 */
const LENGTH = { file: 30, entry: 46, end: 22 }
const VERSION = 20

export function zipStore(
  files: readonly ArchiveFile[],
  date = new Date(),
): Uint8Array<ArrayBuffer> {
  const named = files.map(({ name, data }) => ({ name: utf8(name), data }))
  // The buffer cannot grow, so this sum must match what is written below. A name counts twice, in
  // the header and in the directory: one file `a` of 3 bytes gives 22 + 30 + 46 + 2 + 3 = 103.
  const size = named.reduce(
    (sum, { name, data }) => sum + LENGTH.file + LENGTH.entry + 2 * name.length + data.length,
    LENGTH.end,
  )
  const { archive, position, short, long, bytes } = writer(size)

  const entries = named.map(({ name, data }) => {
    // Taken before the signature, since the directory entry must point to the start of the header.
    const start = position()
    const crc = crc32(data)
    // Runs twice for a file, so that header and directory entry agree. Method 0 means stored,
    // hence the same length twice.
    const describe = () => {
      short(VERSION, 0, 0, dosTime(date), dosDate(date))
      long(crc, data.length, data.length)
      short(name.length, 0)
    }
    long(SIGNATURE.file)
    describe()
    bytes(name)
    bytes(data)
    return { name, start, describe }
  })

  const directory = position()
  for (const { name, start, describe } of entries) {
    long(SIGNATURE.entry)
    short(VERSION)
    describe()
    short(0, 0, 0)
    long(0, start)
    bytes(name)
  }
  // Must be taken before the end record is begun, or its bytes would count as directory.
  const directorySize = position() - directory
  long(SIGNATURE.end)
  short(0, 0, files.length, files.length)
  long(directorySize, directory)
  short(0)
  return archive
}

let crcTable: Uint32Array | undefined

export function crc32(bytes: Uint8Array): number {
  // Built on the first call and kept for later ones.
  crcTable ??= Uint32Array.from({ length: 256 }, (_, byte) => {
    let value = byte
    for (let bit = 0; bit < 8; bit++) value = value & 1 ? (value >>> 1) ^ 0xedb88320 : value >>> 1
    return value
  })
  const table = crcTable
  let crc = 0xffffffff
  for (let index = 0; index < bytes.length; index++)
    crc = (crc >>> 8) ^ (table[(crc ^ (bytes[index] as number)) & 255] as number)
  // Bit operations give signed numbers; `>>> 0` makes the sum unsigned, as `setUint32` and
  // comparisons expect. Empty input gives 0.
  return ~crc >>> 0
}

/**
 * `short`, `long` and `bytes` move one shared `end`, so the order of calls is the order of bytes
 * in the archive.
 */
function writer(size: number) {
  const archive = new Uint8Array(size)
  const view = new DataView(archive.buffer)
  let end = 0
  return {
    archive,
    position: () => end,
    short(...numbers: number[]) {
      for (const number of numbers) {
        view.setUint16(end, number, true)
        end += 2
      }
    },
    long(...numbers: number[]) {
      for (const number of numbers) {
        view.setUint32(end, number, true)
        end += 4
      }
    },
    bytes(data: Uint8Array) {
      archive.set(data, end)
      end += data.length
    },
  }
}

/** Local time, in steps of two seconds. */
function dosTime(date: Date): number {
  return date.getHours() * 2048 + date.getMinutes() * 32 + Math.floor(date.getSeconds() / 2)
}

function dosDate(date: Date): number {
  // Years count from 1980 and cannot be negative; an earlier one becomes 0 while its month and day
  // stay.
  const years = Math.max(0, date.getFullYear() - 1980)
  return years * 512 + (date.getMonth() + 1) * 32 + date.getDate()
}

function utf8(text: string): Uint8Array {
  // `encodeURIComponent` gives each UTF-8 byte outside its plain set as %XX, which is turned back
  // into one character per byte. A "%" in the name survives as %25. A lone surrogate throws.
  const escaped = encodeURIComponent(text).replace(/%(..)/g, (_, byte) =>
    String.fromCharCode(Number.parseInt(byte, 16)),
  )
  return Uint8Array.from(escaped, (letter) => letter.charCodeAt(0))
}
