/*
 * Checks the rules by which a saved login and a page are matched, from reading a host out of typed
 * text to deciding where a password may be typed or sent. They differ in strictness: typing needs
 * the same host and port, while sending also allows a part of the site above or below it. The last
 * table covers telling a form for new members from one for signing in.
 */
import { expect, test } from 'vitest'
import { isToJoin } from '#rules/pages/form-to-join'
import { isPageOf, isSameSite, normalizeVaultHost20, siteTyped, staysWithSite } from '#rules/pages/saved-logins'

test.each([
  ['https://www.Bank.example:443/login', 'bank.example'],
  [' shop.example ', 'shop.example'],
  ['www.shop.example:8080', 'shop.example'],
  ['', ''],
])('%s is compared as "%s"', (site, host) => {
  expect(normalizeVaultHost20(site)).toBe(host)
})

// Unlike the comparison above, this keeps a port. “shop.example:port” has the shape of a name and
// fails only when it is parsed as a URL.
test.each([
  ['https://Shop.example/login?next=/', 'shop.example'],
  ['müller.example', 'müller.example'],
  ['shop.example:8443/', 'shop.example:8443'],
  ['https:///', ''],
  ['my bank', ''],
  ['netflix', ''],
  ['ann@shop.example', ''],
  ['shop.example:port', ''],
])('"%s" typed as a site is "%s"', (typed, site) => {
  expect(siteTyped(typed)).toBe(site)
})

test.each([
  ['shop.example', 'https://shop.example/login', true],
  ['shop.example', 'https://www.shop.example/', true],
  ['www.shop.example', 'http://shop.example/', true],
  ['müller.example', 'https://xn--mller-kva.example/', true],
  ['shop.example:8443', 'https://shop.example:8443/', true],
  // Other sites, whatever they look like.
  ['shop.example', 'https://shop.example:8443/', false],
  ['shop.example:8443', 'https://shop.example/', false],
  ['shop.example', 'https://shop.example.thief.example/', false],
  ['shop.example', 'https://shop.example@thief.example/', false],
  ['shop.example', 'https://thief.example/shop.example', false],
  ['shop.example', 'https://thief.example/?https://shop.example/', false],
  ['shop.example', 'https://login.shop.example/', false],
  ['login.shop.example', 'https://shop.example/', false],
  ['shop.example', 'https://xshop.example/', false],
  ['shop.example', 'https://shop-example.example/', false],
  // The "о" is a Russian one.
  ['shop.example', 'https://shоp.example/', false],
  ['shop.example', 'data:text/html,shop.example', false],
  ['shop.example', 'about:blank', false],
  ['shop.example', '', false],
  ['', 'https://shop.example/', false],
  ['', '', false],
])('a login for "%s" may be typed at %s: %s', (site, address, may) => {
  expect(isPageOf(site, address)).toBe(may)
})

test.each([
  ['shop.example', 'https://shop.example/session', true],
  ['shop.example', 'https://auth.shop.example/session', true],
  ['login.shop.example', 'https://shop.example/session', true],
  ['shop.example', 'https://thief.example/session', false],
  ['shop.example', 'https://shop.example.thief.example/', false],
  ['shop.example', 'https://example/', false],
  ['shop.example', 'javascript:alert(1)', false],
])('from %s a password may be sent to %s: %s', (site, address, may) => {
  expect(staysWithSite(site, address)).toBe(may)
})

test('a site is found again however its name is written', () => {
  // The port is dropped before comparing, so 8080 does not make it another site here, as it would
  // for typing a login.
  expect(isSameSite('https://WWW.Müller.example/', 'xn--mller-kva.example:8080')).toBe(true)
  // Two empty names are equal as text, yet must not count as the same site.
  expect([isSameSite('', ''), isSameSite('a.example', 'b.example')]).toEqual([false, false])
})

// Signing in outweighs joining: “Sign in” below “Join us” and “Sign up or log in” are both false.
test.each<[button: string, heading: string, isToJoin: boolean, isElse?: boolean]>([
  ['Join, 12 € a year', 'City Club', true],
  ['Konto erstellen', '', true],
  ['Continue', 'Create your account', true],
  ['Continuer', 'Créer un compte', true],
  ['注册', '', true],
  ['Sign in', 'Join us', false],
  ['Valider', 'Connexion', false],
  ['Go', 'Welcome back', false],
  ['Weiter', 'Anmelden oder registrieren', false],
  ['Continue', 'Sign up or log in', false],
  ['Είσοδος', '', false],
  ['', '', false],
  ['Get started', 'Your city', true, true],
  ['Continue', 'Sign in', false, true],
])('a form with “%s” below “%s” is for new members alone: %s', (button, heading, isNew, isElse) => {
  // Rows without a fourth value pass undefined. Where it is true, a heading of “Sign in” still
  // makes the answer false.
  expect(isToJoin([button, heading], isElse)).toBe(isNew)
})
