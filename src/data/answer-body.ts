// The JSON record in an answer of the service.

import { isObject } from '../core/unknown-values.ts'

/**
 * Null when the answer was no JSON record, such as a proxy's error page or its "OK". Rejects when the connection
 * broke inside the answer: an empty record would look like a company without estimates. `needsNoWords`: the
 * service may answer with the status alone.
 */
export async function answerBody(
  response: Response,
  needsNoWords = false,
): Promise<Record<string, unknown> | null> {
  const text = await response.text()
  return recordIn(text) ?? (needsNoWords && isWordless(text) ? {} : null)
}

function recordIn(text: string): Record<string, unknown> | null {
  try {
    const value: unknown = JSON.parse(text) ?? {}
    return isObject(value) ? value : null
  } catch {
    return null
  }
}

/** At most one word, such as "OK". The page that a guest network gives in the service's place says more. */
export const isWordless = (text: string) => /^"?[\p{L}\d]*[".!]*$/u.test(text.trim())
