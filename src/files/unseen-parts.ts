import { unseenAnyhow } from '#rules/pages/shown-in-mail'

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
  if (/\.zip$/i.test(name)) return partsOfArchive(text)
  if (/\.(?:txt|text|log|eml)$/i.test(name)) return partsOfLines(text)
  if (/\.(?:vcf|ics)$/i.test(name)) return partsOfCard(text)
  if (!/\.(?:html?|md|markdown|svg)$/i.test(name)) return null
  const links = /\.(?:md|markdown)$/i.test(name) ? (text.match(definition) ?? []) : []
  const [first = '', ...others] = text.replace(links.length > 0 ? definition : '', '').split('<!--')
  const notes = others.map((one) => one.split('-->', 1)[0]!)
  const rest = [first, ...others.map((one) => one.split('-->').slice(1).join('-->'))].join(' ')
  const { unseen, shown } = unseenAnyhow(rest)
  const said = Array.from(rest.matchAll(inTags), ([, words = '', held = '']) => words || held)
  return { unseen: [...links, ...notes, ...unseen, ...said], shown: shown.replace(/<[^<>]*>/g, ' ') }
}

/** Whoever unpacks it sees no file whose name begins with a point, nor what lies in such a folder. */
function partsOfArchive(text: string): Parts {
  const [list = '', ...files] = text.split(/^(?=\[Project File: )/m)
  const isHidden = (file: string) => /^\[Project File: (?:[^\n]*\/)?\./.test(file)
  const shown = files.filter((file) => !isHidden(file))
  return {
    unseen: files.filter(isHidden).flatMap((file) => file.split('\n').slice(1)),
    shown: [list, ...shown].join('\n'),
  }
}

/** "[lake]: https://lake.example", to which other places of a note lead. A footnote is shown. */
const definition = /^ {0,3}\[(?!\^)[^\]\n]+\]:.*$/gm

/** Of a card or an appointment, all else is there for programs. What these have added has been looked at as it was read. */
function partsOfCard(text: string): Parts {
  const lines = text.replace(/\r?\n[ \t]/g, '').split(/\r?\n/)
  const others = lines.filter((line) => !onCard.test(line))
  return {
    unseen: others.map((line) => line.slice(line.indexOf(':') + 1)),
    shown: lines.filter((line) => onCard.test(line)).join('\n'),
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
