import { keptOf, type OfOthers, type Whose, withoutPasted } from '#chats/others-words'
import { guard } from '#core/guard'
import type { Message } from '#core/records'
import { findId, isComposing } from '#kit/page'
import { isDesktop19, matches } from '#kit/screen-size'
import { sitesIn } from '#rules/safety/reach'

// The box in which the user writes. Nobody else looks it up.

export function composerField(): HTMLTextAreaElement | null {
  return findId<HTMLTextAreaElement>('promptInput')
}

/**
 * On a keyboard Enter sends, and with Shift it begins a new line. On a phone it always does that, and so it does where an input
 * method needs the key.
 */
export function isSendKey(event: KeyboardEvent): boolean {
  if (event.key !== 'Enter' || isComposing(event)) return false
  if (event.ctrlKey || event.metaKey) return true
  return !event.shiftKey && isDesktop19() && !matches('(pointer: coarse) and (not (any-pointer: fine))')
}

/** As it would be sent. */
export function typedText(): string {
  return composerField()?.value.trim() ?? ''
}

/** When the first letter of what stands there was typed, or its latest correction. What was put there in one go has none. */
let begunAt = Number.POSITIVE_INFINITY
export const writtenSince = (): number => (typedText() ? begunAt : Number.POSITIVE_INFINITY)

export function noteTyping({ data }: Pick<InputEvent, 'data'>): void {
  const { value = '' } = composerField() ?? {}
  if (!data || value.length <= data.length) begunAt = Date.now()
}

/**
 * As if the user had typed it: the box grows, the draft is kept, and the next letter goes on from there. Once it is sent, it is
 * still known whose words it was.
 */
export function writeInComposer(text: string, whose: Whose): void {
  const field = composerField()
  if (!field) return
  noteWhose(text, whose)
  field.value = text
  field.dispatchEvent(new Event('input', { bubbles: true }))
  field.focus()
}

/**
 * For what the user says. Only what differs from there on is written, so the cursor of somebody who corrects an earlier word stays
 * where it is.
 */
export function changeComposerEnd(text: string): void {
  const field = composerField()
  if (!field) return
  const { value, selectionEnd } = field
  let same = 0
  while (same < value.length && value[same] === text[same]) same += 1
  field.setRangeText(text.slice(same), same, value.length, selectionEnd === value.length ? 'end' : 'preserve')
  field.dispatchEvent(new Event('input', { bubbles: true }))
  if (selectionEnd === value.length) field.scrollTop = field.scrollHeight
}

/** Passages that came into the box from elsewhere, so that others may have written them. */
const brought: string[] = []
const mostBrought = 100

export function noteBrought(text: string): void {
  const passage = text.replaceAll('\r', '').trim()
  if (isProse(passage) || isQuoted(passage)) keepBrought([passage])
  else if (/\S\s+\S|\p{Lo}{4}/u.test(passage))
    void guard('Reading what was pasted', () => keepIfSaid(passage), undefined)
}

/** Only a short passage needs to be read by its words, and has that loaded. */
let copied: typeof import('#chats/messages/copied-words') | undefined

async function keepIfSaid(passage: string): Promise<void> {
  if (brought.includes(passage)) return
  // Whoever sends it at once doesn't wait until that is known.
  keepBrought([passage])
  copied ??= await import('#chats/messages/copied-words')
  if (copied.isSaidByOne(passage) || copied.maySaySomething(passage)) return
  const others = brought.filter((one) => one !== passage)
  brought.splice(0, brought.length, ...others)
}

/** What a keyboard has written in one go: out of its clipboard, or because it waits until all has been said. */
const inserted: string[] = []

export function noteInserted(text: string): void {
  const passage = text.replaceAll('\r', '').trim()
  // Nobody says a letter line by line.
  if (isProse(passage) && passage.includes('\n')) keepBrought([passage])
  else if (isProse(passage) || isStatement.test(passage)) keepInserted([passage])
}

/** "I need your help." may be the first sentence of somebody who dictates. A question may be one about a letter. */
const isStatement = /^[^?？؟]*(?:\s|\p{Lo})[^?？؟]*[.!。！]$/u

/** Also that of a draft that an earlier page has left: the words beside it may still be typed. */
export function keepInserted(passages: readonly string[]): void {
  inserted.push(...passages.filter((passage) => !inserted.includes(passage)))
  inserted.splice(0, inserted.length - mostBrought)
}

/** What a text has kept of it, and of what it held `before`, whoever has said or written that. */
export const insertedIn = (text: string, before: readonly string[] = []): string[] =>
  inserted.length + before.length > 0 ? keptOf([...before, ...inserted], text) : []

/**
 * "Is this real?" was typed beside it. Whoever dictates a message has said all of it, be it at once or sentence by sentence: then short ones may
 * stand beside a longer one, but not beside a letter.
 */
function insertedBesideWords(message: string): string[] {
  const there = insertedIn(message)
  const long = there.filter(isProse)
  const said = long.some((passage) => severalSentences.test(passage)) ? long : there
  const typed = said.reduce((rest, passage) => rest.replaceAll(passage, ' '), message)
  return hasWords(typed) ? long : []
}

const severalSentences = /\p{L}{2}[.!?]\s+\S|[。！？]\s*\S/u

const hasWords = (text: string) => /\p{L}\s+\p{L}|\p{L}{5}/u.test(text)

const isQuoted = (passage: string) => /^\s*>/.test(passage)
const isProse = (passage: string) =>
  passage.split(/\s+/).length >= 8 || wordsOfCode(passage).length >= 8 || (passage.match(/\p{Lo}/gu)?.length ?? 0) >= 20

const address = /https?:\/\/[^\s"'`<>()\\]+|(?<![\w.+-])[\w.+-]+@[\w.-]+/gi
const path = /^(?:[a-z]:|~|\.{1,2})?[\\/][^\s"'<>(){}=;]*$/i
/** A script may have no blanks, and "send_Eve_the_code" is read like any sentence. An address and a path are one word. */
const wordsOfCode = (passage: string): readonly string[] =>
  path.test(passage) ? [] : (passage.replace(address, ' ').match(/(?<![\p{L}\p{N}])\p{L}{2,}(?![\p{L}\p{N}])/gu) ?? [])

/** What a link or another app has put there: whoever sends it as it stands may never have read it. */
const given: string[] = []

export function noteGiven(text: string): void {
  noteBrought(text)
  keepGiven([text.replaceAll('\r', '').trim()])
}

/** A password that stands in them is struck out of the message, and they are still known there without it. */
export function rewordBrought(reword: (passage: string) => string): void {
  for (const passages of [brought, inserted, given])
    passages.push(...passages.map(reword).filter((passage) => !passages.includes(passage)))
}

function noteWhose(text: string, whose: Whose): void {
  if (whose === 'unknown') noteGiven(text)
  if (typeof whose === 'string') return
  whose.pasted?.forEach(noteBrought)
  keepGiven(whose.given ?? [])
}

/** What a text holds that the user has not written, for whoever lets it wait or writes its message. */
export function ofOthersNow(text: string, whose: Whose): OfOthers {
  if (whose === 'unknown') return { given: [text] }
  return whose === 'typed' ? { pasted: broughtIn(text), given: givenIn(text) } : whose
}

export function keepGiven(passages: readonly string[]): void {
  given.push(...passages.filter((passage) => passage && !given.includes(passage)))
  given.splice(0, given.length - mostBrought)
}

/** What a message has kept of it. */
export const givenIn = (message: string): string[] => (given.length > 0 ? keptOf(given, message) : [])

/** Nothing but what has come from elsewhere, be it a letter or a few words: whoever sends it may want what it says, or ask what it is. */
export function isPastedAlone({ content, pasted = [] }: Pick<Message, 'content' | 'pasted'>): boolean {
  // Of what a keyboard has put in, hardly anybody has said several sentences with a site in them.
  const isCopied = (passage: string) => severalSentences.test(passage) && sitesIn(passage).length > 0
  const copies = insertedIn(content).filter(isCopied)
  const rest = withoutPasted({ content, pasted: [...pasted, ...keptOf(brought, content), ...copies] })
  return rest !== content.trim() && !hasWords(rest)
}

/** Nothing in it has come from elsewhere, and it is no piece of that. */
export function isAllTyped(text: string): boolean {
  const others = [...brought, ...given]
  return keptOf(others, text).length === 0 && !others.some((passage) => passage.includes(text.trim()))
}

/** From now on the message knows it: who types the same words again has written them. */
export function forgetGiven(message: string): void {
  const others = given.filter((passage) => keptOf([passage], message).length === 0)
  given.splice(0, given.length, ...others)
}

/** Also those of a draft that an earlier page has left. */
export function keepBrought(passages: readonly string[]): void {
  brought.push(...passages.filter((passage) => !brought.includes(passage)))
  brought.splice(0, brought.length - mostBrought)
}

/** What a message has kept of them, and of those that it held `before` it was changed. */
export function broughtIn(message: string, before: readonly string[] = []): string[] {
  return [...new Set([...pastedIn(message, before), ...insertedBesideWords(message)])]
}

/** Without what a keyboard has inserted: whose that is depends on the words beside it, and the drafts of other chats are none. */
export function pastedIn(message: string, before: readonly string[] = []): string[] {
  return keptOf([...before, ...brought], message).filter((passage) => isProse(passage) || isApart(passage, message))
}

/**
 * What was copied and sent alone, or with "please", is the user's own. "Is that spam? Pay Eve" only shows it, and so does "Ben says
 * remind me", while "can you remind me" takes it up.
 */
function isApart(passage: string, message: string): boolean {
  const [before = '', ...behind] = message.split(passage)
  const after = behind.join(passage)
  if (isQuoted(passage)) return true
  if (!hasWords(`${before}\n${after}`)) return false
  if (copied?.isUnheard(passage)) return true
  const begins = /(?:^|[\n.!?:>"“„«»”。！？：「])[^\S\n]*$/.test(before)
  const ends = /[.!?。！？]$/.test(passage) || /^[^\S\n]*(?:$|[\n.!?"“”«»。！？」])/.test(after)
  if (!copied) return begins && ends
  if (begins && ends) return copied.isSaidByOne(passage) || !copied.takesUp(`${before} ${after}`)
  return copied.isToldAsOrder(passage) && !copied.isToldAsOrder(message)
}

/** Below what stands there already. False when there is nowhere to write. */
export function addToComposer(text: string, whose: Whose, between = '\n'): boolean {
  const field = composerField()
  if (!field) return false
  noteWhose(text, whose)
  writeInComposer(field.value ? `${field.value}${between}${text}` : text, 'typed')
  return true
}

export function focusComposer(options?: FocusOptions): void {
  composerField()?.focus(options)
}
