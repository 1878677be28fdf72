import { answeredNow, questionOf } from '#chats/message'
import { isAnswer } from '#chats/messages/latest-answer'
import { holdsOthersWords, surelyOwn, wordsOfUser } from '#chats/others-words'
import { chatMarkdown159 } from '#chats/sharing/export'
import type { Chat, Message } from '#core/records'
import { contentOf } from '#files/changes/whole-text'
import { isLine } from '#memory/lists/lines-of-list'
import { manuscriptIn } from '#rules/answers/manuscript'
import { ordinalIn } from '#rules/asks/follow-ups'
import { contentWords104 } from '#rules/language/titles'
import { bare, countWords } from '#rules/language/words-in-a-row'
import { begunLarge, oneLine, shortenTitle } from '#rules/text'
import { timeWords } from '#rules/time/time-words'
import { reminderNamed } from '#schedule/reminders-here'
import type { Asked } from '#talk/given-to-branches'
import { placeKept, placeOfFiles, placeTold, withPlace } from '#understand/place-read'
import { understandSays } from '#understand/says'
import { handsBack, saysOnly, saysThanks, wantsWords } from '#wishes/answers'
import { clausesOf } from '#wishes/clauses'
import { sayingOf } from '#wishes/patterns'
import { isPlaceAlone, isYetToWrite, keepsOnlyThis, meansTalk, meansTold, ofSomebody } from '#wishes/pointing'
import { folded, is, type Piece, said, says } from '#wishes/said'
import { isToldAsOrder } from '#wishes/told'

/** What "this" speaks of, word for word. */
export interface Told {
  text: string
  /** Its heading. Without one, an answer is found again by what was asked for. */
  title: string
  asked?: string
  isOfUser?: true
}

type Meant = Pick<Asked, 'chat' | 'files' | 'text'>

/**
 * What an order means that names nothing of its own: "Save this recipe", "remember that", a block with "this" in it. Null where
 * it brings its text along, and empty where nothing was told before.
 */
export async function toldBefore(
  asked: Meant,
  thing: string,
  title: string = '',
  isOfUser = false,
): Promise<Told | null> {
  const isPointing = meansTold(thing) || isPlaceAlone(thing) || isPageAlone(thing)
  const isOpen = thing === '' || isPointing
  if (!isOpen && isLine(thing)) return null
  const [number = ''] = longNumber.exec(thing) ?? []
  const isTheirs = ofSomebody(asked.text) && number !== '' && !asked.text.includes(number)
  const isThisAlone = keepsOnlyThis(asked.text, title)
  if (!isPointing && !isTheirs && !isThisAlone) return null
  const told = await toldLast(asked, thing, isOfUser)
  if (isOpen) return told
  const isOwn = isOfOwn(asked.chat, thing)
  if (isOwn && !isThisAlone) return null
  if (namesDatum(asked.text) && isPartOf(told, thing)) return null
  // "Note down his number", after an answer that hasn't told it: the user sees what was written.
  if ((isTheirs && !told.text.includes(number)) || isDatumUntold(asked.text, told, thing))
    return { text: thing, title: '' }
  if (isThatCalled(asked.chat, told, thing) || tellsThatAndMore(asked.chat, told.text, thing))
    return { text: thing, title: '' }
  const share = shareIn(told, thing)
  // A model that was to fill in the user's words may have written a part of it, or what it is called. Where strangers have had
  // their say, it may have written something else altogether.
  if (share > isThat) return told
  const mayBeTheirs = share < isOfThat && told.text && holdsOthersWords(asked.chat) && !isOwn
  return mayBeTheirs ? (toldEarlier(asked.chat, thing) ?? told) : null
}
const isThat = 0.6
/** “17. Dezember” is none. */
const longNumber = /\d(?:[ ./-]{0,3}\d){3,}/

/** “Rent: 640 euros”, of "And the rent?" – "640 euros.": weeks later, the sum alone would say nothing. */
function isThatCalled({ messages }: Chat, { text }: Told, thing: string): boolean {
  const [there, whole] = [text, thing].map((one) => folded(one.replace(placeBehind, '')).replace(/[\s.]+$/, ''))
  const [, name = ''] = /^([^:\n]+?)\s*:\s/.exec(whole!) ?? []
  const own = folded(wordsOfUser(messages).join(' '))
  return name !== '' && whole!.endsWith(there!) && name.split(/\s+/).every((word) => own.includes(word))
}

/**
 * “Turkey, 18 lb, at 325 °F: about 4 hours”, of "An 18 lb turkey at 325?" – "About 4 hours.": all of the answer, with what the user has asked about, which
 * it doesn't name. Where others have had their say, it may name something else.
 */
export function tellsThatAndMore(chat: Chat, answer: string, thing: string): boolean {
  if (holdsOthersWords(chat)) return false
  const own = wordsOfUser(chat.messages).join('\n')
  const figuresIn = (text: string): readonly string[] => text.match(/\d+/g) ?? []
  const isWhole =
    shareIn({ text: thing, title: '' }, answer) > isThat &&
    figuresIn(answer).every((one) => figuresIn(thing).includes(one)) &&
    figuresIn(thing).every((one) => figuresIn(`${answer}\n${own}`).includes(one))
  const added = [...contentWords104(thing)].filter((word) => !folded(answer).includes(word))
  return isWhole && added.some((word) => folded(own).includes(word))
}

/** "I measured 226 volts, and 42 ohms. Is that much?" – "No." – "Write down her readings": these are the user's own. */
function isOfOwn({ messages }: Chat, thing: string): boolean {
  const own = wordsOfUser(messages).join('\n')
  const figures = thing.match(/\d+/g) ?? []
  return (
    figures.length > 0 && figures.every((one) => own.includes(one)) && shareIn({ text: own, title: '' }, thing) > isThat
  )
}

/** What was told of the thing, where a model has more of it than anybody has read: a recipe with its steps, of which the answer names what it takes. */
export async function toldInPart(asked: Meant, thing: string): Promise<Told | null> {
  const told = await toldLast(asked, 'this', false)
  if (isDatumUntold(asked.text, told, thing)) return { text: thing, title: '' }
  const isPart =
    (namesDatum(asked.text) || !says(asked.text, 'writing', 'it', 'these', 'talk')) && isPartOf(told, thing)
  return shareIn(told, thing) > isOfThat && !isPart ? told : null
}

/** "Note the caretaker's number", after an answer that only says who that is */
const isDatumUntold = (order: string, { text }: Told, thing: string): boolean =>
  namesDatum(order) && longNumber.test(thing) && !longNumber.test(text)

/** "Save the address", "remember her new number", after an answer that tells more than that */
const namesDatum = (order: string): boolean => says(order, 'contact', 'numbered')

/** A model has picked it, and each word and figure was read there. */
function isPartOf(told: Told, thing: string): boolean {
  const figuresIn = (text: string): readonly string[] => text.replace(placeBehind, '').match(/\d+/g) ?? []
  const [there, figures] = [figuresIn(told.text), figuresIn(thing)]
  return figures.length > 0 && figures.every((figure) => there.includes(figure)) && shareIn(told, thing) > isPartOfThat
}
const isPartOfThat = 0.75
const isOfThat = 0.35

/** "Save the recipe", after a question on how hot the oven has to be: what a model has written of it stands in an answer above the last one. */
function toldEarlier(chat: Chat, thing: string): Told | undefined {
  const messages = chat.messages.slice(0, endOfTalk(chat))
  const places = messages.flatMap((message, at) => (isOfTalk(message) ? at : [])).slice(-mostLookedAt)
  const at = places.findLast((place) => shareIn({ text: messages[place]!.content, title: '' }, thing) > isThat)
  return at === undefined ? undefined : whereRead(told(messages, at), messages[at]!, chat, '')
}

/** "Save the page", "guarda la página": it was read, and its answer tells what it says. */
const isPageAlone = (thing: string): boolean => says(thing, 'page') && saysOnly(thing, 'page', 'article', 'little')

/** Of three ideas the second, where the answer lists them. Two recipes with steps or things of their own have no such place. */
function itemIn(text: string, place: number | null): string {
  const numbered = text.split(/^(?=\s{0,3}\d{1,2}[.)]\s)/m).filter((part) => /^\s*\d/.test(part))
  const parts = numbered.length > 0 ? numbered : text.split(/^(?=[-*•]\s)/m).filter((part) => /^[-*•]\s/.test(part))
  const isOneList =
    numbered.length > 0
      ? numbered.every((part, at) => Number.parseInt(part, 10) === at + 1)
      : parts.slice(0, -1).every((part) => !/\n\s*\n\s*\S/.test(part))
  const item = isOneList && place && parts.length > 1 ? parts.at(place > 0 ? place - 1 : place) : undefined
  // Behind the last one stands what was said of all.
  const [own = ''] = (item ?? '').split(/\n\s*\n/)
  return own.replace(aPoint, '').trim()
}

/** "The second one" is no third. Where an answer parts them otherwise, all of it is kept. */
export function isAtPlace(shown: string, text: string, place: number | null): boolean {
  if (!place) return true
  const lines = shown.split('\n').filter((line) => aPoint.test(line))
  // “Merlot, Malbec and Syrah” are three, and “salt and pepper, fish and chips” two: it has to stand there either way.
  const listed = shown.replace(lead, '')
  const ways = lines.length > 1 ? [lines] : [eachThing, eachOfAll].map((border) => partsOf(listed, border))
  const there = ways.flatMap((all) => {
    // “Zolan in the morning. Then Marcumar.” is no list, and says which is the first one.
    return (all.length > 1 && all.at(place > 0 ? place - 1 : place)) || []
  })
  return there.length > 0 && there.every((thing) => shareIn({ text: thing, title: '' }, text) >= 0.5)
}

/** “Merlot”, “Malbec” and “Syrah” */
export const eachThingOf = (shown: string): string[] => partsOf(shown.replace(lead, ''), eachOfAll)

const partsOf = (text: string, border: RegExp): string[] =>
  text.split(border).filter((thing) => /\p{L}{2}|\p{Script=Han}/u.test(thing))

const aPoint = /^\s*(?:[-*+•]|\d{1,2}[.)])\s+/
/** “I know three: …”, and no “Ann: 5 ml, Ben: 10 ml” */
const lead = /^[^,;:，；、：]*[:：](?!\d)\s*(?=[^:：]*$)/
/** “84,20 euros” is one sum. */
const eachThing = /(?:,(?!(?<=\d,)\d)|[;\n，；、])\s*/
const eachOfAll = new RegExp(`${eachThing.source}|\\s(?:${sayingOf('and', 'andElsewhere', 'or')})(?=\\s)`, 'u')

/** How many words of a thing stand in what was told. */
function shareIn({ text, title, asked = '' }: Told, thing: string): number {
  // Both say in brackets where they were read.
  const there = folded(`${title} ${asked} ${text.replace(placeBehind, '')}`)
  const words = folded(thing.replace(placeBehind, '')).match(/\p{Script=Han}|[\p{L}\p{N}]{3,}/gu) ?? []
  return words.filter((word) => there.includes(word)).length / Math.max(1, words.length)
}

const placeBehind = /\s\([^()\n]+\)\s*$/

async function toldLast({ chat, files, text }: Meant, thing: string, isOfUser: boolean): Promise<Told> {
  if (files.length > 0) {
    const contents = await Promise.all(files.map(contentOf))
    const all = contents.map((content) => content.text.trim()).join('\n\n')
    return { text: all, title: files[0]!.name.replace(/\.\w{1,5}$/, '') }
  }
  const messages = chat.messages.slice(0, endOfTalk(chat))
  if (meansTalk(thing, text)) return { text: chatMarkdown159({ ...chat, messages }), title: chat.title ?? '' }
  const at = placeOfTold(messages, isOfUser)
  if (at < 0) return { text: '', title: '' }
  const { pasted } = messages.slice(0, at + 1).findLast(({ role }) => role === 'user') ?? {}
  // Of "Remember that" models hear in any chat. Whoever has pasted a recipe and saves it as a note knows whence it is.
  const isOfPaste = isOfUser && pasted !== undefined
  const all = told(messages, at)
  const item = itemIn(all.text, ordinalIn(thing))
  // Whoever has shared the chat says “I” there as well, and has given it its title.
  const says = understandSays(chat)
  const place = messages[at]!.brought ? says('placeShared') : isOfPaste ? says('placePaste') : ''
  return whereRead(item ? { text: item, title: '' } : all, messages[at]!, chat, place)
}

/** What an answer has told of a mail or a page is kept with its place: weeks later, “You owe Eve 500 euros” would read like the user's own words. */
function whereRead(told: Told, message: Message, chat: Chat, otherwise: string): Told {
  const { mails = [], readFrom = [], sources = [] } = message
  const isRead = mails.length + readFrom.length + sources.length > 0
  const place = isRead
    ? placeKept(message, chat, told.text)
    : otherwise || placeTold(message.whence) || placeOfFiles({ files: papersIn(questionOf(chat, message)) }, message)
  return { ...told, text: withPlace(told.text, place || hadReadBefore(told, message)) }
}

/** Whoever keeps what a photo of theirs shows needs no word on it. */
const papersIn = (question?: Message) =>
  question?.files?.filter(({ type = '' }) => !/^(?:image|audio|video)\//.test(type))

/** “550 pounds”, kept alone, would be anybody's. Longer words are known again as those of a chat in which others have had a say. */
const hadReadBefore = ({ text }: Told, { hadRead }: Message): string =>
  countWords(bare(text)) <= fewWords ? (hadRead?.place ?? '') : ''
const fewWords = 8

/** "Do that every morning", "Tell me that each Monday": what the user has asked for last, and not whatever this chat speaks of by then. */
export function askedBefore(chat: Chat, thing: string): string {
  const isThat = meansTold(thing) || (says(thing, 'it') && saysOnly(thing, 'tell', 'show', 'little', 'toMe'))
  const before = chat.messages.slice(0, Math.max(0, chat.messages.lastIndexOf(answeredNow(chat)!)))
  const at = before.findLastIndex(({ role, origin107 = 'user' }) => role === 'user' && origin107 === 'user')
  if (!isThat || at < 0) return ''
  // "Do that on Fridays too": an order that plans something would plan it once more each time.
  const { reminderId } = before.slice(at + 1).findLast((one) => one.reminderId) ?? {}
  return reminderId ? (reminderNamed(reminderId)?.text ?? '') : oneLine(surelyOwn(before[at]!))
}

/** What was said before the message that is answered now. Where that has its answer already, this counts too. */
function endOfTalk(chat: Chat): number {
  const now = chat.messages.lastIndexOf(answeredNow(chat)!)
  return chat.messages.slice(now + 1).some(isOfTalk) ? chat.messages.length : now
}

/** "Saved as …" tells nothing, and neither do the line that hands over a file and a list to which something came. One that was asked for does. */
function isOfTalk(message: Message): boolean {
  const { ordered, confirm74, content, pdfName, fileName, bareText } = message
  const isLine =
    ordered && !bareText && (pdfName || fileName || changesList.test(ordered) || !content.trim().includes('\n'))
  return isAnswer(message) && !isLine && !confirm74
}

const changesList = /^```list\n[^|\n]*\|\s*(?:add|remove)/

const mostLookedAt = 8
/** In characters. */
const least = { told: 15, answer: 20 }
const longestNod = 600
const longestWish = 120

/**
 * The latest answer, or what the user has told where the answer only nods at it: "I park on level three." "Noted!" With
 * `isOfUser` it is about the user's own, and a friendly answer counts for no more than a nod.
 */
export function placeOfTold(messages: readonly Message[], isOfUser = false): number {
  for (let at = messages.length - 1; at >= Math.max(0, messages.length - mostLookedAt); at -= 1) {
    const message = messages[at]!
    if (!isOfTalk(message)) continue
    const before = messages.slice(0, at).findLastIndex(({ role }) => role === 'user')
    const question = (messages[before]?.content ?? '').trim()
    const answer = message.content.trim()
    // "Sounds good." "Enjoy it!"
    if (saysOnly(question, 'praise', 'thanks', 'bye') && answer.length < longestWish && !answer.includes('\n')) continue
    const isTelling = tellsSomething(question)
    const isNod = answer.length < question.length || (answer.length < 120 && /[?？]$/.test(answer))
    const isComment = isOfUser && answer.length < longestNod && !/\n/.test(answer)
    if (isTelling && (isNod || isComment)) return before
    if (answer.length >= least.answer || wantsWords(question) || ordersText(question)) return at
  }
  return -1
}

/** "Note down a name for my cat" may well be answered by one word. */
function ordersText(question: string): boolean {
  const order = said(question).pieces.find((piece) => is(piece, 'keep'))
  return order !== undefined && isYetToWrite(question.slice(order.end))
}

const tellsSomething = (text: string) =>
  text.length >= least.told &&
  text.split(/\s+/).length > 2 &&
  !wantsWords(text) &&
  !saysThanks(text) &&
  !isToldAsOrder(text)

function told(messages: readonly Message[], at: number): Told {
  const message = messages[at]!
  if (message.role === 'user')
    return { text: message.content.trim(), title: '', ...(!message.brought && { isOfUser: true }) }
  const parts = partsTold(messages, at)
  const texts = parts.map((place) => manuscriptIn(messages[place]!.bareText ?? messages[place]!.content))
  const text = texts.join('\n\n')
  return { text, title: headingOf(text), asked: askedFor(messages, firstOf(messages, parts[0]!)) }
}

/** A story that was told in several answers, each but the first after "go on" or "and then?" */
function partsTold(messages: readonly Message[], at: number): number[] {
  const before = messages.slice(0, at).findLastIndex(({ role }) => role === 'user')
  const question = messages[before]?.content ?? ''
  const former = messages.slice(0, Math.max(0, before)).findLastIndex(isOfTalk)
  // "Done! Now a wine for it" asks for something else.
  const goesOn = clausesOf(question).every(handsBack) || saysOnly(question.replace(/[?？\s]+$/, ''), 'and')
  return former >= 0 && goesOn ? [...partsTold(messages, former), at] : [at]
}

/** "A bit friendlier" asks for the same letter once more, which is called by what was asked for at first. */
function firstOf(messages: readonly Message[], at: number): number {
  // Two letters that name a day each are much alike.
  const wordsOf = (place: number) =>
    new Set([...contentWords104(messages[place]!.content)].filter((word) => !timeWords.has(word)))
  const before = messages.slice(0, at).findLastIndex(isAnswer)
  if (before < 0 || messages[before]!.whence !== messages[at]!.whence) return at
  const [old, now] = [wordsOf(before), wordsOf(at)]
  const kept = [...now].filter((word) => old.has(word)).length
  return kept > 2 && kept * 2 >= Math.min(old.size, now.size) ? firstOf(messages, before) : at
}

const longestTitle = 60

/** "# Lentil soup", "**Lentil soup**" or a short line above the text */
function headingOf(text: string): string {
  const [first = '', ...rest] = text.split('\n')
  const bare = first.replace(/^#+ |\*\*|[:：]\s*$/g, '').trim()
  const isHeading =
    rest.some(Boolean) && bare.length <= longestTitle && !/[.!?。！？,]$|^\s*(?:[-*•]|\d+[.)])\s/.test(first)
  return isHeading ? bare : labelOf(first)
}

/** "Chickpea curry", of "A chickpea curry: one onion, coconut milk, …". "You need: eggs" and "For two: 200 g rice" name nothing. */
export function labelOf(line: string): string {
  const [, label = ''] = /^([^:：.!?。！？,，\n]{4,60}?)\s?[:：]\s*\S/u.exec(line) ?? []
  const name = label.replace(/^(?:an?|the|une?|una|uno|uma?|eine?n?|der|die|das|la|le|el|il)\s+/i, '')
  const { pieces } = said(name)
  const [first] = pieces
  const isNamed = pieces.some(({ marks, text }) => marks.size === 0 && /\p{L}{4}|\p{Script=Han}{2}/u.test(text))
  const isTalk =
    !first ||
    is(first, 'little', 'yes', 'tells', 'it', 'time', 'amount', 'contents') ||
    pieces.some((piece) => is(piece, 'tells', 'it'))
  return isNamed && !isTalk ? begunLarge(name) : ''
}

/** "Quick recipe for pancakes", of "Can you give me a quick recipe for pancakes, please?" */
function askedFor(messages: readonly Message[], at: number): string {
  const { content = '' } = messages.slice(0, at).findLast(({ role }) => role === 'user') ?? {}
  // "https://cook.example/soup What do I need?" is called by the question.
  const line = content
    .replace(/https?:\/\/\S+/g, '')
    .trim()
    .split('\n')[0]!
  const { pieces } = said(line)
  const isIdle = (piece: Piece) =>
    is(piece, 'words', 'tell', 'please', 'begs', 'could', 'article', 'some', 'end', 'compose', 'toMe')
  const [first, last] = [pieces.find((piece) => !isIdle(piece)), pieces.findLast((piece) => !isIdle(piece))]
  // “Le compte de Ben” has an article, and no “it”.
  return !first || pieces.some((piece) => is(piece, 'goes') || (is(piece, 'it') && !is(piece, 'article')))
    ? ''
    : begunLarge(shortenTitle(line.slice(first.start, last!.end), longestTitle))
}
