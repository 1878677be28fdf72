import { textOf } from '#rules/text'

/** How alike two names must be, from 0 to 1, to be taken for the same without asking, or to be offered. */
export const difflibCutoffs: Readonly<{ auto: number; suggest: number }> = { auto: 0.72, suggest: 0.3 }

/** Any punctuation separates words, so that "new york" is found in "New-York". */
export function wholeWordMatch(text: string, word: string): boolean {
  const words = textOf(text)
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, ' ')
  return Boolean(word) && ` ${words} `.includes(` ${textOf(word).toLowerCase()} `)
}

/** Tried in this order, a short alias is never found inside a longer one. */
export function longestAliasFirst(aliases: readonly string[]): string[] {
  return [...(aliases ?? [])].sort((one, other) => other.length - one.length)
}

export interface Question {
  ask: true
  question: string
}

/** What a rule answers when it cannot go on without the user. */
export const outcome = { ask: (question: string): Question => ({ ask: true, question }) }

/** A level to set, or the amount of a step: `kind` says which. A level that nobody named is never guessed. */
export function levelVsAmount(kind: string, value: unknown): Question | { ask: false; kind: string; value: number } {
  if (!textOf(value).trim()) return outcome.ask('What level should it be, from 0 to 100?')
  return { ask: false, kind, value: Number(value) }
}

/** The first number that a text names. */
export function parseNumber(text: unknown): number | null {
  const found = textOf(text).match(/-?\d+(?:\.\d+)?/)
  return found ? Number(found[0]) : null
}

/** An empty clipboard may hold a picture, which the earlier text would overwrite. */
export function clipboardRestore(previous: string, readBack: string): string | null {
  return readBack ? previous : null
}
