/*
 * Turns a request for a file into an attachment on the answer, along two routes. Where the
 * material is already there, as chat text or attached files, a plan leads straight to
 * makeAskedFile, which writes the reply and marks the turn as answered. Otherwise the question is
 * extended so that the model writes the text, and attachAnswerAsPdf lays that text out afterwards.
 * PDFs built from text are checked before they are attached, on both routes. Everything passes
 * through the shared turn and its answer, which are changed in place.
 */
import { guard } from '#core/guard'
import type { Chat, Message } from '#core/records'
import { parseNamedFile, parseSizeCap } from '#files/asked-names'
import type { Attachment } from '#files/attachment'
import { trackBlob } from '#files/blobs'
import { fmtBytes } from '#files/byte-size'
import { atDesk } from '#files/desk/call'
import { storePdfDurable185 } from '#files/keep-pdf'
import { makePaper, nameFor } from '#files/manuscripts'
import type { PaperKind } from '#files/office-writer/of-answer'
import { verifyPdf100 } from '#files/pdf-check'
import { type MadeFile, makePdf } from '#files/pdf-out'
import { notMade, repliesIn } from '#files/replies'
import { compressFiles, compressImageToTarget, compressPdfToTarget, imagesToPdf } from '#files/smaller'
import { fileStore20 } from '#files/store'
import { manuscriptIn } from '#rules/answers/manuscript'
import { safeFilename } from '#rules/safety/paths'
import type { AnsweringTurn, DocumentPlan, FileWork } from '#talk/context'
import { setStatus } from '#talk/status'
import { planOfTalk } from '#turn/document-plan'
import { handsOver, paperNote, wishedName } from '#turn/office-files'
import { pdfOrder } from '#turn/pdf-orders'

/** A PDF of what is there is made at once. All else has yet to be written: the answer is its text, and the model is told so. */
export async function beginFile(turn: AnsweringTurn, kind: PaperKind): Promise<void> {
  const { chat, text, understanding } = turn
  const plan =
    kind === 'pdf' && !turn.afterwards ? await planOfTalk(chat, text, understanding?.what_user_wants ?? '') : null
  // The plan is put on the turn itself, since makeAskedFile reads it from there and
  // wantsAnswerAsPdf takes its presence to mean that no second PDF is wanted.
  if (plan) await makeAskedFile(Object.assign(turn, { documentPlan: plan }))
  else haveWritten(turn, kind)
}

/** The answer is the text of the file. A model that is offered to order it as well would do one of the two. */
export function haveWritten(turn: AnsweringTurn, kind: PaperKind): void {
  const { generation, chat } = turn
  turn.question = `${turn.question}\n\n${paperNote(kind, chat)}`
  generation.likely = generation.likely?.filter(({ name }) => name !== 'document' && name !== 'rework')
}

/** Makes the file that was asked for, of what is there already. No model takes part. */
export async function makeAskedFile(turn: AnsweringTurn): Promise<void> {
  const { documentPlan: plan, answer, readable, text, chat } = turn
  const words = repliesIn(chat)
  if (plan?.work) {
    // Null, from the work or as the fallback, ends in the noFile words with no fields set. A work
    // may also return its own error text with empty fields.
    const done = await guard('Making a file of attached ones', () => works[plan.work!](readable, text, words), null)
    answer.content = done?.content ?? words.noFile
    Object.assign(answer, done?.fields)
  } else if (plan?.clarifyText) answer.content = plan.clarifyText
  else if (plan?.source) {
    const { source, isMarkdown = false } = plan
    const filename = plan.filename ?? `${nameFor(source) || 'Vexora-Document'}.pdf`
    const made = await pdfOf(plan, chat, filename)
    // A passed check has to imply that a file exists: made may be null here, and attachPdf takes
    // it apart without looking.
    const check = await verifyPdf100(made, source, filename, isMarkdown)
    if (check.ok) attachPdf(turn, made!)
    // Only Markdown sources under 100,000 characters are kept as bareText. One of exactly 100,000
    // gets its PDF but no kept text.
    if (check.ok && isMarkdown && source.length < longestKept) answer.bareText = source
    answer.content = check.ok
      ? `${words.here(filename)}${plan.isRemade ? ` ${words.remade}` : ''}\n\n${check.percent === undefined ? words.unread : words.verified(check.percent)}`
      : check.percent === undefined
        ? words.noFile
        : words.notMade('pdf', words.mismatch)
  } else return
  // An ephemeral chat must leave no stored copy behind, so the id goes as well; attachPdf skips
  // the storing for the same reason.
  if (chat.ephemeral) delete answer.pdfStoreId76
  // askModel and obey both return early once this is set, so no model writes over the reply. A
  // turn without a usable plan has returned above and stays open.
  turn.answered = true
}

/** In characters. A shorter text is kept with its PDF, so that it can be changed by talking. */
const longestKept = 100_000

async function pdfOf(
  { source = '', isMarkdown }: DocumentPlan,
  chat: Chat,
  filename: string,
): Promise<MadeFile | null> {
  // Plain text goes through makePdf, which is given the name without its ending. Markdown is laid
  // out by makePaper, whose error result becomes null here.
  if (!isMarkdown) return makePdf(filename.replace(/\.pdf$/i, ''), source)
  const made = await makePaper('pdf', source, filename, chat, { isOurs: false })
  return 'error' in made ? null : { blob: made.blob, filename }
}

function attachPdf({ answer, chat }: Pick<AnsweringTurn, 'answer' | 'chat'>, { blob, filename }: MadeFile): void {
  const pdfBlobUrl = trackBlob(URL.createObjectURL(blob), blob)
  Object.assign(answer, { pdfBlobUrl, pdfName: filename, pdfSize: blob.size })
  if (!chat.ephemeral) storePdfDurable185(answer, blob, chat.id)
}

type Words = ReturnType<typeof repliesIn>

interface Done {
  content: string
  fields: Partial<Message>
}

/**
 * Builds the field names from the kind: 'zip' gives zipBlobUrl, zipName and zipSize, which must
 * match fields of Message as they are copied onto the answer. False entries in more drop out, so
 * callers can pass a condition && words directly.
 */
function done(kind: 'pdf' | 'zip' | 'file', blob: Blob, name: string, words: Words, ...more: (string | false)[]): Done {
  const url = trackBlob(URL.createObjectURL(blob), blob)
  const fields = { [`${kind}BlobUrl`]: url, [`${kind}Name`]: name, [`${kind}Size`]: blob.size }
  return { content: [words.here(name), `(${fmtBytes(blob.size)})`, ...more].filter(Boolean).join(' '), fields }
}

const works: Record<FileWork, (files: readonly Attachment[], text: string, words: Words) => Promise<Done | null>> = {
  async pictures(files, text, words) {
    const capBytes = parseSizeCap(text)
    const made = await imagesToPdf(files, { name: parseNamedFile(text, 'pdf'), capBytes })
    return made && done('pdf', made.blob, made.filename, words, made.overCap && words.tooLarge)
  },
  async join(files, text, words) {
    // The file held in memory is preferred, then the stored one by its id. An attachment with
    // neither yields null.
    const originals = await Promise.all(
      files.map(
        async ({ file, attachmentId20 }) => file ?? (attachmentId20 ? fileStore20.fileOf(attachmentId20) : null),
      ),
    )
    const all = originals.filter((file) => file !== null)
    // One missing original stops the whole join: with three attached and two found, nothing is
    // made, rather than a PDF that silently lacks pages.
    if (all.length < files.length) return null
    const joined = await atDesk('joinPdfs', [all])
    if (!joined.ok) return { content: `${words.noFile} ${joined.error}`, fields: {} }
    const blob = new Blob([joined.bytes], { type: 'application/pdf' })
    return done('pdf', blob, parseNamedFile(text, 'pdf') || 'Joined.pdf', words, words.pages(joined.pages))
  },
  async archive(files, text, words) {
    return done('zip', await compressFiles(files), parseNamedFile(text, 'zip') || 'Vexora-Files.zip', words)
  },
  async smaller(files, text, words) {
    // Only the first attachment is made smaller, so the list must hold at least one.
    const [file] = files as [Attachment]
    const target = parseSizeCap(text)
    // A target of 0 means no cap. With a target of 1,000,000 bytes, a result of 1,200,000 is still
    // handed over, but with the tooLarge words beside it.
    const above = (blob: Blob) => target > 0 && blob.size > target && words.tooLarge
    if (isPdf(file)) {
      const made = await compressPdfToTarget(file, target, setStatus)
      // Compressing a PDF reports its progress through setStatus, so the status line is emptied
      // once it returns.
      setStatus('')
      const isCut = made?.truncated === true && words.firstPages
      return made && done('pdf', made.blob, parseNamedFile(text, 'pdf') || file.name, words, above(made.blob), isCut)
    }
    const made = await compressImageToTarget(file, target)
    const ending = made?.blob.type === 'image/png' ? 'png' : 'jpg'
    // The ending follows the type of the new blob, not the old name: "beach.heic" that came out as
    // PNG becomes "beach.png", and otherwise "beach.jpg".
    const name = parseNamedFile(text, ending) || `${file.name.replace(/\.[^.]*$/, '')}.${ending}`
    return made && done('file', made.blob, name, words, above(made.blob))
  },
}

/**
 * Either sign is enough, so a PDF with a missing type or an unusual name is still recognised.
 */
const isPdf = ({ name, type }: Attachment) => /\.pdf$/i.test(name) || type === 'application/pdf'

/** "Make a PDF about cats": the answer is the text for it, and the model is told so. */
export function wantsAnswerAsPdf({ text, documentPlan }: Pick<AnsweringTurn, 'text' | 'documentPlan'>): boolean {
  const order = documentPlan ? null : pdfOrder(text)
  return order !== null && !order.negated
}

/** Lays out the answer, and hangs the PDF on it. Where that fails, the answer says so. */
export async function attachAnswerAsPdf(turn: AnsweringTurn): Promise<void> {
  const { answer, text, chat } = turn
  // An answer that failed, is empty or already carries a file is left alone, so a second
  // attachment can't replace the first.
  if (answer.failure || !answer.content.trim() || answer.pdfName || answer.fileName) return
  const source = manuscriptIn(answer.content)
  // It asks what the file is to hold.
  if (source.length < 400 && /[?？؟]\s*$/.test(source)) return
  const asked = parseNamedFile(text, 'pdf') || pdfOrder(text)?.filename
  // The name asked for wins, then one drawn from the text, then one from the turn. The ending is
  // cut off and added again below, so "Report.PDF" doesn't end up with two.
  const named = asked || nameFor(source) || wishedName(turn) || 'Vexora-Document'
  const filename = `${safeFilename(named.replace(/\.pdf$/i, ''))}.pdf`
  const made = await makePaper('pdf', source, filename, chat)
  // Compared with made.text, the text that makePaper returns, and not with source, as the two may
  // differ.
  const check = 'error' in made ? null : await verifyPdf100({ ...made, filename }, made.text, '', true)
  if ('error' in made || !check?.ok) {
    const words = repliesIn(chat)
    const why = 'error' in made ? notMade(chat, 'pdf', made.fault) : words.notMade('pdf', words.mismatch)
    // The text the model wrote is kept below the reason, so a failed layout doesn't cost the user
    // the answer.
    Object.assign(answer, { content: `${why}\n\n${source}`, bareText: source })
    return
  }
  attachPdf(turn, { blob: made.blob, filename })
  Object.assign(answer, { content: `${handsOver(chat, filename, made)}\n\n${made.text}`, bareText: made.text.trim() })
}
