import { htmlToText } from '#rules/answers/research'
import { type MailPart, shownHtml, shownInMail } from '#rules/pages/shown-in-mail'
import { safely } from '#rules/text'

interface Part {
  head: string
  body: string
}

/**
 * How a saved mail reads: who wrote it, when, about what, its words, and the names of what came with it, which is not read. Some of it is perhaps
 * `unseen` there.
 */
export function textOfMail(source: string, unseen: string[] = [], attached: string[] = []): string {
  const { head, body } = partOf(source)
  const about = aboutOf(head)
  const odd: string[] = []
  const text = shownInMail(asShown({ head, body }, attached, odd))
  // The other half of the mail may have been read.
  unseen.push(...odd.map(textOfPage).filter((words) => text.includes(words)))
  if (attached.length > 0) about.push(`Attachments, which are not read: ${attached.join(', ')}`)
  return `${about.join('\n')}\n\n${text}`.trim()
}

const aboutOf = (head: string) =>
  ['From', 'To', 'Cc', 'Date', 'Subject'].flatMap((name) => {
    const value = decodedWords(fieldOf(head, name))
    return value ? `${name}: ${value}` : []
  })

const deepest = 10

function asShown(part: Part, attached: string[], odd: string[], depth = 0): MailPart {
  const type = typeOf(part)
  const border = valueIn(fieldOf(part.head, 'Content-Type'), 'boundary')
  if (type.startsWith('multipart/') && border && depth <= deepest) {
    const [, ...inner] = `\n${part.body}`.split(`\n--${border}`)
    const own = inner.filter((one) => !one.startsWith('--')).map((one) => partOf(one.replace(/^.*\r?\n/, '')))
    return { type, text: '', parts: own.map((one) => asShown(one, attached, odd, depth + 1)) }
  }
  if (type === 'message/rfc822' && depth <= deepest) {
    const inner = partOf(part.body.trimStart())
    const about = {
      type: 'text/plain',
      text: `[A mail that was sent on]\n${aboutOf(inner.head).join('\n')}`,
      parts: [],
    }
    return { type: 'multipart/mixed', text: '', parts: [about, asShown(inner, attached, odd, depth + 1)] }
  }
  const name = nameOf(part)
  if (name) attached.push(name)
  const said = !name && /^text\/(?:plain|html)$/.test(type) ? wordsOf(part) : ''
  return { type, text: type === 'text/html' ? textOfPage(shownHtml(said, odd)) : said, parts: [] }
}

/** With a line for each line that is shown: a bill would be one long sentence. */
function textOfPage(html: string): string {
  const lines = html.replace(/\s+/g, ' ').replace(/<br\b[^>]*>|<\/(?:tr|p|div|table|h[1-6]|li|ul|ol)\s*>/gi, '$&\n')
  return htmlToText(lines).text.replace(/ *\n */g, '\n')
}

function partOf(source: string): Part {
  // A part may say nothing of itself, and then begins with an empty line.
  const end = /(?:^|\r?\n)\r?\n/.exec(source)
  return end
    ? { head: source.slice(0, end.index), body: source.slice(end.index + end[0].length) }
    : { head: source, body: '' }
}

/** A long field goes on in the next line, which then begins with a blank. */
function fieldOf(head: string, name: string): string {
  const found = new RegExp(`^${name}:[ \\t]*(.*(?:\\r?\\n[ \\t].*)*)`, 'im').exec(head)?.[1] ?? ''
  return found.replace(/\r?\n[ \t]+/g, ' ').trim()
}

const typeOf = ({ head }: Part) => (/^[^;\s]+/.exec(fieldOf(head, 'Content-Type'))?.[0] ?? 'text/plain').toLowerCase()
const valueIn = (field: string, name: string) =>
  new RegExp(`\\b${name}\\*?=(?:"([^"]*)"|([^;\\s]+))`, 'i').exec(field)?.slice(1).find(Boolean) ?? ''

function nameOf({ head }: Part): string {
  const name =
    valueIn(fieldOf(head, 'Content-Disposition'), 'filename') || valueIn(fieldOf(head, 'Content-Type'), 'name')
  const [, encoded] = /^[\w-]*'[\w-]*'(.*)$/.exec(name) ?? []
  return encoded ? safely(() => decodeURIComponent(encoded), encoded) : decodedWords(name)
}

/** The file was read with one letter for each byte, so the bytes are still there. */
function wordsOf(part: Part): string {
  const way = fieldOf(part.head, 'Content-Transfer-Encoding').toLowerCase()
  const plain =
    way === 'base64' ? fromBase64(part.body) : way === 'quoted-printable' ? fromQuoted(part.body) : part.body
  return inEncoding(plain, valueIn(fieldOf(part.head, 'Content-Type'), 'charset'))
}

function fromBase64(text: string): string {
  return safely(() => atob(text.replace(/[^a-z\d+/]/gi, '')), '')
}

function fromQuoted(text: string): string {
  return text
    .replace(/=\r?\n/g, '')
    .replace(/=([\da-f]{2})/gi, (_, code: string) => String.fromCharCode(Number.parseInt(code, 16)))
}

function inEncoding(bytes: string, encoding: string): string {
  const given = Uint8Array.from(bytes, (sign) => sign.charCodeAt(0))
  const decode = (name: string) => new TextDecoder(name).decode(given)
  return safely(() => decode(encoding || 'utf-8'), decode('utf-8'))
}

/** "=?utf-8?Q?Gr=C3=BC=C3=9Fe?=" */
function decodedWords(field: string): string {
  const words = /=\?([^?]+)\?([bq])\?([^?]*)\?=(?:\s+(?==\?))?/gi
  const isPlain = !field.includes('=?')
  return isPlain
    ? inEncoding(field, 'utf-8')
    : field.replace(words, (_, encoding: string, way: string, text: string) =>
        inEncoding(way.toLowerCase() === 'b' ? fromBase64(text) : fromQuoted(text.replaceAll('_', ' ')), encoding),
      )
}
