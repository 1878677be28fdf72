/** Words that say nothing about what a sentence is about. */
const common = new Set(
  `about all also and any are back been being bit but can could does even for from get got had has have here into its
  just know like lot made make many more most much not one other our over really said say says see should some still
  stuff take than that the their them then there they thing things think this two under very was way were what when
  where which who whom will with would you your yours`.split(/\s+/),
)

/** What two texts are compared by, throughout the memory: their telling words. */
export function factTokens(text: string): Set<string> {
  const words = text.toLowerCase().match(/[a-z0-9]{3,}/g) ?? []
  return new Set(words.filter((word) => !common.has(word)))
}

/** Every learnt sentence begins "The user", so that word tells nothing. */
export function contentWords(text: string): Set<string> {
  const words = factTokens(text)
  words.delete('user')
  return words
}

/** How many words of the first set are in the second. Give the smaller one first. */
export function shared(words: ReadonlySet<string>, others: ReadonlySet<string>): number {
  let count = 0
  for (const word of words) if (others.has(word)) count += 1
  return count
}

const quotations =
  /```[\s\S]*?(?:```|$)|`[^`\n]{0,200}`|"[^"\n]{0,200}"|“[^”\n]{0,200}”|„[^“”\n]{0,200}[“”]|«[^»\n]{0,200}»|(?<![\w'])'[^\n]{0,200}?'(?!\w)/g

/** Quotations and code are the words of somebody else. */
export function ownWords(text: string): string {
  return plain(text).replace(quotations, '""')
}

/** For finding phrases: phones write curly apostrophes. */
export function plain(text: string): string {
  return text.trim().replaceAll('’', "'")
}
