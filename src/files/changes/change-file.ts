import { holdsOthersWords } from '#chats/others-words'
import { postAssistant20 } from '#chats/post'
import type { Generation } from '#core/generation'
import { failureLog, guard, isStop } from '#core/guard'
import type { Chat, Message } from '#core/records'
import { state } from '#core/state'
import { notMade } from '#documents/faults'
import { asRead, makePaper, paperKindOf, paperKinds, picturesNote, shownFor } from '#documents/make-document'
import { writePdf } from '#documents/make-pdf'
import { editedWithFormulas } from '#documents/office/rows-of-text'
import { isHandedOver, reopenArchive, type ZipStep } from '#files/archives/change-zip'
import type { Attachment, FileNote } from '#files/attachment'
import { trackBlob } from '#files/blobs'
import { changeProject } from '#files/changes/archived-project'
import { type EditOrder, editCells, fileEditModel51, needsMore, type ShownLines } from '#files/changes/ask-model'
import { dataChanged } from '#files/changes/data-changed'
import {
  type Candidate,
  type FileKind51,
  fileEditCandidates51,
  fileEditKind51,
  fileEditResolve51,
} from '#files/changes/file-meant'
import { applyEdits, type LineEdit } from '#files/changes/line-edits'
import { newNameFor } from '#files/changes/new-name'
import { Refusal, unchanged } from '#files/changes/refusal'
import { passedOn, type Report, reportOf, reportOfTable, unseenToo } from '#files/changes/tell-changes'
import { waysToAnswer } from '#files/changes/ways-to-answer'
import { atDesk } from '#files/desk/call'
import { asFile, mimeForName } from '#files/downloads'
import { untrustedText20 } from '#files/for-model'
import { keptInChange, toldOf } from '#files/loads-from-whom'
import { withHarmlessCells } from '#files/office/harmless-formula'
import { changePages } from '#files/pdf/change-pdf'
import { encodingOf, textIn } from '#files/read-text'
import { encodedIn } from '#files/readers/old-encodings'
import { type FilesSays, filesSays } from '#files/says'
import { fileStore20 } from '#files/store'
import { fileToStoredItem } from '#files/stored-item'
import { cellsOfCsv } from '#files/tables/csv'
import { literal } from '#rules/language/literal'
import { endingOf, nameInPrompt } from '#rules/safety/paths'
import { cut, oneLine, shorten, withoutMarks } from '#rules/text'

/** In characters. A longer text would take minutes to compare with what has become of it. */
const longest = 5_000_000

interface Made {
  blob: Blob
  name: string
  line: string
  /** The text that it was made of. */
  bareText?: string
  /** Of a changed archive. */
  zipStep?: ZipStep
  /** Of one that was taken back. */
  afterChanges?: number
  /** Further files, where one was parted. */
  others?: Made[]
}

/** What is told while a file is changed. */
export const worksIn = (chat: Chat): string => filesSays(chat)('edit.works')

/** "Change the second column": the file comes back whole, with everything else as it was. Every outcome is a message. */
export async function handleFileEdit51(
  chat: Chat,
  text: string,
  files: readonly Attachment[],
  generation: Generation | null = null,
): Promise<true> {
  const chosen = filesSays.heard(text.trim(), 'edit.meant')?.name as string | undefined
  const asked = chosen ? askedBefore(chat) : undefined
  const request = asked?.content || text
  const found = fileEditResolve51(chat, request, files, chosen)
  if ('error' in found || 'ask' in found) {
    if ('error' in found) await postAssistant20(chat, found.error)
    else
      await postAssistant20(
        chat,
        found.ask,
        waysToAnswer(chat, found.among, () => ({ intent: 'file_edit' })),
      )
    return true
  }
  const { target, kind, others: named } = found
  // What came along with it may be what it is to be filled with.
  const along = new Set(asked?.files?.map(({ name }) => name))
  const isAlong = (one: Candidate) => along.has(target.name) && along.has(one.name) && one.name !== target.name
  const others = named.length > 0 ? named : fileEditCandidates51(chat, files).filter(isAlong)
  const order: EditOrder = { chat, request, name: target.name, generation }
  try {
    order.beside = await saidIn(others)
    const isCells = kind === 'xlsx' && target.attachmentId && !needsMore.test(request)
    const way = target.manuscript && !isCells ? changeManuscript : ways[kind]
    const made = (await renamed(target, order)) ?? (await way(target, order))
    const sites = await atDesk('sentOnOpening', [made.blob], stopOf(order))
    if (sites) made.line += `\n\n${filesSays(chat)('edit.sendsOn', { sites: sites.join(', ') })}`
    const { others: more = [], ...first } = made
    const isOwn = isOwnFile(chat, target) && !order.beside && !holdsOthersWords(chat)
    // Under another name it is one more.
    const fromOf = ({ name }: Made) => (name === target.name ? target.attachmentId : '')
    if (!generation?.stopped) for (const one of [first, ...more]) await fileEditDeliver51(chat, one, isOwn, fromOf(one))
  } catch (error) {
    if (isStop(error) && generation?.stopped) return true
    if (!(error instanceof Refusal)) failureLog.report('Changing a file', error)
    await postAssistant20(chat, error instanceof Refusal ? error.message : filesSays(chat)('edit.failed'))
  }
  return true
}

const isOwnFile = ({ messages }: Chat, { attachmentId }: Candidate): boolean =>
  messages.some(({ changedFile }) => changedFile?.isOwn && changedFile.attachmentId20 === attachmentId)

/** The same file under another name: no model could do that. */
async function renamed(target: Candidate, { chat, request }: EditOrder): Promise<Made | null> {
  const name = newNameFor(request, target.name)
  if (!name) return null
  const blob = await wholeFile(target)
  if (!blob) throw unreadable(chat, target.name)
  return { blob, name, line: filesSays(chat)('here', { name }) }
}

/** What was asked for before that question. */
function askedBefore({ messages }: Chat): Message | undefined {
  const question = messages.findLastIndex(({ options104 }) => options104)
  return messages.slice(0, Math.max(0, question)).findLast(({ role }) => role === 'user')
}

const mostBeside = 8000

/** "Add the total of a.csv to b.txt": a model that hasn't seen the one would make up what it writes into the other. */
async function saidIn(others: readonly Candidate[]): Promise<string> {
  const texts = await Promise.all(others.map(storedText))
  const room = Math.floor(mostBeside / Math.max(1, others.length))
  return texts
    .map((text, place) => {
      const { name } = others[place]!
      return `The user also names the file "${nameInPrompt(name)}", which is not to be changed. It says:\n${untrustedText20(cut(text, room), name)}`
    })
    .join('\n\n')
}

declare module '#core/records' {
  interface Message {
    /** The file that this message hands over. From here on it is the one that is asked about and changed further. */
    changedFile?: FileNote
  }
}

/** Shows the file as a card that can be saved, also after a reload. */
export async function fileEditDeliver51(
  chat: Chat,
  { blob, name, line, ...more }: Made,
  isOwn: boolean = false,
  changedFrom: string = '',
): Promise<Message> {
  const kept = await guard('Storing a changed file', () => keepMade(blob, name), undefined)
  const changedFile = kept && { ...kept, ...(isOwn && { isOwn: true as const }), ...(changedFrom && { changedFrom }) }
  const fileBlobUrl = trackBlob(URL.createObjectURL(blob), blob)
  const fields = { fileBlobUrl, fileName: name, fileSize: blob.size, changedFile, ...more }
  const message = await postAssistant20(chat, line, fields)
  isHandedOver(message)
  return message
}

export async function keepMade(blob: Blob, name: string): Promise<FileNote | undefined> {
  const item = await fileToStoredItem(asFile(blob, name), { isMade: true })
  const { attachmentId20: id, storageStatus20 = null, contentLength20 = 0 } = item
  if (!id) return undefined
  await fileStore20.keepFile(id, blob, storageStatus20 === 'stored')
  return {
    name,
    type: item.type ?? '',
    status: 'read',
    reason: null,
    truncated: false,
    attachmentId20: id,
    storageStatus20,
    contentLength20,
    readStatus20: item.readPartial20 ? 'partial' : 'complete',
    pageCount20: item.pageCount20 ?? 0,
    readPartial20: Boolean(item.readPartial20),
  }
}

function whole(
  order: EditOrder,
  { isRewritten, text }: Report,
  before: readonly string[] = [],
  after: readonly string[] = [],
): string {
  const told = filesSays(order.chat)('edited', { name: order.name, isNew: isRewritten })
  return [told, text, dataChanged(before, after, order)].filter(Boolean).join('\n\n')
}

const ways: Record<FileKind51, (target: Candidate, order: EditOrder) => Promise<Made>> = {
  docx: changeDocument,
  pptx: changeDocument,
  xlsx: changeTable,
  pdf: changePdf,
  text: changePlain,
  other: changePlain,
  async zip(target, order) {
    await reopenArchive(order.chat, target.zipKey)
    return changeProject(target, await originalOf(target), order)
  },
}

/** The file as it was attached. It is still there after a reload. */
async function originalOf({ file, attachmentId }: Pick<Candidate, 'file' | 'attachmentId'>): Promise<Blob | null> {
  return file ?? (attachmentId ? fileStore20.fileOf(attachmentId) : null)
}

/** Of a text, what was read is all that it says. */
export async function wholeFile(
  target: Pick<Candidate, 'name' | 'type' | 'text' | 'attachmentId' | 'file'>,
): Promise<Blob | null> {
  const { name, type } = target
  const text = fileEditKind51(name, type) === 'text' && (await storedText(target))
  return (await originalOf(target)) ?? (text ? new Blob([text], { type: mimeForName(name) }) : null)
}

async function storedText({ text, attachmentId }: Pick<Candidate, 'text' | 'attachmentId'>): Promise<string> {
  return text || (attachmentId && (await fileStore20.ensure(attachmentId))?.text) || ''
}

/** Stop also ends the work on a file that was made to take forever. */
const stopOf = ({ generation }: EditOrder) => ({ signal: generation?.controller.signal })

/** What can't be read is not read the second time either. */
const otherForms: [ending: RegExp, form: string][] = [
  [/\.(?:odt|doc|pages)$/i, '.docx'],
  [/\.(?:ods|xls|xlsb|numbers)$/i, '.xlsx'],
  [/\.(?:odp|ppt|key)$/i, '.pptx'],
]

function unreadable(chat: Chat, name: string): Refusal {
  const words = filesSays(chat)
  const form = otherForms.find(([ending]) => ending.test(name))?.[1]
  if (form) return new Refusal(words('edit.saveAs', { name, form }))
  return new Refusal(/\.pdf$/i.test(name) ? words('edit.noText', { name }) : words('edit.unreadable', { name }))
}

function checkLength({ chat, name }: EditOrder, { length }: string): void {
  if (length > longest) throw new Refusal(filesSays(chat)('edit.tooLong', { name, length }))
}

/** The new lines of a text, or the sentence that tells why there are none. */
async function changedLines(order: EditOrder, lines: readonly string[], shown?: ShownLines): Promise<string[]> {
  const edited = await fileEditModel51(order, lines, shown)
  if (!edited.ok) throw new Refusal(edited.error)
  const now = applyEdits(lines, edited.edits)
  if (now.join('\n') === lines.join('\n')) throw unchanged(order.chat, order.name)
  return now
}

/** What was made here is made anew of its changed text, so that sizes, charts and contents fit what is there now. */
async function changeManuscript({ name, manuscript = '' }: Candidate, order: EditOrder): Promise<Made> {
  const kind = paperKindOf(name)!
  const before = manuscript.split('\n')
  const shown = { text: await shownFor(kind, before), form: paperKinds[kind].form + picturesNote(order.chat) }
  const edited = await fileEditModel51(order, before, shown)
  if (!edited.ok) throw new Refusal(edited.error)
  const now = editedWithFormulas(before, edited.edits)
  if (now.join('\n') === manuscript) throw unchanged(order.chat, name)
  const made = await makePaper(kind, now.join('\n'), name, order.chat, stopOf(order))
  if ('error' in made) throw new Refusal(notMade(order.chat, kind, made.fault))
  const words = filesSays(order.chat)
  const was = await asRead(kind, manuscript, true, holdsOthersWords(order.chat))
  const seen = reportOf(linesRead(was.shown), linesRead(made.shown), words)
  const report = seen.text ? seen : reportOf(before, now, words)
  const left = made.left.length > 0 && words('gaps', { shown: made.left.map((cell) => cell.name) })
  return {
    blob: made.blob,
    name,
    line: [whole(order, report, before, now), left].filter(Boolean).join('\n\n'),
    bareText: made.text,
  }
}

/** As its reader sees them, with what tables work out: that changes along with an amount. */
const linesRead = (markdown: string): string[] =>
  withoutMarks(markdown)
    .split('\n')
    .map((line) =>
      /^\s*\|/.test(line)
        ? line
            .split('|')
            .flatMap((cell) => cell.trim() || [])
            .join(' · ')
        : line,
    )

/** Word and PowerPoint keep their look: only the words that differ are written anew. */
async function changeDocument(target: Candidate, order: EditOrder): Promise<Made> {
  const { name } = target
  const original = await originalOf(target)
  if (!original) throw unreadable(order.chat, name)
  const { shown, lines } = await atDesk('listParagraphs', [original], stopOf(order))
  if (lines.length === 0) throw unreadable(order.chat, name)
  checkLength(order, shown)
  const form = /\.docx$/i.test(name) ? noteRules : slideRules
  const edited = await fileEditModel51(order, lines, { text: shown, hasForm: true, form })
  if (!edited.ok) throw new Refusal(edited.error)
  const edits = edited.edits.filter(({ kind, line, text }) => kind !== 'set' || text.join('\n') !== lines[line - 1])
  if (edits.length === 0) throw unchanged(order.chat, name)
  const write = (seen: LineEdit[]) => atDesk('changeText', [original, seen, state.displayName176], stopOf(order))
  const words = filesSays(order.chat)
  const whole = await write(edits)
  const unseen = whole ? await unseenIn(whole, order) : ''
  const hidden = edits.filter(isHiddenIn(unseen))
  const left =
    hidden.length > 0 &&
    words('edit.unseen', { fields: hidden.flatMap(({ text }) => literal(shorten(text.join(' '), longestHidden))) })
  const seen = edits.filter((edit) => !hidden.includes(edit))
  if (left && seen.length === 0) throw new Refusal(left)
  const blob = left ? await write(seen) : whole
  const now = blob && (await atDesk('listParagraphs', [blob], stopOf(order))).lines
  const notes = seen.filter(({ kind }) => kind === 'note')
  const made = remade(order, blob, now && withNotes(reportOf(lines, now, words), notes, lines, words), lines, now ?? [])
  const more = [left, !left && unseenToo(order, unseen, words)]
  return { ...made, line: [made.line, ...more].filter(Boolean).join('\n\n') }
}
const longestHidden = 80

/** Words that nobody sees who opens the file. */
async function unseenIn(made: Blob, order: EditOrder): Promise<string> {
  const read = /\.docx$/i.test(order.name) ? 'readWord' : 'readSlides'
  return (await atDesk(read, [asFile(made, order.name)], stopOf(order))).unseen ?? ''
}

/** Whoever has made a form would read there what its user never sees. */
const isHiddenIn = (unseen: string) => (edit: LineEdit) =>
  edit.kind !== 'note' && edit.text.some((line) => /\p{L}{3}/u.test(line) && unseen.includes(oneLine(line)))

const rowRules = `A new row of a table is one new line for each of its cells, behind the last line of the row before it. To take a row out, take out all of its lines. Where a table has ended before line 12, new text behind the table is:
12<| new text`

const noteRules = `${rowRules}
Where the user wants comments, one in the margin of line 12 is:
12!| the comment`

const slideRules = `${rowRules}
Where slides are to follow each other in another way, name all of them by their numbers in the new order:
slides: 2, 1, 3
A new slide behind slide 3, with its title and its points, and slide 2 taken out:
slide 3+ = Title | first point | second point
slide 2-`

/** Comments change no word of a document, so they are told by themselves. */
function withNotes(report: Report, notes: readonly LineEdit[], lines: readonly string[], says: FilesSays): Report {
  if (notes.length === 0) return report
  const told = notes.map(({ line, text }) => `- *${shorten(lines[line - 1]!, 60)}*: ${text.join(' ')}`)
  return { ...report, text: [report.text, `${says('edit.margin')}\n${told.join('\n')}`].filter(Boolean).join('\n\n') }
}

async function changeTable(target: Candidate, order: EditOrder): Promise<Made> {
  const { name } = target
  const original = await originalOf(target)
  if (!original) throw unreadable(order.chat, name)
  // Many a bank calls a plain table so.
  if ((await original.slice(0, 2).text()) !== 'PK') return changePlain(target, order)
  const list = (file: Blob) => atDesk('listCells', [file], stopOf(order))
  const shown = await list(original)
  checkLength(order, shown)
  const edited = await editCells(order, shown)
  const words = filesSays(order.chat)
  if (!edited.ok) throw new Refusal(edited.error)
  const { made, left } = await atDesk('changeTable', [original, edited.edits], stopOf(order))
  const now = made ? await list(made) : ''
  const report = made && reportOfTable(shown, now, { ...edited.edits, left }, words)
  return remade(order, made, report, shown.split('\n'), now.split('\n'))
}

/** What is said of the change was read from the new file itself. */
function remade(
  order: EditOrder,
  blob: Blob | null,
  report: Report | null,
  before: readonly string[],
  after: readonly string[],
): Made {
  const { name } = order
  if (!blob || !report) throw new Refusal(filesSays(order.chat)('edit.notWritten', { name }))
  if (!report.text) throw unchanged(order.chat, name)
  return { blob, name, line: whole(order, report, before, after) }
}

/** What is read of these is not what stands in them. */
const onlyRead: [ending: RegExp, form: 'wordFile' | 'textFile'][] = [
  [/\.rtf$/i, 'wordFile'],
  [/\.eml$/i, 'textFile'],
]

async function changePlain(target: Candidate, order: EditOrder): Promise<Made> {
  const { name } = target
  const form = onlyRead.find(([ending]) => ending.test(name))?.[1]
  const words = filesSays(order.chat)
  if (form) throw new Refusal(words('edit.onlyRead', { name, form: words(`edit.${form}`) }))
  // What a model is told of a table is not what stands in its file.
  const original = await originalOf(target)
  const bytes = original && new Uint8Array(await original.arrayBuffer())
  const text = (bytes && textIn(bytes)) ?? ((await storedText(target)) || (await textOf(target.file)))
  if (!text.trim()) throw unreadable(order.chat, name)
  if (target.readPartial) throw new Refusal(words('edit.partlyRead', { name }))
  checkLength(order, text)
  const ending = text.includes('\r\n') ? '\r\n' : '\n'
  const before = text.split(/\r?\n/)
  const written = (await changedLines(order, before)).join('\n')
  const kind = endingOf(name)
  const harmless = withHarmlessCells(name, written, text)
  const kept = keptInChange(harmless, name, order.chat, before.join('\n'), order.beside)
  // What keeps a page to its bounds is no change of the user's.
  const lines = (/^s?html?$/.test(kind) ? harmless : kept.text).split('\n')
  const { made, newLetter } = writtenAs(bytes, kept.text.replaceAll('\n', ending))
  const line = [
    whole(order, reportOf(before, lines, words), before, lines),
    ...toldOf(kept, words),
    /^[ct]sv$/.test(kind) && passedOn(cellsOfCsv(kept.text), words),
    newLetter && words('edit.newLetter', { letter: newLetter }),
  ]
  return { blob: new Blob([made], { type: mimeForName(name) }), name, line: line.filter(Boolean).join('\n\n') }
}

/** Bookkeeping programs read letters in the one way in which they write them, so a text keeps its own. */
function writtenAs(before: Uint8Array | null, text: string): { made: BlobPart; newLetter?: string } {
  const encoding = before ? encodingOf(before) : 'utf-8'
  const made = encoding === 'utf-8' ? null : encodedIn(encoding, text)
  if (made && typeof made !== 'string') return { made }
  // Without this mark Excel takes letters with accents for others.
  const isMarked = made !== null || (before?.[0] === 0xef && before[1] === 0xbb && before[2] === 0xbf)
  return { made: (isMarked ? '\uFEFF' : '') + text, ...(made && { newLetter: made }) }
}

async function textOf(file?: File): Promise<string> {
  return file ? (await atDesk('readText', [file])).text : ''
}

async function changePdf(target: Candidate, order: EditOrder): Promise<Made> {
  const { name, hasPictures } = target
  const words = filesSays(order.chat)
  const original = await originalOf(target)
  const changed = original ? await changePages(original, order) : { hasForm: false }
  if ('files' in changed) {
    const [first, ...others] = changed.files.map(({ bytes, told, name }) => ({
      blob: new Blob([bytes], { type: 'application/pdf' }),
      name,
      line: `${told}${words('edit.tap')}`,
    }))
    return { ...first!, others }
  }
  const found = original && (await atDesk('layoutOfPdf', [original], stopOf(order)))
  const laid = found?.text ? found : null
  const text = laid?.text ?? (await plainTextOf(target, order))
  checkLength(order, text)
  const before = text.split('\n')
  const lines = await changedLines(order, before, laid ? { form: paperKinds.pdf.form } : {})
  const blob = await writePdf({ text: lines.join('\n'), isMarkdown: laid !== null })
  if (!blob) throw new Refusal(words('edit.notWritten', { name }))
  const told = [
    words('edit.newPdf', { name: `**${name}**` }),
    !laid && words('edit.plainLines'),
    changed.hasForm && words('edit.noForm'),
    words('edit.tap'),
    hasPictures && words('edit.noPictures'),
    laid?.hasLinks && words('edit.noLinks'),
  ]
  const report = [
    told.filter(Boolean).join(' '),
    reportOf(before, lines, words).text,
    dataChanged(before, lines, order),
  ]
  return { blob, name, line: report.filter(Boolean).join('\n\n') }
}

/** What was read of a PDF that is gone, or of its scanned pages. */
async function plainTextOf(target: Candidate, { chat }: EditOrder): Promise<string> {
  const { name } = target
  const { text, partial } = fileEditStripPdf51(await storedText(target))
  if (!text.trim()) throw unreadable(chat, name)
  if (partial || target.readPartial) throw new Refusal(filesSays(chat)('edit.partlyRead', { name }))
  return text
}

/** The text of a PDF without the marks that its reading has put there. */
export function fileEditStripPdf51(raw: string): { text: string; partial: boolean } {
  const head = /^\[PDF .*\]$/m.exec(raw.split('\n', 1)[0]!)?.[0] ?? ''
  const [, read, all] = /pages 1-(\d+) of (\d+)/.exec(head) ?? []
  const isMark = (line: string) =>
    /^\[(?:Page \d+|Table|Footnotes|Endnotes|(?:Sub)?[Ss]ection: .*)\]$/.test(line.trim())
  const lines = raw.slice(head.length).split('\n')
  return {
    text: lines
      .filter((line) => !isMark(line))
      // Between the cells of a table, which the new file shows as lines.
      .map((line) => line.replaceAll(' | ', '    '))
      .join('\n')
      .trim(),
    partial: /could not be read|stopped early/.test(head) || Number(read) < Number(all),
  }
}
