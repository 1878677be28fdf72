import { hostOf } from '#render/links'
import { isOneOf, sitesIn } from '#rules/safety/reach'

/** Whom the reader of a link would write to or call. */
export const personAt = (address: string): string => /^(?:mailto|tel):([^?]+)/i.exec(address)?.[1] ?? ''

/** "lakebank.example" may be what a link is called that leads elsewhere, and so may be the address or the number of somebody else. */
export function isCalledLikeOther(words: string, address: string): boolean {
  const person = personAt(address)
  if (person.includes('@')) return /\S@\S/.test(words) && !words.toLowerCase().includes(person.toLowerCase())
  if (person) {
    // "0660 12 34 56" is called abroad as "+43 660 …".
    const [shown, called] = [words, person].map((text) => text.replace(/\D/g, '').slice(-6))
    return shown!.length === 6 && shown !== called
  }
  const [host, named] = [hostOf(address), sitesIn(words)]
  return host !== '' && named.length > 0 && !named.some((site) => isOneOf(host, [site]) || isOneOf(site, [host]))
}
