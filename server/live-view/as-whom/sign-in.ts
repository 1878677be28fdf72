import { setTimeout as rest } from 'node:timers/promises'
import type { CDPSession, ElementHandle, Frame, Page } from 'playwright-core'
import { isToJoin } from '#rules/pages/form-to-join'
import { isPageOf, staysWithSite } from '#rules/pages/saved-logins'
import { printOf, printsOn, setOn, tickedOn } from '#rules/pages/set-choices'
import type { SaidThere, SignedIn } from '#rules/wire/live-view-routes'
import { inTime } from '../in-time'
import { Refusal } from '../refusal'
import { takeDrawn } from '../seen/drawn-page'
import { addressOf, findAgain, takeSnapshot } from '../seen/snapshot'
import type { Tab } from '../tab'
import type { Unsaid } from './unsaid'
import type { Login } from './vault'

type Field = ElementHandle<HTMLElement>

/** A page that asks something in a window of the browser stands still meanwhile, and answers nobody. */
const times = { form: 3000, next: 10_000, answer: 7000, step: 5000, look: 1500 }

/**
 * Signs in as its user would: name, password, Enter. The page has to belong to the site of the login at the very moment
 * in which the field is filled, and its form may send the password to nobody else. Many sites ask for the name first (`isNext`): what stands beside the
 * password somebody has to read before that goes there. So they do of whatever the page says or sets only as it is typed.
 */
export async function signIn(
  tab: Tab,
  login: Login,
  unsaid: Unsaid,
  known: SaidThere,
): Promise<Pick<SignedIn, 'loggedIn' | 'isNext'>> {
  const page = tab.top()
  const own = { page, login, unsaid }
  const password = await passwordField(own, times.form)
  if (!password) {
    if (await asksForCode(own)) throw codeWanted()
    const name = await nameField(own)
    if (!name || !login.username) throw new Refusal('NO_FORM', 'there is no sign-in on this page')
    await fill(own, name, login.username)
    if (await saysMore(page, known)) return { loggedIn: false, isNext: true }
    await tab.touch(() => send(name))
    if (await passwordField(own, times.next)) return { loggedIn: false, isNext: true }
    throw (await asksForCode(own)) ? codeWanted() : new Refusal('NO_FORM', 'the page asked for no password')
  }
  const name = login.username && (await nameBeside(password, login.username))
  if (name) await fill(own, name, login.username)
  unsaid.add(login.password)
  const watch = await keepWithSite(own)
  try {
    await fill(own, password, login.password)
    if (await saysMore(page, known)) return { loggedIn: false, isNext: true }
    await tab.touch(() => send(password))
    await answered(tab, password)
    if (watch.wasStopped()) {
      await tab.back().catch(() => undefined)
      throw new Refusal('OTHER_SITE', 'this sign-in wanted to send the password to another site')
    }
  } finally {
    // What is left in the field could be read by whatever is done in the page next.
    const empty = password.evaluate((field) => ((field as HTMLInputElement).value = ''))
    await inTime(empty, times.look)
    await watch.end()
  }
  if (isAsked(tab)) return { loggedIn: false }
  const now = { ...own, page: tab.top() }
  await hideWhatIsShown(now)
  if (await passwordField(now, 0)) return { loggedIn: false }
  if (await asksForCode(now)) throw codeWanted()
  return { loggedIn: true }
}

/** What the user doesn't want is unticked first. */
async function saysMore(page: Page, { said = [], unwanted = [] }: SaidThere): Promise<boolean> {
  const { snapshot } = await takeDrawn(page)
  const left = snapshot.elements.filter((one) => tickedOn({ elements: [one] }).some((name) => unwanted.includes(name)))
  for (const one of left) await (await findAgain(page, one.i, one, one.text))?.evaluate((box) => box.click())
  const now = left.length > 0 ? (await takeDrawn(page)).snapshot : snapshot
  // Who tells of nothing that they have read has only looked for what is set.
  const prints = said.length > 0 ? printsOn(now) : setOn(now).map(printOf)
  return prints.some((one) => !said.includes(one))
}

/** A question of the browser, such as "Wrong password!", lies over the page. */
const isAsked = (tab: Tab) => !addressOf(tab.top())

/** Comes back when the site has answered: with another page, without the form, or not at all. */
async function answered(tab: Tab, password: Field): Promise<void> {
  if (isAsked(tab)) return
  const gone = () => password.waitForElementState('hidden', { timeout: times.answer }).catch(() => undefined)
  await tab.during(gone)
  await tab.during((page) => page.waitForLoadState('domcontentloaded', { timeout: times.step }).catch(() => undefined))
  // Some pages take the form away while they ask their server, and then put it back.
  await rest(400)
}

/** Some pages quote the password that they refuse. Their picture would show it. */
async function hideWhatIsShown(own: Own): Promise<void> {
  const hide = (secret: string) => {
    const texts = document.createTreeWalker(document, NodeFilter.SHOW_TEXT)
    while (texts.nextNode()) {
      const text = texts.currentNode as Text
      if (text.data.includes(secret)) text.data = text.data.replaceAll(secret, '••••••')
    }
  }
  for (const frame of framesOf(own)) await inTime(frame.evaluate(hide, own.login.password), 2000)
}

interface Own {
  page: Page
  login: Login
  unsaid: Unsaid
}

const codeWanted = () => new Refusal('needs_you', 'the site has sent a code or a link to you')

/** A frame of somebody else gets nothing, nor does one of the site within somebody else's page. */
function framesOf({ page, login }: Own): Frame[] {
  if (!isPageOf(login.host, page.url())) return []
  return page.frames().filter((frame) => isPageOf(login.host, frame.url()))
}

/**
 * The one that signs in: the form for new members often stands beside it, and looks the same. Where a password is to be chosen, and typed twice,
 * nobody signs in.
 */
async function passwordField(own: Own, milliseconds: number): Promise<Field | null> {
  const usual = 'input[type=password]:not([autocomplete=new-password])'
  const fields = await seenFields(own, usual, milliseconds, (field) => {
    const others = (field as HTMLInputElement).form?.querySelectorAll('input[type=password]') ?? []
    return Array.from(others).filter((other) => other.checkVisibility()).length < 2
  })
  return signingIn(fields)
}

/** The surest, and of several the first one. None where all are there to join. */
async function signingIn(fields: readonly Field[]): Promise<Field | null> {
  // The page may just be leaving.
  const sendings = await Promise.all(fields.map((field) => sendingOf(field).catch(() => null)))
  const placeOf = (at: number) => sendings[at]?.place ?? sendsLogin.length
  const perhaps = [...fields.keys()].filter((at) => !sendings[at]?.isToJoin)
  return fields[perhaps.toSorted((one, other) => placeOf(one) - placeOf(other))[0] ?? -1] ?? null
}

async function nameField(own: Own): Promise<Field | null> {
  const usual =
    '[autocomplete~=username], input[type=email], input[name*=user i], input[name*=login i], input[name*=email i], input[id*=user i], input[id*=login i], input[id*=email i]'
  const fields = await seenFields(own, `:is(${usual}):not([type=hidden], [type=search], button)`, 0)
  return signingIn(fields)
}

const firstSeen = async (own: Own, selector: string): Promise<Field | null> =>
  (await seenFields(own, selector, 0))[0] ?? null

/** Those of the first frame that has any. */
async function seenFields(
  own: Own,
  selector: string,
  milliseconds: number,
  isMeant: (field: Element) => boolean = () => true,
): Promise<Field[]> {
  for (let waited = 0; waited <= milliseconds; waited += 100) {
    if (waited > 0) await rest(100)
    for (const frame of framesOf(own)) {
      const seen: Field[] = []
      for (const field of await frame.$$(selector).catch(() => [])) {
        const isSeen =
          (await field.isVisible().catch(() => false)) && (await field.evaluate(isMeant).catch(() => false))
        if (isSeen) seen.push(field as Field)
      }
      if (seen.length > 0) return seen
    }
  }
  return []
}

/** The last field before the password that takes a name, unless it stands there already: some pages begin anew once it is typed again. */
async function nameBeside(password: Field, username: string): Promise<Field | null> {
  const looking = password.evaluateHandle((field, known) => {
    const around = (field as HTMLInputElement).form ?? (field.getRootNode() as Document | ShadowRoot)
    const fields = Array.from(around.querySelectorAll<HTMLInputElement>('input'))
    const names = fields
      .slice(0, fields.indexOf(field as HTMLInputElement))
      .filter((one) => /^(?:text|email|tel)$/.test(one.type) && !one.readOnly && !one.disabled && one.checkVisibility())
    const name = names.find((one) => /username|email/.test(one.autocomplete)) ?? names.at(-1)
    return name?.value === known ? null : (name ?? null)
  }, username)
  return ((await inTime(looking, times.look))?.asElement() ?? null) as Field | null
}

/** Its error would quote what was to be filled in. */
async function fill({ login }: Own, field: Field, text: string): Promise<void> {
  const frame = await field.ownerFrame()
  // The field lives and dies with its page: if it is still that of the site here, nothing else can be filled.
  if (!frame || !isPageOf(login.host, frame.url()) || !isPageOf(login.host, frame.page().url()))
    throw new Refusal('OTHER_SITE', 'the page that is open belongs to another site')
  const isFilled = await field.fill(text, { timeout: times.step }).then(
    () => true,
    () => false,
  )
  if (!isFilled) throw new Refusal('PAGE', "the sign-in of this page can't be filled in")
}

/** What sends a name and a password is called a sign-in, or else merely the next step. */
const sendsLogin = [
  /^(?:(?:log ?-?in|log ?-?on|log me in|sign ?-?in)(?: (?:now|here|securely|to .+))?|(?:jetzt )?(?:anmelden|einloggen)|iniciar sesi[oó]n|acceder|entrar|ingresar|connexion|se connecter|s['’]identifier|accedi|logga in|logg inn|log ind|inloggen|aanmelden|zaloguj(?: się)?|giriş(?: yap)?|войти|вход|登录|登入|登錄|ログイン|로그인)$/i,
  /^(?:submit|continue|next|enter|go|ok|weiter|continuar|siguiente|continuer|suivant|avanti|continua|далее|下一步|次へ|다음)$/i,
].map(({ source }) => source)

/**
 * Enter sends a form that can be sent in one way. Where there are several, such as one to join, or none, somebody has to press the button. The
 * place tells how surely it signs in, and is the last where nobody can tell.
 */
async function sendingOf(field: Field): Promise<{ button: Field | null; place: number; isToJoin: boolean }> {
  const found = await field.evaluateHandle((input, names) => {
    const { form, type, autocomplete, name, id } = input as HTMLInputElement
    const kinds = 'button, [role=button], input:is([type=submit], [type=image], [type=button]), a'
    const isOwn = (button: HTMLElement) => !form || (button as HTMLButtonElement).form === form || form.contains(button)
    /** Another page has a form of its own. */
    const leadsOn = ({ href = '', pathname }: Partial<HTMLAnchorElement>) =>
      /^https?:/.test(href) && pathname !== location.pathname
    const there = Array.from((input.getRootNode() as Document | ShadowRoot).querySelectorAll<HTMLElement>(kinds))
    const all = there.filter((button) => isOwn(button) && !leadsOn(button as HTMLAnchorElement))
    const senders = form ? all.filter((button) => /^(?:submit|image)$/.test((button as HTMLButtonElement).type)) : []
    const label = (button: HTMLElement) =>
      (button.textContent?.trim() || (button as HTMLInputElement).value || button.ariaLabel || '')
        .replace(/\s+/g, ' ')
        .replace(/^[^\p{L}]+|[^\p{L}]+$/gu, '')
    const isAfter = (button: HTMLElement) =>
      Boolean(input.compareDocumentPosition(button) & Node.DOCUMENT_POSITION_FOLLOWING)
    const placeOf = (button: HTMLElement) => names.findIndex((one) => new RegExp(one, 'i').test(label(button)))
    const fitting = (senders.length > 0 ? senders : all)
      .map((button) => ({ button, place: placeOf(button) }))
      .filter(({ button, place }) => place >= 0 && button.checkVisibility())
      .sort((one, other) => one.place - other.place)
    const best = fitting.find(({ button }) => isAfter(button)) ?? fitting[0]
    const sender = best?.button ?? senders[0]
    const headings = Array.from(document.querySelectorAll<HTMLElement>('h1, h2, h3, h4, legend'))
    const above = headings.findLast((one) => !isAfter(one) && one.checkVisibility())
    const isElsewhere = there.some(
      (one) => leadsOn(one as HTMLAnchorElement) && placeOf(one) === 0 && one.checkVisibility(),
    )
    const isName = type !== 'password'
    // By these signs a page is known as a sign-in, too.
    const signs = [document.title, location.pathname, ...headings.map((one) => one.textContent)]
    const isMereAddress =
      isName && !best && !/user|(?:sign|log)[ -]?in/i.test([autocomplete, name, id, ...signs].join(' '))
    const isOffer = isName && /newsletter|\d\s?%/i.test(`${form?.action} ${form?.textContent}`)
    return {
      button: senders.length === 1 ? null : best?.button,
      told: {
        place: best && !(best.place > 0 && isOffer) ? best.place : names.length,
        says: [sender ? label(sender) : '', above ? label(above) : '', location.pathname.replace(/[^\p{L}]+/gu, ' ')],
        isElse: isMereAddress || isOffer || (isElsewhere && autocomplete !== 'current-password'),
      },
    }
  }, sendsLogin)
  const button = (await found.getProperty('button')).asElement() as Field | null
  const told = await (await found.getProperty('told')).jsonValue()
  const { place, says, isElse } = told as { place: number; says: string[]; isElse: boolean }
  return { button, place, isToJoin: place > 0 && isToJoin(says, isElse) }
}

async function send(field: Field): Promise<void> {
  const { button } = await sendingOf(field)
  // A newsletter may lie over it.
  const pressAnyway = () => button?.evaluate((one) => one.click()).catch(() => undefined)
  if (button) await button.click({ timeout: times.step, noWaitAfter: true }).catch(pressAnyway)
  else await field.press('Enter', { timeout: times.step, noWaitAfter: true }).catch(() => undefined)
}

const codeWords =
  /(?:verification|security|one-time|sign-?in|login|confirmation|access|\b\d-digit) (?:code|pass ?code|link)|magic link|(?:sent|texted|emailed) (?:you )?(?:a|the) (?:code|link)|check your (?:e-?mail|phone|inbox)|best[äa]tigungscode|sicherheitscode|einmalcode|zugangscode|c[oó]digo de (?:verificaci[oó]n|seguridad|acceso)|code de (?:v[ée]rification|s[ée]curit[ée])|codice di verifica|验证码|驗證碼|認証コード|確認コード|인증 ?(?:번호|코드)/i

/** The page wants what only the user has got, by mail or on the phone. */
async function asksForCode(own: Own): Promise<boolean> {
  if (await firstSeen(own, 'input[autocomplete=one-time-code]')) return true
  const { text } = (await takeSnapshot(own.page)).snapshot
  if (!codeWords.test(text)) return false
  const field =
    'input:is([inputmode=numeric], [type=tel], [type=number], [name*=code i], [name*=otp i], [id*=code i], [id*=otp i])'
  const isShort = text.length < 800
  return isShort || (await firstSeen(own, field)) !== null
}

/** A form can name another site, or be led on to one with all that it holds. Such a request never leaves the browser. */
async function keepWithSite({ page, login, unsaid }: Own): Promise<{ wasStopped(): boolean; end(): Promise<void> }> {
  let isStopped = false
  const isSecure = page.url().startsWith('https:')
  const session: CDPSession = await page.context().newCDPSession(page)
  session.on('Fetch.requestPaused', ({ requestId, request }) => {
    const isHere = staysWithSite(login.host, request.url) && !(isSecure && request.url.startsWith('http:'))
    const isTold = !isHere && (unsaid.isIn(request.url) || unsaid.isIn(request.postData ?? ''))
    if (isTold) isStopped = true
    const answer = isTold
      ? session.send('Fetch.failRequest', { requestId, errorReason: 'BlockedByClient' })
      : session.send('Fetch.continueRequest', { requestId })
    answer.catch(() => undefined)
  })
  await session.send('Fetch.enable', { patterns: [{ urlPattern: '*', resourceType: 'Document' }] })
  return { wasStopped: () => isStopped, end: async () => void (await inTime(session.detach(), times.look)) }
}
