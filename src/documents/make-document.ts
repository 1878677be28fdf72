import { knownLinksIn } from '#chats/messages/known-links'
import { holdsOthersWords } from '#chats/others-words'
import { isOurs } from '#chats/writing/made-up-address'
import type { Chat } from '#core/records'
import { state } from '#core/state'
import { userZone } from '#core/zone'
import { writePdf } from '#documents/make-pdf'
import { chartLine } from '#documents/office/chart-line'
import type { PaperKind, Refused } from '#documents/office/of-answer'
import type { LeftCell } from '#documents/office/results-in-text'
import { slideLevel, withoutSlideNumber } from '#documents/office/slide-level'
import { picturesFor, picturesIn } from '#documents/pictures'
import { numbered } from '#files/changes/line-edits'
import { atDesk } from '#files/desk/call'
import { isAble } from '#models/abilities'
import { writtenOut } from '#render/written-out'
import { regionOf, usesLetterPaper } from '#rules/language/region'
import { safeFilename } from '#rules/safety/paths'
import { cut, shortenTitle } from '#rules/text'
import { once } from '#rules/worked-out-once'

const office = 'application/vnd.openxmlformats-officedocument'

interface Kind {
  what: string
  ending: string
  type: string
  /** How its text is written. */
  form: string
}

const formulas =
  'What is worked out in a table, such as a total, is a formula: =SUM(D2:D5), =B2*C2 or =D6*19%. The head of the table is row 1, its first column A, and the app puts the result there.'

/** The files that are made of Markdown. */
export const paperKinds: Readonly<Record<PaperKind, Kind>> = {
  word: {
    what: 'a Word document',
    ending: 'docx',
    type: `${office}.wordprocessingml.document`,
    form: `Use headings, paragraphs, lists and tables as a careful person would. A line to write on is ____, a box to tick is [ ]. A comment in the margin stands below its paragraph as a line "> Comment: …". ${formulas}`,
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
    form: 'Each table becomes a sheet, named by the heading above it, with the text before and after it. What can be worked out is a formula, such as =SUM(B2:B5), =B2*C2 or =EDATE(A2,1): the head of the table is row 1, its first column A, and functions go by the English names that Excel has for them. For a chart, write a line "Chart: bar", "Chart: line" or "Chart: pie" below the table.',
  },
  pdf: {
    what: 'a PDF',
    ending: 'pdf',
    type: 'application/pdf',
    form: `Use headings, paragraphs, lists and tables as a careful person would. ${formulas}`,
  },
}

/** What a model is told of pictures, where there are any to be had. */
export function picturesNote(chat: Chat): string {
  const { length } = picturesIn(chat)
  const own =
    length > 0 &&
    `those of this conversation are ![what it shows](picture1)${length > 1 ? ` to (picture${length})` : ''}`
  const fresh = isAble('pictures') && 'a new one is made by ![what it shows, in ten words](new)'
  const ways = [own, fresh].filter(Boolean)
  return ways.length > 0
    ? ` Where the user wants pictures, each stands on a line of its own: ${ways.join(', and ')}.`
    : ''
}

export interface Paper {
  blob: Blob
  /** With the addresses of the pictures that were made for it, and with its formulas: it is what changes begin with. */
  text: string
  /** The same as it is read, with what its tables work out. */
  shown: string
  /** Cells of a letter or a PDF that can't be worked out. */
  left: LeftCell[]
  /** So many pictures could not be had. */
  missing: number
}

const leadsOut = /^(?:https?:|[/\\]{2})/i

/**
 * A file is opened far from this chat, where nobody asks before a link in it opens. So an address that a model has put together, or that strangers
 * have brought up, stands there in full, as it does in the chat.
 */
function mayHideIn(markdown: string, chat: Chat): (address: string, words?: string) => boolean {
  if (!holdsOthersWords(chat)) return () => true
  const known = once(() => knownLinksIn(markdown, chat))
  const isOut = (address: string) => leadsOut.test(address) && URL.canParse(address, location.href)
  return (address, words) => words === undefined && (!isOut(address) || isOurs(address) || known().includes(address))
}

/** Makes a file of its text, or says what is wrong with that. */
export async function makePaper(
  kind: PaperKind,
  markdown: string,
  name: string,
  chat: Chat,
  { signal, isOurs = true }: { signal?: AbortSignal; isOurs?: boolean } = {},
): Promise<Paper | Refused> {
  const plain = writtenOut(markdown, mayHideIn(markdown, chat))
  const { text: written, images, missing } = await picturesFor(plain, chat, isOurs)
  const { shown, left } = await asRead(kind, written, isOurs, holdsOthersWords(chat))
  const text = kind === 'sheet' ? written : shown
  const paper = { text: written, shown, left, missing }
  if (kind === 'pdf') {
    // A letter has no title, and a file that is made anew has its head already.
    const called = cut(name.replace(/\.pdf$/i, '').replaceAll('-', ' '), 60)
    const blob = await writePdf({ called, text, isMarkdown: true, images })
    if (blob) return { blob, ...paper }
    return { error: 'Nothing on this device can set all of its letters.', fault: { kind: 'letters' } }
  }
  const frame = {
    title: titleOf(text) || 'Document',
    images,
    author: state.displayName176,
    paper: usesLetterPaper(regionOf(userZone(), navigator.languages)) ? 'letter' : 'a4',
  } as const
  const made = await atDesk('officeOf', [kind, text, frame], { signal })
  if ('error' in made) return made
  return { blob: new Blob([made.bytes], { type: paperKinds[kind].type }), ...paper }
}

/** A text as the reader of its file sees it. */
export async function asRead(
  kind: PaperKind,
  markdown: string,
  isOurs: boolean = true,
  mayBeSteered: boolean = false,
): Promise<Pick<Paper, 'shown' | 'left'>> {
  const { text, left } = await atDesk('withResults', [markdown, isOurs, kind === 'sheet' && mayBeSteered])
  // A workbook works it out by itself, and says what it can't.
  return kind === 'sheet' ? { shown: withoutChartLines(text), left: [] } : { shown: text, left }
}

/** They are meant for whoever draws the chart. */
const withoutChartLines = (text: string) =>
  text
    .split('\n')
    .filter((line) => !chartLine.test(line))
    .join('\n')
    .trimEnd()

export function titleOf(markdown: string): string {
  const [, title = ''] = /^\s*#{1,3} +(.{2,}?)\s*#*$/m.exec(markdown) ?? []
  return title.replace(/[*_`]/g, '').trim()
}

/** A name for the file of a text, or nothing for one without a title. Signs that no name may hold leave no gaps. */
export function nameFor(markdown: string): string {
  const title = withoutSlideNumber(titleOf(markdown)).replace(/\s*[:：/\\|]\s*/g, ' - ')
  return title && safeFilename(shortenTitle(title.replace(/["?*<>]/g, '').trim(), 80).replace(/[\s.…]+$/, ''))
}

/**
 * A letter has no title. It is called by its subject, or else by whom it greets, and any other text by its first words. What
 * stands below a table only remarks on it.
 */
export function nameByText(markdown: string): string {
  const lines = markdown
    .split(/^\s*\|/m, 1)[0]!
    .split('\n', 40)
    .map((line) => line.replace(/^[\s>*_+-]+|[*_\s]+$/g, ''))
    .filter((line) => /\p{L}{2}/u.test(line) && gapsIn(line).length === 0)
  const subject = lines.flatMap((line) => subjectOf.exec(line)?.[1] ?? [])
  const greeting = lines.slice(0, 12).filter((line) => line.length <= 60 && /^\P{N}+[,:，：]$/u.test(line))
  const [first = ''] = [...subject, ...greeting, ...lines]
  return first && nameFor(`# ${shortenTitle(first.replace(/[\s,.:，：]+$/, ''), 50)}`)
}
const subjectOf =
  /^(?:subject|re|betreff|betr\.?|objet|asunto|oggetto|assunto|onderwerp|ämne|temat|konu|主题|件名)\W{0,4}[:：]\W*(.+)$/iu

/** What somebody has still to write into a document, such as "[Your Name]". */
export function gapsIn(markdown: string): string[] {
  const gaps = markdown.matchAll(/\[((?=[\p{Lu}\p{Lo}])[^[\]\d\n]{2,40})\](?!\()/gu)
  return [...new Set(Array.from(gaps, ([, gap]) => gap!.trim()))]
}

export function paperKindOf(name: string): PaperKind | null {
  const kinds = Object.keys(paperKinds) as PaperKind[]
  return kinds.find((kind) => name.toLowerCase().endsWith(`.${paperKinds[kind].ending}`)) ?? null
}

/** The numbered lines of a text, in a deck with the numbers of its slides: "the second one" is hard to count. */
export async function shownFor(kind: PaperKind, lines: readonly string[]): Promise<string> {
  if (kind !== 'slides') return numbered(lines)
  const starts = await atDesk('slideStarts', [lines.join('\n')])
  const levels = lines.map((line) => /^#{1,4}(?= )/.exec(line)?.[0].length ?? 0)
  const deepest = slideLevel(levels)
  let slide = 0
  return numbered(lines)
    .split('\n')
    .map((line, place) => {
      const level = levels[place]!
      if (level === 0 || level > deepest) return line
      slide += 1
      return `[Slide ${starts[slide - 1] ?? slide}]\n${line}`
    })
    .join('\n')
}
