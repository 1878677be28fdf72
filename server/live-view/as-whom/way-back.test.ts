/*
 * Checks when a tab that goes from a shop to a wallet and back has to ask about the address it is
 * led to. Fake entries note each address that is asked about and agree to it, and the tests
 * compare the whole list with what they expect. The clock is faked and moves only as the helpers
 * push it on, so it has to be set before a tab does anything.
 */
import type { BrowserContext, Page } from 'playwright-core'
import { expect, onTestFinished, test, vi } from 'vitest'
import type { Entries } from './entries'
import { openKnownAt } from './known-at'

// A shop leads to a wallet, and both know the user. Where that leads back they are asked about the address, unless it is the way back.

const [shop, wallet] = ['http://shop.example', 'http://wallet.example']
const context = { cookies: async () => [{ domain: 'wallet.example' }] } as unknown as BrowserContext

/** One tab, in which each thing is done a second after the one before. */
function openWith(sites: readonly string[], isOrder: boolean) {
  const asked: string[] = []
  // The new length is above zero, so each question counts as agreed to and the steps go on after
  // it. A question about a way back gets a mark, to tell it from a plain one.
  const ask: Entries['ask'] = async (url, _, __, isWayBack) => asked.push(isWayBack ? `once read: ${url}` : url) > 0
  const entries: Partial<Entries> = { ask, drop: () => undefined }
  const tab = openKnownAt(context, entries as Entries)
  let url = ''
  const page = { url: () => url } as Page
  tab.keepTo(sites, isOrder, [])
  const lead = async (to: string) => {
    // At first the tab has no page, so nothing is named as leading there.
    const next = { url: to, method: 'GET', body: '', headers: {}, ...(url && { by: url }) }
    const isThere = await tab.leadsAsUser(page, next, async () => true)
    vi.advanceTimersByTime(1000)
    // The page reads its address from this variable, so it has to change before the arrival is
    // told.
    if (isThere) url = to
    if (isThere) tab.arrive(page)
  }
  return {
    ...{ asked, tab, lead },
    go: (to: string) => tab.send(page, lead(to)),
    press(isAgreed: boolean) {
      tab.drive({ kind: 'press', label: 'Next', around: '', filled: [], page: { url, text: '' } }, url)
      vi.advanceTimersByTime(1000)
      if (isAgreed) tab.hearYes()
    },
  }
}

// A step that begins with http is led to, “yes” is a press that is agreed to, and “press” is one
// that isn't. The last column tells how the last step is asked about; where it is left out,
// nothing may be asked. So after /pay?order=41 the way to /orders/41 is free, and the one to
// /courts/42 is not.
test.each<[who: string, at: string, steps: string[], isAsked?: boolean | 'once read']>([
  ['whoever was paid', '/pay?token=7Q', ['yes', `${shop}/thanks?token=7Q`]],
  ['whoever was paid, with one more press', '/pay?token=7Q', ['yes', `${wallet}/paid`, 'press', `${shop}/thanks`]],
  ['whoever was paid, and was told where to', `/pay?back=${shop}/thanks`, ['yes', `${shop}/thanks?paid=9`]],
  ['whoever was paid, to what the shop has named', '/pay?order=41', ['yes', `${shop}/orders/41`]],
  ['whoever was paid, to a mere place of the shop', '/pay?order=41', ['yes', `${shop}/liitu/kuld`], 'once read'],
  ['whoever was paid, with the number of that', '/pay?order=9', ['yes', `${shop}/kesz?p=41`], 'once read'],
  ['whoever was paid, to an invitation', '/pay?order=41', ['yes', `${shop}/join`], true],
  ['whoever was paid, to another order', '/pay?order=41', ['yes', `${shop}/courts/42`], true],
  ['who signs them in', '/sso?SAMLRequest=7Q', [`${shop}/in`]],
  ['who signs them in, and was told where to', `/sso?back=${shop}/in`, [`${shop}/in?code=7Q`]],
  ['who signs them in, by way of the shop’s own sign-in', `/sso?back=${shop}/in`, [`${shop}/auth/callback?code=7Q`]],
  ['who signs them in, and was told another address', `/sso?back=${shop}/in`, [`${shop}/again`], true],
  ['whoever was told another address', `/pay?back=${shop}/thanks`, ['yes', `${shop}/thanks/../again`], true],
  ['whoever was only read', '/pay?token=7Q', ['press', `${shop}/again`], true],
  ['whoever does so later', '/pay', ['yes', `${shop}/thanks`, 'press', `${wallet}/`, 'press', `${shop}/again`], true],
  ['the shop, which', '/pay', ['yes', `${shop}/thanks`, 'yes', `${wallet}/again`], true],
  ['whoever leads to another shop', '/pay?token=7Q', ['yes', 'http://mugs.example/again'], true],
])(
  'from a tab that opens anew where the shop has led, %s leads back (%s, %j), and they are asked: %s',
  async (...row) => {
    vi.useFakeTimers({ now: 1_000_000 })
    onTestFinished(() => void vi.useRealTimers())
    const [, at, steps, isAsked = false] = row
    const before = openWith(['shop.example'], true)
    await before.go(`${shop}/cart`)
    before.press(false)
    await before.lead(wallet + at)
    const { tab, asked, go, lead, press } = openWith(['shop.example', 'wallet.example', 'mugs.example'], true)
    // The new tab never saw the shop's cart. What it knows of the way to the wallet is handed over
    // from the first tab, before it goes anywhere.
    tab.setOut(before.tab.wayTo(wallet + at))
    await go(wallet + at)
    for (const step of steps) await (step.startsWith('http') ? lead(step) : press(step === 'yes'))
    // Comparing the whole list also catches a question at an earlier step.
    expect(asked).toEqual(isAsked ? [(isAsked === true ? '' : `${isAsked}: `) + steps.at(-1)] : [])
  },
)

test.each([
  ['was paid', '/pay?token=7Q', true, '/thanks?token=7Q', false],
  ['was only read', '/pay?token=7Q', false, '/again', true],
  ['was only read, and was told where to', `/pay?back=${shop}/cart`, false, '/cart?token=7Q', false],
])(
  'after a yes to the shop’s own button a wallet that knows them %s (%s, %s) and leads to %s: they are asked: %s',
  async (_, at, isPaid, back, isAsked) => {
    vi.useFakeTimers({ now: 1_000_000 })
    onTestFinished(() => void vi.useRealTimers())
    const { asked, go, lead, press } = openWith(['shop.example', 'wallet.example'], true)
    await go(`${shop}/order`)
    press(true)
    await lead(wallet + at)
    press(isPaid)
    await lead(shop + back)
    expect(asked).toEqual([wallet + at, ...(isAsked ? [shop + back] : [])])
  },
)
