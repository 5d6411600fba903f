/**
 * `mobile-config.js`: the window globals that tell a page in which setting it runs. The service's
 * own pages never set the first two, so their requests stay relative.
 */
export function configurationSource(phone: boolean, apiBase = process.env.KORVANT_API_BASE ?? '') {
  const globals = {
    ...(phone && { KORVANT_API_BASE: apiBase, KORVANT_DATA_SOURCE_MODE: 'local' }),
    KORVANT_BUILD: process.env.KORVANT_BUILD ?? 'dev',
    KORVANT_DEBUG_UI: process.env.KORVANT_DEBUG_UI === 'true',
  }
  return `Object.assign(window, ${JSON.stringify(globals)})\n`
}
