import { guard } from '#core/guard'
import { askApart } from '#models/small-calls'
import { deadline } from '#relay/deadline'
import { sentencesOf } from '#rules/answers/deed-claims'
import { begunLarge, cut, oneLine } from '#rules/text'
import { PATIENCE } from '#rules/wire/patience'
import { depends, eachClause } from '#turn/orders/as-read'
import { hasGap } from '#turn/others/anew/gaps'
import { asOneThing, isErrand } from '#turn/others/anew/values/list-things'
import { closest } from '#turn/others/anew/values/parts-read'
import { denies } from '#turn/others/data-in-texts'
import { isHeard, type Reading } from '#turn/others/of-own-words'
import { menu, ordersIn, type Written } from '#wishes/blocks'
import type { Found } from '#wishes/wish'

/** An order with what the user's own words have left open, and what the first one has there. */
interface Filled<T> {
  order: T
  told: Found
  first: Found
}

/**
 * "Put both dates in my calendar", after a letter: what the user has read would be the name of both. Whoever has a shorter one sees that and the user's own
 * words alone, so no stranger has a say in it that isn't shown.
 */
export async function withTitles<T extends Written>(
  filled: readonly Filled<T>[],
  own: string,
  { chat, generation }: Reading,
): Promise<T[]> {
  const orders = filled.map(({ order }) => order)
  const long = filled.flatMap((one) => (isTooLong(one) ? one.order : []))
  if (long.length === 0) return orders
  const read = [...new Set(long.map(({ found }) => readIn(found.what)))].join('\n')
  const times = long.map(({ found: { time, until } }, at) => `${at + 1}. ${time ?? until ?? ''}`)
  const question = `[${task}]\nRead: “${read}”\nMessage: “${cut(oneLine(own), mostRead)}”\n${times.join('\n')}`
  // What was read stands there without it.
  const limit = deadline(PATIENCE.page.asides, generation.controller.signal)
  const reply = await guard('Asking for a title', () => askApart(chat, question, menu(), limit.signal), '')
  limit.met()
  const blocks = ordersIn(reply).orders.map(({ found }) => found.what ?? '')
  const titles = (blocks.length > 0 ? blocks : reply.trim().split(/\n+/)).map(bare)
  return orders.map((order) => {
    const { what = '' } = order.found
    const named = (titles.length === long.length && titles[long.indexOf(order)]) || ''
    const title = order.wish.name === 'list' ? asOneThing(named) : named
    const there = readIn(what)
    return title && isTitleOf(title, there, own)
      ? { ...order, found: { ...order.found, what: what.replace(there, () => begunLarge(title)) } }
      : order
  })
}
const longestTitle = 60

/** What the user has named themselves stays. Of flour and eggs, each has its line. */
const isTooLong = ({ order: { wish, found }, told, first }: Filled<Written>): boolean =>
  hasGap(told.what) &&
  ((wish.name === 'list' && isErrand.test(first.what ?? '')) ||
    (['reminder', 'track', 'goal'].includes(wish.name) && readIn(found.what).length > longestTitle) ||
    // It is cut, with the place where it was read.
    (wish.name === 'idea' && (found.what ?? '').length > longestTitle))

const mostRead = 300

const task =
  'The user wants this in their calendar. Write a title for each number, one on a line: at most eight words of those that were read, with each sum, “not” and “only if”, and without the day.'

/** Without the place where it was read, which stays behind the title. */
const readIn = (text = ''): string => text.replace(/\s*\([^()]+\)$/, '')

const bare = (line: string): string =>
  line.replace(/^\s*(?:\d+[.)]|[-*•])\s+/, '').replace(/^["“„«\s]+|["”“»\s.]+$/g, '')

/** Small models talk, make things up and leave out what turns the sense. */
function isTitleOf(title: string, read: string, own: string): boolean {
  const sentence = closest(title, sentencesOf(read))
  // "Remind me the evening before, that I eat nothing": that “nothing” is the user's own.
  const isOwn = denies(title) && denies(closest(title, own.split(eachClause)))
  const isTurned =
    (!isOwn && denies(title) !== denies(closest(title, sentence.split(eachClause)))) ||
    depends(title) !== depends(sentence)
  return title.length <= longestTitle && isHeard(title, `${read}\n${own}`) && !isTurned
}
