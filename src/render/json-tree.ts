/*
 * Turns a parsed value into nested markup by mutual recursion: jsonTree68 chooses the form for a
 * value, and row calls it again one level deeper for each member.
 */
import { html, type Markup } from '#kit/markup'

const deepest = 5
const mostItems = 30

/** A parsed value as a tree that opens and closes. */
export function jsonTree68(value: unknown, depth = 0): Markup {
  if (Array.isArray(value)) {
    if (value.length === 0) return closed('[]')
    // Depth starts at 0, so a filled array at depth 5 shows just its count. This also ends the
    // recursion for a value that contains itself.
    if (depth >= deepest) return closed(`[${value.length} items]`)
    // With 35 items left is 5: 30 rows and "+5 more". Objects have no such limit.
    const left = value.length - mostItems
    const rows = value.slice(0, mostItems).map((item, index) => row(String(index), item, depth))
    return node(`[${value.length}]`, [...rows, left > 0 && html`<div class="json-more68">+${left} more</div>`])
  }
  if (typeof value === 'object' && value !== null) {
    const members = Object.entries(value)
    if (members.length === 0) return closed('{}')
    if (depth >= deepest) return closed(`{${members.length} keys}`)
    return node(
      `{${members.length}}`,
      members.map(([key, member]) => row(key, member, depth)),
    )
  }
  // The object branch excludes null, as typeof null is "object" too.
  if (value === null) return closed('null')
  return html`<span class="json-val68">${typeof value === 'string' ? `"${value}"` : String(value)}</span>`
}

function closed(text: string): Markup {
  return html`<span class="json-null68">${text}</span>`
}

function node(summary: string, rows: (Markup | false)[]): Markup {
  return html`<details class="json-node68" open><summary>${summary}</summary>${rows}</details>`
}

function row(key: string, value: unknown, depth: number): Markup {
  return html`<div class="json-row68"><span class="json-key68">${key}:</span> ${jsonTree68(value, depth + 1)}</div>`
}
