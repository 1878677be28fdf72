import type { MailWish } from '#connectors/mail-wish'

const one = String.raw`(?:[^\s,;:<>"]+@[^\s,;:<>"]*\w|(?!I(?!\p{L}))\p{Lu}[\p{L}'’-]+(?:\s\p{Lu}[\p{L}'’-]+)?)`
const people = String.raw`(?<who>${one}(?:(?:\s*,\s*(?:and\s+)?|\s+(?:and|und|y|et|e)\s+)${one})*)`
const copy = `(?:[Cc]opy|[Kk]opie|[Cc]opia|[Cc]opie)`
/** "I sent a copy to Ben" is a part of the text. */
const joint = String.raw`(?:[,;]\s*|(?:with|mit|con|avec|and|und|y|et)\s+)(?:(?:send|schick|manda|envoie)\s+)?`
const ways = [
  String.raw`(?:[Bb]?[Cc][Cc])(?:['’]?ing|['’]d)?:?\s+(?:to\s+|an\s+|a\s+|à\s+)?${people}`,
  String.raw`${joint}(?:(?:an?|eine?r?|una|une)\s+)?(?:blind\s+)?${copy}\s+(?:oculta\s+|cachée\s+)?(?:to|an|a|per|à)\s+${people}`,
  String.raw`(?:with|mit|con|avec)\s+${people}\s+(?:in|auf|en)\s+(?:[Bb]?[Cc][Cc]|${copy})`,
].map((way) => new RegExp(String.raw`[,;]?\s*(?:(?:and|und|y|et)\s+)?(?<!\p{L})(?:${way})(?![\p{L}@])`, 'u'))

/** "…, cc ben@lake.example: the boat leaves at noon": who gets a copy, and the text without the words for it. */
export function copiesSaid(message: string, body: string): Pick<MailWish, 'cc' | 'bcc' | 'body'> {
  const found = ways.map((way) => way.exec(message)).find(Boolean)
  if (!found) return { body }
  const isUnseen = /bcc|blind|ocult|cachée/i.test(found[0])
  return { [isUnseen ? 'bcc' : 'cc']: found.groups!.who!, body: body.replace(found[0], '').trim() }
}
