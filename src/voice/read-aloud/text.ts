import { plainFormulas } from '#render/maths'
import { spokenLanguage } from '#rules/language/spoken'
import { speechText } from '#rules/media/speech'
import { textOf } from '#rules/text'
import { languageSupported105 } from '#voice/read-aloud/engines'
import { VOICE_LIBRARY76 } from '#voice/voices'

/** What is spoken of a text, and what is shown beside the sound instead. */
export interface SpokenForm {
  spoken: string
  links: string[]
  /** "an attachment", "2 code blocks" */
  skipped: string[]
  /** Somebody wants every word as it stands. */
  verbatim: boolean
}

const wantsVerbatim = /\bread\s+(?:(?:it|this|that)\s+)?(?:exactly|verbatim|word for word)\b/i
const address = /`?(https?:\/\/[^\s)>\]`]+)`?/gi

/** Applied in this order. Each pattern stops at the next opening mark: hostile text costs no more. */
const marks: readonly (readonly [RegExp, string])[] = [
  [/`([^`]+)`/g, '$1'],
  [/^[ \t]*>[> \t]*/gm, ''],
  [/^#{1,6}[ \t]+/gm, ''],
  [/\*\*([^*]+)\*\*/g, '$1'],
  [/__([^_]+)__/g, '$1'],
  [/(?<!\d ?)\*(?!\s)([^*]+)(?<!\s)\*/g, '$1'],
  [/(?<!\S)_([^_]+)_(?![\p{L}\d])/gu, '$1'],
  [/~~([^~]+)~~/g, '$1'],
  [/^[ \t]*[-*+][ \t]+/gm, ''],
  [/^[ \t]*\d+[.)][ \t]+/gm, ''],
  [/[ \t]+/g, ' '],
  [/\n{3,}/g, '\n\n'],
]

/**
 * Line breaks stay: they tell who speaks, and where one takes breath. So do addresses where somebody reads along
 * (`isRead`).
 */
export function prepareSpokenText105(
  raw: unknown,
  { verbatim = false, isRead = false }: { verbatim?: boolean; isRead?: boolean } = {},
): SpokenForm {
  const text = textOf(raw)
  if (verbatim || wantsVerbatim.test(text)) {
    return {
      spoken: text,
      links: [...new Set(Array.from(text.matchAll(address), ([, link]) => link!))],
      skipped: [],
      verbatim: true,
    }
  }
  const links: string[] = []
  const skipped: string[] = []
  const keep = (link: string) => void (links.includes(link) || links.push(link))
  let codeBlocks = 0
  const prose = text
    .replace(/```[\s\S]*?```/g, () => {
      codeBlocks += 1
      return ''
    })
    .replace(/\[\d{1,3}\]/g, '')
    .replace(/!?\[([^[\]]*)\]\((https?:\/\/[^\s()]*(?:\([^\s()]*\)[^\s()]*)*)\)/g, (_, label: string, link: string) => {
      keep(link)
      return label
    })
    // "Settings → Models", a mailbox and a number lead somewhere too.
    .replace(/\[([^[\]]*)\]\([a-z][\w+.-]*:[^\s()]*\)/gi, '$1')
    .replace(address, (_, link: string) => {
      keep(link)
      return isRead ? link : ''
    })
    .replace(/\[(?:file|image|audio|video|attachment):[^[\]]*\]/gi, () => {
      skipped.push('an attachment')
      return ''
    })
    .replace(/^[ \t]*\|.*\|[ \t]*$/gm, tableRow)
  if (codeBlocks > 0) skipped.push(codeBlocks === 1 ? 'a code block' : `${codeBlocks} code blocks`)
  const spoken = marks.reduce((rest, [mark, kept]) => rest.replace(mark, kept), plainFormulas(prose)).trim()
  return { spoken, links, skipped, verbatim: false }
}

/** "| Monday | 3 mm |" is said as "Monday, 3 mm". */
function tableRow(row: string): string {
  const cells = row.split('|').map((cell) => cell.trim())
  return cells.every((cell) => /^:?-*:?$/.test(cell)) ? '' : cells.filter(Boolean).join(', ')
}

export interface DialoguePart {
  /** Null where nobody is named. */
  speaker: string | null
  text: string
}

const word = `[A-Z][A-Za-z'’-]{1,20}`
const speakerLine = new RegExp(`^(${word}(?: ${word})?):\\s+(\\S.*)$`)

/** Who says what, where lines begin with a name and a colon. */
export function splitDialogue105(text: string): DialoguePart[] {
  const parts: DialoguePart[] = []
  for (const line of text.split('\n')) {
    const [, name, said = ''] = speakerLine.exec(line) ?? []
    const speaker = name && !name.includes('http') ? name : undefined
    const last = parts.at(-1)
    if (last && (speaker === undefined || speaker === last.speaker)) last.text += `\n${speaker ? said : line}`
    else parts.push({ speaker: speaker ?? null, text: speaker ? said : line })
  }
  return parts.map((part) => ({ ...part, text: part.text.trim() })).filter(({ text }) => text)
}

/** The first speaker and whoever tells the story have the voice that the user has picked; the others get the rest in turn. */
export function voiceForSpeaker105(speaker: string | null, speakers: readonly string[], picked: string = ''): string {
  const own = picked || VOICE_LIBRARY76[0]!.id
  const place = speaker === null ? -1 : speakers.indexOf(speaker)
  const others = VOICE_LIBRARY76.map(({ id }) => id).filter((id) => id !== own)
  return place < 1 ? own : others[(place - 1) % others.length]!
}

export function checkLanguage105(text: string, expected?: string): { lang: string; supported: boolean } {
  const lang = spokenLanguage(text, expected)
  return { lang, supported: languageSupported105(lang) }
}

/** Shorter lines weren't broken for want of room. */
const wrapped = 50

/** Bare prose. A line that ends without a stop gets one, or a list would be one long sentence. */
export function proseOf(text: string): string {
  const lines = text.split('\n')
  const said = lines.map((line, place) => {
    const prose = speechText(line)
    const next = lines.slice(place + 1).find((other) => other.trim())
    const isBroken = line.length >= wrapped && lines[place + 1]?.trim() && /^\s*\p{Ll}/u.test(next ?? '')
    const goesOn = !next || isBroken
    return /[\p{L}\p{N}\p{M})"”’]$/u.test(prose) && !goesOn ? `${prose}.` : prose
  })
  return said.filter(Boolean).join(' ')
}
