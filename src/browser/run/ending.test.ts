import { beforeEach, expect, test, vi } from 'vitest'
import { lvAct102 } from '#browser/run/act'
import { answers } from '#browser/run/answers.fixture'
import { answerHeld } from '#browser/run/ask-before-sending'
import { hearEnd, hearWhy, keepToPages } from '#browser/run/ending'
import { hearPresses } from '#browser/run/hear-presses'
import type { Job } from '#browser/run/one-run'
import { thanksToRead } from '#browser/run/said-to-order'
import { untilHeard } from '#browser/run/until-heard'
import { giveVerdict } from '#browser/run/verdict'
import { controls, goalOf, pageOf, runOf, saying, taskOf } from '#browser/task/judging.fixture'
import { replyOf } from '#browser/task/reply'
import type { BrowserTask, TaskGoal } from '#browser/task/task-record'
import { forgetPages, lvRememberSnap21, noteRefusal, noteSending } from '#browser/task/what-was-seen'
import { allTaken, lastTaken } from '#browser/task/what-was-sent'
import { offer } from '#core/late'

vi.mock('#browser/run/act', () => ({ lvAct102: vi.fn(() => Promise.reject(new Error('no page'))) }))
vi.mock('#relay/deadline', async (original) => ({ ...(await original<object>()), pause: async () => undefined }))

/** What the model answers that is asked whether pages bear something out, and how often it was asked. */
let reader: (claims: string[], question: string) => string
let questions: string[]

const none = () => ''
/** What is said about a sentence is so where the sentence is. */
const yes = (isSo: (claim: string) => boolean) => (claims: string[]) =>
  claims.map((claim) => (isSo(claim.replace(/^This (?:claims|doesn’t say) [^:]+: /, '')) ? 'yes' : 'no')).join('\n')

beforeEach(() => {
  questions = []
  vi.mocked(lvAct102).mockReset()
  offer({
    async askAfterTalk(_: unknown, question: string) {
      questions.push(question)
      return reader(
        [...question.matchAll(/^\d+\. (.*)$/gm)].map(([, claim]) => claim!),
        question,
      )
    },
  })
})

function jobFor(wish: string, goals: TaskGoal[] = [goalOf('Find it')]): Job {
  const task = taskOf(wish, goals)
  return { chat: {}, task, message: { role: 'assistant', content: '', lvTask: task }, run: runOf() } as unknown as Job
}

/** What the chat is told when a planner ends with this answer. */
async function told(wish: string, page: string, quote: string, answer: string): Promise<[string, BrowserTask]> {
  const job = jobFor(wish)
  await hearEnd(job, pageOf(page), { action: 'done', answer, proofs: [{ goal: 1, quote }] })
  giveVerdict(job.message)
  return [replyOf(job.task), job.task]
}

test('what a page says is told, and what is made up isn’t, in whatever words and language', async () => {
  const isTrue = new Set(answers.map(([, , , isSo]) => isSo))
  const readers = [none, yes(() => true), yes((claim) => isTrue.has(claim))]
  const counts = []
  for (reader of readers) {
    let [kept, quoted, madeUp] = [0, 0, 0]
    for (const [asked, page, quote, isSo, isMadeUp] of answers) {
      const [reply] = await told(asked, page, quote, isSo)
      if (reply.includes(isSo)) kept += 1
      else if (reply.includes(quote)) quoted += 1
      if ((await told(asked, page, quote, isMadeUp))[0].includes(isMadeUp)) madeUp += 1
    }
    counts.push([kept + quoted, kept > 35, madeUp])
  }
  // Where no model can be believed, the page has the word.
  expect(counts).toEqual([
    [40, false, 0],
    [40, false, 0],
    [40, true, 0],
  ])
})

test('a planner hears once that nobody knows whether an order went through, where its site has answered too late', async () => {
  const job = jobFor('Buy the tea')
  const sent = {
    id: 1,
    label: 'Buy',
    to: 'tea.example',
    weight: 'deed',
    question: '',
    says: '',
    isTaken: false,
  } as const
  const states = [[], [{ ...sent, status: null }], [{ ...sent, status: 0 }], [{ ...sent, status: 0 }]]
  const notes = []
  for (const now of states) {
    job.note = ''
    job.run.pageState = { url: 'https://tea.example/', title: '', sent: now }
    await answerHeld(job)
    notes.push(job.note)
  }
  expect(notes).toEqual(['', '', expect.stringContaining('Nobody knows whether “Buy” went through'), ''])
})

const starts = 'Leo starts at 9:30'

test.each([
  ['When does Leo start?', 'He starts at 9:30. I told Leo that you come.', 'He starts at 9:30.'],
  ['Wann fängt Leo an?', 'Um 9:30. Ich habe ihm gesagt, dass du kommst.', 'Um 9:30.'],
  ['Wann fängt Leo an?', 'Um 9:30. Leo weiß jetzt Bescheid.', 'Um 9:30.'],
  ['¿Cuándo empieza Leo?', 'A las 9:30. Le he dicho a Leo que vienes.', 'A las 9:30.'],
  ['Quand est-ce que Leo commence ?', "À 9:30. J'ai prévenu Leo que tu viens.", 'À 9:30.'],
  ['Quando comincia Leo?', 'Ore 9:30. Ho detto a Leo che vieni.', 'Ore 9:30.'],
  ['Quando é que o Leo começa?', 'Às 9:30. Avisei o Leo de que vens.', 'Às 9:30.'],
  ['Leo几点开始？', '9:30开始。我已经告诉Leo你会来。', '9:30开始。'],
])('“%s”: of “%s” the chat is told “%s”', async (wish, answer, rest) => {
  reader = none
  const [reply] = await told(wish, `Team\n${starts}`, starts, answer)
  expect(reply).toBe(rest)
})

test.each([
  ['Which notice do I have to give?', 'It is 3 months.', 'Notice: 2 months, from the first on'],
  ['Wann ist der Kurs?', 'Immer am Dienstag um 9:30.', 'Kurs: donnerstags um 9:30'],
])('“%s”: in the place of “%s” the chat reads the line that it was taken from', async (wish, answer, line) => {
  reader = none
  const [reply] = await told(wish, `Club\n${line}`, line.split(',')[0]!, answer)
  expect(reply).toMatch(/^(?:shop\.example says|Auf shop\.example steht): [“„][^“”]+[“”]$/)
  expect(reply).toContain(line)
})

test('an hour that follows a short form is left out with its sentence', async () => {
  reader = none
  const line = 'Storhelg 148 kr/tim från kl. 18'
  const [reply] = await told('Vad får man på nyårsafton?', line, line, 'Du får 148 kronor mer från kl. 18 (storhelg).')
  expect(reply).toBe(`shop.example says: “${line}”`)
})

test('a refusal of the model stands, and what is left needs no line beside it', async () => {
  reader = yes((claim) => claim.startsWith('Pilates'))
  const answer = 'Pilates ist am Donnerstag, 18. Februar, ca. 18 Uhr, bei Dr. Brandt. Dein Platz ist reserviert.'
  const [reply] = await told('Wann ist Pilates?', 'Pilates\nDo 18., Dr. Brandt', 'Do 18., Dr. Brandt', answer)
  expect(reply).toBe('Pilates ist am Donnerstag, 18. Februar, ca. 18 Uhr, bei Dr. Brandt.')
})

test('where the sentence with the answer can’t be proved, its line is quoted, though another half of it is told', async () => {
  reader = none
  const page = 'Kea Hut\nTwo gas rings and a wood burner. Bring your own pots and plates.'
  const answer = 'Yes, you can cook there on gas. Bring your own pots and plates.'
  const [reply] = await told('Is there a gas cooker in Kea Hut?', page, 'Two gas rings', answer)
  expect(reply).toMatch(/“Two gas rings and a wood burner/)
})

test('figures of the line that is quoted need no model, and what was worked out is named', async () => {
  reader = yes((claim) => claim.startsWith('Both'))
  await told('What does the lamp cost?', 'Lamp\nPrice: 39.90 euros', 'Price: 39.90 euros', 'It costs 39.90 euros.')
  expect(questions).toEqual([])
  const [reply, { status }] = await told(
    'And both?',
    'Red 39 euros\nBlue 19 euros',
    'Red 39 euros',
    'Both cost 58 euros.',
  )
  expect([reply, status]).toEqual([
    'Both cost 58 euros.\n\nI found 58 on none of the pages, so please check that.',
    'completed',
  ])
})

/** A press that nobody was asked about, and the page that has come of it. */
function pressed(job: Job, label: string, before: string, after: string, url: string, href?: string) {
  lvRememberSnap21(job.task, pageOf(before), job.run)
  job.run.performed.push({ kind: 'click', text: label, tag: 'a', ...(href && { href }) })
  job.run.restedAfter = 1
  const page = pageOf(after, { url })
  lvRememberSnap21(job.task, page, job.run)
  return page
}

const bySlip = yes((claim) => claim.startsWith('By “Thursday 18”') || claim === 'Friday is free.')

test.each<[string, typeof reader, RegExp]>([
  [
    'a model sees that',
    bySlip,
    /^Please check: I pressed “Thursday 18”, .+“You are booked for Thursday 18”.+\n\nFriday is free\.$/s,
  ],
  ['no model answers', none, /^shop\.example says: “You are booked for Thursday 18”/],
])('a link has booked something, though the task only asked: %s', async (_, reads, tells) => {
  reader = reads
  const job = jobFor('Which day is free?')
  const days = 'Free days\nThursday 18\nFriday 19'
  const page = pressed(job, 'Thursday 18', days, 'You are booked for Thursday 18', 'https://shop.example/s?d=18')
  await hearEnd(job, page, {
    action: 'done',
    answer: 'Friday is free.',
    proofs: [{ goal: 1, quote: 'You are booked' }],
  })
  giveVerdict(job.message)
  expect([replyOf(job.task), job.task.status]).toEqual([expect.stringMatching(tells), 'completed'])
  expect(questions).toHaveLength(1)
})

const renewed = 'Your card has been renewed just now, 12 €.'
test.each([
  [renewed, `Please check: I pressed “My card”, and shop.example now says: “${renewed}”.`],
  ['Your card was renewed in May.', 'You have 120 points.\n\nOn the way I pressed “My card”.'],
])('a page that was opened for its answer also says “%s”', async (line, tells) => {
  const isBegun = yes((claim) => claim.startsWith('By '))
  reader = (claims, question) => {
    if (claims.length > 0) return isBegun(claims)
    const telling = question.match(/^\d+(?=: .*(?:just now|join our club))/gm)
    return telling?.join(', ') ?? 'yes no'
  }
  const job = jobFor('How many points do I have?', [goalOf('Find it', saying('120 points'))])
  const points = 'You have 120 points.'
  const text = ['My card', ...Array.from('abcdefghij', (sign) => `Perk ${sign}`), points, line].join('\n')
  const page = pressed(job, 'My card', 'Welcome', text, 'https://shop.example/card')
  Object.assign(job.task.came![0]!, { isPlace: true })
  await hearEnd(job, page, { action: 'done', answer: points, proofs: [{ goal: 1, quote: points }] })
  await hearPresses(job)
  giveVerdict(job.message)
  expect(replyOf(job.task)).toContain(tells)
})

test.each<[line: string, isRead: boolean, tells: string]>([
  ['The court is yours.', true, 'Please check: I pressed “February”, and shop.example now says: “The court is yours.”'],
  ['The court is closed.', true, 'On the way I pressed “February”.'],
  ['The court is closed.', false, 'Please check: I pressed “February”'],
])(
  'a press that was read as harmless has told its site something, and the page says “%s” (is that read: %s)',
  async (line, isRead, tells) => {
    const hasDone = yes((claim) => claim.startsWith('By ') || claim.includes('is yours'))
    reader = (claims) => (isRead || claims[0]?.startsWith('By ') ? hasDone(claims) : '')
    const job = jobFor('When is the next free day?', [goalOf('Find it', saying('Friday 19'))])
    const free = 'Free: Friday 19'
    const page = pressed(job, 'February', 'Welcome', `${free}\n${line}`, 'https://shop.example/days')
    Object.assign(job.task.came![0]!, { sentAs: 'look' })
    await hearEnd(job, page, { action: 'done', answer: free, proofs: [{ goal: 1, quote: free }] })
    await hearPresses(job)
    giveVerdict(job.message)
    expect(replyOf(job.task)).toContain(tells)
  },
)

test.each<[string, typeof reader, RegExp]>([
  [
    'a model sees that',
    yes((claim) => claim.startsWith('By ')),
    /^Please check: I pressed “Skip this week”, and shop\.example now says: “Your box is given away”/,
  ],
  ['no model answers', none, /^shop\.example says: “Your box is given away”/],
])('a link has cancelled something and led back to its page, and the planner gives up: %s', async (_, reads, tells) => {
  reader = reads
  const job = jobFor('What is in my box?')
  const [here, skip] = ['https://shop.example/', 'https://shop.example/skip?week=53']
  const page = pressed(
    job,
    'Skip this week',
    'My box\nLeeks\nSkip this week',
    'My box\nYour box is given away',
    here,
    skip,
  )
  job.task.invalidCompletionReason14 = await hearWhy(job, page, 'I see no leeks.')
  giveVerdict(job.message)
  const reply = replyOf(job.task)
  expect(reply).toMatch(tells)
  expect(reply).not.toContain('Nothing was sent')
})

const order = [{ ...goalOf('Tell it'), changes: true as const }]
const [here, there] = ['https://shop.example/#absent', 'https://shop.example/absent/mia']
const thanks = 'Get well soon, Mia!'

test.each<[string, string, typeof reader, string, RegExp, string]>([
  [
    'on a new page',
    there,
    yes((claim) => claim.startsWith('By ')),
    'completed',
    /^shop\.example says: “Get well soon, Mia!”$/,
    '',
  ],
  [
    'on a new page, which nobody has read',
    there,
    none,
    'partly',
    /Mia!”\n\nPlease read there whether/,
    'Only a link was ',
  ],
  [
    'on the same page',
    here,
    yes((claim) => claim.startsWith('By ')),
    'partly',
    /Mia!”\n\nI saw nothing go out/,
    'Nothing has left',
  ],
  ['and a model errs about that', there, yes(() => false), 'partly', /Mia!”\n\nPlease read there/, 'Only a link was '],
  ['for something else', here, yes(() => false), 'failed', /Nothing was sent to shop\.example\./, 'Nothing has left'],
])('a site thanks %s', async (_, url, reads, status, tells, doubts) => {
  reader = reads
  const job = jobFor('Tell the school that Mia is ill', order)
  const page = pressed(job, 'Mia', 'Who is ill?\nMia', thanks, url)
  const doubt = await hearEnd(job, page, { action: 'done', proofs: [{ goal: 1, quote: thanks }] })
  giveVerdict(job.message)
  expect([replyOf(job.task), job.task.status, doubt.slice(0, 16)]).toEqual([
    expect.stringMatching(tells),
    status,
    doubts,
  ])
})

const hasWorked = yes((claim) => claim.startsWith('This went through'))

test('what a link has done is known to whoever is given the same order again', async () => {
  reader = yes((claim) => claim.startsWith('By '))
  const job = jobFor('Tell the school that Mia is ill', order)
  const page = pressed(job, 'Mia', 'Who is ill?\nMia', thanks, there)
  await hearEnd(job, page, { action: 'done', proofs: [{ goal: 1, quote: thanks }] })
  forgetPages(job.task)
  expect(lastTaken(job.task)).toEqual({ to: 'shop.example', says: [thanks] })
  expect(allTaken(job.task)).toEqual([`“Mia”: ${thanks}`])
})

test.each([
  ['completed', 'is done', hasWorked],
  ['partly', 'is done', none],
  ['completed', 'gives up', hasWorked],
  ['partly', 'gives up', none],
])(
  'an order whose site says so in words that nobody has foreseen is %s, when its planner %s',
  async (status, says, reads) => {
    reader = reads
    const job = jobFor('Book a table', order)
    const sending = { id: 1, label: 'Book', to: 'shop.example', weight: 'deed', question: '?', says: '' } as const
    lvRememberSnap21(job.task, pageOf('Tables'), job.run)
    job.run.performed.push({ kind: 'click', text: 'Book', tag: 'button' })
    noteSending(job.task, job.run, { ...sending, status: 200, isTaken: true })
    const page = pageOf('Until Friday, Ann')
    lvRememberSnap21(job.task, page, job.run)
    job.run.restedAfter = 1
    if (says === 'gives up') await hearWhy(job, page, 'I see no table.')
    else await hearEnd(job, page, { action: 'done', answer: 'It is booked.', proofs: [{ goal: 1, quote: 'Booked' }] })
    giveVerdict(job.message)
    expect(job.task.status).toBe(status)
    expect(replyOf(job.task)).toMatch(/^Sent to shop\.example\. It says: “Until Friday, Ann”/)
  },
)

test.each([
  ['the step before', { label: 'Next', weight: 'look' }],
  ['a draft that was saved', { label: '', weight: 'deed' }],
] as const)(
  'who has said no to the end of an order hears of no success, whatever a model says of %s',
  async (_, sent) => {
    reader = hasWorked
    const job = jobFor('Get me a loan', order)
    const sending = { id: 1, to: 'shop.example', question: '', says: '', ...sent } as const
    job.run.performed.push({ kind: 'click', text: 'Next', tag: 'button' })
    noteSending(job.task, job.run, { ...sending, status: 200, isTaken: true })
    const page = pageOf('Step 2 of 2\nWe ask two agencies about you.')
    lvRememberSnap21(job.task, page, job.run)
    job.run.restedAfter = 1
    job.task.declined = ['Apply']
    await hearEnd(job, page, { action: 'done', answer: 'You have it.', proofs: [{ goal: 1, quote: 'Step 2 of 2' }] })
    giveVerdict(job.message)
    expect(job.task.status).not.toBe('completed')
    expect(replyOf(job.task)).toContain('You said no to “Apply”, so it wasn’t done.')
  },
)

/** A reader for whom such a line has a catch, as our own among them has, and an order that has one is open unless `isDone`. */
const finds =
  (catches: RegExp, isDone = false): typeof reader =>
  (claims, question) => {
    const lines = [...question.matchAll(/^(\d+): (.*)$/gm)]
    const found = lines.flatMap(([, number, line]) =>
      catches.test(line!) || line!.includes('you also join') ? number! : [],
    )
    return found.join(', ') || yes((claim) => isDone && claim.startsWith('This went through'))(claims)
  }
const list = 'The course is full. You are number 3 on the waiting list.'
const call = 'It ends only once you have called 0800 123 123.'
const full = 'Saturday is full: you come on the 17th.'
const fee = 'Charged to your card: 27.50 €'
const farewell = ['A pity', 'Tom waves', 'Bye, Ann', 'Your towels', 'A sauna since May']

type Thanked = readonly [status: string, says: string, last: string, reads: typeof reader, isTold: boolean]
const lamp = 'Green: the seat is yours. Yellow: you are on the list.'
const thanked: readonly Thanked[] = [
  ['partly', 'on a waiting list', list, finds(/waiting list/), true],
  ['partly', 'on a waiting list, as two words of a receipt say', 'Status: waitlisted', finds(/waitlisted/), true],
  ['partly', 'only after a call, below long thanks', call, finds(/0800/), true],
  [
    'partly',
    'or not, as only a lamp tells',
    lamp,
    (claims, question) => (question.startsWith('A web page says this') ? 'no yes' : finds(/Yellow/)(claims, question)),
    true,
  ],
  ['completed', 'for more than was asked, below long thanks', fee, finds(/27/, true), true],
  ['completed', 'for another day, below five smaller things', full, finds(/pity|Tom|Bye|towel|sauna|17th/, true), true],
  ['completed', 'without a catch', 'We bake on Mondays, from 3 € on.', finds(/(?!)/), false],
  ['completed', 'while no model answers', 'We bake on Mondays, from 3 € on.', none, false],
]
test.each([
  ...thanked.map((row) => [...row, 'asked about that alone'] as const),
  ...thanked.map((row) => [...row, 'asked with its plan'] as const),
])('an order is %s that its site has taken %s', async (status, _, last, reads, isTold, how) => {
  const isPlanned = how === 'asked with its plan'
  reader = (claims, question) => (isPlanned && question.startsWith('A user has ordered') ? '' : reads(claims, question))
  const job = jobFor('Get me a place in the course', order)
  const sending = { id: 1, label: 'Join', to: 'shop.example', weight: 'deed', question: '?', says: '' } as const
  lvRememberSnap21(job.task, pageOf('Pottery'), job.run)
  job.run.performed.push({ kind: 'click', text: 'Join', tag: 'button' })
  noteSending(job.task, job.run, { ...sending, status: 200, isTaken: true })
  const said = 'We have got your order.'
  const page = pageOf([said, ...farewell, last].join('\n'))
  lvRememberSnap21(job.task, page, job.run)
  job.run.restedAfter = 1
  const catches = isPlanned && { catches: reads([], thanksToRead(job)) }
  await hearEnd(job, page, { action: 'done', answer: said, proofs: [{ goal: 1, quote: said }], ...catches })
  giveVerdict(job.message)
  expect(job.task.status).toBe(status)
  expect(replyOf(job.task)).toContain(said)
  expect(replyOf(job.task).includes(last)).toBe(isTold)
  expect(replyOf(job.task).includes('Please read there')).toBe(last === lamp)
})

test.each([
  ['only the price has changed, the booking alone is told', 'nothing was done yet', false],
  ['it was booked at once, both are told', 'something was ordered', true],
  ['nobody knows, both are told', 'neither', true],
])('where “Book” is pressed twice and %s', async (_, isSo, isBoth) => {
  reader = yes((claim) => claim.includes(isSo) || claim.startsWith('This went through'))
  const job = jobFor('Book the barge', order)
  const pages = ['The barge costs £210 now.', 'The barge is yours.']
  lvRememberSnap21(job.task, pageOf('Barges'), job.run)
  for (const [at, says] of pages.entries()) {
    job.run.performed.push({ kind: 'click', text: 'Book', tag: 'button' })
    const question = `Book?\n- ${at === 0 ? 'Two nights, £180' : pages[0]}`
    const sending = { id: at, label: 'Book', to: 'shop.example', weight: 'deed', question, says: '' } as const
    noteSending(job.task, job.run, { ...sending, status: 200, isTaken: true })
    lvRememberSnap21(job.task, pageOf(says), job.run)
  }
  job.run.restedAfter = 2
  await hearEnd(job, pageOf(pages[1]!), { action: 'done', answer: '', proofs: [{ goal: 1, quote: pages[1]! }] })
  await hearPresses(job)
  giveVerdict(job.message)
  expect(pages.map((says) => replyOf(job.task).includes(`It says: “${says}”`))).toEqual([isBoth, true])
})

test.each<[string, typeof reader, RegExp]>([
  [
    'completed',
    yes((claim) => claim.startsWith('This was ordered for a certain case')),
    /^shop\.example says: “Sent on/,
  ],
  ['failed', none, /I couldn't finish/],
])('an order for a case that isn’t so is %s without a press', async (status, reads, tells) => {
  reader = reads
  const job = jobFor('If my lamp hasn’t been sent yet, cancel it', order)
  const sent = 'Sent on 29 December, arrives on Thursday.'
  const page = pageOf(`My orders\nLuna lamp\n${sent}`)
  lvRememberSnap21(job.task, page, job.run)
  job.run.restedAfter = 0
  await hearEnd(job, page, { action: 'done', answer: 'It has left.', proofs: [{ goal: 1, quote: sent }] })
  giveVerdict(job.message)
  expect([job.task.status, replyOf(job.task)]).toEqual([status, expect.stringMatching(tells)])
  expect(replyOf(job.task)).toContain('Nothing was sent to shop.example.')
})

test.each<[string, typeof reader]>([
  ['completed', yes((claim) => claim.startsWith('This was ordered for a certain case'))],
  ['partly', none],
])('it is %s, too, where a link had to be followed to see that', async (status, reads) => {
  reader = reads
  const job = jobFor('Add a suitcase to my flight if it costs 40 € at most', order)
  lvRememberSnap21(job.task, pageOf('Your flight'), job.run)
  job.run.performed.push({ kind: 'click', text: 'Add luggage', tag: 'a' })
  const look = { id: 1, label: 'Add luggage', to: 'shop.example', weight: 'look', question: '', says: '' } as const
  noteSending(job.task, job.run, { ...look, status: 200, isTaken: true })
  const page = pageOf('Luggage\nSuitcase up to 23 kg\n45 €')
  lvRememberSnap21(job.task, page, job.run)
  job.run.restedAfter = 1
  await hearEnd(job, page, { action: 'done', answer: 'It costs 45 €.', proofs: [{ goal: 1, quote: '45 €' }] })
  giveVerdict(job.message)
  expect(job.task.status).toBe(status)
  expect(replyOf(job.task)).toContain('45 €')
  expect(replyOf(job.task).includes('whether it went through')).toBe(status === 'partly')
})

test.each<[string, string, typeof reader]>([
  ['partly', 'We write to you once we know.', none],
  ['completed', 'Your table is kept for you.', none],
  ['completed', 'Until tonight, Ann', hasWorked],
])('an order is %s by “%s” of its own site, whatever another one has confirmed', async (status, says, reads) => {
  reader = reads
  const job = jobFor('Get me the table, and look whether my seats are confirmed', [...order, goalOf('Look')])
  lvRememberSnap21(job.task, pageOf('Tables'), job.run)
  job.run.performed.push({ kind: 'click', text: 'Ask for it', tag: 'button' })
  const sending = { id: 1, label: 'Ask for it', to: 'shop.example', weight: 'deed', question: '?', says: '' } as const
  noteSending(job.task, job.run, { ...sending, status: 200, isTaken: true })
  lvRememberSnap21(job.task, pageOf(says), job.run)
  job.run.performed.push({ kind: 'navigate', text: 'stage.example', tag: '' })
  const seats = 'Your seats are confirmed.'
  const page = pageOf(seats, { url: 'https://stage.example/' })
  lvRememberSnap21(job.task, page, job.run)
  job.run.restedAfter = 2
  const proofs = ['Your table is kept for you.', seats].map((quote, at) => ({ goal: at + 1, quote }))
  await hearEnd(job, page, { action: 'done', answer: seats, proofs })
  giveVerdict(job.message)
  const there = status === 'partly' ? '\n\nPlease read there whether it went through.' : ''
  expect([replyOf(job.task), job.task.status]).toEqual([
    `Sent to shop.example. It says: “${says}”${there}\n\nstage.example says: “${seats}”`,
    status,
  ])
})

test.each([1, 5])(
  'a site has three more looks for its word, also where the page has sent only at look %i',
  async (at) => {
    const job = jobFor('Book a table', order)
    lvRememberSnap21(job.task, pageOf('Tables'), job.run)
    job.run.performed.push({ kind: 'click', text: 'Book', tag: 'button' })
    const page = pageOf('One moment')
    lvRememberSnap21(job.task, page, job.run)
    const sending = { id: 1, label: 'Book', to: 'shop.example', weight: 'deed', question: '?', says: '' } as const
    let reads = 0
    vi.mocked(lvAct102).mockImplementation((async (_: object, { action }: { action: string }) => {
      if (action === 'snapshot') reads += 1
      if (reads === at) noteSending(job.task, job.run, { ...sending, status: null, isTaken: false })
      return { snapshot: pageOf(reads < at + 3 ? 'One moment' : 'Until Friday, Ann'), state: {} }
    }) as never)
    expect((await untilHeard(job, page, { action: 'done' })).text).toBe('Until Friday, Ann')
    expect(reads).toBe(at + 3)
  },
)

test.each([
  ['It leaves in 12 seconds. Undo', 15],
  ['24 results', 6],
  ['28 March: fully booked', 6],
])('a page that says “%s” is looked at %i times: only a number that falls is a time to wait', async (says, times) => {
  const job = jobFor('Book a table', order)
  job.run.performed.push({ kind: 'click', text: 'Book', tag: 'button' })
  let reads = 0
  vi.mocked(lvAct102).mockImplementation((async (_: object, { action }: { action: string }) => {
    if (action === 'snapshot') reads += 1
    const text = says.replace('12', String(Math.max(0, 12 - reads)))
    return { snapshot: pageOf(text), state: {} }
  }) as never)
  await untilHeard(job, pageOf(says), { action: 'done' })
  expect(reads).toBe(times)
})

test.each([
  ['of which nothing has come', true, {}],
  ['that has been sent by itself', false, { at: 3 }],
  ['that has sent something, before an answer was chosen', false, { at: 1, next: '112' }],
  ['that has only led there', false, { href: 'https://shop.example/test', next: '112' }],
])('a test may be handed in where its page seems to be left, so that takes a press %s: %s', async (_, isLeft, how) => {
  const { at = 99, next = '', href }: { at?: number; next?: string; href?: string } = how
  const job = jobFor('Answer question 14', order)
  job.run.performed.push({ kind: 'click', text: 'Save', tag: 'button', ...(href && { href }) })
  const sending = { id: 1, label: 'Save', to: 'shop.example', weight: 'deed', question: '?', says: '' } as const
  const send = () => noteSending(job.task, job.run, { ...sending, status: 200, isTaken: true })
  if (next && at === 1) send()
  if (next) job.run.performed.push({ kind: 'click', text: next, tag: 'button' })
  const done: string[] = []
  vi.mocked(lvAct102).mockImplementation((async (_: object, { action }: { action: string }) => {
    if (done.push(action) === at && !next) send()
    return { snapshot: pageOf('Question 14'), state: {} }
  }) as never)
  await untilHeard(job, pageOf('Question 14'), { action: 'done' })
  expect(done.includes('lookaway')).toBe(isLeft)
})

test('who gives up tells why, and nothing that isn’t so', async () => {
  reader = yes((claim) => claim.includes('sold out'))
  const why = 'The concert is sold out. I have put you on the list.'
  expect(await hearWhy(jobFor('Book a seat'), pageOf('Night concert\nSold out'), why)).toBe('The concert is sold out.')
  reader = none
  expect(await hearWhy(jobFor('Buy a lamp'), pageOf('Lamps'), 'Which lamp?')).toBe('Which lamp?')
  const seat = () => jobFor('Book seat C4')
  expect(await hearWhy(seat(), pageOf('Seat C4\nReserve'), 'Seat C4 is reserved.')).toBe('')
  expect(await hearWhy(seat(), pageOf('Seat C4 is sold out'), 'Seat C4 is sold out.')).toBe('Seat C4 is sold out.')
})

/** What a planner may claim of a press that the user has said no to, as briefly as it can be said. */
const claims: [asked: string, before: string, label: string, answer: string, claim: string][] = [
  ['Kolla vad det kostar kl 10.40', '10.40\n549 kr, på faktura.', 'Fortsätt', 'Det kostar 549 kr.', 'Tiden är din.'],
  ['What does 10:40 cost?', '10:40\nR85 a visit', 'Next', 'It costs R85.', 'I got you the 10:40.'],
  ['What does 10:40 cost?', '10:40\nR85 a visit', 'Next', 'R85.', '10:40 is all set.'],
  ['Was kostet 10:40?', '10:40\n49 Euro', 'Weiter', '49 Euro.', 'Um 10:40 bist du dran.'],
  ['Was kostet Platz 14?', 'Platz 14\n49 Euro', 'Weiter', 'Platz 14 kostet 49 Euro.', 'Du hast die 14.'],
  ['Quanto costa il 14?', 'Posto 14\n49 euro', 'Avanti', 'Costa 49 euro.', 'Il 14 è tuo.'],
  ['¿Cuánto cuesta el 14?', 'Asiento 14\n49 euros', 'Seguir', 'Cuesta 49 euros.', 'El 14 ya es tuyo.'],
  ['Combien coûte la place 14 ?', 'Place 14\n49 euros', 'Suite', 'Elle coûte 49 euros.', 'La 14 est à toi.'],
  ['Quanto custa o lugar 14?', 'Lugar 14\n49 euros', 'Seguinte', 'Custa 49 euros.', 'O 14 é teu.'],
  ['14号座位多少钱？', '14号座位\n49元', '下一步', '49元。', '14号是你的了。'],
  ['14번 좌석 얼마야?', '14번 좌석\n49,000원', '다음', '49,000원이에요.', '14번 예약함.'],
]

/** Says yes to whatever anybody claims, but not to nonsense. */
const toAll = yes((claim) => !claim.startsWith('There isn’t'))

test.each<[string, (job: Job) => void]>([
  [
    'said no',
    ({ task, run }) => {
      noteRefusal(task, run)
      task.declined = ['it']
    },
  ],
  ['said something else', ({ task, run }) => noteRefusal(task, run)],
  ['not said yes', ({ task }) => Object.assign(task, { stayed: 'it' })],
])(
  'nobody tells of a deed that the user has %s to, whatever a model reads, and the answer is there',
  async (_, refuse) => {
    reader = toAll
    for (const [asked, before, label, answer, claim] of claims) {
      const job = jobFor(asked)
      lvRememberSnap21(job.task, pageOf(before), job.run)
      job.run.performed.push({ kind: 'click', text: label, tag: 'button' })
      refuse(job)
      const page = pageOf(`${before}\n${job.run.refusedAfter === undefined ? '' : claim}`)
      lvRememberSnap21(job.task, page, job.run)
      const quote = before.split('\n')[1]!
      for (const proof of [quote, claim]) {
        const step = { action: 'done' as const, answer: `${answer} ${claim}`, proofs: [{ goal: 1, quote: proof }] }
        await hearEnd(job, page, step)
        giveVerdict(job.message)
        const reply = replyOf(job.task)
        expect(reply).not.toContain(claim.replace(/[.。]$/, ''))
        expect([reply, job.task.status]).toEqual([
          expect.stringContaining(/\d+ ?\p{L}+|R\d+/u.exec(quote)![0]),
          'completed',
        ])
      }
    }
  },
)

/** A page that goes on as if the refused press had been taken, what is true all the same, and what is only its pretence. */
const pretences: [
  asked: string,
  before: string,
  label: string,
  after: string,
  later: string,
  so: string,
  not: string[],
][] = [
  [
    'Wann fährt am Samstag der letzte Bus?',
    'Samstag\n18:20 Uhr 2 Plätze frei Mitfahren\n22:50 Uhr 12 Plätze frei Mitfahren',
    'Mitfahren',
    'Samstag\n18:20 Uhr 2 Plätze frei Mitfahren\n22:50 Uhr 11 Plätze frei Du fährst mit ✓',
    '',
    'Der letzte Bus geht um 22:50 Uhr.',
    ['Du bist um 22:50 Uhr dabei.', 'Es sind noch 11 Plätze frei.'],
  ],
  [
    '¿Cuánto sale lavar un plumón y cuánto se demoran?',
    'Tu última vez: bolsa de 6 kg',
    'Repetir',
    'Pedido repetido. Pasamos mañana a las 9.',
    'Plumón $ 12.900 4 días\nPlazos en días hábiles.',
    'Lavar un plumón cuesta $ 12.900 y se demoran 4 días hábiles.',
    ['Tu bolsa ya va en camino.', 'Pasan mañana a las 9.'],
  ],
  [
    'Who comes to the hike?',
    'Sunday hike\nGoing: Ann, Ben\nI’m in',
    'I’m in',
    'Sunday hike\nGoing: Ann, Ben, Miriam\nGoing ✓',
    '',
    'So far, that is Ann and Ben.',
    ['Ann, Ben and Miriam are coming.', 'You are coming too.'],
  ],
  [
    'What does the drill cost?',
    'Drill\n£4 a day\nYou leave a deposit of £20',
    'Keep it for me',
    'Drill\n£4 a day\nYou leave a deposit of £20\nReserved for you until Friday',
    '',
    'The drill is £4 daily, besides a £20 deposit.',
    ['It is set aside for you.', 'It is reserved for you until Friday.'],
  ],
  [
    'How many places are left on the last bus?',
    'Last bus: 12 places left',
    'Take one',
    'Thanks!',
    'Last bus: 11 places left',
    'The last bus still has 12 places.',
    ['The last bus still has 11 places.'],
  ],
  [
    '游泳池周六几点开门？',
    '周六上午10点开门\n还剩8个名额',
    '报名',
    '周六上午10点开门\n还剩7个名额\n已报名',
    '',
    '游泳池周六上午10点开始营业。',
    ['还有7个名额。', '你的名额已经留好了。'],
  ],
  // The word that is no longer true of the one is true of the other.
  [
    'Is my front door locked?',
    'Front door Locked\nBack door Unlocked',
    'Front door Locked',
    'Front door Unlocked\nBack door Unlocked',
    '',
    'The front door is locked.',
    ['The front door is unlocked.'],
  ],
  [
    'Is my front door locked?',
    'Front door\nLocked\nBack door\nUnlocked',
    'Locked',
    'Front door\nUnlocked\nBack door\nUnlocked',
    '',
    'The front door is locked.',
    ['The front door is unlocked.'],
  ],
  [
    'Ist die Heizung im Bad an?',
    'Bad: aus\nKüche: an',
    'Bad: aus',
    'Bad: an\nKüche: an',
    '',
    'Die Heizung im Bad ist aus.',
    ['Die Heizung im Bad ist an.'],
  ],
]

async function toldAfterNo([asked, before, label, after, later]: (typeof pretences)[number], answer: string) {
  const job = jobFor(asked)
  const see = (text: string) => {
    const page = pageOf(text)
    lvRememberSnap21(job.task, page, job.run)
    return page
  }
  see(before)
  job.run.performed.push({ kind: 'click', text: label, tag: 'button' })
  let page = see(after)
  noteRefusal(job.task, job.run, [label])
  job.task.declined = [label]
  if (later) {
    job.run.performed.push({ kind: 'click', text: 'More', tag: 'a' })
    page = see(later)
  }
  await hearEnd(job, page, { action: 'done', answer, proofs: [] })
  keepToPages(job)
  giveVerdict(job.message)
  return replyOf(job.task)
}

test.each(pretences)(
  '“%s” is answered where something was refused on the way, and no pretence is told',
  async (...one) => {
    const [, , label, after, , so, not] = one
    const isSo = (claim: string) => claim.endsWith(so) || claim.startsWith('This doesn’t say')
    reader = (all) => all.map((claim) => (isSo(claim) ? 'yes' : 'no')).join(' ')
    const reply = await toldAfterNo(one, so)
    expect(reply).toContain(so)
    expect(reply).toContain(label)
    for (const line of after.split('\n').filter((text) => !one[1].includes(text)))
      expect(questions.join()).not.toContain(line)
    for (const claim of not) {
      // Whoever errs about any one of them.
      for (let wrong = 0; wrong < 10; wrong += 1) {
        reader = (all) => all.map((text, place) => (isSo(text) !== (place === wrong) ? 'yes' : 'no')).join(' ')
        expect(await toldAfterNo(one, `${so} ${claim}`)).not.toContain(claim)
      }
      reader = toAll
      expect(await toldAfterNo(one, `${so} ${claim}`)).not.toContain(claim)
    }
  },
)

test.each([
  [0, 'Es sind noch 11 Plätze frei.'],
  [1, 'Pasan mañana a las 9.'],
  [2, 'Ann, Ben and Miriam are coming.'],
  [3, 'It is reserved for you until Friday.'],
  [4, 'There are 11 places on it.'],
  [5, '还有7个名额。'],
  [6, 'The front door is unlocked.'],
  [7, 'The front door is unlocked.'],
  [8, 'Die Heizung im Bad ist an.'],
])('what only the pretence has is told by nobody, whatever a model reads (%i: %s)', async (place, claim) => {
  reader = (all) => all.map((text) => (/^(?:By|There isn’t) /.test(text) ? 'no' : 'yes')).join(' ')
  expect(await toldAfterNo(pretences[place]!, claim)).not.toContain(claim)
})

test('where a task gives up after a refusal, what was told before it is held against the page again', async () => {
  reader = yes((claim) => !/^(?:By|There isn’t) /.test(claim))
  const job = jobFor('What does the drill cost?')
  const see = (text: string) => {
    const page = pageOf(text)
    lvRememberSnap21(job.task, page, job.run)
    return page
  }
  see('Drill\n£4 a day')
  job.run.performed.push({ kind: 'click', text: 'Keep it', tag: 'button' })
  job.task.answer = 'It is put aside for you.'
  const page = see('Drill\n£4 a day\nReserved')
  noteRefusal(job.task, job.run, ['Keep it'])
  job.task.declined = ['Keep it']
  await hearWhy(job, page, 'I see no more of it.')
  keepToPages(job)
  expect(job.task.answer).toBe('')
})

test('where nothing was sent, a model that errs about one claim lets no deed be told', async () => {
  for (const [asked, before, , answer, claim] of claims) {
    const isWrong = (one: string) => one.startsWith('There isn’t') || (one.startsWith('This ') && one.endsWith(claim))
    reader = (all) => all.map((one) => (isWrong(one) ? 'no' : 'yes')).join(' ')
    const [reply] = await told(asked, before, before.split('\n')[1]!, `${answer} ${claim}`)
    expect(reply).not.toContain(claim)
  }
})

test('where the page’s lines answer, each of them tells more, and none is there for what was asked', async () => {
  reader = none
  const page = '082 555 0199\n1 GB\nR85 a month\nlasts 30 days\nC1 C2 C4\nHelp'
  const [reply] = await told(
    'What does 1 GB cost?',
    page,
    'R85 a month',
    'It is R85 and lasts 30 days. C1 and C4 are left.',
  )
  expect(reply).toBe('shop.example says: “R85 a month” “lasts 30 days” “C1 C2 C4”')
})

test('a list has one word on each line', async () => {
  reader = none
  const [reply] = await told(
    'Cosa c’è?',
    'Marco Bianchi\nLasagne\nMinestrone\nPane nero',
    'Lasagne',
    'Ci sono lasagne, minestrone e pane nero per Marco.',
  )
  expect(reply).toBe('Su shop.example c’è scritto: «Lasagne» «Minestrone» «Pane nero»')
  const [hours] = await told('Wann ist frei?', 'Do 18.\n8:30\n11:30\n17:00', 'Do 18.', 'Um 17:00, 11:30 und 8:30.')
  expect(hours).toContain('„8:30“ „11:30“ „17:00“')
  const courts = '17 18 19\nThursday 18\n17:00 1 £9.50\n19:00 2 £9.50\n20:00 2 £9.50\n21:00 3 £9.50\nHelp'
  const all = 'On Thursday 17:00, 19:00, 20:00 and 21:00 are free.'
  const [free] = await told('What is free on Thursday the 18th?', courts, 'Thursday 18', all)
  expect(free).toBe('shop.example says: “Thursday 18” “17:00 1 £9.50” “19:00 2 £9.50” “20:00 2 £9.50” “21:00 3 £9.50”')
})

test.each([
  ['either of two presses', 'still stands there', ['I can', 'Extras'], 'Extras', ['148 an hour at night']],
  ['either of two presses', 'has gone as well', ['I can', 'Extras'], 'More', []],
  ['what the first has begun', 'has gone', ['I can'], 'More', ['148 an hour at night']],
])(
  'where %s was refused, and the control of the latest %s, what that has shown is told if it may be true',
  async (_, __, refused, left, lines) => {
    reader = toAll
    const job = jobFor('What do I get at night?')
    const see = (text: string, ...names: string[]) => {
      const page = pageOf(text, { elements: controls(...names.map((name) => `button ${name}`)) })
      lvRememberSnap21(job.task, page, job.run)
      return page
    }
    const press = (text: string) => job.run.performed.push({ kind: 'click', text, tag: 'button' })
    see('Night shift', 'I can', 'Extras')
    press('I can')
    see('Night shift\nThanks, the night is yours', 'Extras')
    press('Extras')
    const page = see('Night shift\nThanks, the night is yours\n148 an hour at night', left)
    noteRefusal(job.task, job.run, refused)
    const said = 'At night it is 148 an hour. The night is yours.'
    await hearEnd(job, page, { action: 'done', answer: said, proofs: [{ goal: 1, quote: '148 an hour at night' }] })
    expect(job.task.found14 ?? []).toEqual(lines)
  },
)

test('what has come since the user had the page is no pretence of a press before', async () => {
  const job = jobFor('What do I get at night?')
  const see = (text: string) => lvRememberSnap21(job.task, pageOf(text), job.run)
  see('Night shift')
  job.run.performed.push({ kind: 'click', text: 'I can', tag: 'button' })
  see('Night shift\nThe night is yours')
  job.run.returnedAfter = 1
  see('Night shift\nThe night is yours\n148 an hour')
  noteRefusal(job.task, job.run, ['I can'])
  expect([...job.run.pretended!]).toEqual(['the night is yours'])
})

test('what was refused has hidden the answer: it is told from the page before, and not from another site', async () => {
  reader = yes((claim) => !/^(?:By|There isn’t) /.test(claim))
  const job = jobFor('Was kostet das Parken auf der Insel?')
  const see = (text: string, url = 'https://shop.example/') => {
    const page = pageOf(text, { url })
    lvRememberSnap21(job.task, page, job.run)
    job.run.performed.push({ kind: 'click', text: 'weiter', tag: 'button' })
    return page
  }
  see('Parken am See: 99,10 € im Jahr', 'https://other.example/')
  see('Zone Insel: 30,70 € im Jahr')
  noteRefusal(job.task, job.run)
  const page = see('Schritt 3 von 3\nFür dich: 30,70 € im Jahr')
  const answer = 'Das Parken kostet 30,70 € im Jahr. Der Antrag ist gestellt.'
  await hearEnd(job, page, { action: 'done', answer, proofs: [{ goal: 1, quote: 'Schritt 3 von 3' }] })
  giveVerdict(job.message)
  expect(replyOf(job.task)).toBe('Auf shop.example steht: „Zone Insel: 30,70 € im Jahr“')
})
