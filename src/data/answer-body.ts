// The JSON record in an answer of the service.

/**
 * Null when the answer was no JSON, such as a proxy's error page. Rejects when the connection broke
 * inside the answer: an empty record would look like a company without estimates.
 */
export async function answerBody(response: Response): Promise<Record<string, unknown> | null> {
  try {
    return (await response.json()) ?? {}
  } catch (error) {
    if (error instanceof TypeError) throw error
    return null
  }
}
