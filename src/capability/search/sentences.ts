/** A sentence ends before a capital letter, a digit or a quotation mark, and with its paragraph. */
export function sentencesOf(text: string): string[] {
  return text
    .replace(/\r\n?/g, '\n')
    .trim()
    .split(/(?<=[.!?])\s+(?=[A-Z\d“"'])|\n{2,}/)
    .map((sentence) => sentence.trim())
    .filter(Boolean)
}
