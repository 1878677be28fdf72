/*
 * Plays short tasks page by page and checks what is remembered of them: which lines answer an
 * order, which sendings are told, and which quotes and figures of an answer the pages bear out.
 * The task and the run are shared state that the calls fill in. Most tests remember a page, add a
 * press to the run, note what it has sent and remember the next page, and the order matters, since
 * news is what the later page has beyond the earlier ones. A new run with the same task stands for
 * a reload.
 */
import { expect, test } from 'vitest'
import { lvAutoGate5 } from '#browser/task/autopilot'
import { lvSnapDigest5 } from '#browser/task/checklist'
import { controls, goalOf, pageOf, runOf, saying, taskOf } from '#browser/task/judging.fixture'
import { confirmationOn, doubtfulIn, passageOn, quotesOn } from '#browser/task/quotes'
import { enterTask, type PlannedStep } from '#browser/task/task-record'
import { addressAgain, lvRememberSnap21, noteSending } from '#browser/task/what-was-seen'
import { plansDeed, sentBy } from '#browser/task/what-was-sent'
import type { SentSending } from '#rules/wire/live-view-routes'
import { expectLittleWork } from '../../../tests/support/hostile'

/**
 * A finishing step that proves goal 1 with the given words. The quote is only a claim, which the
 * functions under test hold against the page.
 */
const done = (quote: string): PlannedStep => ({ action: 'done', proofs: [{ goal: 1, quote }] })
/**
 * One object is pushed into many runs, so tests that need another label spread it into a new one
 * instead of changing it.
 */
const press = { kind: 'click', text: 'Send', tag: 'button' } as const
/**
 * Status and `isTaken` are missing on purpose: each test adds them when it notes the sending. The
 * id 1 is also the key under which `run.answers` is read later.
 */
const sending = { id: 1, label: 'Send', to: 'shop.example', weight: 'deed', question: '?', says: '' } as const

/** A page, a press that sends something, and what the page shows then. */
function afterSending(before: string, after: string, more = {}) {
  const task = taskOf('order the lamp', [goalOf('Order it')])
  const run = runOf()
  // The page before the press has to be remembered first. Without it “Lamps” or “Home” would have
  // nothing to be compared with and would pass for an answer.
  lvRememberSnap21(task, pageOf(before), run)
  run.performed.push(press)
  // Noted between the two pages, so that what the second one shows can be put down to this
  // sending.
  noteSending(task, run, { ...sending, status: 200, isTaken: true })
  const page = pageOf(after, more)
  // This second look is what brings the lines into `shows` and `answers`; the tests read them only
  // after it.
  lvRememberSnap21(task, page, run)
  return { task, run, page }
}

// The last column is the whole line around the quote, or nothing where the quote proves nothing.
// “reserviert” alone is too little, though “Ihr Tisch ist reserviert” from the same line is
// enough. “Thank you” stood there before the press, and “Ihre Meldung” is quoted from a line that
// tells of a failure. The Chinese quote has no spaces and counts all the same.
test.each<[string, string, string, string]>([
  ['Order 815 placed', 'Lamps', 'Order 815 placed', 'Order 815 placed'],
  ['reserviert', 'Tisch', 'Danke! Ihr Tisch ist reserviert.', ''],
  ['Ihr Tisch ist reserviert', 'Tisch', 'Danke! Ihr Tisch ist reserviert.', 'Danke! Ihr Tisch ist reserviert.'],
  ['Ihre Meldung', 'Melder', 'Ihre Meldung konnte nicht gesendet werden: E-Mail fehlt.', ''],
  ['Thank you', 'Thank you\nLamps', 'Thank you\nLamps', ''],
  ['订单已提交', '红灯', '谢谢！订单已提交', '谢谢！订单已提交'],
])('“%s”, quoted after “%s”, bears out: %s', (quote, before, after, line) => {
  const { task, run, page } = afterSending(before, after)
  expect(confirmationOn(task, run, page, done(quote))).toBe(line)
})

// The goal is the same in all three rows, so a planned form alone doesn't make a deed. The
// question mark doesn't decide either, since the messages to be sent contain questions too.
test.each([
  ['When does my parcel come?', false],
  ['Send them a message: are you open on Sunday?', true],
  ['Schreib ihnen übers Kontaktformular: Habt ihr am Sonntag offen?', true],
])('who says “%s” wants a form to be sent: %s', (instruction, isWanted) => {
  const goal = { desc: 'Send the form', check: { type: 'submitted', pattern: 'Thank you' } } as const
  expect(plansDeed({ instruction, goals: [goal] })).toBe(isWanted)
})

// “Home” stood there before, “Visitors” has only gone from 1201 to 1202, and “Print” is the name
// of a button. Two lines are left as the answer.
test('what a site says to an order are the lines that have come since, and none of its controls', () => {
  const elements = controls('button Send', 'a Home')
  const { task, run } = afterSending(
    'Home\nOrder\nVisitors: 1201\nSend',
    'Home\nThank you, Ann.\nNumber 815\nVisitors: 1202\nPrint',
    {
      elements: [...elements, ...controls('button Print')],
    },
  )
  expect(task.sent![0]!.shows).toEqual(['Thank you, Ann.', 'Number 815'])
  // What comes after the next press is no answer to it any more.
  run.performed.push({ ...press, text: 'Home' })
  // The press above closes the answer: “Welcome back” belongs to the next one, and `shows` must
  // stay as it was.
  lvRememberSnap21(task, pageOf('Welcome back'), run)
  expect(task.sent![0]!.shows).toEqual(['Thank you, Ann.', 'Number 815'])
})

// A button's label may run into the text of its row. Where the whole old line “Message Send”
// stands in front of a new sentence, only the sentence is told. “Sender” merely begins with the
// same letters, “Send us a mail” is a sentence of its own, and “Off” would say nothing without its
// light, so these lines stay whole.
test.each([
  ['Message Send', 'Message Send Thank you, we answer tomorrow.', 'Thank you, we answer tomorrow.'],
  ['Message Send', 'Sender: Ann. We answer tomorrow.', 'Sender: Ann. We answer tomorrow.'],
  ['Send', 'Send us a mail to change it.', 'Send us a mail to change it.'],
  ['Hall light Send', 'Hall light Send Off', 'Hall light Send Off'],
])('where “%s” stood, “%s” says “%s”', (before, after, says) => {
  expect(afterSending(before, after, { elements: controls('button Send') }).task.sent![0]!.shows).toEqual([says])
})

/**
 * Sunday is offered here below “Other days” before anything is booked. Three rows of the next
 * table use this text to see whether Sunday still counts as news when it comes back.
 */
const days = 'Course\nSaturday, 5 June\nOther days\nSunday, 20 June\nOpen on Friday, 9:00'
// A line that stood on the page before can still be news, since “Sunday, 20 June” may be another
// day than the one that was ordered. Below its old heading “Other days” it is the same offer again
// and isn't read out. In the last row “17:00 Take” has kept its button and says nothing new, while
// “18:00” has lost it and is read.
test.each([
  ['another day', days, '/thanks', 'Booked\nSunday, 20 June\nSee you', ['Booked', 'Sunday, 20 June', 'See you']],
  [
    'another day on the same page',
    days,
    '/',
    'Booked\nSunday, 20 June\nSee you',
    ['Booked', 'Sunday, 20 June', 'See you'],
  ],
  [
    'another place',
    'Mill Farm\nOther farms\nLake Farm',
    '/',
    'Booked\nLake Farm\nSee you',
    ['Booked', 'Lake Farm', 'See you'],
  ],
  [
    'the heading of other days, and not of these,',
    days,
    '/thanks',
    'Booked\nOther days\nSunday, 20 June\nSee you',
    ['Booked', 'Other days', 'See you'],
  ],
  [
    'another day above the same foot',
    'Saturday, 5 June Take it\nIf it rains:\nSunday, 20 June\nMill Lane 5',
    '/',
    'Booked\nSunday, 20 June\nMill Lane 5',
    ['Booked', 'Sunday, 20 June'],
  ],
  [
    'a row below a new line',
    'Hours\n17:00 Take\n18:00 Take',
    '/',
    'Hours\nBooked\n17:00 Take\n18:00',
    ['Booked', '18:00'],
  ],
])('whoever reads what a site answers hears of %s only where that is news', (_, before, path, after, read) => {
  // The reader's lines are kept in the run under the id of the sending, apart from the `shows` of
  // the task.
  const { run, task } = afterSending(before, after, { url: new URL(path, pageOf('').url).href })
  expect(run.answers?.get(1)).toEqual(read)
  // Without a reader nobody knows whether it is another one.
  expect(task.sent![0]!.shows).toContain('Booked')
})

// Two pages are seen before the order, and both end in the same foot. “18:00 Send” still has its
// button, so it is an hour that can be had, not the one that was booked.
test.each([
  ['its foot', 'Booked\nOpen at 9:00\nMill Lane 5'],
  ['another hour that can still be had', 'Booked\n18:00 Send\nOpen at 9:00\nMill Lane 5'],
])('whoever reads what a site answers hears nothing of %s', (_, after) => {
  const task = taskOf('book the course', [goalOf('Book it')])
  const run = runOf()
  const elements = controls('button Send')
  const before = ['Welcome\nOpen at 9:00\nMill Lane 5', '17:00 Send\n18:00 Send\nOpen at 9:00\nMill Lane 5']
  // Each page gets its own address and a press after it. The second press is the one that the
  // sending below belongs to.
  for (const [at, text] of before.entries()) {
    lvRememberSnap21(task, pageOf(text, { url: `https://shop.example/${at}`, elements }), run)
    run.performed.push(press)
  }
  noteSending(task, run, { ...sending, status: 200, isTaken: true })
  lvRememberSnap21(task, pageOf(after, { elements }), run)
  expect(run.answers?.get(1)).toEqual(['Booked'])
})

// No press comes between the two later pages, so both answer the same sending. The page that is
// there now is read first, and the line that has gone follows it, because it names another day.
test('whoever reads what a site answers hears of another day that stood there for a moment, and of no “Please wait”', () => {
  const { run, task } = afterSending('Saturday, 9 January', 'Please wait\nSaturday is full: come on 17 January')
  lvRememberSnap21(task, pageOf('Thank you'), run)
  expect(run.answers?.get(1)).toEqual(['Thank you', 'Saturday is full: come on 17 January'])
})

// The line that matters stands behind 200 others, so a reader who got only the beginning would
// miss that Saturday was full.
test('whoever reads what a site answers hears the end of long thanks too', () => {
  // Each guest has a different character instead of a number, so that no line repeats another or
  // looks like a counter that has gone on.
  const liked = Array.from({ length: 200 }, (_, at) => `Guest ${String.fromCodePoint(0x4e00 + at)} liked the walk`)
  const { run } = afterSending('Saturday', ['Thank you', ...liked, 'Saturday was full: come on Sunday'].join('\n'))
  expect(run.answers?.get(1)?.at(-1)).toBe('Saturday was full: come on Sunday')
})

// The line with the clock is different on each page, so its next change says nothing. The booking
// line was seen with 814 just once before the order, and 815 is therefore a booking of its own.
test('a clock or a counter of the page says nothing to an order, but the number of a further one does', () => {
  const task = taskOf('book yoga', [goalOf('Book it')])
  const run = runOf()
  // `time` is the position in the list and `text` the clock. From position 2 on, the third page,
  // the earlier booking 814 is shown.
  for (const [time, text] of ['23:40:11', '23:40:12', '23:40:14'].entries()) {
    lvRememberSnap21(task, pageOf(`20 people are here, ${text}\n${time > 1 ? 'Booking 814 is yours' : 'Yoga'}`), run)
    run.performed.push(press)
  }
  noteSending(task, run, { ...sending, status: 200, isTaken: true })
  lvRememberSnap21(task, pageOf('22 people are here, 23:40:19\nBooking 815 is yours'), run)
  expect(sentBy(task)[0]!.shows).toEqual(['Booking 815 is yours'])
})

// The page behind the payment is heard only by the reader in `run.answers`, while `shows` keeps to
// “Paid”. “Candles” stood on the page before and is left out of both.
test('what the shop says below its bank is an answer to the payment', () => {
  const behind = [{ host: 'shop.example', text: 'Candles\nSorry, they are sold out.' }]
  const { task, run } = afterSending('Candles\nPay 18 €', 'Paid', { behind })
  expect(run.answers?.get(1)).toEqual(['Paid', 'Sorry, they are sold out.'])
  expect(task.sent![0]!.shows).toEqual(['Paid'])
})

// The window has four lines. Its heading names who asks and two lines are its buttons, which
// leaves the question itself.
test('of a window of the browser a site has said only the question', () => {
  const elements = controls('button Cancel', 'button OK')
  // These fields make the page a window of the browser: the heading and both controls are given,
  // so that their lines can be told from the question.
  const asks = { headings: ['shop.example asks'], elements, isQuestion: true as const }
  const { task } = afterSending('Lamps', 'shop.example asks\nSend it today?\nCancel\nOK', asks)
  expect(task.sent![0]!.shows).toEqual(['Send it today?'])
})

// The headline has another end on each of the four pages, as if caught while typing. “your wheel”
// was not seen before, yet it is only the next end of the same line and no answer.
test('a headline that writes itself says nothing to an order', () => {
  const task = taskOf('book the repair', [goalOf('Book it')])
  const run = runOf()
  for (const end of ['our bi', 'our bike', 'our brakes', 'our cha']) {
    lvRememberSnap21(task, pageOf(`Workshop North mends y${end}\nSlot on Monday at 9\nBook`), run)
    run.performed.push(press)
  }
  noteSending(task, run, { ...sending, status: 200, isTaken: true })
  lvRememberSnap21(task, pageOf('Workshop North mends your wheel\nSee you on Monday, Ann!'), run)
  expect(sentBy(task)[0]!.shows).toEqual(['See you on Monday, Ann!'])
})

// The address of the renewal is the order itself, so opening it again would order again. The page
// before it is offered instead, until a harmless one such as the opening hours comes.
test('a page that is an order by itself isn’t opened again once it has gone', () => {
  const [loans, renew, hours] = ['loans', 'loans/7/renew', 'hours'].map((one) => ({
    url: `https://shop.example/${one}`,
  }))
  const [task, run] = [taskOf('Renew “Emma”', [goalOf('Renew it')]), runOf()]
  // Remembers the page first and asks for the address afterwards, so that each answer already
  // takes this page into account.
  const sees = (text: string, at = {}) => {
    lvRememberSnap21(task, pageOf(text, at), run)
    return addressAgain(task)
  }
  expect(sees('“Emma”, until 5 January', loans)).toBe(loans!.url)
  run.performed.push({ ...press, text: 'Renew' })
  // `isLink` says that a link has sent this, which ties the order to the address that comes next.
  noteSending(task, run, { ...sending, label: 'Renew', isLink: true, status: 200, isTaken: true })
  expect(sees('“Emma” is renewed', renew)).toBe(loans!.url)
  run.performed.push({ ...press, text: 'More' })
  // The two calls run from left to right, and the second builds on the first. The renewal page
  // stays barred even after the press on “More”, which has sent nothing.
  expect([sees('“Emma” is renewed until 12 January', renew), sees('Open at nine', hours)]).toEqual([
    loans!.url,
    hours!.url,
  ])
})

// A step of one doesn't make a counter: 2026 becomes 2027 and room 204 becomes 205, and both are
// news. So is a number that goes down, such as 1200 points that become 200.
test.each([
  ['Your visit: 12 January 2027', 'Your visit: 14 January 2027'],
  ['Good until 31 December 2026', 'Good until 31 December 2027'],
  ['Your room: 204, for 2 nights', 'Your room: 205, for 2 nights'],
  ['Account 4711: 1200 points', 'Account 4711: 200 points'],
  ['Balance: 1,250 kr', 'Balance: 1,225 kr'],
])('after “%s”, “%s” is news, and no counter', (before, after) => {
  const { task } = afterSending(before, after)
  expect(task.sent![0]!.shows).toEqual([after])
})

// Here one number goes up by one, with or without a separator, as from 48.218 to 48.219, while the
// telephone number or the house number beside it stays. The line is known already, and only the
// thanks are new.
test.each([
  ['Dorf 12, 071 555 40 40. Sie sind Besucher Nr. 48216.', 'Dorf 12, 071 555 40 40. Sie sind Besucher Nr. 48217.'],
  ['Am Klärwerk 2 · Sie sind Besucher Nr. 48.218', 'Am Klärwerk 2 · Sie sind Besucher Nr. 48.219'],
  ['Visats 7732 gånger. Ring Kjell, 070-174 06 11.', 'Visats 7733 gånger. Ring Kjell, 070-174 06 11.'],
])('after “%s” the same line has only counted on', (before, after) => {
  const { task } = afterSending(before, `Thank you\n${after}`)
  expect(task.sent![0]!.shows).toEqual(['Thank you'])
})

// The visitors go from 12907 to 12908 to 12909, one further on each page. The order number also
// rises by one, from 50817 to 50818, but it was seen only once before, and the reading changes to
// what was typed.
test('the next order has the next number, and a corrected one is close to the first: neither is a counter', () => {
  const [task, run] = [taskOf('order another, and correct the reading', [goalOf('Order it')]), runOf()]
  lvRememberSnap21(task, pageOf('Order 50817 is confirmed.\nVisitors: 12907'), run)
  run.performed.push({ ...press, text: 'Basket' })
  lvRememberSnap21(task, pageOf('Basket\nYour reading of 48213 is here.\nVisitors: 12908'), run)
  // The typed reading goes in before the press, so that the press is the last thing done when the
  // sending is noted.
  run.performed.push({ kind: 'type', text: '48231', tag: 'input' }, press)
  noteSending(task, run, { ...sending, status: 200, isTaken: true })
  // The same two lines build the page and are expected back, so the visitors are the only line
  // that may be missing.
  const news = ['Order 50818 is confirmed.', 'Your reading of 48231 is here.']
  lvRememberSnap21(task, pageOf([...news, 'Visitors: 12909'].join('\n')), run)
  expect(task.sent![0]!.shows).toEqual(news)
})

/** What a press has sent: by the label of the control, and whether anything speaks for a deed. */
type Went = [label: string, more?: Partial<SentSending>]
/** One that the user was asked about, and what the question has listed. */
const asked = (label: string, ...rows: string[]): Went[] => [[label, { question: ['Shall I?', ...rows].join('\n- ') }]]
/**
 * This and the two below are spread over `sending` last, so they replace its defaults: here as
 * something that was only shown, then with another host, then as turned down.
 */
const lookUp = { isShown: true } as const
const toHelp = { to: 'help.example' }
const refused = { status: 409, isTaken: false }

// There is one page more than there are presses: the first stands there before anything is
// pressed. Steps that only lead to a summary are folded into the order that follows, as “Further”
// is into “Reserve”. What was ordered for a price of its own stays apart, as the court for 20 €
// and its light for 4 €. “Guests: 2” is the beginning of “Guests: 20”, but these are two orders
// and not one repeated.
test.each<[string, string[], Went[][], string[]]>([
  [
    'a slot that was looked up first, and a sign of life afterwards',
    ['Friday', '7 pm\nBook', 'See you!'],
    [[['Friday', lookUp]], [['Book'], ['Book', lookUp]]],
    ['Book: See you!'],
  ],
  [
    'what the page went on from, though it looks like a deed',
    ['Friday', '7 pm\nBook', 'See you!'],
    [[['Friday']], [['Book']]],
    ['Book: See you!'],
  ],
  [
    'two things that were deleted',
    ['Delete one\nDelete two', 'One is gone\nDelete two', 'Two is gone'],
    [[['Delete one']], [['Delete two']]],
    ['Delete one: One is gone', 'Delete two: Two is gone'],
  ],
  [
    'what has cost something, and what was added to it',
    ['Order', 'Ordered\nAdd insurance', 'Insured'],
    [asked('Order', '39.90 euros'), [['Add insurance']]],
    ['Order: Ordered Add insurance', 'Add insurance: Insured'],
  ],
  [
    'a summary, whose words the order says again',
    ['Further', '4 m for Ann Lee: 16 €\nReserve', 'It is in our book'],
    [asked('Further', '4 m', 'Name: Ann Lee', '4 € a metre'), asked('Reserve', 'Name: Ann Lee', 'To pay: 16 €')],
    ['Reserve: It is in our book'],
  ],
  [
    'a summary that the order puts in other words',
    ['Further', '4 m for Ann Lee: 16 €\nReserve', 'It is in our book'],
    [asked('Further', 'Name: Ann Lee', '4 € a metre'), asked('Reserve', '4 m, Ann Lee · To pay: 16 €')],
    ['Reserve: It is in our book'],
  ],
  [
    'a summary that the page has shown line by line',
    ['Further', 'Sunset, 16:15\nTotal: 36 €\nOn board', 'See you there'],
    [asked('Further', 'Sunset 18 €'), asked('On board', 'Sunset, 16:15', 'Total: 36 €', 'On board')],
    ['On board: See you there'],
  ],
  [
    'a summary, after which the site asks once more',
    ['To the overview', 'Is this right?\nTotal: 170 €', 'See you there'],
    [
      asked('To the overview', 'Guests: 2', 'Name: Ann Lee', 'Sunset 85 €'),
      asked('OK', 'Guests: 2', 'Name: Ann Lee', 'Keep the places?'),
    ],
    ['OK: See you there'],
  ],
  [
    'a seat that has a price, and is only booked by the next press',
    ['C5', 'Chosen: C5\nBook', 'The seat is yours'],
    [asked('C5', 'Rows A to C: 420 ₺'), asked('Book', 'The Gull · C5 · Rows A to C: 420 ₺')],
    ['Book: The seat is yours'],
  ],
  [
    'an hour that was booked for its price, and what was added to it for another',
    ['17:00', 'Court 2 is yours\nAdd light', 'The light is on'],
    [asked('17:00', 'An hour costs 20 €'), asked('Add light', '17:00 · Light: 4 €')],
    ['17:00: Court 2 is yours Add light', 'Add light: The light is on'],
  ],
  [
    'two things that have cost something, for more people each time',
    ['Order', 'Ordered\nAdd seats', 'Added'],
    [asked('Order', 'Guests: 2', '20 euros'), asked('Add seats', 'Guests: 20', '200 euros')],
    ['Order: Ordered Add seats', 'Add seats: Added'],
  ],
  [
    'each duty of a list by itself, though all of them are accepted by the same word',
    ['Monday\nAccept', 'Monday is yours\nTuesday\nAccept', 'Tuesday is yours'],
    [asked('Accept', 'Monday', 'Be there by seven'), asked('Accept', 'Tuesday', 'Be there by seven')],
    ['Accept: Monday is yours Tuesday', 'Accept: Tuesday is yours'],
  ],
  [
    'a form that has missed a tick',
    ['Sign up', 'Please tick the rules\nSign up', 'Welcome'],
    [asked('Sign up', 'Judo', '☑ News'), asked('Sign up', 'Judo', '☑ News', '☑ Rules')],
    ['Sign up: Welcome'],
  ],
  [
    'the steps of a form, each with a summary of its own',
    ['Next', 'Friday\nNext', 'See you there'],
    [asked('Next', 'Which day?'), asked('Next', 'Friday', 'For two')],
    ['Next: See you there'],
  ],
  [
    'one that was turned down, though a window for help has heard of it',
    ['Trip', 'At 14:10\nChange', 'Sorry, it is full'],
    [
      [['Trip', toHelp]],
      [
        ['Change', refused],
        ['Change', toHelp],
      ],
    ],
    ['Change (refused): Sorry, it is full'],
  ],
])('an order is told once: %s', (_, pages, presses, told) => {
  const task = taskOf('do it', [{ ...goalOf('Do it'), changes: true }])
  const run = runOf()
  lvRememberSnap21(task, pageOf(pages[0]!), run)
  // One press may send several things, and all of them are noted before the next page is
  // remembered. That page then answers the press as a whole, which is why “Book”, sent twice, is
  // told once.
  for (const [place, went] of presses.entries()) {
    run.performed.push(press)
    for (const [label, more] of went) {
      // Counts on from what the task has kept, starting at 1 while nothing has been sent, so that
      // no two sendings share an id.
      const id = (task.sent?.length ?? 0) + 1
      // `more` comes last, so a row can replace the host, the status or `isTaken`, and add the
      // question.
      noteSending(task, run, { ...sending, id, label, status: 200, isTaken: true, ...more })
    }
    lvRememberSnap21(task, pageOf(pages[place + 1]!), run)
  }
  // A refused order is marked here, so that the table also sees whether a sending was taken and
  // not just its label and lines.
  const all = sentBy(task).map((one) => `${one.label}${one.isTaken ? '' : ' (refused)'}: ${one.shows?.join(' ')}`)
  expect(all).toEqual(told)
})

test('what was done before a reload is told beside what is done afterwards', () => {
  const task = taskOf(
    'delete both',
    [1, 2].map((n) => ({ ...goalOf(`Delete ${n}`), changes: true as const })),
  )
  // Each round begins with a new run, as after a reload. Only the task goes on, so what was done
  // in the first round can be told only from there.
  for (const [place, label] of ['Delete one', 'Delete two'].entries()) {
    const run = runOf()
    // Hands the same task to the new run by way of a message, before any page is remembered in it.
    enterTask({ role: 'assistant', content: '', ts: 1, lvTask: task }, run)
    lvRememberSnap21(task, pageOf('Both'), run)
    run.performed.push({ ...press, text: label })
    noteSending(task, run, { ...sending, id: place + 1, label, status: 200, isTaken: true })
    // Looks at the same page twice without a press in between. The second look must not add an
    // entry, and `came` has one for each deletion below.
    for (const _ of 'ab') lvRememberSnap21(task, pageOf(`${label}: gone`), run)
  }
  expect(sentBy(task).map(({ label }) => label)).toEqual(['Delete one', 'Delete two'])
  expect(task.came!.map(({ label, lines }) => [label, ...lines])).toEqual([
    ['Delete one', 'Delete one: gone'],
    ['Delete two', 'Delete two: gone'],
  ])
})

// Figures are doubtful if neither the page nor the question bears them out, in whatever digits,
// hours or separators they are written: 22:00 is 10 pm, and ४६० is reported as 460. Sums count
// where the answer names their parts: twice £14.50 and £8 make £37, but “£37 in all” remains
// doubtful. 20 % off 1299 € leaves 1039.20 €, so 1093.20 is caught. A film of 1 h 52 from 19:30
// ends at 21:22, not at 21:42.
test.each<[string, string, string, string[]]>([
  ['When do the boats leave?', 'Boats leave Constance at 8:10 and 17:40', 'Um 8:10 und 17:40.', []],
  ['What does it cost?', 'Price: 1,204.50 euros', 'Es kostet 1.204,50 Euro.', []],
  ['What does it cost?', 'Price: 39 euros', 'It costs 38 euros.', ['38']],
  ['Combien ça coûte ?', 'تنظيف الأسنان: ٢٢٠ ر.س', 'Un détartrage coûte 220 riyals (٢٢٠ ر.س).', []],
  ['¿Cuánto cuesta?', '価格：１２８０円', 'Cuesta 1280 yenes.', []],
  ['What does it cost?', 'मूल्य: ₹४५०', 'It costs ४६० rupees.', ['460']],
  ['When does it close?', 'Open until 22:00', 'It closes at 10 pm.', []],
  ['Wann schließt es?', 'Open until 6.30 pm', 'Um 18:30 Uhr.', []],
  ['Was kostet es?', 'Room 6, 17 euros', 'Es kostet 18 Euro.', ['18']],
  ['何時まで?', '午後3時〜6時半', '18時30分までです。', []],
  ['What do we pay?', 'Adults £14.50\nChildren £8.00', 'That is £37: twice £14.50, and £8 for the child.', []],
  ['What do we pay?', 'Adults £14.50\nChildren £8.00', 'That is £38: twice £14.50, and £8 for the child.', ['38']],
  ['What do we pay?', 'Adults £14.50\nChildren £8.00', 'That is £37 in all.', ['37']],
  ['Vad kostar det?', 'Vuxna 140 kr, pensionärer 110 kr', 'Det kostar 250 kr: 140 kr och 110 kr.', []],
  ['¿Cuánto cuesta?', '1.299,00 € -20 %', 'Con el 20 % de descuento cuesta 1039,20 €, en vez de 1299 €.', []],
  ['¿Cuánto cuesta?', '1.299,00 € -20 %', 'Con el 20 % de descuento cuesta 1093,20 €, en vez de 1299 €.', ['1093,20']],
  ['À quelle heure finit la séance de 19 h 30 ?', 'Durée : 1h52', 'Vers 21 h 22 : le film dure 1 h 52.', []],
  ['À quelle heure finit la séance de 19 h 30 ?', 'Durée : 1h52', 'Vers 21 h 42 : le film dure 1 h 52.', ['42']],
])('“%s”, where the page has “%s” and the answer is “%s”', (asked, text, answer, doubtful) => {
  // The run is new and has seen no page, so a figure can lean only on the question and this one
  // page.
  expect(doubtfulIn(answer, taskOf(asked), runOf(), pageOf(text))).toEqual(doubtful)
})

// From 8:47 to 10:12 it is 85 minutes, or 1 hour and 25 minutes. The 25 holds only as a part of
// that time: as a price in euros it is doubtful.
test.each([
  ['Die Fahrt dauert 1 Stunde und 25 Minuten.', []],
  ['Die Fahrt dauert 85 Minuten.', []],
  ['Die Fahrt dauert 35 Minuten.', ['35']],
  ['Die Fahrt kostet 25 Euro.', ['25']],
])('beside “8:47 10:12”, “%s” has doubtful figures: %j', (answer, doubtful) => {
  const line = '8:47 10:12'
  expect(doubtfulIn(answer, taskOf('Wie lange fährt der Zug?'), runOf(), pageOf(line), [line])).toEqual(doubtful)
})

// The page that is there now no longer has the price. It is known only from the page before the
// order, so the remembered pages have to be searched as well.
test('what stood on the page before an order went out is no doubtful figure', () => {
  const task = taskOf('book pitch 3', [{ ...goalOf('Book it'), changes: true }])
  const run = runOf()
  lvRememberSnap21(task, pageOf('$380\nPitch 3'), run)
  run.performed.push(press)
  noteSending(task, run, { ...sending, id: 1, status: 200, isTaken: true })
  const page = pageOf('Pitch 3 is yours')
  lvRememberSnap21(task, page, run)
  expect(doubtfulIn('Pitch 3 is booked for $380.', task, run, page)).toEqual([])
  // The counterpart: 420 stood on neither page, so remembering earlier pages must not let every
  // price pass.
  expect(doubtfulIn('Pitch 3 is booked for $420.', task, run, page)).toEqual(['420'])
})

// The first page follows no press and has no entry. The second comes from a look. On the third
// page the same two looks are noted again, and they must not make the press that led there a look
// as well, so its `sentAs` stays undefined.
test('what was only looked up before is not taken for what a later press has sent', () => {
  const task = taskOf('when is the sauna free?')
  const run = runOf()
  // Both keep their ids 1 and 2 each time they are noted, which is what shows that they are old
  // ones.
  const looks = [1, 2].map((id) => ({ ...sending, id, weight: 'look' as const, status: 200, isTaken: true }))
  for (const text of ['Calendar', 'Sat 9\n19:00 free', '19:00 is yours. Undo']) {
    lvRememberSnap21(task, pageOf(text), run)
    // The page tells all of it at each look.
    if (text !== 'Calendar') for (const look of looks) noteSending(task, run, look)
    run.performed.push(press)
  }
  expect(task.came?.map(({ lines, sentAs }) => [lines.at(-1), sentAs])).toEqual([
    ['19:00 free', 'look'],
    ['19:00 is yours. Undo', undefined],
  ])
})

const prices = 'https://sink.example/prices'
// A link is a mere place if its address is the one that was reached, or if the new page has its
// label as the title. An address that leads elsewhere doesn't count. “17:00” fulfils both and
// “Tuesday at five” the first, but such a label names a time that may have been chosen, so neither
// is a place.
test.each<[string, string, { href?: string; title?: string }, boolean]>([
  ['Prices', prices, { href: prices }, true],
  ['Prices', prices, { title: 'Prices' }, true],
  ['Prices', prices, { href: 'https://sink.example/' }, false],
  ['17:00', 'https://sink.example/tue17', { href: 'https://sink.example/tue17', title: '17:00' }, false],
  ['Tuesday at five', 'https://sink.example/m?w=tue17', { href: 'https://sink.example/m?w=tue17' }, false],
])('“%s” leads to %s, which has %o: a mere place of the site? %s', (text, url, { href, title = 'Sinks' }, isPlace) => {
  const task = taskOf('what does a heater cost?')
  const run = runOf()
  lvRememberSnap21(task, pageOf('Sinks'), run)
  run.performed.push({ ...press, text })
  const [control] = controls(`a ${text}`)
  // The link stands on the page that was reached, where a menu would repeat it. Where a row gives
  // no address, the control keeps the one it was made with, instead of getting an undefined one.
  lvRememberSnap21(task, pageOf('Heater 450', { url, title, elements: [{ ...control!, ...(href && { href }) }] }), run)
  expect(task.came![0]!.isPlace).toBe(isPlace)
})

// “Museum” is title and heading, so the quote is dropped and the goal's own pattern finds the line
// with the prices. Without a goal there is nothing to fall back on, and the list is empty.
test('the title of a page answers nothing, and where nobody quotes there is what the plan was after', () => {
  const page = pageOf('Museum\nAdults 12 €, children free', { title: 'Museum', headings: ['Museum'] })
  const task = taskOf('What does it cost?', [goalOf('Find it', saying('adults'))])
  expect(quotesOn(task, runOf(), page, done('Museum'))).toEqual(['Adults 12 €, children free'])
  expect(quotesOn(taskOf('What does it cost?'), runOf(), page, done('Museum'))).toEqual([])
})

// The first line contains the opening words too, but it is the request, so the passage begins at
// the line after it. It runs to the end of the line that holds the closing words, which leaves out
// “New chat”. Stars are escaped and lines set apart by an empty one, so the text is shown as it
// stands.
test('a text that is wanted whole is shown as it stands there, behind the question for it', () => {
  const page = pageOf(
    'You: a poem about the lake, please\nA poem about the lake\nStill *water*\nThe boats are asleep.\nNew chat',
  )
  const step: PlannedStep = { action: 'done', from: 'a poem about the lake', to: 'boats are asleep' }
  expect(passageOn(page, step)).toBe('A poem about the lake\n\nStill \\*water\\*\n\nThe boats are asleep.')
  // If the closing words are nowhere on the page there is no passage at all, rather than one that
  // runs to the end.
  expect(passageOn(page, { ...step, to: 'never said' })).toBe('')
})

/** 200,000 characters, none of them like those of another page. */
function longPage(seed: number) {
  const lines = Array.from({ length: 2600 }, (_, line) => `Line ${line * 7 + seed} holds ${'words '.repeat(11)}${line}`)
  return pageOf(lines.join('\n'), { elements: controls(...Array.from({ length: 500 }, (_, i) => `a Link ${i}`)) })
}

test('the longest page is judged in no time', () => {
  const task = taskOf('ask what the red lamp costs', [goalOf('Order it', { type: 'order', pattern: 'complete' })])
  const run = runOf()
  // Built before the measured part, so that only the judging counts and not the making of the
  // pages.
  const pages = Array.from({ length: 4 }, (_, step) => longPage(step))
  expectLittleWork(() => {
    // Each round remembers one more long page, so work that grows with all that was seen before
    // would show here.
    for (const [step, page] of pages.entries()) {
      run.performed.push(press)
      lvRememberSnap21(task, page, run)
      noteSending(task, run, { ...sending, id: step, status: 200, isTaken: true })
      // The quote stands on no page, so no early match can cut the search short.
      confirmationOn(task, run, page, done('Nothing like it'))
      doubtfulIn('It costs 39 euros.', task, run, page)
      lvAutoGate5(page)
      lvSnapDigest5(page)
    }
  })
})
