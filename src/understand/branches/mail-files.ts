import { latestAnswer } from '#chats/messages/latest-answer'
import { wholeFile } from '#connectors/changes/earlier-file-meant'
import type { MailWish } from '#connectors/mail-wish'
import type { Chat } from '#core/records'
import { remakeFile } from '#documents/make-again'
import { blobRegistry } from '#files/blobs'
import { type Candidate, fileEditCandidates51, fileEditNamed51, madeIn } from '#files/changes/file-meant'
import { underOneName, whichOf } from '#files/changes/which-file'
import { filesNamed } from '#files/files-named'
import type { Asked } from '#talk/given-to-branches'
import { clausesOf } from '#wishes/clauses'
import { sayingOf } from '#wishes/patterns'
import { meansSomebody } from '#wishes/pointing'
import { folded, is, type Mark, type Piece, said, says } from '#wishes/said'

/**
 * "Mail it to Ben", behind a PDF that was made, and "send Ben report.docx": the file itself goes along. Only the user's own words say so, and "tell Ben
 * that it is ready" doesn't. The mail keeps what they said of it: the next words may be Ben's address alone, or a yes. Null
 * where the user was asked which one, and has gone on to something else.
 */
export async function withItsFiles(asked: Asked, wish: MailWish): Promise<MailWish | null> {
  if (wish.files) return wish
  const meant = await filesMeant(asked, wish)
  return (
    meant && {
      ...wish,
      files: meant.map(({ name }) => name),
      fileSizes: meant.map(({ size }) => size),
      fileIds: meant.map(({ attachmentId }) => attachmentId),
    }
  )
}

/** `gone`: nobody may take the mail for one that has them. */
export interface ToSend {
  files: readonly File[]
  gone: readonly string[]
}

export async function filesToSend(
  { chat, files: now }: Asked,
  { files: names = [], fileSizes = [], fileIds = [] }: MailWish,
): Promise<ToSend> {
  const there = fileEditCandidates51(chat, now)
  const found = await Promise.all(
    names.map(async (name, at) => {
      const called = there.filter((candidate) => candidate.name === name)
      const isPicked = ({ attachmentId: id }: Candidate) => id !== '' && id === fileIds[at]
      const one = called.find(isPicked) ?? called.find(({ size }) => size === fileSizes[at]) ?? called[0]
      return one ? fileOf(chat, one) : null
    }),
  )
  return { files: found.flatMap((file) => file ?? []), gone: names.filter((_, place) => !found[place]) }
}

async function filesMeant({ chat, text, files }: Asked, wish: MailWish): Promise<readonly Candidate[] | null> {
  // "Great. Mail it to Ben"
  const isOrder = (clause: string) => says(clause, 'send', 'write', 'mail', 'passOn')
  const [order = ''] = (clausesOf(text).find(isOrder) ?? text).split(itsText)
  const { pieces } = said(order)
  const there = fileEditCandidates51(chat, files)
  const named = fileEditNamed51(there, order)
  const names = folded([wish.to, wish.cc, wish.bcc, wish.message].flat().join(' '))
  const isName = ({ text: word }: Piece) => meansSomebody(word) || names.includes(folded(word))
  const isAll =
    named.length > 0
      ? says(order, 'send', 'write', 'mail', 'passOn')
      : pieces.every((piece) => (is(piece, ...ofOrder) && !is(piece, 'about')) || isName(piece))
  // "Mail Ben" is still to be told what.
  const isPointing = pieces.some((piece) => is(piece, 'it', 'stored', 'these', 'send'))
  const called =
    named.length > 0
      ? []
      : filesCalled(
          there,
          pieces.filter((piece) => !isName(piece)),
        )
  if (called.length > 0) return called.length > 1 ? whichOf(chat, called) : called
  if (!isAll || !(named.length > 0 || isPointing)) return []
  const spokenOf = named.length === 0 && files.length === 0 ? fileSpokenOf(chat, there, wish.body ?? '') : []
  if (spokenOf.length > 0) return spokenOf
  if (named.length === 0) return lastOf(chat, there, files.length, pieces)
  // "My cv.txt", after that of somebody else
  return underOneName(named).length > 1 ? whichOf(chat, named) : named
}

/** "Mail my CV to Ben" means cv.txt, and "mail Ben about my CV" doesn't: nothing else may be said of it. */
function filesCalled(there: readonly Candidate[], pieces: readonly Piece[]): readonly Candidate[] {
  const words = pieces.filter((piece) => !is(piece, ...ofOrder) || is(piece, 'about'))
  const { files, unclear = files } = filesNamed(there, words.map(({ text }) => text).join(' '))
  const isOfFile = ({ text }: Piece) =>
    filesNamed(unclear, text).files.length + (filesNamed(unclear, text).unclear ?? []).length > 0
  return words.length > 0 && words.every(isOfFile) ? unclear : []
}

/** "How much is it?", with invoice.pdf, and then "mail it to Tom": that one, where the mail says “here is the invoice”. */
function fileSpokenOf(chat: Chat, there: readonly Candidate[], text: string): readonly Candidate[] {
  const at = chat.messages.indexOf(latestAnswer(chat)!)
  const { files = [] } = chat.messages.slice(0, Math.max(0, at)).findLast(({ role }) => role === 'user') ?? {}
  const [file, ...others] = files
  const sent = there.filter(({ name, size }) => name === file?.name && size === file.size)
  return others.length === 0 && sent.length === 1 ? filesNamed(sent, text).files : []
}

const itsText = new RegExp(`[,\\s](?:${sayingOf('itsText')})(?!\\p{L})|[:：]`, 'iu')
const ofOrder: readonly Mark[] = [
  ...(['send', 'write', 'mail', 'passOn', 'it', 'these', 'stored'] as const),
  ...(['little', 'article', 'own', 'please', 'end'] as const),
]

/** What came with the order, "the PDF", what the answer above has made, or the only one that there is. Of several the user says which. */
async function lastOf(
  chat: Chat,
  there: readonly Candidate[],
  sentNow: number,
  pieces: readonly Piece[],
): Promise<readonly Candidate[] | null> {
  if (sentNow > 0) return there.slice(0, sentNow)
  const endings = pieces.map(({ text }) => `.${text.toLowerCase()}`)
  const ofKind = there.find(({ name }) => endings.some((ending) => name.toLowerCase().endsWith(ending)))
  const answer = latestAnswer(chat)
  const made = answer && madeIn(answer)?.name
  const clear = ofKind ?? there.find(({ name }) => name === made)
  if (clear || !pieces.some((piece) => is(piece, 'stored'))) return clear ? [clear] : []
  // Without it, “Here is the file” would go out alone.
  return there.length > 1 ? whichOf(chat, there.slice(0, mostAsked)) : there
}
const mostAsked = 6

async function fileOf(chat: Chat, one: Candidate): Promise<File | null> {
  const message = chat.messages.findLast(({ fileName, pdfName }) => [fileName, pdfName].includes(one.name))
  const known = one.file ?? (await wholeFile(chat, one))
  if (known || !message) return known ?? null
  const address = message.pdfBlobUrl || message.fileBlobUrl || ''
  const blob = blobRegistry.get(address) ?? blobRegistry.get(await remakeFile(message, chat))
  return blob ? new File([blob], one.name, { type: blob.type }) : null
}
