import { parseNamedFile } from '#files/asked-names'
import { trackBlob } from '#files/blobs'
import { atDesk } from '#files/desk/call'
import { keepMade } from '#files/edits'
import type { OfficeKind } from '#files/office-writer/of-answer'
import { safeFilename } from '#rules/safety/paths'
import type { AnsweringTurn } from '#talk/context'
import { askAgain } from '#turn/ask-again'

const office = 'application/vnd.openxmlformats-officedocument'

interface Kind {
  what: string
  ending: string
  type: string
  form: string
}

const kinds: Readonly<Record<OfficeKind, Kind>> = {
  word: {
    what: 'a Word document',
    ending: 'docx',
    type: `${office}.wordprocessingml.document`,
    form: 'Use headings, paragraphs, lists and tables as a careful person would.',
  },
  slides: {
    what: 'a PowerPoint presentation',
    ending: 'pptx',
    type: `${office}.presentationml.presentation`,
    form: 'Each slide begins with a heading (##), followed by three to six short points as a list. What the speaker says stands below as a quotation (>). A table of numbers becomes a chart.',
  },
  sheet: {
    what: 'an Excel workbook',
    ending: 'xlsx',
    type: `${office}.spreadsheetml.sheet`,
    form: 'Each table becomes a sheet, named by the heading above it. Amounts are bare numbers, such as 1200.5. What can be worked out is a formula, such as =SUM(B2:B5) or =B2*C2: the head of the table is row 1, its first column A, and only SUM, AVERAGE, MIN, MAX, COUNT, COUNTA, IF and the signs + - * / are known. For a chart, write a line "Chart: bar", "Chart: line" or "Chart: pie" below the table.',
  },
}

/** The answer is the text of the file, and the model is told so. */
export function officeNote(kind: OfficeKind): string {
  const { what, form } = kinds[kind]
  return `[The app turns your reply into ${what} by itself and hands it to the user. Write nothing but its content, complete, in Markdown, beginning with its title as a heading (#). ${form} Say nothing of the file or of making it.]`
}

/** Hangs the file on the answer. What is wrong with it, its model mends once. */
export async function attachAnswerAsOffice(turn: AnsweringTurn, kind: OfficeKind): Promise<void> {
  const { answer, text, chat } = turn
  if (answer.failure || !answer.content.trim() || answer.fileName) return
  const { what, ending, type } = kinds[kind]
  let source = answer.content
  const make = () => atDesk('officeOf', [kind, source, titleOf(source) || 'Document'], {})
  let made = await make()
  if ('error' in made) {
    const note = `[This can't become ${what} yet: ${made.error} Write the whole content again, with that put right. It was:]\n\n${source}`
    source = (await askAgain(turn, note, (reply) => reply.trim().length > source.length / 3)) || source
    made = await make()
  }
  if ('error' in made) {
    answer.content = `I could not make ${what} of this — ${made.error}\n\n${source}`
    return
  }
  const name = parseNamedFile(text, ending) || `${safeFilename(titleOf(source)) || 'Document'}.${ending}`
  const blob = new Blob([made.bytes], { type })
  Object.assign(answer, {
    fileBlobUrl: trackBlob(URL.createObjectURL(blob), blob),
    fileName: name,
    fileSize: blob.size,
    ...(!chat.ephemeral && { changedFile: await keepMade(blob, name) }),
    content: `Here is **${name}**.\n\n${source}`,
    bareText: source.trim(),
  })
}

const titleOf = (markdown: string) =>
  /^\s*#{1,3} +(.{2,60}?)\s*#*$/m.exec(markdown)?.[1]?.replace(/[*_`]/g, '').trim() ?? ''
