// What was said in a recording. No recognition of Russian speech comes with this service: the local page
// hands on what the browser has heard, or somebody types the sentence on the service's main page. Kept in
// memory only, like the recordings.

const WAIT_MS = 4000
const MAX_KEPT = 50

interface Heard {
  text: Promise<string>
  tell(text: string): void
}

export function createHearing() {
  const recordings = new Map<string, Heard>()
  const typed = new Map<string, string>()

  /** Recording and text may come in either order. */
  function heardIn(recordingHash: string): Heard {
    const known = recordings.get(recordingHash)
    if (known) return known
    const heard = { tell() {} } as Partial<Heard> as Heard
    heard.text = new Promise((resolve) => {
      heard.tell = resolve
    })
    recordings.set(recordingHash, heard)
    for (const oldest of recordings.keys())
      if (recordings.size > MAX_KEPT) recordings.delete(oldest)
    return heard
  }

  return {
    hear: (recordingHash: string, text: string) => heardIn(recordingHash).tell(text),
    /** For the company's next recording. */
    type: (moduleKey: string, text: string) => void typed.set(moduleKey, text),
    /** Empty when nothing was heard. */
    async textOf(recordingHash: string, moduleKey: string): Promise<string> {
      const heard = await Promise.race([heardIn(recordingHash).text, silence()])
      const sentence = typed.get(moduleKey) ?? ''
      typed.delete(moduleKey)
      return heard || sentence
    },
  }
}

const silence = () => new Promise<string>((resolve) => setTimeout(resolve, WAIT_MS, ''))
