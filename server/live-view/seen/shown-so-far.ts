import { keepLatest } from '#rules/keep-latest'
import { placeOf } from '#rules/pages/browser-address'
import { piecesOfLine } from '#rules/pages/shown-to-reader'
import { asHidden, asShown, counted, isWord, withAnyState, withoutNotes } from '#rules/pages/what-changed'
import { oneLine } from '#rules/text'
import type { ShownSince } from '#rules/wire/live-view-routes'

/**
 * All that the pages of a tab have shown since it was opened, line by line. A visitor remembers the banner that has made room for the next one,
 * and the page that has led on by itself: who works there looks again and again, and is told of what was new since they have asked last.
 */
export interface ShownSoFar {
  note(url: string, words: string): void
  /** A page tells itself what has gone from it, and nobody knows whether it was in sight. It counts as far as nobody has seen it there. */
  notePassing(url: string, words: string): void
  since(upTo: number): ShownSince
  linesSince(upTo: number): string[]
  upTo(): number
}

/** Lines, and how often some come that are alike but for their numbers. */
const most = { lines: 10_000, looks: 60, passing: 2000 }

export function openShownSoFar(): ShownSoFar {
  const lines = new Map<string, { at: number; url: string; line: string }>()
  const looks = new Map<string, number>()
  /** Of a line with a box the one that was seen last: it may be ticked again. */
  const states = new Map<string, string>()
  const passing = new Map<string, { at: number; url: string; line: string }>()
  let latest = 0
  const newSince = (upTo: number) => {
    const isNew = ({ at }: { at: number }) => at > upTo
    const told = [...passing.values()].filter(isNew)
    const seen = told.length > 0 ? wordsOf([...lines.values()].map(({ line }) => line)) : ''
    return [...[...lines.values()].filter(isNew), ...told.filter(({ line }) => !seen.includes(wordsOf([line])))]
  }
  return {
    notePassing(url, words) {
      for (const one of words.split('\n').flatMap((text) => piecesOfLine(oneLine(text)))) {
        const line = asHidden(one)
        const key = `${placeOf(url)}\n${line}`
        if (!isWord(one) || passing.has(key)) continue
        latest += 1
        passing.set(key, { at: latest, url, line })
        keepLatest(passing, most.passing)
      }
    },
    note(url, words) {
      const forms = new Set<string>()
      for (const line of words.split('\n').flatMap((one) => piecesOfLine(oneLine(asShown(one))))) {
        const key = `${placeOf(url)}\n${line}`
        const anyState = withAnyState(line)
        const isAsBefore = anyState === undefined || states.get(`${placeOf(url)}\n${anyState}`) === line
        if (!isWord(withoutNotes(line)) || (lines.has(key) && isAsBefore)) continue
        if (anyState !== undefined) states.set(`${placeOf(url)}\n${anyState}`, line)
        // Clocks and prices go on all day long, while the rows of a list stand there at once.
        const form = `${placeOf(url)}\n${withoutNumbers(line)}`
        if ((looks.get(form) ?? 0) >= most.looks) continue
        forms.add(form)
        latest += 1
        lines.set(key, { at: latest, url, line })
        keepLatest(lines, most.lines)
      }
      for (const form of forms) looks.set(form, (looks.get(form) ?? 0) + 1)
    },
    since(upTo) {
      const pages = new Map<string, string[]>()
      for (const { url, line } of newSince(upTo)) pages.set(url, [...(pages.get(url) ?? []), line])
      return { upTo: latest, pages: Array.from(pages, ([url, lines]) => ({ url, lines })) }
    },
    linesSince: (upTo) => newSince(upTo).map(({ line }) => line),
    upTo: () => latest,
  }
}

/** However its lines and words are set apart. */
const wordsOf = (lines: readonly string[]) =>
  lines.map((line) => counted(line).replace(/[^\p{L}\p{N}]+/gu, '')).join('')
const withoutNumbers = (line: string) => line.replace(/\p{Nd}+/gu, '0')
