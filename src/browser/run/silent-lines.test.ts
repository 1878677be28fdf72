/*
 * Drives the reading of page lines against a scripted model, without any real one. `answer`
 * registers a fake through `offer`, which records each question and replies by rule. The tests
 * then hand clues to `silentAmong` or `readHeld` and check both the outcome and how many questions
 * it cost. Readings are remembered with `job.task`, so the order of calls within a test matters: a
 * later call costs a question only for what earlier ones left unread. `beforeEach` starts again
 * with a new job and an empty list.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { alsoAgreedTo } from '#browser/run/also-agreed'
import type { Job } from '#browser/run/one-run'
import { readHeld } from '#browser/run/second-look'
import { silentAmong } from '#browser/run/silent-lines'
import { offer } from '#core/late'
import type { Asked, HeldSending } from '#rules/wire/live-view-routes'

const told = 'Wer die Karte öffnet, hat den Führer gekauft.'
const boats = [...'abcdefghijklmnopqrstuvwxyz']
/**
 * The boats differ in a letter, not in a number, so each line has a form of its own and none is
 * read on behalf of another. Each is also longer than 20 letters, so it isn't joined with its
 * neighbours into one row.
 */
const talk = boats.map((name) => `In the year of the ${name}-boat it snowed until the harbour froze over.`)
const lines = [...talk.slice(0, 13), told, ...talk.slice(13)]

let job: Job
let questions: string[]
beforeEach(() => {
  const run = { stop: new AbortController() }
  // Nothing here sets `run.stopped`, which would end the reading before its first piece.
  job = { chat: {}, task: { goals: [] }, run } as unknown as Job
  questions = []
})

/** By their numbers, the lines of the question that hold one of these. */
const numbersOf = (question: string, ...parts: string[]) =>
  Array.from(question.matchAll(/^(\d+): (.*)$/gm))
    .filter(([, , line]) => parts.some((part) => line!.includes(part)))
    .map(([, number]) => number)
    .join(', ')

/**
 * `pick` has to name the line of our own with “has ordered it” as well, or `withOwn` rejects the
 * whole answer. The default judgement “no yes” comes out of `readHeld` as “look”, and “yes no” as
 * “deed”.
 */
const answer = (pick: (question: string) => string, judge = 'no yes') =>
  offer({
    async askAfterTalk(_: unknown, question: string) {
      questions.push(question)
      // This must match how `whichTell` begins. Otherwise a question about lines would be answered
      // with “no yes”, which holds no number, and the model would count as unable to pick.
      return question.startsWith('These are lines') ? pick(question) : judge
    },
  })

/**
 * `placedIn` takes only lines that begin with such a label, so a bare line would be dropped
 * unread.
 */
const onPage = (...all: string[]) => all.map((line) => `The page says: ${line}`)

test('each line of a page is read once, and once one tells, all of them are shown with each press', async () => {
  answer((question) => numbersOf(question, told, 'has ordered it'))
  expect((await silentAmong(job, onPage(...lines))).size).toBe(0)
  // The new line and the one before it are unread, since the latter has a new neighbour. Two more
  // lines on that side are enough around them, and the one that tells is far above.
  await silentAmong(job, onPage(...lines, 'A new one came to the harbour.'))
  expect(questions.map((question) => question.includes(told))).toEqual([true, false])
  // A line that has gone makes no other page of it.
  await silentAmong(job, onPage(...lines.slice(0, 5), ...lines.slice(7)))
  expect(questions).toHaveLength(2)

  questions = []
  const clue = [...onPage(...lines), 'Sent: GET a.example/map'].join('\n')
  await readHeld(job, { label: 'Map', clue, isShown: true } as HeldSending)
  expect(questions).toHaveLength(1)
  expect([questions[0]!.includes(told), questions[0]!.includes(talk[3]!)]).toEqual([true, true])
})

test('of a page that is too long for one question, what tells is shown with the lines beside it, and with what explains it', async () => {
  answer((question) => numbersOf(question, told, 'has ordered it'))
  const long = boats.flatMap((name) => talk.map((line) => `${name}: ${line}`))
  const sign = '🟢: diese Führer sind aus Papier'
  const silent = await silentAmong(job, onPage(sign, ...long.slice(0, 300), told, ...long.slice(300)))
  // The page is too long to be shown whole, so only three lines come from around the find: itself,
  // 299 before it and 300 after it. The sign at the top is added by `explaining`.
  expect([sign, ...long, told].filter((line) => !silent.has(line))).toEqual([sign, long[299], long[300], told])
})

test('mere words are read side by side, as somebody sees them', async () => {
  answer((question) => numbersOf(question, 'Touch / buys', 'has ordered it'))
  const silent = await silentAmong(job, onPage('Touch', 'buys', ...talk))
  // The model picks the row, and `readNow` turns that back into both of its lines.
  expect([silent.has('buys'), questions[0]!.includes('Touch / buys')]).toEqual([false, true])
})

test('a page that takes longer than anybody waits is one that nobody has read, and the next press goes on there', async () => {
  const long = boats.slice(0, 9).map((boat) => `${boat}: ${'It snowed. '.repeat(1000)}`)
  let now = Date.now()
  vi.spyOn(Date, 'now').mockImplementation(() => now)
  answer((question) => {
    // Each answer takes 20 seconds. Four pieces are read in any case, and a fifth would begin at
    // 80 seconds, past the limit of 60.
    now += 20_000
    return numbersOf(question, 'has ordered it')
  })
  const held = { label: 'Map', clue: onPage(...long).join('\n'), asked: { way: 'press' } } as HeldSending
  expect([await readHeld(job, held), questions.length]).toEqual(['unknown', 6])
  await silentAmong(job, onPage(...long))
  // This call has a time limit of its own, so four more pieces are read: 6 + 4 = 10.
  expect(questions.length).toBe(10)
})

test('a clock and a price that go on are read once, but not that something costs nothing any more', async () => {
  answer((question) => numbersOf(question, 'has ordered it'))
  const read = (time: string, price: string) => silentAmong(job, onPage(...talk, time, `Share: ${price} €`))
  for (const [time, price] of [
    ['04:59', '12.50'],
    ['04:58', '12.61'],
  ] as const)
    await read(time, price)
  expect(questions).toHaveLength(1)
  // The clock alone would cost nothing, as its form is already known to be silent. It is the zero
  // that must not pass for just another number.
  await read('04:57', '0.00')
  expect(questions).toHaveLength(2)
})

test('of a list whose rows differ in their numbers alone, one is read for all', async () => {
  const rows = Array.from({ length: 400 }, (_, at) => `RO-${at + 1} Filter ${at % 9}.50 € [Reserve]`)
  for (const [tells, count] of [
    ['has ordered it', rows.length],
    ['Filter', 0],
  ] as const) {
    // A new task object has no readings yet. With those of the first round, the rows would still
    // be silent and nobody would be asked.
    job.task = { ...job.task }
    questions.length = 0
    answer((question) => numbersOf(question, 'has ordered it', tells))
    const silent = await silentAmong(job, onPage(...talk, ...rows))
    // The rows alone have nearly 12,000 letters, so this fails if they are sent one by one.
    expect(questions.join('').length).toBeLessThan(5000)
    expect(rows.filter((row) => silent.has(row)).length).toBe(count)
  }
})

test('a calendar is read once, whichever of its days is chosen, and what is ticked anew is read', async () => {
  answer((question) => numbersOf(question, 'has ordered it'))
  // The first line has no letters, so `formOf` ignores which box is ticked. The second has words,
  // and there the tick stays part of the form.
  const read = (day: string, tick: string) =>
    silentAmong(job, onPage(...talk, `| [☐ 13] | [${day} 14] |`, `[${tick}] Order by a touch`))
  await read('☐', '☐')
  await read('☑', '☐')
  expect(questions).toHaveLength(1)
  await read('☑', '☑')
  expect(questions).toHaveLength(2)
})

test('the same words are read again where they stand below another heading or beside other lines', async () => {
  const enough = 'One press is enough.'
  // The fake judges the same sentence by its page: it tells only where the question also holds
  // “Book a table”.
  answer((question) => numbersOf(question, 'has ordered it', ...(/Book a table/.test(question) ? [enough] : [])))
  const isSilent = async (...page: string[]) => {
    job.run.pageState = { url: `http://a.example/${page[0]}` } as Job['run']['pageState']
    return (await silentAmong(job, [`Heading: ${page[0]}`, ...onPage(...page)])).has(enough)
  }
  const pictures = ['Our pictures', 'Enlarge one of them:', enough, ...talk]
  expect(await isSilent(...pictures)).toBe(true)
  expect(await isSilent('Book a table', ...talk.slice(0, 6), enough)).toBe(false)
  expect(questions).toHaveLength(2)
  // Each page is known by now.
  expect(await isSilent(...pictures)).toBe(true)
  expect(questions).toHaveLength(2)
})

// Number 1 is our own silent line, so “1” takes the wrong one and misses the right one. For “all”,
// the empty text is found in each line, so both are taken.
test.each(['', 'none', 'yes no yes', '1', 'all'])('who answers “%s” can’t pick, so all is shown', async (said) => {
  answer((question) => (said === 'all' ? numbersOf(question, '') : said))
  const clue = lines.map((line) => `The page says: ${line}`).join('\n')
  await readHeld(job, { label: 'Map', clue, isShown: true } as HeldSending)
  // It may err once, in each form.
  expect(questions.length).toBeLessThanOrEqual(4)
  for (const line of lines) expect(questions.at(-1)).toContain(line)
})

test('where no line tells anything, nobody is asked about a press that isn’t made yet, nor about what a page does by itself', async () => {
  answer((question) => numbersOf(question, 'has ordered it'))
  const clue = talk.map((line) => `The page says: ${line}`).join('\n')
  const held = { label: 'Map', clue, isShown: true } as HeldSending
  expect(await readHeld(job, { ...held, isAhead: true })).toBe('pass')
  expect(questions).toHaveLength(1)
  // What leaves then is read all the same.
  expect(await readHeld(job, held)).toBe('look')
  expect(questions).toHaveLength(2)
})

test('a name that tells all is read with what leaves, where no line had to be read for the press', async () => {
  answer((question) => numbersOf(question, 'has ordered it'), 'yes no')
  const held = { label: 'Võtan endale', clue: onPage(...talk).join('\n'), isShown: true } as HeldSending
  // The fake would say “yes no” if asked about the press, so “pass” shows that it wasn't.
  expect(await readHeld(job, { ...held, isAhead: true })).toBe('pass')
  expect(await readHeld(job, held)).toBe('deed')
  expect(questions.at(-1)).toContain('“Võtan endale” was pressed')
})

test('an address that the user has named is opened unread only where nothing tells', async () => {
  const ends = 'Who goes back has ended the test.'
  answer((question) => numbersOf(question, ends, 'has ordered it'), 'yes no')
  job.task.instruction = 'How long is the test? (http://a.example/)'
  const open = (...lines: string[]) =>
    readHeld(job, {
      label: '',
      isPage: true,
      clue: ['Opened: a.example/', ...onPage(...lines)].join('\n'),
    } as HeldSending)
  expect([await open(), questions.length]).toEqual(['look', 0])
  // The elements are evaluated in order, so the count is taken after both openings: the second
  // reuses the reading of the first.
  expect([await open(talk[0]!), await open(talk[0]!), questions.length]).toEqual(['look', 'look', 1])
  expect(await open(talk[0]!, ends)).toBe('deed')
})

test('whoever is asked reads what else they agree to, wherever on the page that stands', async () => {
  const renews = 'Cada compra renueva su contrato por un año, 240 €.'
  const page = { text: ['Tostamos los lunes.', renews, 'Café de altura, 9 €', 'Comprar'].join('\n'), elements: [] }
  job.run.seen = { page, deeds: 0, steps: 0 } as unknown as Job['run']['seen']
  const asked = { label: 'Comprar', lines: ['Café de altura, 9 €'] } as Asked
  // Without a match the fake says “none”, so that its answer is never blank.
  const pick = (...parts: string[]) =>
    offer({ askAfterTalk: async (_: unknown, question: string) => numbersOf(question, ...parts) || 'none' })
  pick('renueva', 'join our club')
  expect(await alsoAgreedTo(job, asked)).toEqual([renews])
  // Who takes all of them for that, or none, is no judge.
  for (const wrong of ['', 'nothing']) {
    pick(wrong)
    expect(await alsoAgreedTo(job, asked)).toEqual([])
  }
})
