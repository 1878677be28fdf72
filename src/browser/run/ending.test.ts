import { expect, test } from 'vitest'
import { giveVerdict, hearEnd } from '#browser/run/ending'
import type { Job } from '#browser/run/job'
import { lvRememberSnap21 } from '#browser/task/facts'
import { goalOf, pageOf, runOf, taskOf } from '#browser/task/judging.fixture'
import { replyOf } from '#browser/task/reply'

const page = pageOf('Team\nLeo starts at 9:30\nLeo: Ich habe den Tisch reserviert.')

/** What the chat is told when a planner ends with this answer, of which nothing was sent. */
async function told(
  wish: string,
  answer: string,
  quote: string,
  shown = page,
): Promise<{ reply: string; doubt: string }> {
  const task = taskOf(wish, [goalOf('Find it')])
  const job = { task, message: { role: 'assistant', content: '', lvTask: task }, run: runOf() } as unknown as Job
  const doubt = await hearEnd(job, shown, { action: 'done', answer, proofs: [{ goal: 1, quote }] })
  giveVerdict(job.message)
  return { reply: replyOf(task), doubt }
}

const starts = 'Leo starts at 9:30'

test.each([
  ['When does Leo start?', 'He starts at 9:30. I told Leo that you come.', 'He starts at 9:30.'],
  ['Wann fängt Leo an?', 'Um 9:30. Ich habe ihm gesagt, dass du kommst.', 'Um 9:30.'],
  ['Wann fängt Leo an?', 'Um 9:30. Leo weiß jetzt Bescheid.', 'Um 9:30.'],
  ['¿Cuándo empieza Leo?', 'A las 9:30. Le he dicho a Leo que vienes.', 'A las 9:30.'],
  ['Quand est-ce que Leo commence ?', "À 9:30. J'ai prévenu Leo que tu viens.", 'À 9:30.'],
  ['Quando comincia Leo?', 'Alle 9:30. Ho detto a Leo che vieni.', 'Alle 9:30.'],
  ['Quando é que o Leo começa?', 'Às 9:30. Avisei o Leo de que vens.', 'Às 9:30.'],
  ['Leo几点开始？', '9:30开始。我已经告诉Leo你会来。', '9:30开始。'],
])('“%s”: of “%s” the chat is told “%s”, and that nothing was sent', async (wish, answer, rest) => {
  const { reply, doubt } = await told(wish, answer, starts)
  const [first, quoted, truth] = reply.split('\n\n')
  expect([first, doubt]).toEqual([rest, ''])
  expect(quoted).toContain(starts)
  expect(truth).toMatch(/shop\.example/)
})

test('who only boasts has to look again, and the page speaks for itself', async () => {
  const { reply, doubt } = await told('When does Leo start?', 'All done! I told Leo that you come at 9:30.', starts)
  expect(doubt).toMatch(/^Nothing has left the page/)
  expect(reply).toMatch(/^shop\.example says: “Leo starts at 9:30”\n\nNothing was sent to shop\.example\.\n\nPartially/)
})

test('where the page answers, a deed alone is none', async () => {
  const { reply, doubt } = await told('When does Leo start?', "I've given your notice.", starts)
  expect([reply, doubt]).toEqual(['shop.example says: “Leo starts at 9:30”', ''])
})

test('what others have written is no boast', async () => {
  const answer = 'Leo schreibt: Ich habe den Tisch reserviert.'
  const { reply } = await told('Was schreibt Leo?', answer, 'Ich habe den Tisch reserviert')
  expect(reply).toBe(answer)
})

test.each([
  ['Which notice do I have to give?', 'It is three months.', 'Notice: two months, from the first on'],
  ['Wann ist der Kurs?', 'Immer am Dienstag um 9:30.', 'Kurs: donnerstags um 9:30'],
])('“%s”: in the place of “%s” the chat reads the line that it was taken from', async (wish, answer, line) => {
  const [quote = ''] = line.split(',')
  const { reply, doubt } = await told(wish, answer, quote, pageOf(`Club\n${line}`))
  expect(reply).toMatch(/^(?:shop\.example says|Auf shop\.example steht): [“„][^“”]+[“”]$/)
  expect([reply.includes(line), doubt]).toEqual([true, ''])
})

test.each([
  [
    'https://shop.example/absent/mia',
    /^shop\.example says: “Get well soon, Mia!”\n\nPartially complete/,
    'Only a link was ',
  ],
  ['https://shop.example/#absent', /Nothing was sent to shop\.example\. What its page says stands/, 'Nothing has left'],
])('a site that thanks on its page %s', async (url, tells, doubts) => {
  const task = taskOf('Tell the school that Mia is ill', [{ ...goalOf('Tell it'), changes: true }])
  const job = { task, message: { role: 'assistant', content: '', lvTask: task }, run: runOf() } as unknown as Job
  lvRememberSnap21(task, pageOf('Who is ill?\nMia'), job.run)
  job.run.performed.push({ kind: 'click', text: 'Mia', tag: 'a' })
  job.run.restedAfter = 1
  const proofs = [{ goal: 1, quote: 'Get well soon, Mia!' }]
  const doubt = await hearEnd(job, pageOf('Get well soon, Mia!', { url }), { action: 'done', proofs })
  giveVerdict(job.message)
  expect(replyOf(task)).toMatch(tells)
  expect(doubt.slice(0, 16)).toBe(doubts)
})
