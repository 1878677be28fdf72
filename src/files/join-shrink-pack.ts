/*
 * Carries out the wish to join, pack or shrink files, and words what came of it. workOnFiles has
 * filesMeant choose the files, gets the full bytes of each from whole, and passes them to one of
 * the ways. Each step can end the work early with a sentence instead of a file, so a way never
 * meets a missing file. The messages of the chat are searched from the newest back, and the result
 * keeps the order in which the files were chosen.
 */
import { answeredNow } from '#chats/message'
import type { SentFile } from '#chats/messages/message-fields'
import type { Generation } from '#core/generation'
import type { Chat, Message } from '#core/records'
import { makePaper } from '#documents/make-document'
import type { Attachment } from '#files/attachment'
import { fmtBytes } from '#files/byte-size'
import { madeIn } from '#files/changes/file-meant'
import { asMarkdown, type Content, contentOf, notesOfAll } from '#files/changes/whole-text'
import { atDesk } from '#files/desk/call'
import { filesInOrder, filesNamed, type Named } from '#files/files-named'
import { isNamedIn, nameAsked, parseSizeCap } from '#files/name-and-size-asked'
import { type FilesSays, filesSays } from '#files/says'
import {
  compressFiles,
  compressImageToTarget,
  type Given,
  imagesToPdf,
  shrinkPdf,
  unopenedPicture,
} from '#files/smaller'
import { fileInStore } from '#memory/stored-file'
import { originalOf } from '#photos/originals'
import type { Understanding } from '#wishes/intents'

export type FileWork = NonNullable<Understanding['fileWork']>

/** What is said of a file that was made, or of why there is none. */
export interface FileMade {
  /**
   * Without a file, this is the reason or the question back to the user.
   */
  content: string
  file?: { blob: Blob; name: string }
  /** Where it asks which file is meant. */
  among?: readonly string[]
}

/**
 * The files are those that came with the present message; earlier ones are looked up in the chat.
 * The generation carries the stage of the work and the signal that stops it.
 */
interface Order {
  chat: Chat
  text: string
  files: readonly Attachment[]
  generation: Generation
}

/** Joins files into one PDF, packs them, or makes one smaller. The originals stay as they are. */
export async function workOnFiles(
  order: Order,
  { way = 'join', size = '', files: told = '' }: FileWork,
  least: number = way === 'join' ? 2 : 1,
): Promise<FileMade> {
  const { chat, text } = order
  const says = filesSays(chat)
  const { files: sent, unclear } = filesMeant(order, told, least)
  if (unclear) {
    const among = unclear.map(({ name }) => name)
    // The names are offered as a choice only where one file is enough: a single pick would not
    // answer what to join.
    return { content: says('work.which', { names: among }), ...(least < 2 && { among }) }
  }
  if (sent.length === 0) return { content: says('work.none') }
  if (sent.length < least) return { content: says('work.needsTwo') }
  const given = await Promise.all(sent.map(whole))
  // Promise.all keeps the order, so the same index serves both lists. One lost file stops the
  // whole work, rather than leaving a result that silently lacks it.
  const lost = sent.filter((_, at) => !given[at]).map(({ name }) => `**${name}**`)
  if (lost.length > 0) return { content: says('work.lost', { names: lost }) }
  // The cast relies on the check above, after which no null is left. A cap in size goes before one
  // in the message, and 0 means that there is none.
  const work = { given: given as Sent[], limit: parseSizeCap(size) || parseSizeCap(text), order, says }
  // The way "shrink" looks at one file only, so several files to be made smaller are packed
  // together instead.
  const { blob, name, note, why } = await ways[way === 'shrink' && given.length > 1 ? 'bundle' : way](work)
  // The reason can be an empty string, hence || and not ??: the general sentence steps in.
  if (!blob) return { content: why || says('noFile') }
  // A result above the cap is still handed over, with a sentence that says so. A limit of
  // 1,000,000 and a blob of 1,200,000 bytes add it; a limit of 0 never does.
  const isOver = work.limit > 0 && blob.size > work.limit && says('work.isOver')
  const here = says('work.here', { name, size: fmtBytes(blob.size) })
  return { content: [here, note, isOver].filter(Boolean).join(' '), file: { blob, name } }
}

type Sent = Given & Pick<AnyFile, 'attachmentId20' | 'textBegins'> & { name: string; file: Blob }

interface Work {
  given: readonly Sent[]
  /** In bytes, or 0. */
  limit: number
  order: Order
  says: FilesSays
}

/**
 * A blob that is null or missing means failure. Then only why is used, and the name doesn't
 * matter.
 */
interface Done {
  blob?: Blob | null
  name: string
  note?: string | undefined
  why?: string
}

const isPdf = ({ name, type }: Given) => /\.pdf$/i.test(name ?? '') || type === 'application/pdf'
/**
 * Goes by the type alone, so whole has to fill in a missing type from the blob first.
 */
const isPicture = ({ type = '' }: Given) => type.startsWith('image/')
/**
 * Cuts the last ending only: "lease.v2.pdf" becomes "lease.v2".
 */
const bareName = (name: string) => name.replace(/\.[^.]*$/, '')

const ways: Readonly<Record<NonNullable<FileWork['way']>, (work: Work) => Promise<Done>>> = {
  async join({ given, limit, order: { text, chat }, says }) {
    const name = nameAsked(text, 'pdf')
    // Pictures alone go into one PDF in a single step, which also gets the cap. A mixed lot is
    // turned into PDFs one by one and then joined without it; workOnFiles merely tells if the
    // result is too big.
    if (given.every(isPicture)) {
      const made = await imagesToPdf(given, { name, capBytes: limit })
      return made ? { blob: made.blob, name: made.filename } : { name, why: await whyNoPicture(given, says) }
    }
    // Comes up only where a caller has lowered least for a join, as its default is 2.
    if (given.length === 1) return { blob: given[0]!.file, name: given[0]!.name }
    const made = await Promise.all(given.map((one) => asPdf(one, chat)))
    const pages = made.map(({ blob }) => blob)
    // One file without a PDF ends the join. If no picture is to blame, as with an empty text, the
    // reason stays empty and the general sentence is used.
    if (pages.some((one) => !one)) return { name, why: await whyNoPicture(given.filter(isPicture), says) }
    const joined = await atDesk('joinPdfs', [pages as Blob[]])
    // The pages are in the order of the given files, so the index of the obstacle finds the right
    // name.
    if ('obstacle' in joined) return { name, why: says(`pdf.${joined.obstacle}`, { name: given[joined.at]!.name }) }
    const blob = new Blob([joined.bytes], { type: 'application/pdf' })
    const notes = notesOfAll(made.flatMap(({ content }) => content ?? [])).map((note) => says(note))
    return { blob, name: name || 'Joined.pdf', note: [says('work.pages', { pages: joined.pages }), ...notes].join(' ') }
  },

  async bundle({ given, order: { text } }) {
    return { blob: await compressFiles(given), name: nameAsked(text, 'zip') || 'Vexora-Files.zip' }
  },

  async shrink({ given, limit, order: { text, generation }, says }) {
    // Exactly one file arrives here: none has ended the work earlier, and several go to "bundle".
    const [file] = given as [Sent]
    const { size } = file.file
    // A file that is within the cap already is left alone. With no cap the limit is 0 and the work
    // goes on.
    if (limit && size <= limit)
      return {
        name: '',
        why: says('work.isBelow', { name: file.name, size: fmtBytes(size), limit: fmtBytes(limit) }),
      }
    const made = isPicture(file)
      ? (await compressImageToTarget(file, limit))?.blob
      : isPdf(file)
        ? await shrinkPdf(
            file,
            limit,
            (stage) => Object.assign(generation, { doing: stage }),
            generation.controller.signal,
          )
        : await compressFiles([file])
    // An equal size counts as failure too: a result is worth handing over only if it is really
    // smaller.
    if (!made || made.size >= size)
      return {
        name: '',
        why: says('work.isLeast', { name: file.name, size: fmtBytes(size) }),
      }
    // The ending follows what was made, not what was sent: a picture can come back in another
    // format, and a file that is neither picture nor PDF comes back as a ZIP.
    const ending = isPdf(file) ? 'pdf' : !isPicture(file) ? 'zip' : made.type === 'image/png' ? 'png' : 'jpg'
    return {
      blob: made,
      name: nameAsked(text, ending) || `${bareName(file.name)}.${ending}`,
      note: says('work.had', { size: fmtBytes(size) }),
    }
  },
}

async function whyNoPicture(pictures: readonly Sent[], says: FilesSays): Promise<string> {
  const name = await unopenedPicture(pictures)
  return name ? says('work.unopened', { name }) : ''
}

/**
 * A null blob means that no PDF could be made. Content comes along only for files that were
 * converted from text, so that the join can pass on the notes about them.
 */
async function asPdf(file: Sent, chat: Chat): Promise<{ blob: Blob | null; content?: Content }> {
  if (isPdf(file)) return { blob: file.file }
  if (isPicture(file)) return { blob: (await imagesToPdf([file]))?.blob ?? null }
  const content = await contentOf(file)
  if (!content.text.trim()) return { blob: null }
  const made = await makePaper('pdf', asMarkdown(content), file.name, chat, { isOurs: false })
  return { blob: 'error' in made ? null : made.blob, content }
}

type AnyFile = Pick<SentFile, 'name' | 'type' | 'dataUrl' | 'originalId' | 'attachmentId20'> &
  Pick<Attachment, 'text' | 'textBegins'> & { file?: Blob | undefined; isScan?: boolean }

/**
 * Those that are named, by the message or by the model that has read it, and else what came with it, or was sent or made last.
 * "Merge it with the first one" needs a second.
 */
function filesMeant({ chat, text, files: now }: Order, told: string, least: number): Named<AnyFile> {
  // If the answered message isn't found, -1 is raised to 0 and nothing counts as earlier.
  // Otherwise the messages before it follow, newest first.
  const place = chat.messages.lastIndexOf(answeredNow(chat)!)
  const before = chat.messages.slice(0, Math.max(0, place)).toReversed()
  let found: AnyFile[] = now.map((file) => ({
    ...file,
    attachmentId20: file.attachmentId20 ?? '',
    isScan: Boolean(file.pageImages?.length),
  }))
  // Goes back only until there are enough files, but takes each message whole: with one file now,
  // two needed and three in the message before, found holds four. Older files go in front.
  for (const message of before) {
    if (found.length >= least) break
    found = [...filesOf(message), ...found]
  }
  // Files from further back that can still be meant by name. Of several with one name the newest
  // is kept, as it comes first here.
  const earlier = before.flatMap(filesOf).filter(({ name }, at, all) => {
    return !found.some((one) => one.name === name) && all.findIndex((one) => one.name === name) === at
  })
  // What the model has understood goes before the user's own words.
  for (const words of [told, text]) {
    // For a join, doubt about all the files found is no reason to ask, as all of them can be
    // joined. Doubt about fewer is.
    const named = filesNamed(found, words)
    // "The PDF" among three of them
    if (named.unclear && (least < 2 || named.unclear.length < found.length)) return named
    // "Join it with lease.pdf"
    const further = earlier.filter(({ name }) => isNamedIn(words, name))
    if (further.length > 0) {
      // "Join it with lease.pdf" names one file where two are needed. What "it" means is then the
      // files of this message or, without any, the last one found: from a.pdf and b.pdf that gives
      // b.pdf and lease.pdf.
      const own =
        named.files.length > 0 || least <= further.length ? named.files : now.length > 0 ? found : found.slice(-1)
      return { files: [...own, ...further] }
    }
    if (named.files.length >= least) return named
  }
  // Nothing was named clearly enough, so all that was found is taken.
  return { files: filesInOrder(found, text) }
}

/**
 * A user's message gives the files sent with it, any other at most the one file made in it.
 */
function filesOf(message: Message): AnyFile[] {
  const made = madeIn(message)
  if (message.role === 'user') return message.files ?? []
  return made ? [{ name: made.name, type: made.type ?? '', attachmentId20: made.attachmentId20 ?? '' }] : []
}

/** Null where only its text or a small copy is left: that would pass for the whole. */
async function whole(sent: AnyFile): Promise<Sent | null> {
  const { name, type = '', attachmentId20: id } = sent
  if (sent.file) return { ...sent, type, file: sent.file }
  const file = (await originalOf(sent)) ?? (id ? await fileInStore(id) : null)
  // A stored File under another name than the attachment's is taken for its extracted text, not
  // for the original.
  const isText = file instanceof File && file.name !== name
  // The dataUrl is cleared, so that later steps have only the full file to work from.
  return file && !isText ? { ...sent, type: type || file.type, file, dataUrl: null } : null
}
