import { nameGiven } from '#documents/ordered-document'

const name = String.raw`[a-z0-9][a-z0-9 _.-]{0,200}\.[a-z]{2,5}`
const phrasings = [
  // "Save this as a PDF and call it rent.pdf"
  new RegExp(`\\b(?:name|call) (?:it|this|the file)\\s+["'\`]?(${name})["'\`]?`, 'i'),
  new RegExp(`\\b(?:name|call|save|label)\\s+(?:(?:it|this|the file)\\s+)?(?:as\\s+)?["'\`]?(${name})["'\`]?`, 'i'),
  new RegExp(`\\bnamed\\s+["'\`]?(${name})`, 'i'),
  /\b(?:name|call) it\s+["'`]([\p{L}0-9][\p{L}0-9 _.-]{0,60})["'`]/iu,
]

/** The name that a file is to have by the user's words, with the given ending where there is one. Else empty. */
export function parseNamedFile(text: string, ending: string = ''): string {
  return asFileName(phrasings.map((phrasing) => phrasing.exec(text)?.[1]).find(Boolean) ?? '', ending)
}

function asFileName(said: string, ending: string): string {
  const clean = said
    .trim()
    .replace(/[\\/:*?"<>|]/g, '')
    .replace(/\s+/g, ' ')
  if (!clean) return ''
  return (ending ? `${clean.replace(/\.[a-z0-9]{1,5}$/i, '')}.${ending}` : clean).slice(0, 90)
}

/** The same, and also where it is a PDF “called Summer” or goes “into trip.zip”. */
export function nameAsked(text: string, ending: string): string {
  const given = nameGiven(text)
  if (!given) return parseNamedFile(text, ending)
  return given.length > longestGiven ? '' : asFileName(given, ending)
}

/** More words are a sentence that goes on. */
const longestGiven = 60

const units: Readonly<Record<string, number>> = { k: 1024, m: 1024 ** 2, g: 1024 ** 3 }
const amount = String.raw`(?<!\d)(\d+(?:[.,]\d+)?)\s*([kmg])[bo]\b`
const sizes = [
  new RegExp(`(?:less than|under|below|maximum|max|at most|no more than)\\s*${amount}`, 'i'),
  new RegExp(amount, 'i'),
]

/** How large a file may be by the user's words, in bytes. 0 when they name no size. */
export function parseSizeCap(text: string): number {
  const [, number, unit] = sizes.map((size) => size.exec(text)).find(Boolean) ?? []
  return number && unit ? Math.round(Number(number.replace(',', '.')) * units[unit.toLowerCase()]!) : 0
}

const limit = new RegExp(
  `(?:(?:less than|under|below|max(?:imum|imal)?\\.?|at most|no more than|auf|unter|höchstens|menos de|máximo|moins de|meno di)\\s+){0,3}${amount}`,
  'i',
)

/** "Make it smaller, max 1 MB" without what it says of the size. Null where it names none. */
export function withoutSizeCap(text: string): string | null {
  return limit.test(text) ? text.replace(limit, '') : null
}

/** Where a text names a file, or -1. As a word of its own: "main.py" isn't meant by "domain.py". */
export function placeOfName(text: string, name: string): number {
  const [asked, wanted] = [text.toLowerCase(), name.toLowerCase()]
  for (let at = asked.indexOf(wanted); at >= 0; at = asked.indexOf(wanted, at + 1)) {
    const isPart =
      /[\p{L}\p{N}_.-]/u.test(asked[at - 1] ?? ' ') || /[\p{L}\p{N}_]/u.test(asked[at + wanted.length] ?? ' ')
    if (!isPart) return at
  }
  return -1
}

export const isNamedIn = (text: string, name: string): boolean => placeOfName(text, name) >= 0

/** The same for a file of a project, which may be called "the README" or "LICENSE" without its ending. */
export function isFileNamedIn(text: string, path: string): boolean {
  const name = path.slice(path.lastIndexOf('/') + 1)
  const [bare = ''] = /^[A-Z]{4,}(?=\.(?:md|txt|rst)$|$)/.exec(name) ?? []
  const isBare = bare === 'README' || text.includes(bare)
  return isNamedIn(text, name) || (bare !== '' && isBare && isNamedIn(text, bare))
}
