// What the owner keeps of the company: the details that clients see, and the staff.

import { companyAccount } from '../credentials.ts'
import { type Call, refuse, type Service, textIn } from '../http.ts'
import { drawInTurn, isWhole, readPicture, smaller } from '../images.ts'
import { type Account, type CompanyModule, findModule, type ServiceState } from '../state.ts'

/**
 * Bounds the uploaded picture before it is redrawn, not the PNG that gets stored. Exactly 300 000
 * bytes still pass.
 */
const MAX_LOGO_BYTES = 300_000
/** Twice the size at which documents show it, for sharp print. */
const LOGO_SIZE = { width: 512, height: 256 }

const TEXT = {
  outdated: 'Реквизиты изменены в другом окне. Откройте экран заново.',
  badName: 'Название компании должно быть от 2 до 80 символов.',
  badContacts: 'Контакты для клиента — не больше 500 символов.',
  badLogo: 'Выберите логотип PNG, JPEG или WebP до 300 КБ.',
  noEmployee: 'Сотрудник не найден.',
  ownerStays: 'Доступ владельца компании закрыть нельзя.',
}

/**
 * The logo reading and the save must share this path: on another one, `saveProfile` would never
 * find the `logo` that was read for it.
 */
const PROFILE = '/api/company/profile'

/** Reads the logo before the change that stores it, so that nobody's save waits for it. */
export function addLogoReading({ app, state }: Service) {
  // Has to be registered ahead of the PUT in `addCompany`. That handler takes the finished picture
  // from `logo` and reads none itself, so in the other order an uploaded logo would be ignored
  // without an error.
  app.put(PROFILE, async (call, next) => {
    const module = ownModule(call, state)
    const { logoDataUrl } = call.get('body')
    // For a caller without access `logo` just stays unset, and `saveProfile` asks again and sends
    // the refusal. It also stays unset when the field was not sent.
    if (!(module instanceof Response) && logoDataUrl !== undefined)
      call.set('logo', await drawInTurn(module.key, () => readLogo(logoDataUrl)))
    return next()
  })
}

export function addCompany({ app, state, now }: Service) {
  app.get(PROFILE, (call) => {
    const module = ownModule(call, state)
    return module instanceof Response ? module : call.json({ profile: module.profile })
  })

  app.put(PROFILE, (call) => saveProfile(call, state))

  app.get('/api/company/team', (call) => {
    const module = ownModule(call, state)
    if (module instanceof Response) return module
    // The difference is 1 when just the second of the two is an owner, which moves the owner
    // ahead; the sort is stable, so the rest keep their stored order. Fields are picked by name,
    // so a new field of an account does not reach the page by itself.
    const users = state.accounts
      .filter(({ moduleKey }) => moduleKey === module.key)
      .toSorted((one, other) => Number(other.role === 'owner') - Number(one.role === 'owner'))
      .map(({ id, login, displayName, role, disabledAt }) => ({
        id,
        login,
        displayName,
        role,
        disabledAt,
      }))
    return call.json({ users })
  })

  app.post('/api/company/team/:id/disable', (call) => {
    const module = ownModule(call, state)
    if (module instanceof Response) return module
    // Both must match: an employee of another company gets the same 404 as an unknown id.
    const account = state.accounts.find(
      ({ id, moduleKey }) => id === call.req.param('id') && moduleKey === module.key,
    )
    if (!account) return refuse(call, 404, TEXT.noEmployee)
    if (account.role === 'owner') return refuse(call, 409, TEXT.ownerStays)
    // Closing an account twice keeps the first date.
    account.disabledAt ??= now().toISOString()
    // Sessions whose `accountId` is null belong to no single person and stay open.
    const ofOthers = ({ accountId }: { accountId: string | null }) => accountId !== account.id
    state.webSessions = state.webSessions.filter(ofOthers)
    state.phoneSessions = state.phoneSessions.filter(ofOthers)
    // Whoever knows the company's common password still gets in with it.
    return call.json({ hasSharedPassword: module.sharedPasswordHash !== null })
  })
}

/**
 * A refusal comes back as a `Response` and is not thrown, so callers have to test for it before
 * they touch the module.
 */
export function ownModule(call: Call, state: ServiceState): CompanyModule | Response {
  const account = companyAccount(call, 'owner')
  return account instanceof Response ? account : moduleOf(state, account)
}

/**
 * An account without its module is broken data and no mistake of the caller, hence an error and
 * not a refusal.
 */
export function moduleOf(state: ServiceState, { id, moduleKey }: Account): CompanyModule {
  const module = findModule(state, moduleKey)
  if (!module) throw new Error(`Account ${id} belongs to no module`)
  return module
}

function saveProfile(call: Call, state: ServiceState): Response {
  const module = ownModule(call, state)
  if (module instanceof Response) return module
  const body = call.get('body')
  // Nothing is awaited from here to the assignment below, so no other save can slip in between.
  // With two windows opened at revision 4, the first save makes 5 and the second gets a 409.
  if (body.revision !== module.profile.revision) return refuse(call, 409, TEXT.outdated)
  const companyName = textIn(body, 'companyName').trim()
  if (companyName.length < 2 || companyName.length > 80) return refuse(call, 400, TEXT.badName)
  // Line breaks are unified before counting, so one from Windows takes one of the 500 characters
  // and not two.
  const contacts = textIn(body, 'contacts').replace(/\r\n?/g, '\n').trim()
  if (typeof body.contacts !== 'string' || contacts.length > 500)
    return refuse(call, 400, TEXT.badContacts)
  // Undefined means that no logo was sent, and the old one stays. Null is a picture that could not
  // be used. An empty string removes the logo, since `??` below lets it through.
  const logo = call.get('logo')
  if (logo === null) return refuse(call, 400, TEXT.badLogo)
  module.profile = {
    revision: module.profile.revision + 1,
    companyName,
    contacts,
    logoDataUrl: logo ?? module.profile.logoDataUrl,
  }
  return call.json({ profile: module.profile })
}

/** Documents show nothing but PNG, whatever the owner uploads. Null: not a usable picture. */
async function readLogo(dataUrl: unknown): Promise<string | null> {
  if (dataUrl === '') return ''
  if (typeof dataUrl !== 'string') return null
  const picture = await readPicture(dataUrl)
  if (!picture || picture.bytes.length > MAX_LOGO_BYTES) return null
  // Of a PNG that ends too early nothing would be drawn; a JPEG with a small fault looks as it should.
  if (picture.type === 'image/png' && !(await isWhole(picture))) return null
  // The size limit above applies to what was uploaded; if no PNG comes of it, the null goes on to
  // `saveProfile`, which refuses the save.
  const png = await smaller(picture.bytes, 'png', LOGO_SIZE)
  return png && `data:image/png;base64,${png.toString('base64')}`
}
