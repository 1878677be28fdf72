import { answeredNow } from '#chats/message'
import { toHandOn } from '#chats/messages/answer-text'
import type { Chat, Message } from '#core/records'
import { madeIn } from '#files/changes/file-meant'
import { type Content, contentOf } from '#files/changes/whole-text'
import { filesNamed } from '#files/files-named'
import { isNamedIn } from '#files/name-and-size-asked'
import { docLabel100, extractDocSegment100 } from '#understand/document-in-message'
import { placeOfTold } from '#understand/told-before'
import { is, said } from '#wishes/said'

/** A text in the chat that a file can be made of. */
export interface TextThere {
  kind: 'attachment' | 'prev-user' | 'assistant'
  msgIndex: number
  label: string
  length: number
  /** The user has sent it, and nobody has changed it since. */
  isSent?: true
  read(): Promise<Content>
}

const least = { file: 40, paste: 1000, answer: 1000, lastAnswer: 20 }
/** In characters. A shorter answer is a line about something, and hardly what is wanted on paper. */
export const leastPage = 300

/** The one text that "this" means, or all that may be meant. */
export function resolveDoc100(chat: Chat, text: string): TextThere[] {
  const now = chat.messages.lastIndexOf(answeredNow(chat)!)
  const told = placeOfTold(chat.messages.slice(0, Math.max(0, now)))
  const index = buildDocIndex100(chat, now, told)
  const files = index.filter(({ kind }) => kind === 'attachment')
  const named = files.findLast(({ label }) => isNamedIn(text, label))
  if (named) return [named]
  const together = files.filter(({ msgIndex, isSent }) => isSent && msgIndex === now - 2)
  const { files: called, unclear } = filesNamed(together.length > 1 ? together.map(asFile) : [], text)
  if (unclear ?? called[0]) return (unclear ?? called).map(({ there }) => there)
  const latest = index.find(({ msgIndex }) => msgIndex === now - 1) ?? index.find(({ msgIndex }) => msgIndex === told)
  // What the question before came with: "Convert the file" means that, and not the answer about it.
  const asked = files.filter(({ msgIndex }) => msgIndex === now - 2)
  const isOfFile = asked.length > 0 && said(text).pieces.some((piece) => is(piece, 'drive') && !is(piece, 'office'))
  const others = index.filter(({ kind }) => kind !== 'assistant')
  const isLine = latest?.kind === 'assistant' && latest.length < leastPage && others.length > 0
  if (latest && !isLine && !isOfFile) return [latest]
  return [asked, others, index].find(({ length }) => length > 0) ?? []
}

const asFile = (there: TextThere) => ({ name: there.label, there })

/** All texts of the chat that are worth a file, before the message that asks. Below that stands only what is being made anew. */
export function buildDocIndex100({ messages }: Chat, place: number, told: number = place - 1): TextThere[] {
  const found = messages.slice(0, Math.max(0, place)).flatMap((message, msgIndex) => {
    if (message.hidden71 || message.failure) return []
    return message.role === 'user' ? ofUser(message, msgIndex, told) : ofAssistant(message, msgIndex, told)
  })
  // A file that came back changed, or in another form, is one document: the latest counts.
  const stem = ({ label }: TextThere) => label.replace(/\.\w+$/, '')
  const isFormer = (one: TextThere, later: TextThere) =>
    one.kind === 'attachment' && later.kind === 'attachment' && stem(one) === stem(later)
  return found.filter((one, place) => !found.slice(place + 1).some((later) => isFormer(one, later)))
}

type StoredFile = { name: string; attachmentId20?: string | null; contentLength20?: number }

function ofFile({ name, attachmentId20: id, contentLength20: length = 0 }: StoredFile, msgIndex: number): TextThere[] {
  if (!id || length < least.file) return []
  return [{ kind: 'attachment', msgIndex, label: name, length, read: () => contentOf({ name, attachmentId20: id }) }]
}

function ofUser(message: Message, msgIndex: number, told: number): TextThere[] {
  const sent = (message.files ?? []).flatMap((file) => ofFile(file, msgIndex))
  const files = sent.map((file) => ({ ...file, isSent: true as const }))
  const text = (message.content ?? '').trim()
  if (text.length < least.paste && msgIndex !== told) return files
  return [...files, ofText('prev-user', msgIndex, extractDocSegment100(text)?.content ?? text, 'Pasted text')]
}

/** The latest answer counts however short it is: "make a PDF of this" mostly means just that. */
function ofAssistant(message: Message, msgIndex: number, told: number): TextThere[] {
  const { changedFile, bareText } = message
  const { name, manuscript } = madeIn(message) ?? {}
  const ofThis = (text: string, label: string): TextThere => ({
    ...ofText('assistant', msgIndex, text, label),
    read: async () => ({ text: toHandOn(message, text), isMarkdown: true }),
  })
  // A workbook is read as what its formulas come to.
  if (name && manuscript && !/\.xlsx$/i.test(name)) {
    return [{ ...ofThis(manuscript, name), kind: 'attachment', label: name }]
  }
  if (changedFile) return ofFile(changedFile, msgIndex)
  const text = (bareText ?? message.content ?? '').trim()
  const isWorthIt = text.length >= (msgIndex === told ? least.lastAnswer : least.answer)
  if (message.buildDone || (message.pdfName && !bareText) || !isWorthIt) return []
  return [ofThis(text, 'Assistant report')]
}

function ofText(kind: TextThere['kind'], msgIndex: number, text: string, label: string): TextThere {
  const read = async () => ({ text, isMarkdown: looksLikeMarkdown(text) })
  return { kind, msgIndex, label: docLabel100(text.replace(/^#+ /, ''), label), length: text.length, read }
}

export const looksLikeMarkdown = (text: string): boolean =>
  /^#{1,4} \S|^\|.+\|\n\|[\s:|-]+\||\*\*\S[^*\n]*\*\*/m.test(text)
