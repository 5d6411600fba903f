// Light, dark or as the device has it: one choice for every page and frame of this origin.

const KEY = 'tavelon.theme'
const THEMES = ['light', 'dark', 'auto'] as const
export type Theme = (typeof THEMES)[number]

const normal = (value: unknown): Theme => THEMES.find((theme) => theme === value) ?? 'auto'

export function readTheme(): Theme {
  try {
    return normal(localStorage.getItem(KEY))
  } catch {
    return 'auto' // Storage may be closed to the page.
  }
}

export function applyTheme(value: string = readTheme()): Theme {
  const theme = normal(value)
  document.documentElement.dataset.theme = theme
  return theme
}

export function setTheme(value: string) {
  const theme = applyTheme(value)
  try {
    localStorage.setItem(KEY, theme)
  } catch {
    // A choice that can't be stored holds until the page is left.
  }
  window.dispatchEvent(new Event('theme-change'))
}

/** The browser reports a change to all windows of the origin but the one that made it. */
export function startTheme() {
  applyTheme()
  window.addEventListener('storage', ({ key }) => {
    if (key === KEY) applyTheme()
  })
}
