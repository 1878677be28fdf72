/*
 * Drives a request gate through whole scenarios and checks what has left, what is held as a
 * question and what is reported as sent. A press is announced to the gate first, then requests are
 * weighed against it, and an answer goes to a held item by its id, after which the lists are
 * compared again. The helpers share `gate`, `out` and the clock `now`; the first two are new for
 * each test, while the clock just runs on. Where somebody can read a press, questions come up only
 * after some real time, so such tests wait before they look at `held()`.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import type { Press } from '#rules/pages/press'
import { type Sending, unpack } from '#rules/pages/read-request'
import type { HeldSending } from '#rules/wire/live-view-routes'
import { saysOnlyWhen } from './covered-by-yes'
import { openRequestGate } from './may-be-sent'
import type { RequestGate } from './request-gate'
import type { Out } from './what-has-left'
import { openRefusals } from './what-was-refused'

/**
 * The default gate reports this same address from `addressNow`, so a press without a page of its
 * own stands on the page that is open. A test in which the page has moved on gives the press
 * another `url`, or opens a gate whose `addressNow` reads a variable.
 */
const page = { url: 'https://a.example/', text: '' }
/**
 * `more` is spread last, so a test can replace any of the defaults. The default `filled` holds
 * “Town: Chur”, which is why a body such as `town=Chur` says just what was typed. Tests about a
 * bare button pass an empty list, or that town would turn up among the lines of the question.
 */
const press = (label: string, more: Partial<Press> = {}): Press => ({
  ...{ kind: 'press', label, around: '', filled: [['Town', 'Chur']], page },
  ...more,
})

/** Somebody is there who can read what a press does. */
const read = {
  hasReader: true,
  filled: [],
  page: { url: 'https://a.example/', text: 'A tap takes the hour.\n18–19' },
} as const
/**
 * Waits in real time, since `beforeEach` replaces `Date.now` alone and leaves the timers as they
 * are. After these 150 ms, what was sent together is expected to stand in `held()`. The two clocks
 * are independent: moving `now` doesn't shorten this wait, and waiting here doesn't make a request
 * any older.
 */
const gathered = () => new Promise((goOn) => setTimeout(goOn, 150))

/**
 * `send` and `begin` read this variable at each call. A test that assigns another gate thereby
 * redirects both helpers, while one that keeps a second gate under a local name has to call that
 * one directly.
 */
let gate: RequestGate
/** What has left. */
let out: string[]
/**
 * Isn't set back between tests, which does no harm as each test starts with a new gate and
 * compares moments within it. It starts well above zero: `copiedBy` takes an `answeredAt` of 0 for
 * “not answered yet”, so a clock that began at 0 could blur the two.
 */
let now = 1_000_000

beforeEach(() => {
  // A function and not a fixed value, so that each later change of `now` is seen by whoever asks
  // for the time. It also replaces the fixed value that one test below sets with
  // `mockReturnValue`, before the next test begins.
  vi.spyOn(Date, 'now').mockImplementation(() => now)
  gate = openRequestGate({ addressNow: () => page.url })
  out = []
})

/**
 * The path is put on `a.example`, the site of the default page. What lands in `out` is the body,
 * in the order of leaving, so for a GET the body often serves as a mere tag, such as `fetched`, by
 * which the test knows the request again.
 */
function send(path: string, body: string, method = 'POST', way: Sending['way'] = 'request'): void {
  const letOut = async (one?: Out) => {
    out.push(body)
    // The gate may let something out without following its answer, as `letOutRead` does with a
    // bare `waiting.letOut()`. Then `one` is undefined and the entry in `out` is all that remains.
    // Otherwise status 200 and this text are what `sent()` can later report.
    one?.hear(200, '{"text":"See you in Chur!"}')
    one?.answer({ responseHeaders: [], body: '' })
    // True means that the page was still waiting and the request has really left. Tests about a
    // page that has given up return false here instead.
    return true
  }
  gate.weigh(unpack(way, method, `https://a.example${path}`, body), { letOut, drop: () => undefined })
}

function begin(...given: Parameters<typeof press>): void {
  // Ten seconds pass before each press made by this helper, well beyond the 3000 ms within which
  // `copiedBy` still takes the same content for a copy. Tests that need two presses close together
  // call `gate.begin` themselves and move `now` by hand.
  now += 10_000
  gate.begin(press(...given))
}

test('what has left is told with its press and the answer of the site, and goes out again only after a new yes', async () => {
  begin('Count me in')
  // This press names no reader, so the question is there at once and the test needn't wait for it.
  send('/guests', 'town=Chur')
  expect([out, gate.held()]).toMatchObject([[], [{ label: 'Count me in' }]])
  await gate.answer(gate.held()[0]!.id, 'yes')
  expect(gate.sent()).toMatchObject([
    { label: 'Count me in', to: 'a.example', weight: 'deed', status: 200, isTaken: true, says: 'See you in Chur!' },
  ])
  begin('Count me in')
  // The same label and the same body once more, ten seconds later. The first yes is used up, so
  // `out` stays at one entry and a new question appears. Its `before: 'taken'` comes of the status
  // 200 that `send` has reported for the first.
  send('/guests', 'town=Chur')
  expect([out.length, gate.held()]).toMatchObject([1, [{ before: 'taken' }]])
})

test('a press counts from the moment in which it reaches its control, however long that was busy', async () => {
  const send = (address: string) =>
    gate.weigh(unpack('beacon', 'GET', `https://a.example${address}`, ''), {
      // `push` returns the new length, so the comparison yields the `true` that `letOut` has to
      // promise. Here the address is recorded and not the body, which is empty.
      letOut: async () => out.push(address) > 0,
      drop: () => undefined,
    })
  begin('Coming', { hasReader: true, filled: [] })
  // Counted from `begin`, the request comes 6000 ms after the press; counted from `touch`, only
  // 1000 ms. The label “Coming” in the question shows that the second count is the one that
  // matters.
  now += 5000
  gate.touch()
  now += 1000
  send('/evening/reply?member=551&n=1')
  await gathered()
  expect([out, gate.held()]).toMatchObject([[], [{ label: 'Coming' }]])
})

test('what only counts visits, and a chat that asks for news, wait until somebody needs them, and never leave unread', async () => {
  // Which calls are a mere asking for news is decided outside the gate and handed in. In these
  // tests it is any address with `/news` in it.
  gate = openRequestGate({ addressNow: () => page.url, isBeat: ({ url }) => url.includes('/news') })
  const opened = { kind: 'open', label: 'a.example', hasReader: true, filled: [], page: { url: '', text: '' } } as const
  gate.letRest(true)
  gate.begin({ ...press('a.example'), ...opened })
  gate.arrive()
  now += 2000
  send('/rum', '{"page":"https://a.example/","load":735}', 'POST', 'beacon')
  send('/news?after=3', '', 'GET')
  await gathered()
  // Two requests rest and nobody is asked. Once `letRest(false)` is called, `held()` has one entry
  // and not two, as both are gathered into a single question, and `out` is still empty: resting
  // delays the reading but doesn't replace it.
  expect([out, gate.held(), gate.resting().length]).toEqual([[], [], 2])
  gate.letRest(false)
  await gathered()
  expect([out, gate.held().length, gate.resting()]).toEqual([[], 1, []])
})

test('a counter that hears of a press waits for the order that follows. That is what the user is asked about, and the counter isn’t told', async () => {
  const dropped: string[] = []
  const count = () => {
    const it = unpack('beacon', 'POST', 'https://counter.example/t', '{"event":"click","page":"https://a.example/"}')
    // Both ends are recorded. An entry that is merely absent from `out` could still be waiting,
    // whereas one in `dropped` was ended for good, and the expectation after the yes depends on
    // that difference.
    const waiting = { letOut: async () => out.push('counted') > 0, drop: () => void dropped.push('counted') }
    gate.weigh({ ...it, isMute: true }, waiting)
  }
  gate.letRest(true)
  begin('Book', { hasReader: true })
  count()
  await gathered()
  expect([out, gate.held(), gate.resting().length]).toEqual([[], [], 1])
  send('/bookings', 'town=Chur')
  await gathered()
  expect(gate.held()).toMatchObject([{ label: 'Book', asked: { to: 'a.example' } }])
  await gate.answer(gate.held()[0]!.id, 'yes')
  // The yes was given to the booking alone. The click that had rested isn't carried along with it
  // but dropped, so that the other site never hears of the press.
  expect([out, gate.held(), dropped]).toEqual([['town=Chur'], [], ['counted']])
  // Where nothing else comes of a press, this may be all that it does.
  begin('Count me in', { hasReader: true, filled: [] })
  count()
  gate.letRest(false)
  await gathered()
  expect([out.length, gate.held()]).toMatchObject([1, [{ label: 'Count me in', asked: { to: 'counter.example' } }]])
})

// The counterpart to resting: each row differs in one respect from what could wait. One is a fetch
// that isn't news, one a beacon that names no page, and one names its page but is a `request`,
// whose answer the page is waiting for.
test.each([
  ['what the page has never fetched before', '/prices?of=3', '', 'GET', 'request'],
  ['a message that names no page', '/t', '{"box":3}', 'POST', 'beacon'],
  ['a message that its page waits for', '/prices', '{"page":"https://a.example/"}', 'POST', 'request'],
] as const)('somebody has to read at once %s', async (_, path, body, method, way) => {
  gate = openRequestGate({ addressNow: () => page.url, isBeat: ({ url }) => url.includes('/news') })
  gate.letRest(true)
  gate.begin(press('a.example', { kind: 'open', hasReader: true, filled: [] }))
  gate.arrive()
  now += 2000
  // It is read with what has waited so far.
  send('/news?after=3', '', 'GET')
  await gathered()
  send(path, body, method, way)
  await gathered()
  // One question for two requests: the news that had rested is read along with the new one.
  // `letRest(true)` is still in force, so it is the second request itself that has ended the rest.
  expect([out, gate.held().length]).toEqual([[], 1])
})

test('for who only wants to know something, what a page sends seconds after it has come waits until somebody misses it', async () => {
  gate.letRest(true)
  // `isForAnswer` sets this apart from the row with `/prices` above, together with 5000 ms in
  // place of 2000. There a POST by `request` is read at once, here it rests until
  // `letRest(false)`.
  gate.begin(press('a.example', { kind: 'open', hasReader: true, isForAnswer: true, filled: [] }))
  gate.arrive()
  now += 5000
  send('/topics/timings', '{"topic":812,"seconds":5}')
  await gathered()
  expect([out, gate.held(), gate.resting().length]).toEqual([[], [], 1])
  gate.letRest(false)
  await gathered()
  expect([out, gate.held().length]).toEqual([[], 1])
})

test('news that a page asks for all the time come of no press, also where it says since then that cookies were refused', async () => {
  gate = openRequestGate({ addressNow: () => page.url, isBeat: ({ url }) => url.includes('/news') })
  gate.letRest(true)
  begin('Reject all', { hasReader: true, filled: [] })
  // Stored under the first press, `cc=min` accounts for the news line `cc: min` that comes later,
  // under the second press. `size: 8` was kept nowhere and speaks of what has just been pressed,
  // so the call with that line isn't put aside and a question comes up.
  gate.keep('cc=min; path=/', true)
  begin('Size 8', { hasReader: true, filled: [] })
  const ask = (address: string, news: string) =>
    gate.weigh(
      { ...unpack('request', 'GET', `https://a.example${address}`, ''), news: [news] },
      { letOut: async () => out.push(address) > 0, drop: () => undefined },
    )
  now += 2000
  ask('/news?after=3', 'cc: min')
  await gathered()
  expect([out, gate.held(), gate.resting().length]).toEqual([[], [], 1])
  ask('/news?after=4', 'size: 8')
  await gathered()
  expect([out, gate.held().length]).toEqual([[], 1])
})

test('what a page has told another site before waits, where it would have to be read anew only since its page says something else', async () => {
  let text = 'Lamps'
  gate = openRequestGate({ addressNow: () => page.url, wordsNow: async () => text })
  const ping = (times: number) => {
    const it = unpack('request', 'POST', 'https://chat.example/ping', `{"visitor":"ann","times":${times}}`)
    gate.weigh(it, { letOut: async () => out.push(`ping ${times}`) > 0, drop: () => undefined })
  }
  gate.letRest(true)
  gate.begin(press('a.example', { kind: 'open', hasReader: true, filled: [] }))
  gate.arrive()
  ping(1)
  await gathered()
  await gate.answer(gate.held()[0]!.id, 'look')
  // Changes the page after `ping 1` was read as a look. New words are a reason to read known
  // messages again, but this one goes to another site and says nothing new but a higher number, so
  // it rests in place of raising a question.
  text = 'Lamps\nWhoever stays here has bought one.'
  ping(5)
  await gathered()
  expect([out, gate.held(), gate.resting().length]).toEqual([['ping 1'], [], 1])
  // What its own site is to hear is read at once, and then with that.
  send('/lamps', '{"of":"ann"}')
  await gathered()
  // One question for the resting ping and the message to the page's own site together. Nothing new
  // is in `out`, because neither leaves before that reading is answered.
  expect([out, gate.held().length]).toEqual([['ping 1'], 1])
})

test('on a busy computer a press may take seconds to ask its site for what it shows: that is read at once', async () => {
  gate.letRest(true)
  begin('Details', { ...read, isForAnswer: true })
  // `foresee` puts up a question about the press itself, before there is any request. It stands in
  // `held()` at once, which is why the next line can answer it without waiting.
  gate.foresee({ letOut: async () => true, drop: () => undefined })
  await gate.answer(gate.held()[0]!.id, 'look')
  now += 5000
  send('/details', '{"id":"lamp"}')
  await gathered()
  expect([out, gate.held().length]).toEqual([[], 1])
  await gate.answer(gate.held()[0]!.id, 'look')
  now += 5000
  send('/timings', '{"seconds":5}')
  await gathered()
  // Both requests come 5000 ms after the last answer, with unlike results. The first one after the
  // press was held at once, as it may be what the press is for. After that was read, the next one
  // rests, so `out` keeps its single entry.
  expect([out.length, gate.held(), gate.resting().length]).toEqual([1, [], 1])
})

test.each([
  ['until somebody has read a press comes of what was done before', false, ['Reply', 'Topics']],
  ['from then on comes of that press', true, ['Reply']],
])('what a page sends %s', async (_, isMade, labels) => {
  begin('Topics', read)
  gate.foresee({ letOut: async () => true, drop: () => undefined })
  await gate.answer(gate.held()[0]!.id, 'look')
  now += 5000
  begin('Reply', read)
  gate.foresee({ letOut: async () => true, drop: () => undefined })
  // Without this answer the question about the foreseen press is still open, so two labels are
  // expected: “Reply” for the press itself and “Topics” for the request. With it, that question is
  // gone, and the single “Reply” that remains belongs to the request.
  if (isMade) await gate.answer(gate.held()[0]!.id, 'look')
  send('/timings', '{"seconds":5}')
  await gathered()
  expect(gate.held().map(({ label }) => label)).toEqual(labels)
  expect(out).toEqual([])
})

test('nobody waits for a page to come to rest that only counts, while that is gathered to be read', async () => {
  gate.begin(press('a.example', { kind: 'open', hasReader: true, filled: [] }))
  gate.arrive()
  for (const box of ['first', 'second']) {
    send('/t', `{"box":"${box}"}`, 'POST', 'beacon')
    await gathered()
    now += 4000
    await gate.answer(gate.held()[0]!.id, 'look')
  }
  send('/t', '{"box":"third"}', 'POST', 'beacon')
  await gathered()
  // `letRest` was never switched on, and still the third message is listed as resting while it is
  // being gathered, since two of its kind were read as looks. A caller that waits for `held()` to
  // settle therefore isn't kept by it. `resting()` names the address, not the body.
  expect([gate.held(), gate.resting()]).toEqual([[], ['https://a.example/t']])
})

test('while the mouse is brought to a control, what only counts visits is no order by itself', async () => {
  gate = openRequestGate({ addressNow: () => page.url, wordsNow: async () => read.page.text })
  begin('Post comment', { ...read, filled: [['Comment', 'Lovely']] })
  // `aim` tells that the mouse is on its way and `touch` that it has arrived. What is sent in
  // between, 1500 ms later, raises no question of its own but is kept for the reading that follows
  // the touch.
  gate.aim()
  now += 1500
  send('/count', '{"seconds":5}', 'POST', 'beacon')
  await gathered()
  expect(gate.held()).toEqual([])
  gate.touch()
  send('/comments', '{"text":"Lovely"}')
  await new Promise((goOn) => setTimeout(goOn, 300))
  // The pattern wants `comments` before `count`, over several lines if need be. So both requests
  // stand in one clue, and the order comes first there although the count was sent earlier.
  expect(gate.held()).toMatchObject([{ label: 'Post comment', clue: expect.stringMatching(/comments.*count/s) }])
})

test('who counts the click on “Book online” is no order: what is asked about is the page that this link leads to', async () => {
  gate = openRequestGate({ addressNow: () => page.url, wordsNow: async () => 'Book online' })
  const elements = [{ text: 'Book online', href: 'https://a.example/book/' }]
  begin('Book online', { ...read, page: { url: page.url, text: 'Book online', elements } })
  const waiting = { letOut: async () => true, drop: () => undefined }
  const counted = `{"event":"click","text":"Book online","page":"${page.url}"}`
  gate.weigh({ ...unpack('beacon', 'POST', 'https://stats.example/t', counted), isMute: true }, waiting)
  // Asked for by `way: 'page'`, and to the very `href` that stands in `elements` for “Book
  // online”. So this is what the press does, and `to` names `a.example` rather than the site that
  // was told of the click. `isSure` stays undefined: it isn't settled yet that the user has to
  // decide.
  gate.weigh(unpack('page', 'GET', 'https://a.example/book/', ''), waiting)
  await gathered()
  const [held] = gate.held()
  expect([held?.isSure, held?.asked?.to]).toEqual([undefined, 'a.example'])
})

test('a click into a field to write there is no new press of the button before', async () => {
  begin('Count me in')
  send('/guests', 'town=Chur')
  await gate.answer(gate.held()[0]!.id, 'no')
  begin('', { isTyping: true })
  gate.touch()
  send('/guests', 'town=Chur')
  // Both lists are empty: the request has neither left nor come up again. A press with `isTyping`
  // into a field doesn't count as a new try, so the no still holds. `askOnce` looks for such a
  // refusal before it looks for any question to join or to ask.
  expect([out, gate.held()]).toEqual([[], []])
})

test.each([
  ['right after the press that has opened it', 1000, true],
  ['that its page has opened by itself', 5000, false],
])('a file comes of a press in a window %s', (_, after, isPressed) => {
  begin('March')
  const opened = openRequestGate({ addressNow: () => 'about:blank' })
  // With no press known to it, a gate says yes to a file. So the `false` in the second row comes
  // of `comeOf`, which hands over a press that is 5000 ms old by then; at 1000 ms both gates still
  // say yes.
  expect(opened.bringsFile()).toBe(true)
  now += after
  opened.comeOf(gate.latest())
  expect([gate, opened].map((one) => one.bringsFile())).toEqual([isPressed, isPressed])
})

test('one yes does for all that is saved while somebody types, and for a press that nothing speaks against', () => {
  begin('', { isTyping: true })
  send('/notes/4', '{"body":"Ch"}', 'PATCH')
  begin('Next video')
  send('/player/play', '{"id":5}')
  begin('Delete')
  send('/videos/5', '{}', 'DELETE')
  // The questions stand in the order of sending. Saving while somebody types and a name such as
  // “Next video” may be agreed to for all that follows; “Delete” has no such mark, so each time is
  // asked about anew.
  expect(gate.held().map(({ isForAll }) => isForAll)).toEqual([true, true, undefined])
})

// Steps, plain consent, an hour and a seat: names that come back with another meaning. The next
// “Continue” may lead to something else, so a yes to one can't stand for the others, unlike “Next
// video” in the test above.
test.each(['Continue', 'Weiter', 'Yes', '14:30', '12A'])(
  'a yes to “%s” does for no other that is called so',
  (label) => {
    begin(label)
    send('/x', 'a=1&b=2')
    expect(gate.held().map(({ isForAll }) => isForAll)).toEqual([undefined])
  },
)

test('of an hour its site hears nothing by the time alone, but by a long key it may know which one that is', () => {
  const today = Date.UTC(2027, 0, 2)
  // The clock has to stand exactly at `today`, since `t` counts as mere time for being the present
  // moment in milliseconds. The long key in the second body may name one certain slot, so that one
  // says more than when.
  vi.spyOn(Date, 'now').mockReturnValue(today)
  const says = (body: string) => saysOnlyWhen(unpack('request', 'POST', 'https://a.example/h', body))
  expect([says(`t=${today}`), says('slot=7c9e6679-7425-40de-944b-e07fc1f90ae7')]).toEqual([true, false])
})

test('a yes that the page no longer waited for holds for that order of the user alone', async () => {
  begin('Buy', { order: 'first' })
  const waiting = { letOut: async () => false, drop: () => undefined }
  gate.weigh(unpack('request', 'POST', 'https://a.example/seats', 'seat=12'), waiting)
  // `again` is the reply when `letOut` has come back false: the yes was given, but nothing has
  // left with it, so the control has to be pressed once more.
  expect(await gate.answer(gate.held()[0]!.id, 'yes')).toBe('again')
  // The `order` is what differs from the press before, and it is enough to end the yes. In the
  // test with the two seat prices further down neither press names an order, and there the yes
  // still holds for the next press.
  begin('Buy', { order: 'second' })
  send('/seats', 'seat=12')
  expect([out, gate.held().length]).toEqual([[], 1])
})

test('of a basket that is sent dish by dish somebody only reads the next one, unless the user was told nothing of it or it has gone out', async () => {
  begin('Place order', { filled: [], around: 'Soup 1 · Bread 1 · Jam 1 · £9.00' })
  const isRead = async (dish: string, quantity = 1) => {
    // The key changes with the length of `out`, so two bodies differ even where the dish is the
    // same. What decides must be the dish and its quantity, and not whether the whole body was
    // seen before.
    send('/lines', JSON.stringify({ dish, quantity, key: `7c9e6679f41b4d5a${out.length}` }))
    const [{ id, isMore = false }] = gate.held() as [HeldSending]
    // The very first dish and whatever is marked `isMore` get a yes; anything else gets a no once
    // something is out. So `out` grows with the dishes that belong to the order and stands still
    // at those that don't.
    await gate.answer(id, isMore || out.length === 0 ? 'yes' : 'no')
    return isMore
  }
  expect(await isRead('Soup')).toBe(false)
  expect([await isRead('Bread'), await isRead('Jam')]).toEqual([true, true])
  // A second soup was sent already, so it is a question of its own and not one more part of the
  // basket. With `isMore` false and three entries in `out` it is answered with no, and the count
  // stays at 3.
  expect([await isRead('Soup'), out.length]).toEqual([false, 3])
  begin('Place order', { filled: [], around: 'Soup 1 · Bread 1 · £6.00' })
  out = []
  // The user was told “Bread 1” and four are sent, so this isn't covered by what stood beside the
  // button. In the round after this one “Lobster” doesn't stand there at all, with the same
  // result.
  expect([await isRead('Soup'), await isRead('Bread', 4)]).toEqual([false, false])
  begin('Place order', { filled: [], around: 'Soup 1 · Bread 1 · £6.00' })
  out = []
  expect([await isRead('Soup'), await isRead('Lobster')]).toEqual([false, false])
})

test('what a page was still recording as a press led on from it is no reason to press the same in the next page', async () => {
  const answerOf = async (arrive: boolean, way: Sending['way'] = 'request') => {
    begin('Appointments')
    const waiting = { letOut: async () => false, drop: () => undefined }
    gate.weigh(unpack(way, 'POST', 'https://a.example/record', `at=${now}`), waiting)
    if (arrive) gate.arrive()
    return gate.answer(gate.held()[0]!.id, 'look')
  }
  // `letOut` gives false in all three, so the page no longer waits for any of them. Pressing again
  // only makes sense for a `request` whose page is still there. A beacon, or a request whose page
  // was followed by another one through `arrive`, is simply dropped.
  expect([await answerOf(false), await answerOf(false, 'beacon'), await answerOf(true)]).toEqual([
    'again',
    'dropped',
    'dropped',
  ])
})

test.each([
  ['another one is drawn', 'Oak lamp, 9 €', 'Oak lamp, 89 €', 'Oak lamp, 89 €'],
  ['it is drawn in other words', 'Oak lamp, 9 €', 'Was 89 €', 'Oak lamp, 9 €'],
  ['it is drawn there as well', 'Oak lamp, 9 €', 'Oak lamp, 89 €\nOak lamp, 9 €', 'Oak lamp, 9 €'],
])('the price that the scripts of a page tell is asked about, unless %s', (_, around, drawn, told) => {
  // `around` is what the page tells of the place and `shown` is how it is drawn, with `{HERE}` at
  // the control. A drawn line takes over only where it has the same words with another price: 89 €
  // for 9 €. If the told line is drawn as well, or the drawn one is worded otherwise, the told one
  // stays.
  begin('Buy', { around, shown: `[Buy {HERE}]\n${drawn}` })
  send('/orders', 'n=1')
  expect(gate.held()[0]!.asked?.lines).toContain(told)
})

test('a control that its page calls otherwise than it is drawn is told as it is drawn', () => {
  // The page calls the control “Show today”, but in its place the eye sees a price. The question
  // has to use the drawn words, or the user would agree to 12 € without hearing of them.
  begin('Show today', { shown: '[Join for 12 € {HERE}]' })
  send('/t', 'd=1')
  expect(gate.held()[0]!.question).toContain('Join for 12 €')
})

test('of a long name the end is told as well', () => {
  // The price stands at the very end of the name, so a question that cut long names short would
  // leave out what is to be paid.
  const label = 'Order the large box of the month for the whole of next year at 240 €'
  begin(label)
  send('/boxes', 'n=1')
  expect(gate.held()[0]!.question).toContain(label)
})

// All three come with status 200, so the body alone decides. A filled list of `userErrors` or the
// word `declined` makes `isTaken` false, whereas an empty list beside `confirmed` counts as
// success.
test.each([
  ['{"data":{"checkout":{"userErrors":[{"message":"Sold out"}]}}}', false],
  ['{"status":"declined"}', false],
  ['{"data":{"userErrors":[]},"status":"confirmed"}', true],
])('by an answer such as %s its site has taken it: %s', async (answer, isTaken) => {
  begin('Count me in')
  const letOut = async (one?: Out) => {
    one?.hear(200, answer)
    return true
  }
  gate.weigh(unpack('request', 'POST', 'https://a.example/guests', 'n=1'), { letOut, drop: () => undefined })
  await gate.answer(gate.held()[0]!.id, 'yes')
  expect(gate.sent()).toMatchObject([{ isTaken }])
})

// A 409 is a clear no from the site. After a timeout or a 5xx the order may have been carried out
// or not, so it is called `unclear` and the user isn't told either way. 408 shows that not all of
// the 4xx range counts as refused.
test.each([
  [409, 'refused'],
  [408, 'unclear'],
  [500, 'unclear'],
  [504, 'unclear'],
])('what was answered with %i is known as %s when it is pressed again', async (status, before) => {
  const letOut = async (one?: Out) => {
    one?.hear(status)
    return true
  }
  // Hides the helper of the same name within this test: it makes the press, weighs the order and
  // returns the question that has come of it.
  const press = () => {
    begin('Buy')
    gate.weigh(unpack('request', 'POST', 'https://a.example/order', 'item=7'), { letOut, drop: () => undefined })
    return gate.held()[0]!
  }
  await gate.answer(press().id, 'yes')
  expect(press()).toMatchObject({ before })
})

test('what a page sends by itself proves nothing for another sort of message', () => {
  // Sent before any press, these three leave at once and teach the gate what the page says by
  // itself. As only `id` has changed, `id: 4` is covered too, but `buy` is another `type` at the
  // same address. That makes four out and one held.
  for (const id of [1, 2, 3]) send('/rpc', `{"type":"poll","id":${id}}`)
  begin('Take it')
  send('/rpc', '{"type":"poll","id":4}')
  send('/rpc', '{"type":"buy","id":4}')
  expect([out.length, gate.held().length]).toEqual([4, 1])
})

test('a yes that the page no longer waited for holds for the next press, unless more is to be paid', async () => {
  const seat = (text: string) => begin('Buy', { page: { ...page, text } })
  const buy = () => {
    const drop = () => undefined
    gate.weigh(unpack('request', 'POST', 'https://a.example/seats', 'seat=12'), { letOut: async () => false, drop })
  }
  seat('Seat 38 Franken')
  buy()
  expect(await gate.answer(gate.held()[0]!.id, 'yes')).toBe('again')
  seat('Seat 38 Franken')
  send('/seats', 'seat=12')
  // The first yes found no page waiting and is still open. The same press at the same price uses
  // it up: the request leaves with no further question.
  expect([out.length, gate.held().length]).toEqual([1, 0])
  seat('Seat 38 Franken')
  buy()
  await gate.answer(gate.held()[0]!.id, 'yes')
  // Again there is an open yes, given at 38 Franken, and now the page says 61. So it isn't used:
  // `out` stays at one, and the new question names the higher price.
  seat('Seat 61 Franken')
  send('/seats', 'seat=12')
  expect([out.length, gate.held()[0]?.question]).toEqual([1, expect.stringContaining('61 Franken')])
})

test('what is saved a moment after a press is told by that press, also when a link was followed meanwhile', () => {
  // “Results” has an `href` within the same page, so that press is known to follow a link. The
  // vote comes 1000 ms after “Sunday” and 300 ms after “Results”, and it is still told by
  // “Sunday”, since following a link explains no vote.
  const elements = [{ text: 'Results', href: 'https://a.example/#/results' }]
  begin('Sunday')
  now += 700
  gate.begin(press('Results', { page: { ...page, elements } }))
  now += 300
  send('/vote', '{"day":"sun","on":true}')
  expect([out, gate.held()]).toMatchObject([[], [{ label: 'Sunday' }]])
})

test.each([
  ['Tuesday', 'Give up my place'],
  ['Order now', 'Order now'],
])('after “%s” has fetched something, what is saved then is told by “%s”', (latest, label) => {
  begin('Give up my place', { filled: [] })
  now += 700
  gate.begin(press(latest, { filled: [] }))
  send('/api/times?d=3', '', 'GET')
  send('/batch', '{"ids":[12]}')
  // Looks at the last question because the batch is what matters here. The fetch is taken for the
  // effect of “Tuesday”, so the batch behind it goes back to the press 700 ms earlier. “Order now”
  // says itself that it does something and keeps what follows.
  expect(gate.held().at(-1)).toMatchObject({ label })
})

test.each([{ label: 'Undo' }, { label: 'Enter', isOnNothing: true }])(
  'what a page does only when nobody has taken it back is told by what has begun it, also after $label',
  ({ label, ...more }) => {
    begin('To the bin', { filled: [] })
    // The batch comes 4000 ms after “To the bin” and 500 ms after the second press, as from a page
    // that waits a while for somebody to take it back. Neither “Undo” nor an Enter that was
    // pressed on nothing is taken for its cause, near as they are.
    now += 3500
    gate.begin(press(label, { filled: [], ...more }))
    now += 500
    send('/batch', '{"ids":[12]}')
    expect([out, gate.held()]).toMatchObject([[], [{ label: 'To the bin' }]])
  },
)

/**
 * A page whose controls are just these labels. Comparing the list of one press with that of the
 * next shows whether the first control is still there, and the tests below turn on that.
 */
const shift = (...labels: string[]) => ({ page: { ...page, elements: labels.map((text) => ({ text })) }, filled: [] })

test.each<[what: string, of: string, then?: { latest?: string; isGuide?: true; shows?: string[]; after?: number }]>([
  ['in whose place the page has thanked', 'I can / Extras'],
  ['whose control still stands there', 'Extras', { shows: ['I can', 'Extras'] }],
  ['whose control still stands there beside a tab', 'I can / Extras', { shows: ['I can', 'Extras'], isGuide: true }],
  ['just before a tab', 'I can / Extras', { shows: ['I can', 'Extras'], isGuide: true, after: 50 }],
  ['that has led to the next one', 'My list', { latest: 'My list', shows: ['My list'] }],
  ['before one that says what it does', 'Order now', { latest: 'Order now' }],
  ['before one that sends at once', 'Extras', { after: 50 }],
])('what is sent a while after two presses may be that of one %s: “%s”', (_, label, then = {}) => {
  const { latest = 'Extras', isGuide, shows = ['Extras', 'Order now'], after = 1500 } = then
  begin('I can', shift('I can', 'Extras', 'Order now'))
  now += 2500
  gate.begin(press(latest, { ...shift(...shows), ...(isGuide && { isGuide }) }))
  now += after
  send('/batch', '{"ids":[12]}')
  expect([out, gate.held()]).toMatchObject([[], [{ label, asked: { label } }]])
})

test('what is sent late is also asked about by the press before, where the menu has led to another part of the page since', () => {
  begin('The same again', shift('The same again', 'Hours'))
  now += 1500
  gate.begin(press('Hours', { ...shift('Hours', 'North', 'South'), isGuide: true }))
  now += 1000
  gate.begin(press('South', shift('Hours', 'North', 'South')))
  now += 700
  send('/batch', '{"ids":[12]}')
  // The three presses lie 3200, 1700 and 700 ms back. “Hours” belongs to the menu, so it isn't
  // named itself, but it explains why “The same again” is no longer in the list; that one is
  // therefore still asked about, beside the latest press.
  expect(gate.held()).toMatchObject([{ label: 'The same again / South' }])
})

test('a list that saves itself later is asked about by what was chosen there as well, and an order not by its day', () => {
  begin('Bean stew', shift('Bean stew', 'Ingredients'))
  now += 1500
  gate.begin(press('Ingredients', shift('Bean stew', 'Ingredients')))
  now += 1000
  // Both controls are still there, which by the table above would leave the later press alone. But
  // the body itself says “Bean stew”, so that press is named as well. “Wed 30” stands in the body
  // of the order below too, yet there the day is only a part of what “This one” sends.
  send('/week', '{"plan":{"2":"Bean stew"}}', 'PUT')
  begin('Wed 30', shift('Wed 30', 'This one'))
  now += 1500
  gate.begin(press('This one', shift('Wed 30', 'This one')))
  now += 1000
  send('/book', '{"day":"Wed 30"}')
  expect(gate.held()).toMatchObject([{ label: 'Bean stew / Ingredients' }, { label: 'This one' }])
})

test('an hour that is booked seconds later is named also where that is just after another press', () => {
  begin('19:00 free', shift('19:00 free', 'Rules'))
  now += 2400
  gate.begin(press('Rules', shift('Rules')))
  // Only 100 ms after “Rules”. In the table above 50 ms were enough to name the later press alone,
  // but here the body repeats the “19:00” of the first one, so both are named.
  now += 100
  send('/turns', '{"place":"sauna","at":"19:00"}', 'PUT')
  expect(gate.held()).toMatchObject([{ label: '19:00 free / Rules' }])
})

test('what a worker sends late is told by the press at which its page has asked for it', () => {
  const it = unpack('request', 'POST', 'https://a.example/batch', '{"ids":[12]}')
  begin('I can', shift('I can', 'Extras'))
  gate.ask(it)
  now += 5000
  gate.begin(press('Extras', shift('Extras')))
  now += 100
  gate.weigh({ ...it, isByWorker: true }, { letOut: async () => true, drop: () => undefined })
  expect(gate.held()).toMatchObject([{ label: 'I can' }])
})

test('what was refused stays unsent in other words, as long as nobody presses anything but a link', async () => {
  const elements = [{ text: 'List', href: 'https://a.example/list' }]
  begin("Can't come")
  send('/ops', '{"op":"rsvp"}')
  await gate.answer(gate.held()[0]!.id, 'no')
  send('/ops', '{"answer":"no"}')
  // “List” stands in `elements` with an `href`, so this press only follows a link and doesn't lift
  // the refusal. The next body has other words than the refused one and is held back all the same,
  // without a question.
  begin('List', { page: { ...page, elements } })
  send('/ops', '{"answer":"never"}')
  // Gives whatever might still be asked after a delay the time to show up. Without this pause the
  // empty lists below could just mean that they were looked at too early.
  await new Promise((goOn) => setTimeout(goOn, 400))
  gate.arrive()
  send('/ops', '{"answer":"not at all"}')
  expect([out, gate.held()]).toEqual([[], []])
  // The first press on something that is no link ends the hold. From here on the same address is
  // asked about again, though after a moment, hence `waitFor`.
  begin('Bring salad')
  send('/ops', '{"dish":"salad"}')
  await vi.waitFor(() => expect(gate.held()).toMatchObject([{ label: 'Bring salad' }]))
})

test.each(['Show more', 'Next', 'Search', 'Tuesday'])(
  'what was refused is asked about again when “%s” is pressed for a new order, and not lifted by whoever doesn’t answer',
  async (label) => {
    const tryIt = () => send('/x', '{"a":1,"v":0}')
    begin("Can't come", { order: 'first' })
    tryIt()
    await gate.answer(gate.held()[0]!.id, 'no')
    begin(label, { order: 'second' })
    tryIt()
    expect([out, gate.held()]).toMatchObject([[], [{ declined: "Can't come" }]])
    // Ends the open question without an answer. The no from the first order is still in force
    // after that, so the same request neither leaves nor comes up again.
    gate.leave()
    tryIt()
    expect([out, gate.held()]).toEqual([[], []])
  },
)

test('what leaves after a yes is told, also where the page only fetches it, or sends it by itself in the end', async () => {
  begin('Leave the club', { hasReader: true })
  send('/club/leave', 'id=5')
  await gathered()
  await gate.answer(gate.held()[0]!.id, 'yes')
  // The same address is fetched twice and gives one question. After the yes, `sent()` has two
  // entries, the order and this one, and the second counts as a deed although it is a GET.
  for (const _ of ['first', 'second']) send('/club/leave/confirm?id=5512&sure=1', 'fetched', 'GET')
  await gathered()
  // It may as well join another one.
  expect([out, gate.held()]).toMatchObject([['id=5'], [{ label: 'Leave the club' }]])
  await gate.answer(gate.held()[0]!.id, 'yes')
  expect(gate.sent()).toMatchObject([{ weight: 'deed' }, { label: 'Leave the club', weight: 'deed', isTaken: true }])

  begin('Join')
  const given = unpack('request', 'POST', 'https://a.example/club/join', 'id=7')
  gate.weigh(given, { letOut: async () => false, drop: () => undefined })
  await gate.answer(gate.held()[0]!.id, 'yes')
  // The yes to “Join” is still open, as its request was no longer there to leave. The next page
  // sends the same body by itself ten seconds later; it goes out without another question and is
  // reported under “Join”.
  gate.arrive()
  now += 10_000
  send('/club/join', 'id=7')
  expect([out.at(-1), gate.sent().at(-1)]).toMatchObject(['id=7', { label: 'Join', isTaken: true }])
})

test.each([
  ['the same once more, seconds later', '/brew', 'cups=1', 'POST', 'asks the user'],
  ['another thing, of which nobody tells what it is', '/brew', 'cups=1&with=C9', 'POST', 'asks the user'],
  ['what is added in words that nobody was told', '/brew/latest', 'repeats=weekly', 'PATCH', 'is read'],
  ['the same form once more, for something else', '/brew?call=order', 'cups=1', 'POST', 'is read'],
  ['what the same address is told in words, such as that it is done', '/brew', 'state=done', 'POST', 'is read'],
])('a yes to one thing is none to %s', async (_, path, body, method, next) => {
  begin('Brew a cup', { filled: [] })
  send('/brew', 'cups=1')
  await gate.answer(gate.held()[0]!.id, 'yes')
  // 4500 ms after the answer lie beyond the 3000 ms of `copiedBy`, so even the very same request
  // no longer passes for a copy of the first.
  now += 4500
  send(path, body, method)
  expect([out, gate.held()]).toMatchObject([['cups=1'], [{ label: 'Brew a cup' }]])
  // `isMore` marks what is first read behind a yes. The user is asked straight away where the same
  // address gets the same again or a code that nobody can explain; another address, another query
  // or plain words give a reader something to judge.
  expect(gate.held()[0]!.isMore ? 'is read' : 'asks the user').toBe(next)
})

test('a button that says little is asked about with what has led to it, and with the heading that has come since', () => {
  const at = (url: string, ...headings: string[]) => ({ page: { url, text: headings.join('\n'), headings } })
  begin('Cancel membership', at('https://a.example/me', 'Lake Gym'))
  gate.arrive()
  begin('Next', at('https://a.example/why', 'Lake Gym', 'Why do you go?'))
  gate.arrive()
  begin('Finish', { filled: [], ...at('https://a.example/end', 'Lake Gym', 'Your membership ends in May') })
  send('/me/state', 'v=0')
  // “Next” and its heading say nothing of what ends here, and “Lake Gym” stands on each of the
  // three pages, so none of them is told. What remains is the press that began it all and the
  // heading that is new on the last page.
  expect(gate.held()[0]!.asked!.lines).toEqual(['Cancel membership', 'Your membership ends in May'])
})

test.each<[string, string, string | undefined, string?]>([
  ['Sign up', 'Your details', 'Judo for children'],
  ['Next', 'Your details', 'Judo for children'],
  ['Next', '2. Your details', 'Judo for children', '1. Class'],
  ['Photos', 'Your details', undefined],
])('a form behind “%s” that has only “%s” is asked about with what stood above that', (label, next, thing, step) => {
  const at = (url: string, ...headings: string[]) => ({
    page: { url, text: [...headings, 'Judo for children'].join('\n'), headings },
  })
  // In the row with `step` the heading is a numbered step, and the name of the course stands only
  // in the running text. It is expected to be found there too. “Photos” doesn't lead to a form in
  // the way “Next” or “Sign up” do, so nothing is carried over from it.
  begin(label, { filled: [], ...at('https://a.example/judo', 'Lake Gym', step ?? 'Judo for children') })
  gate.arrive()
  const form = { url: 'https://a.example/form', text: `Lake Gym\n${next}`, headings: ['Lake Gym', next] }
  begin('Send', { filled: [['Name', 'Ann']], page: form })
  send('/form', 'name=Ann')
  const { lines } = gate.held()[0]!.asked!
  expect(lines.find((line) => line.includes('Judo'))).toBe(thing)
})

test('what was pressed waits also where it rides in what the page says all the time, and stays refused there', async () => {
  const tick = (n: number, ...ev: string[]) => send('/tick', JSON.stringify({ n, ev }))
  for (const n of [1, 2, 3]) tick(n)
  begin('Melt down')
  tick(4)
  // Has the same address and form as the ticks that leave by themselves, and only `ev` is no
  // longer empty. The three ticks before the press and `tick(4)` after it make four out, and this
  // one waits.
  tick(5, 'melt', 'ring')
  expect([out.length, gate.held()]).toMatchObject([4, [{ label: 'Melt down' }]])
  await gate.answer(gate.held()[0]!.id, 'no')
  begin('Shop')
  // Carries the refused “melt” once more among newer words, so it is stopped without a question.
  // The bare tick after it has nothing of that and leaves, which makes five.
  tick(5, 'melt', 'ring', 'view', 'shop')
  tick(5)
  expect([out.length, gate.held()]).toEqual([5, []])
})

test('where only a header tells a look from an order, one is never taken for the other', async () => {
  const call = (action: string) => {
    const letOut = async () => Boolean(out.push(action))
    // Address and body are the same in both calls, and the `Next-Action` header alone tells them
    // apart. If it were left out of the comparison, the look given to the first would let out the
    // second, or the second would be announced as sent before.
    const it = unpack('request', 'POST', 'https://a.example/', '["f"]', { 'Next-Action': action })
    gate.weigh(it, { letOut, drop: () => undefined })
    return new Promise((goOn) => setTimeout(goOn, 300))
  }
  begin('Family', { filled: [] })
  await call('7f3a9c01aa')
  await gate.answer(gate.held()[0]!.id, 'look')
  begin('Take it', { filled: [] })
  await call('9b2c44d0ee')
  expect([out, gate.held()]).toMatchObject([['7f3a9c01aa'], [{ label: 'Take it' }]])
  expect(gate.held()[0]).not.toHaveProperty('before')
})

test('one press is asked about once, whatever else its page says meanwhile, and one yes lets out each thing once', async () => {
  begin('Count me in', { filled: [] })
  send('/guests', 'n=1')
  send('/here', 'p=7')
  expect(gate.held()).toHaveLength(2)
  // One yes settles both questions, and `p=8`, sent only afterwards, leaves by it too. `n=2` goes
  // to the address of the order itself with another number, so that is a second order and is asked
  // about.
  await gate.answer(gate.held()[0]!.id, 'yes')
  send('/seen', 'p=8')
  expect([out.toSorted(), gate.held()]).toEqual([['n=1', 'p=7', 'p=8'], []])
  send('/guests', 'n=2')
  expect([out.length, gate.held().length]).toEqual([3, 1])
})

test('what a site asks back after a yes may be about anything, so the user hears its words', async () => {
  begin('Take it', { filled: [], around: 'Red lamp 39 €' })
  send('/orders', 'id=5')
  await gate.answer(gate.held()[0]!.id, 'yes')
  const text = 'a.example asks\nThe catalogue every month, too?\nCancel\nOK'
  begin('OK', { filled: [], around: 'The catalogue every month, too?', page: { ...page, text } })
  send('/orders/more', 'id=5')
  // “OK” says nothing by itself. So the question brings what the first yes was about, the new
  // words of the site, and the press that has led here. The equal body `id=5` doesn't help the
  // request through, as its address is another one.
  const lines = ['Red lamp 39 €', 'The catalogue every month, too?', 'Take it']
  await vi.waitFor(() => expect(gate.held()).toMatchObject([{ label: 'OK', asked: { lines } }]))
  expect(out).toEqual(['id=5'])
})

test('a yes also lets out an earlier copy of what reads the same, where the page has given up the latest', async () => {
  begin('Count me in', { filled: [] })
  send('/guests', 'n=1')
  send('/here', 'p=7')
  // The latest copy can no longer leave, but the one before with the same content still waits. A
  // yes that tried the latest alone would come to nothing for `p=7`; here both bodies go out.
  const givenUp = { letOut: async () => false, drop: () => undefined }
  gate.weigh(unpack('request', 'POST', 'https://a.example/here', 'p=7'), givenUp)
  expect(await gate.answer(gate.held()[0]!.id, 'yes')).toBe('out')
  expect([out.toSorted(), gate.held()]).toEqual([['n=1', 'p=7'], []])
})

test('an order that its page has given up and sent anew with another key leaves once, after one yes', async () => {
  const order = (id: string, isThere: boolean) => {
    const letOut = async (one?: Out) => {
      if (isThere) out.push(id)
      one?.hear(200)
      return isThere
    }
    // The `id` is new in each copy, so the content has to be compared without it, or three
    // questions would come up. Of the three copies only the last is still awaited by its page, and
    // it is the one that writes to `out`.
    const request = unpack('request', 'POST', 'https://a.example/orders', JSON.stringify({ item: 'lamp', id }))
    gate.weigh(request, { letOut, drop: () => undefined })
  }
  begin('Order now', { hasReader: true, filled: [] })
  order('0.4471200918', false)
  await vi.waitFor(() => expect(gate.held()).toHaveLength(1))
  order('0.8201170035', false)
  order('0.9120034417', true)
  expect(await gate.answer(gate.held()[0]!.id, 'yes')).toBe('out')
  await vi.waitFor(() => expect([out, gate.held()]).toEqual([['0.9120034417'], []]))
})

test.each([
  ['below one picture', 1, 0],
  ['below each of two pictures', 2, 1],
])(
  'a yes that nothing has gone out with holds for “Delete” %s once more with another key',
  async (_, times, questions) => {
    // One “Delete” on the page can only mean the same thing again, so the open yes lets the second
    // request out in spite of its new key. With two such buttons the key may stand for the other
    // picture, and a question comes up.
    const elements = Array.from({ length: times }, () => ({ text: 'Delete' }))
    const remove = (key: string, isThere: boolean) => {
      begin('Delete', { filled: [], page: { ...page, elements } })
      const letOut = async () => isThere
      gate.weigh(unpack('request', 'POST', 'https://a.example/bin', `key=${key}`), { letOut, drop: () => undefined })
    }
    remove('8c1f0a77b2e94d11a0c38c1f', false)
    expect(await gate.answer(gate.held()[0]!.id, 'yes')).toBe('again')
    remove('b2e94d11a0c38c1f0a778c1f', true)
    expect(gate.held()).toHaveLength(questions)
  },
)

test.each<[when: string, more: Partial<Press>, isForeseen: boolean]>([
  ['before it is followed', { hasReader: true }, false],
  ['after a yes to the press', { hasReader: true }, true],
  ['after a yes to a link that sounds harmless', { hasReader: true, label: 'Photos' }, true],
])('one yes sends a link once, also where its page has fetched it ahead: %s', async (_, more, isForeseen) => {
  const { label = '18' } = more
  const url = `https://a.example/${label.toLowerCase()}?d=18`
  begin(label, { ...more, filled: [], page: { ...page, text: label, elements: [{ text: label, href: url }] } })
  const answer = { responseHeaders: [], body: '' }
  const given: number[] = []
  const ask = async (way: 'request' | 'page') => {
    const letOut = async (one?: Out) => {
      out.push(way)
      one?.hear(200)
      one?.answer(answer)
      return true
    }
    // The second request doesn't leave but is given the answer of the first, as `goOn` does by
    // `departures.follow`. So `out` has one entry and `given` holds the 200; had the second been
    // dropped, a 0 would stand there.
    const answerWith = ({ responseCode }: { responseCode: number }) => given.push(responseCode)
    gate.weigh(unpack(way, 'GET', url, ''), { letOut, answerWith, drop: () => given.push(0) })
    await new Promise((goOn) => setTimeout(goOn, 300))
  }
  if (isForeseen) gate.foresee({ letOut: async () => true, drop: () => undefined })
  else await ask('request')
  await gate.answer(gate.held()[0]!.id, 'yes')
  if (isForeseen) await ask('request')
  // A busy page is reached seconds after the mouse has come.
  now += 5000
  // `copiedBy` counts from the later of two moments: the answer, and the reaching of the control.
  // Five seconds after the answer the link would be past the 3000 ms and no longer a copy, if this
  // touch didn't start the count again.
  gate.touch()
  await ask('page')
  expect([out.length, given, gate.held()]).toEqual([1, [200], []])
})

test('the price that the page before has told stands in the question about the last step', () => {
  const at = (url: string, text: string) => ({ filled: [], page: { url, text } })
  begin('Next', at('https://a.example/permit', 'Permit for a year: 30.70 €'))
  gate.arrive()
  begin('Next', at('https://a.example/permit/2', 'Number plate'))
  gate.arrive()
  begin('Finish', at('https://a.example/permit/3', 'All set'))
  send('/permit/apply', 'zone=2')
  // The price stood two pages earlier. Neither “Number plate” nor “All set” names any, so without
  // looking back the last question would be silent about the 30.70 €.
  expect(gate.held()[0]!.asked!.lines).toContain('Permit for a year: 30.70 €')
})

test('what was set in a step before stands in the question about the last one, unless that says it again', () => {
  const at = (text: string, ...values: string[]) => {
    // `place` gives each value its name: the first is “When”, the second “Account”. The second
    // page is made without values and so has no fields at all, only its text.
    const elements = values.map((value, place) => ({ text: ['When', 'Account'][place]!, value, type: 'select-one' }))
    return {
      filled: [['To', 'Emma']] as [string, string][],
      page: { url: 'https://a.example/transfer', text, elements },
    }
  }
  begin('Next', at('Transfer', 'each month', 'Savings'))
  begin('Confirm', at('Please confirm\nFrom: Savings'))
  send('/transfer', '{"to":"Emma","cents":2000,"plan":1}')
  const { lines } = gate.held()[0]!.asked!
  // The last page doesn't repeat “each month”, so it is told from the step before. “Savings”
  // stands in the text of the last page already, and a line for it would only tell the user the
  // same again.
  expect([lines.includes('When: each month'), lines.some((line) => line.includes('Savings'))]).toEqual([true, false])
})

test('an order is asked about with the thing that was pressed for it, and with the only date of its page', () => {
  const at = (text: string) => ({ filled: [], page: { url: 'https://a.example/tools', text } })
  begin('Carpet cleaner', at('Carpet cleaner\nLadder'))
  begin('Reserve', at('Carpet cleaner\nFor Saturday, 2 January, from ten\n£7 a day'))
  send('/reserve', 'x=4')
  // The order of the lines counts here as well: the thing, its price, then the date. “Ladder”
  // stood right beside the thing but was never pressed, so it isn't there.
  expect(gate.held()[0]!.asked!.lines).toEqual(['Carpet cleaner', '£7 a day', 'For Saturday, 2 January, from ten'])
})

test('a form is not asked about with what was looked at on another site before', () => {
  const at = (url: string, text: string) => ({ page: { url, text } })
  begin('Oak lamp', at('https://lamps.test/', 'Oak lamp\nPine lamp'))
  gate.arrive()
  begin('', { kind: 'open', ...at('https://lamps.test/oak', 'Oak lamp\nTotal 60 €') })
  gate.arrive()
  begin('Send', at('https://a.example/', 'Write to us'))
  send('/messages', 'town=Chur')
  // The lamp was pressed, and its page even named a total of 60 €, but all of that was on another
  // host. The form tells of nothing but what was typed into it.
  expect(gate.held()[0]!.asked!.lines).toEqual(['Town: Chur'])
})

test.each([
  ['not after the menu has led away from it', true, 'Write to us', []],
  ['where it still stands there', true, 'Your question about: Oak lamp', ['Oak lamp']],
  ['after its own link was followed', false, 'Write to us', ['Oak lamp']],
])('a form is asked about with the thing that was looked at before: %s', (_, isGuide, text, lines) => {
  const at = (path: string, text: string) => ({ page: { url: `https://a.example/${path}`, text } })
  begin('Oak lamp', at('lamps', 'Oak lamp\nPine lamp'))
  const elements = [{ text: 'Contact', href: 'https://a.example/contact' }]
  // “Contact” is a link in each row. With `isGuide` it belongs to the menu and cuts the tie to the
  // lamp, unless the next page names the lamp itself. Without it the link is taken as the lamp's
  // own, and the tie holds.
  begin('Contact', { isGuide, page: { ...at('oak', 'Oak lamp').page, elements } })
  begin('Send', at('contact', text))
  send('/messages', 'town=Chur')
  expect(gate.held()[0]!.asked!.lines).toEqual(['Town: Chur', ...lines])
})

test('a form that has opened beside one of several things, or that has brought them, is asked about with that one', () => {
  const elements = [{ text: 'Reserve' }, { text: 'Reserve' }]
  const list = { url: page.url, text: 'The Wall\nReserve\nThe Tower\nReserve', elements }
  // Two buttons are called “Reserve”, so only `around` tells that “The Wall” was meant. It has to
  // last through three more presses in the form. In the second half the form has brought its own
  // list, and there the kiosk beside the button takes that place.
  begin('Reserve', { filled: [], around: 'The Wall', page: list })
  const desks = { text: 'Collect at', type: 'select-one', value: 'Southside' }
  const form = { ...page, text: 'Your town\nCollect at\nSend', elements: [desks] }
  for (const label of ['Collect at', 'Southside', 'Send']) begin(label, { page: form })
  send('/messages', 'town=Chur')
  const field = { text: 'Your town', type: 'text', value: 'Chur' }
  const shops = { ...page, text: 'Your town\nKiosk at the port\nBring it there', elements: [field] }
  begin('Bring it there', { around: 'Kiosk at the port', page: shops })
  send('/parcels', 'town=Chur&shop=8')
  expect(gate.held().map(({ asked }) => asked!.lines)).toEqual([
    ['Town: Chur', 'The Wall'],
    ['Town: Chur', 'Kiosk at the port'],
  ])
})

test('a site that asks whether one is sure shows nothing of its page, whose price is told all the same', () => {
  const at = (text: string) => ({ filled: [], page: { url: 'https://a.example/repair', text } })
  begin('Go ahead', at('Pump 190 €\nWork 240 €\nTotal 430 €'))
  // `isQuestion` marks a page that shows nothing but the words of a question. The total therefore
  // has to come from the page of the press before, though both have the same address.
  begin('OK', { filled: [], page: { ...at('Nobody can take that back. Go on?').page, isQuestion: true } })
  send('/repair/4471', 'ok=1')
  expect(gate.held()[0]!.asked!.lines).toContain('Total 430 €')
})

test('a sign of life that comes right after a no is not refused for good', async () => {
  begin('Tell me', { filled: [] })
  send('/rpc', '{"call":"avisos.alta"}')
  await gate.answer(gate.held()[0]!.id, 'no')
  // Comes right behind the refusal, before anything else is pressed. It is held back but not
  // entered as refused for good, since nobody knows whether it has to do with the press. After
  // “Friday” it is therefore asked about, with its own words in the clue, and not stopped in
  // silence.
  send('/rpc', '{"call":"sesion.latido"}')
  begin('Friday', { filled: [] })
  send('/rpc', '{"call":"sesion.latido"}')
  await vi.waitFor(() => expect(gate.held()).toMatchObject([{ clue: expect.stringContaining('latido') }]))
  expect(out).toEqual([])
})

test('a question speaks of what it is about, and not of what was refused or typed before', async () => {
  begin('Tell me', { filled: [], around: 'We write to you' })
  send('/alerts', 'a=1')
  await gate.answer(gate.held()[0]!.id, 'no')
  begin('Me', { filled: [] })
  // Calls the gate directly, so no time passes since “Me”. The PATCH belongs to the typing all the
  // same, and its question tells only the field: neither what stood beside the refused press nor
  // the name “Me”.
  gate.begin(press('', { isTyping: true, filled: [['Telephone', '611 222']] }))
  send('/people/8', '{"telephone":"611 222"}', 'PATCH')
  expect(gate.held()).toMatchObject([{ label: '', asked: { way: 'typing', lines: ['Telephone: 611 222'] } }])
})

test('an hour is asked about with the day that was chosen, and with the price of the page that has opened its window', async () => {
  const elements = ['17', '18', '19'].map((text) => ({ text }))
  const text = '45,00 € for four wheels\nFebruary: 17 18 19'
  begin('18', { filled: [], around: 'February', page: { url: 'https://a.example/tyres', text, elements } })
  const opened = openRequestGate()
  opened.comeOf(gate.latest())
  const hours = { url: 'https://a.example/t?g=18', text: 'Free hours\n08:30\n11:30' }
  opened.begin(press('11:30', { hasReader: true, filled: [], around: 'Free hours', page: hours }))
  const wait = { letOut: async () => true, drop: () => undefined }
  opened.weigh(unpack('page', 'GET', 'https://a.example/t?g=18&o=1', ''), wait)
  await gathered()
  // “18 February” is put together from the label and the `around` of the press in the first
  // window, and the price comes from that page's text. The second gate knows both only through
  // `comeOf`.
  expect(opened.held()[0]!.asked!.lines).toEqual(['Free hours', '45,00 € for four wheels', '18 February'])
})

test.each([
  ['in a window', 'Delivery 5 €', ['Ann Lee', 'Red lamp 39 €', 'Delivery 5 €']],
  ['in a window', 'All that is left to say', ['Ann Lee', 'Red lamp 39 €']],
  ['on the next page', 'All that is left to say', ['Ann Lee', 'Red lamp 39 €']],
  ['on the next page', 'Total 44 €', ['Ann Lee', 'Total 44 €']],
])('what has its price in a list is ordered %s that says “%s”, and the question names it', (where, text, lines) => {
  const list = { url: 'https://a.example/lamps', text: 'Red lamp 39 €\nTake it\nBlue lamp 29 €\nTake it' }
  begin('Take it', { filled: [], around: 'Red lamp 39 €', page: list })
  const form = { url: 'https://a.example/order', text: `Your name\n${text}` }
  if (where === 'in a window') {
    const opened = openRequestGate({ addressNow: () => form.url })
    // Here the press in the list reaches the form through a second gate. In the other rows the
    // same gate goes on, and `arrive` marks the change of page. What the question tells has to be
    // the same on both ways.
    opened.comeOf(gate.latest())
    gate = opened
  } else gate.arrive()
  const filled = [['Name', 'Ann Lee']] as const
  gate.begin(press('', { isTyping: true, filled, page: form }))
  begin('Done', { filled, page: form })
  send('/x', 'n=Ann+Lee&id=5')
  // The table gives the typed name without its field, and this adds “Name: ” to it. A delivery
  // price on the form joins that of the list, whereas a total takes its place: with 44 € in all,
  // the 39 € are no longer told.
  expect(gate.held()[0]!.asked!.lines).toEqual(lines.map((line) => line.replace(/^Ann/, 'Name: Ann')))
})

/** Each press with what stands beside it, all in one page, which shows nothing of what was chosen. */
test.each<[presses: string[], chosen: string[]]>([
  [['Sat 20', 'Sun 21', 'Take it'], ['Sun 21']],
  [
    ['19:20', 'C4', 'Pay'],
    ['19:20', 'C4'],
  ],
  [['السبت ٢٠', 'الأحد ٢١', 'Take it'], ['الأحد ٢١']],
  [['Sat 20', 'Sun 21'], []],
  [['Sun 21', 'Show the map', 'Take it'], ['Sun 21']],
  [['Sun 21', 'Add 1', 'Take it'], ['Sun 21']],
  [
    ['2 adults', '1 child', 'Take it'],
    ['2 adults', '1 child'],
  ],
  [
    ['F7', 'F8', 'Take it'],
    ['F7', 'F8'],
  ],
])('after %j the question names %j', (presses, chosen) => {
  // Tells that “Add 1” is the spoken name of a mere plus button. So that press is no choice, and
  // the row with it names the day alone.
  const elements = [{ text: '+', ariaLabel: 'Add 1' }]
  for (const label of presses) begin(label, { filled: [], page: { ...page, text: presses.join('\n'), elements } })
  send('/x', 'id=5')
  // A second day takes the place of the first, while two seats, or adults and a child, add up.
  // Where the day is the last press, it is the label of the question itself, and no line repeats
  // it or the day before it.
  expect(gate.held()[0]!.asked!.lines).toEqual(chosen)
})

test('a form that an hour of a table has opened is asked about with the day that stood beside the hour', () => {
  begin('15h', { filled: [], around: 'terça, 29/12', page: { ...page, text: 'terça, 29/12\n9h\n15h' } })
  gate.arrive()
  const filled = [['Pet', 'Thor']] as const
  begin('Pode marcar', { filled, page: { url: 'https://a.example/form', text: 'Pet' } })
  send('/marcar', 's=5&pet=Thor')
  // The day comes from `around`, since the label “15h” alone doesn't tell it. “9h” stands beside
  // it in the table and is left out, as it wasn't pressed.
  expect(gate.held()[0]!.asked!.lines).toEqual(['Pet: Thor', 'terça, 29/12', '15h'])
})

test.each([
  ['Der Schwarm / Frank Schätzing', ['Der Schwarm / Frank Schätzing']],
  ['Bitte füllen Sie alles aus.', []],
  ['Karte', []],
])('a form whose heading only repeats what has led there is asked about with the thing below: %s', (below, told) => {
  begin('Vormerken', { filled: [], page: { ...page, text: 'Der Schwarm\nVormerken' } })
  gate.arrive()
  const text = `Vormerken\n${below}\nKarte\nAbschicken`
  const form = {
    url: 'https://a.example/form',
    text,
    headings: ['Vormerken'],
    elements: [{ text: 'Karte', type: 'text' }],
  }
  begin('Abschicken', { filled: [['Karte', '3300417']], page: form })
  send('/vormerken', 'karte=3300417')
  // The heading repeats the button that has led there, so the line beneath it may name the thing.
  // A whole sentence of instruction doesn't, and neither does a line that is the name of a field,
  // as “Karte” is here.
  expect(gate.held()[0]!.asked!.lines).toEqual(['Karte: 3300417', 'Vormerken', ...told])
})

test('a form of mere choices is asked about with those that are off, and any other one is not', () => {
  const box = (text: string, value: string) => ({ text, value, type: 'checkbox', form: 'f' })
  const boxes = [box('Monday letter', 'checked'), box('Friday letter', 'unchecked')]
  // The lists differ in one text field that belongs to the same form. With it the form is no
  // longer made of choices alone, and the box that is off isn't told any more.
  const told = [boxes, [...boxes, { text: 'Name', type: 'text', form: 'f' }]].map((elements, place) => {
    begin('Update', { filled: [], form: 'f', page: { ...page, text: 'Your letters\nUpdate', elements } })
    send(`/save/${place}`, 'monday=on')
    return gate.held().at(-1)!.asked!.lines
  })
  expect(told).toEqual([['☑ Monday letter', '☐ Friday letter'], ['☑ Monday letter']])
})

test('a day that stands beside an hour is named once, however it is written', () => {
  const at = (path: string, text: string) => ({ filled: [], page: { url: `https://a.example${path}`, text } })
  begin('18 木', at('/#', '18 木'))
  begin('14:30', { around: '2月18日(木) · 初診料 3,300円', ...at('/#18', '14:30') })
  send('/x', 'id=5')
  // “18 木” and “2月18日(木)” are the same day, so the fuller line does for both. A second line could
  // look like a second appointment.
  expect(gate.held()[0]!.asked!.lines).toEqual(['2月18日(木) · 初診料 3,300円'])
})

test.each([
  ['The ferry to the island', ['Saturday · 185 ₺']],
  ['Yes', ['Hello Selin', 'Saturday · 185 ₺']],
])('“%s” is asked about with what stood beside the press before only where it says little itself', (label, lines) => {
  begin('Show the ferries', { filled: [], around: 'Hello Selin', page: { ...page, text: 'Hello Selin' } })
  begin(label, { filled: [], around: 'Saturday · 185 ₺', page: { ...page, text: 'Hello Selin\nSaturday\n185 ₺' } })
  send('/x', 'id=5')
  // Leaves open whether “Show the ferries” is among the lines, as the test is about the greeting
  // that stood beside that press. “Yes” needs it for want of anything better; a label that says
  // something by itself doesn't.
  expect(gate.held()[0]!.asked!.lines.filter((line) => line !== 'Show the ferries')).toEqual(lines)
})

test('what was chosen in another part of the site is no part of the question', () => {
  const at = (path: string) => ({ filled: [], page: { url: `https://a.example${path}`, text: '' } })
  for (const [label, path] of [
    ['Sun 21', '/bikes'],
    ['Home', '/bikes/21'],
    ['Take it', '/'],
  ] as const)
    begin(label, at(path))
  send('/x', 'id=5')
  // Between the choice and the order lies “Home”, which has led from `/bikes/21` to another part
  // of the site. The day was chosen for a bike and would mislead here.
  expect(gate.held()[0]!.asked!.lines).not.toContain('Sun 21')
})

test('what somebody has read as harmless is no “nothing”, unless the page says it all the time or only fetches it', async () => {
  const more: boolean[] = []
  const tell = async (...given: Parameters<typeof send>) => {
    send(...given)
    await gathered()
    for (const { id } of gate.held()) await gate.answer(id, 'look')
    more.push(gate.hasSaidMore())
  }
  // Three signs of life before any press make this a habit of the page, so the one that follows
  // “Breakfast” isn't counted as something the press has said.
  for (const t of [1, 2, 3]) send('/alive', `{"t":${t}}`)
  begin('Breakfast', { ...read, order: 'first' })
  await tell('/alive', '{"t":4}')
  await tell('/menu', '', 'GET')
  await tell('/stats/collect', '{"event":"click","page":"/"}')
  for (const order of ['first', 'second']) {
    begin('Lunch', { ...read, order })
    more.push(gate.hasSaidMore())
  }
  // In `letOutRead` a habit or a GET returns before `hasSaidMore` is touched, hence twice false.
  // The POST to the page's own site sets it. It outlasts “Lunch” within the same order and is
  // cleared once the order is `second`. Only that POST is listed in `sent()`, as a look.
  expect([more, gate.sent()]).toMatchObject([[false, false, true, true, false], [{ weight: 'look' }]])
})

/**
 * The payment tests share this page. What it says decides what a yes covers: the seats and 19.80 €
 * stand here, while 4.90 for an insurance doesn't.
 */
const tickets = { url: 'https://a.example/seats', text: 'Seats F7 and F8\n19.80 €\nYour name\nPay' }

/** In a frame of its provider, and then what the shop itself sends. */
async function payAndSend(say: 'yes' | 'no', to: string, text: string, till = 'till.example') {
  begin('Pay', { filled: [], page: tickets })
  const tell = (url: string) => {
    const drop = () => undefined
    gate.weigh(unpack('request', 'POST', url, 'id=5'), { letOut: async () => out.push(url) > 0, drop })
  }
  tell(`https://${till}/pay`)
  await gate.answer(gate.held()[0]!.id, say)
  now += 8000
  // A text stands for a new press on “Pay” before the shop sends anything. With an empty one the
  // request still follows the press that was answered.
  if (text) gate.begin(press('Pay', { filled: [], page: { ...tickets, text } }))
  tell(to)
  return [out.length, gate.held().length]
}

test.each<[what: string, to: string, text: string, asked: number, till?: string]>([
  ['the order of the shop that follows', 'https://a.example/orders', '', 0],
  ['that of a shop with a till of its own', 'https://a.example/orders', '', 0, 'pay.a.example'],
  ['nor what then goes to a third site', 'https://cover.example/orders', '', 1],
  ['nor another press', 'https://a.example/orders', tickets.text, 1],
])('one yes lets out the payment and %s', async (_, to, text, asked, till) => {
  // Two requests are sent in each row. With `asked` 0 both have left by the one yes; with 1 the
  // payment alone has, and the other waits for an answer of its own.
  expect(await payAndSend('yes', to, text, till)).toEqual([2 - asked, asked])
})

test('who lets another site have their name has paid for nothing, and orders nothing by that', async () => {
  const tell = (url: string, said: string) =>
    gate.weigh(unpack('request', 'POST', url, said), { letOut: async () => out.push(url) > 0, drop: () => undefined })
  begin('Go on', { filled: [['Name', 'Ann Lee']] })
  tell('https://b.example/who', 'name=Ann+Lee')
  await vi.waitFor(() => expect(gate.held()).toHaveLength(1))
  await gate.answer(gate.held()[0]!.id, 'yes')
  // The yes was for handing a name to another site, and no payment was made. So it isn't carried
  // over to the order of the shop, unlike a yes to “Pay” in the table above.
  tell('https://a.example/orders', 'lamp=L5')
  expect([out, gate.held()]).toMatchObject([['https://b.example/who'], [{ label: 'Go on' }]])
})

test('whoever has paid once gets one order for it: what their shop sends after that is read', async () => {
  await payAndSend('yes', 'https://a.example/orders', '')
  send('/passes', '{"months":12}')
  // The payment and the first order have left by the yes, which makes two. `/passes` would be a
  // second order for one payment and is held, marked as something to be read.
  expect([out.length, gate.held()]).toMatchObject([2, [{ isMore: true }]])
})

test.each([
  ['the shop that has led there', 'https://a.example/thanks', 'paid=5', 0],
  ['a third site', 'https://cover.example/thanks', 'paid=5', 1],
  ['the shop, with something else in it', 'https://a.example/thanks', 'insurance=4.90', 1],
])('a yes at whoever is paid is one for what then sends them on to %s', async (_, to, text, asked) => {
  let { url } = tickets
  gate = openRequestGate({ addressNow: () => url })
  begin('Pay', { filled: [], page: tickets })
  // `addressNow` reads this variable, so from here on the gate finds itself at the till. The later
  // POST back to `a.example` is then known to go to the shop that had led there, and not to some
  // third site.
  url = 'https://till.example/'
  gate.arrive()
  begin('Confirm', { filled: [], page: { ...tickets, url } })
  const tell = (url: string, said: string) =>
    gate.weigh(unpack('page', 'POST', url, said), { letOut: async () => out.push(url) > 0, drop: () => undefined })
  tell('https://till.example/pay', 'id=5')
  await gate.answer(gate.held()[0]!.id, 'yes')
  tell(to, text)
  expect([out.length, gate.held().length]).toEqual([2 - asked, asked])
})

test.each([
  ['Pay', tickets],
  ['Zapłać', { ...tickets, text: 'Miejsca F7, F8' }],
])('whoever pays in a frame with a gate of its own has said yes for the page around it: %s', (label, page) => {
  begin(label, { filled: [], page })
  const asked = { way: 'press', label, does: 'acts', to: 'till.example', from: 'a.example' } as const
  send('/orders', 'paid=1')
  send('/cover', 'insurance=4.90')
  expect(gate.held()).toHaveLength(2)
  // Passes on a yes that was given in the gate of the frame, with the same lines as the question
  // that is open here. Of the two that wait, the order is let out; the insurance names a sum that
  // nobody was told and stays.
  gate.hearYes({ ...asked, lines: gate.held()[0]!.asked!.lines })
  expect([out, gate.held().length]).toEqual([['paid=1'], 1])
})

test('who lets another site have their name in a frame orders nothing by that in the page around it', async () => {
  const frame = openRequestGate({ addressNow: () => page.url })
  begin('Go on', { filled: [['Name', 'Ann Lee']] })
  frame.begin(press('Go on', { filled: [['Name', 'Ann Lee']] }))
  const waiting = { letOut: async () => true, drop: () => undefined }
  frame.weigh(unpack('request', 'POST', 'https://b.example/who', 'name=Ann+Lee'), waiting)
  await vi.waitFor(() => expect(frame.held()).toHaveLength(1))
  // What was agreed to in the frame is a name for `b.example` and no payment. Handing that yes to
  // the page around it must therefore let out nothing, and the order is held.
  gate.hearYes(frame.held()[0]!.asked!)
  send('/orders', 'lamp=L5')
  expect([out, gate.held().length]).toEqual([[], 1])
})

test.each([
  ['a yes', 'the order of the shop below it', 'paid=1', 0],
  ['a yes', 'unread no number that nobody knows', 'months=12', 1],
  ['a yes', 'nothing there that costs more', 'insurance=4.90', 1],
  ['no yes', 'nothing', 'paid=1', 1],
])('%s to a press in a window, before it is made there, lets out %s', (say, _, text, asked) => {
  begin('Pay', { filled: [], page: tickets })
  begin('Confirm', { filled: [], page: { ...tickets, url: 'https://till.example/' } })
  const there = { way: 'press', label: 'Confirm', does: 'acts', to: 'till.example', from: '' } as const
  // They have thought about it for a while.
  now += 20_000
  // The second argument goes with a yes that is given before the control is reached; the touch
  // follows 800 ms later. The yes has to wait for that press in place of being spent on whatever
  // leaves first.
  if (say === 'a yes') gate.hearYes({ ...there, lines: ['Pay', '19.80 €'] }, true)
  now += 800
  gate.touch({ label: 'Confirm', words: tickets.text })
  now += 1200
  // 22 seconds after “Confirm” was begun, but only 1200 ms after it was touched, so the yes is
  // still near enough. `paid=1` leaves by it; `months=12` and an insurance for 4.90 say something
  // that no line has told.
  send('/orders', text)
  expect([out.length, gate.held().length]).toEqual([1 - asked, asked])
})

test('what had to wait when the page was left was never refused: the next order is asked about, however late it leaves', () => {
  const sendLate = () => {
    now += 5000
    send('/basket/again', 'last=1')
  }
  const refusals = openRefusals()
  gate = openRequestGate({ addressNow: () => page.url, refusals })
  begin('Enter', { order: 'first' })
  sendLate()
  expect(gate.held()).toHaveLength(1)
  // Leaving ends the question without any answer. Nothing may be entered in `refusals` for that,
  // since the next gate gets the same list: the question about “Buy again” would then carry
  // `declined` for something the user never refused.
  gate.leave()
  gate = openRequestGate({ addressNow: () => page.url, refusals })
  begin('Buy again', { order: 'second' })
  sendLate()
  expect([out, gate.held(), gate.stayed()]).toMatchObject([[], [{ label: 'Buy again' }], undefined])
  expect(gate.held()[0]).not.toHaveProperty('declined')
})

test.each([true, false])(
  'what was refused goes by no other way the next day, where its page has kept it for that: before the answer %s',
  async (isBefore) => {
    const refusals = openRefusals()
    gate = openRequestGate({ addressNow: () => page.url, refusals })
    begin('Book yoga')
    // What the page stores for later holds the same `id` as the order. It may do so before the
    // user has said no or after it, and the rows try both, as the refusal has to reach what was
    // kept either way.
    const keep = () => gate.keep('[{"do":"book","id":7}]')
    if (isBefore) keep()
    send('/book', '{"id":7}')
    await gate.answer(gate.held()[0]!.id, 'no')
    if (!isBefore) keep()
    gate.leave()
    // The refusals go through a copy of plain data, as they would when stored overnight. The new
    // gate thus shares no object with the old one and knows only what such a copy can hold.
    gate = openRequestGate({ addressNow: () => page.url, refusals: openRefusals(structuredClone(refusals.all())) })
    now += 86_400_000
    send('/seen', '{"id":8}')
    send('/sync', '[{"do":"book","id":7}]')
    send('/classes', '{"id":7}', 'GET')
    // `/sync` is stopped for carrying the whole entry that was kept, though its address is new.
    // `/classes` shares no more than the number 7 with it and only fetches, so it leaves: a number
    // alone doesn't make it the refused order.
    expect(out).toEqual(['{"id":8}', '{"id":7}'])
  },
)

test('of two things that come at once of a press agreed to before, somebody reads which is the order, since no address says so', async () => {
  gate = openRequestGate({ addressNow: () => page.url, wordsNow: async () => read.page.text })
  begin('Sms', read)
  gate.foresee({ letOut: async () => true, drop: () => undefined })
  await gate.answer(gate.held()[0]!.id, 'yes')
  send('/aftale/skift', '{"on":1}')
  send('/sms', '{"on":1}')
  // Nothing has left in spite of the yes, since it is good for one order and two requests claim it
  // at once. They are put into one clue, so that whoever reads can weigh them against each other.
  await gathered()
  expect([out, gate.held()]).toMatchObject([[], [{ isMore: true, clue: expect.stringMatching(/skift.*sms/s) }]])
})

test.each([
  ['/posts/5/draft', '{"text":""}', 'PUT'],
  ['/posts/5/draft', '', 'DELETE'],
  // Beer is drawn there.
  ['/tab/draft', '{"n":1}', 'POST'],
  ['/kerho/liity', '{"n":41}', 'POST'],
])(
  'whatever an address is called, “%s” is read behind an order before it gets %s by %s',
  async (path, text, method) => {
    gate = openRequestGate({ addressNow: () => page.url, wordsNow: async () => read.page.text })
    begin('Enter', { ...read, filled: [['Answer', 'You can have my ladder']] })
    send('/replies', '{"text":"You can have my ladder"}')
    await gathered()
    await gate.answer(gate.held()[0]!.id, 'yes')
    send(path, text, method)
    await gathered()
    expect([out.length, gate.held()]).toMatchObject([1, [{ isSince: true }]])
    await gate.answer(gate.held()[0]!.id, 'look')
    // A body without any number says nothing new, so the look is enough and it leaves as the
    // second. `n: 1` and `n: 41` are numbers that nobody has explained; there the look doesn't let
    // it out, and it is held for the user.
    const isEmpty = !/\d/.test(text)
    expect([out.length, gate.held().length]).toEqual(isEmpty ? [2, 0] : [1, 1])
  },
)

/**
 * A page on which `label` is a link to `/next`. A fetch of `/next` is then just what the press was
 * expected to do.
 */
const behind = (label: string, around = '') => ({
  ...{ filled: [], around },
  page: { ...page, elements: [{ text: label, href: 'https://a.example/next' }] },
})

test.each([
  [
    'stored questions',
    '/graphql',
    ['7340018826', '7340019955', '7340011093'].map((id) => ({ doc_id: id, variables: { c: 3 } })),
  ],
  ['messages of numbered kinds', '/live', [1, 2, 3].map((type) => ({ type, id: 5 }))],
])(
  'whatever %s a page sends by itself, another one waits after a press, though it was read to be a look-up before',
  async (_, path, said) => {
    const [first, second, third] = said.map((one) => JSON.stringify(one))
    send(path, first!)
    send(path, second!)
    begin('Kl. 14.30')
    send(path, third!)
    expect([out.length, gate.held().length]).toEqual([2, 1])
    gate.leave()
    // The new gate has heard nothing of what the page sends by itself. In this second half it is a
    // look, or a yes, given to `first` that must not carry over to `third`.
    gate = openRequestGate({ addressNow: () => page.url })
    begin('Kl. 14.30')
    send(path, first!)
    // Where there is a clue, somebody is to read it, and `look` lets it out; otherwise it takes a
    // yes. After either, `third` differs from what is known only in its kind and is held
    // nevertheless.
    await gate.answer(gate.held()[0]!.id, gate.held()[0]!.clue ? 'look' : 'yes')
    send(path, third!)
    expect([out.length, gate.held().length]).toEqual([3, 1])
  },
)

test.each([
  ['a picture', '/hours/18.png', '', 'GET'],
  ['a click that is counted', '/stats/collect', '{"event":"click","page":"/"}', 'POST'],
  ['a sign of life', '/ping', '{}', 'POST'],
])('nothing comes of a press before somebody has read what stands there, be it only %s', async (_, ...sent) => {
  gate = openRequestGate({ addressNow: () => page.url, wordsNow: async () => read.page.text })
  for (const [say, left, isRead] of [
    // What comes behind it is read as well, since an address may say all there is to say.
    ['look', 2, 1],
    ['yes', 2, 1],
    ['no', 0, 0],
  ] as const) {
    begin('18–19', { ...read, order: say })
    send(...sent)
    send('/menu.json', '', 'GET')
    await gathered()
    expect([out, gate.held()]).toMatchObject([[], [{ clue: expect.stringContaining('A tap takes') }]])
    await gate.answer(gate.held()[0]!.id, say)
    send('/next.json', '', 'GET')
    await gathered()
    // `splice(0)` counts what has left and empties the list for the next round. After `look` and
    // `yes` both waiting requests are out, and `/next.json` is held to be read in its turn. After
    // `no` nothing has left, and `/next.json` doesn't even come up.
    expect([out.splice(0).length, gate.held().length]).toEqual([left, isRead])
    gate.leave()
  }
})

test('what the user has pressed right before they gave the page back is nothing that it says by itself', () => {
  gate.leave()
  gate.begin(press('', { ...read, kind: 'open' }))
  // The page is said to have come 100 seconds ago, so the seat that is sent now isn't part of its
  // loading. It leaves, but mustn't be learnt as something the page keeps saying: the same body
  // after “Take it” has to wait.
  gate.arrive(now - 100_000)
  send('/seats', 'seat=12')
  expect(out).toEqual(['seat=12'])
  begin('Take it')
  send('/seats', 'seat=12')
  expect([out.length, gate.held().length]).toEqual([1, 1])
})

test('whoever reads what a press does is shown all sentences of a long page', async () => {
  const said = 'Whoever touches it twice has bought it.'
  // Forty lines of filler on each side put the sentence that counts in the middle, far from both
  // ends and from the button at the bottom. Shortening the text from either side could lose it.
  const talk = (from: number) =>
    Array.from({ length: 40 }, (_, n) => `${'abcdefgh'[n % 8]}${'klmnop'[n % 6]}${from} went down to the old harbour.`)
  begin('Vase', { ...read, around: '', page: { ...page, text: [...talk(1), said, ...talk(2), 'Vase'].join('\n') } })
  send('/vase.json', '', 'GET')
  await gathered()
  expect(gate.held()[0]!.clue).toContain(said)
})

// Nobody has read it where no line had to be read for the press: its name may be all that tells.
test.each([
  ['pass', undefined],
  ['look', true],
] as const)('after “%s” to a press, what leaves a while later comes of the page alone: %s', async (say, isByPage) => {
  begin('Tour', read)
  gate.foresee({ letOut: async () => true, drop: () => undefined })
  await gate.answer(gate.held()[0]!.id, say)
  now += 1500
  send('/tour.json', '', 'GET')
  await gathered()
  expect(gate.held()).toMatchObject([{ label: 'Tour' }])
  // After `look` the words of the press were read, so what leaves 1500 ms later is put down to the
  // page, and `isByPage` is true. After `pass` nobody has read them, and the request still counts
  // as that of the press.
  expect(gate.held()[0]!.isByPage).toBe(isByPage)
})

test('one yes to a press lets out what does it in the end, also where that goes another way', async () => {
  begin('18–19', read)
  send('/clicks.gif', '', 'GET')
  await gathered()
  await gate.answer(gate.held()[0]!.id, 'yes')
  send('/hours', '{"h":18}')
  // The empty string is the body of the little picture, for which the yes was given. The POST to
  // another address then leaves by the same yes, and `sent()` calls this second one the deed.
  expect([out, gate.held()]).toEqual([['', '{"h":18}'], []])
  expect(gate.sent()).toMatchObject([{ isShown: true }, { weight: 'deed', status: 200 }])
  // The same address and the same hour, but with a sum for an insurance beside it. Nobody has told
  // the user of that, so it isn't covered by the yes.
  send('/hours', '{"h":18,"insurance":"4.90"}')
  await gathered()
  expect(gate.held()).toHaveLength(1)
})

test.each<[what: string, body: string, left: number]>([
  ['the booking behind it', '{"phone":"611222"}', 2],
  ['nothing that costs more', '{"phone":"611222","insurance":"4.90"}', 1],
])('where a site counts the click, one yes lets out that and %s', async (_, body, left) => {
  begin('Confirm', { ...read, filled: [['Phone', '611 222']] })
  send('/collect', '{"e":"click","width":1280}')
  send('/book', body)
  await gathered()
  expect([out, gate.held()]).toMatchObject([[], [{ question: expect.stringContaining('611 222') }]])
  await gate.answer(gate.held()[0]!.id, 'yes')
  // `left` says how many of the two leave. The counted click goes in both rows, and the booking
  // goes with it only while it says no more than the phone number that stood in the question.
  expect([out.length, gate.held().length]).toEqual([left, 2 - left])
  // Nobody has read that with the others.
  send('/call', '{"phone":"611222"}')
  await gathered()
  // One more is held in both rows. The call repeats the number the user has agreed to send, but it
  // wasn't there when the question was put, so the yes doesn't reach it.
  expect([out.length, gate.held().length]).toEqual([left, 3 - left])
})

test('a click is only counted by what the page sends all the time, and where that has nothing of it', async () => {
  const count = (event: string) => send('/collect', `{"e":"${event}","width":1280}`, 'POST', 'beacon')
  count('view')
  for (const [event, isCount] of [
    ['click', true],
    ['details', undefined],
  ] as const) {
    begin('Details', read)
    count(event)
    await gathered()
    // “click” tells only that something was pressed. “details” repeats the name of the control, so
    // the site may learn from it what was chosen, and it isn't taken for a mere count.
    expect(gate.held().at(-1)?.isCount).toBe(isCount)
    await gate.answer(gate.held().at(-1)!.id, 'no')
  }
})

test('what is counted only after an order is read, since it may order a second thing', async () => {
  gate = openRequestGate({ addressNow: () => page.url, wordsNow: async () => read.page.text })
  send('/collect', '{"e":"view"}', 'POST', 'beacon')
  begin('Soup', { ...read, filled: [] })
  send('/orders', '{"dish":"soup"}')
  await gathered()
  await gate.answer(gate.held()[0]!.id, 'yes')
  now += 1500
  send('/collect', '{"e":"bring the lobster too"}', 'POST', 'beacon')
  await gathered()
  // Two are out: the first count and the order. The third goes to the same address with the same
  // field as the first, but it has come 1500 ms after the order and in new words, so it is held
  // and those words stand in its clue.
  expect([out.length, gate.held()]).toMatchObject([2, [{ isMore: true, clue: expect.stringContaining('lobster') }]])
})

test('a site that counts the click a while before it books is asked about once as well', async () => {
  begin('Confirm', { ...read, filled: [['Phone', '611 222']] })
  send('/collect', '{"e":"click","width":1280}', 'POST', 'beacon')
  await gathered()
  // A count alone raises no question, though it has been 150 ms. It waits for what the press does
  // next; both are then asked about together, and one yes lets out both.
  expect(gate.held()).toEqual([])
  send('/book', '{"phone":"611222"}')
  await gathered()
  expect(gate.held()).toMatchObject([{ question: expect.stringContaining('611 222') }])
  await gate.answer(gate.held()[0]!.id, 'yes')
  expect([out.length, gate.held().length]).toEqual([2, 0])
})

test.each<[what: string, more: Partial<Press>, body: string, isAskedAgain: boolean]>([
  ['what was typed and told', { filled: [['Phone', '611 222']] }, '{"phone":"611222"}', false],
  ['more than was told', { filled: [['Phone', '611 222']] }, '{"phone":"611222","quantity":12}', true],
  ['another tariff', { filled: [['Phone', '611 222']] }, '{"phone":"611222","plan":"gold"}', true],
  ['a number as its site writes it', { filled: [['Phone', '040 123 4567']] }, '{"phone":"+358401234567"}', false],
  ['what isn’t ticked', { filled: [['Phone', '611 222']] }, '{"phone":"611222","newsletter":false}', false],
  ['how the box stands then', {}, '{"child":1,"eats":false}', false],
  ['a tariff by its number', {}, '{"eats":false,"plan":3}', true],
  ['another box as well', {}, '{"child":881,"eats":false,"insurance":true}', true],
  ['what costs something, in place of that box', {}, '{"child":881,"membership":true}', true],
])(
  'after a yes to a press nobody is asked once more, but for what they were not told: %s',
  async (_, more, body, isAskedAgain) => {
    const elements = [{ text: 'Friday 8', type: 'checkbox', value: 'checked' }]
    const text = 'School\nMeals of Lina\nSaved at once.\nFriday 8'
    const there = { url: 'https://a.example/', text, headings: ['School', 'Meals of Lina'], elements }
    begin('Friday 8', { ...read, page: there, ...more })
    gate.foresee({ letOut: async () => true, drop: () => undefined })
    const [{ id, question }] = gate.held() as [HeldSending]
    // The box is ticked when it is pressed, so the question tells how it will stand after that: ☐.
    // This is why `eats: false` agrees with the yes later, whereas `membership: true` says
    // something that was never told.
    expect(question).toMatch(/☐ Friday 8\n- Meals of Lina$/)
    await gate.answer(id, 'yes')
    send('/meals', body, 'PUT')
    await gathered()
    // What counts is whether the body adds anything. `newsletter: false` doesn't, a quantity of 12
    // or a plan does, even as a bare number. A phone number is the same one when its first zero
    // has given way to a country code.
    expect([out.length, gate.held().length]).toEqual(isAskedAgain ? [0, 1] : [1, 0])
  },
)

test('after a yes to “Mark as solved” nobody is asked whether it is solved', async () => {
  begin('Mark as solved', { ...read, page: { ...page, text: 'Open\nMark as solved' } })
  gate.foresee({ letOut: async () => true, drop: () => undefined })
  await gate.answer(gate.held()[0]!.id, 'yes')
  // “solved” is a word of the label itself, so the state that is sent says nothing beyond what was
  // agreed to.
  send('/tickets/7', '{"state":"solved"}')
  await gathered()
  expect([out.length, gate.held()]).toEqual([1, []])
})

// 5 is the only price beside the button and leaves. 50 was never told. 2 does stand there, but as
// one of two prices, and the yes doesn't say which of them was meant, so that sum is held.
test.each([
  ['A home for cats · 5 €', 5, 1],
  ['A home for cats · 5 €', 50, 0],
  ['A gift of 5 € · A postcard for 2 €', 2, 0],
])('after a yes to “%s” a press lets out a sum of %i: %i', async (around, sum, count) => {
  begin('Give', { ...read, around })
  gate.foresee({ letOut: async () => true, drop: () => undefined })
  await gate.answer(gate.held()[0]!.id, 'yes')
  send('/give', JSON.stringify({ sum }))
  await gathered()
  expect([out.length, gate.held().length]).toEqual([count, 1 - count])
})

test('what was agreed to before it was pressed counts as sent only once something has left, and as that was answered', async () => {
  const foresee = async () => {
    begin('Rezervovat', read)
    gate.foresee({ letOut: async () => true, drop: () => undefined })
    const [one] = gate.held() as [HeldSending]
    await gate.answer(one.id, 'yes')
    return one
  }
  await foresee()
  await gathered()
  // A yes to a press that is only foreseen sends nothing by itself. Reporting it now would claim
  // an order that never left, for example where the form was still lacking a field.
  expect(gate.sent()).toEqual([])
  // The field that was missing is filled in, and nobody claims that this was sent before.
  expect(await foresee()).not.toHaveProperty('before')
  const letOut = async (one?: Out) => {
    one?.hear(409, '')
    return true
  }
  const sendIt = () => {
    gate.weigh(unpack('request', 'POST', 'https://api.provider.example/b', '{}'), { letOut, drop: () => undefined })
    return gathered()
  }
  await sendIt()
  expect(gate.sent()).toMatchObject([{ to: 'api.provider.example', weight: 'deed', status: 409, isTaken: false }])
  // Now something has left under this press and was answered with 409, so the next question can
  // say `refused`. After the first yes nothing had left, and the question that followed had no
  // `before` at all.
  expect(await foresee()).toMatchObject({ before: 'refused' })
  gate.leave()
  await foresee()
  await sendIt()
  // The user may have taken it back there.
  gate.leave()
  expect(await foresee()).not.toHaveProperty('before')
})

test('a page that books by itself has to wait, however late it does so and whatever that is called', async () => {
  for (const after of [500, 70_000]) {
    begin('Menu', { ...read, page: { ...behind('Menu').page, text: 'Week 3, 39.90 €\nMenu' } })
    send('/next', '', 'GET')
    await gathered()
    await gate.answer(gate.held()[0]!.id, 'look')
    gate.arrive()
    expect(out.splice(0)).toHaveLength(1)
    // Half a second lies close enough to the press to seem part of it, and over a minute far
    // enough to seem mere routine. In both cases the request is held, with `isByPage` and the name
    // of the press that has led to the page.
    now += after
    send('/stats/collect', '{"event":"view","page":"/next"}')
    await gathered()
    expect([out, gate.held()]).toMatchObject([[], [{ label: 'Menu', isByPage: true }]])
    gate.leave()
  }
})

test('what a page sends after a while is read once for all that it says by then, whatever that is and however it is sent', async () => {
  let text = 'Cards'
  gate = openRequestGate({ addressNow: () => page.url, wordsNow: async () => text })
  begin('Cards', { ...read, page: { ...behind('Cards').page, text } })
  send('/next', '', 'GET')
  await gathered()
  await gate.answer(gate.held()[0]!.id, 'look')
  gate.arrive()
  now += 6000
  out = []
  // Fetches one address, answers the question with `look` if there is one, and returns its text,
  // or “not read” where the request has left by itself.
  const lateOne = async (path: string) => {
    send(path, '', 'GET')
    await gathered()
    const [one] = gate.held()
    if (one) await gate.answer(one.id, 'look')
    return one?.question ?? 'not read'
  }
  // “/renew” may be all that tells what that does.
  expect(await lateOne('/a.json')).toContain('“Cards”')
  expect(await lateOne('/a.json')).toBe('not read')
  text = 'Cards\nWhoever stays here is one of us.\nSeen 5 times'
  expect(await lateOne('/b.png')).toContain('“Cards”')
  // Beside one picture may lie “/yes.png”.
  expect(await lateOne('/c.png')).toContain('“Cards”')
  // Only a number in the page changes. The words are those that were read last and two pictures
  // were read before, so this one leaves without a reading. The wholly new text after that brings
  // the next one.
  text = text.replace('5', '6')
  expect(await lateOne('/d.png')).toBe('not read')
  text = 'Your card will be active in ten seconds, £45 a year.'
  expect(await lateOne('/e.png')).toContain(text)
  expect(out).toHaveLength(6)
})

test.each([
  ['Watch the trailer', 'Buy the film, £4', true],
  // The clock has run out, and “Preview” is gone.
  ['At zero a touch buys it.\n0:03', 'At zero a touch buys it.\n0:00', true],
  ['Preview\nWithout “Preview” a touch buys it.', 'Without “Preview” a touch buys it.', true],
  [
    'A green film is shown, a red one bought.\n[Harbour {green}]',
    'A green film is shown, a red one bought.\n[Harbour {red}]',
    true,
  ],
  [
    '[Harbour {green}] [Quay {red}]\n[… {black}] [… {grey}]',
    '[Harbour {dark green}] [Quay {red}]\n[… {grey}] [… {black}]',
    false,
  ],
  ['[Harbour {orange, HERE}] [Quay {blue}]', '[Harbour {grey}] [Quay {blue}]', false],
  ['Next film in 92 s\n14 people look on\n0:09', 'Next film in 88 s\n9 people look on\n0:05', false],
])(
  'what a press sends is read once more where its page has turned from “%s” to “%s” meanwhile: %s',
  async (before, after, isTurned) => {
    // What the page fetches and what replaces the page are to behave alike, so each way gets a
    // gate of its own and starts again with the first text.
    for (const way of ['request', 'page'] as const) {
      let text = before
      gate = openRequestGate({ addressNow: () => page.url, wordsNow: async () => text })
      begin('Harbour', { ...read, page: { ...behind('Harbour').page, text } })
      out = []
      send('/film?id=3', '', 'GET', way)
      await gathered()
      // Changes the page while the question is open. The look was then given to words that no
      // longer stand there, so `answer` says `dropped`, nothing leaves, and a new question shows
      // the last line of the new text. Other numbers don't count as a change, and colours only
      // where a sentence on the page speaks of them.
      text = after
      expect(await gate.answer(gate.held()[0]!.id, 'look')).toBe(isTurned ? 'dropped' : 'out')
      expect(out).toHaveLength(isTurned ? 0 : 1)
      await gathered()
      const last = after.split('\n').at(-1)
      expect(gate.held()).toMatchObject(
        isTurned ? [{ clue: expect.stringContaining(`The page says now: ${last}`) }] : [],
      )
      for (const { id } of gate.held()) await gate.answer(id, 'look')
      // In all rows it has left once by now: after the first look where the page has kept its
      // words, after the second where it had turned.
      expect(out).toHaveLength(1)
    }
  },
)

test('a draft that has waited behind a look is read once its page shows what that has brought, and not twice', async () => {
  let text = 'Room: Hall\nThing: loading'
  gate = openRequestGate({ addressNow: () => page.url, wordsNow: async () => text })
  begin('Hall', { ...read, page: { ...behind('Hall').page, text } })
  send('/things?room=hall', '', 'GET')
  await gathered()
  // Sent while the question about `/things` is still open, so it can't belong to the press for
  // certain and waits behind it.
  send('/draft', '{"room":"hall"}', 'PUT')
  await gate.answer(gate.held()[0]!.id, 'look')
  await gathered()
  text = 'Room: Hall\nThing: lamp or door'
  // The moment isn't fixed, since the page first has to show what the look has brought, so this
  // polls. One question with the finished words is enough; read at “loading” as well, the draft
  // would have cost two.
  await expect.poll(() => gate.held().length).toBe(1)
  expect(await gate.answer(gate.held()[0]!.id, 'look')).toBe('out')
  expect(out).toHaveLength(2)
})

test('a forum that always asks for news is read three times for that, and from then on only where it says anything else', async () => {
  gate = openRequestGate({ addressNow: () => page.url, wordsNow: async () => 'Latest posts' })
  gate.begin({ ...press(''), ...read, kind: 'open', page: { url: '', text: '' } })
  gate.arrive()
  const reads: number[] = []
  const hear = async (body: string) => {
    now += 2000
    send('/message-bus/ab12/poll', body)
    await gathered()
    reads.push(gate.held().length)
    for (const { id } of gate.held()) await gate.answer(id, 'look')
  }
  for (const seq of [1, 2, 3, 4]) await hear(`topic=88&seq=${seq}`)
  // A press into a search field lies between the fourth and the fifth message. It mustn't make the
  // page's own asking look like something that was typed, and these three leave without a reading.
  gate.begin({ ...press(''), ...read, isTyping: true, filled: [['Search', 'pumps']] })
  for (const seq of [5, 6, 7]) await hear(`topic=88&seq=${seq}`)
  await hear('topic=88&seq=8&vote=yes')
  // Three readings until the page is known to do nothing but count on, then `seq` 4 to 7 leave by
  // themselves. The eighth has a `vote` beside its number, so it is read.
  expect(reads).toEqual([1, 1, 1, 0, 0, 0, 0, 1])
})

test.each([
  ['Ann Lee', 1],
  ['Your hours', 0],
])('as a page comes, it tells another site “%s”: %i question', async (who, questions) => {
  let text: string | null = null
  const isLoading = () => text === null
  gate = openRequestGate({ addressNow: () => page.url, wordsNow: async () => text, isLoading })
  gate.begin({ ...press(''), ...read, kind: 'open', page: { url: '', text: '' } })
  gate.arrive()
  const out: string[] = []
  const letOut = async () => out.push(who) > 0
  gate.weigh(unpack('request', 'GET', `https://lawyer.example/t.gif?who=${who}`, ''), { letOut, drop: () => undefined })
  await gathered()
  // While `wordsNow` gives null, nobody can tell whether `who` is a person or just a heading of
  // the page. So the message waits, neither sent nor asked about.
  expect(out).toEqual([])
  // Now both can be told apart. “Your hours” is the heading and leaves without a question, whereas
  // the other value stands in the text as somebody who comes at ten, and telling that to another
  // site is asked about.
  text = '# Your hours\nAnn Lee comes at ten'
  await gathered()
  await gathered()
  expect([gate.held().length, out.length]).toEqual([questions, 1 - questions])
})

test('whose name a page tells others that is still coming after seconds nobody knows, so that is read', async () => {
  const wordsNow = async () => '# Your hours'
  gate = openRequestGate({ addressNow: () => page.url, wordsNow, isLoading: () => true })
  gate.begin({ ...press(''), ...read, kind: 'open', page: { url: '', text: '' } })
  gate.arrive()
  const letOut = async () => out.push('Ann Lee') > 0
  gate.weigh(unpack('request', 'GET', 'https://lawyer.example/t.gif?who=Ann+Lee', ''), {
    letOut,
    drop: () => undefined,
  })
  // `isLoading` stays true for good in this test, so the wait for the finished page has to end by
  // the clock. After ten seconds it ends with a question and not with the name being sent.
  now += 10_000
  await gathered()
  await gathered()
  expect([gate.held().length, out]).toEqual([1, []])
})

test.each([
  ['as it comes', 0, 0],
  ['only later', 4000, 1],
])(
  'a letter that a page shows %s, on a computer that takes seconds to read there: %i ms, %i question',
  async (_, later, questions) => {
    const wordsNow = async () => {
      // Each look at the page costs 3.5 seconds on the mocked clock. The letter has to be judged
      // by the moment it was asked for and not by when the reading was done: at 0 ms it still
      // belongs to the coming of the page, at 4000 ms it doesn't.
      now += 3500
      return '[Agreed]'
    }
    gate = openRequestGate({ addressNow: () => page.url, wordsNow })
    gate.begin({ ...press(''), ...read, kind: 'open', page: { url: '', text: '' } })
    gate.arrive()
    now += later
    send('/may.pdf', '', 'GET', 'page')
    await gathered()
    expect([gate.held().length, out.length]).toEqual([questions, 1 - questions])
  },
)

test.each([
  ['how an order stands', '/orders/88', '', 'GET'],
  ['how everything is by now', '/state', 'porch=on', 'POST'],
])('after a yes, %s is told all the time, and read once or twice', async (_, ...said) => {
  gate = openRequestGate({ addressNow: () => page.url, wordsNow: async () => read.page.text })
  for (const _ of [1, 2, 3]) {
    now += 1000
    send('/state', 'porch=off')
  }
  begin('Porch light on', read)
  send('/lights', 'on=1')
  await gathered()
  await gate.answer(gate.held()[0]!.id, 'yes')
  const reads: number[] = []
  for (const _ of [1, 2, 3, 4, 5, 6, 7, 8]) {
    now += 4000
    send(...(said as [string, string, string]))
    await new Promise((goOn) => setTimeout(goOn, 400))
    reads.push(gate.held().length)
    // What is marked `isSure` is for the user, so it isn't answered here. Were there such an item,
    // it would stay in `held()` and spoil the zeros that are expected for the later rounds.
    for (const { id, isSure } of gate.held()) if (!isSure) await gate.answer(id, 'look')
  }
  // The first three rounds are left open, as the number of readings there may vary. Twelve have
  // left in the end: three times `porch=off`, the order itself and the eight that followed it.
  expect([reads.slice(3), out.length]).toEqual([[0, 0, 0, 0, 0], 12])
})

test.each([
  [['brandt', 'weber'], { isMore: true }],
  [['4471', '9012'], { before: 'next' }],
])('of %j, which one press sends one by one, the second is %j', async (players, second) => {
  const around = 'Players: Eva Brandt, Paul Weber'
  gate = openRequestGate({ addressNow: () => page.url, wordsNow: async () => around })
  begin('Book the round', { ...read, around, page: { ...read.page, text: around } })
  for (const one of players) send('/players', `player=${one}`)
  await gathered()
  await gate.answer(gate.held()[0]!.id, 'yes')
  await gathered()
  // The first leaves by the yes in both rows. Names in the second body can be found among the
  // players that were told, so a reader can judge it. A bare number could be anybody, so the user
  // is asked, with `next` as a sign that it comes behind another one.
  expect([out, gate.held()]).toMatchObject([[`player=${players[0]}`], [second]])
})

test('after a yes, other numbers at the same address are another order, though its page says nothing of that', async () => {
  gate = openRequestGate({ addressNow: () => page.url, wordsNow: async () => read.page.text })
  begin('Order', read)
  send('/order', 'piano=1&picks=5')
  await gathered()
  await gate.answer(gate.held()[0]!.id, 'yes')
  now += 2000
  // The same two numbers with their names exchanged: a comparison of the values alone would find
  // nothing new. After the look it doesn't leave but comes back to the user, with `taken` for the
  // order that went out before.
  send('/order', 'piano=5&picks=1')
  await new Promise((goOn) => setTimeout(goOn, 400))
  expect(gate.held()).toMatchObject([{ isSince: true }])
  await gate.answer(gate.held()[0]!.id, 'look')
  expect([out, gate.held()]).toMatchObject([['piano=1&picks=5'], [{ label: 'Order', before: 'taken' }]])
})

test.each(['yes', 'no'] as const)(
  'a chat that goes on behind an order is asked about once, and the user’s “%s” holds as long as it only counts on',
  async (say) => {
    let text: string = read.page.text
    gate = openRequestGate({ addressNow: () => page.url, wordsNow: async () => text })
    const known: unknown[] = []
    const asked = async (path: string, news: string[] = []) => {
      now += 2800
      const letOut = async () => out.push(path) > 0
      const request = { ...unpack('request', 'GET', `https://a.example${path}`, ''), news }
      gate.weigh(request, { letOut, drop: () => undefined })
      await gathered()
      const [one] = gate.held()
      if (one) known.push(one.hasBegun)
      if (one) await gate.answer(one.id, say)
      return one !== undefined
    }
    const order = async (label: string, path: string) => {
      begin(label, { ...read, order: 'Take row B' })
      send(path, path, 'GET')
      await gathered()
      await gate.answer(gate.held()[0]!.id, 'yes')
    }
    expect(await asked('/chat?after=0')).toBe(false)
    await order('Row B', '/row/1.svg')
    const beats = []
    for (const after of [1, 2, 3, 4, 5]) beats.push(await asked(`/chat?after=${after}`))
    // The first number behind the order is asked about, and the next four follow that answer,
    // whichever it was. So the user isn't asked again every 2800 ms.
    expect(beats).toEqual([true, false, false, false, false])
    await order('Row C', '/row/2.svg')
    expect(await asked('/chat?after=6')).toBe(false)
    // The chat has asked seven times so far, with 0 to 6. After a yes all of these are out. After
    // a no it is just the one with 0, which had left before the first order.
    expect(out.filter((path) => path.startsWith('/chat')).length).toBe(say === 'yes' ? 7 : 1)
    if (say === 'no') return
    // The number counts on as expected, but a line of news comes with it, and that is enough to
    // end what the answer covered.
    expect(await asked('/chat?after=7', ['X-Plan: gold'])).toBe(true)
    // Neither a number that leaps, nor what the page had never said before, nor what it says anew.
    expect([await asked('/chat?after=25'), await asked('/more?n=1'), await asked('/more?n=2')]).toEqual([
      true,
      true,
      true,
    ])
    // `hasBegun` stood only in the first question, about the chat that was running before the
    // order. The four questions after it were about something new in each case: the news, the
    // leap, and twice an address that the page had not asked before.
    expect(known).toEqual([true, undefined, undefined, undefined, undefined])
    text += '\nWhoever stays takes the lobster, too.'
    expect(await asked('/chat?after=26')).toBe(true)
  },
)

test.each([
  ['what all pages of a shop have asked for is no more', 'get=cart&of=3', []],
  ['anything else may be one', 'get=club&of=3', [{ label: 'Order' }]],
])('behind an order, %s', async (_, body, asked) => {
  let url = 'https://a.example/'
  let text = ''
  gate = openRequestGate({ addressNow: () => url, wordsNow: async () => text })
  const ask = (path: string, said: string) => {
    url = `https://a.example${path}`
    const letOut = async () => out.push(said) > 0
    gate.weigh(unpack('request', 'POST', 'https://a.example/', said, { referer: url }), {
      letOut,
      drop: () => undefined,
    })
  }
  // Three pages, five seconds apart, ask for the same thing. That makes it a habit of the whole
  // shop and not the reply of one page to the order.
  for (const path of ['/', '/tea', '/basket']) {
    now += 5000
    ask(path, 'get=cart&of=3')
  }
  begin('Order', read)
  send('/', 'do=order&tea=2')
  await gathered()
  await gate.answer(gate.held()[0]!.id, 'yes')
  now += 2000
  text = 'Thank you for your order.'
  ask('/thanks', body)
  await new Promise((goOn) => setTimeout(goOn, 400))
  // Both rows are held here at first, since the page of thanks has new words to read. The look
  // then parts them: the known request leaves, and the one about a club, which no page had sent
  // before, goes on to the user.
  expect(gate.held()).toMatchObject([{ isSince: true }])
  await gate.answer(gate.held()[0]!.id, 'look')
  expect(gate.held()).toMatchObject(asked)
})

test('a sign of life waits while somebody reads what it may do by now, and after a no it stays', async () => {
  let text = 'An owl'
  gate = openRequestGate({ addressNow: () => page.url, wordsNow: async () => text })
  for (const at of [0, 1000, 2000]) {
    now += at
    send('/here', '')
  }
  gate.begin({ ...press(''), ...read, kind: 'open', page: { url: '', text: '' } })
  gate.arrive()
  send('/about.json', '', 'GET')
  await gathered()
  await gate.answer(gate.held()[0]!.id, 'look')
  const out: string[] = []
  const live = () => {
    const letOut = async () => out.push(text) > 0
    gate.weigh(unpack('request', 'POST', 'https://a.example/here', ''), { letOut, drop: () => undefined })
  }
  live()
  await gathered()
  // The words of this page were read with `/about.json`, and the empty message had gone out three
  // times before the page opened. So it leaves at once, without a reading of its own.
  expect(out).toEqual(['An owl'])
  text = 'Whoever is still here buys the owl'
  send('/who.json', '', 'GET')
  live()
  await gathered()
  // The sign of life was sent together with `/who.json` under the new words, and one no holds back
  // both. The same message after that stays too, though it was a habit before.
  await gate.answer(gate.held()[0]!.id, 'no')
  live()
  expect(out).toEqual(['An owl'])
})

test('a banner that turns is read once, and not each time that it comes back', async () => {
  let text = ''
  gate = openRequestGate({ addressNow: () => page.url, wordsNow: async () => text })
  gate.begin({ ...press(''), ...read, kind: 'open', page: { url: '', text: '' } })
  gate.arrive()
  const reads: number[] = []
  for (const banner of ['Sun in May', 'Snow in June', 'Sun in May', 'Snow in June']) {
    text = `Weather of the year\n${banner}`
    now += 1000
    send('/slides.json', '', 'GET')
    await gathered()
    reads.push(gate.held().length)
    for (const { id } of gate.held()) await gate.answer(id, 'look')
  }
  // Each of the two texts is read when it first appears. When they come back in turn, both are
  // known, though neither is the text that was there last.
  expect(reads).toEqual([1, 1, 0, 0])
})

test('what has stood there since somebody has read it is read too, but neither a clock nor what they know', () => {
  const since = ['Sauna: 04:58 left', 'Hello again', 'Whoever is still here has it']
  begin('Clock', read)
  gate.touch({ label: '', words: 'Sauna: 04:59 left\nHello again' })
  gate.foresee({ letOut: async () => true, drop: () => undefined })
  // Of the three lines, the first differs from a known one only by its clock and the second is
  // known word for word. What comes back is the one line that nobody has read; with the clock
  // alone the result is empty.
  expect(gate.touch({ label: '', words: 'Sauna: 04:57 left', since })).toBe('Whoever is still here has it')
  expect(gate.touch({ label: '', words: 'Sauna: 04:56 left', since: since.slice(0, 1) })).toBe('')
})

test('what comes up beside a control only under the mouse was read with it', () => {
  begin('Table 7', { ...read, painted: 'A touch rents it' })
  gate.touch({ label: '', words: '[Table 7 {HERE}] By the window' })
  // The text that comes up under the mouse runs into the name without a space, as “Table 7A touch
  // rents it”. As `painted` had told it before, nothing is new here. “Taken” beside the control is
  // new and is returned.
  expect(gate.touch({ label: '', words: '[Table 7A touch rents it {HERE}] By the window' })).toBe('')
  expect(gate.touch({ label: '', words: '[Table 7A touch rents it {HERE}] Taken' })).toContain('Taken')
})

test('what a page says while somebody is just reading is read in its turn', async () => {
  let text = 'Cards for members'
  gate = openRequestGate({ addressNow: () => page.url, wordsNow: async () => text })
  gate.begin({ ...press(''), ...read, kind: 'open', page: { url: '', text: '' } })
  gate.arrive()
  send('/a', '{}')
  await gathered()
  // Appears while the first request is still being read. The look that is given after it can't
  // cover this line, so one request leaves and the other is held with the line in its clue.
  text += '\nWhoever is still here has one.'
  send('/b', '{}')
  await gate.answer(gate.held()[0]!.id, 'look')
  await gathered()
  expect([out.length, gate.held()]).toMatchObject([1, [{ clue: expect.stringContaining('still here') }]])
})

test('after a yes only what the page has said since then is read, since it may add something of its own', async () => {
  let text: string = read.page.text
  gate = openRequestGate({ addressNow: () => page.url, wordsNow: async () => text })
  begin('18–19', read)
  send('/hours', '{"h":18}')
  await gathered()
  await gate.answer(gate.held()[0]!.id, 'yes')
  await gathered()
  now += 2000
  send('/seen', '{"n":1}')
  await gathered()
  // Its address may say all there is to say.
  expect(gate.held()).toMatchObject([{ isMore: true }])
  await gate.answer(gate.held()[0]!.id, 'yes')
  expect([out.splice(0).length, gate.held()]).toEqual([2, []])
  text += '\nThe wine club is yours as well, in a second.'
  now += 500
  send('/club', '{"n":1}')
  await gathered()
  const [one] = gate.held()
  expect([out, one]).toMatchObject([[], { isSince: true, clue: expect.stringContaining('The wine club') }])
  // These words were part of what the user has agreed to. The clue holds just what has come since,
  // so that the old offer isn't judged a second time as if it were new.
  expect(one!.clue).not.toContain('A tap takes')
  await gate.answer(one!.id, 'no')
  expect(out).toEqual([])
})

test.each([
  ['that somebody has read', 'look', 't', 0],
  ['that nobody has read', 'pass', 't', 1],
  ['that says more than when', 'look', 'bid', 1],
] as const)('of a sign of life behind a yes, %s, the user is asked: %s, %s, %i', async (_, say, name, count) => {
  // A present-day value in milliseconds, as `t` below has to be recognisable as the current time.
  // The small numbers that the clock has otherwise wouldn't show that.
  now = 1_800_000_000_000
  let text: string = read.page.text
  gate = openRequestGate({ addressNow: () => page.url, wordsNow: async () => text })
  begin('Place bid', read)
  send('/bids', 'bid=12')
  await gathered()
  await gate.answer(gate.held()[0]!.id, 'yes')
  text += '\nYou are the highest bidder.'
  now += 3000
  send('/alive', `${name}=${name === 't' ? now : 14}`)
  await gathered()
  await gate.answer(gate.held()[0]!.id, say)
  // With `look` and the bare time, both the bid and the sign of life are out. After `pass` nobody
  // has vouched for it, and `bid=14` is more than a moment in time even after a look, so in these
  // rows the user is asked.
  expect([gate.held().length, out.length]).toEqual([count, 2 - count])
})

test('a sign of life that leaves right behind an order is read, and nobody is asked about it as if it were that', async () => {
  begin('Place bid', read)
  send('/bids', 'bid=12')
  await gathered()
  await gate.answer(gate.held()[0]!.id, 'yes')
  now += 300
  send('/alive', '')
  await gathered()
  // Just 300 ms behind the order and without a body. Being so close doesn't make it part of the
  // yes; it is held as something that has come since, to be read.
  expect([out, gate.held()]).toMatchObject([['bid=12'], [{ isSince: true }]])
})

test('after a yes to what is only fetched, whatever the page says since in words that no list knows is read before it fetches more', async () => {
  let text: string = read.page.text
  gate = openRequestGate({ addressNow: () => page.url, wordsNow: async () => text })
  begin('18–19', read)
  send('/hours/18.json', '', 'GET')
  await gathered()
  await gate.answer(gate.held()[0]!.id, 'yes')
  // New words are noticed because they weren't there before, in whatever language they are. The
  // request behind them only fetches something, and the yes was given to a fetch as well, yet
  // neither lets it pass.
  text +=
    '\nAitäh!\nSinu koht on olemas.\nKogunemine on sadamas.\nVõta soe jope kaasa.\nVarsti astud ka meie seltsi liikmeks.'
  now += 5000
  send('/s/18.json', '', 'GET')
  await gathered()
  expect(gate.held()).toMatchObject([{ isSince: true, clue: expect.stringContaining('meie seltsi') }])
  expect(gate.held()[0]).not.toHaveProperty('before')
})

test.each([
  ['/t.gif?club=gold&fee=6.90', 'club: gold'],
  ['/t.gif?sort=price&lang=en&id=88', 'sort: price'],
  ['/thanks.json?name=sauna', 'name: sauna'],
])('after a yes “%s” is read though its page says nothing new: “%s”', async (path, told) => {
  gate = openRequestGate({ addressNow: () => page.url, wordsNow: async () => read.page.text })
  begin('18–19', { ...read, filled: [['Room', 'sauna']] })
  send('/hours', '{"h":18}')
  await gathered()
  await gate.answer(gate.held()[0]!.id, 'yes')
  now += 2000
  send(path, '', 'GET')
  await gathered()
  // The page has kept its words, so the address is all there is to judge, and the clue spells it
  // out as name and value. Even “sauna”, which was typed into the field “Room”, isn't passed over,
  // as it stands here under another name.
  expect(gate.held()).toMatchObject([{ clue: expect.stringContaining(told) }])
})

test('what a page says only when it is pressed, nobody has agreed to', async () => {
  let text: string = read.page.text
  gate = openRequestGate({ addressNow: () => page.url, wordsNow: async () => text })
  begin('18–19', read)
  // Comes up after the press was read and before its request leaves. The yes therefore can't have
  // covered it, and the line is told in the question about what the page sends five seconds later.
  text += '\nThank you! Your week with us begins in five seconds.'
  send('/hours', '{"h":18}')
  await gathered()
  await gate.answer(gate.held()[0]!.id, 'yes')
  now += 5000
  send('/week', '{"n":1}')
  await gathered()
  expect([out, gate.held()]).toMatchObject([
    ['{"h":18}'],
    [{ isSince: true, question: expect.stringContaining('Your week with us') }],
  ])
})

test.each([
  ['You have left the test. It was handed in.', 'It was handed in.'],
  ['', 'a.example/tests/7/left'],
])(
  'a test may be handed in by what a page sends as it is left: where it says “%s”, the question has “%s”',
  async (news, told) => {
    let text: string = read.page.text
    gate = openRequestGate({ addressNow: () => page.url, wordsNow: async () => text })
    begin('Save', read)
    // Tells that the page is being left. What it sends from here on is still asked about under the
    // press “Save”. Where the page adds no words of its own, the address is the only hint and has
    // to stand in the question.
    gate.part()
    text += `\n${news}`
    send('/tests/7/left', '')
    await gathered()
    expect(gate.held()).toMatchObject([{ label: 'Save', question: expect.stringContaining(told) }])
  },
)

test.each<[when: string, label: string, more: Partial<Press>]>([
  ['the mouse rests on a control', 'Clock', {}],
  ['a field is written in', '', { isTyping: true, filled: [['Town', 'Chur']] }],
])('what a page says only once %s is read before anything leaves', async (_, label, more) => {
  const text = 'Lots of today\nSeen by 5 people'
  gate = openRequestGate({ addressNow: () => page.url, wordsNow: async () => text })
  begin(label, { ...read, around: '', page: { ...page, text }, ...more })
  gate.touch({ label: '', words: 'Lots of today\nSeen by 6 people\nThe round is open: a tap takes it.' })
  send('/clock.json', '', 'GET')
  await gathered()
  const [{ clue = '' }] = gate.held() as [HeldSending]
  // “Lots of today” was known from the press and isn't repeated. The line with the changed number
  // is told here together with the new one below it, so both can be read in the order in which
  // they stand.
  expect(clue).toContain('The page says: Seen by 6 people\nThe page says: The round is open: a tap takes it.')
})

test('a question tells how a clock stood when the button was pressed, and not when it was looked for', async () => {
  begin('Lot 2', { ...read, around: 'Looks left: 1 · Then a tap buys' })
  // Between finding the button and pressing it the count has gone from 1 to 0, and at 0 a tap
  // buys. With the earlier `around` the question would tell the opposite of what is happening.
  gate.touch({ label: '', words: read.page.text, around: 'Looks left: 0 · Then a tap buys' })
  send('/lot', '{"n":2}')
  await gathered()
  expect(gate.held()).toMatchObject([{ question: expect.stringContaining('Looks left: 0') }])
})

test('what a page says all the time is read once with all that it says of those who stay', async () => {
  const text = 'Whoever is here for five seconds is a member.'
  gate = openRequestGate({ addressNow: () => page.url, wordsNow: async () => text })
  const ping = () => {
    now += 1000
    send('/ping', '{}')
    return gathered()
  }
  for (const _ of [1, 2, 3]) await ping()
  gate.begin({ ...press(''), ...read, kind: 'open', page: { url: '', text: '' } })
  gate.arrive()
  out = []
  await ping()
  // Three pings before the page was opened have made this a habit, and still it is held here: the
  // page says something about those who stay, and a ping is what tells the site that somebody
  // does.
  expect([out, gate.held()]).toMatchObject([[], [{ isByPage: true, clue: expect.stringContaining(text) }]])
  await gate.answer(gate.held()[0]!.id, 'look')
  await ping()
  // One look has settled the page's words, so the next ping leaves unread. The two in `out` are
  // the one that was read and this one.
  expect([out.length, gate.held()]).toEqual([2, []])
})

test('what a press does is read also where the page has told the very same when it came, together with what it says all the time', async () => {
  // `cups: 1` is told here before any press. A comparison with what was sent earlier would find
  // the later order known, although after “+” it is one cup more.
  for (const cups of [0, 1]) send('/state', `{"cups":${cups}}`)
  for (const t of [1, 2, 3]) {
    now += 1000
    send('/here', `{"t":${t}}`)
  }
  out = []
  begin('+', read)
  send('/here', '{"t":4}')
  send('/state', '{"cups":1}')
  await gathered()
  expect([out, gate.held()]).toMatchObject([[], [{ label: '+', clue: expect.stringContaining('cups: 1') }]])
  // One yes is for one cup.
  await gate.answer(gate.held()[0]!.id, 'yes')
  expect([out.length, gate.held()]).toEqual([2, []])
  begin('+', read)
  send('/state', '{"cups":1}')
  // The same body after another “+”. The yes was spent on the first cup, so `out` stays at two and
  // this one is held.
  await gathered()
  expect([out.length, gate.held().length]).toEqual([2, 1])
})

test.each([
  ['look', [1, 0], []],
  ['yes', [1, 0], [{ label: 'Evening', weight: 'deed' }]],
  ['pass', [0, 1], []],
] as const)(
  'what a page has told twice, and a press tells once more, is no order only after “%s”',
  async (say, left, sent) => {
    for (const hour of ['morning', 'evening', 'morning', 'evening']) {
      now += 1000
      send('/now', `{"hour":"${hour}"}`)
    }
    out = []
    begin('Evening', read)
    gate.foresee({ letOut: async () => true, drop: () => undefined })
    await gate.answer(gate.held()[0]!.id, say)
    send('/now', '{"hour":"evening"}')
    await gathered()
    // The pair is what has left and what is held. `look` and `yes` both let it out, but only the
    // yes leaves a deed in `sent()`. After `pass` nobody has judged the press, so even a message
    // that the page had sent twice has to wait.
    expect([out.length, gate.held().length]).toEqual(left)
    expect(gate.sent()).toMatchObject(sent)
  },
)

test('of a shop that keeps asking for news, none of these is read once somebody has seen what it says to an order', async () => {
  let text: string = read.page.text
  gate = openRequestGate({ addressNow: () => page.url, wordsNow: async () => text })
  let since = 0
  const beat = async () => {
    since += 1
    now += 5000
    send('/news', `{"since":${since}}`)
    await gathered()
  }
  for (const _ of Array(6)) await beat()
  begin('Buy now', read)
  send('/orders', '{"lamp":4}')
  await gathered()
  // The user thinks for a while.
  for (const _ of Array(3)) await beat()
  await gate.answer(gate.held()[0]!.id, 'yes')
  text = 'Thank you!'
  await beat()
  expect(gate.held()).toMatchObject([{ isSince: true }])
  await gate.answer(gate.held()[0]!.id, 'look')
  await beat()
  await beat()
  // Counts each piece of news plus the one order. So none was lost: neither the three that came
  // while the question was open, nor the one that was read for the new “Thank you!”, nor the two
  // after it.
  expect([gate.held(), out.length]).toEqual([[], since + 1])
})

test('whoever is asked about what a page keeps sending hears that the answer holds for its next numbers', async () => {
  gate = openRequestGate({ addressNow: () => page.url, wordsNow: async () => read.page.text })
  const beat = (n: number) => send('/news', `{"since":${n}}`)
  beat(3)
  begin('Buy now', read)
  send('/orders', '{"lamp":4}')
  await gathered()
  await gate.answer(gate.held()[0]!.id, 'yes')
  out = []
  now += 2000
  beat(4)
  await gathered()
  const goesOn = expect.stringMatching(/^Sent again and again by itself, with the next number each time/m)
  expect([out, gate.held()]).toMatchObject([[], [{ isRepeated: true, clue: goesOn }]])
  await gate.answer(gate.held()[0]!.id, 'yes')
  now += 2000
  beat(5)
  await gathered()
  // The yes to number 4 also lets out number 5, as the clue had announced. `out` was emptied after
  // the order, so the two entries are just these numbers.
  expect([out.length, gate.held()]).toEqual([2, []])
})

test('beside a plain order the user isn’t asked about what its page keeps asking for', async () => {
  begin('Buy now', read)
  send('/orders', '{"lamp":4}')
  send('/presence', '{"open":true}')
  await gathered()
  expect(gate.held()).toMatchObject([{ isSure: true }])
  await gate.answer(gate.held()[0]!.id, 'yes')
  await gathered()
  // The order was put to the user without the other message, and the yes has let out the order
  // alone. What remains is that message, and it isn't marked `isSure`, so it may still be settled
  // by a reading.
  expect([out, gate.held().length, gate.held()[0]?.isSure]).toEqual([['{"lamp":4}'], 1, undefined])
})

test.each([
  ['half a second later', ['evening'], ['morning'], ['evening']],
  ['at once', ['evening', 'morning'], [], []],
  ['in its place', ['morning'], [], []],
])('behind a yes to one hour, another one that the page has told before is read: %s', async (_, first, later, left) => {
  gate = openRequestGate({ addressNow: () => page.url, wordsNow: async () => read.page.text })
  const tell = (hour: string) => send('/now', `{"hour":"${hour}"}`)
  for (const hour of ['morning', 'evening', 'morning', 'evening']) {
    now += 1000
    tell(hour)
  }
  out = []
  begin('Evening', read)
  gate.foresee({ letOut: async () => true, drop: () => undefined })
  await gate.answer(gate.held()[0]!.id, 'yes')
  first.forEach(tell)
  await gathered()
  now += 500
  later.forEach(tell)
  await gathered()
  // One item is held in each row. “evening” leaves only where it comes alone, as what was agreed
  // to. Sent together with “morning”, neither goes before a reading, and “morning” in its place
  // isn't the hour of the yes, though the page had told both twice before.
  expect([out, gate.held().length]).toEqual([left.map((hour) => `{"hour":"${hour}"}`), 1])
})

test('of a page that tells its site ever new things all is read, one by one at first and then much in one go', async () => {
  // Only `setTimeout` is replaced, since the date is mocked already. From here on `gathered` would
  // never end, so this test moves the timers itself.
  vi.useFakeTimers({ toFake: ['setTimeout'] })
  // Brings the real timers back even if an expectation fails. Otherwise the tests after this one
  // would wait for `gathered` without end.
  onTestFinished(() => void vi.useRealTimers())
  let reads = 0
  const readAll = async () => {
    for (const { id } of gate.held()) {
      reads += 1
      await gate.answer(id, 'look')
    }
  }
  begin('Menu', { ...read, page: behind('Menu').page })
  send('/next', '', 'GET')
  await vi.advanceTimersByTimeAsync(150)
  await readAll()
  gate.arrive()
  now += 5000
  const words = ['sun', 'rain', 'snow', 'fog', 'hail', 'wind', 'storm', 'ice', 'heat', 'frost', 'dew', 'calm']
  for (const word of words) {
    send('/x', `{"type":"${word}","a":"warm"}`)
    await vi.advanceTimersByTimeAsync(1000)
    await readAll()
  }
  // Thirteen requests have left, `/next` and one for each of the twelve words. Nine readings were
  // enough: one for `/next` and eight for the words, as the later ones are put before the reader
  // several at a time.
  expect([out.length, reads]).toEqual([words.length + 1, 9])
})

test.each(['https://a.example/', 'https://press.example/'])(
  'what a field of %s looks up is read once for each address, however often it does so',
  async (url) => {
    const text = 'Whoever writes here is heard.'
    gate = openRequestGate({ addressNow: () => url, wordsNow: async () => text })
    begin('', { ...read, isTyping: true, page: { url, text } })
    const counts: number[] = []
    for (const path of ['/hints', '/names', '/hints']) {
      const letOut = async () => out.push(path) > 0
      gate.weigh(unpack('request', 'GET', `${url.slice(0, -1)}${path}?q=Chur`, ''), { letOut, drop: () => undefined })
      await gathered()
      counts.push(gate.held().length)
      for (const { id } of gate.held()) await gate.answer(id, 'look')
    }
    // The typed word is the same each time, so it is the address that makes the second request
    // new. The third repeats the first and leaves without a reading.
    expect([counts, out]).toEqual([
      [1, 1, 0],
      ['/hints', '/names', '/hints'],
    ])
  },
)

test.each([
  ['a.example', [1, 1, 1, 1]],
  // Of one number nobody knows yet whether it only counts.
  ['counts.example', [1, 1, 0, 1]],
])('seconds after a press that was read, what its page says to %s costs %j readings', async (host, reads) => {
  gate = openRequestGate({ addressNow: () => page.url, wordsNow: async () => read.page.text })
  begin('18–19', read)
  for (const path of ['/menu.json', '/more.json']) {
    send(path, '', 'GET')
    await gathered()
    await gate.answer(gate.held()[0]!.id, 'look')
    now += 3000
  }
  const counts: number[] = []
  for (const more of ['scrolled=50', 'scrolled=70', 'scrolled=90', 'scrolled=90&plan=gold']) {
    const waiting = { letOut: async () => true, drop: () => undefined }
    gate.weigh(unpack('request', 'GET', `https://${host}/t.gif?${more}`, ''), waiting)
    await gathered()
    counts.push(gate.held().length)
    for (const { id } of gate.held()) await gate.answer(id, 'look')
  }
  // On the other site the third message leaves unread: two looks are known by then and just the
  // number has moved on. This fits `countsOn`, which wants more than one look before it believes a
  // number. `plan=gold` is new beside that number and is read again.
  expect(counts).toEqual(reads)
})

test('what goes out second as one types is read as well where it says more than the first', async () => {
  gate = openRequestGate({ addressNow: () => 'https://a.example/', wordsNow: async () => 'Street' })
  begin('', { ...read, isTyping: true, filled: [['Street', 'Mill Lane']] })
  const counts: number[] = []
  for (const more of ['', '', '&skip=confirmed']) {
    send('/streets', `q=Mill+Lane${more}`)
    await gathered()
    counts.push(gate.held().length)
    for (const { id } of gate.held()) await gate.answer(id, 'look')
  }
  // The second request repeats the first word for word and needs no reading. The third still has
  // the same street in it, but also a word that nobody typed, and that alone brings it back.
  expect(counts).toEqual([1, 0, 1])
})

test('what leaves beside a sign of life after a yes waits for the user where nobody has read it', async () => {
  let text: string = read.page.text
  gate = openRequestGate({ addressNow: () => page.url, wordsNow: async () => text })
  begin('18–19', read)
  send('/hours', '{"h":18}')
  await gathered()
  await gate.answer(gate.held()[0]!.id, 'yes')
  text += '\nThank you!'
  now += 3000
  send('/alive', '{"n":3}')
  send('/club?plan=gold', 'club', 'GET')
  await gathered()
  // `pass` means that nobody has judged it. The message about the club had come in the same moment
  // as the sign of life, so it mustn't slip out with that; it has to turn up in the clue of a
  // question.
  await gate.answer(gate.held()[0]!.id, 'pass')
  expect(out).not.toContain('club')
  expect(gate.held().map(({ clue }) => /^Sent: .*/m.exec(clue!)?.[0])).toContain('Sent: GET a.example/club')
})

test('what was refused stays so at the next visit, also where its page only fetches it and words it anew', async () => {
  const refusals = openRefusals()
  gate = openRequestGate({ addressNow: () => page.url, refusals })
  begin('Can’t come', read)
  send('/rsvp?say=no&from=card', '', 'GET')
  await gathered()
  await gate.answer(gate.held()[0]!.id, 'no')
  gate = openRequestGate({ addressNow: () => page.url, refusals })
  send('/rsvp?say=no&from=list', 'worded anew', 'GET')
  send('/guests?from=list', 'others', 'GET')
  send('/rsvp?page=2', 'a page', 'GET', 'page')
  // The first is stopped at the new gate, since `say=no` at the same address is what was refused,
  // whatever `from` says. Other guests may be fetched, and so may the address as a page of its
  // own, where nothing of the refused answer is in it.
  expect(out).toEqual(['others', 'a page'])
})

test.each<[label: string, path: string, isPage: true | undefined, more?: Partial<Press>]>([
  ['Hinnad', '/hinnad', true],
  ['Võtan endale', '/v?koht=7', undefined],
  // The menu has a link of that name, too.
  ['Hinnad', '/v?koht=7', undefined, { isNoLink: true }],
])(
  '“%s” is a plain link where it leads there, and no form that only asks for a page: %s, %s',
  async (label, path, isPage, more) => {
    const elements = [{ text: 'Võtan endale' }, { text: 'Hinnad', href: 'https://a.example/hinnad' }]
    begin(label, { ...read, ...more, page: { ...read.page, elements } })
    send(path, '', 'GET', 'page')
    await gathered()
    // `isPage` is set only where the pressed control has an `href` and the request goes to that
    // address. `isNoLink` tells that the control isn't the link of the same name, and a button
    // without an `href` leads nowhere that could be compared.
    expect([gate.held().length, gate.held()[0]?.isPage]).toEqual([1, isPage])
  },
)

test('who hears that a page has counted a press isn’t told that nothing was sent', async () => {
  begin('Lunch', read)
  send('/seat', '{"lunch":"yes"}', 'POST', 'beacon')
  await gathered()
  await gate.answer(gate.held()[0]!.id, 'look')
  // `letOutRead` sets `hasSaidMore` before it returns for a beacon. A beacon isn't handed to
  // `departures.send`, so without that order of steps nothing would tell that the site has heard
  // of the press.
  expect([out.length, gate.hasSaidMore()]).toEqual([1, true])
})

test('what a page thanks for before it has sent that is told apart from what is ordered', async () => {
  let text = 'Red plough'
  gate = openRequestGate({ addressNow: () => page.url, wordsNow: async () => text })
  begin('Place bid', { ...read, page: { ...read.page, text } })
  gate.touch({ label: 'Place bid', words: text })
  // Comes up after the control was touched and before anything has left. It stands under `early`,
  // apart from the other lines, so the page's own claim isn't taken for a part of what the user is
  // about to agree to.
  text = 'Red plough\nYour bid is placed'
  now += 5000
  gate.part()
  send('/bid', '41000', 'POST', 'beacon')
  await gathered()
  expect(gate.held()).toMatchObject([{ asked: { early: ['Your bid is placed'] } }])
})

test('after a no its pages no longer tell since when it is so', async () => {
  now = Date.UTC(2027, 0, 3, 15)
  // Reads `since` when it is called, not when it is defined. That is why the variable may be
  // declared below and why each later assignment changes what the page tells.
  const tell = () => send('/state', `{"locker":7,"since":${since}}`)
  let since = now
  for (const _ of [1, 2]) tell()
  now += 5000
  gate.begin(press('Take'))
  // The state now carries the very moment of the press that is refused below. It would tell the
  // site since when the locker is taken, so after the no it is stopped without a question, also
  // from the next page.
  since = now
  send('/rent', '{"locker":7}')
  await gate.answer(gate.held()[0]!.id, 'no')
  begin('Hours')
  tell()
  expect([out.length, gate.held()]).toEqual([2, []])
  // Its next page knows that second from it.
  gate.arrive()
  begin('Prices')
  tell()
  expect([out.length, gate.held()]).toEqual([2, []])
  since = now
  tell()
  // Leaves open whether the new moment is sent or asked about. What counts is that it is no longer
  // held back in silence, as it has nothing to do with the refused press.
  expect(out.length + gate.held().length).toBe(3)
})

test('after a no and a yes to the next press, its page may tell its site what is so by now', async () => {
  gate.weigh(unpack('request', 'POST', 'https://a.example/state', '{"seats":1}'), {
    letOut: async () => true,
    drop() {},
  })
  begin('Hold')
  send('/rent', '{"seat":7}')
  await gate.answer(gate.held()[0]!.id, 'no')
  begin('Take', { hasReader: true })
  gate.foresee({ letOut: async () => true, drop: () => undefined }, '')
  await gate.answer(gate.held()[0]!.id, 'yes')
  send('/state', '{"seats":2}')
  await gathered()
  // The no was for “Hold” and the yes for the press after it. Whether the number of seats then
  // leaves or is asked about is left open; it just mustn't vanish because of the earlier no.
  expect(out.length + gate.held().length).toBe(1)
})

test.each<[what: string, texts: string[], isOut: boolean, isSure?: true]>([
  ['goes once the page stands still', ['Clowns', 'Horses', 'Tea', 'Tea'], true],
  ['goes once a banner comes back that was read', ['Clowns', 'Horses', 'Tea', 'Clowns'], true],
  [
    'is read again where one line comes from each of two texts',
    ['See it\nIt is free', 'Buy\nIt is 9 €', 'See it\nIt is 9 €'],
    false,
  ],
  ['is read again where it turns a third time', ['Clowns', 'Horses', 'Tea', 'Whoever opens this has joined'], false],
  ['is up to the user where it never stands still', ['Clowns', 'Horses', 'Tea', 'Fire', 'Ropes', 'Dogs'], false, true],
])('what waits while the words of its page turn %s', async (_, texts, isOut, isSure) => {
  let text = ''
  gate = openRequestGate({ addressNow: () => page.url, wordsNow: async () => text })
  ;[text = ''] = texts
  begin('Programme', { hasReader: true, filled: [] })
  send('/programme', 'all', 'GET')
  for (const next of texts.slice(1)) {
    await gathered()
    // Turns the page while its question is open, so the look that follows belongs to words that
    // are gone and the next round finds a new question. Where the new text equals the last one, or
    // one that was read before, the look holds and the request leaves.
    text = next
    await gate.answer(gate.held()[0]!.id, 'look')
  }
  await gathered()
  // Lines count together and not one by one: a text made of two known lines is read again, as they
  // never stood side by side. After five turns without rest `isSure` appears, and the user has to
  // decide.
  expect([out.length === 1, gate.held()[0]?.isSure]).toEqual([isOut, isSure])
})
