import { addressIn } from '#rules/pages/address-in-text'
import { extractUrls } from '#rules/pages/urls'

/**
 * The address in a word of a message, without what its sentence has written in one with it: "shop.example에서",
 * "shop.exampleで", "shop.example'da", "shop.example-n", "shop.example:ssa". Empty where there is none.
 */
export const addressSaid = (word: string): string => addressIn(alone(word.replace(before, '')))

/** The same for those that begin with "http", in their order, each once. */
export const urlsSaid = (text: string): string[] => [...new Set(extractUrls(text).map(alone))]

/** Also "shop.example/bikes", as people write it. Where one begins with "http", it is meant. */
export function addressesSaid(text: string): string[] {
  const urls = urlsSaid(text)
  const bare = text
    .split(/\s+/)
    .flatMap((word) => (/\.\p{L}/u.test(word) && !word.includes('@') && addressSaid(word)) || [])
  return urls.length > 0 ? urls : [...new Set(bare)]
}

const alone = (word: string) => ended.exec(word)?.[1] ?? word

const otherLetter = String.raw`(?!\p{Script=Latin})\p{L}`
const before = new RegExp(`^(?:${otherLetter})+(?=[\\p{Script=Latin}\\d])`, 'u')

/** Hungarian and Finnish ones: "shop.example-store.com" and "shop.example:8080" are addresses themselves. */
const endings =
  `n|on|en|ön|ban|ben|ba|be|ra|re|ról|ről|tól|től|ból|ből|nak|nek|hoz|hez|höz|val|vel|nál|nél|t|ot|et|ig|s|os|es|i|
  in|an|än|ään|aan|hin|hen|ssa|ssä|sta|stä|ta|tä|a|ä|lla|llä|lta|ltä|lle|ksi`.replace(/\s+/g, '')
const host = String.raw`[^\p{L}\d]{0,3}(?:https?:\/\/)?(?:[\p{Script=Latin}\d_-]+\.)+\p{Script=Latin}{2,}(?::\d+)?`
const ended = new RegExp(
  `^(${host}(?=["”»)]*(?:${otherLetter}){1,40}(?![\\p{L}\\d-]*\\.\\p{L})|['’]\\p{L}|[:-](?:${endings})(?![\\p{L}\\d/.:-]))|${host}[/?#][\\x21-\\x7e]*\\w(?=${otherLetter}))`,
  'iu',
)
