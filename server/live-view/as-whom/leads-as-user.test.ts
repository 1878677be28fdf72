/*
 * Checks when the user's own page goes on to another site as themselves, when they are asked
 * first, and what their answer changes. A helper walks a fake page to the harbour site, answers
 * whatever is asked at once with a fixed yes or no, and collects the questions. The tables then
 * lead on from there, or back from a page of nobody's, and compare both the result and the
 * questions. Each case builds its own state and starts the mocked clock anew.
 */
import type { BrowserContext, Page } from 'playwright-core'
import { expect, test, vi } from 'vitest'
import type { Press } from '#rules/pages/press'
import type { NextPage } from '../desks'
import { openEntries } from './entries'
import { openKnownAt } from './known-at'

const nothing = async () => undefined
/** In it lies nothing of theirs. */
const profile = {
  // Were looking for traces to fail on this fake, `greet` would count the user as known there, and
  // the case that expects no question would break.
  cookies: async () => [],
  newCDPSession: async () => ({ send: async () => ({}) }),
  newPage: async () => ({ route: nothing, goto: nothing, evaluate: async () => false, close: nothing }),
} as unknown as BrowserContext

const [harbour, boathouse, queue] = ['http://harbour.example/', 'http://boathouse.example/', 'http://queue.example/']
const next = (url: string, by?: string, method = 'GET'): NextPage => ({ url, method, body: '', headers: {}, by })

/** The user's own page is at a harbour, and as its tab does, this asks whether it leads on as themselves. */
async function openHarbour(sites: string[], isOrder: boolean, say: boolean, seen?: string) {
  let [at, now] = ['', 0]
  // Each reading is one higher than the last, so a yes after a press is later than it. `isAgreed`
  // compares strictly, and two equal times would count as no yes.
  vi.spyOn(Date, 'now').mockImplementation(() => ++now)
  const own = { url: () => at, once: () => own } as unknown as Page
  const asked: unknown[] = []
  const entries = openEntries(() => {
    for (const { id, entry } of entries.held()) {
      asked.push(entry)
      entries.answer(id, say)
    }
  })
  const knownAt = openKnownAt(profile, entries)
  const leads = (to: NextPage) => knownAt.leadsAsUser(own, to, async () => true)
  // Going there by `send` counts as named by somebody, so nothing is asked on the way. With
  // `seen`, that address is visited first and stays noted as seen without a yes.
  for (const url of [seen ?? harbour, harbour]) {
    knownAt.keepTo(sites, false, [own])
    knownAt.setOut()
    await knownAt.send(own, leads(next(url)))
    // This has to come before `arrive`, which reads the address from the page.
    at = url
    knownAt.arrive(own)
  }
  knownAt.keepTo(sites, isOrder, [own])
  return {
    ...{ knownAt, leads, asked },
    /** Somebody has read where that leads before. */
    press(href: string, filled: Press['filled'] = []) {
      // The text equals the label below, since a link that was read is found by comparing the two.
      const page = { url: at, text: 'Boats', elements: [{ text: 'Boats', href }] }
      knownAt.drive(
        { kind: 'press', label: 'Boats', around: '', filled, ...(isOrder && { hasReader: true }), page },
        at,
      )
    },
  }
}

const out = `${harbour}out`
type Harbour = Awaited<ReturnType<typeof openHarbour>>
const ways: Record<string, (from: Harbour, to: string) => Promise<boolean | undefined>> = {
  'by a link': ({ leads }, to) => leads(next(to)),
  async 'by a redirect'({ leads }, to) {
    await leads(next(out))
    return leads(next(to, out))
  },
  // The yes comes after the press and so still holds at the second step, yet it doesn't cover the
  // other site: the same questions are expected as without it.
  async 'after a yes'({ leads, knownAt }, to) {
    knownAt.hearYes()
    await leads(next(out, undefined, 'POST'))
    return leads(next(to, out))
  },
}
const both = ['harbour.example', 'boathouse.example']

test.each<[where: string, isAsked: boolean, path: string, sites?: string[]]>([
  ['its front page', false, ''],
  ['any other page', true, 'join'],
  ['a sign-in that leads back', false, `login?back=${harbour}in`],
  ['a sign-in that leads on', true, 'login?next=/join'],
  ['a sign-in, where they have let it in for that', false, 'sign-in', ['harbour.example', 'boathouse.example/sign-in']],
  ['a page that they have seen there', false, 'boats'],
])(
  'of two sites that know them, one leads to %s of the other as themselves, and they are asked first: %s',
  async (where, isAsked, path, sites = both) => {
    const to = boathouse + path
    for (const [way, go] of Object.entries(ways))
      for (const say of [true, false]) {
        const from = await openHarbour(sites, true, say, where.includes('seen') ? to : undefined)
        // Only a direct link has to lead to `to` itself. In the other ways the link leads to
        // `out`, and the question comes from being sent on.
        from.press(way === 'by a link' ? to : out)
        expect([way, await go(from, to), from.asked]).toEqual([way, say || !isAsked, isAsked ? [to.slice(7)] : []])
      }
  },
)

const seats = `${harbour}seats`
const turn = `${seats}?turn=8f3ac01b77`
const told = `${queue}?back=${encodeURIComponent(seats)}`
test.each([
  ['chooses their page', true, queue, turn],
  ['was told which', false, told, seats],
  ['was told another one', true, told, turn],
])(
  'for a question, a site that only sends them on and %s leads back to their own after a yes: %s',
  async (_, isAsked, to, back) => {
    for (const say of [true, false]) {
      const { knownAt, leads, press, asked } = await openHarbour(['harbour.example'], false, say)
      // Without a press both times in `leadsBack` would still be 0, and it would refuse as if they
      // had been led back already.
      press(to)
      // It is nobody's page that goes there, and that its site sends back.
      expect([await leads(next(to)), asked]).toEqual([false, []])
      const nobodys = { url: () => to, once: () => undefined } as unknown as Page
      expect(await knownAt.leadsBack(nobodys, next(back, to))).toBe(say || !isAsked)
      expect(asked).toEqual(isAsked ? [back.slice(7)] : [])
    }
  },
)

test.each<[since: string, isAsked: boolean, then: (from: Harbour) => void]>([
  ['', false, () => undefined],
  [', but has a yes of theirs', true, ({ knownAt }) => knownAt.hearYes()],
  [', but was used by them', true, ({ knownAt }) => knownAt.drive(null, harbour)],
  [', but was told their name', true, ({ press }) => press(queue, [['Name', 'Ann Lee']])],
])(
  'where a site couldn’t know who comes%s, they are asked before another one leads back: %s',
  async (_, isAsked, then) => {
    const from = await openHarbour(['harbour.example'], true, true)
    from.press(queue)
    // This has to come before `then`, because what tells a site who comes changes only hosts that
    // are noted by now.
    await from.knownAt.greet(harbour)
    then(from)
    const nobodys = { url: () => queue, once: () => undefined } as unknown as Page
    // The answer is yes throughout, so only the number of questions tells the cases apart.
    expect(await from.knownAt.leadsBack(nobodys, next(`${harbour}?ok=1`, queue))).toBe(true)
    expect(from.asked).toHaveLength(isAsked ? 1 : 0)
  },
)
