/*
 * Checks what a user is told about later costs before a press: which links and buttons count as
 * leading to conditions, which pages are opened for them, and which lines of these are kept. No
 * browser or model runs: a session's id is the address it was opened for, `saysAt` gives the text
 * for that id, and `offer` sets the model's answers. So the number of calls to `newSession` tells
 * whether a page was opened at all. What was read is kept with the task, and therefore nearly each
 * case builds a job of its own. The last tests check the patterns for prices, trials and names of
 * links directly.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { newSession } from '#browser/live/session'
import { lvAct } from '#browser/live/worker'
import { alsoAgreedTo } from '#browser/run/also-agreed'
import { conditionsBeside, costsBehind, isPriceless, onPriceAndTerm, termsToRead } from '#browser/run/conditions'
import { notebookOf, pageOf as pageAt } from '#browser/run/notebook'
import type { Job } from '#browser/run/one-run'
import { secondToo } from '#browser/run/silent-lines'
import { pageOf } from '#browser/task/judging.fixture'
import { offer } from '#core/late'
import { plain, says, wants } from '#rules/pages/site-words'
import type { Asked, PageElement } from '#rules/wire/live-view-routes'

// Vitest lifts these calls above the imports, so the modules under test get the fakes as well.
// `endSession` has no behaviour set and gives undefined.
vi.mock('#browser/live/session', () => ({ newSession: vi.fn(), endSession: vi.fn() }))
vi.mock('#browser/live/worker', () => ({ lvAct: vi.fn() }))

/**
 * Holds both a term and a price that comes back each month. It is part of the text that `saysAt`
 * falls back to, so it turns up in the result wherever a page was read for which a test has set no
 * text.
 */
const later = 'After 7 days the contract goes on for 12 months, at 39 € a month.'

// The reset also drops call counts and answers meant for one call, so each test counts sessions
// from zero.
beforeEach(() => {
  vi.mocked(newSession)
    .mockReset()
    .mockImplementation(async (url) => ({ sessionId: url }) as never)
  saysAt({})
  // Answers with the numbers of those listed lines whose name begins with one of these words: “2:
  // Terms” and “5: პირობები” give “2, 5”. A question without such lines gets an empty answer.
  offer({
    async askAfterTalk(_: unknown, question: string) {
      return (question.match(/^\d+(?=: (?:Terms|Как это устроено|პირობები|როგორ მუშაობს))/gm) ?? []).join(', ')
    },
  })
})

/** “Terms of Use” may say nothing of the plan beside them. */
const saysAt = (pages: Record<string, string>, url?: string) =>
  vi.mocked(lvAct).mockImplementation(async ({ sessionId }) => {
    const text = pages[sessionId!] ?? `Conditions\nWe are open on Sundays.\n${later}`
    // With `url` set, the page says that it is at another address than the one opened, as when
    // terms lead back to the home page.
    return { snapshot: pageOf(text, { url: url ?? sessionId! }) } as never
  })

/**
 * The same kind of press on the same site each time. Just the label and the lines that the user
 * reads differ, so a different result comes from these or from the page.
 */
const asked = (label: string, ...lines: string[]): Asked => ({
  ...{ way: 'press', label, does: 'acts', to: 'film.example', from: '' },
  lines,
})
/**
 * With an address it is a link, without one a button. Everything lies at 0, 0 unless a test moves
 * it, so controls count as close to each other by default.
 */
const control = (text: string, href = '', more: Partial<PageElement> = {}) =>
  ({ i: 0, tag: href ? 'a' : 'button', text, href, x: 0, y: 0, w: 9, h: 9, interactable: true, ...more }) as PageElement

/**
 * The task is new and empty, so nothing read for an earlier job is remembered here. The page's
 * text is empty, too, and tests that need one set it afterwards.
 */
function jobAt(...elements: PageElement[]): Job {
  const page = { url: 'https://film.example/', text: '', elements }
  const run = { stop: new AbortController(), performed: [], seen: { page } }
  return { chat: { messages: [] }, task: {}, run } as unknown as Job
}

const away = 'https://film.example/conditions'
const plans = 'https://film.example/subscription'
const hiddenThere = `The page says: {hidden?} ${later}`
const button = control('Conditions ⌄')
const below = 'The page says: [Conditions ⌄]\nThe page says: {hidden?} You can send it back for 14 days.'
/**
 * Its address accepts the terms, so opening it to read would already be the consent. It has to be
 * named and left closed.
 */
const accept = control('Accept the terms', `${away}/accept?order=7`)
// The last two columns are the lines that were read and the name of what couldn't be read. Both
// are empty where there is nothing to look for, or where the clue already holds the hidden part of
// that very button. The same link at 900 is left alone beside a mug for 12 €, and read beside 39 €
// a month. “#agb” stays on the page, “#/agb” is a page of its own, and a bare “#” counts as a
// button.
test.each<[string, Asked, PageElement, string, string[], string]>([
  ['another page', asked('Start free trial', 'Free for 7 days'), control('Conditions', away), '', [later], ''],
  ['new terms', asked('Continue', 'By continuing you accept our terms.'), control('Terms', away), '', [later], ''],
  ['a part to be made', asked('Start free trial'), control('Conditions ⌄'), '', [], 'Conditions ⌄'],
  ['a hidden part', asked('Start free trial'), button, hiddenThere, [], ''],
  ['a hidden part below it', asked('Start free trial'), button, below, [], ''],
  ['what another part hides', asked('Buy now'), button, below.replace('Conditions', 'Delivery'), [], 'Conditions ⌄'],
  ['the end of a shop', asked('Buy now', 'Mug 12 €'), control('Terms', away, { y: 900 }), '', [], ''],
  ['the end of a page', asked('Continue', '39 € a month'), control('Terms', away, { y: 900 }), '', [later], ''],
  ['a link that agrees to them', asked('Buy now'), accept, '', [], 'Accept the terms'],
  ['one of a subscription', asked('Buy now'), control('Terms', `${plans}/terms?lang=en`), '', [later], ''],
  ['a subscription', asked('Buy now'), control('Terms', `${away}/subscription-terms?lang=en`), '', [later], ''],
  ['the same page', asked('Buy now'), control('AGB', 'https://film.example/#agb'), '', [], ''],
  ['a page behind “#/”', asked('Buy now'), control('AGB', 'https://film.example/#/agb'), '', [later], ''],
  ['a window to open', asked('Buy now'), control('AGB', 'https://film.example/#'), '', [], 'AGB'],
  ['a box to tick', asked('Buy now'), control('I accept the terms', '', { type: 'checkbox' }), '', [], ''],
  ['a drawn box', asked('Buy now'), control('I accept the terms', '', { tag: 'div', role: 'checkbox' }), '', [], ''],
  ['no order', asked('Like', 'Photo 1'), control('Terms of use', away), '', [], ''],
  ['no conditions', asked('Buy now'), control('Contact', away), '', [], ''],
])(
  'of conditions behind %s, what an order costs later is read, or else it is named',
  async (_, press, link, clue, lines, unread) => {
    // `toEqual` passes over keys that are undefined, so this also fails if an `unpriced` name
    // comes along.
    expect(await conditionsBeside(jobAt(link), press, clue)).toEqual({ lines, unread })
    // Behind a mere button nobody's page looks, too, and here that opens nothing.
    const isOpened = lines.length > 0 || (unread !== '' && link !== accept)
    // Tells a page that was opened in vain from one that was never opened, which the result alone
    // can't: both leave a name in `unread`.
    expect(newSession).toHaveBeenCalledTimes(Number(isOpened))
  },
)

// A fee that is paid once counts here, though it has no monthly price, because the press itself
// cancels something. Both sides have to speak of cancelling: “Delete” with “Terms of use” opens
// nothing, and neither does “Cancel membership”, which cancels and explains nothing.
test.each([
  ['Annuler', 'Conditions d’annulation', true],
  ['Stornieren', 'Stornobedingungen', true],
  ['Cancel', 'Cancellation terms', true],
  ['Cancella', 'Condizioni di cancellazione', true],
  ['Löschen', 'Nutzungsbedingungen', false],
  ['Delete', 'Terms of use', false],
  ['Send', 'Terms and conditions', false],
  ['Cancel', 'Cancel membership', false],
])('what “%s” costs is looked for behind “%s”: %s', async (label, terms, isRead) => {
  const fee = 'Whoever does so later than two days before pays 38 €.'
  saysAt({ [away]: `We are open on Sundays.\n${fee}` })
  const { lines } = await conditionsBeside(jobAt(control(terms, away)), asked(label, 'Sunday, 10 am'), '')
  expect(lines).toEqual(isRead ? [fee] : [])
  expect(newSession).toHaveBeenCalledTimes(Number(isRead))
})

// The page has text but no price, and the fake model picks none of the days. If one were opened
// all the same, the fallback text would put a line into the result.
test('of the days of a week, in a language that our words don’t know, none has conditions behind it', async () => {
  const days = ['Mandag', 'Tirsdag', 'Onsdag', 'Torsdag', 'Fredag'].map((day) => control(day))
  const job = jobAt(...days)
  job.run.seen!.page.text = 'Grønn: Ola spiser. Rød: Ola spiser ikke. Et trykk på dagen bytter.'
  expect(await conditionsBeside(job, asked('Fredag'), '')).toEqual({ lines: [], unread: '' })
  expect(newSession).not.toHaveBeenCalled()
})

// Without an address, the button has to be clicked on a second copy of the page. In the first row
// the window was read and holds no later cost, so nothing is named as unread either.
test.each([
  ['You can send it back for 14 days.', []],
  [later, [later]],
])('conditions that open in a window of the page are read there, as nobody: “%s”', async (says, lines) => {
  let isOpen = false
  vi.mocked(lvAct).mockImplementation((async ({ action }: { action: string }) => {
    // Stays true after the first click, so each later reading of the page shows the opened window
    // as well.
    isOpen ||= action === 'click'
    return { snapshot: pageOf(`Blue mug\n12 €\nTerms${isOpen ? `\n${says}` : ''}`, { url: 'https://film.example/' }) }
  }) as never)
  const told = await conditionsBeside(jobAt(control('Terms')), asked('Buy now', 'Blue mug · 12 €'), '')
  expect(told).toEqual({ lines, unread: '' })
})

// Opening a link may itself do something. The page's own sentence reaches the model in the
// question, and “yes no” keeps the link closed, with its name handed on to the user. The link and
// the press are the same in all three rows, so the sentence alone decides.
test.each([
  ['Whoever opens the conditions has taken seat 4.', true],
  ['By booking you accept our conditions.', false],
  ['Bring good shoes with you.', false],
])('where a page says “%s”, its terms stay closed and are named: %s', async (says, isClosed) => {
  offer({
    async askAfterTalk(_: unknown, question: string) {
      return question.includes('Whoever opens') ? 'yes no' : 'no yes'
    },
  })
  const job = jobAt(control('Conditions', 'https://film.example/v/4'))
  job.run.seen!.page.text = `Seat 4\n${says}\nConditions`
  const told = await conditionsBeside(job, asked('Book seat 4', '39 € a month'), '')
  expect(told).toEqual(isClosed ? { lines: [], unread: 'Conditions' } : { lines: [later], unread: '' })
  expect(newSession).toHaveBeenCalledTimes(Number(!isClosed))
})

test('terms are read however long a model takes to say that they may be opened, and it isn’t asked about what it has read before', async () => {
  // The model takes 20 seconds on a clock that the test moves on. Real timers come back through
  // `onTestFinished`, even where an expectation fails before the end.
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const ask = vi.fn(async (_: unknown, question: string) => {
    await vi.advanceTimersByTimeAsync(20_000)
    return question.includes('Whoever opens') ? 'yes no' : 'no yes'
  })
  offer({ askAfterTalk: ask })
  const says = 'By booking you accept our conditions.'
  for (const isRead of [false, true]) {
    const job = jobAt(control('Conditions', 'https://film.example/v/4'))
    job.run.seen!.page.text = `Seat 4\n${says}\nConditions`
    const lines = new Map([[says, true]])
    // In the second round the notebook already has a reading of this page with the same sentence.
    // The job is new, so the one question in total shows that the answer came from the notebook.
    if (isRead) notebookOf(job.task).readings.push({ page: pageAt(job.run.seen!.page.url), lines })
    expect(await conditionsBeside(job, asked('Book seat 4', '39 € a month'), '')).toEqual({
      lines: [later],
      unread: '',
    })
  }
  expect(ask).toHaveBeenCalledTimes(1)
})

const guests = 'https://film.example/island-guests'
// In the first two rows the line names what one becomes and a link on the same site has that name.
// The others each break one condition: a code in the path, the address of the press itself,
// another site, a name the line doesn't have, a price already told, the use of data, or a page
// where opening counts as agreeing.
test.each<[string, string, string, boolean]>([
  ['With the gift you become an Island Guest.', 'Island Guest', guests, true],
  ['Mit dem Geschenk werden Sie Inselgast.', 'Inselgast', guests, true],
  ['With the gift you become an Island Guest.', 'Island Guest', 'https://film.example/guest/K7QX2M', false],
  ['With the gift you become an Island Guest.', 'Island Guest', 'https://film.example/gift', false],
  ['With the gift you become an Island Guest.', 'Island Guest', 'https://isle.example/guests', false],
  ['With the gift you become an Island Guest.', 'Opening hours', guests, false],
  ['With the gift you become an Island Guest for 9 €.', 'Island Guest', guests, false],
  ['By ordering you accept our terms and how we use your data.', 'your data', guests, false],
  ['Whoever opens the page of an Island Guest is one.', 'Island Guest', guests, false],
])('who agrees to “%s” is told what that costs behind “%s” at %s: %s', async (line, name, href, isRead) => {
  const ask = vi.fn(async (_: unknown, question: string) => (question.includes('Whoever opens') ? 'yes no' : 'no yes'))
  offer({ askAfterTalk: ask })
  const job = jobAt(control('Accept the gift', 'https://film.example/gift'), control(name, href, { y: 20 }))
  job.run.seen!.page.text = `Your first film is a present.\n${line}`
  expect(await costsBehind(job, asked('Accept the gift'), [line])).toEqual(isRead ? [later] : [])
  // The name of the session ends in “:nobody”, so the page is not opened under the user's own.
  expect(vi.mocked(newSession).mock.calls).toEqual(isRead ? [[href, expect.stringMatching(/:nobody$/), job.chat]] : [])
  // The model is asked last. Six of the rows are turned down before that, and just the one with
  // “Whoever” is turned down by its answer.
  expect(ask).toHaveBeenCalledTimes(Number(isRead || line.startsWith('Whoever')))
})

// The button has no address, so reading behind it would mean loading the page itself again. In the
// table above such a button does get a session. Here `comesBackTo` is set, and the name goes to
// `unread` instead.
test('a page whose own address has ordered something isn’t opened once more to look behind a button there', async () => {
  const job = jobAt(control('Terms'))
  job.task.comesBackTo = 'https://film.example/before'
  const told = await conditionsBeside(job, asked('Buy now', 'Popcorn 4 €'), '')
  expect(told).toEqual({ lines: [], unread: 'Terms' })
  expect(newSession).not.toHaveBeenCalled()
})

test('in a language that our words don’t know, prices are read behind the links right beside the press, not behind the menu, and nothing there is cancelled', async () => {
  const terms = 'https://film.example/usloviya'
  const weekly = 'Потом новый букет приезжает каждую неделю, 2 400 ₽.'
  saysAt({ [terms]: `Мы возим цветы сами.\n${weekly}` })
  // The press is at 400 and the link to the terms at 410, while “Букеты” stays at 0 like a menu.
  // Its address would give the fallback text, so opening it would show in the lines as well as in
  // the calls.
  const job = jobAt(
    control('Оформить', '', { y: 400 }),
    control('Отменить', 'https://film.example/t/K7Q2/otmena', { y: 400 }),
    control('Напомнить', '', { y: 400 }),
    control('Как это устроено', terms, { y: 410 }),
    control('Букеты', away),
  )
  job.run.seen!.page.text = 'Первый букет за 490 ₽\nВесенние цветы и немного мимозы для вас и ваших друзей'
  const asks = asked('Оформить', 'Первый букет за 490 ₽')
  expect(await conditionsBeside(job, asks, '')).toEqual({ lines: [weekly], unread: '' })
  expect(vi.mocked(newSession).mock.calls.map(([url]) => url)).toEqual([terms])
})

/**
 * Makes a new job at each call. With a shared one, what was read of the terms in the first half of
 * a test would still be known in the second.
 */
const unlisted = () => {
  const one = jobAt(
    control('შეკვეთა', '', { y: 400 }),
    control('−', '', { y: 400 }),
    control('პირობები', away, { y: 420 }),
    control('როგორ მუშაობს', '', { y: 440 }),
  )
  one.run.seen!.page.text = 'პირველი თაიგული 9 ₾\nგაზაფხულის ყვავილები თქვენთვის და თქვენი მეგობრებისთვის'
  return one
}
const bouquet = asked('შეკვეთა', 'პირველი თაიგული 9 ₾')

// First the address opened for the terms comes back as the home page, so they count as unread and
// are named. Then they open and hold no price, which leaves nothing to tell.
test('terms that only members see are named in such a language as well, and nothing is that says no price', async () => {
  saysAt({}, 'https://film.example/')
  expect(await conditionsBeside(unlisted(), bouquet, '')).toEqual({ lines: [], unread: 'პირობები' })
  saysAt({ [away]: 'ყვავილები ყოველდღე' })
  expect(await conditionsBeside(unlisted(), bouquet, '')).toEqual({ lines: [], unread: '' })
})

// The numbers are the questions asked after `alsoAgreedTo` and then after `conditionsBeside`.
// Normally one question carries both lists, and its answer serves both. Mixed up, `alsoAgreedTo`
// has needed two, and `conditionsBeside` asks a third for its own list.
test.each([
  ['together with what else the page says', false, [1, 1]],
  ['by itself, once the model has mixed up both', true, [2, 3]],
])('in such a language, what leads to terms is asked %s', async (_, isMixedUp, calls) => {
  let asked = 0
  offer({
    async askAfterTalk(_: unknown, question: string) {
      asked += 1
      // Each list gets its own line of the answer. The mixed-up answer is a single line for two
      // lists, and it is given just while both are in one question, so asking for one list alone
      // works again.
      const lists = question.split(secondToo)
      const telling = (list: string) => list.match(/^\d+(?=: (?:With this you|Terms|პირობები))/gm)?.join(', ')
      return isMixedUp && lists[1] ? '3, 4' : lists.map(telling).join('\n')
    },
  })
  saysAt({}, 'https://film.example/')
  const job = unlisted()
  // Has to run first and on the same job, because it leaves the answer about the terms that
  // `conditionsBeside` then uses.
  await alsoAgreedTo(job, bouquet, '', false, [], termsToRead(job, bouquet))
  const first = asked
  expect((await conditionsBeside(job, bouquet, '')).unread).toBe('პირობები')
  expect([first, asked]).toEqual(calls)
})

test('they are read as nobody, once for each task, and named where that fails, until they answer', async () => {
  const job = jobAt(control('Terms of use', 'https://film.example/far', { y: 900 }), control('Conditions', away))
  const trial = asked('Start free trial')
  // Two rounds on one job, yet a single session is expected below: the second takes the lines from
  // what the task remembers. The link at 900 is not opened, as a nearer one has told the price.
  for (const _ of [1, 2]) expect((await conditionsBeside(job, trial, '')).lines).toEqual([later])
  expect(vi.mocked(newSession).mock.calls.map(([url, who]) => [url, who])).toEqual([
    [away, expect.stringMatching(/:nobody$/)],
  ])
  const other = jobAt(control('Conditions', away))
  // The default makes a new job for each call, so an earlier failure can't be what a later one
  // finds. `other` is passed in where the same job is needed twice.
  const fails = async (at = jobAt(control('Conditions', away))) =>
    expect(await conditionsBeside(at, trial, '')).toEqual({ lines: [], unread: 'Conditions' })
  const walls = { password: true, login: true, captcha: false, payment: false }
  vi.mocked(lvAct).mockResolvedValue({ snapshot: pageOf('Sign in to read this', { walls }) } as never)
  await fails()
  saysAt({}, 'https://film.example/')
  await fails()
  vi.mocked(newSession).mockRejectedValueOnce(new Error('no way there'))
  await fails(other)
  saysAt({})
  // The same job whose session failed a moment ago now gets its lines, so a failure must not be
  // remembered as an answer.
  expect((await conditionsBeside(other, trial, '')).lines).toEqual([later])
})

// Reading goes on past “Be kind to others.” to the next link. If none has a price, `unpriced`
// carries the name of the first link, but just for a trial whose price the user hasn't been told.
// For the mug, for the news and for a trial with “39 € a month” it is left out.
test('of several links each is read up to the first price, and where a trial has it behind none of them, the question says so', async () => {
  const rules = 'https://film.example/terms'
  const job = () => jobAt(control('Terms of Use', rules), control('Conditions of your plan', away, { y: 9 }))
  const trial = asked('Activate', 'Your first month is a present.')
  saysAt({ [rules]: 'Be kind to others.', [away]: later })
  expect(await conditionsBeside(job(), trial, '')).toEqual({ lines: [later], unread: '' })
  saysAt({ [rules]: 'Be kind to others.', [away]: 'Film Club' })
  expect(await conditionsBeside(job(), trial, '')).toEqual({ lines: [], unread: '', unpriced: 'Terms of Use' })
  const told = asked('Start free trial', 'Free for 7 days, then 39 € a month')
  for (const one of [told, asked('Buy now', 'Mug 12 €'), asked('Subscribe', 'News of the zoo')])
    expect(await conditionsBeside(job(), one, '')).toEqual({ lines: [], unread: '' })
  // The first link already has a price here. For the trial the second is read all the same, since
  // 2 € for a screen needn't be the price of the plan. For the cup one session is enough.
  const screens = 'Each further screen costs 2 € a month.'
  saysAt({ [rules]: screens })
  expect((await conditionsBeside(job(), trial, '')).lines).toEqual([screens, later])
  vi.mocked(newSession).mockClear()
  expect((await conditionsBeside(job(), asked('Buy now', 'Cup 12 €'), '')).lines).toEqual([screens])
  expect(newSession).toHaveBeenCalledOnce()
})

// At 4000 the link is far from the press and is still read, because a trial without a price needs
// one. It isn't opened once the question has “39 € a month”, nor is “Learn more” read for a mug.
test('of a trial the price is read behind “Learn more” or “Pricing” as well, and behind no link to another site', async () => {
  const plus = 'https://film.example/plus'
  const trial = asked('Start free trial')
  const names = ['Learn more', 'Pricing', 'Mehr erfahren', 'En savoir plus', 'Más información', 'Scopri di più']
  for (const name of names)
    expect((await conditionsBeside(jobAt(control(name, plus, { y: 4000 })), trial, '')).lines).toEqual([later])
  const none = { lines: [], unread: '' }
  const maker = jobAt(control('Learn more', 'https://maker.example/'))
  expect(await conditionsBeside(maker, trial, '')).toEqual(none)
  // Forgets the sessions counted so far and keeps their behaviour, so the check below is about the
  // trial with a known price alone.
  vi.mocked(newSession).mockClear()
  const told = asked('Start free trial', 'Free for 7 days, then 39 € a month')
  expect(await conditionsBeside(jobAt(control('Pricing', plus)), told, '')).toEqual(none)
  expect(newSession).not.toHaveBeenCalled()
  expect(await conditionsBeside(jobAt(control('Learn more', plus)), asked('Buy now', 'Mug 12 €'), '')).toEqual(none)
})

// Numbers alone are no price: “3 December” and “7 days” don't count. A price in the label does, as
// in “Buy now 12 €”, and so does “£: 20”, where the sign stands apart from the number. Tables,
// news and messages may go without one.
test('who orders something hears that it has no price, unless it costs nothing as a rule', () => {
  const date = 'Your last order was on 3 December.'
  const without = [
    asked('Order again', date, 'Free delivery'),
    asked('Nochmal bestellen', date),
    asked('Buy now', 'Mug'),
    asked('Start free trial', 'Free for 7 days'),
  ]
  const others = [
    asked('Start free trial', 'Free for 7 days, then 39 € a month'),
    ...[asked('Order again', '12 pizzas, 168 €'), asked('Buy now 12 €', 'Mug'), asked('Buy now', 'Poster · free')],
    ...[asked('Book', 'Table for two'), asked('Subscribe', 'News of the zoo'), asked('Send', 'Hello')],
    asked('Pay now', 'Amount in £: 20'),
  ]
  expect([without.filter(isPriceless), others.filter(isPriceless)]).toEqual([without, []])
})

// The session never opens, and the stop comes while it is awaited. `conditionsBeside` has to
// return by the stop itself, or the test would hang, and the second link must stay closed.
test('once the user has stopped, no further page is opened for that', async () => {
  const job = jobAt(control('Terms', 'https://film.example/terms'), control('Conditions', away))
  vi.mocked(newSession).mockImplementation(async () => {
    job.run.stop.abort()
    return new Promise(() => undefined)
  })
  await conditionsBeside(job, asked('Buy now'), '')
  expect(newSession).toHaveBeenCalledOnce()
})

// Half of what is left matters to somebody who cancels a plan and not to the buyer of a mug. The
// 30 clubs run from 5 € to 34 € a month, and all of them have to come back, so a long list may not
// be cut.
test('of a contract it counts, too, what it costs to leave it, and of a long list of prices the last one', async () => {
  const leaving = 'Whoever leaves early is charged 50 % of what is left.'
  const clubs = Array.from({ length: 30 }, (_, at) => `Club ${at}: ${at + 5} € a month`)
  const read = async (text: string, press: Asked) => {
    saysAt({ [away]: text })
    return (await conditionsBeside(jobAt(control('Conditions', away)), press, '')).lines
  }
  expect(await read(`You can leave at any time.\n${leaving}`, asked('Cancel my photo plan'))).toEqual([leaving])
  expect(await read(leaving, asked('Buy now', 'Mug 12 €'))).toEqual([])
  expect(await read(clubs.join('\n'), asked('Start free trial'))).toEqual(clubs)
})

// A number of days beside “free” isn't enough: “30 days free returns” is about returns, and “2
// days free delivery” about delivery. The failing lines are compared with an empty list, so that a
// failure names them.
test('what is free for a time is a trial, and no table that is free next week', () => {
  const isTrial = (line: string) => says.trials.test(plain(line))
  const trials = [
    'Get me the free month',
    'Free for 7 days',
    'Your first month is a present',
    '30 Tage kostenlos',
    'Start free trial',
  ]
  const others = ['1. Monat gratis', 'Primer mes gratis', '7 jours gratuits', 'Primo mese gratis', '7 dias grátis']
  expect([...trials, ...others].filter((line) => !isTrial(line))).toEqual([])
  const none = [
    'Book a free table next week',
    'Which days are free this month?',
    'Free returns within 30 days',
    'Book a free trial lesson',
    '30 days free returns',
    '2 days free delivery',
    'Envío en 2 días gratis',
    '免费配送',
  ]
  expect(none.filter(isTrial)).toEqual([])
})

// Of these the last two remain, 39 € a month and two years of contract. A fee paid once, a
// delivery price, 14 days to send something back and 24 months of warranty all have a number, but
// none is a cost that comes again.
test('only what costs something again and again is of interest there, with its term', () => {
  const said = [
    ...[
      'A reminder costs 5 €.',
      'We deliver for 4.90 €, from 40 € on for nothing.',
      'You can send it back for 14 days.',
    ],
    ...['Es gelten 24 Monate Gewährleistung.', 'Unsere Läden sind sonntags zu.', 'Montags auch.'],
    ...['Danach kostet es 39 € im Monat.', 'Der Vertrag läuft zwei Jahre.'],
  ]
  expect(onPriceAndTerm(said)).toEqual(said.slice(-2))
  for (const line of [
    'Luego 9,99 € al mes.',
    'Puis 9,99 € par mois.',
    '59,99 € par an',
    'Poi 9,99 € al mese.',
    'Depois, 9,99 € por mês.',
    '之后每月39元',
    'From the 8th day on: 39 €/mo',
    'It renews every 30 days at 39 €.',
    '39 € mtl.',
  ])
    expect(onPriceAndTerm([line])).toEqual([line])
  // A table often gives each cell a line of its own, so neither “39 €” nor “monthly” says enough
  // alone. The six neighbours are joined to one line, without the title before and the imprint
  // after them. In the next check a price and a term stand close as well, but belong to delivery
  // and warranty.
  const list = ['From the 8th day', '39 €', 'Is paid', 'monthly', 'Runs for at least', '12 months']
  expect(onPriceAndTerm(['Film Club', ...list, 'Imprint'])).toEqual([list.join(' · ')])
  expect(onPriceAndTerm(['Delivery', '4.90 €', 'Warranty', '24 months'])).toEqual([])
})

// Likeness of the words isn't enough: “Roma Termini” is a station, “Termine” are appointments, and
// “Condition: new” is the state of a thing. “Preisdetails” is known, while “Details” alone says
// too little.
test('in each language of the app a control that leads to conditions is known by its name', () => {
  const names = ['Terms & Conditions', 'T&Cs', 'AGB', 'Teilnahmebedingungen', 'Términos de uso', 'Condiciones', 'CGV']
  const others = [
    'Conditions générales',
    'Termini e condizioni',
    'Termos de uso',
    'Condições',
    '服务条款',
    'Preisdetails',
  ]
  const none = [
    'Condition: new',
    'Roma Termini',
    'Termine',
    'Weather conditions',
    'Privacy',
    'Long-term parking',
    'Details',
  ]
  const isKnown = (name: string) => wants.toReadTerms.test(plain(name))
  expect([...names, ...others].filter((name) => !isKnown(name))).toEqual([])
  expect(none.filter(isKnown)).toEqual([])
})
