/*
 * Turns a request about files into one new file and a sentence about it, or only a sentence saying
 * why there is none. workOnFiles collects the files meant from the message and, if too few, from
 * earlier ones, then fetches the full bytes of each. It hands them to one entry of ways, which
 * joins, packs or shrinks them and returns a blob or a reason. A reply is worded in the language
 * of the chat through the phrase book at the end. The lookup of whole files must come before the
 * work, since the entries of ways rely on every file having its blob.
 */
import { answeredNow } from '#chats/message'
import type { SentFile } from '#chats/message-fields'
import type { Generation } from '#core/generation'
import type { Chat, Message } from '#core/records'
import { parseNamedFile, parseSizeCap } from '#files/asked-names'
import type { Attachment } from '#files/attachment'
import { fmtBytes } from '#files/byte-size'
import { atDesk } from '#files/desk/call'
import { madeIn } from '#files/edit-target'
import { makePaper } from '#files/manuscripts'
import { originalOf } from '#files/originals'
import { filesSays } from '#files/says'
import { compressFiles, compressImageToTarget, type Given, imagesToPdf, shrinkPdf } from '#files/smaller'
import { asMarkdown, contentOf } from '#files/whole-text'
import { fileInStore } from '#memory/stored-file'
import { latestTongue } from '#rules/language/languages'
import { phraseBook } from '#rules/language/phrase-book'
import type { Understanding } from '#wishes/intents'

export type FileWork = NonNullable<Understanding['fileWork']>

/** What is said of a file that was made, or of why there is none. */
export interface FileMade {
  content: string
  /**
   * Left out when nothing was made; content then holds the reason.
   */
  file?: { blob: Blob; name: string }
}

/**
 * The request as it came in. The shrinking of a PDF writes its current stage into generation, so
 * this has to be the live object and not a copy.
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
  { way = 'join', size = '' }: FileWork,
  least: number = way === 'join' ? 2 : 1,
): Promise<FileMade> {
  const { chat, text, files } = order
  const says = filesSays(chat)
  const tell = (english: string) => said(latestTongue(chat.messages) ?? '', english)
  // Can hold more than least, because an earlier message adds its files all together.
  const sent = filesMeant(chat, files, least)
  if (sent.length === 0) return { content: tell('There is no file in this chat. Attach it, and I will do it.') }
  if (sent.length < least) return { content: tell('To join files I need at least two. Attach the other one as well.') }
  const given = await Promise.all(sent.map(whole))
  // Promise.all keeps the order of its input, so place at in given belongs to the same place in
  // sent.
  const lost = sent.filter((_, at) => !given[at]).map(({ name }) => `**${name}**`)
  // One missing file stops the whole request, so that no join or archive goes out with a file
  // silently left out.
  if (lost.length > 0)
    return { content: tell(`I no longer have the whole of ${lost.join(', ')}. Please attach it once more.`) }
  // The cast holds because a null in given has already led to a return above. A cap in size wins;
  // where that parses to 0, the message text itself is searched for one.
  const work = { given: given as Sent[], limit: parseSizeCap(size) || parseSizeCap(text), order, tell }
  // Shrinking works on a single file, so several files to be shrunk are packed into one archive
  // instead.
  const { blob, name, note, why } = await ways[way === 'shrink' && given.length > 1 ? 'bundle' : way](work)
  if (!blob) return { content: why || says('noFile') }
  // Checked here for all ways, since packing and the joining of mixed files take no account of the
  // limit. With a limit of 0 nothing is said.
  const isOver = work.limit > 0 && blob.size > work.limit && tell('It is still above the size you asked for.')
  const here = tell(`Here is **${name}** (${fmtBytes(blob.size)}).`)
  // The filter drops a missing note and the false that isOver holds when the size is fine.
  return { content: [here, note, isOver].filter(Boolean).join(' '), file: { blob, name } }
}

/**
 * A file whose full bytes are at hand: unlike in AnyFile, file is required. Only whole produces
 * these.
 */
type Sent = Given & Pick<AnyFile, 'attachmentId20' | 'textBegins'> & { name: string; file: Blob }

interface Work {
  given: readonly Sent[]
  /** In bytes, or 0. */
  limit: number
  order: Order
  tell(english: string): string
}

/**
 * What one way returns. Without a blob, why is what the user reads, and without a why the general
 * sentence that there is no file.
 */
interface Done {
  blob?: Blob | null
  name: string
  note?: string | undefined
  why?: string
}

/**
 * Either sign is enough, so a PDF stored without a type is known by its ending, and one without
 * the ending by its type.
 */
const isPdf = ({ name, type }: Given) => /\.pdf$/i.test(name ?? '') || type === 'application/pdf'
const isPicture = ({ type = '' }: Given) => type.startsWith('image/')
/**
 * Cuts the last ending only: "plan.v2.pdf" becomes "plan.v2".
 */
const bareName = (name: string) => name.replace(/\.[^.]*$/, '')

/**
 * The Record type demands an entry for each way, so a new way in FileWork does not compile until
 * it is handled here.
 */
const ways: Readonly<Record<NonNullable<FileWork['way']>, (work: Work) => Promise<Done>>> = {
  async join({ given, limit, order: { text, chat }, tell }) {
    const name = parseNamedFile(text, 'pdf')
    // Pictures alone go into the PDF in one call, which can be given the size cap. As soon as one
    // other file is among them, each becomes its own PDF first and the cap is not passed on.
    if (given.every(isPicture)) {
      const made = await imagesToPdf(given, { name, capBytes: limit })
      return { blob: made?.blob ?? null, name: made?.filename ?? '' }
    }
    // Reached only where the caller has lowered least to 1. The file comes back as it is, under
    // its own name; a single picture was already made into a PDF above.
    if (given.length === 1) return { blob: given[0]!.file, name: given[0]!.name }
    const pages = await Promise.all(given.map((one) => asPdf(one, chat)))
    // A file that gives no page fails the whole join rather than being missing from the result
    // without a word.
    if (pages.some((one) => !one)) return { name }
    const joined = await atDesk('joinPdfs', [pages as Blob[]])
    if (!joined.ok) return { name, why: `${filesSays(chat)('noFile')} ${joined.error}` }
    const blob = new Blob([joined.bytes], { type: 'application/pdf' })
    return { blob, name: name || 'Joined.pdf', note: tell(`It has ${joined.pages} pages.`) }
  },

  async bundle({ given, order: { text } }) {
    return { blob: await compressFiles(given), name: parseNamedFile(text, 'zip') || 'Vexora-Files.zip' }
  },

  async shrink({ given, limit, order: { text, generation }, tell }) {
    // Exactly one file arrives here, as workOnFiles sends several to bundle.
    const [file] = given as [Sent]
    const { size } = file.file
    // A cap that is already met needs no work: 200 KB with a cap of 300 KB ends here. Without a
    // cap, limit is 0 and the check is skipped.
    if (limit && size <= limit)
      return {
        name: '',
        why: tell(`**${file.name}** has only ${fmtBytes(size)}: that is below ${fmtBytes(limit)} already.`),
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
    // A result of equal or greater size is thrown away, so the user never gets a "smaller" file
    // that is not smaller.
    if (!made || made.size >= size)
      return {
        name: '',
        why: tell(
          `**${file.name}** (${fmtBytes(size)}) can't get smaller without losing something, so it stays as it is.`,
        ),
      }
    // The ending follows what was made and not what was sent: notes.docx comes out as notes.zip,
    // and photo.webp as photo.jpg unless the result is a PNG.
    const ending = isPdf(file) ? 'pdf' : !isPicture(file) ? 'zip' : made.type === 'image/png' ? 'png' : 'jpg'
    return {
      blob: made,
      name: parseNamedFile(text, ending) || `${bareName(file.name)}.${ending}`,
      note: tell(`It had ${fmtBytes(size)}.`),
    }
  },
}

/**
 * A PDF passes through untouched and a picture becomes a PDF of its own. Anything else is set anew
 * from its content, and null is returned if that holds no text or the paper fails, which makes
 * join give up.
 */
async function asPdf(file: Sent, chat: Chat): Promise<Blob | null> {
  if (isPdf(file)) return file.file
  if (isPicture(file)) return (await imagesToPdf([file]))?.blob ?? null
  const content = await contentOf(file)
  if (!content.text.trim()) return null
  const made = await makePaper('pdf', asMarkdown(content), file.name, chat, { isOurs: false })
  return 'error' in made ? null : made.blob
}

type AnyFile = Pick<SentFile, 'name' | 'type' | 'dataUrl' | 'originalId' | 'attachmentId20'> &
  Pick<Attachment, 'text' | 'textBegins'> & { file?: Blob | undefined }

/** What came with the message, else what was sent or made last. "Merge it with the first one" needs a second. */
function filesMeant(chat: Chat, now: readonly Attachment[], least: number): AnyFile[] {
  // Files are searched only in messages before the one being answered. If it is not found, place
  // is -1; Math.max turns that into an empty search, where slice(0, -1) would take in nearly the
  // whole chat.
  const place = chat.messages.lastIndexOf(answeredNow(chat)!)
  let found: AnyFile[] = now.map((file) => ({ ...file, attachmentId20: file.attachmentId20 ?? '' }))
  for (const message of chat.messages.slice(0, Math.max(0, place)).toReversed()) {
    // With least 2 and one file attached now, the search ends at the newest earlier message that
    // has a file.
    if (found.length >= least) break
    // The walk goes backwards, so older files are put in front and the list ends up in the order
    // of the chat.
    found = [...filesOf(message), ...found]
  }
  return found
}

/**
 * A user's message gives what was attached to it, any other message the one file that was made in
 * it.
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
  // The store is asked only if no original is found and the file has an id.
  const file = (await originalOf(sent)) ?? (id ? await fileInStore(id) : null)
  // A File under another name than the one sent is taken for its extracted text. A plain Blob has
  // no name to compare and is accepted.
  const isText = file instanceof File && file.name !== name
  return file && !isText ? { ...sent, type: type || file.type, file, dataUrl: null } : null
}

/**
 * The first column repeats the sentences given to tell, with numbered slots where the code puts in
 * names, sizes or counts. Reword a sentence in both places, or its translations are no longer
 * found.
 */
const said = phraseBook(`
There is no file in this chat. Attach it, and I will do it. | In diesem Chat ist keine Datei. Hänge sie an, dann mache ich es. | En este chat no hay ningún archivo. Adjúntalo y lo hago. | Il n'y a pas de fichier dans cette conversation. Joins-le, et je le fais. | In questa chat non c’è nessun file. Allegalo e lo faccio. | Não há nenhum arquivo nesta conversa. Anexe-o e eu faço. | 这个聊天里没有文件。请附上文件，我就来处理。
I no longer have the whole of <1>. Please attach it once more. | Ich habe <1> nicht mehr vollständig. Bitte hänge es noch einmal an. | Ya no tengo <1> completo. Adjúntalo otra vez, por favor. | Je n'ai plus <1> en entier. Joins-le encore une fois, s'il te plaît. | Non ho più <1> per intero. Allegalo ancora una volta. | Já não tenho <1> por inteiro. Anexe-o outra vez, por favor. | 我已经没有完整的 <1> 了，请再附上一次。
It is still above the size you asked for. | Sie ist immer noch größer, als du wolltest. | Sigue siendo más grande de lo que pediste. | Il dépasse encore la taille que tu as demandée. | È ancora più grande di quanto volevi. | Ainda está maior do que você pediu. | 它仍然超过你要求的大小。
Here is **<1>** (<2>). | Hier ist **<1>** (<2>). | Aquí está **<1>** (<2>). | Voici **<1>** (<2>). | Ecco **<1>** (<2>). | Aqui está **<1>** (<2>). | 这是 **<1>**（<2>）。
It has <1> pages. | Es hat <1> Seiten. | Tiene <1> páginas. | Il a <1> pages. | Ha <1> pagine. | Tem <1> páginas. | 共 <1> 页。
It had <1>. | Vorher waren es <1>. | Antes eran <1>. | C'était <1> avant. | Prima erano <1>. | Antes eram <1>. | 之前是 <1>。
To join files I need at least two. Attach the other one as well. | Zum Zusammenfügen brauche ich mindestens zwei Dateien. Hänge die andere auch an. | Para unir archivos necesito al menos dos. Adjunta también el otro. | Pour réunir des fichiers, il m'en faut au moins deux. Joins aussi l'autre. | Per unire dei file me ne servono almeno due. Allega anche l’altro. | Para juntar arquivos preciso de pelo menos dois. Anexe também o outro. | 合并至少需要两个文件，请把另一个也附上。
**<1>** has only <2>: that is below <3> already. | **<1>** hat nur <2>: Das ist schon unter <3>. | **<1>** tiene solo <2>: ya está por debajo de <3>. | **<1>** ne fait que <2> : c'est déjà moins de <3>. | **<1>** è di soli <2>: è già sotto <3>. | **<1>** tem só <2>: já está abaixo de <3>. | **<1>** 只有 <2>，已经低于 <3>。
**<1>** (<2>) can't get smaller without losing something, so it stays as it is. | **<1>** (<2>) kann nicht kleiner werden, ohne dass etwas verloren geht. Es bleibt, wie es ist. | **<1>** (<2>) no puede ocupar menos sin perder algo, así que se queda como está. | **<1>** (<2>) ne peut pas être plus léger sans rien perdre : il reste comme il est. | **<1>** (<2>) non può diventare più piccolo senza perdere qualcosa: resta com’è. | **<1>** (<2>) não pode ficar menor sem perder algo, por isso fica como está. | **<1>**（<2>）再变小就会丢失内容，所以保持原样。
`)
