// What `npm start` runs: builds the pages, opens the company's service with its data folder, and
// says where everything is.

import { resolve } from 'node:path'
import {
  DEMO_LOGINS,
  DEMO_MODULE,
  DEMO_SHARED_PASSWORD,
  openService,
  serviceMiddleware,
} from '../service/index.ts'
import { buildPages, pagesIn } from './build.ts'
import { lockFolder } from './folder-lock.ts'
import { serve } from './index.ts'

const root = resolve(import.meta.dirname, '../..')

const SAFE_PASSWORD_LENGTH = 16

const demoLogins = DEMO_LOGINS.filter((entry) => entry.moduleKey === DEMO_MODULE && !entry.closed)
  .map(({ login, password, displayName }) => `${login} / ${password} (${displayName})`)
  .join('\n                      ')

export async function start() {
  const port = Number(process.env.PORT ?? 5173)
  const administratorPassword = process.env.KORVANT_ADMIN_PASSWORD
  if (administratorPassword && administratorPassword.length < SAFE_PASSWORD_LENGTH)
    console.warn(
      `KORVANT_ADMIN_PASSWORD opens every company, and can be guessed: give it at least ${SAFE_PASSWORD_LENGTH} characters.`,
    )
  const data = process.env.KORVANT_DATA ?? resolve(root, '.data')
  if (!(await lockFolder(data)))
    return end(
      `Another server works with the data in ${data}: choose another folder with KORVANT_DATA=… npm start`,
    )
  // By port: a second server of this checkout must not empty the pages of the first one.
  const pages = resolve(root, 'dist', String(port))
  try {
    const { web, phone } = await serve({
      ...pagesIn(pages),
      port,
      prepare: () => buildPages(pages),
      service: (origins) =>
        serviceMiddleware(
          openService(data, {
            appOrigins: [origins.phone],
            ...(administratorPassword && { administratorPassword }),
            phonePage: `${origins.phone}/phone/estimate.html`,
          }),
        ),
    })
    console.log(`
Сметы в браузере      ${web}/estimate.html
Телефон (имитация)    ${phone}/phone/estimate.html
Вход и ссылки         ${web}/

Код компании          ${DEMO_MODULE} (для входа на телефоне)
Демо-входы            ${demoLogins}
Общий вход компании   без логина / ${DEMO_SHARED_PASSWORD}
`)
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'EADDRINUSE') throw error
    end(`Port ${port} is taken: choose another one with PORT=… npm start`)
  }
}

function end(reason: string) {
  console.error(reason)
  process.exit(1)
}
