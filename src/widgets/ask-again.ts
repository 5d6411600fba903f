// Questions to the service that got no answer: one timer asks all of them again, and so does a press.

export const FIRST_PAUSE_MS = 5000
const LONGEST_PAUSE_MS = 300_000

/** A question that gets no answer again passes itself to `askAgainLater` once more. */
type Question = () => Promise<unknown>

/** In the order in which they were first asked: a later one may build on a former. */
let unanswered: Question[] = []
let round: Promise<void> | null = null
let timer: ReturnType<typeof setTimeout> | undefined
let pauseMs = FIRST_PAUSE_MS

export function askAgainLater(question: Question) {
  if (!unanswered.includes(question)) unanswered.push(question)
  if (!round) startTimer()
}

/** False: there was nothing to ask. */
export async function askAgainNow(): Promise<boolean> {
  if (!round && unanswered.length === 0) return false
  round ??= askAll().finally(() => {
    round = null
  })
  await round
  return true
}

async function askAll() {
  clearTimeout(timer)
  timer = undefined
  const questions = unanswered
  unanswered = []
  pauseMs = Math.min(2 * pauseMs, LONGEST_PAUSE_MS)
  for (const ask of questions) await ask()
  if (unanswered.length > 0) startTimer()
  else pauseMs = FIRST_PAUSE_MS
}

function startTimer() {
  timer ??= setTimeout(askOnceSeen, pauseMs)
}

/** Nobody waits at a hidden page. */
function askOnceSeen() {
  if (document.hidden) document.addEventListener('visibilitychange', askOnceSeen, { once: true })
  else void askAgainNow()
}
