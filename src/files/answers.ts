/*
 * Puts together the text shown for an answer drawn from attached files. `composeFileAnswer65`
 * drops attachments without a name and those made here, chooses a `Frame` by the language of the
 * question, and has the figures checked at the desk. It then joins the file cards, the question,
 * the statistics, the answer, the check's note and the sources, leaving out whatever is empty. The
 * statistics appear only in the English frame, recognised by identity with `english`. What a file
 * is called, ready, partial or unread, comes from `stateOf` on the cards and in the statistics
 * alike.
 */
import { type Attachment, vxFileRead20 } from '#files/attachment'
import { atDesk } from '#files/desk/call'
import { attachmentStatsLine65 } from '#files/stats'
import { tongueOf } from '#rules/language/languages'
import { literal } from '#rules/language/literal'
import { cut } from '#rules/text'

/** "1.5 MB"; a file of unknown size has none. */
export function shortSize({ size = 0 }: Attachment): string {
  const [kilobyte, megabyte] = [1024, 1024 * 1024]
  if (size >= megabyte) return `${(size / megabyte).toFixed(1)} MB`
  // 1536 bytes become "2 KB", since kilobytes are rounded to whole numbers. One byte short of a
  // megabyte still counts in kilobytes and gives "1024 KB".
  return size >= kilobyte ? `${Math.round(size / kilobyte)} KB` : `${size} B`
}

/** What stands around an answer from files. English tells more of what was found in them. */
interface Frame {
  asked: string
  source: string
  places: string
  states: { ready: string; partial: string; unread: string }
  pages: (count: number) => string
  slides: (count: number) => string
}

/**
 * Only exactly 1 takes the singular, so 0 would read "0 pages"; `card` leaves a count of 0 out
 * before it gets here.
 */
const counted = (one: string, more: string) => (count: number) => `${count} ${count === 1 ? one : more}`

const english: Frame = {
  asked: 'You asked',
  source: 'Source',
  places: 'Page references available',
  states: { ready: 'Ready', partial: 'Partial', unread: 'Not read' },
  pages: counted('page', 'pages'),
  slides: counted('slide', 'slides'),
}

/**
 * Keyed by what `tongueOf` returns. English has no entry on purpose of the lookup: `?? english`
 * must yield that very object, because the statistics block is shown only when `frame ===
 * english`. A separate `en` entry here would make it vanish.
 */
const frames: Readonly<Record<string, Frame>> = {
  de: {
    asked: 'Deine Frage',
    source: 'Quelle',
    places: 'mit Seitenangaben',
    states: { ready: 'gelesen', partial: 'zum Teil gelesen', unread: 'nicht gelesen' },
    pages: counted('Seite', 'Seiten'),
    slides: counted('Folie', 'Folien'),
  },
  es: {
    asked: 'Tu pregunta',
    source: 'Fuente',
    places: 'con números de página',
    states: { ready: 'leído', partial: 'leído en parte', unread: 'sin leer' },
    pages: counted('página', 'páginas'),
    slides: counted('diapositiva', 'diapositivas'),
  },
  fr: {
    asked: 'Ta question',
    source: 'Source',
    places: 'avec les numéros de page',
    states: { ready: 'lu', partial: 'lu en partie', unread: 'non lu' },
    pages: counted('page', 'pages'),
    slides: counted('diapositive', 'diapositives'),
  },
  it: {
    asked: 'La tua domanda',
    source: 'Fonte',
    places: 'con i numeri di pagina',
    states: { ready: 'letto', partial: 'letto in parte', unread: 'non letto' },
    pages: counted('pagina', 'pagine'),
    slides: counted('diapositiva', 'diapositive'),
  },
  pt: {
    asked: 'Sua pergunta',
    source: 'Fonte',
    places: 'com números de página',
    states: { ready: 'lido', partial: 'lido em parte', unread: 'não lido' },
    pages: counted('página', 'páginas'),
    slides: counted('slide', 'slides'),
  },
  zh: {
    asked: '你的问题',
    source: '来源',
    places: '附页码',
    states: { ready: '已读取', partial: '部分读取', unread: '未读取' },
    // The noun has one form for every number, so `counted` isn't needed.
    pages: (count) => `${count} 页`,
    slides: (count) => `${count} 张幻灯片`,
  },
}

/** Nothing that could not be read is called ready, nor a source. */
function stateOf(file: Attachment, { states }: Frame = english): string {
  // This comes first, so a file that wasn't read is "unread" even if it is marked as partly read.
  if (!vxFileRead20(file)) return states.unread
  return file.readPartial20 ? states.partial : states.ready
}

/**
 * `||` rather than `??`, so that an empty `text` also gives way to `zipText`.
 */
const textOf = ({ text, zipText }: Attachment) => text || zipText || ''

/** What the readings have found, a line for each file. */
export function attachmentProcessedBlock65(files: readonly Attachment[]): string {
  // A file without statistics yields an empty list, which `flatMap` drops. `stateOf` gets no frame
  // and so answers in English, like the heading.
  const lines = files.flatMap((file) => {
    const found = attachmentStatsLine65(file)
    return found ? `• ${literal(file.name || 'file')} — ${found} · ${stateOf(file)}` : []
  })
  return lines.length > 0 ? ['**Document successfully processed**', ...lines].join('\n') : ''
}

/** How an answer begins that had to do without the document. */
const disclosure = "I couldn't read the document just now — answering from what you sent:"
/**
 * Matches "[Page 3]", "[Slide 12]" or "[Section: Costs]". Without the `g` flag, `test` keeps no
 * position between calls, so one pattern can serve all texts.
 */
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
  // The answer goes back as it came, untrimmed and without a check of its figures.
  if (files.length === 0) return answer
  const tongue = tongueOf(text)
  const frame = frames[tongue] ?? english
  const whole = answer.trim()
  // The disclosure has to stand above the file cards, so it is taken off the front here and the
  // body below starts at `head.length`. With no disclosure that is 0 and nothing is cut.
  const head = whole.startsWith(disclosure) ? disclosure : ''
  const texts = files.map(textOf)
  // Only the first 10,000 characters of each text are searched; a marker that first appears later
  // doesn't count.
  const hasPlaces = texts.some((one) => places.test(one.slice(0, 10_000)))
  // The texts go along only when the answer has "total" or "sum" as a whole word; "subtotal"
  // doesn't count. `at` finds the right file because `texts` was mapped from `files` in the same
  // order, so neither may be filtered alone before this.
  const { note } = await atDesk('checkFigures', [
    answer,
    /\b(?:total|sum)\b/i.test(answer) ? texts.filter((one, at) => !files[at]!.textBegins && isShort(one)) : [],
    told,
    tongue,
  ])
  // An unread file still gets its card, but isn't named as a source.
  const sources = files.filter(vxFileRead20).map(({ name }) => literal(name))
  return [
    head,
    files.map((file) => card(file, frame)).join('\n'),
    text.trim() && `${frame.asked}: ${literal(cut(text.trim(), 200))}`,
    frame === english && attachmentProcessedBlock65(files),
    whole.slice(head.length).trim(),
    note,
    sources.length > 0 && `${frame.source}: ${sources.join(', ')}${hasPlaces ? ` · ${frame.places}` : ''}`,
  ]
    .filter(Boolean)
    .join('\n\n')
}

/**
 * A missing count or one of 0 is filtered out, while the state always remains. A read PDF of 3
 * pages and 1536 bytes ends in "(2 KB) · 3 pages · Ready".
 */
function card(file: Attachment, frame: Frame): string {
  const { pageCount20: pages, slideCount65: slides } = file
  const found = [pages && frame.pages(pages), slides && frame.slides(slides), stateOf(file, frame)].filter(Boolean)
  return `📎 **${literal(file.name)}** (${shortSize(file)}) · ${found.join(' · ')}`
}
