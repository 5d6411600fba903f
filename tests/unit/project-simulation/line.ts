// The line between one 3D editor and the service, held by a test: each request waits until it is let through, and
// so does its answer.

/** What becomes of the requests of two acts that wait at the same time. */
export const ORDERS = [
  'in turn',
  'the later first',
  /** All are carried out at once, and the first one is answered last. */
  'answered backwards',
  /** Nobody hears that the service has carried out the first change. */
  'the first answer lost',
  'the first change lost',
  /** The gateway answers with a status of its own, after the service has stored the first change. */
  'a gateway gives up',
] as const

export type Order = (typeof ORDERS)[number]

interface Waiting {
  isChange: boolean
  carryOut(): Promise<Response>
  /** There once the service has carried the request out. */
  answer?: Response
  resolve(answer: Response): void
  reject(error: Error): void
}

export function createLine() {
  let order: Order = 'in turn'
  let isFaulty = false
  const waiting: Waiting[] = []

  async function answerOf(request: Waiting) {
    request.answer ??= await request.carryOut()
    return request.answer
  }

  async function lose(request: Waiting) {
    isFaulty = false
    if (order !== 'the first change lost') await answerOf(request)
    if (order === 'a gateway gives up') request.resolve(new Response('<h1>524', { status: 524 }))
    else request.reject(new TypeError('Failed to fetch'))
  }

  return {
    follow(next: Order) {
      order = next
      isFaulty = ['the first answer lost', 'the first change lost', 'a gateway gives up'].includes(
        next,
      )
    },
    send: (isChange: boolean, carryOut: () => Promise<Response>) =>
      new Promise<Response>((resolve, reject) => {
        waiting.push({ isChange, carryOut, resolve, reject })
      }),
    /** Lets one answer through. False: nobody waits for any. */
    async proceed(): Promise<boolean> {
      if (order === 'answered backwards')
        for (const request of [...waiting]) await answerOf(request)
      const isLatestFirst = order === 'the later first' || order === 'answered backwards'
      const request = isLatestFirst ? waiting.pop() : waiting.shift()
      if (!request) return false
      if (isFaulty && request.isChange) await lose(request)
      else request.resolve(await answerOf(request))
      return true
    },
  }
}
