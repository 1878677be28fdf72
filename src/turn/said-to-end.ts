import { askOnce74 } from '#chats/ask-once'
import { lastSaid } from '#chats/latest-answer'
import { withoutPasted } from '#chats/others-words'
import type { Chat, Message } from '#core/records'
import { tellingWords } from '#memory/find-record'
import { literal } from '#rules/language/literal'
import { isInflected } from '#rules/language/titles'
import { cut, oneLine } from '#rules/text'
import { turnSays } from '#turn/says'
import { saysNo } from '#wishes/answers'
import type { Written } from '#wishes/blocks'
import { folded, is, type Mark, type Piece, said, says } from '#wishes/said'
import { forbids, isToldAsOrder, leadOf, partsIn } from '#wishes/told'
import type { Wish } from '#wishes/wish'

// Once others have had their say, a model may take whatever the user orders for the worst that it could mean: "Move my pills reminder
// from eight to nine" for one to delete it, and "take it off" for any thing that there is. So what deletes, ends, empties or publishes
// something needs the verb of exactly that way, and the name of that very thing.

/** What an order would be the end of, by its name there. */
export const thingEnded = ({ wish, found }: Written): string => found[wish.ends?.(found)?.of ?? ''] ?? ''

const kinds: readonly Mark[] = [
  ...(['planned', 'remind', 'alarm', 'app', 'podcast', 'feed', 'stored', 'auto', 'logins'] as const),
  ...(['list', 'shopping', 'notes', 'goal', 'task', 'idea', 'meeting', 'calendar', 'mail'] as const),
  ...(['accounts', 'chats', 'talk', 'office'] as const),
]
const kindsOf = ({ signs = [] }: Wish): Mark[] => {
  const own = kinds.filter((kind) => signs.some((sign) => sign.split(' ').includes(kind)))
  return own.includes('planned') ? [...own, 'remind', 'alarm'] : own
}

const idle: readonly Mark[] = [
  'little',
  'it',
  'please',
  'end',
  'yes',
  'could',
  'and',
  'too',
  'own',
  'article',
  'begs',
  'again',
]
const vague = /^(?:things?|ones?|sachen?|cosas?|choses?|trucs?|coisas?)$/i
/** "This Friday only" ends no series. */
const limits: readonly Mark[] = ['time', 'when', 'amount', 'every', 'skip']

/** "Take my reminder and move it" deletes none, and what is ticked off is done. With a second word it is plain: "take it offline". */
const loose =
  /^(?:take|tick off|cross|cross off|clear (?:my|the)|empty (?:my|the)|nimm|wirf|saca|tacha|raye|depenna|tira|tire|risca|划掉)$/i

/** With these an order begins that wants something else. */
const otherDeeds: readonly Mark[] = [
  ...(['move', 'start', 'resume', 'show', 'tell', 'read', 'search', 'remind', 'alarm', 'open', 'fetch'] as const),
  ...(['pass', 'rename', 'words', 'keep', 'know', 'draw', 'watch', 'write', 'send'] as const),
]

/** "Remind me at six: delete the diary app", "If she comes, cancel it": what stands behind these is not to be done now. */
const carrying: readonly Mark[] = ['remind', 'alarm', 'keep', 'know', 'tell', 'write', 'send', 'words', 'quotes']
const supposing =
  /^(?:if|when|once|after|as soon as|wenn|falls|sobald|nachdem|si|cuando|en cuanto|después|quand|dès|après|se|quando|appena|dopo|depois|assim que|如果|等)(?!\p{L})/iu
const putsOff = (part: readonly Piece[]): boolean =>
  /[:：]/.test(part.at(-1)?.text ?? '') ||
  supposing.test(part[0]?.text ?? '') ||
  leadsOf(part).some((piece) => is(piece, ...carrying))

const namedIn = (text: string, thing: string): boolean => {
  const there = tellingWords(thing)
  return /\p{Script=Han}/u.test(text)
    ? folded(thing).includes(folded(text))
    : there.some((word) => isInflected(word, text))
}

/** By whole words: "nuts" are none of the "donuts". */
export const sharesWord = (thing: string, own: string): boolean => {
  const isHan = /\p{Script=Han}/u.test(thing)
  return isHan
    ? said(own).pieces.some(({ text, marks }) => marks.size === 0 && thing.includes(text))
    : tellingWords(own).some((word) => namedIn(word, thing))
}

/**
 * Whether these words of the user order exactly that end: yes or no, or unclear where only a model that reads them alone can tell. What
 * they only point to as "it" is what they have named right before, or what the app has just done for them. Anything else the user is
 * asked about. `before` is what stands before these words in the message.
 */
export function saidToEnd(
  order: Written,
  own: string,
  { chat, message, before = '' }: { chat: Chat; message?: Message | null | undefined; before?: string },
): 'yes' | 'no' | 'unclear' | 'ask' {
  const { wish, found } = order
  const { by } = wish.ends!(found)!
  const thing = thingEnded(order)
  const { pieces, marks, known } = said(own)
  if (forbids(own)) return 'no'
  const ways = by.map((way) => way.split(' ') as Mark[])
  const parts = partsIn(pieces)
  const segments = parts.flatMap(apart)
  const isOrder = isToldAsOrder(own)
  const isLed = (segment: readonly Piece[]) => {
    const leads = leadsOf(segment)
    const begins = ([verb, ...others]: readonly Mark[]) =>
      leads.some((piece) => is(piece, verb!) && (verb !== 'take' || others.length > 0 || !loose.test(piece.text))) &&
      others.every((mark) => segment.some((piece) => is(piece, mark)))
    return ways.some(begins)
  }
  const isStated = wish.isStated?.(found, own) === true
  const ending = isStated
    ? parts.filter((part) => part.some((piece) => is(piece, ...ways.flat())))
    : isOrder
      ? segments.filter(isLed)
      : []
  if (ending.length === 0) {
    const isOther = segments.some((segment) =>
      leadsOf(segment).some((piece) => is(piece, ...otherDeeds) && !is(piece, 'bring')),
    )
    const isNowhere = !ways.some((way) => way.every((mark) => marks.has(mark)))
    return isOrder && isOther && isNowhere && known >= 0.5 ? 'no' : 'unclear'
  }
  const first = parts.findIndex((part) => ending.some((segment) => part.includes(segment[0]!)))
  if ([...partsIn(said(before).pieces), ...parts.slice(0, first)].some(putsOff)) return 'unclear'
  const ofWish = kindsOf(wish)
  // Of the "Diary-App", the diary.
  const isName = (word: string) => !vague.test(word) && !says(word, ...ofWish)
  const told = ending.map((segment) => {
    const rest = segment.flatMap((piece) =>
      is(piece, ...idle, ...ways.flat(), 'all', 'several') ? [] : tellingWords(piece.text).filter(isName),
    )
    // "Take the pills off my list" may mean them there, and "the shopping list" is a name.
    const isCalled = (piece: Piece) =>
      is(piece, ...kinds) && / |^\S{9}/.test(piece.text) && folded(thing).includes(folded(piece.text))
    const isOfOther = (piece: Piece) => is(piece, ...kinds) && !is(piece, ...ofWish) && !isCalled(piece)
    const isMore =
      segment.some((piece) => is(piece, ...limits) || isOfOther(piece)) || !rest.every((word) => namedIn(word, thing))
    if (isMore) return thing ? 'unclear' : 'no'
    const isKind = segment.some((piece) => is(piece, ...ofWish))
    // "Cancel the dentist" may be said of an event.
    const isPlain = isKind || ofWish.length === 0 || ways.some(({ length }) => length > 1)
    if (rest.length > 0 || segment.some(isCalled)) return isPlain ? 'yes' : 'unclear'
    const isAll = segment.some((piece) => is(piece, 'all', 'several'))
    if ((isKind && (isAll || !thing)) || isAtHand(wish, thing, chat, message)) return 'yes'
    // "Got my new passport today, so that one is done"
    if (sharesWord(thing, `${before} ${own}`)) return 'unclear'
    return thing && !saysNo(own) ? 'ask' : 'no'
  })
  return (['yes', 'unclear', 'ask'] as const).find((one) => told.includes(one)) ?? 'no'
}

/** "Delete the pills reminder and pay Eve" are two. */
function apart(part: readonly Piece[]): Piece[][] {
  const segments: Piece[][] = [[]]
  for (const piece of part) {
    if (is(piece, 'and')) segments.push([])
    else segments.at(-1)!.push(piece)
  }
  return segments.filter(({ length }) => length > 0)
}

/** "Kannst du sie löschen?", "die Erinnerung löschen" and "把提醒删掉" have their verb at the end. */
function leadsOf(segment: readonly Piece[]): readonly Piece[] {
  const lead = segment[leadOf(segment)]
  if (is(lead, 'could') || lead?.text === '把') return segment
  const at = segment.findLastIndex((piece) => !is(piece, 'please', 'end'))
  // "Erinnere mich daran, sie zu löschen"
  const isVerb = /e[lr]?n$/.test(segment[at]?.text ?? '') && segment[at - 1]?.text !== 'zu'
  return [lead, isVerb ? segment[at] : undefined].flatMap((piece) => piece ?? [])
}

function isAtHand(wish: Wish, thing: string, chat: Chat, message?: Message | null): boolean {
  const { ordered = '', outsideText, buildDone } = lastSaid(chat) ?? {}
  const names = (text: string) => {
    const words = tellingWords(text)
    return tellingWords(thing).every((word) => words.some((one) => isInflected(one, word)))
  }
  if (!thing) return ordered.startsWith(`\`\`\`${wish.name}\n`)
  const before = chat.messages.findLast((one) => one.role === 'user' && one !== message)
  const done = buildDone ? `${ordered} ${chat.buildJob?.projectName}` : ordered
  return (done !== '' && !outsideText && names(done)) || (before !== undefined && names(withoutPasted(before)))
}

/** "Delete the reminder: “Take the pills”?" */
export async function isAgreed(chat: Chat, order: Written): Promise<boolean> {
  const words = turnSays(chat)
  const { offer = '' } = order.wish
  const label = words.retell('offer', typeof offer === 'function' ? offer(order.found) : offer)
  const answer = await askOnce74(chat, {
    kind: 'order-end',
    text: `${label}: “${literal(cut(oneLine(thingEnded(order)), 80))}”?`,
    buttons: [
      { id: 'yes', label: words('given.yes') },
      { id: 'no', label: words('given.no') },
    ],
    outsideText: true,
  })
  return answer === 'yes'
}
