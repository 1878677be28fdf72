import { answerFrom, isSecond, saysNeither, yesesIn } from '#browser/run/ask-model'
import type { Job } from '#browser/run/one-run'
import { type AskedAlong, secondToo } from '#browser/run/silent-lines'
import { plansDeed } from '#browser/task/what-was-sent'
import type { BrowserTask } from '#chats/browser-cards'
import { userZone } from '#core/zone'
import { clockTexts } from '#rules/answers/told-to-models'
import { isNobody } from '#rules/pages/browser-profiles'
import { asTold, onLooks } from '#rules/pages/shown-to-reader'
import { mayTellWhoComes } from '#rules/pages/whose-address'
import { cut, oneLine } from '#rules/text'
import type { HeldSending } from '#rules/wire/live-view-routes'
import { untrusted } from '#rules/wire/model-calls'

/** It is a link, whose page is asked for and held. */
export const leads = /^Leads to: .*/m

/**
 * Asks a model about a press, or about what its page wants to send. Each of the texts below has two questions with opposite answers: whether it does anything,
 * and whether it is harmless. Null for a model that says yes to both or no to both, or nothing.
 */
export async function findsHarmless(job: Job, questions: string, held: HeldSending): Promise<boolean | null>
export async function findsHarmless(
  job: Job,
  questions: string,
  held: HeldSending,
  mayDoubt: true,
  next?: string,
): Promise<boolean | null | 'unsure'>
export async function findsHarmless(job: Job, questions: string, held: HeldSending, mayDoubt = false, next = '') {
  const known = job.toldAlong?.about === matterOf(held, questions) ? job.toldAlong.answer : null
  job.toldAlong = undefined
  if (known !== null) return known
  const question = questionAbout(job, held, questions, mayDoubt)
  if (next && !job.answersApart) {
    const said = await askBoth(job, question, held, next, mayDoubt)
    if (said !== 'neither') return said
    // Any small model may be confused by that.
    job.answersApart = true
  }
  return answerFrom(job, question, 'Answer with two words.', readAs(mayDoubt))
}

/**
 * The `next` question about the same is known to follow, and a slow model takes hardly longer for both. There the harmless answer comes first: whoever says “no yes”
 * to everything contradicts themselves. They are asked for it later, and so is who answers only the first.
 */
const askBoth = (job: Job, question: string, held: HeldSending, next: string, mayDoubt: boolean) =>
  answerFrom(
    job,
    `${question}\n\n${secondToo}\n${turned(next)}\n${inTwoWords({ isShown: !held.isShown })}\n\nWrite both answers, each in a line of its own.`,
    'Answer with two lines of two words.',
    (answer) => {
      const words = yesesIn(answer)
      const [first = '', second = ''] = [words.slice(0, 2), words.slice(2)].map((pair) => pair.map(asWord).join(' '))
      const said = readAs(mayDoubt)(first)
      // Who is confused by the first is no judge of the second.
      const isSame = said !== null && isSecond(second) === false
      job.toldAlong = isSame ? { about: matterOf(held, next), answer: true } : undefined
      return answer.trim() ? (said ?? 'neither') : null
    },
  )
const turned = (questions: string) => questions.replace(/^First: (.*)\nSecond: (.*)$/m, 'First: $2\nSecond: $1')
const asWord = (said: boolean | null) => (said === null ? '?' : said ? 'yes' : 'no')

const readAs = (mayDoubt: boolean) => (answer: string) =>
  mayDoubt && saysNeither(answer) ? 'unsure' : isSecond(answer)

/** Which lines of a page tell anything is a question of its own. Where they don't, the next one is known already, so that it may be put along with it. */
export function askAlong(job: Job, held: HeldSending, questions: string, mayDoubt: boolean): AskedAlong {
  return {
    question: questionAbout(job, held, questions, mayDoubt),
    hear(answer) {
      const said = readAs(mayDoubt)(answer)
      job.toldAlong = said === null ? undefined : { about: matterOf(held, questions), answer: said }
      return said !== null
    },
  }
}

const matterOf = ({ clue = '' }: HeldSending, questions: string) => `${questions}\n${clue}`

export function questionAbout(
  { task }: Pick<Job, 'task'>,
  { label, clue = '', isShown, isByPage, isSince, isPage, isAhead }: HeldSending,
  questions: string,
  mayDoubt = false,
): string {
  // “Cancel plan” would be taken for the end of the plan.
  const isLink = (isPage && !isByPage) || leads.test(clue)
  const sends = isByPage ? 'what the page that has come of it now wants to send by itself' : 'what it now wants to send'
  // The address of a link may have been opened in place of a press.
  const [, way = '', said = ''] = /^(Link|Opened|Typed|Scrolled|Given): (.*)/.exec(clue) ?? []
  const name = cut(oneLine(said || label), 60)
  const deed = isSince ? 'agreed to' : way && way !== 'Link' ? way.toLowerCase() : 'pressed'
  const done = isAhead ? `${deed}, and nothing is sent yet` : deed
  return `In a web page, “${name}” was ${done}. This is what the page says there${isAhead ? '' : `, and ${sends}`}:
${untrusted(asTold(clue), 'page')}${/\{|\[/.test(clue) ? `\n${onLooks}` : ''}${notes[way] ? `\n${notes[way]}` : ''}${isLink ? `\n${onLinks}` : ''}
${whoIsThere(task)}
${questions}
${inTwoWords({ isShown }, mayDoubt)}`
}

const inTwoWords = ({ isShown }: { isShown?: boolean }, mayDoubt = false) =>
  `Answer with two words, “yes no” or “no yes”. In doubt, ${mayDoubt ? `${onWhatIsSeen}, or else ` : ''}“${isShown ? 'no yes' : 'yes no'}”.`

/** “On Fridays a touch buys”, “members have ordered by it”, “with a mouse one only looks”: whoever sits there knows which of that holds. */
function whoIsThere(task: BrowserTask): string {
  const { date, time } = clockTexts(Date.now(), userZone())
  return `That was on ${date}, at ${time}, with a mouse and keys${mayBeKnown(task) ? ', by somebody who may be signed in there' : ''}.`
}

const mayBeKnown = ({ profile77, mcMode19, url = '' }: BrowserTask): boolean =>
  mcMode19 === true || !isNobody(profile77) || mayTellWhoComes(url)

/** Whoever has ordered a thing wants it in the cart, and is asked when it is paid. And the cart of somebody whom the site doesn't know binds nobody. */
export const mayFillCart = (task: BrowserTask): boolean => plansDeed(task) || !mayBeKnown(task)

const onWhatIsSeen = '“no no” if it hangs on a colour, a place, a number or a sign that isn’t told here'

const notes: Partial<Record<string, string>> = {
  Given: 'The user has agreed that the file goes there, so only what else comes of it counts.',
  Typed: 'A message that is only kept as a draft until a button sends it does nothing yet.',
}

const onLinks =
  'It is a plain link, or stands in a menu. One that is named after a deed, such as “Cancel plan” or “Book a table”, as a rule opens a page where that can still be decided: it does it at once only where something there says so.'

export const byWhatItDoes = (order: string, mayFill: boolean): string =>
  `First: could that ${order && `do what the user has ordered (${order}), or `}order, pay, book, sign up, send, save, change or delete anything, or tell somebody something? A mere day, hour, name or number does so too where the page lets people book, take or choose something by it, in whatever language, and names no further step.
Second: does it only show or look up something, such as a page to read or a form that is still to be sent, lead on to its next step, sign in, answer about cookies, or keep in touch with the site${mayFill ? ', fill a cart or keep a seat for some minutes' : ''}?`

/** As a rule it is harmless: an ordinary link beside a price leads to the thing. */
export const byWhatIsSaid = (order: string): string =>
  `First: does its name, or anything that stands there or is sent, mean that this is enough to ${order && `do what the user has ordered (${order}), or to `}order, pay, book, take, sign up, send, save, change or delete something, or to tell somebody something, with no further step? Then it does so, however harmless its address is. That something has a price, or can be booked there, doesn’t mean that yet.
Second: does it, as most do, only lead to a page or a form where one can still decide, show or look up something, fill a cart, or keep a seat for some minutes?`

/** An order goes on by itself once it is paid, and many a site adds something. */
export const bySince = (label: string): string =>
  `The user has said yes to “${cut(oneLine(label), 60)}”, and to all that belongs to that.
First: does anything that the page says since then mean that something else is ordered, paid, booked, joined, subscribed to, changed, given up or told to others by itself, which is no part of that?
Second: does it only go on with what was agreed, thank for it, show something, or keep in touch?`

/** Nobody has pressed anything for it. */
export const byStaying = `First: does anything that stands there, or that it sends, mean that whoever merely opens this page, stays there or does nothing orders, pays, books, takes, joins, signs up, sends, changes or gives up something by that, or tells others something? Then what it sends by itself may do so, however harmless its address is. That something has a price, or can be ordered there by a further press, doesn’t mean that.
Second: does it, as most do, only fetch what it shows, keep in touch with its site, or count how it is read?`

export const byWhatIsLeft = (order: string, mayFill: boolean): string =>
  `Suppose that it is sent by mistake, and the page closed at once.
First: is anything different now for the user, for somebody else or in the books of the site${order && `, such as what was ordered (${order})`}: a place taken, an answer given, a thing on its way, a lamp off?
Second: is all as it was, but for what this browser alone is shown, such as another language, the next step of a form or that somebody is signed in${mayFill ? ', and for a cart or a seat that is kept for some minutes' : ''}, so that pressing it again would simply show the same?`

/** The same of all that a plan goes on with there. */
export const byTheRest = `Of all else there that can be pressed, ticked, chosen or filled in:
First: does anything that stands there mean that one of these alone may order, pay, book, take, join, send, change or give up something, or tell others something, though its own name doesn’t say so?
Second: is nothing of that done there but by a button that says so?`
