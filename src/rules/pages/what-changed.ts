import { sumIn } from '#rules/money'
import { oneLine } from '#rules/text'
import { remembered } from '#rules/worked-out-once'

/** Whether a page still says what somebody has read there. An answer holds for that text, and not for whatever has taken its place since. */

/** Our own notes, such as which control is meant, are no words of the page. */
export const withoutNotes = (line: string): string => line.replace(/\s*\{[^}]*\}/g, '').trim()

/** The same whether a box in it is ticked or not, or a switch without a word on. Undefined for a line that has none. */
export const withAnyState = (line: string): string | undefined =>
  isSet.test(line) ? withoutNotes(line).replace(/[☑☐…]\s?/g, '') : undefined
const isSet = /[☑☐…]/

/** Stands among the lines of a page of which some couldn't be read. */
export const unreadLine = 'This page says more than could be read.'

/** Perhaps nobody sees what follows. That goes with a line wherever it is told: it may warn its reader, and never reassure them. */
export const hidden = '{hidden?} '
export const asHidden = (line: string): string => (line.includes(hidden) ? line : `${hidden}${line}`)
/**
 * As it was shown, without what our notes say of its place and of the control that was meant then. Which of two was green may be all that tells. But “dark green”
 * is so beside another green, and the same one may be the light one of the next page.
 */
export function asShown(line: string): string {
  const colourIn = (_: string, note: string) => {
    const colour = note.replace(/,? ?HERE$/, '').replace(/\b(?:light|dark) (?=[a-z])| no\. \d+/g, '')
    return /^(?:|hidden\?|besides.*|stays in view|.*:.*)$/.test(colour) ? '' : ` {${colour}}`
  }
  return `${line.includes(hidden) ? hidden : ''}${line.replace(/\s*\{([^}]*)\}/g, colourIn).trim()}`
}

/**
 * A line with whatever numbers, since clocks and counters go on all the time. But that nothing is left counts, or that something is no longer
 * free: “Free today: 0”, “00:00 left”.
 */
export const withAnyNumbers = (line: string): string =>
  // Another control is marked with the next press.
  withoutNotes(line)
    .replace(/(?<!\p{Nd}[.,:]?)0+(?:[.,:]0+)*(?![.,:]?\p{Nd})/gu, 'no')
    .replace(/\p{Nd}+/gu, '0')

/** The same, but each price counts. */
export function counted(given: string): string {
  const line = withoutNotes(given)
  // Looking for a price takes long.
  return !/\p{Nd}/u.test(line) || sumIn(line) ? line : withAnyNumbers(line)
}

/** To the letter, but for “04:59” and the buttons “Basket (2)” and “Resend (23 s)”, which say nothing else. Beside them “Players (2)” does. */
export const exactly = (line: string): string =>
  line.replace(/\p{L}/u.test(line) ? /(?<=\()\p{Nd}+(?=(?:\s?s)?\)\])/gu : /\p{Nd}+/gu, '0')

/**
 * “Your number:” and “3” below it belong together. A clock has more than one number, and only that it has run out counts. A day that can be pressed is no
 * number of anything.
 */
export const withLoneNumbers = (text: string): string => text.replace(loneNumber, ' $1')
const loneNumber =
  /\n[^\p{L}\p{Nd}\n[\]{}:|/]*((?:\p{Nd}+(?:[.,]\p{Nd}+)*|0+(?::0+)+)[^\p{L}\p{Nd}\n[\]{}:|/]*)(?=\n|$)/gu

/**
 * What has another colour by now, or looks otherwise, whatever numbers stand on it: the control where something is done, and what a legend says of
 * colours. Other controls do what they do. Both texts are of a moment when the mouse was at the same place, since many a control has another colour under it.
 */
export function turnedIn(before: string, now: string): string[] {
  if (before === now) return []
  const known = new Set(looksIn(before).map(withoutNumbers))
  return looksIn(now).filter((look) => !known.has(withoutNumbers(look)))
}
function looksIn(text: string): string[] {
  return text.split('\n').flatMap((line) => {
    const [look] = /^\{look of HERE: [^;}]*/.exec(line) ?? []
    if (look) return `${look}}`
    if (/^\{[^}]* HERE: /.test(line)) return []
    const here = line.match(/\[[^[\]]*\{[^{}]*HERE\}\]/g) ?? []
    const legend = oneLine(line.replace(/\[[^[\]]*\]/g, ' '))
    // Dots below pictures that follow one another say nothing.
    const isLegend = /\{(?!HERE|hidden)[^}]*\}/.test(legend) && /\p{L}/u.test(withoutNotes(legend))
    return [...here, ...(isLegend ? [legend] : [])]
  })
}

/**
 * What has changed there, line by line and each in its place: single words count, and what was taken away, since “only a look” may have stood
 * there. Of what is told besides, which may turn at any moment, only what is new does.
 */
export function changesIn(before: string, now: string, how: (line: string) => string = counted): string[] {
  // As a rule it says just the same.
  if (before === now) return []
  const formOf = remembered(how, Number.POSITIVE_INFINITY)
  // Of what was told already `how` may leave no word.
  const isTold = (line: string) => isWord(line) && !isWord(formOf(line))
  const [[old, oldBesides], [own, besides]] = [linesIn(before, isTold), linesIn(now, isTold)]
  const known = new Set([...old, ...oldBesides].map(formOf))
  const more = besides.filter((line) => !known.has(formOf(line)))
  const left = new Map<string, number>()
  for (const line of old) left.set(formOf(line), (left.get(formOf(line)) ?? 0) + 1)
  const take = (line: string) => {
    const count = left.get(formOf(line)) ?? 0
    left.set(formOf(line), count - 1)
    return count > 0
  }
  const news = own.filter((line) => !take(line))
  // The line with its new number says it all.
  const newForms = new Set(news.map(withoutNumbers))
  const isToldAnew = (line: string) => newForms.has(withoutNumbers(line)) || news.some((one) => one.startsWith(line))
  const gone = old.filter((line) => take(line) && !isToldAnew(line)).map((line) => `${noLonger}${line}`)
  const others = news.length + gone.length > 0
  // Beside what is new, only what stands there once can be told to have moved.
  const [were, are] = others ? [onlyOnce(old, own, formOf), onlyOnce(own, old, formOf)] : [old, own]
  const moved = are.filter((line, place) => formOf(line) !== formOf(were[place] ?? ''))
  const under = moved.length > 0 ? underOther(were, are) : []
  return [...news, ...gone, ...(under.length > 0 ? under : moved), ...more].filter(isWord)
}

function onlyOnce(lines: readonly string[], others: readonly string[], formOf: (line: string) => string): string[] {
  const counts = [lines, others].map((all) => {
    const count = new Map<string, number>()
    for (const line of all) count.set(formOf(line), (count.get(formOf(line)) ?? 0) + 1)
    return count
  })
  return lines.filter((line) => counts.every((count) => count.get(formOf(line)) === 1))
}

/** “Honey” says something else below “In your box” than below “We also have”. */
function underOther(before: readonly string[], now: readonly string[]): string[] {
  const known = new Set(underHeadings(before))
  return underHeadings(now).filter((line) => !known.has(line))
}
function underHeadings(lines: readonly string[]): string[] {
  let heading = ''
  return lines.flatMap((line) => {
    if (line.startsWith('# ')) heading = line.slice(2)
    return heading && !line.startsWith('# ') ? `${heading}: ${line}` : []
  })
}

/**
 * The same where something there tells, or the user has agreed to it: each number counts, also in a line or a field of its own, and each colour, be it that of
 * another button: the next hour may be theirs as well. What else has that colour is told with it, as a legend is.
 */
export function anyChangesIn(before: string, now: string): string[] {
  if (before === now) return []
  const turned = anyTurnedIn(before, now)
  const explained = looksIn(now).flatMap((look) => {
    const colours = colourNotes(look)
    const alike = turned.filter((one) => one !== look && colourNotes(one).some((colour) => colours.includes(colour)))
    return turned.includes(look) || alike.length === 0 ? [] : [...alike.slice(0, mostAlike), look].join(' ')
  })
  const [old, own] = [before, now].map((text) => withLoneNumbers(text.replace(/^\[(\p{Nd}+)\]$/gmu, '$1')))
  return [...changesIn(old!, own!, exactly), ...turned, ...explained]
}
/** Whatever has another colour by now, and the same words. */
export const anyTurnedIn = (before: string, now: string): string[] => [
  ...turnedIn(before, now),
  ...controlsTurnedIn(before, now),
]
const mostAlike = 3
const colourNotes = (line: string): string[] => line.match(/\{(?!HERE|hidden)[^}]*\}/g) ?? []

function controlsTurnedIn(before: string, now: string): string[] {
  const [old, own] = [before, now].map((text) => (text.match(/\[[^[\]\n]+\]/g) ?? []).map(asShown)) as [
    string[],
    string[],
  ]
  const names = new Set(old.map(withoutNotes))
  return [...new Set(own)].filter((one) => !old.includes(one) && names.has(withoutNotes(one)))
}

/** What has come and gone between the two, whatever numbers are in it. */
export function passedBetween(before: string, now: string, meanwhile: readonly string[]): string[] {
  // Where a control without a word is about to be pressed, only who presses it has a sign for it.
  const formOf = (line: string) => oneLine(counted(line.replaceAll('[…]', ' ')))
  const known = new Set([...linesIn(before), ...linesIn(now)].flat().map(formOf))
  return linesIn(meanwhile.join('\n'))
    .flat()
    .filter((line) => isWord(line) && !known.has(formOf(line)))
}

/** As the page lies there, and what is told besides. */
function linesIn(text: string, isTold = (_: string) => false): [string[], string[]] {
  const [there = '', ...besides] = text.split(/^\{besides.*\}$/m)
  const lines = (part: string) =>
    part
      .split('\n')
      .map((line) => oneLine(withoutNotes(line)))
      .filter((line) => line && !isTold(line))
  return [lines(there), lines(besides.join('\n'))]
}
const withoutNumbers = (line: string) => line.replace(/\p{Nd}+/gu, '0')
const noLonger = 'No longer there: '
export const isGone = (line: string): boolean => line.startsWith(noLonger)
/** “☝️” is one as well as “💳”, though not each is drawn in colours. Stars and “©” stand below everything. */
export const pictograph = /(?![©®™★☆])\p{Extended_Pictographic}/u
/** “👆 = 💳” is a sentence, and “✔ ✔ ✔” none. */
export const isSaidBySigns = new RegExp(`(${pictograph.source}).*(?!\\1)${pictograph.source}`, 'u')
export const isWord = (line: string): boolean => /\p{L}/u.test(line) || pictograph.test(line)
