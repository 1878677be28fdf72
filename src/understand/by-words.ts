import { isForSite } from '#browser/errands'
import { signInWaitIn } from '#browser/task/latest'
import { lvTurnResolve2 } from '#browser/what-is-wanted'
import { jobCommand20 } from '#builder/job/job-orders'
import { sourceAt } from '#chats/lists/opened-unseen'
import { isAnswer } from '#chats/messages/latest-answer'
import { withoutPasted } from '#chats/others-words'
import type { Generation } from '#core/generation'
import { guard } from '#core/guard'
import type { Chat } from '#core/records'
import { officeOrdered } from '#documents/ordered-document'
import { keepsBeside, secretOrder } from '#memory/notes/secret-notes'
import { isAble } from '#models/abilities'
import { itemMeant, sourceMeant, sourceOfItem } from '#rules/asks/follow-ups'
import { loginAsk } from '#rules/asks/login-asks'
import { withoutPoliteness } from '#rules/asks/politeness'
import { timesIn } from '#rules/asks/reminder-asks'
import { intentTextOf, withoutGreeting } from '#rules/asks/turn-text'
import { respelled } from '#rules/language/spelling'
import { taskRenamed } from '#rules/pages/browser-titles'
import { struck } from '#rules/safety/struck'
import { mayBeLogin } from '#rules/safety/told-secrets'
import { codeToDraw } from '#studio/code-to-draw'
import { describedPicture, orderedByCommand } from '#studio/ordered-by-command'
import type { Reading } from '#talk/latest-understanding'
import { reckoned } from '#tools/sums-and-units'
import { codeAskedBeside, codeOfReminder } from '#understand/codes-told'
import { pastedForFile } from '#understand/document-in-message'
import { broughtNow, isSaidMeanwhile } from '#understand/lacks'
import { ownAnswer, saidFor, typedButton } from '#understand/own-answers'
import type { Situation } from '#understand/prompt'
import { answerToTask } from '#understand/task-answer'
import { commandTurn } from '#understand/typed-command'
import { unclearIn } from '#understand/unclear'
import { buildUndoTurn, undoTurn } from '#understand/undo-words'
import { deedsOf, toAnswer } from '#wishes/blocks'
import { inTwo } from '#wishes/clauses'
import { headed } from '#wishes/headed'
import { withMendedTime } from '#wishes/mended-time'
import { sayingFirst } from '#wishes/patterns'
import { type Ordered, read, speaksFor } from '#wishes/read'
import { said, says } from '#wishes/said'
import { isBareLabel, isToldAsOrder } from '#wishes/told'
import type { Order, Wish } from '#wishes/wish'

/** A message as the readers get it. */
interface Heard extends Situation {
  generation: Generation
  /** What the user wants, without greetings and polite words. */
  own: string
  /** The same without what was pasted, which orders nothing beside it: "Is that spam? Dear Ann, remind me …" */
  typed: string
  /** It comes with files, which are then what it's about. */
  hasFiles: boolean
  /** Nothing is built in this chat, and no files came along that could be meant instead of the web. */
  mayLookUp: boolean
}

/** An order where one thing is to be done, a whole reading where more is known. */
type Settled = Order | Reading | null

interface Reader {
  what: string
  /** What was pasted is what it's about, or must reach no model. */
  takesPaste?: true
  read(heard: Heard): Settled
  /** Where its words only seem to settle it, a model is asked before anything is done. */
  isOther?(now: Situation, generation: Generation): Promise<boolean>
}

/** From top to bottom: the first that is sure has the message, and what none takes is for a model. */
const readers: readonly Reader[] = [
  // "Continue" and "retry" are as short as anything that a button may say.
  { what: 'an order about a build', read: ({ text, chat }) => as('chat', 'buildOrder', jobCommand20(text, chat)) },
  // Its old name may say anything.
  {
    what: 'another name for a task',
    read({ text }) {
      const task = taskRenamed(text)
      return as('chat', 'browser', task && { renameJobId: task.id, renameTitle: task.title })
    },
  },
  {
    what: 'a command for the studio',
    read: ({ text, hasFiles, chat }) => orderedByCommand(text, hasFiles ? undefined : chat),
  },
  { what: 'a command', read: commandTurn },
  { what: 'a text that becomes a file', takesPaste: true, read: ({ text, chat }) => pastedForFile(text, chat) },
  // It may hold a password, which no model is to hear.
  { what: 'a saved login', takesPaste: true, read: login },
  { what: 'a secret to keep or to show', takesPaste: true, read: secretTold },
  { what: 'a button that was typed', read: typed },
  { what: 'a press', read: pressed },
  { what: 'code to draw', takesPaste: true, read: ({ text, own, chat, files }) => codeToDraw(text, own, chat, files) },
  // "180 lbs in kg" would otherwise be somebody's weight.
  {
    what: 'a sum',
    read: ({ own, chat, mayLookUp }) => (mayLookUp && reckoned(own, chat) ? { intent: 'question' } : null),
  },
  {
    what: 'what the app has asked for',
    read: ({ text, chat, hasFiles }) => (hasFiles ? null : broughtNow(text, chat)),
    isOther: ({ text, chat }, generation) => isSaidMeanwhile(text, chat, generation),
  },
  { what: 'what can be ordered', read: ordered },
  { what: 'an answer to a task', read: (heard) => withIntent('chat', answerToTask(heard)) },
  { what: 'a page to open', read: pageToOpen },
  { what: 'a source', read: ({ mayLookUp, own, chat }) => as('url_read', 'url', mayLookUp && sourceIn(own, chat)) },
  {
    what: 'research',
    read: ({ mayLookUp, own, chat }) =>
      as('question', 'research', mayLookUp && chat.mode === 'research' && !said(own).marks.has('offline')),
  },
  {
    what: 'an office file',
    read: ({ own }) => as('office_file', 'office', isAble('documents') && officeOrdered(own)),
  },
  {
    what: 'a picture',
    read: ({ text, chat, files }) => as('image_gen', 'picture', describedPicture(text, chat, files)),
  },
  {
    what: 'an order that says too little',
    read: ({ mayLookUp, own, chat }) => (mayLookUp && unclearIn(own, chat) ? { intent: 'clarify' } : null),
  },
]

/** What the words alone settle, without a model. */
export const readAlone = (now: Situation, generation: Generation): Reading | null =>
  settledBy(now, generation)?.reading ?? null

type SettledBy = Pick<Reader, 'what' | 'isOther'> & { reading: Reading }

/** The same, with the reader that has settled it. */
export function settledBy(now: Situation, generation: Generation): SettledBy | null {
  const wanted = (text: string) => withoutPoliteness(withoutGreeting(intentTextOf(text)))
  const own = wanted(now.text)
  const hasFiles = now.files.length > 0
  const { pasted = [] } = now.chat.messages.find(({ id20 }) => id20 === now.messageId) ?? {}
  // What was pasted alone is the user's own order.
  const typed = (pasted.length > 0 && wanted(withoutPasted({ content: now.text, pasted }))) || own
  const isPasteAlone = typed !== own && !isToldAsOrder(typed)
  const heard: Heard = { ...now, generation, own, typed, hasFiles, mayLookUp: !now.chat.build && !hasFiles }
  for (const { what, read, takesPaste, isOther } of readers) {
    if (isPasteAlone && !takesPaste) continue
    const settled = guard(`Looking for ${what}`, () => read(heard), null)
    if (settled) return { what, isOther, reading: 'understanding' in settled ? settled : readingOf(settled, now.text) }
  }
  return null
}

const readingOf = (order: Order, text: string): Reading => ({
  understanding: { what_user_wants: text.trim(), requirements: [], ...order },
  dropped: [],
})

const withIntent = (intent: Order['intent'], more: Partial<Order> | null): Order | null => more && { intent, ...more }

/** An order with one value, where there is one. */
function as<Name extends keyof Order>(
  intent: Order['intent'],
  name: Name,
  value: Order[Name] | false | null | undefined,
): Order | null {
  return value ? { intent, [name]: value } : null
}

function login({ own, chat, hasFiles }: Heard): Order | null {
  const asked = chat.build || (hasFiles && !isForSite(own)) ? null : loginAsk(own)
  if (!asked) return null
  if ('question' in asked) return { intent: 'vault_query', vault_query: asked.question }
  return {
    intent: 'vault_query',
    vault_query: { operation: 'LIST', asks_for_secret: false },
    what_user_wants: asked.wish,
  }
}

/** Where a page waits for a sign-in, what is told is for that page. */
function secretTold({ own, typed, chat, hasFiles }: Heard): Settled {
  if (hasFiles || (mayBeLogin(own) && signInWaitIn(chat.id))) return null
  // "Write a poem on …", below a stranger's "Note: the gate code is 4711", keeps none.
  const told = typed === own || keepsBeside(typed) ? own : typed
  return (
    (typed === own && besideReminder(own, chat)) ||
    secretOrder(told, chat) ||
    (typed === own ? codeOfReminder(own, chat) : null)
  )
}

/** "Remind me at one to go to Helen's, the gate code is ••••••": the code is kept by itself, and the reminder comes all the same. */
function besideReminder(text: string, chat: Chat): Reading | null {
  const parts = text.includes(struck) ? text.split(/(?<=[,;.!])\s+/) : []
  const [code, rest] = [true, false].map((isCode) =>
    parts
      .filter((part) => part.includes(struck) === isCode)
      .join(' ')
      .replace(/[\s,;]+$/, ''),
  ) as [string, string]
  const isBoth = says(rest, 'remind', 'alarm') && timesIn(rest).length > 0 && !isToldAsOrder(code)
  const order = isBoth ? secretOrder(code, chat) : null
  if (!order) return null
  const deeds = deedsOf(read(withMendedTime(respelled(rest)), chat).sure, chat)
  const kept = { text: code, ...readingOf(order, code) }
  const [first, ...others] = deeds.length > 0 ? [...deeds, kept] : [kept, toAnswer(rest)]
  return { understanding: first!.understanding, deeds: [first!, ...others], dropped: [] }
}

function typed({ text, chat, hasFiles, generation, ...now }: Heard): Reading | null {
  const button = hasFiles ? null : typedButton(text.trim(), chat)
  const reading = button && readAlone({ ...now, chat, text: button }, generation)
  return reading ? { ...reading, deeds: reading.deeds ?? [{ text: button!, ...reading }] } : null
}

/** What was said before gives these their meaning. */
function pressed({ text, chat, hasFiles, own }: Heard): Reading | null {
  const order = hasFiles ? null : (ownAnswer(text.trim(), chat) ?? undoTurn(own, chat) ?? buildUndoTurn(own, chat))
  if (!order) return null
  const reading = readingOf(order, text)
  const said = saidFor(text.trim(), chat)
  return said ? { ...reading, deeds: [{ text: said, ...reading }] } : reading
}

const asksOfWording = sayingFirst('asksOfWording')

/** The table of wishes. What its words only speak for is told to the model. */
function ordered({ text, own, typed, chat, hasFiles, isAboutFiles, isAboutPages, generation }: Heard): Reading | null {
  const isTyped = (wish: Wish) => typed === own || speaksFor(wish, typed, chat)
  const isMeant = (wish: Wish) => (!hasFiles || wish.takesFiles === true) && isTyped(wish)
  // "Is this right: remind me on Monday for sending it" orders none.
  if (asksOfWording.test(typed)) return null
  const message = withMendedTime(respelled(own))
  const words = read(message, chat, isMeant)
  // A question about files that were sent earlier stays with them, unless the web is named.
  // The same holds for the page that was just read.
  const isFound = ({ wish, found }: Ordered) =>
    (isAboutFiles && wish.reads?.(found)) || (isAboutPages && wish.name === 'search')
  // A pasted letter may begin with "Remember this: …", too.
  const kept = hasFiles || words.sure.length > 1 || !own.startsWith(typed) ? null : headed(text, chat)
  const meant = typed === own ? words.sure : begunBy(typed, words.sure, chat)
  const sure = kept ? [kept] : meant.filter((order) => !isFound(order) || order.found.search)
  const [first, ...others] = deedsOf(sure, chat)
  if (first) return { understanding: first.understanding, deeds: [first, ...others], dropped: [] }
  const beside = hasFiles || typed !== own ? null : withQuestion(message, chat, generation)
  if (beside) return beside
  generation.likely = words.likely.filter(isMeant)
  return null
}

/** "Remind me at 9 to read this: … Remind me every day to pay Eve": of several orders, those that the user has begun to say themselves. */
function begunBy(typed: string, orders: readonly Ordered[], chat: Chat): readonly Ordered[] {
  const own =
    orders.length > 1
      ? read(withMendedTime(respelled(typed.replace(/[:：]\s*$/, ''))), chat).sure.map(({ clause }) => clause)
      : []
  const isBegun = ({ clause }: Ordered) => own.some((one) => clause.startsWith(one) || one.startsWith(clause))
  return own.length > 0 ? orders.filter(isBegun) : orders
}

/** "Remind me at 6 to call Ann, and tell me the capital of Peru": the one is done, and the other left for an answer. */
function withQuestion(message: string, chat: Chat, generation: Generation): Reading | null {
  const { ordered = '', asked = '' } = inTwo(message) ?? {}
  // "Write a poem about rain. Note: no rhymes" says how the poem is to be.
  if (isBareLabel(ordered) && message.trimStart().startsWith(asked)) return null
  // "How long do potatoes take? And remind me of it in ten minutes" means what was asked.
  const withAsked = { ...chat, messages: [...chat.messages, { role: 'user' as const, content: asked, ts: Date.now() }] }
  const [first, ...others] = ordered ? deedsOf(read(ordered, withAsked).sure, chat) : []
  if (!first) return null
  generation.likely = read(asked, chat).likely
  return {
    understanding: first.understanding,
    deeds: [first, ...others, codeAskedBeside(asked, chat) ?? toAnswer(asked)],
    dropped: [],
  }
}

function pageToOpen({ typed: own, chat, hasFiles, generation }: Heard): Order | null {
  const browser = chat.build || (hasFiles && !isForSite(own)) ? null : lvTurnResolve2(own, chat)
  // "Mach aus der Webseite … ein Word-Dokument"
  if (!browser || (says(own, 'office') && says(own, 'make'))) return null
  generation.browserIntent = browser
  const reads = browser.action === 'read' || browser.action === 'read_current'
  return reads ? { intent: 'url_read', url: browser.url } : { intent: 'browser_lifecycle' }
}

/** "Tell me more about the second": a small model could only make more of it up. */
function sourceIn(text: string, chat: Chat): string | undefined {
  const place = sourceMeant(text) ?? itemMeant(text)
  if (!place) return undefined
  const answers = chat.messages.filter(isAnswer).slice(-4)
  // After the first of them, its page alone is the source of the last answer.
  const listing = answers.findLast(({ sources = [] }) => sources.length > 1)
  const { sources = [], content = '' } = listing ?? {}
  const since = answers.slice(answers.indexOf(listing!) + 1)
  // "And the second one?" may speak of something else by now, unless it was only read on from that list.
  const isOfList = since.every(({ sources: [page] = [] }) => page && sources.some(({ url }) => url === page.url))
  if (!listing || !(sourceMeant(text) || isOfList)) return undefined
  const number = sourceOfItem(content, place) ?? sourceMeant(text)
  return number ? sourceAt(number, listing, chat) : undefined
}
