/*
 * Runs the relay against a scripted model server and checks jobs from the outside: that they are
 * done once, for their own device, after a restart too, and behind the questions of people. Most
 * tests script an answer with `models.when`, post a job, hold `/wait` until it is over, and then
 * look at the result or at `models.asked`, the list of what reached the model. The last two tests
 * work on `openLine` directly, without an app.
 */
import { setTimeout as pause } from 'node:timers/promises'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { type LocalApp, localApp } from '../../../tests/support/local-app'
import { type Asked, type ScriptedModels, startModels } from '../../../tests/support/model-server'
import { outsideWorld } from '../../../tests/support/outside-world'
import { createApp } from '../../app'
import { readSettings } from '../../settings'
import { openLine } from '../models/stand-back'

/**
 * The two differ in their install, which is what the job table keeps devices apart by.
 */
const device = { 'X-Vexo-Install': 'ins_1', 'X-Vexo-Secret': 's1' }
const stranger = { 'X-Vexo-Install': 'ins_2', 'X-Vexo-Secret': 's2' }
/**
 * The prompt is also the key, so asking the same prompt twice means the same job.
 */
const research = (prompt: string, more = {}) => ({
  type: 'research',
  payload: { prompt, chatId: 'c1', ...more },
  idempotency_key: prompt,
})

let models: ScriptedModels
beforeEach(async () => {
  models = await startModels()
})
afterEach(() => models.close())

/**
 * Gives the parsed body and drops the status code, so a refusal shows as `ok: false`. Waits are
 * sent with `{}`, because that route takes a POST and not a GET.
 */
const asking =
  (app: LocalApp) =>
  async (path: string, body?: object, headers: object = device) =>
    (await app.ask(`/relay/jobs${path}`, { headers: { ...headers }, ...(body && { body }) })).json()

const isAbout =
  (words: string) =>
  ({ question }: Asked): boolean =>
    question.includes(words)

test('a job is done once, however often it was sent, and its device alone reads it', async () => {
  const ask = asking(localApp({ MODEL_URL: models.url }))
  models.when(isAbout('sky'), { thoughts: 'Hm.', text: 'Because of the air.' })
  const { id, status } = await ask('', research('Why is the sky blue?', { talk: [{ role: 'user', content: 'Hi' }] }))
  // Adding a job starts the queue before the row is read back, so the first reply may already say
  // `running`.
  expect(['submitted', 'running']).toContain(status)
  // Sent again without the talk: the key decides and not the payload, so the first job comes back
  // unchanged.
  expect((await ask('', research('Why is the sky blue?'))).id).toBe(id)
  expect(await ask(`/${id}/wait`, {})).toMatchObject({ id, status: 'completed', chatId: 'c1' })
  expect(await ask(`/${id}/result`)).toMatchObject({ result: 'Because of the air.', payload: { chatId: 'c1' } })
  const { jobs } = await ask('?since=0&limit=50')
  expect(jobs).toMatchObject([{ id, type: 'research', status: 'completed' }])
  // The list takes only changes later than `since`, so the time of the last row yields nothing
  // new.
  expect(await ask(`?since=${jobs[0].updated_at}`)).toEqual({ jobs: [] })
  expect(models.asked).toHaveLength(1)
  expect(await ask(`/${id}/result`, undefined, stranger)).toMatchObject({ ok: false })
  expect(await ask('?since=0', undefined, stranger)).toEqual({ jobs: [] })
})

test('the model of a provider does the work of a chat that has chosen it', async () => {
  // The local model gets an address where this test starts no server, so the answer has to come
  // from the provider named in the payload.
  const none = 'http://127.0.0.1:9/v1'
  const ask = asking(localApp({ MODEL_URL: none, DEEPSEEK_URL: models.url, DEEPSEEK_KEY: 'k' }))
  models.when(() => true, 'Herons stand still.')
  const messages = [{ role: 'user', content: 'Write a poem about herons' }]
  const payload = { messages, model: 'provider:deepseek/scripted-model', chatId: 'c1' }
  const { id } = await ask('', { type: 'turn', payload, idempotency_key: 'herons' })
  expect(await ask(`/${id}/wait`, {})).toMatchObject({ status: 'completed' })
  expect(await ask(`/${id}/result`)).toMatchObject({ result: 'Herons stand still.' })
})

test.each([
  ['file', { filename: 'lease.pdf', content: 'The rent is 900 euros.', question: 'How much?' }, /lease\.pdf.*900/s],
  ['build', { prompt: 'A dice app' }, /one HTML file/],
  ['turn', { messages: [{ role: 'user', content: 'How much?' }], model: '', pin: false }, /^$/],
])('a model is told what it needs for a %s', async (type, payload, told) => {
  const ask = asking(localApp({ MODEL_URL: models.url }))
  models.when(() => true, 'Done.')
  const { id } = await ask('', { type, payload, idempotency_key: type })
  expect(await ask(`/${id}/wait`, {})).toMatchObject({ status: 'completed' })
  // File and build jobs get their instructions from `job-work.ts`. The `s` flag lets the pattern
  // run from the file name to the content across line breaks. A turn brings its own messages, and
  // nothing is added to them.
  expect(models.asked[0]!.system).toMatch(told)
})

test.each([
  ['that it names', 'Sum up http://kinds.example/pumps', false],
  ['that the web has on it', 'Which heat pump is quiet?', true],
])('a question is answered from pages %s', async (_, prompt, search) => {
  const world = await outsideWorld()
  const url = 'http://kinds.example/pumps'
  world.page(url, `<title>Pumps</title><article><p>${'An air heat pump is quiet. '.repeat(20)}</p></article>`)
  world.says('tavily', { results: [{ url, title: 'Pumps', content: 'Quiet ones.' }] })
  const ask = asking(localApp({ MODEL_URL: models.url, ...world.settings }))
  // Without `search` the page is found by the address in the prompt, with it by the scripted
  // search. Both ways must lead to the same numbered and marked page.
  const { id } = await ask('', research(prompt, { search }))
  // The model is asked only after the pages have been read, so `models.asked` is looked at when
  // the job is over.
  await ask(`/${id}/wait`, {})
  expect(models.asked[0]!.system).toMatch(
    /\[1\] Pumps\nhttp:\/\/kinds\.example\/pumps\n<<<UNTRUSTED.*\nAn air heat pump is quiet/,
  )
})

test('what the page works on by itself is only noted, and what asks nothing fails with a reason', async () => {
  const ask = asking(localApp({ MODEL_URL: models.url }))
  const noted = await ask('', { type: 'build', payload: { workerBuild144: true }, idempotency_key: 'a' })
  const empty = await ask('', { type: 'research', payload: {}, idempotency_key: 'b' })
  // Shows that `Hopeless` skips the retries: otherwise the job would rest 30 seconds, longer than
  // the 25 a wait is held, and come back as `submitted`. The noted job was added earlier and yet
  // doesn't block this one.
  expect(await ask(`/${empty.id}/wait`, {})).toMatchObject({ status: 'failed', error: 'nothing was asked' })
  expect(await ask(`/${noted.id}`)).toMatchObject({ status: 'submitted' })
})

test('a model that thinks and says nothing has not answered', async () => {
  const ask = asking(localApp({ MODEL_URL: models.url }))
  models.when(() => true, { thoughts: 'Hm.', text: '' })
  // A turn fails at its first error. A research job with the same silent model would be put back
  // for another try, and the wait would not end in `failed`.
  const payload = { messages: [{ role: 'user', content: 'How much?' }], model: '', pin: false }
  const { id } = await ask('', { type: 'turn', payload, idempotency_key: 'a' })
  expect(await ask(`/${id}/wait`, {})).toMatchObject({ status: 'failed', error: 'the model has written nothing' })
})

test('a relay that is killed at work goes on with it when it is started again', async () => {
  const app = localApp({ MODEL_URL: models.url })
  models.when(isAbout('sky'), { silent: 'before head' })
  const { id } = await asking(app)('', research('Why is the sky blue?'))
  // The restart must come after the model has been reached, so that the row stands at `running`
  // like one whose process was killed.
  await models.heard(isAbout('sky'))
  models.when(isAbout('sky'), 'Because of the air.')
  // A second app on the same data directory plays the restarted relay. The first is never stopped,
  // and the poll below goes through it, since both read the same table.
  const restarted = createApp(readSettings({ DATA_DIR: app.dataDir, MODEL_URL: models.url }))
  await expect
    .poll(() => asking(app)(`/${id}/result`))
    .toMatchObject({ status: 'completed', result: 'Because of the air.' })
  await restarted.close()
})

test('what a person asks comes before a job, also when the job has begun', async () => {
  const app = localApp({ MODEL_URL: models.url })
  const talk = (content: string) => app.ask('/relay/chat', { body: { messages: [{ role: 'user', content }] } })
  // The slow pace keeps the answer unfinished long enough for the question about tea to arrive in
  // the middle of it.
  models.when(isAbout('sky'), { text: 'Because of the air.', pace: 500 })
  const { id } = await asking(app)('', research('Why is the sky blue?'))
  const cutOff = await models.heard(isAbout('sky'))
  models.when(isAbout('tea'), 'Four minutes.')
  expect((await talk('How long does tea take?')).ok).toBe(true)
  await expect.poll(() => cutOff.stopped).toBe(true)
  // The job has been cut off but not begun again yet: so far there are its first request and the
  // question. The third request comes after that, within the same run and without using up a try.
  expect(models.asked).toHaveLength(2)
  expect(await asking(app)(`/${id}/wait`, {})).toMatchObject({ status: 'completed' })
  expect(models.asked.map(({ question }) => question.slice(0, 8))).toEqual(['Why is t', 'How long', 'Why is t'])
})

test.each([false, true])(
  'what a device asks quietly makes room for the question of another (streamed: %s)',
  async (stream) => {
    const app = localApp({ MODEL_URL: models.url })
    const ask = (content: string, more = {}) =>
      app.ask('/relay/chat', { body: { messages: [{ role: 'user', content }], ...more } })
    models.when(isAbout('title'), { text: 'Lakes of the north.', pace: 300 })
    const title = ask('A title?', { stream, standsBack: true })
    const cutOff = await models.heard(isAbout('title'))
    models.when(isAbout('tea'), 'Four minutes.')
    expect(await (await ask('How long does tea take?')).text()).toContain('Four minutes.')
    expect(cutOff.stopped).toBe(true)
    // Each word stands there once, so nothing from the attempt that was cut off is left in the
    // reply, streamed or not.
    expect((await (await title).text()).match(/Lakes|north/g)).toEqual(['Lakes', 'north'])
    expect(models.asked.map(({ question }) => question.slice(0, 7))).toEqual(['A title', 'How lon', 'A title'])
  },
)

test('a question whose page never hears the yes is dropped, since that page asks elsewhere', async () => {
  const app = localApp({ MODEL_URL: models.url })
  models.when(isAbout('sky'), { silent: 'before head' })
  const payload = { messages: [{ role: 'user', content: 'Why is the sky blue?' }], model: '', pin: false }
  const send = (idempotency_key: string, signal: AbortSignal) =>
    app.ask('/relay/jobs', { body: { type: 'turn', payload, idempotency_key }, headers: device, signal })
  // This signal is aborted before the request is handled, so no row is written and the model hears
  // nothing.
  expect((await send('late', AbortSignal.abort())).status).toBe(404)
  const page = new AbortController()
  await send('lost', page.signal)
  const asked = await models.heard(isAbout('sky'))
  // Here the job exists and its model is at work. Hanging up has to remove the row and stop the
  // request to the model as well.
  page.abort()
  await expect.poll(() => asked.stopped).toBe(true)
  expect(models.asked).toHaveLength(1)
  expect(await asking(app)('?since=0')).toEqual({ jobs: [] })
})

test('whoever hangs up holds nothing up', async () => {
  const line = openLine(10)
  const caller = new AbortController()
  // Two callers are in the line: this one leaves by its signal, the other by calling `leave`. If
  // hanging up didn't count as leaving, the job would never get its turn and the test would hang.
  line.enter(caller.signal)
  const leave = line.enter()
  const order: string[] = []
  const job = line.standBack(async () => order.push('job'), new AbortController().signal)
  caller.abort()
  // Noted before `leave` is called, so the order shows whether the job waited for the caller who
  // was still there.
  order.push('question')
  leave()
  await job
  expect(order).toEqual(['question', 'job'])
})

test('what was broken off waits for a longer rest each time, and is done in the end', async () => {
  const line = openLine(10)
  let begun = 0
  const work = async (signal: AbortSignal) => {
    begun += 1
    // Takes 100 ms without a break and rejects at once when its signal is aborted. The questions
    // below come every 30 ms, so an attempt begun among them can't finish.
    await pause(100, undefined, { signal })
  }
  const job = line.standBack(work, new AbortController().signal)
  for (let asked = 0; asked < 8; asked += 1) {
    await pause(30)
    // Enters the line and leaves it at once, which is enough to break off the work.
    line.enter()()
  }
  await job
  // With the same short rest each time, eight interruptions could lead to nine beginnings. Fewer
  // than six shows that the rest grows.
  expect(begun).toBeLessThan(6)
})
