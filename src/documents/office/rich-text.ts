/** A piece of text that looks the same throughout. */
export interface Run {
  text: string
  isBold?: boolean
  isItalic?: boolean
  isCode?: boolean
  isStruck?: boolean
  /** Where it leads when it is pressed. */
  href?: string
}

const marked =
  /\*\*(?=\S)([^*\n]+?)(?<=\S)\*\*|(?<![\w*])\*(?=\S)([^*\n]+?)(?<=\S)\*(?![\w*])|`([^`\n]+)`|~~(?=\S)([^~\n]+?)(?<=\S)~~|\[([^[\]\n]+)\]\(((?:https?:|mailto:|tel:)[^\s()]+)\)/g

/** Models write Markdown wherever they can: in a document its signs become what they mean. */
export function runsOf(text: string): Run[] {
  const runs: Run[] = []
  let from = 0
  for (const found of text.matchAll(marked)) {
    const [whole, bold, italic, code, struck, name, href] = found
    runs.push({ text: text.slice(from, found.index) })
    if (bold) runs.push({ text: bold, isBold: true })
    else if (italic) runs.push({ text: italic, isItalic: true })
    else if (code) runs.push({ text: code, isCode: true })
    else if (struck) runs.push({ text: struck, isStruck: true })
    else runs.push({ text: name!, href })
    from = found.index + whole.length
  }
  runs.push({ text: text.slice(from) })
  const written = runs.filter((run) => run.text)
  return written.length > 0 ? written : [{ text: '' }]
}

/** What is read of a text with such signs. */
export const plainOf = (text: string): string =>
  runsOf(text)
    .map((run) => run.text)
    .join('')

/** The signs that Markdown puts before a heading or an item of a list. */
export function withoutLead(text: string): string {
  return text.replace(/^\s*(?:#{1,6}|[-*•])\s+/, '')
}

const firstLetter = /\p{L}/u
const turned = /[\p{Script=Arabic}\p{Script=Hebrew}\p{Script=Syriac}\p{Script=Thaana}]/u

/** Its first letter decides. A text without any, such as a date, goes with those around it. */
export function isRightToLeft(text: string, around: boolean = false): boolean {
  const letter = firstLetter.exec(text)?.[0]
  return letter ? turned.test(letter) : around
}

/** Whether most of a document is written from the right. */
export function isMostlyTurned(text: string): boolean {
  const letters = text.match(/\p{L}/gu) ?? []
  return letters.filter((letter) => turned.test(letter)).length > letters.length / 2
}
