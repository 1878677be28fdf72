import { whyOf } from '#browser/live/worker'
import { offerSavedLogin } from '#browser/logins/known'
import { isSentence } from '#browser/run/also-agreed'
import { showButtons, showQuestion } from '#browser/run/ask-for-leave'
import { saidAt } from '#browser/run/bound-by-signing-in'
import type { Job } from '#browser/run/one-run'
import { lvDoAction76 } from '#browser/run/one-step'
import { consentFor } from '#browser/run/steps-that-need-a-yes'
import { lvAutoGate5 } from '#browser/task/autopilot'
import { codeAsked } from '#browser/task/code-fields'
import { endCodeWait, waitForCode } from '#browser/task/codes'
import { lvLine5 } from '#browser/task/narration'
import { handTo, type PlannedStep, type Snapshot } from '#browser/task/task-record'
import { lvWallLine107 } from '#browser/task/who-began'
import { bwPublish27 } from '#browser/workspace/publish'
import { bringForward } from '#browser/workspace/tabs'
import type { TaskWall } from '#chats/browser-cards'
import { folded } from '#rules/asks/order-words'
import { lvHost102 } from '#rules/pages/browser-address'
import { isNobody } from '#rules/pages/browser-profiles'
import { besideWall, cookieWall } from '#rules/pages/cookie-walls'
import { isCalledSignIn } from '#rules/pages/saved-logins'
import { isToken, plain, wants } from '#rules/pages/site-words'
import { counted } from '#rules/pages/what-changed'
import { coveredControl, type PageElement } from '#rules/wire/live-view-routes'

const most = { presses: 3, ofWall: 6, besideWall: 2, text: 1500 }

/** What only the user can do in a page. */
export function wallIn(page: Snapshot): TaskWall | null {
  const { walls, url } = page
  if (walls?.captcha) return 'human verification'
  // Many pages have a sign-in somewhere at their top, and can be used without it. Others ask for the name first.
  const isSignIn = (walls?.password || walls?.login) && (isCalledSignIn(url) || !saysMore(page)) && !letsGuestsOn(page)
  if (isSignIn) return 'sign-in'
  if (asksForPasskey(page)) return 'passkey'
  const code = codeAsked(page)
  return code && (code.isPayment ? 'payment' : 'code')
}

/** Before a shop's till one can sign in, or go on without. Whoever plans the order knows which. */
const letsGuestsOn = ({ elements }: Snapshot): boolean =>
  elements.some(({ text, interactable }) => interactable !== false && wants.toBeGuest.test(plain(text)))

/**
 * Many a short page has a field for its newsletter, or for members, and can be read all the same. Who can't go on without signing in says so
 * then.
 */
function saysMore({ text, headings, walls }: Snapshot): boolean {
  if (text.length >= 1500) return true
  const others = headings.filter((heading) => !wants.toSignIn.test(plain(heading)))
  const sentences = text.split('\n').filter((line) => isSentence.test(line))
  return walls?.password ? others.length > 2 && sentences.length > 3 : others.length > 1 && sentences.length > 1
}

const passkey =
  /(?<![a-z])(?:your (?:passkey|security key)|(?:dein(?:en?)?|ihr(?:en?)?) (?:passkey|sicherheitsschlussel)|tu (?:passkey|llave de (?:acceso|seguridad))|votre (?:passkey|cle d'acces|cle de securite))(?![a-z])|(?:您|你)的(?:通行密钥|安全密钥)/

/** Nothing else is wanted there: many a page offers one beside other ways to sign in, or tells what it is. */
function asksForPasskey({ text, elements }: Snapshot): boolean {
  return (
    text.length < 800 && !elements.some(({ tag }) => /^(?:input|textarea)$/.test(tag)) && passkey.test(folded(text))
  )
}

/** Nothing stands in the way, or nothing that the user hasn't seen to. */
export function isFree({ run, passed }: Job, page: Snapshot): boolean {
  const wall = wallIn(page)
  return !wall || passed.has(`${wall} ${page.url}`) || (wall === 'code' && run.isWithoutCode === true)
}

const wallLines: Partial<Record<TaskWall, string>> = {
  'human verification':
    "This page wants to know whether you are human. Answer it in the page, then press “I've done it — continue”.",
  'sign-in': "This page asks for a password. Type it in the page yourself, then press “I've done it — continue”.",
  passkey:
    "This page asks for your passkey or security key. Use it in the page, or choose another way to sign in there, then press “I've done it — continue”.",
}

/** For whoever comes back, and the page still asks. */
const stillThere: Partial<Record<TaskWall, string>> = {
  'human verification':
    "The verification step is still there — finish it in the browser, then press Done again and I'll carry on.",
  'sign-in': "The sign-in page is still showing, so I can't continue yet — sign in there, then press Done again.",
  passkey:
    "The passkey step is still there — use your passkey in the browser, then press Done again and I'll carry on.",
}

/** Hands the page to the user where it asks for them. False when nothing is in the way. */
export function parkBefore(job: Job, page: Snapshot, wall = wallIn(page)): boolean {
  const { message, task, run, passed } = job
  const name = `${wall} ${page.url}`
  const hadCodeWait = run.awaitsCode && message.codeWait74?.done === false
  run.awaitsCode = false
  if (message.codeWait74?.done === false) endCodeWait(message)
  if (!wall || passed.has(name)) return false
  // Whoever signs in does so as themselves, or it would be gone with the page.
  if (isNobody(task.profile77) && (wall === 'sign-in' || wall === 'passkey')) {
    job.wantsAccount = page
    return true
  }
  if (wall === 'code') {
    // Whoever goes on without one says that it can be done without.
    if (hadCodeWait) passed.add(name)
    if (hadCodeWait || run.isWithoutCode) return false
    waitForCode(message, lvHost102(page.url))
    showQuestion(message)
    return true
  }
  // Whoever comes back a second time says that it's no obstacle.
  const isSecond = passed.has(`once ${name}`)
  passed.add(isSecond ? name : `once ${name}`)
  task.wallHost = lvHost102(page.url)
  // While they press “I am human”, nothing waits: what stands behind it may have begun something by that.
  if (wall === 'human verification') job.readOutside = new Set(saidAt(job, page).map(counted))
  const line = wallLines[wall] ?? "Only you can do this step. Press “I've done it — continue” after it."
  const again = `${stillThere[wall] ?? line} If the rest can be done without it, just continue.`
  waitForUser(job, wall, isSecond ? again : line)
  return true
}

/** In the user's own Chrome the page is theirs as soon as they click or type there. */
export function yieldTo(job: Job, { userAt = 0 }: Snapshot): boolean {
  const { owner, since } = job.run
  if (owner !== 'ai' || userAt <= since) return false
  const line = "You are using this tab, so I have paused. Press “I've done it — continue” when I can go on."
  waitForUser(job, 'paused', line)
  return true
}

/** The page is theirs until they say that they are done. */
export function waitForUser({ message, task, run }: Job, wall: TaskWall, line: string): void {
  Object.assign(task, { status: 'needs-you', wallKind77: wall })
  lvWallLine107(message, wall, line)
  if (wall === 'sign-in') void offerSavedLogin(message)
  bringForward(message)
  showButtons(message)
  handTo(run, 'user')
  bwPublish27()
}

/**
 * There is something else to read, or to press, than a notice about cookies. On a small page that is so where the notice stands at the foot of the window:
 * elsewhere it may lie over all of it.
 */
function saysMoreThanWall(page: Snapshot, { y }: PageElement): boolean {
  const isAtFoot = y > (page.viewport?.h ?? Infinity) * atFoot
  return (
    page.elements.length > most.ofWall ||
    page.text.length > most.text ||
    (isAtFoot && besideWall(page).length > most.besideWall)
  )
}
const atFoot = 0.75

/** A question of the browser, in place of the page. */
const asksSomething = ({ headings, elements }: Snapshot) => / asks$/.test(headings[0] ?? '') && elements.length <= 3

/** A site that sends somebody “/v/8f3ac01b77” knows them by that, without any sign-in. */
const letsIn = (url = '') =>
  url
    .replace(/^\w+:\/\/[^/]*/, '')
    .split(/[/?&=#]/)
    .some((part) => part.length > 5 && isToken(part))

/**
 * Cookies are refused, and a welcome is passed, without asking anybody. In the user's account “Skip” may skip a delivery, and “Decline” refuse a doctor: there
 * whoever plans the task has to want it, but for a bar that names cookies and has its buttons right below.
 */
export async function pressByItself(job: Job, page: Snapshot): Promise<boolean> {
  const { message, task, run, pressed } = job
  const gate = lvAutoGate5(page)
  // A slow model would read for half a minute what that does, and most pages can be used behind it.
  if (gate?.kind === 'cookies' && job.isInWayAt !== page.url && saysMoreThanWall(page, gate.el)) return false
  const isPlain = gate?.kind === 'cookies' && !gate.el.href && cookieWall(page)?.isPlain === true
  const isUsers = !isNobody(task.profile77) || [task.url, page.url].some(letsIn)
  if (isUsers && !isPlain) return false
  // What has come up after a press belongs to it, and "OK" means there what is asked.
  const isAnswer = asksSomething(page) || (gate?.kind === 'gate' && run.performed.at(-1)?.kind === 'click')
  const button = isAnswer ? null : gate?.el
  const count = [...pressed.values()].reduce((sum, times) => sum + times, 0)
  const screen = `${page.url} ${button?.text}`
  const times = pressed.get(screen) ?? 0
  if (!button || count >= most.presses || times >= 2 || task.declined?.includes(button.text)) return false
  const step: PlannedStep = { action: 'click', element: button.i }
  if (consentFor(page, step, task)) return false
  try {
    const line = await lvDoAction76(task, step, { message, run, page })
    lvLine5(message, line)
  } catch (error) {
    // Something that has come up over it goes first.
    if (whyOf(error) !== coveredControl) pressed.set(screen, times + 1)
    return false
  }
  pressed.set(screen, times + 1)
  return true
}
