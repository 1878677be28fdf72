/*
 * Builds the text about files that goes to the model with a question and leaves it in
 * turn.fileContext. Files of the current message come first, and only if they yield nothing are
 * earlier user messages searched, which turn.filesFromBefore records. Both ways get the same room,
 * measured for the pinned or picked model, and entriesOf deals it out among the files. The turn
 * goes on whatever was found.
 */
import { guard } from '#core/guard'
import type { Chat, Message } from '#core/records'
import { type Attachment, type FileNote, vxFileRead20 } from '#files/attachment'
import {
  type KnownFile,
  nameForModel,
  untrustedText20,
  vxUserAttachmentBlock20,
  vxUserAttachmentEntry20,
} from '#files/for-model'
import { pinnedModel76 } from '#models/catalogue'
import { pickedModel76 } from '#models/picked-model'
import { roomForFiles } from '#models/talk-room'
import { sharesOf } from '#rules/shares'
import type { AnsweringTurn, Outcome } from '#turn/context'

/** What the model is told of files: of those that came with the message, else of those that the question may be about. */
export async function fileContext(turn: AnsweringTurn): Promise<Outcome> {
  const { chat, text, readable } = turn
  const room = roomForFiles(pinnedModel76() || pickedModel76(chat))
  const now = await guard('Telling a model of the files', () => attachedNow(readable, text, room), '')
  // A mark that gives no more than a file's name also fills now, so a new file without content
  // still keeps earlier files out.
  const before = now ? '' : await guard('Looking for earlier files', () => attachedBefore(chat, text, room), '')
  turn.filesFromBefore = before !== ''
  turn.fileContext = vxUserAttachmentBlock20(now || before) + unreadNote(readable)
  return 'next'
}

async function attachedNow(files: readonly Attachment[], question: string, room: number): Promise<string> {
  const entries = await entriesOf(files.filter(isTold), question, room)
  // Marks follow the entries, so the order may differ from that in which the files were attached.
  const marks = files.filter((file) => !isTold(file)).map(markOf)
  return [...entries, ...marks].join('\n\n')
}

/** There is something to say of it beyond its name. A message that runs again has only the ids of its texts. */
function isTold({ zipText, text, attachmentId20, status }: Attachment): boolean {
  return Boolean(zipText || text || attachmentId20) || status === 'unreadable'
}

/** The room is for all of them together: what a short file leaves, a longer one gets. */
async function entriesOf(files: readonly KnownFile[], question: string, room: number): Promise<string[]> {
  const shares = sharesOf(files.map(lengthOf), room)
  // Shares belong to files by position, so empty entries may be dropped only after this.
  const entries = await Promise.all(files.map((file, place) => vxUserAttachmentEntry20(file, question, shares[place])))
  return entries.filter(Boolean)
}

function lengthOf(file: KnownFile): number {
  const inline = ('zipText' in file && file.zipText) || file.text || ''
  // Where the text itself is not at hand, its recorded length stands in, so that the file still
  // asks for a share. With neither, the length is 0.
  return inline.length || file.contentLength20 || 0
}

const unseen = 'nothing here can look at it: say so when you are asked about it, and never guess what it shows'

function markOf(file: Attachment): string {
  const name = nameForModel(file.name)
  // Frames are checked before dataUrl, so a file that has both is called a video.
  if (file.videoFrames?.length) return `[Attached video: ${name} — ${unseen}]`
  if (file.dataUrl) return `[Attached image: ${name} — ${unseen}]`
  if (!file.pdfFailed) return `[Attached: ${name} — only its name is known. Never guess its contents]`
  // pdfFailed is also set for files that are no PDF, so the ending decides what the model is told.
  const kind = /\.docx$/i.test(file.name) ? 'Word document' : 'PDF'
  return `[Attached ${kind}: ${name} — its text could not be extracted. Never guess its contents]`
}

/** The message that the question names a file of comes first, then the newest. */
async function attachedBefore(chat: Chat, question: string, room: number): Promise<string> {
  const asked = question.toLowerCase()
  // filter makes a new array, so reverse leaves the order of the chat itself alone.
  const messages = chat.messages.filter(({ role }) => role === 'user').reverse()
  const isNamed = ({ name }: FileNote) => {
    // Compares the bare name: "src/app.ts" is found in "What does app.ts do?". Names of one or two
    // characters are left out, since they turn up inside ordinary words.
    const base = name.slice(name.lastIndexOf('/') + 1).toLowerCase()
    return base.length > 2 && asked.includes(base)
  }
  const named = messages.find(({ fileManifest20 }) => fileManifest20?.some(isNamed))
  // The first message that yields text ends the search, so files of two messages are never mixed.
  for (const message of named ? [named, ...messages.filter((one) => one !== named)] : messages) {
    const found = await filesOf(message, question, room)
    if (found) return found
  }
  return ''
}

/**
 * fileText serves only when the notes yield no entry, and it is framed as untrusted text like
 * other file contents.
 */
async function filesOf({ fileManifest20: notes = [], fileText }: Message, question: string, room: number) {
  const entries = await entriesOf(notes, question, room)
  if (entries.length > 0) return entries.join('\n\n')
  return fileText?.trim() ? `[File attached earlier in this chat]\n${untrustedText20(fileText, 'file')}` : ''
}

const kinds: [ending: RegExp, name: string][] = [
  [/\.docx$/i, 'Word document'],
  [/\.(?:xlsx?|ods)$/i, 'spreadsheet'],
  [/\.pptx?$/i, 'presentation'],
  [/\.(?:txt|md|log|csv|json)$/i, 'text file'],
]

/** Outside the frame of the files, since these are our words. */
function unreadNote(files: readonly Attachment[]): string {
  // Speaks up only when all files failed: a single one that was read, or that did not fail,
  // silences the note.
  if (files.length === 0 || files.some((file) => !file.pdfFailed || vxFileRead20(file))) return ''
  // Two .docx files give "Word document", a .docx with an .xlsx gives "file", and an ending not
  // listed counts as PDF.
  const found = new Set(files.map(({ name }) => kinds.find(([ending]) => ending.test(name))?.[1] ?? 'PDF'))
  const kind = found.size === 1 ? [...found][0] : 'file'
  const names = files.map(({ name }) => nameForModel(name)).join(', ')
  return `\n[System note: the attached ${kind} (${names}) could not be read, because its text could not be extracted. Do not guess its contents. Answer the question from what you can, and say plainly that the file could not be read.]\n`
}
