/*
 * Turns text into simple markup with a few replacements, each working on the result of the one
 * before. Escaping comes first, so the tags added later are the only ones; blocks of code follow,
 * then code within a line, then emphasis and links, and lists last, line by line.
 */
import { escapeText } from '#kit/markup'
import { inTextOnly } from '#render/outside-code'

/** The small renderer that shows a text which the Markdown parser can't take, such as one nested without end. */
export function plainMarkup(text: string): string {
  const escaped = escapeText(text)
    .replace(/&lt;br\s*\/?&gt;/gi, '\n')
    .replace(/```(\w*)\n([\s\S]*?)```/g, (_, language: string, code: string) => {
      return `<pre><code class="language-${language || 'text'}">${code.trim()}</code></pre>`
    })
  const withCode = inTextOnly(escaped, (prose) => prose.replace(/`([^`]+)`/g, '<code>$1</code>'))
  // A second pass is needed so that stars and addresses inside the code just marked stay as they
  // are.
  const marked = inTextOnly(withCode, (prose) =>
    prose
      .replace(/\*\*([^*]+)\*\*/g, '<strong>$1</strong>')
      .replace(/(?<!\*)\*([^*]+)\*/g, '<em>$1</em>')
      .replace(/https?:\/\/[^\s<]+/g, '<a href="$&" target="_blank" rel="noopener noreferrer">$&</a>'),
  )
  return fallbackLists63(marked)
}

const items = [
  { list: 'ul', item: /^\s*[-*]\s+(.*)$/ },
  { list: 'ol', item: /^\s*\d+[.)]\s+(.*)$/ },
]

export function fallbackLists63(markup: string): string {
  const lines: string[] = []
  let open = ''
  let inCode = false
  const turnTo = (list: string) => {
    if (list === open) return ''
    const border = (open && `</${open}>`) + (list && `<${list}>`)
    open = list
    return border
  }
  for (const line of markup.split('\n')) {
    inCode ||= line.includes('<pre')
    const found = inCode ? undefined : items.find(({ item }) => item.test(line))
    // "- a" and then "1. b" gives `<ul><li>a</li>`, then `</ul><ol><li>b</li>`. A line that is no
    // item, or is code, closes the open list in front of itself.
    lines.push(turnTo(found?.list ?? '') + (found ? line.replace(found.item, '<li>$1</li>') : line))
    if (line.includes('</pre>')) inCode = false
  }
  return lines.join('\n') + turnTo('')
}
