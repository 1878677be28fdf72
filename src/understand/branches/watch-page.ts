/*
 * Sets up the regular look at a web page for a change, a price or the stock. The order comes from
 * the model's reading or from the sentence, and is completed with an address, a chat, quiet hours
 * and a rhythm. The page is read once before anything is stored, and that first look decides
 * whether the wish can be kept, has to be widened to any change, or has come true already. Only
 * then is the reminder kept and the user told what was understood.
 */
import { lv102 } from '#browser/live/record'
import { withoutPasted, wordsOfUser } from '#chats/others-words'
import type { Chat } from '#core/records'
import { whenOf } from '#core/when'
import { userZone } from '#core/zone'
import { addressesSaid } from '#rules/asks/address-said'
import { type WatchAsk, watchIn } from '#rules/asks/watch-asks'
import { tellsDeed } from '#rules/pages/acting-links'
import { pageStateLabel } from '#rules/pages/page-state'
import { amountOf, pricedLike } from '#rules/pages/product-pages'
import { safely } from '#rules/text'
import { ruleFromArgs, type ScheduleRule, slowed } from '#rules/time/schedule'
import { storeName106, type WatchWish, watchedEvery, watchUrlFromText106 } from '#rules/time/watched-pages'
import { lookAtPage } from '#schedule/ask-relay'
import { keepReminder } from '#schedule/reminders'
import { scheduleSays } from '#schedule/says'
import { type Asked, nameOfOrder } from '#talk/given-to-branches'
import { say } from '#talk/say'
import type { Dispatch } from '#talk/turn-record'
import { isOwnWish } from '#understand/branches/own-wish'
import { howTold } from '#understand/branches/watch-how'
import { isSure, refuseInTemporary } from '#understand/branches/which-record'
import { is, said as understood } from '#wishes/said'

/** Begins to watch a page. It's read at once, so that the user hears whether that works, and what it says now. */
export async function watchPage(asked: Asked): Promise<Dispatch> {
  const { chat, said, understanding } = asked
  const says = scheduleSays(said)
  const refused = await refuseInTemporary(asked, 'create', [])
  if (refused) return refused
  const { wish: given, args, isForLess, ...named } = understanding.watchOrder ?? readAsk(asked)
  const url = named.url || (named.isHere ? pageSpokenOf(chat) : '')
  // Goes with the answers that end without a watch, so that the words of the request are kept
  // beside them.
  const again = { watchedNowhere: asked.text }
  if (!url) return say(chat, says('whichPage'), again)
  const how = howTold(asked, given.kind === 'price')
  if (typeof how === 'string') return say(chat, how)
  const rule = ruleOf(args)
  const page = storeName106(url)
  // A wish about price or stock, or one with times, is clear enough. Only a bare text watch with
  // more words before the address is in doubt.
  const isPlain = given.kind !== 'text' || args !== null || !namesMore(asked.text)
  if (!(await isOwnWish(asked, url, isPlain))) return { handled: false }
  // Must come before lookAtPage, because that first look opens the link too.
  if (!(await mayOpenAgain(asked, url, given))) return say(chat, says('opensAgain.left'))
  const seen = await lookAtPage(url, given)
  if (!seen?.ok) return say(chat, says('notWatched', { page, state: seen && pageStateLabel(seen.state) }), again)
  const found = given.kind === 'text' || seen[given.kind] !== ''
  // With a limit such as "below 60" there must be a price to compare, so the watch is refused.
  // Without one it goes on as a watch for any change.
  if (!found && (given.below ?? given.above) !== undefined) return say(chat, says('noPrice', { page }))
  const price = found && given.kind === 'price' ? amountOf(seen.price) : null
  // "Cheaper" without a number takes the present price as its limit: at 89 the wish becomes below
  // 89. It isn't met at once, since 89 < 89 is false.
  const less = isForLess && price !== null && { below: price }
  const wish: WatchWish = found ? { ...given, ...less } : { kind: 'text' }
  // With "below 60" and a price of 55 the wish has come true, so the user is told and nothing is
  // stored. At exactly 60 it is still open.
  const isThere =
    price !== null &&
    ((wish.below !== undefined && price < wish.below) || (wish.above !== undefined && price > wish.above))
  if (isThere) return say(chat, says('isSo', { page, price: seen.price }))
  const { kind } = wish
  // Writes the limit in the manner of the price on the page, and leaves out a limit that wasn't
  // set.
  const priced = (limit?: number) => (limit === undefined ? undefined : pricedLike(seen.price, limit))
  const [below, above] = [priced(wish.below), priced(wish.above)]
  const text = `${titleOf(url)}: ${aimOf(kind, below, above)}`
  const extra = { chatId: how.chat.id, pageUrl: url, watch: wish, quietHours: how.quietHours }
  const { localId, isKept, isOnServer } = await keepReminder(
    { kind: 'watch', rule, text, chatId: how.chat.id, extra, askedBy: nameOfOrder(asked) },
    'watch',
  )
  if (!isKept) return say(chat, says('noRoom'))
  const now = kind === 'price' ? seen.price : kind === 'stock' ? seen.stock : ''
  const when = whenOf(rule, said)
  const lines = [
    says('watchingPage', { page, when }),
    !found && says('notShown', { kind: given.kind }),
    now && says('shows', { kind, now }),
    says('tellsWhen', { kind, when, below, above }),
    ...how.lines,
    says(isOnServer ? 'watch.toEnd' : 'watch.hereAlone'),
  ]
  return say(chat, lines.filter(Boolean).join(' '), { reminderId: localId })
}

/** “Watch “Lakes of Norway” https://…” is how people share a film, and “Watch lamps.example” an order. */
function namesMore(text: string): boolean {
  // Only what stands before the first address is looked at. Without an address, indexOf('') is 0
  // and the part is empty.
  const [address = ''] = addressesSaid(text)
  const { pieces } = understood(text.slice(0, text.indexOf(address)))
  return !pieces.every((piece) => is(piece, 'watch', 'remind', 'please', 'could'))
}

/** A link that cancels a booking does so at each look. */
async function mayOpenAgain({ chat, said }: Asked, url: string, { kind }: WatchWish): Promise<boolean> {
  // Links that don't look as if they do something pass without a question. For the others the user
  // decides, and a no ends the watch before the page is opened.
  if (!tellsDeed(url, true, kind !== 'text')) return true
  const says = scheduleSays(said)
  const question = says('opensAgain', { page: storeName106(url) })
  return isSure(chat, 'watch-page', question, says('opensAgain.yes'), says('opensAgain.no'))
}

/** As far as a model has made it out. */
function readAsk({ text: whole, chat, understanding }: Asked): WatchAsk {
  // A mail that stands in the message may name a page that the user has never heard of.
  const pasted = chat.messages.findLast(({ role }) => role === 'user')?.pasted
  const text = withoutPasted({ content: whole, pasted })
  // The model's target stands before the message, but it is used only if the sentence itself gave
  // no address. isHere is set in that case too, so that the page spoken of can still serve.
  const target = `${understanding.schedule105?.watchTarget ?? ''} ${text}`
  const ask = watchIn(text, Date.now(), userZone())
  return { ...ask, url: ask.url || watchUrlFromText106(target), isHere: ask.isHere || !ask.url }
}

/** "This page" is the one beside the chat, or the last one that was named in it. */
function pageSpokenOf(chat: Chat): string {
  // The page beside the chat counts only while it is open and belongs to this chat. Otherwise the
  // newest words of the user that hold an address are taken, and '' comes out if there are none.
  if (lv102.url && lv102.chatId === chat.id && lv102.open) return watchUrlFromText106(lv102.url)
  return watchUrlFromText106(wordsOfUser(chat.messages).findLast((text) => addressesSaid(text).length > 0) ?? '')
}

/** The answer tells how often that is. */
function ruleOf(args: WatchAsk['args']): ScheduleRule {
  const usual = { every_minutes: watchedEvery.page }
  // If the times that were asked for make no valid rule, the usual rhythm for pages is used
  // instead of failing.
  return safely(() => ruleFromArgs(slowed(args ?? usual)), ruleFromArgs(usual))
}

/** In words of the address: a title is written by strangers. */
function titleOf(url: string): string {
  // Takes the last part of the path with three letters in a row: /products/blue-kettle.html gives
  // "blue kettle", cut to 40 characters. For /p/12345 there is no such part, and the store name
  // stands alone.
  const last = new URL(url).pathname
    .split('/')
    .findLast((part) => /[a-z]{3}/i.test(part))
    ?.replace(/\.\w+$/, '')
    .replace(/[^a-z0-9]+/gi, ' ')
    .trim()
  return [storeName106(url), last?.slice(0, 40).trim()].filter(Boolean).join(' ')
}

function aimOf(kind: WatchWish['kind'], below?: string, above?: string): string {
  if (kind !== 'price') return kind === 'stock' ? 'in stock or not' : 'changes'
  // Where both limits are set, the text names the lower one only.
  return below !== undefined ? `price below ${below}` : above !== undefined ? `price above ${above}` : 'price'
}
