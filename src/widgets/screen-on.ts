// A phone that nobody touches turns its screen off, and with it whatever the page does.

/**
 * Keeps the screen on until the answer is called, where the browser can. It may refuse, as with an empty battery: all
 * goes on as without it.
 */
export function keepScreenOn(): () => void {
  const ask = () => navigator.wakeLock?.request('screen').catch(() => null)
  let lock = ask()
  // The browser lets the screen go when the page is out of sight.
  const askAgain = () => {
    if (!document.hidden) lock = ask()
  }
  document.addEventListener('visibilitychange', askAgain)
  return () => {
    document.removeEventListener('visibilitychange', askAgain)
    void lock?.then((held) => held?.release())
  }
}
