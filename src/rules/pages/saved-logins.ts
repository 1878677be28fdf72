import { safely, textOf } from '#rules/text'

/** What a saved login and a page have to have in common. The app and the server that fills it in must agree on it. */

/** What a message may ask of the saved logins. */
export interface VaultQuestion {
  operation: 'LIST' | 'CHECK_ACCOUNT' | 'CHECK_HOST' | 'AUDIT' | 'STRENGTH'
  asks_for_secret: boolean
  host?: string | null
}

/** "https://www.Bank.example:443/login" is "bank.example". */
export function normalizeVaultHost20(site: string): string {
  const host = textOf(site)
    .trim()
    .toLowerCase()
    .replace(/^https?:\/\//, '')
    .replace(/^www\./, '')
  return host.split('/', 1)[0]!.split(':', 1)[0]!
}

/** A site at which another one has people sign in. It may know them there alone: anybody can say that their sign-in lies elsewhere. */
export const asSignIn = (host: string): string => `${host}${signInPart}`
export const signInPart = '/sign-in'

/** "authors" and "blogindex" are none. */
export const isCalledSignIn = (url: string): boolean =>
  /(?<![a-z])(?:log-?in|log-?on|sign-?in|o?auth2?|authori[sz]e|sso|accounts?)(?![a-z])/i.test(
    url.replace(/[?#].*/, '').replace(/([a-z])([A-Z])/g, '$1 $2'),
  )

/** Whether two names mean one site, however they are written: "Müller.example" is "xn--mller-kva.example". */
export function isSameSite(one: string, other: string): boolean {
  const name = asBrowsersWriteIt(normalizeVaultHost20(one))
  return name !== '' && name === asBrowsersWriteIt(normalizeVaultHost20(other))
}

/** The site that somebody has typed, with its port where it has one of its own. Empty for what is no site. */
export function siteTyped(typed: string): string {
  const site = typed
    .trim()
    .toLowerCase()
    .replace(/^https?:\/\//, '')
    .replace(/[/?#].*$/s, '')
  const isName = /^[^\s@\\]+\.[^\s@\\.]+$/.test(site) && site.length <= 253
  return isName && URL.canParse(`https://${site}`) ? site : ''
}

/**
 * Whether a login that was saved for this site may be typed into the page at this address. A name that merely looks like
 * it, another port and a part of the site with a name of its own are other sites.
 */
export function isPageOf(site: string, address: string): boolean {
  const page = safely(() => new URL(address), null)
  if (!page || !/^https?:$/.test(page.protocol)) return false
  const own = safely(() => new URL(`${page.protocol}//${site}`).host, '')
  return own !== '' && bare(own) === bare(page.host)
}

/**
 * Whether the site's sign-in may send a password to this address: to itself, or to a part of the site above or below it.
 */
export function staysWithSite(site: string, address: string): boolean {
  const to = safely(() => new URL(address), null)
  if (!to || !/^https?:$/.test(to.protocol)) return false
  const [own, other] = [bare(asBrowsersWriteIt(site.replace(/:\d+$/, ''))), bare(to.hostname)]
  const isPart = (name: string, whole: string) => whole.includes('.') && name.endsWith(`.${whole}`)
  return own === other || isPart(own, other) || isPart(other, own)
}

const bare = (host: string) => host.replace(/^www\./, '')

function asBrowsersWriteIt(host: string): string {
  return safely(() => new URL(`https://${host}`).hostname, '')
}
