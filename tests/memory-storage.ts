// The browser's own storage, for tests that run without a browser.

export function memoryStorage() {
  const texts = new Map<string, string>()
  return {
    get length() {
      return texts.size
    },
    // A Map keeps the order of first insertion, so writing a new text under an old key leaves that
    // key at its index. An index past the end gives null.
    key: (index: number) => [...texts.keys()][index] ?? null,
    getItem: (key: string) => texts.get(key) ?? null,
    setItem: (key: string, text: string) => void texts.set(key, text),
    removeItem: (key: string) => void texts.delete(key),
    clear: () => texts.clear(),
  }
}

export const storedKeys = (storage: Pick<Storage, 'length' | 'key'>) =>
  Array.from({ length: storage.length }, (_, index) => storage.key(index) ?? '')
