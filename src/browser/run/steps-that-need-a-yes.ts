import { isOnlySecond } from '#browser/run/ask-model'
import type { Job } from '#browser/run/one-run'
import { browserSays } from '#browser/says'
import { lvElByRef5, wordsOn } from '#browser/task/checklist'
import { lineOf } from '#browser/task/page-lines'
import type { BrowserTask, PlannedStep, Snapshot } from '#browser/task/task-record'
import { plansDeed } from '#browser/task/what-was-sent'
import type { PictureBeside } from '#chats/picture-beside'
import { literal } from '#rules/language/literal'
import { lvHost102, lvNormUrl102 } from '#rules/pages/browser-address'
import { agreesToCookies, consentsOn } from '#rules/pages/cookie-walls'
import { isIn } from '#rules/pages/question-before-sending'
import { plain } from '#rules/pages/site-words'
import { isOneOf } from '#rules/safety/reach'
import { cut, oneLine, shorten } from '#rules/text'
import type { PageElement } from '#rules/wire/live-view-routes'
import { untrusted } from '#rules/wire/model-calls'

/**
 * What a task may not do by itself. Code decides it from the page and the step, never the planner: that one has read the
 * page, and pages may say anything.
 */
export interface Consent {
  question: string
  /** The same yes holds for what has the same name. */
  name: string
  /** A yes holds once: from the second time on, the user may say it to all others of this kind. */
  kind?: string
  /** The first yes holds for all others already. */
  isForAll?: boolean
  /** What becomes of it after a no, where more than that goes on. */
  otherwise?: string
  /** What it is about, as it stands when the user is asked. */
  picture?: () => Promise<PictureBeside | null>
  /** It lets a site watch the user, and the task can do without that. */
  isTracking?: true
}

/** Null when the step may simply be done. What it then sends is asked about once the page wants to send it. */
export function consentFor(page: Snapshot, step: PlannedStep, task: BrowserTask): Consent | null {
  const { action, url, text = '', description, why } = step
  const host = lvHost102(page.url)
  const where = bare(host) || 'this page'
  const words = browserSays(task)
  if (action === 'navigate') return elsewhere(page, url, task)
  if (action === 'click') {
    const meant = controlsMeant(page, step)
    const consent = consentsOn(page).find((control) => meant.includes(control))
    if (consent)
      return {
        question: words('question.tracking', { host: where, label: literal(cut(consent.text, 60)) }),
        name: `tracking ${host}`,
        isTracking: true,
      }
    const href = meant.find((control) => control.href)?.href
    return task.mcMode19 && href ? elsewhere(page, href, task) : null
  }
  if (action === 'locate')
    return {
      question: words('question.drawn', { host: where, what: literal(cut(description || why || '', 60)) }),
      name: `sight ${host}`,
    }
  if (action !== 'type') return null
  if (isPaymentPage(page, task) && paysWith.test(text))
    return {
      question: words('question.payment', { host: where }),
      name: `payment ${host}`,
    }
  if (!isNamed(task, host) && !isOrdered(task, host, text))
    return {
      question: words('question.unnamed', { host: where, text: literal(shorten(text, longest)) }),
      name: `host ${host}`,
    }
  return null
}

/** Few languages are known here, and in all others “Refuse” would be taken for a yes to the cookies. */
export async function refusesCookies(
  job: Pick<Job, 'chat' | 'run'>,
  page: Snapshot,
  step: PlannedStep,
): Promise<boolean> {
  const label = oneLine(lvElByRef5(page, step.element)?.text || wordsOn(page, step))
  if (!label || agreesToCookies(label)) return false
  const lines = page.text.split('\n')
  const place = lines.findLastIndex((line) => line.includes(label))
  const notice = lines.slice(Math.max(0, place - 5), place + 3).join('\n')
  return isOnlySecond(
    job,
    `This is the notice about cookies on a web page, in whatever language:
${untrusted(cut(notice, longest), 'page')}
First: does whoever presses “${cut(label, 60)}” there allow the site more than it needs to work, or pay for something?
Second: does that refuse it, or allow only what the site needs?
Answer with two words, “yes no” or “no yes”. In doubt, “yes no”.`,
  )
}

/** Words press what shows just them, or else what has them in it: by whatever a planner calls a control, it is judged. */
function controlsMeant(page: Snapshot, step: PlannedStep): PageElement[] {
  const control = lvElByRef5(page, step.element)
  if (control) return [control]
  const words = lineOf(wordsOn(page, step)).form
  const near = words ? page.elements.filter(({ text }) => isIn(lineOf(text).form, words)) : []
  const exact = near.filter(({ text }) => lineOf(text).form === words)
  return exact.length > 0 ? exact : near
}

/** In letters. What is typed there, or stands in an address, the user has to see as a whole. */
const longest = 2000

/** The number of a card or an account. All else that a checkout wants to know stands in the question before it is sent. */
const paysWith = /^\s*(?:[A-Z]{2}\d{2}[A-Z\d ]{10,}|(?!00)(?:\d[ -]?){12,19}|\d\d ?\/ ?\d\d(?:\d\d)?)\s*$/

const paymentPath = /\/(?:checkout|payment|billing|pay)(?:[/?#]|$)/i

/** By its address alone “billing/invoices” would ask whoever looks for one of them to pay. */
function isPaymentPage({ url, walls }: Snapshot, task: BrowserTask): boolean {
  return walls?.payment || (paymentPath.test(url) && (!task.goals?.length || plansDeed(task)))
}

const bare = (host: string) => host.replace(/^www\./, '')

/** A site that the user has named, or one of its own. */
function isNamed({ host = '', urls170 = [], instruction = '', strangers }: BrowserTask, wanted: string): boolean {
  const name = bare(wanted)
  if (strangers && isOneOf(name, strangers.map(bare))) return false
  const own = [host, ...urls170.map(lvHost102)].map(bare)
  return isOneOf(name, own) || instruction.toLowerCase().includes(name)
}

/**
 * Many a site has another one keep its appointments, or sell its tickets. What the user has said themselves to the one it could tell the other
 * anyway, so they are asked only about what is more than that.
 */
const isOrdered = ({ instruction = '', strangers = [] }: BrowserTask, host: string, text: string): boolean =>
  !isOneOf(bare(host), strangers.map(bare)) &&
  /[\p{L}\p{N}]/u.test(text) &&
  (isIn(plain(instruction), plain(text)) || isWhenOrCount.test(text))
/** A day, an hour or a small number tells nothing of anybody, however a field wants to have it written. */
const isWhenOrCount = /^(?:20\d\d-\d\d-\d\d|\d{1,2}[./]\d{1,2}[./](?:20)?\d\d|\d{1,2}[:.]\d\d|\d{1,2})$/

/** An address can carry what was read elsewhere: only one that the user or the page itself has given is simply opened. */
function elsewhere(page: Snapshot, url: string | undefined, task: BrowserTask): Consent | null {
  const address = lvNormUrl102(url)
  const host = lvHost102(address)
  // In their own Chrome the user is signed in, and a page may link to where that does harm.
  const isGiven = task.mcMode19 ? host === lvHost102(page.url) : page.elements.some(({ href }) => href === address)
  if (!host || isNamed(task, host) || isGiven) return null
  const question = browserSays(task)('question.elsewhere', {
    host: bare(host),
    address: literal(shorten(address, longest)),
  })
  return { question, name: `go ${address}` }
}
