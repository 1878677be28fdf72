import { answeredNow } from '#chats/message'
import { guard } from '#core/guard'
import type { Chat, Message } from '#core/records'
import { asDocument } from '#files/as-document'
import { parseNamedFile, parseSizeCap } from '#files/asked-names'
import type { Attachment } from '#files/attachment'
import { atDesk } from '#files/desk/call'
import { madeIn } from '#files/edit-target'
import { repliesIn } from '#files/replies'
import { fileStore20 } from '#files/store'
import { pointsBack } from '#rules/asks/pointing'
import { detectIntent, intentTextOf } from '#rules/asks/turn-text'
import { safeFilename } from '#rules/safety/paths'
import { cut } from '#rules/text'
import type { DocumentPlan, FileWork } from '#talk/context'
import { appBeside } from '#turn/ordered-beside'
import { describesNew, pdfOrder } from '#turn/pdf-orders'
import { docLabel100, extractDocSegment100 } from '#understand/document-actions'
import { said } from '#wishes/said'

declare module '#core/records' {
  interface Chat {
    /** A PDF that is to be made, as soon as the user has said of what. */
    pendingOp100?: PendingPdf | null
  }
}

interface PendingPdf {
  filename: string
  at: number
  /** What the user may choose from, or null when the text itself was asked for. */
  candidates: Pick<Entry, 'kind' | 'msgIndex' | 'label' | 'length'>[] | null
}

interface Content {
  text: string
  isMarkdown: boolean
  isRemade?: boolean
}

/** A text in the chat that a PDF can be made of. */
interface Entry {
  kind: 'attachment' | 'prev-user' | 'assistant'
  msgIndex: number
  label: string
  length: number
  read(): Promise<Content>
}

const lifeMs = 900_000
const longest = 500_000
const least = { file: 40, paste: 1000, answer: 1000, lastAnswer: 20 }
const mostOffered = 3
const leastPart = 300
/** In characters. "Make a PDF of it" is shorter, and says nothing of what stands in it. */
const leastTold = 80

/** Whether a message wants a PDF of a text that is there, and of which. It may ask back, and then waits for the answer. */
export async function buildTurnPlan100(
  chat: Chat,
  text: string,
  files: readonly Attachment[],
): Promise<DocumentPlan | null> {
  if (chat.projectId) return null
  const work = workOn(files, text)
  if (work) {
    chat.pendingOp100 = null
    return { work }
  }
  const found = extractDocSegment100(text)
  // What follows "Make an invoice for Ann Lee" in a few words belongs to the wish.
  const isWish = found && found.content.length < leastPart && describesNew(text.replace(found.content, ''))
  const segment = isWish ? null : found
  const order = segment ? { ...segment.action, isNew: false } : pdfOrder(text)
  if (!order) return chat.pendingOp100 ? rebindPending100(chat, text) : null
  if (order.negated) return { negated: true }
  chat.pendingOp100 = null
  if (order.isNew || (files.length === 0 && appBeside(text, chat))) return null
  const asked = order.filename ?? parseNamedFile(text, 'pdf')
  const filename = withEnding(asked || 'Vexora-Document')
  if (segment) return planFor(filename, { text: segment.content, isMarkdown: looksLikeMarkdown(segment.content) })
  const attached = files.filter((file) => file.text || file.zipText)
  if (attached.length === 1) {
    const [{ name, file, text: begins, zipText, textBegins, attachmentId20 = '' }] = attached as [Attachment]
    const printed = await printedSheets(name, file ?? null)
    const read = printed || (textBegins ? (await fileStore20.get(attachmentId20))?.text : begins)
    return planFor(asked ? filename : namedAfter(name), asDocument(name, read || zipText || ''))
  }
  const texts = resolveDoc100(chat, text)
  const [only] = texts
  if (only && texts.length === 1) {
    return planFor(asked ? filename : nameOf(only), await only.read())
  }
  // Whoever tells what the document is to say wants it written.
  if (texts.length === 0 && files.length === 0 && text.length > leastTold) return null
  const candidates = texts.slice(-mostOffered)
  const offered = candidates.map(({ kind, msgIndex, label, length }) => ({ kind, msgIndex, label, length }))
  chat.pendingOp100 = { filename, at: Date.now(), candidates: offered.length > 0 ? offered : null }
  const words = repliesIn(chat)
  if (candidates.length === 0) {
    return {
      clarifyText: words.noText(filename),
    }
  }
  const list = candidates.map(({ label, length }, place) => `${place + 1}. ${label} (${length} chars)`).join('\n')
  return {
    clarifyText: words.which(filename, list),
  }
}

/** "Can I have that as a PDF?", as a model has understood it: a PDF of what is there. Null where another text is wanted. */
export async function planOfTalk(chat: Chat, text: string, wanted: string): Promise<DocumentPlan | null> {
  const { pieces, marks } = said(text)
  const named = pieces.filter((piece) => piece.marks.size === 0)
  const isBare = named.length === 0 && !marks.has('list')
  // "Make a PDF about the weather" wants another text than the one above.
  const isOfAnswer = !marks.has('about') && (isBare || (named.length === 1 && !describesNew(text)))
  const isThere = pointsBack(wanted) || isOfAnswer
  const entry = isThere ? resolveDoc100(chat, text).at(-1) : undefined
  return entry ? planFor(nameOf(entry), await entry.read()) : null
}

/** A file keeps its name, and a text is called by its title. */
const nameOf = ({ kind, label }: Entry) => (kind === 'attachment' ? namedAfter(label) : undefined)

const asks = /^\W*(?:how|what|why|when|where|which|who|is|are|do|does|did|should|wie|was|warum|cómo|qué|comment)\b/i
const packs = /\b(?:zip|archive)\b|压缩包|壓縮檔/i
const shrinks =
  /\b(?:compress|shrink|komprim|verkleiner|comprim|compress)|\b(?:make|get|bring|mach)\b.{0,30}\b(?:smaller|kleiner)|сожми|уменьш|压缩|壓縮|圧縮|압축/i
const ofText = /\b(?:summar|words?|points?|sentences?|text|wörter|palabras|mots)/i

/** What is to be done with files that come with the message, besides being read. */
function workOn(files: readonly Attachment[], text: string): FileWork | null {
  const own = intentTextOf(text)
  if (files.length === 0 || asks.test(own)) return null
  const arePictures = files.every(({ type = '' }) => type.startsWith('image/'))
  const order = pdfOrder(own)
  if (arePictures && order && !order.negated) return 'pictures'
  const arePdfs =
    files.length > 1 && files.every(({ name, type }) => type === 'application/pdf' || /\.pdf$/i.test(name))
  if (arePdfs && ((order && !order.negated) || said(own).marks.has('join'))) return 'join'
  const isOrder = packs.test(own)
    ? detectIntent(own).type === 'compress' || /\b(?:make|create|pack|put|mach|crea)\b/i.test(own)
    : false
  if (isOrder && !files.some(({ name }) => /\.zip$/i.test(name))) return 'archive'
  if (
    !(shrinks.test(own) || (parseSizeCap(own) > 0 && /\b(?:under|below|less than|at most|max)/i.test(own))) ||
    ofText.test(own)
  )
    return null
  if (files.length > 1) return 'archive'
  return arePictures || /\.pdf$/i.test(files[0]!.name) ? 'smaller' : 'archive'
}

const withEnding = (name: string) => (/\.pdf$/i.test(name) ? name : `${name}.pdf`)
/** A file that becomes a PDF keeps its name. */
const namedAfter = (file: string) =>
  withEnding(safeFilename(file.slice(file.lastIndexOf('/') + 1)).replace(/\.[^.]+$/, '') || 'document')

function planFor(filename: string | undefined, { text, isMarkdown, isRemade }: Content): DocumentPlan {
  if (text.length > longest) {
    return {
      clarifyText: `That document is very large (${text.length} characters) — larger than I can turn into a PDF in one go without risking a broken file, and I won't silently cut it down. Split it into parts and I'll make one PDF per part.`,
    }
  }
  return { source: text, isMarkdown, isRemade, ...(filename && { filename }) }
}

const looksLikeMarkdown = (text: string) => /^#{1,4} \S|^\|.+\|\n\|[\s:|-]+\||\*\*\S[^*\n]*\*\*/m.test(text)

/** All texts of the chat that are worth a PDF, before the message that asks. */
export function buildDocIndex100({ messages }: Chat, place: number): Entry[] {
  // Below the question stands only an answer that is being made anew.
  const found = messages.slice(0, place).flatMap((message, msgIndex) => {
    if (message.hidden71 || message.failure) return []
    return message.role === 'user' ? ofUser(message, msgIndex) : ofAssistant(message, msgIndex, place)
  })
  // A file that came back changed, or in another form, is one document: the latest counts.
  const stem = ({ label }: Entry) => label.replace(/\.\w+$/, '')
  const isFormer = (entry: Entry, later: Entry) =>
    entry.kind === 'attachment' && later.kind === 'attachment' && stem(entry) === stem(later)
  return found.filter((entry, place) => !found.slice(place + 1).some((later) => isFormer(entry, later)))
}

/** A workbook on paper has its prices and days as its own program prints them. */
async function printedSheets(name: string, file: Blob | null): Promise<string> {
  if (!file || !/\.xlsx$/i.test(name)) return ''
  const read = () => atDesk('readSheets', [new File([file], name), navigator.language])
  const found = await guard('Reading a workbook for print', read, null)
  return found?.ok ? found.text : ''
}

type StoredFile = { name: string; attachmentId20?: string | null; contentLength20?: number }

function ofFile({ name, attachmentId20: id, contentLength20: length = 0 }: StoredFile, msgIndex: number): Entry[] {
  if (!id || length < least.file) return []
  const read = async () => {
    const printed = await printedSheets(name, await fileStore20.fileOf(id))
    return asDocument(name, printed || ((await fileStore20.ensure(id))?.text ?? ''))
  }
  return [{ kind: 'attachment', msgIndex, label: name, length, read }]
}

function ofUser(message: Message, msgIndex: number): Entry[] {
  const files = (message.files ?? []).flatMap((file) => ofFile(file, msgIndex))
  const text = (message.content ?? '').trim()
  if (text.length < least.paste) return files
  const content = extractDocSegment100(text)?.content ?? text
  return [...files, entryOf('prev-user', msgIndex, content, 'Pasted text')]
}

/** The latest answer counts however short it is: "make a PDF of this" mostly means just that. */
function ofAssistant(message: Message, msgIndex: number, now: number): Entry[] {
  const { changedFile, bareText } = message
  const { name, manuscript } = madeIn(message) ?? {}
  // A workbook is read as what its formulas come to.
  if (name && manuscript && !/\.xlsx$/i.test(name)) {
    const read = async () => ({ text: manuscript, isMarkdown: true })
    return [{ kind: 'attachment', msgIndex, label: name, length: manuscript.length, read }]
  }
  if (changedFile) return ofFile(changedFile, msgIndex)
  const text = (bareText ?? message.content ?? '').trim()
  const isLatest = msgIndex === now - 1
  if (message.buildDone || (message.pdfName && !bareText) || text.length < (isLatest ? least.lastAnswer : least.answer))
    return []
  return [entryOf('assistant', msgIndex, text, 'Assistant report', true)]
}

function entryOf(kind: Entry['kind'], msgIndex: number, text: string, label: string, isMarkdown?: boolean): Entry {
  const content = { text, isMarkdown: isMarkdown ?? looksLikeMarkdown(text) }
  return {
    kind,
    msgIndex,
    label: docLabel100(text.replace(/^#+ /, ''), label),
    length: text.length,
    read: async () => content,
  }
}

const pointers: [words: RegExp, kind: Entry['kind']][] = [
  [/\b(?:previous message|pasted|above)\b/i, 'prev-user'],
  [
    /\byour (?:last |previous )?(?:report|message|answer|text|document|reply|summary)\b|\byou (?:wrote|generated|produced)\b|\bthe report\b|antwort|respuesta|réponse|risposta/i,
    'assistant',
  ],
  [/\b(?:uploaded|attached file|the file i)\b/i, 'attachment'],
]

/** The one text that is meant, or all that may be. */
function resolveDoc100(chat: Chat, text: string): Entry[] {
  const index = buildDocIndex100(chat, placeOfOrder(chat))
  for (const [words, kind] of pointers) {
    const pointed = words.test(text) && index.findLast((entry) => entry.kind === kind)
    if (pointed) return [pointed]
  }
  // Whoever says "this" behind an answer means the answer, unless it speaks of a document that came right before it.
  const now = placeOfOrder(chat)
  const latest = index.find(({ msgIndex }) => msgIndex === now - 1)
  const isAlone =
    latest?.kind === 'attachment' || !index.some(({ kind, msgIndex }) => kind !== 'assistant' && msgIndex === now - 2)
  return latest && isAlone ? [latest] : index
}

const placeOfOrder = (chat: Chat) => chat.messages.lastIndexOf(answeredNow(chat)!)

const picks = [
  /^[^\p{L}\p{N}]*(?:(?:the|number|no\.?|nr\.?)\s+)*(?:1|first|one|erste[sn]?|primero?|premier|第一个?)(?:\s+one)?(?:\s*,?\s*(?:please|bitte))?[^\p{L}\p{N}]*$/iu,
  /^[^\p{L}\p{N}]*(?:(?:the|number|no\.?|nr\.?)\s+)*(?:2|second|two|zweite[sn]?|segundo|deuxième|第二个?)(?:\s+one)?(?:\s*,?\s*(?:please|bitte))?[^\p{L}\p{N}]*$/iu,
  /^[^\p{L}\p{N}]*(?:(?:the|number|no\.?|nr\.?)\s+)*(?:3|third|three|dritte[sn]?|tercero?|troisième|第三个?)(?:\s+one)?(?:\s*,?\s*(?:please|bitte))?[^\p{L}\p{N}]*$/iu,
]

/** The answer to what was asked back. Anything else is a message like any other, and the question stays open for a while. */
export async function rebindPending100(chat: Chat, text: string): Promise<DocumentPlan | null> {
  const { filename, at, candidates } = chat.pendingOp100!
  const done = (content: Content) => {
    chat.pendingOp100 = null
    return planFor(filename, content)
  }
  if (Date.now() - at > lifeMs) {
    chat.pendingOp100 = null
    return null
  }
  if (text.trim().length >= least.paste) return done({ text, isMarkdown: looksLikeMarkdown(text) })
  const said = text.toLowerCase()
  const place = picks.findIndex((pick) => pick.test(text))
  const chosen = candidates?.[place] ?? candidates?.findLast(({ label }) => said.includes(cut(label.toLowerCase(), 14)))
  const entry =
    chosen &&
    buildDocIndex100(chat, placeOfOrder(chat)).find(
      ({ kind, msgIndex }) => kind === chosen.kind && msgIndex === chosen.msgIndex,
    )
  return entry ? done(await entry.read()) : null
}
