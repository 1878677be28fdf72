import type { Told } from '#core/says'
import { type Attachment, vxFileRead20 } from '#files/attachment'
import { atDesk } from '#files/desk/call'
import { attachmentStatsLine65 } from '#files/found-in-file'
import { type FilesSays, filesSays } from '#files/says'
import { noteFor } from '#files/tables/note-of-figures'
import { literal } from '#rules/language/literal'
import { cut } from '#rules/text'

/** "1.5 MB"; a file of unknown size has none. */
export function shortSize({ size = 0 }: Attachment): string {
  const [kilobyte, megabyte] = [1024, 1024 * 1024]
  if (size >= megabyte) return `${(size / megabyte).toFixed(1)} MB`
  return size >= kilobyte ? `${Math.round(size / kilobyte)} KB` : `${size} B`
}

/** Of a message that is answered again, the text lies in the store. */
const isRead = (file: Attachment) => vxFileRead20(file) || Boolean(file.attachmentId20 && file.contentLength20)

/** Nothing that could not be read is called ready, nor a source. */
function stateOf(file: Attachment, says: FilesSays = filesSays('')): string {
  if (!isRead(file)) return says('answer.states.unread')
  return says(file.readPartial20 ? 'answer.states.partial' : 'answer.states.ready')
}

const textOf = ({ text, zipText }: Attachment) => text || zipText || ''

/** What the readings have found, a line for each file. */
export function attachmentProcessedBlock65(files: readonly Attachment[]): string {
  const lines = files.flatMap((file) => {
    const found = attachmentStatsLine65(file)
    return found ? `• ${literal(file.name || 'file')} — ${found} · ${stateOf(file)}` : []
  })
  return lines.length > 0 ? ['**Document successfully processed**', ...lines].join('\n') : ''
}

/** Of a picture at most its words were read. Called "read", it would belie the line that nobody has looked at it. */
export function asUnseen(file: Attachment): Attachment {
  const isPicture = file.dataUrl || file.videoFrames
  return isPicture ? { ...file, dataUrl: '', videoFrames: [], readPartial20: true } : file
}

/** How an answer begins that had to do without the document. */
const disclosure = "I couldn't read the document just now — answering from what you sent:"
const places = /\[(?:(?:Page|Slide) \d+|Section: [^\]\n]+)\]/

/** Handing over more would hold up the page. */
const isShort = (text: string) => text.length < 2_000_000

/** An answer from files, with what was read for it and a check of its figures. `told` as in `verifyCalc65`, `others`: the files of before that it may be from. */
export async function composeFileAnswer65(
  text: string,
  attached: readonly Attachment[],
  answer: string,
  told: string = '',
  heard: Told = text,
  others: readonly string[] = [],
): Promise<string> {
  // What was made here says only what its user has written.
  const files = attached.filter(({ name, isOnlyCopy }) => name && !isOnlyCopy)
  if (files.length === 0) return answer
  const says = filesSays(heard)
  const whole = answer.trim()
  const head = whole.startsWith(disclosure) ? disclosure : ''
  const texts = files.map(textOf)
  const hasPlaces = texts.some((one) => places.test(one.slice(0, 10_000)))
  const figures = await atDesk('checkFigures', [
    answer,
    /\d/.test(answer) && !told ? texts.filter((one, at) => !files[at]!.textBegins && isShort(one)) : [],
    told,
  ])
  const sources = [...new Set([...files.filter(isRead).map(({ name }) => name), ...others])].map(literal)
  return [
    head,
    files.map((file) => fileCard(file, says)).join('\n'),
    text.trim() && `${says('answer.asked')}: ${literal(cut(text.trim(), 200))}`,
    // English tells more of what was found in them.
    says.tongue === 'en' && attachmentProcessedBlock65(files),
    whole.slice(head.length).trim(),
    noteFor(heard, figures),
    sources.length > 0 &&
      `${says('answer.source', { names: sources.join(', ') })}${hasPlaces ? ` · ${says('answer.places')}` : ''}`,
  ]
    .filter(Boolean)
    .join('\n\n')
}

/** What a file is called, how long it is and how much of it was read. */
export function fileCard(file: Attachment, says: FilesSays): string {
  const { pageCount20: pages, slideCount65: slides } = file
  const found = [
    pages && says('answer.pages', { count: pages }),
    slides && says('answer.slides', { count: slides }),
    stateOf(file, says),
  ].filter(Boolean)
  return `📎 **${literal(file.name)}** (${shortSize(file)}) · ${found.join(' · ')}`
}
