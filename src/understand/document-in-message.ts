import type { Chat } from '#core/records'
import { state } from '#core/state'
import type { PaperKind } from '#documents/office/of-answer'
import { isOfThis, kindOf, nameGiven, paperIn } from '#documents/ordered-document'
import { withoutGreeting } from '#rules/asks/turn-text'
import { cut, textOf } from '#rules/text'
import { saysOnly, wantsWords } from '#wishes/answers'
import { saying, sayingOf } from '#wishes/patterns'
import { said, says } from '#wishes/said'
import { isToldAsOrder } from '#wishes/told'
import type { Order } from '#wishes/wish'

declare module '#core/records' {
  interface Chat {
    /** A file that is to be made as soon as its text is there. */
    pendingOp100?: { filename: string; at: number } | null
  }
}

/** An order to make a PDF of a text that is already there. */
export interface DocumentAction {
  /** "notes.pdf", or null when no name was given. */
  filename: string | null
  /** "Don't make a pdf." */
  negated: boolean
}

export interface DocumentSegment {
  content: string
  kind: PaperKind
  /** The words that order the file. */
  order: string
}

const refusal = /\b(?:don['’]?t|do not|never|no)\b(?=[^.\n]{0,60}\bpdf\b)/gi

/** Reads a short text as an order to make a PDF. Null when it is none. */
export function parseDocAction100(text: string): DocumentAction | null {
  const words = textOf(text)
  const order = words.replace(refusal, '')
  if (words.length > 600 || paperIn(order) !== 'pdf') return null
  const name = nameGiven(words)
  return { filename: name && `${name}.pdf`, negated: order !== words }
}

/** What stands elsewhere is no document: neither is the sentence that points to it. */
const pointsElsewhere = saying('textElsewhere')
const shortContent = 600

/**
 * Parts a message into a document and the order to make a file of it, at whichever end the order stands. Null when there
 * is no such document; whoever asked then asks for the text, since an order must never end up inside a file.
 */
export function extractDocSegment100(text: string): DocumentSegment | null {
  const message = withoutThanks(textOf(text).trim())
  const behind = behindColon(message)
  if (behind) return behind
  if (message.length < 40) return null
  for (const { end, words } of placesOfOrders(message)) {
    const order = words.trim()
    const kind = order && order.length <= 400 && isOfThis(order) ? paperIn(order) : null
    if (!kind) continue
    const at = end === 'tail' ? message.lastIndexOf(order) : message.indexOf(order)
    const content = withoutJoints(end === 'tail' ? message.slice(0, at) : message.slice(at + order.length))
    if (isDocument(content)) return { content, kind, order }
  }
  return null
}

/** "Save this as a PDF: The rent is due on the first." Of "Make a PDF: an invoice for Ann" the text has yet to be written. */
function behindColon(message: string): DocumentSegment | null {
  const [, order = '', content = ''] = /^([^:：\n]{1,200})[:：]\s*(\S[\s\S]*)$/.exec(message) ?? []
  const isIts = says(order, 'it', 'these', 'turn', 'keep') && isOfThis(order)
  const kind = isIts ? paperIn(order) : null
  return kind && { content, kind, order }
}

/** "… and call it rent.pdf. Thanks!" */
function withoutThanks(message: string): string {
  const at = Math.max(...['. ', '! ', '\n'].map((stop) => message.lastIndexOf(stop)))
  return at > 0 && saysOnly(message.slice(at + 1), 'please') ? message.slice(0, at + 1) : message
}

/** "Milk, eggs, bread" */
const isList = (content: string) => content.split(/[,，、\n]+\s*(?=[\p{L}\p{N}])/u).length > 2

function isDocument(content: string): boolean {
  if ((content.length < 20 && !isList(content)) || /[\w-]+\.pdf(?!\w)/i.test(content)) return false
  return content.length > shortContent || (!pointsElsewhere.test(content) && !paperIn(content))
}

type Place = { end: 'tail' | 'head'; words: string }

function placesOfOrders(message: string): Place[] {
  const places: Place[] = []
  for (const separator of [/\n\s*\n/, /\n/]) {
    const parts = message.split(separator)
    if (parts.length > 1) places.push({ end: 'tail', words: parts.at(-1)! }, { end: 'head', words: parts[0]! })
  }
  const last = message.slice(-320)
  const lastStop = Math.max(...['. ', '! ', '? '].map((stop) => last.lastIndexOf(stop)))
  if (lastStop > 0) places.push({ end: 'tail', words: last.slice(lastStop + 2) })
  const first = message.slice(0, 320)
  const firstStop = first.indexOf('. ')
  if (firstStop > 0) places.push({ end: 'head', words: first.slice(0, firstStop + 1) })
  return places
}

/** Takes off what joined the document to the order. Sign by sign: a pattern would crawl through a long row of dashes. */
function withoutJoints(text: string): string {
  let start = 0
  let end = text.length
  while (start < end && /[\s:;,.!?–—-]/.test(text[start]!)) start += 1
  while (end > start && /[\s:;,–—-]/.test(text[end - 1]!)) end -= 1
  return text.slice(start, end)
}

/** In characters. So long a text is what was asked for, whatever was said in between. */
const leastPasted = 1000
const patienceForText = 900_000

/** The text that came with the order, or after it. */
export function textGiven({ pendingOp100: waiting, messages }: Chat, text: string): string | null {
  const isNext = () => messages.filter(({ role, ts }) => role === 'user' && ts > waiting!.at).length < 2
  const isAnswer =
    waiting &&
    Date.now() - waiting.at < patienceForText &&
    (text.trim().length >= leastPasted || (isNext() && isText(text)))
  return extractDocSegment100(text)?.content ?? (isAnswer ? text : null)
}

const greeting = new RegExp(`^(?:${sayingOf('dear')})\\s+`, 'iu')
const signed = /^(\p{Lu}\p{L}+)[\s\S]*[.!?…]\s+(?:([\p{L} ]{2,40}),\s+\p{Lu}[\p{L} ]+|(\p{Lu}\p{L}+))[.!]?$/u

/** "Dear Tom, … Please pay it in time. Ann" is greeted and signed with names. Whoever greets the assistant wants something of it. */
function isLetter(text: string): boolean {
  if (!greeting.test(text)) return false
  const [, to = '', closing = '', name = ''] = signed.exec(text.replace(greeting, '')) ?? []
  // "Cancel" is no name, and "Call Ben" neither.
  const isSigned = closing ? !isToldAsOrder(closing) : name !== '' && said(name).marks.size === 0
  const isToApp = withoutGreeting(text) !== text || to === state.assistantName76
  return isSigned && !isToApp
}

/** No question, no order and no "never mind". In a letter, somebody else may well be asked for something. */
function isText(text: string): boolean {
  if (/\S\n+\S/.test(text) || text.length > 300 || isLetter(text.trim())) return true
  return (
    text.trim().split(/\s+/).length > 2 &&
    !wantsWords(text) &&
    !isToldAsOrder(text) &&
    !saysOnly(text, 'yes', 'no', 'please', 'quit')
  )
}

const toCome = saying('textToCome')

/** "Make a PDF from the text I will give you": whoever wrote one at once would make it up. */
export const isToCome = (message: string): boolean => message.length < 400 && toCome.test(message.replaceAll('’', "'"))

/** A document with the words that want it as a file. It is long, and no model has to read it for that. */
export function pastedForFile(text: string, chat: Chat): Order | null {
  const isAsItStands = textGiven(chat, text) !== null
  // "rent.docx"
  const [ending = 'pdf'] = chat.pendingOp100?.filename.match(/\w+$/) ?? []
  return isAsItStands
    ? { intent: 'office_file', office: extractDocSegment100(text)?.kind ?? kindOf(ending), isAsItStands }
    : null
}

export function docLabel100(content: string, fallback?: string): string {
  const line = textOf(content).trimStart().split('\n', 1)[0]!.trim()
  return cut(line || fallback || 'Document', 60)
}
