import { textsIn } from '#rules/language/words-in-a-row'
import { unseenAnyhow } from '#rules/pages/shown-in-mail'
import { listOf, recordOf } from '#rules/record'
import { safely } from '#rules/text'

/** What a text says for programs alone, part by part, and what is left for whoever opens it. */
export interface Parts {
  unseen: string[]
  shown: string
}

/**
 * Of a page, a note or an archive. Pages are full of such words, and hardly any of them matter: only whoever tells something out of them has to say so. Null
 * for all other files, whose readers look for hidden words themselves.
 */
export function partsOfText(name: string, text: string): Parts | null {
  if (/\.(?:zip|epub)$/i.test(name)) return partsOfArchive(text)
  if (/\.(?:txt|text|log|eml)$/i.test(name)) return partsOfLines(text)
  if (/\.(?:vcf|ics)$/i.test(name)) return partsOfCard(text)
  if (/\.(?:vtt|srt)$/i.test(name)) return partsOfSubtitles(text)
  if (/\.ipynb$/i.test(name)) return partsOfNotebook(text)
  if (!/\.(?:html?|md|markdown|svg)$/i.test(name)) return null
  const links = /\.(?:md|markdown)$/i.test(name) ? (text.match(definition) ?? []) : []
  const [first = '', ...others] = text.replace(links.length > 0 ? definition : '', '').split('<!--')
  const notes = others.map((one) => one.split('-->', 1)[0]!)
  const rest = [first, ...others.map((one) => one.split('-->').slice(1).join('-->'))].join(' ')
  const { unseen, shown } = unseenAnyhow(rest)
  const said = Array.from(rest.matchAll(inTags), ([, words = '', held = '']) => words || held)
  return { unseen: [...links, ...notes, ...unseen, ...said], shown: shown.replace(/<[^<>]*>/g, ' ') }
}

/** Whoever unpacks it sees no file whose name begins with a point, nor what lies in such a folder, and of the others what each shows. */
function partsOfArchive(text: string): Parts {
  const [list = '', ...files] = text.split(/^(?=\[Project File: )/m)
  const pathOf = (file: string) => /^[^\n]*/.exec(file)![0]
  // Of two that are called the same, the last takes the place of the other.
  const lasting = new Set(new Map(files.map((file) => [pathOf(file), file])).values())
  const parts = files.map((file): Parts => {
    const [, path = '', inside = ''] = /^\[Project File: ([^\n]*)\]\n([\s\S]*)$/.exec(file) ?? []
    if (/^(?:.*\/)?\./.test(path) || !lasting.has(file)) return { unseen: inside.split('\n'), shown: '' }
    return partsOfText(path, inside) ?? { unseen: [], shown: file }
  })
  return { unseen: parts.flatMap(({ unseen }) => unseen), shown: [list, ...parts.map(({ shown }) => shown)].join('\n') }
}

/** What a player doesn't show stands between the rest, or at an hour that no film has. */
function partsOfSubtitles(text: string): Parts {
  const blocks = text.split(/(?:\r?\n){2,}/)
  const isNote = (block: string) => /^(?:NOTE|STYLE|REGION)\b|^(?:[^\n]*\n)?[1-9]\d+:\d\d:\d\d[.,]\d/.test(block)
  return { unseen: blocks.filter(isNote), shown: blocks.filter((block) => !isNote(block)).join('\n') }
}

/** A notebook shows its cells and what these have come to. All else in it is there for programs. */
function partsOfNotebook(text: string): Parts | null {
  const noted: unknown[] = []
  const withoutNotes = (name: string, value: unknown) => (name === 'metadata' ? void noted.push(value) : value)
  const notebook = recordOf(safely<unknown>(() => JSON.parse(text, withoutNotes), null))
  const cells = listOf(notebook.cells).map(recordOf)
  const inView = cells.flatMap(({ source, outputs }) => textsIn([source, outputs]))
  const others = cells.map(({ source: _, outputs: __, ...more }) => more)
  const { unseen, shown } = partsOfText('.md', inView.join('\n'))!
  return cells.length > 0 ? { unseen: [...unseen, ...textsIn([noted, { ...notebook, cells: others }])], shown } : null
}

/** "[lake]: https://lake.example", to which other places of a note lead. A footnote is shown. */
const definition = /^ {0,3}\[(?!\^)[^\]\n]+\]:.*$/gm

/** Of a card or an appointment, all else is there for programs. No calendar shows a journal. What these have added has been looked at as it was read. */
function partsOfCard(text: string): Parts {
  const lines = text.replace(/\r?\n[ \t]/g, '').split(/\r?\n/)
  let within = ''
  const seen = new Set<number>()
  for (const [at, line] of lines.entries()) {
    within ||= /^BEGIN:(VJOURNAL|VFREEBUSY|VTIMEZONE)\s*$/i.exec(line)?.[1] ?? ''
    if (!within && onCard.test(line)) seen.add(at)
    if (within && line.trim().toUpperCase() === `END:${within.toUpperCase()}`) within = ''
  }
  return {
    unseen: lines.flatMap((line, at) => (seen.has(at) ? [] : line.slice(line.indexOf(':') + 1))),
    shown: lines.filter((_, at) => seen.has(at)).join('\n'),
  }
}
const onCard =
  /^(?:item\d+\.)?(?:X-[\w-]+|FN|N|NICKNAME|ORG|TITLE|ROLE|TEL|EMAIL|IMPP|ADR|LABEL|URL|NOTE|BDAY|ANNIVERSARY|RELATED|SUMMARY|DESCRIPTION|LOCATION|DTSTART|DTEND|DUE|DURATION|RRULE|ORGANIZER|ATTENDEE|COMMENT|CONTACT|CATEGORIES)[;:]/i

/** Nobody looks for more beside a line that has ended, nor far below the last one. */
function partsOfLines(text: string): Parts {
  const unseen: string[] = []
  const shown = text.replace(/[^\S\n]{200}[^\n]*/g, (more) => {
    unseen.push(more.trim())
    return ''
  })
  const [above = '', ...below] = shown.trim().split(/\n(?:[^\S\n]*\n){200,}/)
  return { unseen: [...unseen, ...below], shown: above }
}

/** For search engines, for those who can't see a picture, and what a form holds for itself */
const inTags =
  /\s(?:alt|aria-[a-z]+|content|title|summary|data-[\w-]+)="([^"<>]{10,500})"|<input\s[^<>]{0,200}hidden[^<>]{0,200}value="([^"<>]{10,500})"/gi
