import { askOnce74 } from '#chats/ask-once'
import { withoutPasted } from '#chats/others-words'
import { postAssistant20 } from '#chats/post'
import { chatMarkdown159 } from '#chats/sharing/export'
import { guard } from '#core/guard'
import { late } from '#core/late'
import type { Chat, Message } from '#core/records'
import { save } from '#core/storage'
import { wholeChat } from '#core/whole-chats'
import { notMade } from '#documents/faults'
import { makePaper, nameByText, nameFor, paperKinds } from '#documents/make-document'
import { makePdf } from '#documents/make-pdf'
import type { PaperKind } from '#documents/office/of-answer'
import { beginsWithThis, isOfThis, namesContent, paperIn, writesAnew } from '#documents/ordered-document'
import { verifyPdf100 } from '#documents/pdf/check'
import type { Attachment } from '#files/attachment'
import { waysToAnswer } from '#files/changes/ways-to-answer'
import { withFilePicked } from '#files/changes/which-file'
import { asMarkdown, type Content, contentOf, notesOfAll } from '#files/changes/whole-text'
import { filesNamed } from '#files/files-named'
import { type FileMade, workOnFiles } from '#files/join-shrink-pack'
import { nameAsked } from '#files/name-and-size-asked'
import { filesSays } from '#files/says'
import { hangOn } from '#files/show-made-file'
import { askAfterTalk } from '#models/small-calls'
import { photosMeant } from '#photos/photos-meant'
import { yesOrNo } from '#rules/answers/yes-or-no'
import { addressesSaid } from '#rules/asks/address-said'
import { normalizeUrl } from '#rules/pages/urls'
import { safeFilename } from '#rules/safety/paths'
import type { Asked } from '#talk/given-to-branches'
import type { Dispatch } from '#talk/turn-record'
import { isToCome, textGiven } from '#understand/document-in-message'
import { leastPage, looksLikeMarkdown, resolveDoc100, type TextThere } from '#understand/texts-there'
import { mayOpenGiven, saysOnly } from '#wishes/answers'
import { saying } from '#wishes/patterns'
import { pointsBack } from '#wishes/pointing'
import { says } from '#wishes/said'
import type { Order } from '#wishes/wish'

type Wanted = Pick<Asked, 'chat' | 'text' | 'files' | 'generation'> & Partial<Pick<Asked, 'understanding'>>

export interface MadePaper extends FileMade {
  /** Kept with it, so that it can be changed by talking. */
  bareText?: string
  /** Further files, where each is wanted by itself. */
  others?: readonly MadePaper[]
}

/** A file of what is there is made at once, and no model takes part. All else has yet to be written. */
export async function tendPaper(given: Asked): Promise<Dispatch> {
  const asked = await withFilePicked(given)
  if (!asked) return { handled: true }
  const { chat, text, understanding } = asked
  const kind = understanding.office ?? paperIn(text) ?? 'word'
  const made = await paperOfThis(asked, kind)
  if (!made) {
    chat.pendingOp100 = null
    return { ...(await pageNamed(asked)), handled: false, makes: kind }
  }
  await handOver(chat, made, waysToPaper(chat, made, kind))
  return { handled: true }
}

/** “Make a Word document of bakery.example” is about what stands there. An invoice may only be for them. */
async function pageNamed({ chat, text, generation }: Asked): Promise<Partial<Dispatch>> {
  const sent = chat.messages.findLast(({ role }) => role === 'user')
  const own = sent ? withoutPasted(sent) : text
  const [address] = namesContent(text) ? [] : addressesSaid(own)
  if (!address || !mayOpenGiven(address, own)) return {}
  const { signal } = generation.controller
  return (await late.readUrlDeterministic20?.(chat, normalizeUrl(address), text, { signal })) ?? {}
}

/** "Merge them", "This is too big to email" */
export async function tendFiles(given: Asked): Promise<Dispatch> {
  const asked = await withFilePicked(given)
  if (!asked) return { handled: true }
  const { chat, understanding } = asked
  const { fileWork = {} } = understanding
  const made = await workOnFiles(asked, fileWork)
  const order = (files: string): Order => ({ intent: 'file_work', fileWork: { ...fileWork, files } })
  await handOver(chat, made, waysToAnswer(chat, made.among, order))
  return { handled: true }
}

/** Each file has a message of its own. */
export async function handOver(chat: Chat, made: MadePaper, more: Partial<Message> = {}): Promise<void> {
  const { content, file, bareText, others = [] } = made
  // The user has gone on to something else.
  if (!content) return
  const message = await postAssistant20(chat, content, { ...(bareText && { bareText }), ...more })
  if (file) await hangOn(message, chat, file.blob, file.name)
  save(chat)
  for (const one of others) await handOver(chat, one)
}

/** Below the question which of several files is to become a paper. */
export const waysToPaper = (chat: Chat, { among }: MadePaper, office: PaperKind): Partial<Message> =>
  waysToAnswer(chat, among, () => ({ intent: 'office_file', office, isAsItStands: true }))

/** Null where something is to be written anew. */
export async function paperOfThis(wanted: Wanted, kind: PaperKind): Promise<MadePaper | null> {
  const { chat, text, generation } = wanted
  if (wanted.files.length === 0 && textGiven(chat, text) === null && isToCome(text)) {
    const filename = namedFor(text, kind)
    chat.pendingOp100 = { filename, at: Date.now() }
    return { content: filesSays(chat)('toCome', { name: filename }) }
  }
  // Slides hold the points of a text, never all of it.
  if (kind === 'slides' || !(await isAsItStands(wanted))) return null
  const there = textGiven(chat, text) === null ? filesTogether(wanted) : []
  const { files: named, unclear } = filesNamed(there, text)
  if (unclear) {
    const among = unclear.map(({ name }) => name)
    return { content: filesSays(chat)('work.which', { names: among }), among }
  }
  const files = named.length > 0 ? named : there
  if (files.length < 2 || files.length > mostApart || isOfOne(text) || files.every(isPicture))
    return paperOf({ ...wanted, files: [...files] }, kind)
  const made: MadePaper[] = []
  for (const file of files) {
    if (generation.stopped) break
    made.push((await paperOf({ ...wanted, files: [file] }, kind)) ?? { content: filesSays(chat)('noFile') })
  }
  const [first, ...others] = made
  return first ? { ...first, others } : null
}

/** Each has a message of its own. */
const mostApart = 6

const isPicture = ({ type = '' }: Attachment) => type.startsWith('image/')

/** "A PDF of these", "in one file". "Both as PDF" wants two. */
const isOfOne = (text: string) => says(text, 'join') || oneFile.test(text)
const oneFile = saying('oneFile')

/** What came with the message, or else those that came together and are meant by "both" now. */
function filesTogether({ chat, text, files }: Wanted): readonly Attachment[] {
  if (files.length > 0) return files
  const texts = resolveDoc100(chat, text)
  const [first] = texts
  const areSent = texts.length > 1 && texts.every((one) => one.isSent && one.msgIndex === first!.msgIndex)
  const sent = areSent ? (chat.messages[first!.msgIndex]?.files ?? []) : []
  return sent.filter(({ name }) => texts.some(({ label }) => label === name)) as Attachment[]
}

async function paperOf(wanted: Wanted, kind: PaperKind): Promise<MadePaper | null> {
  const { chat, text, files, generation } = wanted
  const plan = await buildTurnPlan100(chat, text, files, kind)
  if (!plan || generation.stopped) return null
  if ('clarifyText' in plan) return { content: plan.clarifyText }
  return 'whole' in plan ? workOnFiles(wanted, { way: 'join' }, 1) : make(plan, kind, chat)
}

const patience = 30_000

/** Whether the file is to hold what is there, word for word. Where neither words nor the order tell, a model does. */
async function isAsItStands({ text, chat, files, generation, understanding }: Wanted): Promise<boolean> {
  if ((isOfThis(text) && !namesContent(text)) || textGiven(chat, text) !== null) return true
  if (writesAnew(text)) return false
  const { isAsItStands: isSaid, what_user_wants: what = '' } = understanding ?? {}
  if (isSaid !== undefined || pointsBack(what)) return isSaid ?? true
  const [there] = files.length > 0 ? files.map(({ name }) => `“${name}”`) : resolveDoc100(chat, text).map(called)
  if (!there) return false
  const question = `The user has written: “${text}”\n[Is the file to hold all of ${there} just as it stands, with nothing left out, added or rewritten? Answer yes or no.]`
  const ask = () => askAfterTalk(chat, question, 'Answer with one word.', patience, generation.controller.signal)
  return yesOrNo(await guard('Asking a model what a file is to hold', ask, '')) ?? beginsWithThis(text)
}

const called = ({ kind, label }: TextThere) => (kind === 'assistant' ? `your answer “${label}”` : `“${label}”`)

const calledBy = (text: string): string => nameFor(text) || nameByText(text)

/** As the user has asked, or else as its text is called. */
function namedFor(text: string, kind: PaperKind, name: string = ''): string {
  const { ending } = paperKinds[kind]
  const bare = (nameAsked(text, ending) || name).replace(/\.[^./]{1,5}$/, '')
  return `${bare ? safeFilename(bare) : 'Vexora-Document'}.${ending}`
}

/** Which text becomes the file, that files go into it as they are, or what is said where there is none. */
export type DocumentPlan = (Content & { filename: string }) | { whole: true } | { clarifyText: string }

const longest = 500_000

/** What "this" means in “this as a PDF”. Asks the user where it may mean several texts. Null where it can't become such a file. */
export async function buildTurnPlan100(
  chat: Chat,
  text: string,
  files: readonly Attachment[],
  kind: PaperKind = 'pdf',
): Promise<DocumentPlan | null> {
  const named = (name: string) => namedFor(text, kind, name)
  const given = textGiven(chat, text)
  const waiting = chat.pendingOp100 ?? null
  chat.pendingOp100 = null
  if (given) {
    const content = { text: given, isMarkdown: looksLikeMarkdown(given) }
    const isNamed = nameAsked(text, paperKinds[kind].ending)
    return planFor(chat, kind, content, (!isNamed && waiting?.filename) || named(calledBy(given)))
  }
  if (files.length === 0 && kind !== 'sheet' && isOfTalk(text)) {
    const { title, messages } = (await wholeChat(chat.id)) ?? chat
    const ends = messages.findLastIndex(({ role }) => role === 'user')
    const before = messages.slice(0, ends)
    const content = { text: chatMarkdown159({ ...chat, messages: before }), isMarkdown: true }
    if (before.length > 0) return planFor(chat, kind, content, named(title ?? ''))
  }
  return files.length > 0 ? ofFiles(chat, files, kind, named) : ofTextsThere(chat, text, kind, named, waiting)
}

function planFor(chat: Chat, kind: PaperKind, content: Content, filename: string): DocumentPlan | null {
  if (kind === 'sheet' && !/^\|.*\|/m.test(content.text)) return null
  return content.text.length > longest
    ? { clarifyText: filesSays(chat)('paper.tooLong', { length: content.text.length }) }
    : { ...content, filename }
}

const isOfKind = (name: string, kind: PaperKind) => name.toLowerCase().endsWith(`.${paperKinds[kind].ending}`)

async function ofFiles(
  chat: Chat,
  files: readonly Attachment[],
  kind: PaperKind,
  named: (name: string) => string,
): Promise<DocumentPlan | null> {
  const [first] = files
  if (files.length === 1 && isOfKind(first!.name, kind)) return { whole: true }
  if (kind === 'pdf' && (files.length > 1 || files.every(isPicture))) return { whole: true }
  const contents = await Promise.all(files.map(contentOf))
  const [only, ...others] = contents
  const text = contents.map(asMarkdown).join('\n\n')
  const content =
    others.length > 0
      ? {
          text,
          isMarkdown: true,
          isRemade: true,
          isRead: contents.some((one) => one.isRead),
          notes: notesOfAll(contents),
        }
      : only!
  return content.text.trim() ? planFor(chat, kind, content, named(first!.name)) : null
}

/** `waiting`: the file for which the user was asked to give a text. */
async function ofTextsThere(
  chat: Chat,
  text: string,
  kind: PaperKind,
  named: (name: string) => string,
  waiting: { filename: string } | null,
): Promise<DocumentPlan | null> {
  const words = filesSays(chat)
  // The app's own question for a text is none.
  const questions = waiting
    ? [words('noText', { name: waiting.filename }), words('toCome', { name: waiting.filename })]
    : []
  const texts = resolveDoc100(chat, text).filter(
    ({ label }) => !questions.some((question) => question.startsWith(label)),
  )
  const [first] = texts
  // They came with one message.
  const areTogether = texts.length > 1 && texts.every((one) => one.isSent && one.msgIndex === first!.msgIndex)
  if (areTogether && kind === 'pdf') return { whole: true }
  const isOpen = texts.length > 1 && !areTogether && kind === 'pdf'
  const meant = isOpen ? await chosen(chat, texts.slice(-mostOffered), named('')) : texts.at(-1)
  // "Make a PDF of them", behind photos and a line about them
  const isOfPhotos = kind === 'pdf' && photosMeant(chat, []).isAtHand && (meant?.length ?? 0) < leastPage
  if (isOfPhotos || (meant?.isSent && isOfKind(meant.label, kind))) return { whole: true }
  if (meant) {
    const content = await meant.read()
    return planFor(chat, kind, content, named(meant.kind === 'attachment' ? meant.label : calledBy(content.text)))
  }
  if (kind !== 'pdf') return null
  if (texts.length > 0) return { clarifyText: '' }
  chat.pendingOp100 = { filename: named(''), at: Date.now() }
  return { clarifyText: words('noText', { name: named('') }) }
}

/** "Can I get this chat as a PDF?" wants all of it, and "the story of this chat" one text. */
const isOfTalk = (text: string): boolean => {
  const order = text.replace(/[?？]\s*$/, '')
  // "Save this" is one saying, which leaves a mere "chat".
  return [order, order.replace(/^\S+\s+/, '')].some((one) => says(one, 'talk') && saysOnly(one, ...ofTalk))
}
const ofTalk = [
  ...['talk', 'office', 'little', 'within', 'becomes', 'asks', 'own'],
  ...['make', 'keep', 'backup', 'store', 'convert', 'turn', 'put', 'fetch'],
] as const

const mostOffered = 3

/** Undefined where the user has gone on to something else. */
async function chosen(chat: Chat, texts: readonly TextThere[], filename: string): Promise<TextThere | undefined> {
  const list = texts.map(({ label, length }, place) => `${place + 1}. ${label} (${length} chars)`).join('\n')
  const buttons = texts.map(({ label }, place) => ({ id: `${place + 1}`, label }))
  const choice = await askOnce74(chat, {
    kind: 'which-text',
    text: filesSays(chat)('which', { name: filename, list }),
    buttons,
  })
  return texts[Number(choice) - 1]
}

/** In characters. A shorter text is kept with its file, so that it can be changed by talking. */
const longestKept = 100_000

async function make(plan: Content & { filename: string }, kind: PaperKind, chat: Chat): Promise<MadePaper> {
  const { text, isMarkdown, isRemade, isRead, filename } = plan
  const words = filesSays(chat)
  const isLaidOut = isMarkdown || kind !== 'pdf'
  const made = isLaidOut
    ? await makePaper(kind, asMarkdown(plan), filename, chat, { isOurs: false })
    : await makePdf(filename.replace(/\.pdf$/i, ''), text)
  if (!made) return { content: words('noFile') }
  if ('error' in made) return { content: notMade(chat, kind, made.fault) }
  const { shown = text, left = [] } = 'shown' in made ? made : {}
  const notes = [
    words('here', { name: filename }),
    isRemade && words('remade'),
    ...notesOfAll([plan]).map((note) => words(note)),
    left.length > 0 && words('faults.formulas', { at: left.map(({ name }) => name) }),
  ]
  const here = notes.filter(Boolean).join(' ')
  const file = { blob: made.blob, name: filename }
  const kept = isLaidOut && text.length < longestKept ? { bareText: text } : {}
  if (kind !== 'pdf') return { content: here, file, ...kept }
  const check = await verifyPdf100({ blob: made.blob, filename }, shown, filename, isMarkdown)
  const isUnread = check.percent === undefined
  if (!check.ok)
    return { content: isUnread ? words('noFile') : words('notMade', { kind: 'pdf', why: words('mismatch') }) }
  const { percent = 0 } = check
  const compared = isRead ? words('carried', { percent }) : words('verified', { percent })
  const told = isUnread ? words('unread') : compared
  return {
    content: `${here}\n\n${told}`,
    file,
    ...kept,
  }
}
