import { getDomain } from 'tldts'
import { isCalledSignIn, normalizeVaultHost20, staysWithSite } from '#rules/pages/saved-logins'

/**
 * All parts of one site have this name in common: “shop.example” for “accounts.shop.example”. Below “co.uk” or “github.io” anybody can have a site: there
 * each is one by itself.
 */
export function siteOf(url: string): string {
  const host = URL.canParse(url) ? new URL(url).hostname : ''
  // An address made of numbers has none, nor has such a name itself.
  return getDomain(host, asNamed) ?? host
}
const asNamed = { allowPrivateDomains: true, extractHostname: false }

/**
 * Whether a site that may know the user may do so at this address, too: at the very same host, and at those above and below it, where many have their
 * sign-in. What lies beside it is another site, since no list has all the makers of sites at which two shops may be.
 */
export function isKnownWith(host: string, address: string): boolean {
  const [name = '', part] = host.split('/')
  const isThere = staysWithSite(name, address) && siteOf(bare(`https://${name}`)) === siteOf(bare(address))
  return isThere && (part === undefined || isSignInAt(address))
}
/**
 * The same where a task only reads. Below a market anybody may have a stall, so there only what has the name of a sign-in knows them at once. Any other
 * part, such as “my.”, is first read as nobody.
 */
export function isReadWith(host: string, address: string): boolean {
  const [known, here] = [host, address].map(normalizeVaultHost20) as [string, string]
  return isKnownWith(host, address) && (`.${known}`.endsWith(`.${here}`) || isCalledSignIn(here.replace(known, '')))
}
/** Below “account” lies more than a sign-in, but for a host that is called so. */
export const isSignInAt = (address: string): boolean => isCalledSignIn(address.replace(/(?<=[^:/]\/.*)account/gi, ''))
/** “gov.uk” is a site as well as the end of others. */
const bare = (url: string) => url.replace(/^(https?:\/\/)www\./i, '$1')
