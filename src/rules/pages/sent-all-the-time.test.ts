/*
 * Checks when a request that a page keeps sending counts as foretold by what it sent before.
 * Requests are built with unpack and given to a fresh set of habits through note, after which
 * foretell judges the next one; answerTo and noteAnswer do the same for answers tied to an order.
 * Tests that need time to pass run on a clock of their own, which is put back when they finish.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { type Sending, unpack } from '#rules/pages/read-request'
import { openHabits } from '#rules/pages/sent-all-the-time'

/**
 * Method and address stay fixed, so two of these differ in their body alone.
 */
const said = (body: string) => unpack('request', 'POST', 'https://a.example/tick', body)

test.each([
  ['accept', 'text/join-12'],
  ['accept-language', 'join-12'],
  ['access-plan', 'yearly'],
  ['access-control-plan', 'yearly'],
  ['referer', 'https://a.example/?join=12'],
])('what was pressed may ride in the header “%s” of what a page says all the time', (name, value) => {
  const ordinary = { accept: 'application/json, text/plain, */*', referer: 'https://a.example/', pragma: 'no-cache' }
  // Extra headers come last and win: a row for “accept” or “referer” replaces the ordinary value,
  // the others add a header.
  const tick = (more = {}) => unpack('request', 'POST', 'https://a.example/tick', '{}', { ...ordinary, ...more })
  let now = 0
  // Every reading of the clock is a second later than the one before, so no two fall on the same
  // moment.
  const clock = vi.spyOn(Date, 'now').mockImplementation(() => {
    now += 1000
    return now
  })
  onTestFinished(() => clock.mockRestore())
  const habits = openHabits()
  // Accept has already varied once here, and still a third value with “join-12” in it must not be
  // foretold.
  for (const one of [tick(), tick(), tick({ accept: '*/*' })]) habits.note(one)
  // The method is handed over without its object, so it has to work without “this”.
  expect([tick(), tick({ [name]: value })].map(habits.foretell)).toEqual([true, false])
})

test('what has waited, and is noted once more as it leaves, was said once', () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const habits = openHabits()
  const hour = said('{"hour":"evening"}')
  // The same request is asked about and then noted, which must count as one saying. Two rounds are
  // thus two sayings, not four, and too few for a habit.
  for (const _ of [1, 2]) {
    habits.foretell(hour)
    habits.note(hour)
    vi.advanceTimersByTime(5000)
  }
  expect([habits.isOfSite, habits.foretell].map((is) => is(said('{"hour":"evening"}')))).toEqual([false, false])
})

test.each<[before: string, now: string]>([
  ['POST /rooms/17 {"view":"rent"}', 'POST /rooms/end-lease-17 {"view":"rent"}'],
  ['POST /home {"address":"Quay 3"}', 'POST /home {"address":""}'],
  ['POST /give/0 {}', 'POST /give/25 {}'],
  ['POST /club {"left_at":null}', 'POST /club {"left_at":1766000012345}'],
  ['POST /give/0eur {}', 'POST /give/25eur {}'],
  ['POST /home {"is":["alarm","on","light","off"]}', 'POST /home {"is":["alarm","off","light","off"]}'],
  // “Ann” and “leave” were both said before.
  [
    'POST /here {"who":"nobody","does":"leave"}; {"who":"ann","does":"read"}',
    'POST /here {"who":"ann","does":"leave"}',
  ],
  ['POST /plan/no0 {}', 'POST /plan/ja24 {}'],
  ['POST /new {"cursor":"a8f1c2"}', 'POST /new {"cursor":"plan24months"}'],
  ['POST /here {"gift":{"0":"euros"}}', 'POST /here {"gift":{"25":"euros"}}'],
  ['POST /home {"is":["alarm","on","light","off"]}', 'POST /home {"is":["alarm","off","light","on"]}'],
  ['POST /here {"room":"hall","alarm":1}; {"room":"cellar","alarm":0}', 'POST /here {"room":"hall","alarm":0}'],
  // Both leave the same quick print.
  ['POST /view {"show":"bare-se-rqvc"}', 'POST /view {"show":"kontrakt-opsagt"}'],
  ['POST /bay {"pay":"minutes","time":0}', 'POST /bay {"pay":"minutes","time":480}'],
])('what a page has said all the time, “%s”, is no “%s”', (before, now) => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const [[first, other = first], [next]] = [before, now].map((one) => {
    // Cuts at spaces, except at one between a semicolon and a brace, so that two bodies joined by
    // “; ” stay together for the next step.
    const [method = '', path, body = ''] = one.split(/ (?!\{)|(?<!;) /)
    return body.split('; ').map((said) => unpack('request', method, `https://a.example${path}`, said))
  }) as [Sending[], Sending[]]
  const habits = openHabits()
  // A row with a single body notes it twice in each round, since “other” falls back to “first”.
  for (let times = 0; times < 4; times += 1) {
    habits.note(first!)
    habits.note(other!)
    vi.advanceTimersByTime(1000)
  }
  expect([first!, next!].map(habits.foretell)).toEqual([true, false])
  const others = openHabits()
  // A fresh set that learns from all() must answer alike, so all() has to carry whatever tells the
  // two requests apart.
  others.learn(habits.all())
  expect([first!, next!].map(others.foretell)).toEqual([true, false])
})

test('the next piece of a song is no news to its site, and another song is', () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const piece = (song: number, at: number) => unpack('request', 'GET', `https://a.example/songs/${song}/${at}.m4s`, '')
  const habits = openHabits()
  for (const at of [1, 2, 3]) {
    habits.note(piece(7, at))
    vi.advanceTimersByTime(1000)
  }
  // After pieces 1, 2 and 3 of song 7, only piece 4 of that song goes on by the same step.
  expect([piece(7, 4), piece(8, 4), piece(7, 9)].map(habits.foretell)).toEqual([true, false, false])
})

// Values are noted a second apart and the last is asked about a second later. After 0, 1, 2, 2, 4
// five seconds have passed since the 0, so 5 fits the clock although the steps were uneven, and 25
// does not.
test.each<[how: string, before: number[], now: number, isForetold: boolean]>([
  ['by the same steps', [1, 2, 3], 4, true],
  ['by the same steps', [1, 2, 3], 5, false],
  ['by steps that it has made only once', [0, 1], 2, false],
  ['as the clock does', [0, 1, 2, 2, 4], 5, true],
  ['as the clock does', [0, 1, 2, 2, 4], 25, false],
  ['not at all', [0, 0, 0, 0, 0], 1, false],
  ['by the same steps on the next page', [0, 1, 2, 3, 0], 1, true],
  ['by the same steps on the next page', [0, 1, 2, 3, 4, 5, 6, 0, 1], 2, true],
  ['by the same steps on the next page', [0, 1, 2, 3, 0, 1, 0, 1], 2, true],
  ['by the same steps on the next page', [0, 1, 2, 3, 0], 2, false],
  ['by the same steps on the next page', [0, 1, 2, 3, 0, 9], 10, false],
  // A lamp was on, and is to be on again.
  ['not at all', [0, 1, 0], 1, false],
  ['not at all', [0, 0, 1, 1, 2, 2], 3, false],
  ['not at all', [0, 0, 0, 0, 1], 1, false],
  ['not at all', [0, 1, 0, 1, 0, 1], 2, false],
])('a site could have told beforehand what goes on %s, as after %j %d: %s', (_, before, now, isForetold) => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const habits = openHabits()
  for (const seats of before) {
    habits.note(said(`{"seats":${seats}}`))
    vi.advanceTimersByTime(1000)
  }
  expect(habits.foretell(said(`{"seats":${now}}`))).toBe(isForetold)
})

test('a beat that began only behind an order is asked about until its steps are known, and anew for the next order', () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const habits = openHabits()
  const answers = [2, 4, 6, 8, 10, 25].map((open) => {
    const beat = said(`{"open":${open}}`)
    vi.advanceTimersByTime(700)
    const answer = habits.answerTo(beat, 'a seat')
    // Only beats without an answer are noted. 8 is answered and not noted, yet 10 must still be
    // recognised as the next step.
    if (!answer) habits.noteAnswer(beat, 'yes', 'a seat')
    return answer
  })
  // 2, 4 and 6 are needed to show the step of two; 25 breaks it and is asked about again.
  expect(answers).toEqual([undefined, undefined, undefined, 'yes', 'yes', undefined])
  expect(habits.answerTo(said('{"open":12}'), 'a lamp')).toBeUndefined()
})

test('a clock goes on while a slow model reads what a page says by it', () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const habits = openHabits()
  const foretold = [3000, 6004, 9001, 12_900].map((open) => {
    // The clock stands at 100 000 plus the value sent, except for the last: 12 900 is sent at 112
    // 000, which is 900 ahead of its time.
    vi.setSystemTime(open === 12_900 ? 112_000 : 100_000 + open)
    const tick = said(`{"open":${open}}`)
    const isForetold = habits.foretell(tick)
    // The delay before noting differs, 2100, 2400 and then 2700 ms, so the value keeps pace with
    // the moment of asking, not with that of noting.
    vi.advanceTimersByTime(900 + (open % 7) * 300)
    habits.note(tick)
    return isForetold
  })
  expect(foretold).toEqual([false, false, true, false])
})

test('what is known of them tells nobody what was said', () => {
  const habits = openHabits()
  habits.note(said('{"word":"sunflower"}'))
  // Whatever all() hands out must not hold the words of a body in plain text.
  expect(JSON.stringify(habits.all())).not.toContain('sunflower')
})

test('what a header tells apart is not the same said once more', () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const take = (headers: Record<string, string>) =>
    unpack('request', 'POST', 'https://a.example/slots/18', '{"n":1}', { 'User-Agent': 'x', ...headers })
  const habits = openHabits()
  for (const id of ['a1f9c2d07b3e4f58', 'b27d01e9c4a6f083', 'c3e8aa17d5b20f96']) {
    // The id is new each time while the dry run header stays the same, so only the id may change
    // freely.
    habits.note(take({ 'X-Dry-Run': '1', 'X-Request-Id': id }))
    vi.advanceTimersByTime(1000)
  }
  const next = { 'X-Request-Id': 'd40b6e93f17a2c58' }
  // Both requests carry the same new id and differ only in the dry run header, so its absence
  // alone makes the second one unforetold.
  expect([habits.foretell(take({ 'X-Dry-Run': '1', ...next })), habits.foretell(take(next))]).toEqual([true, false])
})
