// The browser's `fetch` for the client's viewer: it reaches released rooms and nothing else, and sends no credentials.

import { fetchAsNobody } from '../../data/fetch-as-nobody.ts'

const RELEASES = '/api/three-d-releases/'

const TEXT = {
  onlyReleases: 'Просмотрщик работает только с публичной версией комнаты.',
  noConnection: 'Нет связи с сервером. Проверьте интернет и повторите.',
}

export function createReleaseFetch(apiBase: string): typeof fetchAsNobody {
  const { origin } = new URL(apiBase)
  return async (input, options) => {
    const address = new URL(input, `${origin}/`)
    if (address.origin !== origin || !address.pathname.startsWith(RELEASES))
      throw new Error(TEXT.onlyReleases)
    try {
      return await fetchAsNobody(address, options)
    } catch (cause) {
      throw new Error(TEXT.noConnection, { cause })
    }
  }
}
