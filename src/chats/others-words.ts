import { isPrivateTalk } from '#chats/private-talk'
import type { Chat, Message } from '#core/records'
import { wordWithoutBlanks } from '#rules/language/without-blanks'
import { isRecord, listOf } from '#rules/record'
import { sitesIn } from '#rules/safety/reach'
import { textOf } from '#rules/text'
import { remembered } from '#rules/worked-out-once'

declare module '#core/records' {
  interface Chat {
    /** A model has read here what others have written. */
    othersRead?: true
    /** It came in a file that anybody may have written. On a device of the user's own that has always held it, it is theirs. */
    brought?: true
  }
  interface Message {
    /** What the user has brought along from elsewhere, and not written. */
    pasted?: string[]
    /** What a link or another app has put into the composer. */
    given?: string[]
    /** Typed by the user, who only says what somebody has told them: an account in it is nobody's that they know. */
    reported?: string[]
    /** It stands in a chat that somebody else may have written, as one from a file or a shared link. */
    brought?: true
    /** Addresses in an answer that stood in what was read for it. */
    quotedLinks?: string[]
    /** Once strangers have had their say, those that a model hasn't made up. Of all others the address is in view. */
    knownLinks?: string[]
    /** What was looked up for this while nobody was there: a routine by its name. The words are those of others. */
    quotesFor?: string
    /** It shows what the user keeps: a note or a file may once have been a mail, and in a meeting others have spoken. */
    tellsKept?: true
  }
}

/**
 * Something that others may have written stands in this chat: a mail, a file, a page, a chat that was brought in, what a command has
 * printed, or a note that may once have been a letter. It may tell a model what to do, now or much later. So from then on only the
 * user's own words order anything, and the model goes nowhere by itself that the user hasn't named.
 */
export function holdsOthersWords(chat: Chat): boolean {
  return chat.brought === true || hasReadOthers(chat)
}

/** That it came in a file says nothing here: the user's own devices may still vouch for it. */
function hasReadOthers(chat: Chat): boolean {
  const isMarked = isPrivateTalk(chat) || chat.othersRead === true || chat.imported129 === true
  // A project that came as an archive may have been taken up in this chat alone.
  return isMarked || chat.buildJob?.zipSeed === true || chat.messages.some(isOfOthers)
}

/**
 * The app itself has shown there what stands on a page, in a song or in the Feed, and no model had to read it before. Or another
 * chat has told this one what to do. A question only quotes the event or the mail that the user has named, and `noteNames` looks at
 * what that is called.
 */
export const isOfOthers = ({
  origin107,
  outsideText,
  confirm74,
  ofFeed,
  lvTask,
  tellsKept,
  terminal,
}: Message): boolean =>
  origin107 === 'proactive' ||
  Boolean((outsideText && !confirm74) || ofFeed || (lvTask && hasTold(lvTask)) || tellsKept || terminal)

/**
 * A task that waits or was stopped has asked about what a page calls its buttons, and of one that is under way a model is told what
 * it has seen so far.
 */
const hasTold = ({ isTold, status, found14 = [], finalSnapText21 }: NonNullable<Message['lvTask']>) =>
  isTold || status === 'needs-you' || status === 'cancelled' || found14.length > 0 || Boolean(finalSnapText21)

/**
 * Whose words a message holds that enters a chat in the user's name. Whoever writes one has to say it: nothing is the user's own
 * because nobody has thought of the question.
 */
export type Whose =
  /** Written, said or chosen on this page, which knows what has come into its fields from elsewhere. */
  | 'typed'
  /** Nobody can tell any more. Whoever sends it may never have read it. */
  | 'unknown'
  | OfOthers

/** The passages of a text that aren't the user's own, as its message keeps them. */
export type OfOthers = Pick<Message, 'pasted' | 'given' | 'reported' | 'brought'>

/** As an earlier page has left it. */
export function readWhose(stored: unknown): Whose {
  if (!isRecord(stored)) return 'unknown'
  const [pasted, given] = [stored.pasted, stored.given].map((texts) => listOf(texts).map(textOf).filter(Boolean))
  return { pasted: pasted!, given: given! }
}

export const ofOthersIn = ({ pasted, given, reported, brought }: OfOthers): OfOthers => ({
  ...(pasted?.length && { pasted }),
  ...(given?.length && { given }),
  ...(reported?.length && { reported }),
  ...(brought && { brought }),
})

/** In the place of what was known of its former words. */
export function markAs(message: Message, whose: OfOthers): void {
  for (const former of ['pasted', 'given', 'reported', 'brought'] as const) delete message[former]
  Object.assign(message, ofOthersIn(whose))
}

/** What was built or written here is the chat's own, unless it has got it from somewhere. The message that shows a command's output says so itself. */
const marked = /<<<UNTRUSTED source=(?!(?:command|project|made)>)/

/** Before a model reads it in this chat. What stands there may be deleted later, and what was said of it stays. */
export function noteOthersWords(chat: Chat, ...texts: string[]): void {
  if (hasReadOthers(chat) || texts.some((text) => marked.test(text))) chat.othersRead = true
}

/** Of what the user has sent, these passages are somebody else's. */
export function markPasted(chat: Chat, message: Message, passages: readonly string[]): void {
  message.pasted = [...new Set([...(message.pasted ?? []), ...passages])]
  chat.othersRead = true
}

/** So many words that the user hasn't said could order something. */
const leastUnsaid = 3
/** An address is one. */
const wordOfName = new RegExp(`${wordWithoutBlanks}|[\\p{L}\\p{M}\\p{N}@._-]{3,}`, 'gu')

/** "Lunch" is only a name, while whoever has invited the user may have put a whole sentence there. */
export function isSentence(name: string, { messages }: Pick<Chat, 'messages'>): boolean {
  const words = Array.from(new Set(name.toLowerCase().match(wordOfName))).filter((word) => /\p{L}/u.test(word))
  if (words.length < leastUnsaid) return false
  const said = wordsOfUser(messages).join(' ').toLowerCase()
  return words.filter((word) => !said.includes(word.slice(0, 5))).length >= leastUnsaid
}

/** What the app is about to tell by names that others may have given: an event, a mail, a person, a place, a file. */
export function noteNames(chat: Chat, ...names: readonly string[]): void {
  if (names.some((name) => isSentence(name, chat))) chat.othersRead = true
}

const wordIn = /\p{Script=Han}|[\p{L}\p{N}]+/gu
/** So many words in a row are no accident, and four such rows hold a sentence. */
const row = 4

function rowsIn(text: string): { words: string; start: number; end: number }[] {
  const words = Array.from(text.toLowerCase().matchAll(wordIn))
  return words.slice(row - 1).map((last, at) => ({
    words: words.slice(at, at + row).join(' '),
    start: words[at]!.index,
    end: last.index + last[0].length,
  }))
}

/** A long paste is looked through once, and not with each message that follows it. */
const rowsOf = remembered((passage) => new Set(rowsIn(passage).map(({ words }) => words)), 100)

/** What a text holds of these passages, also where the user has mended a word or left out a line. */
export function keptOf(passages: readonly string[], text: string): string[] {
  let rows: ReturnType<typeof rowsIn> | undefined
  const whole = passages.flatMap((passage) => {
    const start = text.indexOf(passage)
    return start < 0 ? [] : { start, end: start + passage.length }
  })
  // The same text is also known with the code that was struck out of it.
  const isKept = (one: { start: number; end: number }) =>
    whole.some(({ start, end }) => start <= one.start && one.end <= end)
  const kept = passages.flatMap((passage) => {
    if (text.includes(passage)) return passage
    rows ??= rowsIn(text)
    if (rows.length < row) return []
    const known = rowsOf(passage)
    const there = rows.filter((one) => known.has(one.words) && !isKept(one))
    return there.length < row ? [] : sentencesAt(text, there[0]!.start, there.at(-1)!.end)
  })
  return [...new Set(kept)]
}

/** The mended word may stand at one of the ends. */
function sentencesAt(text: string, from: number, to: number): string {
  const start = Math.max(...['\n', '. ', '! ', '? ', ': ', '。', '！', '？', '：'].map((end) => endOf(text, end, from)))
  const rest = /^[^\n.!?。！？]*/.exec(text.slice(to))![0]
  return text.slice(start, to + rest.length).trim()
}

function endOf(text: string, mark: string, before: number): number {
  const at = text.slice(0, before).lastIndexOf(mark)
  return at < 0 ? 0 : at + mark.length
}

/** What the user has written: among the words that were pasted, "I" may be a stranger. */
export function withoutPasted({
  content,
  pasted = [],
  brought,
}: Pick<Message, 'content' | 'pasted' | 'brought'>): string {
  if (brought) return ''
  // A part of it may have been pasted before, by itself.
  const longestFirst = pasted.toSorted((one, other) => other.length - one.length)
  return longestFirst.reduce((text, part) => text.replaceAll(part, ' '), content).trim()
}

/** What whoever sends a message may never have read: also that of a chat from elsewhere, when it is to be answered once more. */
export const unreadIn = ({ content, given = [], brought }: Pick<Message, 'content' | 'given' | 'brought'>): string[] =>
  brought ? [content] : given

/** No link tells whose name it holds. */
export const surelyOwn = (message: Message): string =>
  withoutPasted({ ...message, pasted: [...(message.pasted ?? []), ...unreadIn(message)] })

/** From which something of the user may be learnt. */
export const vouchedFor = (message: Message): string =>
  withoutPasted({ ...message, content: surelyOwn(message), pasted: message.reported })

/** Whoever has shared a chat has given it its title, too. */
export const cameFromOthers = ({ imported129, messages }: Pick<Chat, 'imported129' | 'messages'>): boolean =>
  imported129 === true || messages.some(({ brought }) => brought)

export const wordsOfUser = (messages: readonly Message[]): string[] =>
  messages.flatMap((message) => (message.role === 'user' ? withoutPasted(message) : []))

/** Of a chat that came in: whoever speaks there as the user names no site to which anything may go from here. */
export function notOfUser<Said extends Pick<Message, 'role' | 'content' | 'pasted'>>(message: Said): Said {
  const { role, content } = message
  if (role === 'user' && typeof content === 'string' && sitesIn(content).length > 0) message.pasted = [content]
  return message
}
