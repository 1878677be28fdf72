import { addressesIn, isFrontPage } from '#rules/safety/reach'

// Whoever has made a page has put into its address what they like: “shop.example/delete-all-reminders”. What everybody knows, as
// youtube.com, says nothing.

const namesIn = (text: string): string[] =>
  addressesIn(text)
    .filter((one) => !isFrontPage(one))
    .toSorted((one, other) => other.length - one.length)

/** What a text says around its links. */
export const withoutLinks = (text: string, instead = ' '): string =>
  namesIn(text).reduce((left, link) => left.replaceAll(link, instead), text)

/** Somebody reads “link1” instead, and what they write of it gets the address back. */
export function linksApart(): { hide(text: string): string; show(text: string): string } {
  const links: string[] = []
  const nameOf = (link: string) => `link${links.includes(link) ? links.indexOf(link) + 1 : links.push(link)}`
  return {
    hide: (text) => namesIn(text).reduce((left, link) => left.replaceAll(link, nameOf(link)), text),
    show: (text) => text.replace(/(?:https?:\/\/)?(?<![a-z\d])link(\d+)(?!\d)/gi, (name, at) => links[at - 1] ?? name),
  }
}
