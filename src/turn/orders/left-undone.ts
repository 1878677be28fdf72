import { latestAnswer } from '#chats/messages/latest-answer'
import type { Chat } from '#core/records'
import { ownRecords } from '#memory/records-for-question'
import { createOptions104 } from '#render/reply-options'
import { lvHost102, lvNormUrl102 } from '#rules/pages/browser-address'
import { inQuotes } from '#rules/text'
import type { AnsweringTurn } from '#talk/turn-record'
import { isStated } from '#turn/orders/is-it-wanted'
import { agrees } from '#turn/others/anew/own-words/question-before'
import { isAnyIn, tellingIn } from '#turn/others/of-own-words'
import { turnSays } from '#turn/says'
import { isQuestion, saysOnly } from '#wishes/answers'
import { deedOf } from '#wishes/blocks'
import type { Left, Ordered } from '#wishes/read'
import { says } from '#wishes/said'
import { isNegated, isToldAsOrder } from '#wishes/told'

/** Below the answer, a button for each thing that was ordered and not done. */
export function offerLeft(turn: AnsweringTurn, left: readonly Left[]): void {
  const { answer, chat } = turn
  const says = turnSays(chat)
  const offers = left.flatMap((order) => {
    const label = labelOf(order, turn)
    if (!label) return []
    const site = siteOpened(order)
    if (site && !isTold(site, turn)) return []
    const shown = site ? says('offer.openSite', { site }) : says.retell('offer', label)
    return { label: shown, text: shown, said: order.clause, order: deedOf(order, chat).understanding }
  })
  if (offers.length === 0) return
  // Below an answer, "OK" may be said to that.
  const isAsked = !answer.content && offers.length === 1
  answer.content ||= says('offer.shallDo')
  Object.assign(answer, createOptions104(offers.map((one) => ({ ...one, isYes: isAsked }))))
}

/** "Open my bank": a note or a mail may have told the model where that is. Whoever owns a site stands at the end of its name. */
const siteOpened = ({ wish, found }: Left): string =>
  wish.name === 'open' ? lvHost102(lvNormUrl102(found.site ?? '')).slice(-longestSite) : ''
const longestSite = 40

/** A model that has looked nothing up makes an address up, or has it from somebody whom nobody has read. */
function isTold(site: string, { chat, toolContext = '', fileContext = '' }: AnsweringTurn): boolean {
  const heard = [...chat.messages.map(({ content }) => content), toolContext, fileContext, ...ownRecords()].join('\n')
  return heard.toLowerCase().includes(site.replace(/^www\./, ''))
}

/** "Thanks!", or an order that nothing here can do, and a model that only orders something, however often it is asked for words. */
export function answerMute({ answer, chat, text, generation }: AnsweringTurn, left: readonly Left[]): void {
  if (!isMute(answer) || generation.stopped) return
  const isNod = saysOnly(text, 'thanks', 'praise', 'yes', 'bye', 'please')
  // "Try again" may well bring the answer to a question.
  if (!isNod && isQuestion(text)) return
  delete answer.failure
  answer.content = isNod ? turnSays(chat)(answerToNod(text, chat)) : refusalOf(text, chat, left)
}

export const isMute = ({ failure, content }: AnsweringTurn['answer']): boolean =>
  failure ? failure.said === 'empty' : !content

function answerToNod(text: string, chat: Chat) {
  if (says(text, 'thanks')) return 'nod.thanks'
  // "Yes, do it" may be said to a reminder as well.
  return agrees(text) || /[?？]\s*$/.test(latestAnswer(chat)?.content ?? '') ? 'denied.order' : 'nod.ok'
}

/** "Haha, she is greedy" orders nothing, and of "install it then" nobody may think that it was done. Else the user hears what is missing. */
function refusalOf(text: string, chat: Chat, left: readonly Left[]): string {
  const words = turnSays(chat)
  const asked = chat.messages.slice(chat.messages.findLastIndex(({ role }) => role === 'user'))
  if (asked.some(({ confirm74 }) => confirm74?.kind === 'order-end' && confirm74.resolved === 'no'))
    return words('given.left')
  // "Open my bank", which only a mail has named
  if (left.some(({ wish }) => wish.name === 'open')) return words('denied.site')
  // "Tick it off", of several tasks
  const [names] = left.flatMap(({ wish }) => (wish.pointsTo && wish.names?.().length ? [wish.names()] : []))
  if (names && !namesAny(names, text))
    return words('denied.which', { names: names.slice(0, mostNamed).map(inQuotes).join(', ') })
  // “Save it in my contacts”
  if (!isToldAsOrder(text, ['store'])) return words('denied.mute')
  const isPossible = left.some(({ wish, found }) => wish.isPossible?.(found, text, chat) ?? true)
  return words(isPossible ? 'denied.order' : 'denied.deed')
}
const mostNamed = 5
const namesAny = (names: readonly string[], text: string) => names.some((name) => isAnyIn(tellingIn(name), text))

/** Without it, a model takes its own order for done, or says that such a thing can't be done here. */
export function answerNote(left: readonly Left[], turn: AnsweringTurn): string {
  const names = left.map(({ wish }) => wish.name).join(', ')
  const button = left.some((order) => labelOf(order, turn)) ? ', and a button for it is below your answer' : ''
  const note = names && `Your order (${names}) was not carried out: nothing was changed${button}. `
  return `[${note}Answer in words now.]`
}

/** "Don't draw it" wants no button for that. "Why doesn't it save?" and "It doesn't save" refuse nothing. */
const refuses = (order: Ordered) => isNegated(order.clause) && !isQuestion(order.clause) && !isStated(order)

/** What its button says. Without one, it can't or mustn't be done. */
export function labelOf(order: Left, { text, chat }: AnsweringTurn): string | undefined {
  const { offer, isPossible } = order.wish
  // Whoever only says thanks is offered nothing.
  if (
    order.isUnwanted ||
    saysOnly(text, 'please') ||
    refuses(order) ||
    !(isPossible?.(order.found, text, chat) ?? true)
  )
    return undefined
  return typeof offer === 'function' ? offer(order.found) : offer
}
