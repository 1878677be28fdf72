import { state } from '#core/state'
import { addFact, drop } from '#memory/facts/facts'
import { isRecord } from '#rules/record'
import { safely } from '#rules/text'

/** Who the user is, and who the assistant is, as three texts that can be read, changed and taken along. */

export interface IdentityFiles {
  /** The facts, one a line. */
  memory: string
  /** What the active persona is told. */
  soul: string
  /** What the assistant always knows of the user. */
  identity: string
}

export const longestFile = { soul: 4000, identity: 2000 }

function persona() {
  const { personas20, activePersona20 } = state
  return personas20.find(({ id }) => id === activePersona20) ?? personas20[0]
}

export function readIdentityFiles103(): IdentityFiles {
  const soul = persona()?.instruction ?? ''
  return { memory: state.facts.join('\n'), soul: plain(soul), identity: plain(state.longTerm.identity) }
}

/** As a field gives it back: it has one sign for the end of a line, and none at the head of its text. */
const plain = (text: string) => text.replace(/\r\n?/g, '\n').trim()

const linesOf = (text: string) =>
  text
    .split('\n')
    .map((line) => line.trim())
    .filter(Boolean)

export interface IdentityDiff {
  added: string[]
  removed: string[]
  /** Nothing where the text is as it was. */
  soul?: string
  identity?: string
}

/** Against what was shown, not against what is there now: a fact learnt meanwhile was neither seen nor struck out. */
export function diffIdentityFiles103(shown: IdentityFiles, saved: IdentityFiles): IdentityDiff {
  const without = (lines: string[], others: string[]) => {
    const known = new Set(others.map((line) => line.toLowerCase()))
    return lines.filter((line) => !known.has(line.toLowerCase()))
  }
  const [before, after] = [linesOf(shown.memory), linesOf(saved.memory)]
  return {
    added: without(after, before),
    removed: without(before, after),
    ...(plain(saved.soul) !== shown.soul && { soul: plain(saved.soul) }),
    ...(plain(saved.identity) !== shown.identity && { identity: plain(saved.identity) }),
  }
}

/** Why it can't be saved; empty when it can. */
export function refusedFiles({ soul, identity }: IdentityFiles): string {
  if (soul.length > longestFile.soul) return 'The instructions have room for 4,000 characters — shorten them.'
  return identity.length > longestFile.identity ? '“About you” has room for 2,000 characters — shorten it.' : ''
}

/** Carries it out, and says what came of it. What is struck out goes first, so that nothing else must make room. */
export function applyIdentity({ added, removed, soul, identity }: IdentityDiff, chatId: string | null): string {
  const gone = removed.filter((line) => state.facts.includes(line))
  for (const fact of gone) drop(fact)
  const kept = added.filter((line) => addFact(line, { source: 'user', chatId }))
  const active = persona()
  if (soul !== undefined && active) active.instruction = soul
  if (identity !== undefined) state.longTerm.identity = identity
  const skipped = added.length - kept.length
  const parts = [
    kept.length > 0 && `${kept.length} remembered`,
    gone.length > 0 && `${gone.length} forgotten`,
    soul !== undefined && 'instructions changed',
    identity !== undefined && '“About you” changed',
    skipped > 0 && `${skipped} ${skipped === 1 ? 'line' : 'lines'} known already, too short or too long to keep`,
  ].filter(Boolean)
  return parts.length > 0 ? `Saved — ${parts.join(', ')}.` : ''
}

export function exportedIdentity(files: IdentityFiles): string {
  return JSON.stringify({ memory: linesOf(files.memory), soul: files.soul, identity: files.identity }, null, 2)
}

/**
 * What such a file holds; a part that it lacks stays as it is. Its facts come before those that are there and strike out
 * none: it may be older. Null for any other file.
 */
export function importedIdentity(text: string, now: IdentityFiles): IdentityFiles | null {
  const found = safely(() => JSON.parse(text) as unknown, null)
  if (!isRecord(found)) return null
  const { memory, soul, identity } = found
  if (!Array.isArray(memory) && typeof soul !== 'string' && typeof identity !== 'string') return null
  const given = Array.isArray(memory) ? memory.filter((line) => typeof line === 'string').flatMap(linesOf) : []
  const known = linesOf(now.memory)
  const added = given.filter((line) => !known.includes(line))
  return {
    memory: added.length > 0 ? [...added, ...known].join('\n') : now.memory,
    soul: typeof soul === 'string' ? soul : now.soul,
    identity: typeof identity === 'string' ? identity : now.identity,
  }
}
