/*
 * Says the same wish bluntly, politely and in a roundabout way, and checks that it reaches the
 * same function of the app. The login form and the background job are replaced by spies on `late`,
 * which are cleared before each test so that calls don't add up.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import '#browser/offers'
import '#schedule/offers'
import { late } from '#core/late'
import { wholeTurns } from '#turn/whole-turn.fixture'
import { isAnswering } from '../../../tests/support/model-server'

// One polite word decides nothing: whoever reads orders by their words gets them without it, and the rest is for a model.

const around = wholeTurns()
const openLoginForm = vi.fn()
const submitBackgroundJob = vi.fn(async () => ({ jobId: 'j' }))
beforeEach(() => {
  // The other members of `VexoJobs20` are kept, as code on the way to the job may need them.
  Object.assign(late, { openLoginForm, VexoJobs20: { ...late.VexoJobs20, submitBackgroundJob } })
  openLoginForm.mockClear()
  submitBackgroundJob.mockClear()
})

// An empty block means that the model just says "All right.", so the form has to come from the
// words of the message alone.
test.each([
  ['Save my login for shop.example', ''],
  ['pls save my login for shop.example', ''],
  ['I need you to keep my login for shop.example somewhere safe', '```login\nsave | shop.example\n```'],
])('“%s” leads to the form for it', async (message, block) => {
  around.models.when(isAnswering, () => block || 'All right.')
  await around.say(message)
  expect(openLoginForm.mock.calls.map(([site]) => site)).toEqual(['shop.example'])
})

test.each([
  ['Could you answer this in the background: why is the sky blue?', ''],
  ["While I'm away, find out why the sky is blue", '```background\nwhy is the sky blue?\n```'],
])('“%s” is done by the relay', async (message, block) => {
  // Some requests want a yes or no and get their "Yes."; the others get the block, or plain words
  // where there is none.
  around.models.when(isAnswering, ({ question }) => (/yes or no/.test(question) ? 'Yes.' : block || 'All right.'))
  await around.say(message)
  expect(submitBackgroundJob.mock.calls[0]).toMatchObject([
    'research',
    { prompt: 'why is the sky blue?' },
    expect.any(String),
  ])
})
