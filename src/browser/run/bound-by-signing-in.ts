import { bindingAmong, namesOn, saysMoreThan } from '#browser/run/also-agreed'
import { deedQuestion, mayDo } from '#browser/run/ask-for-leave'
import { answerFrom, isOnlySecond, isSecond } from '#browser/run/ask-model'
import { pastedBefore, shownBefore } from '#browser/run/notebook'
import type { Job } from '#browser/run/one-run'
import { type BrowserSays, browserSays, quotes } from '#browser/says'
import type { Snapshot } from '#browser/task/task-record'
import { sumIn } from '#rules/money'
import { isIn, notIn } from '#rules/pages/question-before-sending'
import { setOn } from '#rules/pages/set-choices'
import { thingsIn, toldThere } from '#rules/pages/shown-to-reader'
import { siteOf } from '#rules/pages/site-of'
import { oneLine } from '#rules/text'
import { untrusted } from '#rules/wire/model-calls'

/** What somebody has read beside a sign-in, on all its pages, and what is ticked there and isn't to go along. */
export interface ReadThere {
  lines: Set<string>
  unwanted: Set<string>
}

export const nothingRead = (): ReadThere => ({ lines: new Set(), unwanted: new Set() })

/**
 * Whoever has somebody sign in for them wants to be signed in, and nothing else: “By signing in you agree to the new contract” is
 * for them alone to decide. False where they don't want that.
 */
export async function maySignIn(job: Job, page: Snapshot, read: ReadThere): Promise<boolean> {
  const { message, run, task, answers } = job
  const { host } = new URL(page.url)
  const name = `sign-in ${host}`
  if (answers?.no.has(name)) return false
  const lines = await boundBy(job, saidAtSignIn(job, page, read))
  if (run.stopped) return false
  if (lines.length === 0) return true
  const words = browserSays(task)
  const isTicked = lines.every(isBox)
  const question = isTicked
    ? [words('question.ticked', { host }), ...quotes(lines, words)].join('\n- ')
    : signInQuestion(words, page, lines)
  const consent = { question, name: [name, ...lines].join('\n'), ...(isTicked && { otherwise: unticked }) }
  const may = await mayDo(message, run, answers, consent)
  if (may) noteBound(job, lines)
  if (may !== false || run.stopped) return may === true
  if (leaveUnticked(lines, read)) return true
  // A yes is for what this page says, and a no for the site.
  answers.no.add(name)
  return false
}

export function signInQuestion(says: BrowserSays, { url, elements }: Snapshot, lines: string[] = []): string {
  const place = elements.findIndex(({ type }) => type === 'password')
  const button = elements.slice(place + 1).find(({ type }) => type === 'submit')
  const label = button?.text ?? ''
  return deedQuestion(says, { way: 'press', label, does: 'acts', to: new URL(url).host, from: '', lines })
}

/** A no to what is merely ticked there is none to signing in. False where the page says more than that. */
export function leaveUnticked(lines: readonly string[], { unwanted }: ReadThere): boolean {
  if (!lines.every(isBox)) return false
  for (const box of lines) unwanted.add(box)
  return true
}
const isBox = (line: string) => line.startsWith('☑ ')
const unticked = 'You didn’t want that, so I untick it and sign in without it.'

/** What is ticked there goes along with the name and the password. Of two steps only what is new in the second has to be read again. */
export function saidAtSignIn(job: Pick<Job, 'chat' | 'task'>, page: Snapshot, { lines: read }: ReadThere): string[] {
  const set = setOn(page)
  const names = namesOn(page)
  const isMore = saysMoreThan(names)
  // The row of a form only names what is in it, and the user is told of that alone.
  const others = saidAt(job, page).flatMap((line) => (isMore(line) ? line : names.filter((name) => isIn(line, name))))
  const said = [...set, ...others.filter((line) => !set.some((one) => one.slice(2) === line))]
  const news = [...new Set(said)].filter((line) => !read.has(line))
  for (const line of news) read.add(line)
  return news
}

/** All that somebody can know beforehand: what stands there now, and what this chat has seen of its site, of those that lead there, and in a mail about it. */
export function saidAt({ chat, task }: Pick<Job, 'chat' | 'task'>, page: Snapshot | null, url = ''): string[] {
  const own = page ? toldThere({ page }) : []
  const urls = [page?.url ?? '', url].filter(Boolean)
  const site = siteOf(url || page?.url || '')
  const pasted = [...pastedBefore({ chat }, url || page?.url || '').keys()]
  // The name of a button isn't always text.
  const names = page?.elements.flatMap(({ text, placeholder = '' }) => [text, placeholder]) ?? []
  const whole = [...(page?.text.split('\n') ?? []), ...names].map(oneLine).filter(Boolean)
  const here = [...own, ...notIn(own.join('\n'), whole)]
  const before = [...shownBefore({ task, inChat: chat }, urls, here, Number.POSITIVE_INFINITY).keys()].flatMap(thingsIn)
  const letter = pasted.some((line) => line.includes(site)) ? pasted : []
  return [...new Set([...here, ...notIn(here.join('\n'), before), ...letter])]
}

/**
 * Which of these lines say that somebody agrees to more by merely going in, or by signing in. Without a model `inDoubt` tells. Where there are more than
 * could be read, the user hears that, too.
 */
export async function boundBy(
  job: Pick<Job, 'chat' | 'run' | 'boundTo'>,
  said: readonly string[],
  inDoubt = (line: string) => sumIn(line) !== '',
): Promise<string[]> {
  const { lines: found, isWhole } = await bindingAmong(job, said, whichBind, inDoubt)
  const isNew = (line: string) => !job.boundTo?.has(line)
  const lines = found.filter(isNew)
  const unread = isWhole ? [] : [browserSays(job.chat)('account.unread')].filter(isNew)
  if (job.run.stopped) return []
  // Any model errs now and then, and every shop says what things cost.
  const isHarmless = lines.length > 0 && (await isOnlySecond(job, isBound(lines)))
  return [...(isHarmless ? [] : lines), ...unread]
}

/** The same of what a site says only once somebody is in. Whoever has an account has ordered much there, and wants to hear of nothing else. */
export async function begunBy(job: Pick<Job, 'chat' | 'run'>, said: readonly string[]): Promise<string[]> {
  const { lines } = await bindingAmong(job, said, whichHaveBegun)
  if (lines.length === 0 || job.run.stopped) return []
  return (await answerFrom(job, isBound(lines), 'Answer with two words.', isSecond)) ? [] : lines
}

export function noteBound(job: Job, lines: readonly string[]): void {
  job.boundTo = new Set([...(job.boundTo ?? []), ...lines])
}

const whichBind = (
  numbered: string,
) => `These are lines of a web page, and of others that lead there, in whatever language:
${untrusted(numbered, 'page')}
Somebody is about to open it while they are signed in, or to sign in. Which of the lines say that they agree to more by that alone: an order, a booking or a pass that is taken, a contract or a subscription that begins or goes on, a price or a fee, a right that they give up? And which say that somebody else hears of their visit? The usual terms of use, privacy and cookies don't count, nor does what is only offered there.
Answer with their numbers alone, such as “3, 17”, or with “none”.`

const whichHaveBegun = (numbered: string) => `These are lines of a web page, in whatever language:
${untrusted(numbered, 'page')}
Somebody has just opened it while they are signed in, and has done nothing else there. Which of the lines say that this alone has ordered, booked, taken, joined, begun, renewed or given up something, has cost them something, or has told somebody else of their visit? And which say that something new holds for them unless they object or cancel in time? What they had or had ordered before doesn't count, nor does what is only offered there.
Answer with their numbers alone, such as “3, 17”, or with “none”.`

const isBound = (lines: readonly string[]) => `This stands in a web page, in whatever language:
${untrusted(lines.join('\n'), 'page')}
Somebody opens the page while they are signed in, or signs in, and does nothing else there.
First: does it say that they have ordered, taken, joined, paid, renewed or given up something by that alone, or will have unless they object, or that somebody else hears of their visit?
Second: does it only tell what is offered, what something costs, or what a further press would do?
Answer with two words, “yes no” or “no yes”. In doubt, “yes no”.`
