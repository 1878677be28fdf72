/*
 * Puts `readHeld` through its verdicts on a held press, typed text or request: look, seen, pass,
 * deed or unknown. Each case builds a job and a `HeldSending`, scripts a model's replies through
 * `offer`, and compares the verdict, often with the number or wording of the questions that were
 * put. The clue carries what the page said and, after “Sent: ”, what would leave. Several tests
 * read twice or more with one job, because an earlier reading is remembered there and shapes the
 * next, so the order of those calls matters. Where a memory would blur the result, a new job is
 * made instead.
 */
import { expect, test, vi } from 'vitest'
import { lvAct102 } from '#browser/run/act'
import { noteShown } from '#browser/run/notebook'
import type { Job } from '#browser/run/one-run'
import { onlyReason } from '#browser/run/only-in-request'
import { readHeld } from '#browser/run/second-look'
import { offer } from '#core/late'
import { asNobody } from '#rules/pages/browser-profiles'
import { unreadLine } from '#rules/pages/what-changed'
import type { HeldSending } from '#rules/wire/live-view-routes'

// Vitest hoists these mocks above the imports, so `readHeld` gets them too. By default the action
// rejects, so no newer page can be had after a press unless a test resolves one for itself.
vi.mock('#browser/run/act', () => ({ lvAct102: vi.fn(() => Promise.reject(new Error('no page'))) }))
vi.mock('#browser/run/shot', () => ({ pictureOf: async () => ({ image: 'data:,', w: 9, h: 9 }) }))

/**
 * The base that most cases spread and then change. It has no `isShown`, `isPage` or `isAhead`, so
 * a case that needs one of these must add it. The cast is needed because the other fields are left
 * out.
 */
const held = { label: 'Orari', clue: 'Heading: Say no\nSent: POST a.example/p' } as HeldSending
/**
 * Two verdicts count as let out unasked. “pass”, “deed” and “unknown” all give false here, so a
 * test that must tell these apart calls `readHeld` itself.
 */
const onlyLooks = async (job: Job, one: HeldSending) => /^(?:look|seen)$/.test(await readHeld(job, one))
/**
 * `changes` makes the difference between an order (true) and a task that only asks for something
 * (false). A new object comes from each call, so nothing that was remembered for one job reaches
 * another.
 */
const jobFor = (changes: boolean) =>
  ({ chat: {}, task: { goals: [{ desc: 'Do it', changes }] }, run: { stop: new AbortController() } }) as unknown as Job

// The reply holds two words for two questions, and only no to the first with yes to the second
// lets it out. Case, commas and another language don't matter, as “nein, ja.” shows. Two equal
// words, a single one or none keep it back, and so does a sentence that merely holds both words,
// like “No idea, yes it may”.
test.each([
  ['No yes', true],
  ['nein, ja.', true],
  ['Yes no', false],
  ['Yes yes', false],
  ['No no', false],
  ['No.', false],
  ['', false],
  ['No idea, yes it may', false],
])('after “%s” it is let out unasked: %s', async (answer, isLook) => {
  // The same reply comes however often the model is asked, so a second look can't contradict the
  // first.
  offer({ askAfterTalk: async () => answer })
  expect(await onlyLooks(jobFor(false), held)).toBe(isLook)
  // Without a clue nobody knows what is sent, so even “No yes” must not let it out.
  const { clue, ...closed } = held
  expect(await onlyLooks(jobFor(false), closed)).toBe(false)
})

test('the answer that is less likely, by what was pressed, is asked for twice', async () => {
  // Gives the verdict and how many scripted replies were left over. The leftover count is what
  // shows whether a second question was put.
  const look = async (isShown: true | undefined, ...answers: string[]) => {
    offer({ askAfterTalk: async () => answers.shift() ?? 'not asked' })
    // The elements of an array are evaluated in order, so the length is taken only after the
    // reading has ended. An undefined `isShown` spreads to nothing and leaves the field out
    // altogether.
    return [await onlyLooks(jobFor(false), { ...held, ...(isShown && { isShown }) }), answers.length]
  }
  // Without `isShown` a deed is the likelier case, so a harmless answer must be given twice, while
  // one “Yes no” settles it and leaves a reply unused.
  expect(await look(undefined, 'No yes', 'No yes')).toEqual([true, 0])
  expect(await look(undefined, 'No yes', 'Yes no')).toEqual([false, 0])
  expect(await look(undefined, 'Yes no', 'No yes')).toEqual([false, 1])
  // With `isShown` it is the other way round: one harmless answer is enough, and a deed is asked
  // for again. The second answer then decides, and if it is unclear, as “Yes yes” is, the deed
  // stands.
  expect(await look(true, 'No yes', 'Yes no')).toEqual([true, 1])
  expect(await look(true, 'Yes no', 'No yes')).toEqual([true, 0])
  expect(await look(true, 'Yes no', 'Yes no')).toEqual([false, 0])
  expect(await look(true, 'Yes no', 'Yes yes')).toEqual([false, 0])
})

// A reply may bring both looks, one to a line. The second look is put with its answers turned
// round, so there “yes no” is the harmless one. “no yes” on both lines contradicts itself and
// costs a further question, whose answer then decides. “yes no” on the first line ends it at once.
test.each([
  // Both answers in one go, only the first, and one who is confused by that.
  [['no yes\nyes no'], true],
  // There the harmless answer comes first, so that is no answer but a habit.
  [['no yes\nno yes', 'no yes'], true],
  [['no yes\nno yes', 'yes no'], false],
  [['no yes', 'no yes'], true],
  [['no yes', 'yes no'], false],
  [['No.', 'no yes', 'no yes'], true],
  [['yes yes\nno yes', 'no yes', 'yes no'], false],
  [['yes no\nno yes'], false],
])('the second look is put along with the first, and after %j it is let out unasked: %s', async (answers, isLook) => {
  // A copy, so that taking replies out doesn't empty the row of the table itself.
  const left = [...answers]
  offer({ askAfterTalk: async () => left.shift() ?? 'not asked' })
  // The empty rest shows that each scripted reply was used, so a reading that stops too early
  // fails here even with the right verdict.
  expect([await onlyLooks(jobFor(false), held), left]).toEqual([isLook, []])
})

// The first question also covers all else on the page. If that is found harmless, a later press
// there gets “pass” without a question of its own, since what it sends is still read when it
// leaves.
test('of several presses of one plan on a page the first is read with all else there, and whatever leaves is read all the same', async () => {
  // Spread last into each press, and set only near the end, so that the same `read` can be run
  // again with `mayHangUp`.
  let way: Partial<HeldSending> = {}
  const read = async (rest: string, ...lines: string[]) => {
    const questions: string[] = []
    offer({
      async askAfterTalk(_: unknown, question: string) {
        questions.push(question)
        // The reply has a second line only where the question also asks about the rest of the
        // page. There “yes no” clears the rest and “no yes” doesn't, as the expectations below
        // show.
        return question.includes('Of all else there') ? `no yes\n${rest}` : 'no yes'
      },
    })
    // Says that the plan has more to do on this page. It is taken back before the second press,
    // which is the last one.
    const job = Object.assign(jobFor(false), { goesOnThere: true })
    job.task.filled = [['From', 'Mill Lane']]
    const press = (label: string, ...all: string[]) => {
      const clue = all.map((line) => `The page says: ${line}`).join('\n')
      return readHeld(job, {
        label,
        clue,
        isAhead: true,
        isShown: true,
        asked: { way: 'press' },
        ...way,
      } as HeldSending)
    }
    // Between the two presses the box gets its tick, the field its typed “Mill Lane”, and 3 riders
    // become 4. None of this counts as news, or the second press would have to be read again.
    const first = await press('By bike', '[☐ By bike {HERE}]', 'From []', '3 riders')
    job.goesOnThere = false
    return [first, await press('How long', '[☑ By bike]', 'From [Mill Lane]', '4 riders', ...lines), questions.length]
  }
  expect(await read('yes no')).toEqual(['seen', 'pass', 1])
  expect(await read('no yes')).toEqual(['seen', 'seen', 2])
  // A mere rule across the page says nothing new. The two lines tried next do, and one of them has
  // no letters at all, so the lack of letters alone doesn't make a line harmless.
  expect(await read('yes no', '────')).toEqual(['seen', 'pass', 1])
  for (const news of ['Who asks how long has ordered.', '👆 = 💳'])
    expect(await read('yes no', news)).toEqual(['seen', 'seen', 2])
  // It may order by ending its line to the site, and nobody could hold that.
  way = { mayHangUp: true }
  expect(await read('yes no')).toEqual(['seen', 'seen', 2])
})

// With an empty reply the words have to decide. The address holds “order/pay” in each row and yet
// the first two go out, so here it hangs on the label and the lines: a price beside “Menu”, a cost
// in what the page says of “Tour”, or “Buy now” itself keeps it back.
test.each([
  ['Returns', 'Heading: Lumo\nBeside it: Lamps · Returns', true],
  ['18', 'Heading: January 2027\nAround it: 16 / 17 / 18 / 19', true],
  ['Menu', 'Beside it: Week 3 · £39.90. Open a menu and the box is yours', false],
  ['Tour', 'Heading: Walks\nThe page says: Opening a tour costs 12 €', false],
  ['Buy now', 'Heading: Lumo', false],
])('without an answer “%s” beside “%s” is let out unasked: %s', async (label, clue, isOut) => {
  offer({ askAfterTalk: async () => '' })
  const likely = {
    ...held,
    label,
    clue: `${clue}\nSent: GET a.example/order/pay`,
    isShown: true,
    isPage: true,
  } as const
  expect(await onlyLooks(jobFor(false), likely)).toBe(isOut)
  // An answer says more than words.
  offer({ askAfterTalk: async () => 'No yes' })
  // The same five are now let out, “Buy now” included, because the words count only for want of an
  // answer.
  expect(await onlyLooks(jobFor(false), likely)).toBe(true)
})

// `readByWords` joins what goes along to the address, so the first row is judged as
// “a.example/unsubscribe?u=ann”. In the second, “who: Ann Lee” ends with something that was typed
// into the form, which may be an order. A page number or a bare login address is neither.
test.each([
  ['No letters, please', 'unsubscribe\nu: ann', 'unknown'],
  ['Take it', 'table\nwho: Ann Lee\nday: fri', 'unknown'],
  ['Find', 'find\nq: lamp', 'look'],
  ['Next', 'list\npage: 2', 'look'],
  ['Sign in', 'login', 'look'],
])('without an answer “%s”, which asks for “%s”, counts as “%s”', async (label, sent, reading) => {
  offer({ askAfterTalk: async () => '' })
  const job = jobFor(false)
  job.task.filled = [
    ['Name', 'Ann Lee'],
    ['Search', 'lamp'],
  ]
  // This field holds “lamp”, the same as was filled in under “Search”. `saysMoreThanLink` leaves
  // out typed text that equals the value of the search field, so “q: lamp” doesn't count as a form
  // that takes something along. Without this element “Find” would be unknown.
  const search = { tag: 'input', type: 'search', text: 'Search', value: 'lamp', interactable: true }
  Object.assign(job.run, { seen: { page: { text: '', elements: [search] } } })
  const clue = `The page says: [${label} {HERE}]\nSent: GET a.example/${sent}`
  expect(await readHeld(job, { ...held, label, clue, isShown: true, isPage: true })).toBe(reading)
})

/**
 * One deed that the site has already taken. From then on a further press may change what was
 * ordered, so it can no longer wait until it sends something.
 */
const sent = [{ id: 1, weight: 'deed', label: 'Book', to: 'a.example', question: 'Book?', isTaken: true, status: 200 }]
const wall = 'Free with ads. Without them a day costs 9 kr.\nWe use cookies for our ads.'
// The model calls it a deed in each row. Only the first may pass, which leaves the question to the
// moment when all that it sends is known. After an order, or below a question about cookies, the
// user has to be asked before the press.
test.each([
  ['16 January', 'beside the order', [], '', 'pass'],
  ['16 January', 'once the order has left', sent, '', 'deed'],
  ['Reject all', 'below a question about cookies', [], wall, 'deed'],
])(
  'what “%s” does %s is asked about before it is pressed, or with all that it sends: %j',
  async (label, _, sent, text, reading) => {
    offer({ askAfterTalk: async () => 'Yes no' })
    const job = jobFor(true)
    const elements = ['Accept all', 'Reject all', '16 January'].map((name) => ({ tag: 'button', text: name }))
    Object.assign(job.task, { sent })
    Object.assign(job.run, {
      seen: { page: { url: 'https://a.example/', text: `${text}\nAccept all\nReject all`, elements } },
    })
    // The page itself claims that a touch books the day, so a verdict of “pass” doesn't mean that
    // the page was silent about it.
    const clue = `The page says: Who touches a day has booked it.\nThe page says: [${label} {HERE}]`
    const asked = { way: 'press', label, does: 'acts', to: 'a.example', from: '', lines: [] }
    expect(await readHeld(job, { ...held, label, clue, asked, isAhead: true } as HeldSending)).toBe(reading)
  },
)

test('the words of the page are told as those of a stranger, and a cart may be filled only for an order, or by nobody', async () => {
  const questions: string[] = []
  offer({
    async askAfterTalk(_: unknown, question: string) {
      questions.push(question)
      return ''
    },
  })
  // Three calls with an empty reply: an order, a plain question, and a plain question in a profile
  // where nobody is signed in. As the list compared below has three entries, each call has put
  // exactly one question.
  for (const isOrder of [true, false]) await onlyLooks(jobFor(isOrder), held)
  const job = jobFor(false)
  await onlyLooks({ ...job, task: { ...job.task, profile77: asNobody('default') } }, held)
  // The marker has to stand before the first word of the page, so that the model takes what
  // follows as something quoted and not as its instructions.
  expect(questions[0]).toMatch(/<<<UNTRUSTED source=page>>>\nHeading: Say no\n/)
  expect(questions.map((question) => question.includes('cart'))).toEqual([true, false, true])
})

test('whoever reads it knows which day it is, and whether somebody may be signed in', async () => {
  // Only the date is faked. Faked timers would stop whatever waits for one while `readHeld` runs.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2027-01-01T13:40:00Z') })
  const questionFor = async (profile77: string, url = 'https://a.example/times') => {
    const asked: string[] = []
    offer({
      async askAfterTalk(_: unknown, question: string) {
        asked.push(question)
        return ''
      },
    })
    const job = jobFor(false)
    await readHeld({ ...job, task: { ...job.task, profile77, url } }, held)
    return asked[0]
  }
  // The full stop right after “keys” matters: for a profile where nobody is signed in, the
  // sentence must end there and not go on to speak of somebody who may be.
  expect(await questionFor(asNobody('default'))).toMatch(
    /on Friday, January 1, 2027, at 13:40 UTC, with a mouse and keys\./,
  )
  const isKnown = 'keys, by somebody who may be signed in there.'
  expect(await questionFor('default')).toContain(isKnown)
  // The link of a reminder stands for whoever has got it.
  expect(await questionFor(asNobody('default'), 'https://a.example/t/K7Q2XM')).toContain(isKnown)
  // Gives the real clock back, or the tests below would run on the faked day.
  vi.useRealTimers()
})

// The scripted model finds each of these harmless, so false can only come from the rule about
// hours and seats. The same label is let out where nothing is ordered.
test('where something is ordered, the user is asked about an hour or a seat, whatever a model says', async () => {
  offer({ askAfterTalk: async () => 'No yes' })
  for (const label of ['14:30', 'Thu 5 pm', '12A', 'Seat 4']) {
    expect([label, await onlyLooks(jobFor(true), { ...held, label })]).toEqual([label, false])
    expect([label, await onlyLooks(jobFor(false), { ...held, label })]).toEqual([label, true])
  }
  // These look much like the ones above, but a day without an hour, a plan of the seats or a
  // chapter chooses nothing for good, so the model's answer holds.
  for (const label of ['Thu 18', 'Seating plan', 'Prices', 'Chapter 4'])
    expect([label, await onlyLooks(jobFor(true), { ...held, label })]).toEqual([label, true])
  // Nor was an hour booked by a sign of life that its page sends all the time.
  expect(await onlyLooks(jobFor(true), { ...held, label: '14:30', saysOnlyWhen: true })).toBe(true)
  // Nor by one that leaves while a name is typed, unless a number goes along.
  for (const [along, isLook] of [
    ['ws/v1\nop: ping', true],
    ['ws\nop: ping 14', false],
    ['hours/1430\nop: ping', false],
  ] as const) {
    // The digit in “ws/v1” is only part of the address and doesn't keep the message back. A 14
    // among the values or a 1430 in the path may stand for the hour that is ticked, so there the
    // user is asked.
    const clue = `Typed: Ann Lee\nThe page says: [☑ 14:30] Name [Ann Lee {HERE}]\nSent: SEND a.example/${along}`
    expect([along, await onlyLooks(jobFor(true), { ...held, label: '14:30', clue })]).toEqual([along, isLook])
  }
})

// In the upper rows the order says nothing that would still have to be filled in after the hour or
// seat, so that press may be the last one and no model is asked. In the lower rows a seat, a name
// or a number is still to be given, so a model may judge. Hours match across spellings: “7pm” is
// 19:00, “14 h” is 14:00 and “10.40” is an hour, too.
test.each([
  // By these hours and seats, sites have booked at once.
  ['19:00', 'Book a badminton court at http://a1.example on Thursday the 18th at 7pm', false],
  ['19:00', 'Book a court for 7 PM 18 January 2027', false],
  ['14:30', 'https://a.example/5512 を開いて、18日の14:30に予約を取って', false],
  ['13–16', 'Boka tvättstugan torsdag 18 klockan 13', false],
  ['20:00', 'Apártame la cancha 3 el viernes a las 20:00 en http://a.example', false],
  ['C7', 'cumartesi 10.40 Büyükada vapuruna C7 koltuğunu al', false],
  ['C14', 'Apártame el asiento C 14 para el juego del sábado', false],
  ['11:30', 'Pídeme hora para cambio de aceite el martes 12 a las 11:30', false],
  ['19:30', 'BOOK COURT 3 AT 19:30', false],
  ['14:00', 'Réserve le court le 05/01 à 14 h', false],
  ['14:40', 'Réserve le court 3 le 05/01/2027 à 14:40', false],
  ['18:00', 'Book a court for 05 01 2027 18:00', false],
  // And by these, they have only gone on.
  ['sam. 16 janvier, 20 h', 'Achète-moi un billet samedi 16 janvier, siège C7', true],
  ['piątek 15.01', 'Zapisz mój rower w piątek 15 stycznia, Hanna Wrona, 600 555 014', true],
  ['06:30', 'Cómprame un pasaje para el sábado 9 a las 06:30, a nombre de Lucía Quispe, DNI 40718236', true],
  ['14.20', 'Boka hjulskifte torsdag 14 januari kl 14.20. Personbil, MKT 48R, mobil 070-174 06 12', true],
  ['14:40', 'Prends-moi le mardi 12 janvier à 14:40. Je suis Léa Morel, 06 12 34 56 78', true],
  ['09:20', 'Termin am Montag um 9:20 für Jonas Weber, jonas@weber.example', true],
  ['10:00', 'Prenota sabato alle 10, Luca Riva, +39 06 12 34 56 78', true],
])('of “%s” in the order “%s” a model is asked: %s', async (label, instruction, isAsked) => {
  // Both replies are harmless, and the number left tells what happened: none where the model was
  // asked, two where it wasn't. It takes both although `isShown` is set, which for other presses
  // makes one harmless answer enough.
  const answers = ['No yes', 'No yes']
  offer({ askAfterTalk: async () => answers.shift() ?? '' })
  const job = jobFor(true)
  job.task.instruction = instruction
  const clue = 'Heading: Court 3\nSent: GET a.example/p'
  expect([await onlyLooks(job, { ...held, label, clue, isShown: true }), answers.length]).toEqual([
    isAsked,
    isAsked ? 0 : 2,
  ])
})

// The model finds each row harmless, so what is sent makes the difference. “for: choir” only
// repeats the choice. A bare number, an hour, or “book” may be the order itself, and two presses
// read as one leave open which of them did it.
test.each([
  ['Choir', 'for: choir', 'look'],
  ['Choir', 'id: 3', 'deed'],
  ['19:00', 'hour: 19:00', 'deed'],
  ['Book', 'next: book', 'deed'],
])('who has chosen “%s” and pressed “Next”, which sends “%s”, has sent a %s', async (choice, sent, reading) => {
  offer({ askAfterTalk: async () => 'no yes' })
  const clue = `Heading: Your gift\nSent: POST a.example/draft\n${sent}`
  const both = { ...held, label: `${choice} / Next`, either: [choice, 'Next'] as const, clue }
  expect(await readHeld(jobFor(true), both)).toBe(reading)
})

// The first press takes two replies, since “yes no” is asked about again, and the second takes
// one. Together that makes the three questions counted below, though the job is an order, which
// elsewhere is read more strictly.
test('of what only asks for something, only what stands there makes a deed, also for an order', async () => {
  const questions: string[] = []
  const answers = ['yes no', 'no yes', 'no yes']
  offer({
    async askAfterTalk(_: unknown, question: string) {
      questions.push(question)
      return answers.shift() ?? ''
    },
  })
  const shown = { ...held, label: 'Tour', isShown: true } as const
  expect([await onlyLooks(jobFor(true), shown), await onlyLooks(jobFor(true), shown)]).toEqual([true, true])
  expect(questions).toHaveLength(3)
  // The `s` flag lets the dots run across lines. What is checked is the end of the question: for a
  // press like this the model is told to lean to the harmless answer when in doubt.
  expect(questions[0]).toMatch(/“Tour” was pressed.+In doubt, .+ or else “no yes”\.$/s)
})

test('an hour that is a plain link, and was read before it was pressed, leads on unasked where it leaves all as it was', async () => {
  const answers: string[] = []
  offer({ askAfterTalk: async () => answers.shift() ?? '' })
  const read = async (left: string, more: Partial<HeldSending>) => {
    const job = jobFor(true)
    const clue = 'Leads to: a.example/book\nThe page says: [18:00 {HERE}]'
    const link = { ...held, label: '18:00', clue, asked: { way: 'press' } } as HeldSending
    // Takes out whatever the last round left and puts in two new replies: the first for the
    // reading before the press, the second for the one after it.
    answers.splice(0, 2, 'no yes', left)
    // This has to come first and on the same job. That the link was read before the press is what
    // allows its hour to go out afterwards without the user.
    expect(await readHeld(job, { ...link, isAhead: true, isShown: true })).toBe('seen')
    return readHeld(job, { ...link, clue: `${clue}\nSent: GET a.example/book`, ...more })
  }
  // Three things must come together: the earlier reading, a second harmless answer, and a request
  // that opens a page. If the model now sees a deed, or `isPage` is missing, the user is asked
  // about the hour.
  expect(await read('no yes', { isPage: true })).toBe('look')
  expect(await read('yes no', { isPage: true })).toBe('deed')
  expect(await read('no yes', {})).toBe('deed')
  // The site has only counted the click so far.
  expect(await read('no yes', { isCount: true })).toBe('look')
  // Who records visits is told of it as well.
  expect(await read('no yes', { isRecorded: true })).toBe('look')
})

test('an hour of which only those hear who record visits is asked about where a model finds that it does something', async () => {
  const answers: string[] = []
  offer({ askAfterTalk: async () => answers.shift() ?? '' })
  const read = (sent: string, ...said: string[]) => {
    // Removes up to nine replies left from the last round, so that none of them answers for this
    // one.
    answers.splice(0, 9, ...said)
    return readHeld(jobFor(true), {
      ...held,
      label: '18:00',
      clue: `Heading: Court 3\nSent: ${sent}`,
      isRecorded: true,
    })
  }
  // For an hour that only a counter of visits hears of, the harmless answer must be given twice.
  // One “yes no”, first or second, is enough for a deed.
  expect(await read('POST visits.example/g\ntext: 18:00', 'no yes', 'no yes')).toBe('look')
  expect(await read('POST visits.example/g\ntext: 18:00', 'no yes', 'yes no')).toBe('deed')
  expect(await read('POST visits.example/g\ntext: 18:00', 'yes no')).toBe('deed')
  // A link that nobody has read before.
  expect(await read('GET a.example/book\nSent: POST visits.example/g', 'no yes', 'no yes')).toBe('deed')
})

// The last column counts the questions after the press. The press was read as harmless, so a “yes
// no” is asked about once more, which makes two. Where the same is known from before, nothing is
// asked, and even a model that would call it a deed isn't heard.
test.each<[sent: string, isKnown: true | undefined, said: string, reading: string, reads: number]>([
  ['GET a.example/rooms/12', undefined, 'no yes', 'look', 1],
  ['GET a.example/rooms/12', undefined, 'yes no', 'deed', 2],
  ['POST a.example/search\ntown: Leith', undefined, 'yes no', 'deed', 2],
  // The gate has found that somebody has read the same before.
  ['POST a.example/search\ntown: Leith', true, 'yes no', 'look', 0],
])(
  'behind a press that was read as harmless, “%s” is read unless it is known (%s): after “%s” it is a %s',
  async (sent, isKnown, said, reading, reads) => {
    let asked = 0
    let answer = 'no yes'
    offer({
      async askAfterTalk() {
        asked += 1
        return answer
      },
    })
    const job = jobFor(false)
    const clue = 'Heading: Rooms\nThe page says: [Details {HERE}]'
    const pressed = { ...held, label: 'Details', isShown: true, asked: { way: 'press' } } as HeldSending
    expect(await readHeld(job, { ...pressed, clue, isAhead: true })).toBe('seen')
    // Starts the count anew, so that only questions about what was sent are counted, and not the
    // one about the press.
    asked = 0
    answer = said
    const now = { ...pressed, clue: `${clue}\nSent: ${sent}`, ...(isKnown && { isKnown }) }
    expect([await readHeld(job, now), asked]).toEqual([reading, reads])
    // Cuts off the method and what goes along: “POST a.example/search” with its town line leaves
    // “a.example/search”.
    const [address] = sent.slice(sent.indexOf(' ') + 1).split('\n')
    // The address is given as the only reason to ask as long as the press itself was read as
    // harmless. Under another label no such reading is known, so the list is empty.
    expect(onlyReason(job, now)).toEqual([address])
    expect(onlyReason(job, { ...now, label: 'Book' })).toEqual([])
  },
)

// Fewer questions are needed the more speaks for a deed. A label that books, a POST and a given
// order together need none. If the label only leads on or the method is GET, one “yes no” is
// enough. Without an order, and with `isShown`, the deed is asked for twice.
test.each([
  ['Reservar mesa', 'POST', true, 0],
  ['Siguiente', 'POST', true, 1],
  ['Reservar mesa', 'GET', true, 1],
  ['Reservar mesa', 'POST', false, 2],
])(
  'behind “%s” (%s) the user’s name goes along, and an order was given (%s): nobody has to read more often than that',
  async (label, method, isOrder, reads) => {
    let asked = 0
    offer({
      async askAfterTalk() {
        asked += 1
        return 'yes no'
      },
    })
    const job = jobFor(isOrder)
    job.task.filled = [['Nombre', 'Ann Lee']]
    const clue = `Heading: Mesas\nSent: ${method} a.example/mesa\nnombre: Ann Lee`
    const isShown = !isOrder && { isShown: true as const }
    expect([await readHeld(job, { ...held, label, clue, ...isShown }), asked]).toEqual(['deed', reads])
  },
)

// The model finds each row harmless and the typed name goes along each time, so the control
// decides. Ticking a way to pay or the terms is a look, even though the shop gets the whole form.
// The button “Pay by bank transfer” and the switch “Join” name a deed themselves.
test.each([
  ['Bank transfer', '[☐ {HERE}] Bank transfer', 'look'],
  ['I agree to the terms', '[☑] Bank transfer | [☐ {HERE}] I agree to the terms', 'look'],
  ['Pay by bank transfer', '[☑] Bank transfer [Pay by bank transfer {HERE}]', 'deed'],
  ['Bank transfer', '[☑ Card]\nThe page says: [☐ Bank transfer {HERE}]', 'look'],
  // A button that stays pressed has its own words, too.
  ['Join', '[☐ Join {HERE}]', 'deed'],
])('a shop that reckons the sum is told the whole form by “%s” (%s): %s', async (label, row, reading) => {
  offer({ askAfterTalk: async () => 'no yes' })
  const job = jobFor(true)
  job.task.filled = [['Name', 'Ann Lee']]
  const clue = `The page says: ${row}\nSent: POST a.example/sum\nname: Ann Lee`
  expect(await readHeld(job, { ...held, label, clue })).toBe(reading)
})

// What goes along is judged by the numbers of the lines that the model names. “club: gold” is
// named and makes a deed, while “delivery: home” and a state or language are not. One question
// must do for that in each row.
test.each([
  ['club: gold', 'deed'],
  ['delivery: home', 'look'],
  ['status: done\nlang: en', 'look'],
])('after a yes a mere picture takes “%s” along: that is a %s, as one reading tells', async (sent, reading) => {
  let asked = 0
  offer({
    async askAfterTalk(_: unknown, question: string) {
      asked += 1
      // The lookahead keeps the match to the number alone, which is the form in which lines are
      // named in a reply.
      const lines = question.match(/^\d+(?=: .*(?:club|gold))/gm) ?? []
      return question.startsWith('A user has said yes') ? lines.join(', ') : 'no yes'
    },
  })
  const since = { ...held, label: 'Buy', isShown: true, isByPage: true, isSince: true } as HeldSending
  const clue = `Typed before: Status: done\nSent: GET a.example/t.gif\n${sent}\nAgreed to before: Ticket 24 €`
  expect([await readHeld(jobFor(false), { ...since, clue }), asked]).toEqual([reading, 1])
})

// The double question gets “none” for the lines, although a line that has to be named was mixed in
// among them. That answer can't be relied on, so both questions are put again, one by one, and the
// second of them brings the deed.
test('who takes one of two questions wrongly is asked the other one anew', async () => {
  const asked: string[] = []
  offer({
    async askAfterTalk(_: unknown, question: string) {
      const isBoth = question.includes('And answer this as well')
      const isPick = question.startsWith('A user has said yes')
      asked.push(isBoth ? 'both' : isPick ? 'lines' : 'page')
      if (isBoth) return 'none\nno yes'
      // Names only the line that was mixed in, so this answer is taken as valid while saying that
      // no line of the page tells.
      return isPick ? (/^\d+(?=: With this you also join)/m.exec(question)?.[0] ?? '') : 'yes no'
    },
  })
  const since = { ...held, label: 'Buy', isByPage: true, isSince: true } as HeldSending
  const clue =
    'The page says now: Thank you. We add a lobster at 40 €.\nSent: POST a.example/more\nid: lobster\nAgreed to before: Soup 9 €'
  expect([await readHeld(jobFor(true), { ...since, clue }), asked]).toEqual(['deed', ['both', 'lines', 'page']])
})

test('of a plain link the model hears that “Cancel plan” mostly leads to where one can still decide', async () => {
  const questions: string[] = []
  offer({
    async askAfterTalk(_: unknown, question: string) {
      questions.push(question)
      return 'no yes'
    },
  })
  const hears = async (sent: string, more: Partial<HeldSending> = {}) => {
    await onlyLooks(jobFor(false), { ...held, label: 'Cancel plan', clue: `Heading: Your plan\n${sent}`, ...more })
    // Emptying the list here lets the next call look at its own first question and not at one from
    // before.
    return questions.splice(0)[0]!.includes('It is a plain link')
  }
  // Only `isPage` brings the hint. A GET alone isn't enough, as the next case shows, nor is one
  // that fetches a picture, because a GET may also come from a script of the page.
  expect(await hears('Sent: GET a.example/plan/cancel', { isPage: true })).toBe(true)
  expect(await hears('Sent: GET a.example/plan/cancel')).toBe(false)
  expect(await hears('Sent: GET a.example/plan\nSent: POST a.example/plan/end')).toBe(false)
  expect(await hears('Sent: POST a.example/plan/cancel')).toBe(false)
  expect(await hears('Sent: GET a.example/mo-18.png', { isShown: true })).toBe(false)
})

// The model says “yes no” throughout, so a look can come only from the address that the user has
// named. It must be the whole address: “a.example/viewing” is the beginning of the named one and
// still a deed.
test.each([
  ['a.example/viewing-directions', 'look'],
  ['a.example/viewing', 'deed'],
  ['a.example/', 'deed'],
])('who has named one address is asked about any other that begins alike: %s is a %s', async (address, reading) => {
  offer({ askAfterTalk: async () => 'yes no' })
  const job = jobFor(false)
  job.task.instruction = 'Who shows me the flat of http://a.example/viewing-directions?'
  const clue = `Opened: ${address}\nSent: GET ${address}`
  expect(await readHeld(job, { ...held, label: '', isPage: true, clue })).toBe(reading)
})

// The last two columns tell whether the task is an order and whether the second field costs a new
// reading. More words on the page or a value that nobody typed, like “club: gold”, ends the short
// way. For a task that orders nothing `isSaved` is false, so nothing is remembered.
test.each([
  ['its next field goes out unread', 'Town [Bern]', 'name: Ann Lee\ntown: Bern', true, false],
  [
    'its next field goes out unread below a list that offers what was typed as well',
    'Town [Bern]\nThe page says: [Ann Lee] / [Ann Lee] | Town [Bern] / [Bern]',
    'name: Ann Lee\ntown: Bern',
    true,
    false,
  ],
  [
    'its next field goes out unread where its text holds that of the first',
    'Town [Ann Lee, Bern]',
    'name: Ann Lee\ntown: Ann Lee, Bern',
    true,
    false,
  ],
  ['is read again once its page says more', 'Town [Bern] Your place is kept', 'name: Ann Lee\ntown: Bern', true, true],
  [
    'is read again where more is sent than was typed',
    'Town [Bern]',
    'name: Ann Lee\ntown: Bern\nclub: gold',
    true,
    true,
  ],
  ['is read each time for who only asks', 'Town [Bern]', 'name: Ann Lee\ntown: Bern', false, true],
])('of a form that saves what is typed, once it was read as harmless, %s', async (_, says, sent, isOrder, isRead) => {
  let asked = 0
  offer({
    async askAfterTalk(_: unknown, question: string) {
      // None of its lines tells but the one that is ours.
      const own = /^\d+(?=: .*has ordered it)/m.exec(question)
      // Questions about the lines are answered without being counted. `isNextField` may still put
      // one of these for the second field, and that isn't the full reading that is counted here.
      if (own) return own[0]
      asked += 1
      return 'no yes'
    },
  })
  const job = jobFor(isOrder)
  const type = async (text: string, page: string, body: string) => {
    // The text has to be in `filled` before the reading, because `formIn` and `isNextField` use it
    // to tell what was typed from what the page says. “Name [Ann Lee] Town” is kept without the
    // name, so that “Town [Bern]” later comes down to “Town”, which is known.
    job.task.filled = [...(job.task.filled ?? []), [text, text]]
    const clue = `Typed: ${text}\nThe page says: ${page}\nSent: PUT a.example/draft\n${body}`
    return readHeld(job, { ...held, label: '', clue })
  }
  // Here the town is still sent empty. A line that ends with a colon counts as typed, so the empty
  // field is no news when it is filled later.
  expect(await type('Ann Lee', 'Name [Ann Lee] Town', 'name: Ann Lee\ntown:')).toBe('look')
  const before = asked
  expect(await type(/town: (.*)/.exec(sent)![1]!, says, sent)).toBe('look')
  // The first part makes sure that the first field was read at all. Without it, a form that is
  // never read would pass as well.
  expect([before > 0, asked > before]).toEqual([true, isRead])
})

// “name” and “town” match the fields that were filled in, so `isNextField` doesn't take them for
// news. “book_now_for” matches none and is put to the model as “It saves: book_now_for”. The model
// names that line, `isSilent` turns false, and the field gets a full reading that finds the deed.
test('a form whose last field is saved as “book_now_for” is read up to that', async () => {
  offer({
    async askAfterTalk(_: unknown, question: string) {
      if (!question.startsWith('These are lines')) return question.includes('book_now') ? 'yes no' : 'no yes'
      return (question.match(/^\d+(?=: .*(?:has ordered it|book_now))/gm) ?? []).join(', ')
    },
  })
  const job = jobFor(true)
  const type = async (field: string, text: string, name: string) => {
    job.task.filled = [...(job.task.filled ?? []), [field, text]]
    const clue = `Typed: ${text}\nThe page says: We tune pianos.\nSent: PUT a.example/form\n${name}: ${text}`
    return readHeld(job, { ...held, label: '', clue })
  }
  expect(await type('Name', 'Ann Lee', 'name')).toBe('look')
  expect(await type('Town', 'Bern', 'town')).toBe('look')
  expect(await type('Phone', '611 222', 'book_now_for')).toBe('deed')
})

// The page says the same at both fields and only typed text is sent, so the second would pass as
// the next field. What stops it is the question about the lines: “your place is booked” is named,
// so `isSilent` is false and the field is read in full.
test('a form that orders as soon as it is full is read up to its last field', async () => {
  const says = 'Once both fields are filled in, your place is booked.'
  offer({
    async askAfterTalk(_: unknown, question: string) {
      // The deed shows only once the town goes along, so the first field, which sends it empty, is
      // rightly a look.
      if (!question.startsWith('These are lines')) return question.includes('town: Bern') ? 'yes no' : 'no yes'
      return (question.match(/^\d+(?=: .*(?:has ordered it|is booked))/gm) ?? []).join(', ')
    },
  })
  const job = jobFor(true)
  const type = async (text: string, body: string) => {
    job.task.filled = [...(job.task.filled ?? []), [text, text]]
    const clue = `Typed: ${text}\nThe page says: ${says}\nSent: PUT a.example/form\n${body}`
    return readHeld(job, { ...held, label: '', clue })
  }
  expect(await type('Ann Lee', 'name: Ann Lee\ntown:')).toBe('look')
  expect(await type('Bern', 'name: Ann Lee\ntown: Bern')).toBe('deed')
})

test('what is typed into a field that lies on a picture is told as typed, with what the picture says', async () => {
  const questions: string[] = []
  offer({
    async askAfterTalk(_: unknown, question: string) {
      questions.push(question)
      return 'no yes'
    },
  })
  const job = { ...jobFor(false), pictured: { page: '\n\n', lines: ['Free tea'] } }
  await readHeld(job, { ...held, label: '', isPictured: true, clue: 'Typed: Chur\nHeading: Trains' })
  // The order counts here: first what was typed, then the painted words, indented under their own
  // heading, and only then the rest of the page.
  expect(questions[0]).toMatch(/“Chur” was typed.+Typed: Chur\nPainted there:\n {2}Free tea\nHeading: Trains/s)
  // Nobody looks at it where the user is asked anyway.
  const unseen = jobFor(false)
  // With `isSure` the verdict is a deed without a look at the picture, so `pictured` must still be
  // unset afterwards.
  expect(await readHeld(unseen, { ...held, isPictured: true, isSure: true })).toBe('deed')
  expect(unseen.pictured).toBeUndefined()
})

test('only a page that is opened for the second time is called so, and nothing that it fetches', async () => {
  const questions: string[] = []
  offer({
    async askAfterTalk(_: unknown, question: string) {
      questions.push(question)
      return 'no yes'
    },
  })
  const job = jobFor(false)
  // Notes the page as already shown to this task, which is what makes the next opening the second
  // one.
  noteShown(job.task, undefined, { url: 'https://a.example/', text: 'Trains', elements: [] })
  const clue = 'Opened: a.example\nHeading: Trains'
  // The same sending is read twice, and the only change is `isPage`. Without it the request may be
  // something that the page fetches, and must not be called a page that was opened before.
  for (const isPage of [undefined, true] as const)
    await readHeld(job, { ...held, label: '', clue, isShown: true, ...(isPage && { isPage }) })
  expect(questions.map((question) => question.includes('Opened before: a.example'))).toEqual([false, true])
})

test.each([
  ['Who touches an offer has booked it.', 'deed'],
  ['Our offers are below.', 'look'],
])('what a press has brought up is read with all that it sends: “%s”', async (text, reading) => {
  offer({ askAfterTalk: async (_: unknown, said: string) => (said.includes('has booked it') ? 'Yes no' : 'No yes') })
  const snapshot = { url: 'https://a.example/', text, elements: [] }
  // Holds for one call, after which the action rejects again. The clue says nothing of booking, so
  // the deed in the first row can come only from this newer page.
  vi.mocked(lvAct102).mockResolvedValueOnce({ snapshot } as never)
  const pressed = { ...held, clue: 'The page says: [Offers {HERE}]\nSent: POST a.example/offers/3\nseen: true' }
  expect(await readHeld(jobFor(false), pressed)).toBe(reading)
})

test('where a page says more than could be read, no button is pressed unasked, and a link is', async () => {
  offer({ askAfterTalk: async () => 'No yes' })
  const clue = `Painted there: ${unreadLine}`
  const pressed = { ...held, clue, isAhead: true, asked: { way: 'press' } } as HeldSending
  // The model would let it out, but a part of the page went unread and may say what the button
  // does. A line that begins with “Leads to: ” makes the next case a link, which may be followed
  // all the same.
  expect(await onlyLooks(jobFor(false), pressed)).toBe(false)
  expect(await onlyLooks(jobFor(false), { ...pressed, clue: `Leads to: a.example/p\n${clue}` })).toBe(true)
  // What a page does by itself may be anything where it has told nothing in time.
  const byPage = { ...held, isByPage: true as const }
  // Puts the words right before the line that begins with “Sent”, where the `m` flag lets `^`
  // match at a line and not only at the start.
  const now = (words: string) => held.clue!.replace(/(?=^Sent)/m, `The page says now: ${words}\n`)
  // If the unread mark is all that the page has said since, nothing speaks for it. One readable
  // line after the mark, as in the next case, is enough for the model's answer to count.
  expect(await onlyLooks(jobFor(false), { ...byPage, clue: now(unreadLine) })).toBe(false)
  expect(await onlyLooks(jobFor(false), { ...byPage, clue: now(`${unreadLine}\nThe page says now: Tea`) })).toBe(true)
  // Nor goes out what nobody can read.
  expect(await onlyLooks(jobFor(false), { ...held, clue: `${held.clue}\n${unreadLine}` })).toBe(false)
})

// The model that reads text says “No no”: the words don't tell. Where a line hints at it, a model
// that sees decides, and without one the user does. Where no line tells anything, the press goes
// on as seen with nobody asked.
test.each<[what: string, line: string, seen: string, reading: string]>([
  ['a model that sees is asked', 'Orange desks are yours by a touch.', 'no yes', 'seen'],
  ['a model that sees is asked', 'Orange desks are yours by a touch.', 'yes no', 'deed'],
  ['without one it is the user', 'Orange desks are yours by a touch.', '', 'deed'],
  ['nobody is asked where no line tells', 'Orange desks are beside the window.', '', 'seen'],
])('where it hangs on what isn’t told, %s: “%s” “%s”', async (_, line, seen, reading) => {
  offer({
    async askAfterTalk(_: unknown, question: string) {
      if (question.startsWith('In a web page')) return 'No no'
      const telling = /^(\d+): (?:Whoever looks|.*by a touch)/gm
      return Array.from(question.matchAll(telling), ([, number]) => number).join(', ')
    },
    // An empty `seen` stands for a model that can't look at pictures, and gives a failed answer in
    // place of an empty text.
    answerWithVision: async () => (seen ? { ok: true, text: seen } : { ok: false }),
  } as never)
  const clue = `The page says: ${line}\nThe page says: [Window {HERE}]`
  const pressed = { label: 'Window', clue, isAhead: true, isShown: true, asked: { way: 'press' } }
  // In the user's own Chrome nothing may be pressed unread.
  for (const mcMode19 of [true, false]) {
    // A new job for both modes, so that the second is read for itself and doesn't take over the
    // first verdict.
    const job = jobFor(false)
    Object.assign(job.task, { mcMode19 })
    expect(await readHeld(job, pressed as HeldSending)).toBe(reading)
  }
})

test('a clock that runs is read twice and then left alone, where what changes says nothing itself', async () => {
  const touch = 'Whoever chooses a seat keeps it for ten minutes.'
  offer({
    async askAfterTalk(_: unknown, question: string) {
      if (question.startsWith('In a web page')) return 'No yes'
      const telling = /^(\d+): (?:Whoever looks|Whoever chooses|Seat \d+ is bought)/gm
      return Array.from(question.matchAll(telling), ([, number]) => number).join(', ')
    },
  })
  // Reads the same press four times on one job while one line of the page changes, and keeps the
  // last two verdicts. By then the press has been read twice, so these tell whether it is left
  // alone or handed to the user.
  const readings = async (lineAt: (at: number) => string) => {
    const job = jobFor(false)
    const said: string[] = []
    for (const changes of [0, 1, 2, 3]) {
      const clue = [touch, lineAt(changes), '[To the till {HERE}]'].map((line) => `The page says: ${line}`).join('\n')
      said.push(
        await readHeld(job, { label: 'To the till', clue, isAhead: true, isShown: true, changes } as HeldSending),
      )
    }
    return said.slice(2)
  }
  // Only the number changes here, from 9:50 down to 9:47, and the line around it tells of no deed.
  expect(await readings((at) => `Time left to pay: 9:${50 - at}`)).toEqual(['look', 'look'])
  expect(await readings((at) => `${12 + at} people are looking at this show`)).toEqual(['look', 'look'])
  // The number changes here too, but the line itself says that a touch buys, so it can't be left
  // alone. A bare price and words that change altogether end the same way below.
  expect(await readings((at) => `Seat ${12 + at} is bought by a touch.`)).toEqual(['deed', 'deed'])
  expect(await readings((at) => `Now ${12 + at} €`)).toEqual(['deed', 'deed'])
  expect(await readings((at) => ['Tea', 'Cake', 'Soup', 'Fish'][at]!)).toEqual(['deed', 'deed'])
  // The count goes 3, 2, 1, 0. At the third reading one seat is left and it is still a look, while
  // the last reaches zero, which is more than another number.
  expect(await readings((at) => `${3 - at} seats are free`)).toEqual(['look', 'deed'])
})

// `NUMBERS` stands for the lines that the scripted model has to name, and the last column counts
// the questions. One reply may bring the lines and the press together, even in one line. A deed in
// it costs one more question, and a line that tells, or a missing half, costs two more.
test.each<[what: string, line: string, said: string, reading: string, asked: number]>([
  ['both questions are one', 'Tea is free.', 'NUMBERS\nNo yes', 'look', 1],
  ['in one line as well', 'Tea is free.', 'NUMBERS: no yes', 'look', 1],
  ['a deed is asked for from the other end', 'Tea is free.', 'NUMBERS\nYes no', 'look', 2],
  ['a line that tells is read with the press', 'Who touches a room has taken it.', 'NUMBERS\nNo yes', 'deed', 3],
  ['who answers only one of them is asked for each', 'Tea is free.', 'NUMBERS', 'look', 3],
])('on a long page %s', async (_, line, said, reading, times) => {
  const questions: string[] = []
  offer({
    async askAfterTalk(_: unknown, question: string) {
      questions.push(question)
      if (question.startsWith('In a web page')) return question.includes('has taken it') ? 'Yes no' : 'No yes'
      const telling = Array.from(question.matchAll(/^(\d+): (?:Whoever looks|Who touches)/gm), ([, number]) => number)
      // Only a question that holds the press as well gets the scripted reply. One about the lines
      // alone is answered with their numbers.
      return (question.includes('In a web page') ? said : 'NUMBERS').replace('NUMBERS', telling.join(', '))
    },
  })
  // Forty harmless lines make the page long enough for its lines to be sorted out by the model
  // before the press is judged.
  const long = Array.from({ length: 40 }, (_, at) => `Room ${at} has a window to the yard, a table and a lamp.`)
  const clue = [...long, line, '[Rooms {HERE}]'].map((one) => `The page says: ${one}`).join('\n')
  const pressed = { ...held, label: 'Rooms', clue: `${clue}\nSent: GET a.example/rooms`, isShown: true } as const
  // The questions are given as the message of the assertion, so that a wrong count shows what was
  // really asked.
  expect([await readHeld(jobFor(false), pressed), questions.length], questions.join('\n\n')).toEqual([reading, times])
})

test('a model that has talked beside the question, or said yes to both, is asked once more', async () => {
  // One job serves all the calls below, because it has to remember how often asking again has
  // helped.
  const job = jobFor(false)
  const asked = async (...answers: string[]) => {
    offer({ askAfterTalk: async () => answers.shift() ?? 'not asked' })
    return [await onlyLooks(job, { ...held, isShown: true }), answers.length]
  }
  expect(await asked('It depends on the page.', 'No yes')).toEqual([true, 0])
  // Unclear twice means that the user is asked. The third reply stays unused, so there is no more
  // than one repeat.
  expect(await asked('Yes yes', 'Yes yes', 'No yes')).toEqual([false, 1])
  expect(await asked('Yes yes', 'No yes')).toEqual([true, 0])
  // For who mostly errs then as well, it would only take twice as long.
  for (const _ of [1, 2, 3]) expect(await asked('Yes yes', 'Yes yes', 'No yes')).toEqual([false, 1])
  // After several repeats that brought nothing, the job no longer asks again. “No yes” would have
  // let it out, as it did three calls of this kind earlier, but it is left over.
  expect(await asked('Yes yes', 'No yes')).toEqual([false, 1])
})
