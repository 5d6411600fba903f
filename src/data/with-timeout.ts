/** Ends the wait, not the operation. */
export async function withTimeout<Value>(
  operation: Promise<Value> | Value,
  limitMs: number,
  message: string,
): Promise<Value> {
  let timer: ReturnType<typeof setTimeout> | undefined
  const limit = new Promise<never>((_resolve, reject) => {
    timer = setTimeout(() => reject(new Error(message)), limitMs)
  })
  try {
    return await Promise.race([operation, limit])
  } finally {
    // Runs whichever side wins; otherwise a quick operation would leave its timer pending until
    // the limit.
    clearTimeout(timer)
  }
}
