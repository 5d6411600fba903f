// What files of the room are called on the client's device.

/** The name has the time in UTC, so that files follow each other on any device. */
export function roomFilename(ending: string, { prefix = 'komnata', now = new Date() } = {}) {
  const [day, time] = now.toISOString().replace(/[-:]/g, '').split(/[T.]/)
  return `${prefix}-${day}-${time}.${ending}`
}
