import { latestAnswer } from '#chats/messages/latest-answer'
import { surelyOwn } from '#chats/others-words'
import type { Chat, Message } from '#core/records'
import type { Attachment } from '#files/attachment'
import { filesNamed } from '#files/files-named'
import { isNamedIn, placeOfName } from '#files/name-and-size-asked'
import { filesSays } from '#files/says'
import { fileStore20 } from '#files/store'
import { oneLine, shorten } from '#rules/text'
import { is, said, says } from '#wishes/said'

type Known = Pick<Candidate, 'name' | 'size' | 'attachmentId'>

/** Whoever sends a file again has one of it. Somebody else's of that name may be just as long, and says something else. */
const isOneFile = (one: Known, other: Known): boolean =>
  one.name === other.name &&
  one.size === other.size &&
  (!one.attachmentId || !other.attachmentId || fileStore20.holdSame(one.attachmentId, other.attachmentId))

/** After a reload nobody knows whether two of one name and length say the same, until they were looked at. */
export async function lookAtAlike({ messages }: Chat, now: readonly Attachment[]): Promise<void> {
  const all = [...now, ...messages.flatMap(({ files = [] }) => files as Listed[])]
  const isAlike = (one: Listed) =>
    all.some(
      (other) => other.attachmentId20 !== one.attachmentId20 && other.name === one.name && other.size === one.size,
    )
  const ids = new Set(all.filter(isAlike).flatMap(({ attachmentId20 }) => attachmentId20 ?? []))
  await Promise.all(Array.from(ids, (id) => fileStore20.ensure(id)))
}

/** A file that a request to change one may mean. */
export interface Candidate {
  name: string
  type: string
  size: number
  /** Only of this turn. */
  file?: File
  text: string
  zipManifest?: readonly { name: string }[]
  zipKey: string
  attachmentId: string
  readPartial: boolean
  hasPictures: boolean
  /** Of a file that was made here: the text that it was made of. */
  manuscript?: string
}

export type Listed = Pick<
  Attachment,
  'name' | 'type' | 'size' | 'zipManifest' | 'zipKey' | 'readPartial20' | 'attachmentId20'
> &
  Partial<Pick<Attachment, 'text' | 'textBegins' | 'file' | 'attachmentId' | 'pdfImagePages65'>> &
  Pick<Candidate, 'manuscript'>

/**
 * Each file once: those of this turn first, then from the newest message to the oldest. One that was changed here takes
 * the place of what it was before.
 */
export function fileEditCandidates51(chat: Chat, now: readonly Attachment[]): Candidate[] {
  const found: Candidate[] = []
  const changed = new Set<string>()
  const add = (file: Listed) => {
    const { name, size = 0, attachmentId20: id } = file
    const isFormer = changed.has(name) || (id && changed.has(id))
    if (!name || isFormer || found.some((one) => isOneFile(one, { name, size, attachmentId: id ?? '' }))) return
    found.push({
      name,
      type: file.type ?? '',
      size,
      file: file.file,
      text: typeof file.text === 'string' && !file.textBegins ? file.text : '',
      zipManifest: file.zipManifest,
      zipKey: file.zipKey ?? '',
      attachmentId: file.attachmentId20 || file.attachmentId || '',
      readPartial: Boolean(file.readPartial20),
      hasPictures: Boolean(file.pdfImagePages65),
      ...(file.manuscript && { manuscript: file.manuscript }),
    })
  }
  for (const file of now) add(file)
  for (const message of chat.messages.toReversed()) {
    if (message.role === 'user') for (const file of (message.files ?? []) as Listed[]) add(file)
    const made = madeIn(message)
    if (!made) continue
    const { name } = made
    const archive = archiveOf(chat, name, message.zipStep?.key)
    // One that comes with the order may be that file, changed elsewhere. One that came since may be anybody's.
    const isOf = (one: Candidate, place: number) =>
      (one.name === name && place < now.length) || (archive !== undefined && one.zipKey === archive.zipKey)
    if (!found.some(isOf)) add({ ...made, zipKey: archive?.zipKey, zipManifest: archive?.zipManifest })
    // Another one of its name stays what it is.
    const former = message.changedFile?.changedFrom ?? name
    changed.add(former).add(archive?.name ?? former)
  }
  return found
}

/** The file that a message of ours hands over, if it can be changed further. */
export function madeIn({ changedFile, bareText, fileName, pdfName, pdfStoreId76 }: Message): Listed | null {
  const name = fileName || pdfName || ''
  const manuscript = bareText && /\.(?:docx|pptx|xlsx|pdf)$/i.test(name) ? bareText : undefined
  if (changedFile?.attachmentId20) {
    const { name, type, attachmentId20 } = changedFile
    return { name, type, attachmentId20, manuscript }
  }
  return manuscript || pdfStoreId76 ? { name, attachmentId20: pdfStoreId76, manuscript } : null
}

/** The latest answer is a file, so what is said next is likely about it. */
export function wasJustChanged(chat: Chat): boolean {
  const answer = latestAnswer(chat)
  return Boolean(answer?.changedFile || (answer && madeIn(answer)))
}

/** A changed archive goes on under the key that the first one had. */
function archiveOf({ messages }: Chat, name: string, key?: string): Listed | undefined {
  const isMeant = (file: Listed) => (key ? file.zipKey === key : file.name === name && file.zipKey)
  return messages.flatMap(({ files = [] }) => files as Listed[]).findLast(isMeant)
}

export type FileKind51 = 'pdf' | 'docx' | 'zip' | 'pptx' | 'xlsx' | 'text' | 'other'

/** Which files are changed as plain text, by their endings. */
export const FILE_EDIT_TEXT_EXT51: RegExp =
  /\.(?:txt|md|markdown|json|js|jsx|ts|tsx|py|html|htm|css|xml|csv|log|yml|yaml|toml|ini|cfg|conf|sh|c|cpp|h|hpp|java|go|rs|php|rb|sql|vue|svelte)$/i

const word = 'application/vnd.openxmlformats-officedocument.wordprocessingml.document'

export function fileEditKind51(name: string, type: string): FileKind51 {
  if (/\.pdf$/i.test(name) || type === 'application/pdf') return 'pdf'
  if (/\.docx$/i.test(name) || type === word) return 'docx'
  if (/\.pptx$/i.test(name)) return 'pptx'
  if (/\.xlsx$/i.test(name)) return 'xlsx'
  if (/\.zip$/i.test(name) || type.includes('zip')) return 'zip'
  return FILE_EDIT_TEXT_EXT51.test(name) ? 'text' : 'other'
}

const media = /\.(?:png|jpe?g|gif|webp|bmp|ico|svg|hei[cf]|tiff?|mp3|wav|ogg|m4a|flac|mp4|mov|webm|mkv|avi)$/i

export type Target =
  { error: string } | { ask: string; among: string[] } | { target: Candidate; kind: FileKind51; others: Candidate[] }

const names = (list: readonly string[]) => list.join(', ')

/** Two may be called alike, and one of them be somebody else's: these go by what was said when they came. */
export function namesApart(files: readonly Candidate[], { messages }: Chat): string[] {
  return files.map((one) => {
    const { name, attachmentId: id } = one
    if (files.every((other) => other === one || !areCalledAlike(other.name, name))) return name
    const isIt = ({ name = '', size = 0, attachmentId20 }: Partial<Listed>) =>
      isOneFile(one, { name, size, attachmentId: attachmentId20 ?? '' })
    const isMade = ({ changedFile }: Message) => id !== '' && changedFile?.attachmentId20 === id
    const said = saidWith(
      messages,
      messages.find((message) => isMade(message) || message.files?.some(isIt)),
    )
    return said ? `${name} (“${shorten(oneLine(said), 40)}”)` : name
  })
}

/** By which words of the user a file has come, also one that was changed since. One that was made here came with those that ordered it. */
export function saidWith(messages: readonly Message[], message?: Message): string {
  const from = message?.changedFile?.changedFrom
  const isOrigin = ({ files = [], changedFile }: Message) =>
    [...files, changedFile].some((file) => file?.attachmentId20 === from)
  const origin = from && messages.slice(0, messages.indexOf(message!)).findLast(isOrigin)
  if (origin) return saidWith(messages, origin)
  const before = message ? messages.slice(0, messages.indexOf(message) + 1) : []
  const said = before.findLast(({ role }) => role === 'user')
  return said ? surelyOwn(said) : ''
}

/** Which file is meant. Whatever is not clear is asked, and `chosen` is the answer to that. */
export function fileEditResolve51(chat: Chat, text: string, now: readonly Attachment[], chosen: string = ''): Target {
  const words = filesSays(chat)
  const found = fileEditCandidates51(chat, now)
  if (found.length === 0) {
    return { error: words('edit.attach') }
  }
  const all = fileEditNamed51(found, text)
  const filled = all.length === 2 ? all.find((one) => isFilled(text, one, all)) : undefined
  const named = filled ? [filled] : all
  const apart = chosen ? namesApart(found, chat) : []
  const answer = found[apart.indexOf(chosen)] ?? found.find(({ name }) => name === chosen)
  const likely = named.length === 0 ? meant(chat, found, now) : undefined
  const open = answer
    ? []
    : named.length > 0
      ? named
      : openBetween(found.slice(0, now.length || found.length), text, likely)
  if (open.length > 1) {
    const among = namesApart(open, chat)
    return { among, ask: words('edit.whichOf', { names: names(among) }) }
  }
  const target = answer ?? open[0] ?? likely
  if (!target) {
    const among = namesApart(found, chat)
    return { among, ask: words('whichFile', { names: names(among) }) }
  }
  const { name, type } = target
  const kind = fileEditKind51(name, type)
  if (kind === 'other' && (media.test(name) || /^(?:image|audio|video)\//i.test(type))) {
    return { error: words('edit.media', { name }) }
  }
  return { target, kind, others: all.filter((one) => one !== target) }
}

/** "Put my address from cv.txt into form.txt" and "Fill in form.txt with what cv.txt says" change the form. */
function isFilled(text: string, { name }: Candidate, both: readonly Candidate[]): boolean {
  const other = both.find((one) => one.name !== name)
  const before = (one: string) => text.slice(0, placeOfName(text, one))
  if (!other) return false
  const between = before(other.name).slice(before(name).length + name.length)
  const isForm = says(text, 'complete') && withOther.test(between)
  return isForm || (says(text, 'put') && into.test(before(name)) && outOf.test(before(other.name)))
}
/** Not "a.txt and b.txt with …" */
const withOther =
  /^["”»]?\s*(?:with|from|using|by|mit|aus|anhand|con|usando|de|avec|à partir|d[’']après|com|a partir)(?!\p{L})|^["”]?\s*[用按]/iu
const into = /(?:^|[^\p{L}])(?:into|in|to|onto|ins|en|a|dans|à|nel|em|no|para)\s+["“„«]?$|[到进入]\s*["“]?$/iu
const outOf = /(?:^|[^\p{L}])(?:from|of|out of|aus|von|de|depuis|da|di|do)\s+["“„«]?$|从\s*["“]?$/iu

/**
 * The one that comes with the request, or else the newest of the chat, if it was made here: also after a change of it has
 * failed, "it" is still that file.
 */
function meant(chat: Chat, found: readonly Candidate[], now: readonly Attachment[]): Candidate | undefined {
  if (found.length === 1 || now.length === 1) return found[0]
  if (now.length > 0) return undefined
  const newest = chat.messages.findLast((message) => message.files?.length || madeIn(message))
  const made = newest && madeIn(newest)
  return made ? found.find(({ name }) => name === made.name) : undefined
}

/**
 * "The contract", among those that came together. Where another file is at hand, only what stands "in the contract" may be meant
 * by it: many a word of a request is the name of some file, too.
 */
function openBetween(found: readonly Candidate[], text: string, likely?: Candidate): Candidate[] {
  const { files, unclear, isPlace } = filesNamed(found, text)
  if (!likely) return unclear ?? files
  return files.length === 1 && isPlace && files[0] !== likely ? [...files, likely] : []
}

/** Those whose whole names the request holds. Of two it asks. "Old plan.txt" names no plan.txt. */
export function fileEditNamed51(found: readonly Candidate[], text: string): Candidate[] {
  const named = found.filter(({ name }) => isNamedIn(text, name))
  const isWithin = (one: Candidate) =>
    named.some(
      ({ name }) =>
        isNamedIn(name, one.name) &&
        !areCalledAlike(name, one.name) &&
        !isNamedIn(text.replaceAll(name, ' '), one.name),
    )
  return named.filter((one) => !isWithin(one))
}

/** "cv.txt", "CV.txt" and "my newest cv.txt": whoever speaks of the one may mean another. */
export const areCalledAlike = (one: string, other: string): boolean => bareName(one) === bareName(other)

const bareName = (name: string): string => {
  const { pieces } = said(name)
  const first = pieces.findIndex((piece) => !is(piece, 'own', 'article', 'little', 'newly', 'fresh', 'last'))
  const bare = name.slice(pieces[first]?.start).toLowerCase()
  return /^[\p{L}\p{N}]+\./u.test(bare) || bare.includes(' ') ? bare : name.toLowerCase()
}
