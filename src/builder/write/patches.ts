import { lineEndAt, withLineEnds } from '#agents/runtime/lines'
import { codeBlocks } from '#rules/builds/reply-files'
import { textOf } from '#rules/text'

/** What a model answers when it is to change a file, and not to write it anew. */
export interface Patch {
  /** The SHA-256 of the file that the model had before it, as it says itself. */
  base: string | null
  hunks: Hunk[]
  /** It speaks of changes and names none. */
  empty?: true
}

export interface Hunk {
  /** It has to stand in the file exactly once. */
  search: string
  replace: string
}

/** How a patch is written, for the end of a prompt. The fence is one that the file cannot close. */
export function patchForm(base: string, fence: string, [search, replace]: readonly [string, string]): string {
  return `Return ONLY a patch: ONE fenced ${fence}patch block. The first line of the block is \`base: ${base}\`. After it, one hunk per fix:
--- SEARCH
${search}
+++ REPLACE
${replace}`
}

/** The patch in a model's reply. Null when there is none that could be used. */
export function extractPatch54(raw: unknown): Patch | null {
  const reply = textOf(raw)
  const block = codeBlocks(reply)
    .find(({ content }) => content.includes('--- SEARCH'))
    ?.content.replace(/\n+$/, '')
  if (block === undefined) return null
  const base = /^\s*base: ([0-9a-f]{64})\s*$/m.exec(block)?.[1] ?? /base:\s*([0-9a-f]{64})/.exec(reply)?.[1] ?? null
  const hunks: Hunk[] = []
  let search: string[] | null = null
  let replace: string[] | null = null
  const close = () => {
    if (!search || !replace) return search === null
    while (replace.at(-1) === '') replace.pop()
    hunks.push({ search: search.join('\n'), replace: replace.join('\n') })
    return true
  }
  for (const line of block.split('\n')) {
    if (line.trim() === '--- SEARCH') {
      if (!close()) return null
      search = []
      replace = null
    } else if (line.trim() === '+++ REPLACE' && search && !replace) replace = []
    else (replace ?? search)?.push(line)
  }
  if (!close()) return null
  return hunks.length > 0 ? { base, hunks } : { base, hunks, empty: true }
}

export type AppliedPatch =
  | {
      ok: true
      content: string
      /** Where each hunk was put, in the text as it stood then. */
      spans: { at: number; search: string; replaceLen: number }[]
    }
  | { ok: false; reason: string }

/** All hunks, one after another, or none. */
export function applyPatch54(base: string, { hunks }: Pick<Patch, 'hunks'>): AppliedPatch {
  // Models write plain line ends, also for a file that has those of Windows.
  const end = lineEndAt(base, 0)
  const spans: { at: number; search: string; replaceLen: number }[] = []
  let content = base
  for (const hunk of hunks) {
    const [search, replace] = [hunk.search, hunk.replace].map((text) => withLineEnds(text, end)) as [string, string]
    const at = content.indexOf(search)
    if (at < 0) return { ok: false, reason: `search text not found: ${hunk.search.slice(0, 60)}` }
    if (!search || content.indexOf(search, at + 1) >= 0) {
      return { ok: false, reason: `search text matches more than once: ${hunk.search.slice(0, 60)}` }
    }
    content = content.slice(0, at) + replace + content.slice(at + search.length)
    spans.push({ at, search, replaceLen: replace.length })
  }
  return { ok: true, content, spans }
}

/** How many lines it takes away, and how many it brings. */
export function oc2PatchLineCounts130(hunks: readonly { search?: string; replace?: string }[]): {
  added: number
  removed: number
} {
  const lines = (text?: string) =>
    textOf(text)
      .split('\n')
      .filter((line) => line !== '').length
  const counts = { added: 0, removed: 0 }
  for (const hunk of Array.isArray(hunks) ? hunks : []) {
    counts.added += lines(hunk?.replace)
    counts.removed += lines(hunk?.search)
  }
  return counts
}
