import { textOfMail } from '#files/readers/mail'
import { oldEncodingOf } from '#files/readers/old-encodings'
import { textOfRtf } from '#files/readers/rtf'
import { VX_BINARY_EXT20, VX_TEXT_EXT20 } from '#files/text-endings'
import { lettersOf } from '#rules/media/base64'
import { unseenOnPage } from '#rules/pages/shown-in-mail'

/** How much of a file is looked at before all of it is read. */
export const VX_TEXT_SNIFF_LIMIT20 = 8 * 1024

const textTypes = /^(?:text\/.*|application\/(?:json|xml|javascript|x-javascript|sql|x-yaml|toml))$/i

/** By name and type alone. */
export function vxIsKnownText20({ name, type }: { name: string; type: string }): boolean {
  return !VX_BINARY_EXT20.test(name) && (textTypes.test(type) || VX_TEXT_EXT20.test(name))
}

/** What no text holds: control characters other than tab and line breaks, and what is left of broken letters. */
const notInText = /[^\P{Cc}\t\n\r]|\uFFFD/u

export function vxLooksLikeText20(bytes: ArrayBuffer | Uint8Array): boolean {
  return !notInText.test(new TextDecoder().decode(bytes))
}

export type TextRead =
  | { ok: true; text: string; truncated: false; reason: null; unseen?: string; unread?: string }
  | { ok: false; text: ''; truncated: false; reason: string }

/** The whole text of a file, or why there is none: what is no text is never passed off as some. */
export async function vxReadTextAttachment20(file: File): Promise<TextRead> {
  if (!(file instanceof Blob)) return refused('invalid-file')
  if (VX_BINARY_EXT20.test(file.name)) return refused('binary-file')
  const isKnown = vxIsKnownText20(file)
  const start = new Uint8Array(await file.slice(0, VX_TEXT_SNIFF_LIMIT20).arrayBuffer())
  const decode = decoderFor(start, isKnown)
  // The cut may have split a letter, which the stream keeps back.
  if (!decode || notInText.test(decode(start, true))) return refused('binary-content')
  if (start.length === 0 && !isKnown) return refused('empty-unknown-file')
  const bytes = new Uint8Array(await file.arrayBuffer())
  const text = decode(bytes)
  if (notInText.test(text)) return refused('binary-content')
  const inside = forms.find(({ ending, start }) => ending.test(file.name) && start.test(text))
  const odd: string[] = []
  const attached: string[] = []
  const said = inside ? inside.read(lettersOf(bytes), odd, attached) : text
  // Its user may want to change the file, so all of it is read.
  const unseen = /\.html?$/i.test(file.name)
    ? unseenOnPage(text).unseen
    : unseenOnCard(file.name, text) || odd.join(' ')
  const unread = attached.join(', ')
  return said.trim()
    ? { ok: true, text: said, truncated: false, reason: null, ...(unseen && { unseen }), ...(unread && { unread }) }
    : refused('empty-file')
}

/**
 * Who opens a card or an appointment sees nothing of what a program has added for itself, be it a number or a sentence. What stands there for all
 * to see as well is told already.
 */
function unseenOnCard(name: string, text: string): string {
  if (!/\.(?:vcf|ics)$/i.test(name)) return ''
  const lines = text.replace(/\r?\n[ \t]/g, '').split(/\r?\n/)
  const isOwn = (line: string) => /^(?:item\d+\.)?X-/i.test(line)
  const shown = lines.filter((line) => !isOwn(line)).join('\n')
  const added = lines.flatMap((line) => (isOwn(line) ? line.slice(line.indexOf(':') + 1).trim() : []))
  const says = (value: string) => /(?:\d[ ()/-]?){7}|(?:\p{L}+ ){3}\p{L}/u.test(value) && !shown.includes(value)
  return added.flatMap((value) => (says(value) ? `[${value}]` : [])).join(' ')
}

/** Texts that are written for programs: what they say stands between what they do. */
const forms: readonly {
  ending: RegExp
  start: RegExp
  read(source: string, odd: string[], attached: string[]): string
}[] = [
  { ending: /\.rtf$/i, start: /^\{\\rtf/, read: textOfRtf },
  { ending: /\.eml$/i, start: /^[\w-]+:/, read: textOfMail },
]

function refused(reason: string): TextRead {
  return { ok: false, text: '', truncated: false, reason }
}

/** What a member of an archive says that counts as text by its name. */
export function decodeKnownText(bytes: Uint8Array): string {
  return new TextDecoder(encodingOf(bytes)).decode(bytes)
}

/** Null for what is none, whatever its name says. */
export function textIn(bytes: Uint8Array): string | null {
  const text = decodeKnownText(bytes)
  return notInText.test(text) ? null : text
}

/** How the letters of a text are written. */
export const encodingOf = (bytes: Uint8Array): string => encodingIn(bytes.subarray(0, VX_TEXT_SNIFF_LIMIT20), true)!

type Decode = (bytes: Uint8Array, isCut?: boolean) => string

function decoderFor(start: Uint8Array, isKnownText: boolean): Decode | null {
  const encoding = encodingIn(start, isKnownText)
  return encoding === null ? null : (bytes, stream = false) => new TextDecoder(encoding).decode(bytes, { stream })
}

/**
 * Almost every text is UTF-8. Older Windows programs write UTF-16 with a mark before it, or one byte for each letter: a
 * table saved by a German Excel would otherwise be refused for its first "ä".
 */
function encodingIn(start: Uint8Array, isKnownText: boolean): string | null {
  if (start[0] === 0xff && start[1] === 0xfe) return 'utf-16le'
  if (start[0] === 0xfe && start[1] === 0xff) return 'utf-16be'
  // The cut may have split a letter, which the stream keeps back.
  const isBroken = new TextDecoder().decode(start, { stream: true }).includes('\uFFFD')
  if (!isBroken) return 'utf-8'
  return isKnownText ? oldEncodingOf(start) : null
}
