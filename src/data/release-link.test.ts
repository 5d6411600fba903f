/*
 * Runs `viewerReleaseUrl` over a table of addresses and tokens. Links and refusals are compared
 * alike, as text.
 */
import { expect, test } from 'vitest'
import { viewerReleaseUrl } from './release-link.ts'

/**
 * Sixteen characters, the shortest token allowed, so cutting off one makes it invalid; 201 is one
 * above the longest.
 */
const TOKEN = 'abcDEF_-12345678'
const NEEDS_HTTPS = 'Для клиента нужна HTTPS-ссылка.'
const BAD_TOKEN = 'Неверная версия комнаты.'

/**
 * Plain HTTP passes only when both conditions hold: the phone is simulated and the host is the own
 * machine. The address is checked before the token.
 */
const cases: [apiBase: unknown, token: unknown, isSimulated: boolean, answer: string][] = [
  ['https://a.ru/api/x', TOKEN, false, `https://a.ru/viewer.html?release=${TOKEN}`],
  ['https://a.ru:8443', TOKEN, true, `https://a.ru:8443/viewer.html?release=${TOKEN}`],
  ['http://a.ru', TOKEN, false, NEEDS_HTTPS],
  ['http://a.ru', TOKEN, true, NEEDS_HTTPS],
  ['http://127.0.0.1:4000', TOKEN, false, NEEDS_HTTPS],
  ['http://127.0.0.1:4000', TOKEN, true, `http://127.0.0.1:4000/viewer.html?release=${TOKEN}`],
  ['https://anna@a.ru', TOKEN, false, NEEDS_HTTPS],
  [undefined, TOKEN, false, NEEDS_HTTPS],
  ['https://a.ru', TOKEN.slice(1), false, BAD_TOKEN],
  ['https://a.ru', undefined, false, BAD_TOKEN],
  ['https://a.ru', `${TOKEN}\n`, false, BAD_TOKEN],
  ['https://a.ru', 'a'.repeat(201), false, BAD_TOKEN],
]
for (const [apiBase, token, isSimulated, answer] of cases)
  test(`the client's link on ${apiBase}${isSimulated ? ', simulated' : ''}`, () => {
    // Turns a thrown refusal into its message, so that one column can hold either outcome.
    const linkOrRefusal = () => {
      try {
        return viewerReleaseUrl(apiBase, token, { isSimulated })
      } catch (error) {
        return (error as Error).message
      }
    }
    expect(linkOrRefusal()).toBe(answer)
  })
