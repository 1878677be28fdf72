/** A block of code in a reply, with the heading that stands right above it. */
export interface CodeBlock {
  /** What a "###" heading says, without the marks around it. */
  heading: string
  /** What stands behind the opening fence. */
  tag: string
  content: string
  /** Of the block with its fences, in the reply. */
  start: number
  end: number
}

/**
 * The blocks of a reply. One that holds Markdown may have blocks of its own: it ends at a bare fence that is at least as
 * long as its first, and for which no inner block waits.
 */
export function codeBlocks(reply: string): CodeBlock[] {
  const blocks: CodeBlock[] = []
  let open: { fence: string; tag: string; start: number; from: number; inner: number; heading: string } | null = null
  let heading = ''
  let at = 0
  for (const line of reply.split('\n')) {
    const [, fence = '', behind = ''] = /^(`{3,})([^`]*)$/.exec(line.trimEnd()) ?? []
    const next = at + line.length + 1
    if (!open) {
      if (fence) open = { fence, tag: behind.trim(), start: at, from: next, inner: 0, heading }
      const title = /^###(?!#)\s*`?([^`\n]+?)`?\s*$/.exec(line)?.[1]
      if (title !== undefined) heading = title.trim()
      else if (line.trim()) heading = ''
    } else if (fence.length >= open.fence.length) {
      if (behind.trim()) open.inner += 1
      else if (open.inner > 0) open.inner -= 1
      else {
        const { tag, start, from } = open
        const end = Math.min(next - 1, reply.length)
        blocks.push({ heading: open.heading, tag, content: reply.slice(from, Math.max(from, at - 1)), start, end })
        open = null
        heading = ''
      }
    }
    at = next
  }
  return blocks
}
