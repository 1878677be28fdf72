/*
 * Sends background jobs from a page to a local relay, which asks a scripted model server, and
 * checks what reaches the chat. Every request of the page passes a replaced fetch, where way
 * decides whether it gets through, so a test can break the connection at a chosen step. A job is
 * handed over with submitBackgroundJob, and tendJobs then brings results or failures into the chat
 * and clears what is settled from pendingJobs.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { newChat } from '#chats/new-chat'
import type { Chat } from '#core/records'
import { state } from '#core/state'
import { restartJob, submitBackgroundJob, tendJobs } from '#schedule/background-jobs'
import { pendingJobs } from '#schedule/pending-jobs'
import { freshState } from '../../tests/support/fresh-state'
import type { LocalApp } from '../../tests/support/local-app'
import { reachLocalRelay } from '../../tests/support/local-relay'
import { type ScriptedModels, startModels } from '../../tests/support/model-server'

let models: ScriptedModels
let relay: LocalApp
let chat: Chat
/** What becomes of the page's requests. */
let way: (request: string) => 'open' | 'closed' | 'answer lost' | number

beforeEach(async () => {
  freshState()
  models = await startModels()
  relay = reachLocalRelay({ MODEL_URL: models.url })
  way = () => 'open'
  // Taken before the stub is set, or the stub would call itself without end.
  const reach = fetch
  vi.stubGlobal('fetch', async (address: string, options: RequestInit = {}) => {
    const state = way(`${options.method ?? 'GET'} ${new URL(address, location.origin).pathname}`)
    if (typeof state === 'number') return Response.json({}, { status: state })
    // With "closed" the relay never hears of the request. With "answer lost" it does the work and
    // only the page doesn't learn of it, which is how a repeated request could do something twice.
    const answer = state === 'closed' ? null : await reach(address, options)
    if (!answer || state === 'answer lost') throw new TypeError('offline')
    return answer
  })
  chat = newChat('Sky', { id: 'c1' })
  state.chats = { c1: chat }
})
afterEach(async () => {
  vi.unstubAllGlobals()
  await models.close()
})

const ask = (prompt = 'Why is the sky blue?') => submitBackgroundJob('research', { prompt }, 'c1')
/**
 * A letter keeps its full text in its body, so that is read in place of the content.
 */
const said = () => chat.messages.map(({ content, letter104 }) => letter104?.body ?? content)
const reply = `Here's the result for "Why is the sky blue?":\n\nBecause of the air.`

test('the answer comes into the chat once, whatever is lost on the way', async () => {
  models.when(() => true, 'Because of the air.')
  // The relay has the job but the page can't know, so it counts as queued and must not be run a
  // second time.
  way = (request) => (request === 'POST /relay/jobs' ? 'answer lost' : 'open')
  expect(await ask()).toEqual({ queued: true })
  way = () => 'closed'
  await tendJobs()
  expect(said()).toEqual([])
  way = (request) => (request.startsWith('DELETE') ? 'answer lost' : 'open')
  // Two rounds at once, with the removal left unconfirmed, are the likeliest way to a doubled
  // reply.
  await Promise.all([tendJobs(), tendJobs()])
  await tendJobs()
  expect(said()).toEqual([reply])
  expect(models.asked).toHaveLength(1)
  expect(pendingJobs.all()).toEqual([])
})

// The status comes from the replaced fetch. Only 400 is final and leaves nothing waiting; after
// the others the job stays to be sent later.
test.each([
  [503, { queued: true }, 1],
  [429, { queued: true }, 1],
  [401, { queued: true }, 1],
  [400, { error: true }, 0],
])('a relay that says %i', async (status, outcome, waiting) => {
  way = () => status
  expect(await ask()).toEqual(outcome)
  expect(pendingJobs.all()).toHaveLength(waiting)
})

test('what waited and is then refused, and what has failed, is told with the reason', async () => {
  way = () => 'closed'
  await ask()
  // The job was already promised as queued, so its refusal now has to be told in the chat.
  way = () => 400
  await tendJobs()
  way = () => 'open'
  await ask('')
  await tendJobs()
  expect(said()).toEqual([
    `The background job failed: the relay refused it for "Why is the sky blue?". Say 'try again' and I'll start it over.`,
    `The background job failed: nothing was asked. Say 'try again' and I'll start it over.`,
  ])
  models.when(() => true, 'Because of the air.')
  // The failure message itself carries what is needed to start the job over.
  expect(await restartJob(chat.messages[0]!.failedJob!, 'c1')).toMatchObject({ ok: true })
  await tendJobs()
  expect(said().at(-1)).toBe(reply)
})

test('several at once all arrive, a long one as a letter, and nothing for a chat that is gone', async () => {
  const long = 'Air scatters blue light. '.repeat(30).trim()
  models.when(({ question }) => question === 'Long?', long)
  models.when(({ question }) => question === 'Short?', 'Yes.')
  state.chats.c2 = newChat('Gone', { id: 'c2' })
  await submitBackgroundJob('research', { prompt: 'Short?' }, 'c2')
  // The chat goes while its job is under way. Its "Yes." must not land in c1, where the same
  // question is asked as well.
  delete state.chats.c2
  await ask('Long?')
  await ask('Short?')
  // The relay works on its own time, so each try tends the jobs again until both replies are
  // there.
  await expect
    .poll(async () => {
      await tendJobs()
      return said()
    })
    .toEqual([long, `Here's the result for "Short?":\n\nYes.`])
  expect(pendingJobs.all()).toEqual([])
  // Asks the relay too, since an empty list on the page doesn't show that the jobs were removed
  // there, the one of the deleted chat included.
  const left = await relay.ask('/relay/jobs', { headers: credentials() })
  expect(await left.json()).toEqual({ jobs: [] })
})

const credentials = () => ({
  'X-Vexo-Install': localStorage.getItem('vexora_install_id')!,
  'X-Vexo-Secret': localStorage.getItem('vexora_install_secret')!,
})

test('a build that the page does itself is neither waited for nor told of', async () => {
  await submitBackgroundJob('build', { prompt: 'Dice', workerBuild144: true }, 'c1')
  await tendJobs()
  // The entry is still pending after a round of tending, marked as an anchor and with a job id,
  // while no model was asked.
  expect(pendingJobs.all()).toMatchObject([{ anchor: true, jobId: expect.stringMatching(/^job_/) }])
  expect(said()).toEqual([])
  expect(models.asked).toEqual([])
})
