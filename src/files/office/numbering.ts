/*
 * Works out the marks that Word shows before list paragraphs, which are computed from the
 * numbering part and not stored with the text. `listsIn` reads the levels of each list once, and
 * the function that `marksOf` returns keeps running counts per list. Because of these counts it
 * has to be called once for each list paragraph, in the order of the document.
 */
import type { OfficePackage } from '#files/office/package'
import { readXml } from '#files/xml'

interface Level {
  format: string
  /** Such as "%1.%2". */
  text: string
  start: number
}

/** Where a paragraph stands in a list, by itself or by its style. */
export interface Listed {
  list: string
  level: number
}

/**
 * After z the letter is doubled: 26 gives "z", 27 gives "aa", 28 gives "bb".
 */
const letters = (count: number) => String.fromCharCode(96 + ((count - 1) % 26) + 1).repeat(Math.ceil(count / 26))

const romans = [
  ...([
    [1000, 'm'],
    [900, 'cm'],
    [500, 'd'],
    [400, 'cd'],
    [100, 'c'],
    [90, 'xc'],
    [50, 'l'],
    [40, 'xl'],
  ] as const),
  ...([
    [10, 'x'],
    [9, 'ix'],
    [5, 'v'],
    [4, 'iv'],
    [1, 'i'],
  ] as const),
]

/**
 * Takes the largest value that fits and goes on with the rest, so `romans` must stay in falling
 * order: 14 gives "x", then "iv". Zero ends it with an empty string.
 */
function roman(count: number): string {
  const [value, sign] = romans.find(([value]) => value <= count) ?? [0, '']
  return value ? sign + roman(count - value) : ''
}

const forms: Readonly<Record<string, (count: number) => string>> = {
  lowerLetter: letters,
  upperLetter: (count) => letters(count).toUpperCase(),
  lowerRoman: roman,
  upperRoman: (count) => roman(count).toUpperCase(),
}

/** What Word puts before the paragraphs of lists, which stands in no text: "•", "3." or "§ 2". Asked from the first on. */
export function marksOf(office: OfficePackage): (place: Listed) => string {
  const lists = listsIn(office)
  const counts = new Map<string, number[]>()
  return ({ list, level }) => {
    const levels = lists.get(list)
    const own = levels?.[level]
    if (!levels || !own || own.format === 'none') return ''
    if (own.format === 'bullet') return '• '
    const before = counts.get(list) ?? []
    // The slice drops the counts of deeper levels, so they begin anew. A level above that has not
    // been counted yet stands at its start; the own one begins one lower because the next line
    // adds 1.
    const now = levels.slice(0, level + 1).map(({ start }, at) => before[at] ?? (at === level ? start - 1 : start))
    now[level]! += 1
    counts.set(list, now)
    const form = (at: number) => (forms[levels[at]?.format ?? ''] ?? String)(now[at] ?? 1)
    return `${own.text.replace(/%(\d)/g, (_, place) => form(Number(place) - 1))} `
  }
}

function listsIn(office: OfficePackage): Map<string, Level[]> {
  const lists = new Map<string, Level[]>()
  if (!office.has('word/numbering.xml')) return lists
  const kinds = new Map<string, Level[]>()
  let [kind, list]: [Level[], string] = [[], '']
  readXml(office.part('word/numbering.xml'), {
    open(name, attributes) {
      const value = attributes['w:val'] ?? ''
      if (name === 'w:abstractNum') {
        kind = []
        kinds.set(attributes['w:abstractNumId'] ?? '', kind)
      } else if (name === 'w:num') list = attributes['w:numId'] ?? ''
      else if (name === 'w:abstractNumId') lists.set(list, kinds.get(value) ?? [])
      else if (name === 'w:lvl' && !list) kind.push({ format: 'decimal', text: '%1.', start: 1 })
      else if (list || kind.length === 0) return
      else if (name === 'w:numFmt') kind.at(-1)!.format = value
      else if (name === 'w:lvlText') kind.at(-1)!.text = value
      else if (name === 'w:start') kind.at(-1)!.start = Number(value)
    },
    text: () => {},
    close: () => {},
  })
  return lists
}
