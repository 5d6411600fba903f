// What the oldest browsers that the build promises (`vite.config.ts`) lack, by published data.

import data, {
  type BrowserName,
  type Identifier,
  type SimpleSupportStatement,
} from '@mdn/browser-compat-data/forLegacyNode'
import configure from '../../vite.config.ts'

export const { api, css, html, javascript, svg } = data
export type { Identifier }

/** The build names its browsers in the form "safari16.4". */
const { build = {} } = configure({ mode: 'web', command: 'build' })
const promised = [build.target].flat().map((target): [BrowserName, number[]] => {
  const [, name = '', version = ''] = /^([a-z]+)([\d.]+)$/.exec(String(target)) ?? []
  if (!version) throw new Error(`No browser and version: ${target}`)
  return [name === 'ios' ? 'safari_ios' : (name as BrowserName), partsOf(version)]
})

function partsOf(version: string): number[] {
  return version.replace('≤', '').split('.').map(Number)
}

const isUpTo = (version: string, [major = 0, minor = 0]: number[]) => {
  const [itsMajor = 0, itsMinor = 0] = partsOf(version)
  return itsMajor < major || (itsMajor === major && itsMinor <= minor)
}

/** `written` is the style sheet that may also have the feature's name with a browser's own prefix. */
export function isLacked(feature: Identifier | undefined, written = '', name = ''): boolean {
  const support = feature?.__compat?.support
  if (!support) return false
  const serves = (statement: SimpleSupportStatement, version: number[]) => {
    const { version_added: added, version_removed: removed, prefix, flags } = statement
    return (
      typeof added === 'string' &&
      added !== 'preview' &&
      isUpTo(added, version) &&
      // A feature that was only half right at first has a later entry of its own.
      !(removed && (statement.partial_implementation || isUpTo(removed, version))) &&
      !(flags || statement.alternative_name) &&
      (!prefix || written.includes(prefix + name))
    )
  }
  return promised.some(
    ([browser, version]) => ![support[browser] ?? []].flat().some((one) => serves(one, version)),
  )
}

/** Of several features that share a name only one has to be there. */
export const isLackedBy = (features: (Identifier | undefined)[]) => {
  const known = features.filter((feature) => feature?.__compat)
  return known.length > 0 && known.every((feature) => isLacked(feature))
}

/** Several groups of features as one; of two with the same name the later counts. */
export const together = (...groups: (Identifier | undefined)[]): Record<string, Identifier> =>
  Object.assign({}, ...groups)
