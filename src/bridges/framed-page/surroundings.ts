// From which room of an estimate a 3D page was opened, and the way back there.

export function roomInAddress() {
  const query = new URLSearchParams(location.search)
  return {
    moduleKey: query.get('module') ?? '',
    estimateId: query.get('estimate') ?? undefined,
    roomId: query.get('room') ?? undefined,
  }
}

/** The address of the estimate page, which lies beside this one. */
export function estimateReturnUrl(room: {
  moduleKey: string
  estimateId?: string | undefined
  roomId?: string | undefined
}): string {
  const { moduleKey, estimateId = '', roomId } = room
  const query = { module: moduleKey, estimate: estimateId, ...(roomId && { room: roomId }) }
  return `./estimate.html?${new URLSearchParams(query)}`
}
