import { type KnownAddresses, knownAddresses } from '#chats/known-addresses'
import { isPrivateTalk } from '#chats/private-talk'
import type { Chat } from '#core/records'
import { hostOf } from '#render/links'
import { extractUrls } from '#rules/pages/urls'
import { isOneOf, plainAddress } from '#rules/safety/reach'
import { speaksOfTrust } from '#rules/safety/secret-names'

/**
 * The links of a text that need no address beside their words. "Track your parcel" may lead to whoever has sent a mail, with its code in the
 * address. Where one was read, its own links are no better known: "Your bank" may lead anywhere.
 */
export function knownLinksIn(
  text: string,
  chat: Chat,
  known: () => KnownAddresses = () => knownAddresses(chat.messages),
): string[] {
  const urls = extractUrls(text)
  if (urls.length === 0) return urls
  const { isKnown, links, pages, sites } = known()
  const isOfUser = (url: string) => pages.has(plainAddress(url)) || isOneOf(hostOf(url), sites)
  const isOfOthers = (url: string) => links.has(plainAddress(url)) && !isOfUser(url)
  const isHarmless = (url: string) => isKnown(url) || !takesTrust(url, text)
  return urls.filter((url) => (isOfOthers(url) ? !isPrivateTalk(chat) && isHarmless(url) : isKnown(url)))
}

/** “Sign in to your bank”, “Pay now”: also where a page has that link, its site is in view. */
function takesTrust(url: string, reply: string): boolean {
  const called = Array.from(reply.matchAll(/\[([^\]\n]{1,200})\]\(<?([^\s)>]+)/g), ([, words = '', href]) =>
    href === url ? words : '',
  )
  const words = `${called.join(' ')} ${url.replace(/^[^:]+:\/\/[^/?#]*/, '').replace(/[^\p{L}]+/gu, ' ')}`
  return speaksOfTrust(words)
}
