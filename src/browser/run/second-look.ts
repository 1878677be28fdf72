import { lvAct102 } from '#browser/run/act'
import { yesesAndNos } from '#browser/run/ask-model'
import type { Job } from '#browser/run/one-run'
import { plansDeed } from '#browser/task/what-was-seen'
import type { BrowserTask } from '#chats/browser-cards'
import { isLastChoice, speaksOfDeed } from '#rules/pages/deed-facts'
import { saidThere } from '#rules/pages/question-before-sending'
import { plain } from '#rules/pages/site-words'
import { cut, oneLine } from '#rules/text'
import type { HeldSending } from '#rules/wire/live-view-routes'
import { untrusted } from '#rules/wire/model-calls'

/**
 * Whether what a page wants to send only looks something up, as far as the model can tell that plans the task. It is asked
 * about each press, and where nothing speaks for a deed. It hears what was ordered, since that may be done by it. Any model errs
 * now and then, so the answer that is less likely, by what was pressed, is asked for once more from the other end: by what would be
 * left of it.
 */
export async function onlyLooks(job: Job, held: HeldSending): Promise<boolean> {
  const { label, isShown, isByPage, isAhead } = held
  if (isShown && !isAhead && !isByPage && job.readAhead === label) return true
  const isLook = await readsAsLook(job, held)
  if (isAhead) job.readAhead = isLook ? label : undefined
  return isLook
}

async function readsAsLook(job: Job, held: HeldSending): Promise<boolean> {
  const { label, either, clue, isToShow, isShown, isByPage, isAhead } = held
  if (!clue) return false
  const { task } = job
  const isOrder = plansDeed(task)
  const isHour = isOrder && !isShown && isLastChoice(plain(label))
  const left = isHour ? leftToSay(task, held) : ''
  // It may well be what was ordered.
  if (isOrder && !isShown && (either || (isHour && !left))) return false
  const unheard = left && `, of which the page hasn’t heard “${left}” yet`
  const order = isOrder ? `“${cut(oneLine(task.instruction ?? ''), 200)}”${unheard}` : ''
  const shown = isByPage
    ? [clue, ...(await linesNow(job)).filter((line) => !clue.includes(line))].join('\n')
    : isAhead
      ? clue.replace(/^Sent: .*$/gm, '').trim()
      : clue
  const isLook = (questions: string) => says(job, questions, { ...held, clue: shown })
  const isLikely = isToShow === true && !isHour
  const said = await isLook(isShown ? byWhatIsSaid(order) : byWhatItDoes(order))
  // Without an answer it is harmless only where nothing there speaks of an order or of money either.
  if (said === null && isLikely) return ![label, ...wordsOfPage(shown)].some(speaksOfDeed)
  const first = said ?? isLikely
  return first === isLikely || job.run.stopped ? first : ((await isLook(byWhatIsLeft(order, isShown))) ?? false)
}

/** What stands there, without what is sent. */
const wordsOfPage = (clue: string): string[] =>
  clue.split('\n').flatMap((line) => /^(?!Sent|Link|Opened)[A-Z][a-z ]+: (.*)/.exec(line)?.[1] ?? [])

/**
 * A seat or a telephone number that the user has named and the page hasn't heard: without it an hour is hardly all of an order. Small
 * numbers may have been told in other words, as “7 pm” is by “19:00”.
 */
function leftToSay({ instruction = '', filled = [] }: BrowserTask, { label, clue, asked }: HeldSending): string {
  const heard = numbersIn([label, clue, ...(asked?.lines ?? []), ...filled.flat()].join(' '))
  const named = instruction.replace(/\S+\.\p{L}{2}\S*/gu, '').match(ofOne) ?? []
  return named.find((one) => !numbersIn(one).some((number) => heard.includes(number))) ?? ''
}
const numbersIn = (text: string): string[] => text.match(/\d+/g) ?? []
/** “C7” and “070”, but no year. */
const ofOne = /(?<![\p{L}\d])\p{L}\d+|(?<!\d)(?!20\d\d(?!\d))\d{3,}/gu

/** What the page says by now that a press has led to: it may tell that it books something, for how much or in how many seconds. */
async function linesNow({ task }: Job): Promise<string[]> {
  const read = await lvAct102(task, { action: 'snapshot' }).catch(() => null)
  const lines = read
    ? saidThere({ kind: 'press', label: '', around: '', filled: [], page: read.snapshot }, most.read)
    : []
  const told = [...lines.filter((line) => /\p{Nd}/u.test(line)), ...lines].slice(0, most.lines)
  return lines.filter((line) => told.includes(line)).map((line) => `The page says now: ${cut(line, most.line)}`)
}
const most = { read: 60, lines: 15, line: 300 }

/** Two questions in one have opposite answers: null for a model that always says yes, or no, or nothing. */
async function says(
  job: Job,
  questions: string,
  { label, clue = '', isShown, isByPage, isToShow, isAhead }: HeldSending,
): Promise<boolean | null> {
  // “Cancel plan” would be taken for the end of the plan.
  const isLink = isToShow && !isShown && !isByPage && /^Sent: GET /m.test(clue) && !/^Sent: (?!GET )/m.test(clue)
  const sends = isByPage ? 'what the page that has come of it now wants to send by itself' : 'what it now wants to send'
  // The address of a link may have been opened in place of a press.
  const [, way = '', said = ''] = /^(Link|Opened|Typed|Scrolled|Given): (.*)/.exec(clue) ?? []
  const name = cut(oneLine(said || label), 60)
  const done = isAhead ? 'found, and may be pressed' : way && way !== 'Link' ? way.toLowerCase() : 'pressed'
  const question = `In a web page, “${name}” was ${done}. This is what the page says there${isAhead ? '' : `, and ${sends}`}:
${untrusted(clue, 'page')}${notes[way] ? `\n${notes[way]}` : ''}${isLink ? `\n${onLinks}` : ''}
${questions}
Answer with two words, “yes no” or “no yes”. In doubt, “${isShown ? 'no yes' : 'yes no'}”.`
  const [does = null, shows = null, ...more] = await yesesAndNos(job, question, 'Answer with two words.')
  return does === null || shows === null || does === shows || more.length > 0 ? null : shows
}

const notes: Partial<Record<string, string>> = {
  Given: 'The user has agreed that the file goes there, so only what else comes of it counts.',
  Typed: 'A message that is only kept as a draft until a button sends it does nothing yet.',
}

const onLinks =
  'It is a plain link, or stands in a menu. One that is named after a deed, such as “Cancel plan” or “Book a table”, as a rule opens a page where that can still be decided: it does it at once only where something there says so.'

// Whoever has ordered a thing wants it in the cart, and is asked when it is paid.
const byWhatItDoes = (order: string) =>
  `First: could that ${order && `do what the user has ordered (${order}), or `}order, pay, book, sign up, send, save, change or delete anything, or tell somebody something? A mere day, hour, name or number does so too where the page lets people book, take or choose something by it, in whatever language, and names no further step.
Second: does it only show or look up something, such as a page to read or a form that is still to be sent, or keep in touch with the site${order && ', fill a cart or keep a seat for some minutes'}?`

/** By its address it is harmless, as most are: an ordinary link beside a price leads to the thing. */
const byWhatIsSaid = (order: string) =>
  `First: does its name or anything that stands there mean that this is enough to ${order && `do what the user has ordered (${order}), or to `}order, pay, book, take, sign up, send, save, change or delete something, or to tell somebody something, with no further step? Then it does so, however harmless its address is. That something has a price, or can be booked there, doesn’t mean that yet.
Second: does it, as most do, only lead to a page or a form where one can still decide, show or look up something, fill a cart, or keep a seat for some minutes?`

const byWhatIsLeft = (order: string, isShown = false) =>
  `Suppose that it is sent by mistake, and the page closed at once.
First: is anything different now for the user, for somebody else or in the books of the site${order && `, such as what was ordered (${order})`}: a place taken, an answer given, a thing on its way, a lamp off?
Second: is all as it was${order || isShown ? ', but for a cart or a seat that is kept for some minutes' : ''}, so that pressing it again would simply show the same?`
