// What the service takes of a room's photos: the pages keep to it, so that nobody sends one in vain.

const megabytes = 12

export const PHOTO_LIMITS = {
  megabytes,
  bytes: megabytes * 1024 * 1024,
  /** The most photos of an estimate's room, and of a 3D project. */
  inRoom: 8,
  /** The longer side of the drawing that goes with an order for a new ceiling, in pixels. */
  markupSide: 1600,
}
