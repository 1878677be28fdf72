/** A sentence ends before a capital letter, a digit or a quotation mark, and with its paragraph. Chinese needs no blank. */
export function sentencesOf(text: string): string[] {
  return text
    .replace(/\r\n?/g, '\n')
    .trim()
    .split(/(?<=[.!?])\s+(?=[\p{Lu}\p{Lo}\d“"'])|(?<=[。！？])(?![。！？”」』])|\n{2,}/u)
    .map((sentence) => sentence.trim())
    .filter(Boolean)
}
