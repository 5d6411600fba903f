// Where an address leads: to a map in the browser, or to the map apps of the phone.

const MAPS_SEARCH = 'https://yandex.ru/maps/?text='
const MIN_ADDRESS_LETTERS = 5
/** «10», «д10», «12А/3», «5-2б». */
const HOUSE_NUMBER = /^(дом|д)?\d+[A-Za-zА-Яа-я]?([/-]\d+[A-Za-zА-Яа-я]?)?$/

/** A map opened with less than a street and a house leads to a random place. */
export function isRoutableAddress(address: unknown): boolean {
  const text = String(address ?? '').trim()
  if (text.length < MIN_ADDRESS_LETTERS || !/[a-zа-яё]/i.test(text)) return false
  const words = text.split(/[\s,.;]+/).filter(Boolean)
  return words.length >= 2 && words.some((word) => HOUSE_NUMBER.test(word))
}

/** Empty when no route can be found. On the phone the system offers its own map apps. */
export function routeHrefForAddress(address: unknown, { native = false } = {}): string {
  if (!isRoutableAddress(address)) return ''
  return (native ? 'geo:0,0?q=' : MAPS_SEARCH) + encodeURIComponent(String(address).trim())
}

interface ShellWindow {
  Capacitor?: { isNativePlatform?: () => unknown }
}

/** Asks the window's own global: an import of the native shell's library would load it on every web page. */
export function isNativeApp(view: unknown = globalThis): boolean {
  try {
    return (view as ShellWindow).Capacitor?.isNativePlatform?.() === true
  } catch {
    return false
  }
}
