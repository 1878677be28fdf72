/*
 * Feeds hand-made jobs, page texts and clues to the code that finds what a yes would also bind
 * somebody to, and checks which lines come back. The model is played by an `askAfterTalk` handed
 * to `offer`: it picks line numbers out of the question by a pattern, so a line can only be told
 * if it was put into a question. Many tests therefore look at the questions heard as well as at
 * the result, as a line that was told before or stands for something else must not even be asked
 * about. `cartOn` needs no model and is called directly.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { alsoAgreedTo, cartOn, isOnlyPart, otherKindIn } from '#browser/run/also-agreed'
import { begunBy, boundBy } from '#browser/run/bound-by-signing-in'
import { noteShown } from '#browser/run/notebook'
import type { Job } from '#browser/run/one-run'
import { silentAmong } from '#browser/run/silent-lines'
import { offer } from '#core/late'
import { withFewTicked } from '#rules/pages/set-choices'
import type { Asked, PageElement } from '#rules/wire/live-view-routes'

/**
 * Most tests spread this and change only `label` or `lines`. Since “Photo 1” is its one shown
 * line, whatever a clue says of “Photo 1” counts as told already.
 */
const asked: Asked = { way: 'press', label: 'Like', does: 'acts', to: 'a.example', from: '', lines: ['Photo 1'] }

/**
 * Each call makes fresh objects, so lines kept in `readForYes` for one job are unknown to the
 * next. A test about what was read before has to go on with the same job.
 */
function jobAt(text: string, elements: Partial<PageElement>[] = []): Job {
  const page = { url: 'https://a.example/', text, elements }
  // The cast hides from the type check that most fields are absent. A test whose path reads more,
  // such as `pressedOn` or `setBefore`, has to set it on `run` itself.
  return { chat: { messages: [] }, task: {}, run: { stop: new AbortController(), seen: { page } } } as unknown as Job
}

/** Answers with the lines that speak of a club. */
function listen(): string[] {
  const heard: string[] = []
  offer({
    async askAfterTalk(_: unknown, question: string) {
      heard.push(question)
      // The lookahead keeps the number alone, so the answer has the form “3, 17” that the
      // questions ask for. “club” is matched in lower case, and it also stands in `own.tells` but
      // not in `own.isSilent`. Without a match the answer is empty.
      return (question.match(/^\d+(?=: .*(?:club|Protection|Whoever looks))/gm) ?? []).join(', ')
    },
  })
  // The array itself is handed back, so questions asked later show up in it too.
  return heard
}

test('who agrees to something reads what else belongs to it, however far down that stands, or only ticked', async () => {
  listen()
  // 10, 9 and 7 share no factor, so the three letters repeat only after 630 lines. That leaves 630
  // different lines of 20 letters, 12,600 in all, before the one that matters.
  const sea = Array.from(
    { length: 900 },
    (_, n) => `The ${'abcdefghij'[n % 10]}${'klmnopqrs'[n % 9]}${'tuvwxyz'[n % 7]} sea is calm.`,
  )
  // The second box has the same text but no value, so a single “☑ Protection” has to come back for
  // the two.
  const box = { type: 'checkbox', value: 'checked', text: 'Protection' }
  const job = jobAt([...sea, 'You join the wine club as well.'].join('\n'), [box, { ...box, value: '' }])
  expect(await alsoAgreedTo(job, asked)).toEqual(['You join the wine club as well.', '☑ Protection'])
})

test('what goes along and stands nowhere is read as well, and nothing that is a key or was told', async () => {
  const heard = listen()
  // Of what follows “Sent:”, the photo falls away since its name and value are both in “Photo 1”,
  // and the key since “…” is no value. The address, “to” and “page” remain to be asked about.
  const clue = 'The page says: Photo 1\nSent: POST a.example/likes\nphoto: Photo 1\nkey: …\nto: the whole club\npage: 3'
  expect(await alsoAgreedTo(jobAt('Photo 1'), asked, clue)).toEqual(['to: the whole club'])
  expect(heard[0]).toMatch(/: to: the whole club\n(?:.*\n)?\d: page: 3\n/)
  expect(heard[0]).not.toMatch(/: photo: |: key: /)
})

// Lines that differ only in numbers count as one replacing the other, unless the price doesn't go
// along with the number beside it. For the nights 160 × 3 equals 240 × 2, so the line is dropped;
// for the months 45 × 1 is not 5 × 2, so it is read. “Deposit” has another wording and thus
// replaces nothing.
test.each([
  ['Total 1000 yen', 'Total 500 yen', false],
  ['Total 1000 yen', 'Deposit 500 yen', true],
  ['3 nights · 240 €', '2 nights · 160 €', false],
  ['Month 1: 5 €', 'Month 2: 45 €', true],
  ['1. Rate 45 €', '12. Rate 45 €', true],
])('beside “%s”, “%s” is read as well, unless that has only taken its place: %s', async (now, other, isRead) => {
  const heard = listen()
  const clue = `The page says: ${now}\nThe page says: ${other}`
  // Only the line of now stands in the page's text. If the other stood there too, it would be read
  // even with the same wording, because a line still on the page has not been replaced.
  await alsoAgreedTo(jobAt(`${now}\nTwo bags`), { ...asked, lines: [now] }, clue)
  expect(heard[0]?.includes(`: ${other}\n`)).toBe(isRead)
})

test.each([
  ['Cancel subscription', false],
  ['Subscribe', true],
])('before “%s”, a filled button beside the one that was pressed is read as set: %s', async (label, isRead) => {
  const heard = listen()
  const job = jobAt('Are you sure?')
  // The two must be neighbours: an offer is recognised by being filled, not pressed, and next to a
  // button that looks “left” and was pressed.
  const elements = [
    { text: 'Stay for 5 €', looks: 'set' },
    { text: 'Leave', looks: 'left' },
  ]
  const before = { url: 'https://a.example/', text: 'Stay for 5 € Leave', elements }
  // `setBefore` is what brings “◉ Stay for 5 €” among the lines, while `pressedOn` and `performed`
  // are what can take it out again. That happens only if the label is one that ends something, so
  // “Subscribe” keeps it.
  Object.assign(job.run, {
    ...{ pressedOn: new Map([[1, before]]), performed: [{ kind: 'click', text: 'Leave' }] },
    setBefore: ['◉ Stay for 5 €'],
  })
  await alsoAgreedTo(job, { ...asked, label })
  expect(heard.join().includes('◉ Stay')).toBe(isRead)
})

// A colour is told only where more than two things in brackets have one: two other days and Friday
// make three, Friday alone is one. “Buy” names a deed, so its colour tells nothing about the
// choice.
test.each([
  ['Friday', '[Wednesday {green}] [Thursday {green}]', ['Friday: red']],
  ['Friday', '', []],
  ['Buy', '[Wednesday {green}] [Thursday {green}]', []],
])('who reads what “%s” does beside “%s” hears of its looks: %j', async (label, others, told) => {
  const heard = listen()
  const clue = `{look of HERE: red; of others there: green}\nThe page says: ${others} [${label} {red, HERE}]`
  // The line about lunch gives each case something to ask, so that there is a first question to
  // look into even where no colour is told.
  await alsoAgreedTo(jobAt('Red: no lunch'), { ...asked, label }, clue)
  expect(heard[0]!.match(/(?<=^\d: )\w+: red$/gm) ?? []).toEqual(told)
})

// A sent line is told if its name and value stand in one shown part. For the rest, equal values
// are counted: “party: 2” alone is covered by “Guests: 2”, but with “bottles: 2” there are two
// such lines for one part, so both are read. In the first case “guests” has used up that part, and
// nothing is left to cover the bottles.
test.each([
  [['Guests: 2'], 'guests: 2\nbottles: 2', ['bottles: 2']],
  [['Guests: 2'], 'party: 2', []],
  [['Guests: 2'], 'party: 2\nbottles: 2', ['party: 2', 'bottles: 2']],
  [['Guests: 2', 'Bottles: 60 £ each'], 'guests: 2\nbottles: 2', ['bottles: 2']],
  [['Guests: 2', 'Nights: 2'], 'people: 2\nnights: 2', []],
  [['Name: Ann Lee'], 'person: Ann Lee', []],
  [['Name: Ann Lee'], 'name: Ann Lee\npays_for: Ann Lee', ['pays_for: Ann Lee']],
])('where %j was told, %j has more to read', async (lines, sent, more) => {
  const heard = listen()
  await alsoAgreedTo(jobAt(''), { ...asked, lines }, `Sent: POST a.example/tables\n${sent}`)
  expect(heard.flatMap((question) => question.match(/(?<=^\d: )\w+: (?:2|Ann Lee)$/gm) ?? [])).toEqual(more)
})

test('what a page adds after a yes needs no second one, unless a model finds that it is more', async () => {
  const heard = listen()
  const adds = (line: string) => isOnlyPart(jobAt(''), asked, `Sent: PATCH a.example/likes/7\n${line}`)
  // The photo was told, yet one question is heard, because the address is put to the model even
  // when nothing else is left.
  expect([await adds('photo: Photo 1'), heard.length]).toEqual([true, 1])
  expect([await adds('state: done'), await adds('joins: sailing club')]).toEqual([true, false])
  // The same may be told to another address.
  expect(await isOnlyPart(jobAt(''), asked, 'Sent: POST club.example/members\nphoto: Photo 1')).toBe(false)
  // Of a GET the address itself is among the lines to be read, so its last word decides here.
  expect(await isOnlyPart(jobAt(''), asked, 'Sent: GET a.example/likes/7/stato')).toBe(true)
  expect(await isOnlyPart(jobAt(''), asked, 'Sent: GET a.example/likes/7/club')).toBe(false)
})

test('who has ordered skis for one is asked again where their site hears of two heads', async () => {
  offer({
    // Heads are named only if the question speaks of an order. The same clue thus gives two
    // answers, and the difference shows that the wording for orders got into the question.
    async askAfterTalk(_: unknown, question: string) {
      const isOrder = question.includes('something else than they have ordered')
      return (question.match(isOrder ? /^\d+(?=: .*(?:club|heads))/gm : /^\d+(?=: .*club)/gm) ?? []).join(', ')
    },
  })
  const goals = [{ desc: 'Book', state: 'pending' as const, changes: true as const }]
  // The goal that changes something makes this task count as an order. The job beside it has an
  // empty task and hears the plain question.
  const order = { ...jobAt(''), task: { instruction: 'Book the skis for me alone', goals } }
  const clue = 'Sent: POST a.example/skis\nheads: 2'
  expect([await isOnlyPart(order, asked, clue), await isOnlyPart(jobAt(''), asked, clue)]).toEqual([false, true])
})

test('the next dish of a basket is read, since a menu has the soup for each week in the same row', async () => {
  const heard = listen()
  const told = { ...asked, lines: ['Soup £6 · Weekly soup £6'] }
  // “dish” isn't a name in what was told, so its value would have to equal a whole part, “Soup £6”
  // or “Weekly soup £6”. “Weekly soup” is merely contained in one, which isn't enough.
  const clue = (dish: string) => `Sent: POST a.example/lines\ndish: ${dish}`
  const job = jobAt('')
  await alsoAgreedTo(job, told, clue('Soup'))
  const before = heard.length
  await isOnlyPart(job, told, clue('Weekly soup'))
  expect(heard.length).toBe(before + 1)
})

test('what says no more than an address beside an order is no part of it unless somebody has read that', async () => {
  // A clue that is no GET and has only “…” for values is mute. With the empty answer below, which
  // counts as none, its address is in doubt and the result is false.
  const says = (path: string) => isOnlyPart(jobAt(''), asked, `Sent: POST a.example${path}\nt: …`)
  offer({ askAfterTalk: async () => '' })
  expect(await says('/alive')).toBe(false)
  const fetched = (sent: string, task = {}) =>
    isOnlyPart({ ...jobAt(''), task } as Job, asked, `Sent: GET a.example/${sent}`)
  // With a deed of the same label already sent, what is fetched beside it is in doubt when no
  // model answers. Without that, as in the last case with “photo: seven”, it passes.
  const hasLeft = { sent: [{ label: 'Like', weight: 'deed' }] }
  expect(await fetched('t.gif\nclub: gold', hasLeft)).toBe(false)
  const news = 'Sent: GET a.example/chat/news\nafter: 4'
  // `hasBegun` overrides all doubt: what the page had begun to tell before the yes is let through
  // even with no answer.
  const goesOn = (hasBegun: boolean) => isOnlyPart({ ...jobAt(''), task: hasLeft } as Job, asked, news, hasBegun)
  expect([await goesOn(true), await goesOn(false)]).toEqual([true, false])
  expect([await fetched('club/join', hasLeft), await fetched('likes\nphoto: seven')]).toEqual([false, true])
  listen()
  expect([await says('/alive'), await says('/club')]).toEqual([true, false])
})

test('of many ticked names a model reads those that the question leaves out', async () => {
  listen()
  // 8 and 5 share no factor, so the 40 names all differ and none is lost as a duplicate.
  const names = Array.from({ length: 40 }, (_, at) => `Anna ${'KLMNOPQR'[at % 8]}ovak-${'ABCDE'[at % 5]}ell`)
  const ticked = [...names, 'Sailingclub'].map((text) => ({ type: 'checkbox', value: 'checked', text }))
  // The shortened list is what the user is shown, while the page still has each box. The club
  // comes last, where the shortening leaves it out.
  const lines = withFewTicked(ticked.map(({ text }) => `☑ ${text}`))
  expect(await alsoAgreedTo(jobAt('', ticked), { ...asked, lines })).toEqual(['☑ Sailingclub'])
})

test('of a form no row is told twice, and what isn’t ticked there is read as such', async () => {
  const heard = listen()
  const news = { type: 'checkbox', value: 'unchecked', text: 'Send me the news of the club' }
  const job = jobAt(`Email ${news.text} Like`, [{ text: 'Email', value: 'ann@a.example' }, news, { text: 'Like' }])
  // Every field's name and value is among the shown lines, so once these are taken out of the row,
  // no letter remains and nothing is asked.
  expect(await alsoAgreedTo(job, { ...asked, lines: ['Email: ann@a.example', news.text] })).toEqual([])
  await alsoAgreedTo(job, asked)
  // Exactly one question for two calls: the first asked none, and the second, which was shown only
  // “Photo 1”, has the box in its row with ☐.
  expect(heard).toEqual([expect.stringContaining(`Email ☐ ${news.text} Like`)])
})

test('of a long page a quick model reads all before somebody goes in, and else they hear that there is more', async () => {
  // Together nearly 149,000 letters, so one question can't hold them. The line that matters is put
  // last and is found only if everything is read.
  const rules = Array.from({ length: 3000 }, (_, place) => `In the year ${place} the harbour was as quiet as ever.`)
  const { chat, run } = jobAt('')
  const heard = listen()
  const night = 'Who looks in is of the night club.'
  expect(await boundBy({ chat, run }, [...rules, night])).toEqual([night])
  expect(heard.length).toBeGreaterThan(8)
  // Each question heard moves the clock on by 20 seconds, so the time to read runs out before the
  // last line without any real waiting. It is put back when the test ends, even if an expectation
  // fails.
  const clock = vi.spyOn(Date, 'now').mockImplementation(() => heard.length * 20_000)
  onTestFinished(() => clock.mockRestore())
  expect(await boundBy({ chat, run }, [...rules, night])).toEqual(['It says more than I could read.'])
})

test('who agrees to eight things is told of eight, also where they stand in one long line', async () => {
  listen()
  const terms = Array.from({ length: 8 }, (_, place) => `With the tin number ${place} you join another club.`)
  // 54 letters nine times are 486, more than the 400 up to which a line is read whole. Each
  // sentence must then come back by itself, without the tea.
  const more = 'The tea is picked by hand in a garden above the lake. '.repeat(9)
  expect(await alsoAgreedTo(jobAt(terms.join('\n')), asked)).toEqual(terms)
  expect(await alsoAgreedTo(jobAt(`${more}${terms.join(' ')}`), asked)).toEqual(terms)
})

test('what an order means is read where the thing was chosen, too, however long the terms of the till are', async () => {
  listen()
  const word = (place: number) => `${'abcdefghij'[place % 10]}${'klmnopqrs'[place % 9]}${'tuvwxyz'[place % 7]}`
  // 600 lines of 45 letters are 27,000, beyond the 16,000 of one question. Pages before then still
  // get their least room of 3000, in which the soup fits.
  const terms = Array.from({ length: 600 }, (_, place) => `How a jar of ${word(place)} is packed, our lawyers know.`)
  const job = jobAt(terms.join('\n'))
  const soup = 'The first tin joins you to the soup club.'
  noteShown(job.task, undefined, { url: 'https://a.example/soup', text: soup, elements: [] })
  expect(await alsoAgreedTo(job, asked)).toEqual([soup])
})

test('the price below its name on the page before is read with that name', async () => {
  const heard = listen()
  const job = jobAt('Month 1\n5 €')
  const months = { url: 'https://a.example/months', text: 'Month 1\n5 €\nMonth 2\n45 €', elements: [] }
  noteShown(job.task, undefined, months)
  // Both are needed: the noted page gives the lines, and the page that was pressed on tells which
  // price stands below which name.
  job.run.pressedOn = new Map([[1, { ...job.run.seen!.page, ...months }]])
  await alsoAgreedTo(job, asked)
  expect(heard[0]).toMatch(/: Month 2 45 €\n/)
})

test('what each order brings along is told however much one has read since', async () => {
  listen()
  const job = jobAt('Dr Vale')
  const news = 'Each visit that is booked here renews the club card.'
  noteShown(job.task, undefined, { url: 'https://a.example/news', text: news, elements: [] })
  // These come to more than 31,000 letters, about twice the room for pages before. Lines are
  // dropped once that is used up, so the news has to stand ahead of them.
  const doctors = Array.from({ length: 300 }, (_, n) => `Dr ${n} ${'speaks with young and old people '.repeat(3)}`)
  await silentAmong(job, [`The page before: ${news}`], new Map([[news, 'https://a.example/news']]))
  noteShown(job.task, undefined, { url: 'https://a.example/doctors', text: doctors.join('\n'), elements: [] })
  expect(await alsoAgreedTo(job, asked)).toEqual([news])
})

test('after a yes to all of a kind only what the page has never said is read, so nobody waits for what they know', async () => {
  const heard = listen()
  const job = jobAt(
    'You can like any photo here.\nIt was seen by 5 people so far.\nEach like takes 0 points of your club.',
  )
  await alsoAgreedTo(job, asked)
  // Only the page is exchanged, so the job keeps what it has read. “6 people” counts as the line
  // with 5, and “Liked” is no sentence, so no second question is asked. Below, 50 points instead
  // of 0 do count as new.
  Object.assign(job.run.seen!, jobAt('You can like any photo here.\nIt was seen by 6 people so far.\nLiked').run.seen)
  expect([await alsoAgreedTo(job, asked, '', true), heard.length]).toEqual([[], 1])
  for (const line of ['From now on each like joins a club.', 'Each like takes 50 points of your club.']) {
    Object.assign(job.run.seen!, jobAt(line).run.seen)
    expect(await alsoAgreedTo(job, asked, '', true)).toEqual([line])
  }
})

test('who reads a post, and as whom it is written, is told where only a picture says so', async () => {
  listen()
  const [globe, own] = ['Seen by the whole club', 'You write for the club']
  const buttons = [globe, own, 'Post'].map((text) => ({ tag: 'button', text }))
  // “Post” stands in the page's text, and a link is never taken as a picture, so “All clubs” isn't
  // told although the model would have named it.
  const job = jobAt('What is new?\nPost', [...buttons, { tag: 'a', text: 'All clubs' }])
  expect(await alsoAgreedTo(job, { ...asked, label: 'Post', lines: ['What is new?: I am ill'] })).toEqual([globe, own])
})

test('a yes to “all like these” is none to another kind of thing, and a model only reads what isn’t the same of somebody else', async () => {
  const heard = listen()
  const job = jobAt('')
  const other = async (line: string) => otherKindIn(job, { ...asked, lines: [line, 'Your club'] })
  expect(await other('Emma Novak wants to be your friend')).toEqual([])
  // Two rows are needed, since the pattern is what they have in common: “wants to be your friend”,
  // with two words of each row's own. With a single row no line would match, and each would go to
  // the model.
  job.agreedRows = ['Emma Novak', 'Joe Miller'].map((name) => ({
    ...asked,
    lines: [`${name} wants to be your friend`, 'Your club'],
  }))
  expect([await other('Lea Huber wants to be your friend'), heard]).toEqual([[], []])
  const family = 'Ben Lang adds you to his club: you pay what its members buy'
  const short = 'Ben Lang joins your club'
  // “Ben wants your friend to be older” has all five common words and two of its own, so it passes
  // unasked: the order of words doesn't count. The other two lack “wants” and are read.
  expect([await other(family), await other(short), await other('Ben wants your friend to be older')]).toEqual([
    [family],
    [short],
    [],
  ])
  offer({ askAfterTalk: async () => '' })
  expect(await other('Ben Lang wants to be your boss')).toEqual(['Ben Lang wants to be your boss'])
})

// The name may come from the text, the label or the last part of the link, and must be of at most
// three words and end in a number that isn't zero. What adds to the cart, a label that doesn't
// buy, and a page that is itself the till all give nothing.
test.each<[shown: Partial<PageElement>, label: string, path: string, told: string[]]>([
  [{ text: 'Cart (1)' }, 'Buy now', 'tea', ['Cart (1)']],
  [{ text: '2', href: 'https://a.example/cart?from=top' }, 'Buy now', 'tea', ['cart: 2']],
  [{ text: '12,50 €', ariaLabel: 'Warenkorb' }, 'Jetzt kaufen', 'tee', ['Warenkorb: 12,50 €']],
  [{ text: 'Open cart', count: '1' }, 'Buy now', 'tea', ['Open cart: 1']],
  [{ text: 'Open cart', count: '0' }, 'Buy now', 'tea', []],
  [{ text: 'Cart (0)' }, 'Buy now', 'tea', []],
  [{ text: 'Add to cart – $19.99' }, 'Buy now', 'tea', []],
  [{ text: 'Picnic basket for 2 people' }, 'Buy now', 'tea', []],
  [{ text: 'Cart (1)' }, 'Send message', 'tea', []],
  [{ text: 'Cart (1)' }, 'Place order', 'checkout/review', []],
])('of a cart that holds something already, %j, whoever presses “%s” at /%s is told %j', (shown, label, path, told) => {
  const { page } = jobAt('', [{ href: '', ...shown }]).run.seen!
  expect(cartOn({ ...page, url: `https://a.example/${path}` }, label)).toEqual(told)
})

test('who goes in hears that others are told of their visit', async () => {
  const visits = 'Members see who has visited their page.'
  offer({
    async askAfterTalk(_: unknown, question: string) {
      // The visit is named only if the question asks about it, so the test also holds the wording
      // of that question. The one beginning “This stands” wants another form of answer.
      const told = question.includes('hears of their visit') ? /^\d+(?=: .*(?:club|visited))/gm : /^\d+(?=: .*club)/gm
      return question.startsWith('This stands') ? 'yes no' : (question.match(told) ?? []).join(', ')
    },
  })
  expect(await boundBy(jobAt(''), [visits])).toEqual([visits])
})

test('who is in hears what will hold for them unless they object', async () => {
  const tariff = 'Our new tariff L: 39 € a month. Unless you object within 14 days, it is agreed.'
  offer({
    async askAfterTalk(_: unknown, question: string) {
      // Objecting is looked for only if the question mentions it. The line about the 3 GB matches
      // neither pattern and has to stay out.
      const told = question.includes('unless they object') ? /^\d+(?=: .*(?:club|you object))/gm : /^\d+(?=: .*club)/gm
      return question.startsWith('This stands') ? 'yes no' : (question.match(told) ?? []).join(', ')
    },
  })
  expect(await begunBy(jobAt(''), ['You have 3 GB left.', tariff])).toEqual([tariff])
})
