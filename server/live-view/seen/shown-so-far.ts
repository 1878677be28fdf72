import { keepLatest } from '#rules/keep-latest'
import { placeOf } from '#rules/pages/browser-address'
import { asHidden, asShown, counted, isSaidBySigns, isWord, withoutNotes } from '#rules/pages/what-changed'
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
  /** It may say one word after the other, and hasn't come to the end. */
  isSpeaking(): boolean
  since(upTo: number): ShownSince
  linesSince(upTo: number): string[]
  upTo(): number
}

/** Lines, those that are alike but for their numbers, and letters of one. */
const most = { lines: 10_000, alike: 60, line: 2000, passing: 2000 }

/** In milliseconds, between two words. */
const pause = 700

export function openShownSoFar(): ShownSoFar {
  const lines = new Map<string, { at: number; url: string; line: string }>()
  const alike = new Map<string, number>()
  const passing = new Map<string, { at: number; url: string; line: string }>()
  let latest = 0
  let passedAt = 0
  const newSince = (upTo: number) => {
    const isNew = ({ at }: { at: number }) => at > upTo
    const told = [...passing.values()].filter(isNew)
    const seen = told.length > 0 ? wordsOf([...lines.values()].map(({ line }) => line)) : ''
    return [...[...lines.values()].filter(isNew), ...told.filter(({ line }) => !seen.includes(wordsOf([line])))]
  }
  return {
    notePassing(url, words) {
      for (const one of words.split('\n')) {
        const line = asHidden(oneLine(one).slice(0, most.line))
        const key = `${placeOf(url)}\n${line}`
        const isSaying = /\p{L}\P{L}+\p{L}|\p{L}{8}|\p{Lo}{3}/u.test(one) || isSaidBySigns.test(one)
        if (!isSaying || passing.has(key)) continue
        latest += 1
        passedAt = Date.now()
        passing.set(key, { at: latest, url, line })
        keepLatest(passing, most.passing)
      }
    },
    isSpeaking: () => Date.now() - passedAt < pause,
    note(url, words) {
      for (const line of words.split('\n').map((one) => oneLine(asShown(one)).slice(0, most.line))) {
        const key = `${placeOf(url)}\n${line}`
        if (!isWord(withoutNotes(line)) || lines.has(key)) continue
        // Clocks go on all day long.
        const form = `${placeOf(url)}\n${counted(line)}`
        const count = (alike.get(form) ?? 0) + 1
        if (count > most.alike) continue
        alike.set(form, count)
        latest += 1
        lines.set(key, { at: latest, url, line })
        keepLatest(lines, most.lines)
      }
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
