/** A piece of text that looks the same throughout. */
export interface Run {
  text: string
  isBold?: boolean
  isItalic?: boolean
}

const marked = /\*\*(?=\S)([^*\n]+?)(?<=\S)\*\*|(?<![\w*])\*(?=\S)([^*\n]+?)(?<=\S)\*(?![\w*])|`([^`\n]+)`/g

/** Models write Markdown wherever they can: in a document its signs become what they mean. */
export function runsOf(text: string): Run[] {
  const runs: Run[] = []
  let from = 0
  for (const found of text.matchAll(marked)) {
    const [whole, bold, italic, code] = found
    runs.push({ text: text.slice(from, found.index) })
    if (bold) runs.push({ text: bold, isBold: true })
    else if (italic) runs.push({ text: italic, isItalic: true })
    else runs.push({ text: code ?? '' })
    from = found.index + whole.length
  }
  runs.push({ text: text.slice(from) })
  const written = runs.filter((run) => run.text)
  return written.length > 0 ? written : [{ text: '' }]
}

/** The signs that Markdown puts before a heading or an item of a list. */
export function withoutLead(text: string): string {
  return text.replace(/^\s*(?:#{1,6}|[-*•])\s+/, '')
}

export const isRightToLeft = (text: string): boolean =>
  /^[^\p{L}]*[\p{Script=Arabic}\p{Script=Hebrew}\p{Script=Syriac}\p{Script=Thaana}]/u.test(text)
