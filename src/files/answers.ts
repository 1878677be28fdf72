import { type Attachment, vxFileRead20 } from '#files/attachment'
import { atDesk } from '#files/desk/call'
import { attachmentStatsLine65 } from '#files/stats'
import { literal } from '#rules/language/literal'
import { cut } from '#rules/text'

/** "1.5 MB"; a file of unknown size has none. */
export function shortSize({ size = 0 }: Attachment): string {
  const [kilobyte, megabyte] = [1024, 1024 * 1024]
  if (size >= megabyte) return `${(size / megabyte).toFixed(1)} MB`
  return size >= kilobyte ? `${Math.round(size / kilobyte)} KB` : `${size} B`
}

/** Nothing that could not be read is called ready, nor a source. */
function stateOf(file: Attachment): string {
  if (!vxFileRead20(file)) return 'Not read'
  return file.readPartial20 ? 'Partial' : 'Ready'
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

/** How an answer begins that had to do without the document. */
const disclosure = "I couldn't read the document just now — answering from what you sent:"
const places = /\[(?:(?:Page|Slide) \d+|Section: [^\]\n]+)\]/

/** Handing over more would hold up the page. */
const isShort = (text: string) => text.length < 2_000_000

/** An answer from files, with what was read for it and a check of its figures. `told` as in `verifyCalc65`. */
export async function composeFileAnswer65(
  text: string,
  attached: readonly Attachment[],
  answer: string,
  told: string = '',
): Promise<string> {
  // What was made here says only what its user has written.
  const files = attached.filter(({ name, isOnlyCopy }) => name && !isOnlyCopy)
  if (files.length === 0) return answer
  const whole = answer.trim()
  const head = whole.startsWith(disclosure) ? disclosure : ''
  const texts = files.map(textOf)
  const hasPlaces = texts.some((one) => places.test(one.slice(0, 10_000)))
  const { note } = await atDesk('checkFigures', [
    answer,
    /\b(?:total|sum)\b/i.test(answer) ? texts.filter((one, at) => !files[at]!.textBegins && isShort(one)) : [],
    told,
  ])
  const sources = files.filter(vxFileRead20).map(({ name }) => literal(name))
  return [
    head,
    files.map(card).join('\n'),
    text.trim() && `You asked: ${literal(cut(text.trim(), 200))}`,
    attachmentProcessedBlock65(files),
    whole.slice(head.length).trim(),
    note,
    sources.length > 0 && `Source: ${sources.join(', ')}${hasPlaces ? ' · Page references available' : ''}`,
  ]
    .filter(Boolean)
    .join('\n\n')
}

function card(file: Attachment): string {
  const count = (number: number | undefined, noun: string) => number && `${number} ${noun}${number === 1 ? '' : 's'}`
  const found = [count(file.pageCount20, 'page'), count(file.slideCount65, 'slide'), stateOf(file)].filter(Boolean)
  return `📎 **${literal(file.name)}** (${shortSize(file)}) · ${found.join(' · ')}`
}
