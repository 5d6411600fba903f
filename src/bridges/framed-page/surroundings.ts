// Where a 3D page stands: the window around its frame, the room that its address names, and the way back.

/** Null for a page of its own, and for one in a frame of another site. */
export function hostWindow(): Window | null {
  if (window.parent === window) return null
  try {
    return window.parent.document ? window.parent : null
  } catch {
    return null
  }
}

export function roomInAddress() {
  const query = new URLSearchParams(location.search)
  return {
    moduleKey: query.get('module') ?? '',
    estimateId: query.get('estimate') ?? undefined,
    roomId: query.get('room') ?? undefined,
  }
}

/** The estimate page beside this one. */
export function estimateReturnUrl(room: {
  moduleKey: string
  estimateId?: string | undefined
  roomId?: string | undefined
}): string {
  const { moduleKey, estimateId = '', roomId } = room
  const query = { module: moduleKey, estimate: estimateId, ...(roomId && { room: roomId }) }
  return `./estimate.html?${new URLSearchParams(query)}`
}
