// What the service takes of a room's photos: the pages keep to it, so that nobody sends one in vain.

const megabytes = 12

export const PHOTO_LIMITS = {
  megabytes,
  bytes: megabytes * 1024 * 1024,
  /** Of an estimate's room, and of a 3D project. */
  inRoom: 8,
}
