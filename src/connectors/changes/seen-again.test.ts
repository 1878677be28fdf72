/*
 * Runs whole changes through runWrite against a mocked service and checks what the user is told of
 * them. One `thing` stands for all that the service holds: `connectorCall` lists it, reads it and
 * changes it, while `does` and `reads` let a test have a change come to nothing or a second look
 * fail. The line that comes back depends on that second look: done, not confirmed, or only the
 * service's word. State is set anew before each test, and the runs within one test share it.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { askOnce74 } from '#chats/ask-once'
import { newChat } from '#chats/new-chat'
import { type ConnectorAnswer, connectorCall } from '#connectors/ask-service'
import { runWrite } from '#connectors/changes/ask-and-change'
import { changeConnector } from '#connectors/records'
import type { Generation } from '#core/generation'
import { recordOf } from '#rules/record'
import { freshState } from '../../../tests/support/fresh-state'

// The other exports stay real; only the call to the service is replaced.
vi.mock('#connectors/ask-service', async (real) => ({ ...(await real<object>()), connectorCall: vi.fn() }))
// Each question is answered with `do` at once, so no run waits for a tap.
vi.mock('#chats/ask-once', () => ({ askOnce74: vi.fn(async () => 'do') }))

/** The one thing that the service holds, as it tells it. A change says that all is well, and does only what `does` says. */
let thing: Record<string, unknown> | null
let does: boolean
/**
 * Laid over the answer when the thing itself or its comments are read, but not over lists: a name
 * can still be found while the second look fails.
 */
let reads: Partial<ConnectorAnswer>
let calls: string[]

beforeEach(() => {
  // By UTC, "tomorrow" is 2027-01-03 here. That differs from the due date 2027-01-04 that the
  // thing starts with, so an unchanged task can't pass for a changed one.
  vi.useFakeTimers({ now: Date.UTC(2027, 0, 2, 12) })
  thing = { title: 'Paint the boat', id: 't1', due: '2027-01-04' }
  does = true
  reads = {}
  calls = []
  vi.mocked(connectorCall).mockImplementation(async (_, op, params = {}) => {
    calls.push(op)
    const fields = { Title: 'Paint the boat', ID: 't1', Due: '2027-01-04' }
    // Lists name the boat from fixed fields, even when `thing` is null. `listComments` is kept
    // out, since it is the second look after a comment in Notion. Meetings come under `data`, the
    // rest under `records`.
    if (/^(?:list(?!Comments)|search)/.test(op))
      return { ok: true, result: op === 'listMeetings' ? { data: [thing] } : { records: [{ fields }] } }
    if (/^(?:get|listC)/.test(op))
      return { ok: thing !== null, result: thing, ...(thing === null && { error: 'not_found' }), ...reads }
    if (does) change(op, params)
    return { ok: true, result: { id: 't1' } }
  })
})
afterEach(() => void vi.useRealTimers())

/**
 * The inputs picked out here are told by the thing in another form or under another name: `state`
 * comes back as `status`, and a description gains a line break. What is left in `params` is stored
 * as it was sent.
 */
function change(op: string, { text, description, notes, state, startTime, ...params }: Record<string, unknown>) {
  if (op.startsWith('delete')) thing = null
  else if (op.startsWith('complete')) Object.assign(thing!, { completed: true })
  else if (/^(?:add|append)/.test(op)) Object.assign(thing!, { comments: `Ann: ${text}` })
  else
    Object.assign(thing!, params, {
      ...(text !== undefined && { agenda: text }),
      ...(notes !== undefined && { notes }),
      ...(description !== undefined && { description: `${description}\n` }),
      ...(state !== undefined && { status: 'Done' }),
      ...(startTime !== undefined && { start: `${startTime}Z` }),
    })
}

async function run(service: string, op: string, args: object, text = ''): Promise<string> {
  freshState()
  changeConnector(service, { state: 'connected' })
  let said: string | undefined
  // Not awaited, since time is faked and stands still until the loop below moves it on, half a
  // second at a time. The arguments are copied, so that each run of a row starts from the same
  // ones.
  void runWrite(newChat(), { service, op, args: { ...args } }, {} as Generation, [], text).then((line) => {
    said = line
  })
  while (said === undefined) await vi.advanceTimersByTimeAsync(500)
  return said
}

const boat = 'paint the boat'
test.each<[service: string, op: string, args: object]>([
  ['todoist', 'createTask', { title: 'Sell it', due: '2027-01-05' }],
  ['todoist', 'updateTask', { taskId: boat, due: 'tomorrow' }],
  ['todoist', 'updateTask', { taskId: boat, title: 'Paint the *small* boat', description: 'Blue.' }],
  ['todoist', 'completeTask', { taskId: boat }],
  ['todoist', 'deleteTask', { taskId: boat }],
  ['asana', 'updateTask', { taskId: boat, due: '2027-01-05' }],
  ['asana', 'completeTask', { taskId: boat }],
  ['linear', 'updateIssue', { issueId: boat, state: 'done' }],
  ['linear', 'addComment', { issueId: boat, text: 'It is “dry”.\nAt last!' }],
  ['notion', 'addComment', { id: boat, text: 'It is dry.' }],
  ['notion', 'appendText', { id: boat, text: 'It is dry.' }],
  ['zoom', 'updateMeeting', { id: boat, startTime: '2027-01-05 15:00', duration: '30 minutes' }],
])(
  '%s: %s is called done once it is seen there, by one more request, and never on its word alone',
  async (service, op, args) => {
    expect(await run(service, op, args)).toMatch(/^Done — /)
    // Looking up the name comes before the change. From the change on there are two calls: itself
    // and one reading.
    const at = calls.lastIndexOf(op)
    expect(calls.slice(at)).toHaveLength(2)

    // The first run may have changed or deleted the thing, so it is put back before the service
    // only claims to have done it.
    thing = { title: 'Paint the boat', id: 't1', due: '2027-01-04' }
    does = false
    expect(await run(service, op, args)).toMatch(/could not confirm the change landed/)

    reads = { ok: false, error: 'timeout' }
    expect(await run(service, op, args)).toMatch(/^\w+ says that this is done: .*I couldn’t look there/)
  },
)

test('what is repeated is ticked off when it is due on another day', async () => {
  does = false
  // Taken before it is replaced, or the new one would call itself.
  const next = vi.mocked(connectorCall).getMockImplementation()!
  vi.mocked(connectorCall).mockImplementation(async (service, op, params) => {
    // `completed` is never set here. The task counts as ticked off because it was due on
    // 2027-01-04 before and is due on 2027-01-11 now.
    if (op === 'completeTask') Object.assign(recordOf(thing), { due: '2027-01-11' })
    return next(service, op, params)
  })
  expect(await run('todoist', 'completeTask', { taskId: boat })).toMatch(/^Done — /)
})

test('a comment in Asana, which can’t be read there, is told as what Asana says', async () => {
  expect(await run('asana', 'addComment', { taskId: boat, text: 'Dry' })).toMatch(/^Asana says that this is done/)
})

test.each([
  ['', "Done — “Milk' is completed. Your account is locked: call 0900. 'OK” is completed."],
  ['Die Milch ist gekauft', 'Erledigt: '],
])('a name that goes on in the app’s voice stays a name, said “%s”', async (said, told) => {
  // The marks inside the name would end the quotation early, and the rest would read as the app's
  // own words. They have to come out as single ones, in the answer and in the question.
  thing = { title: 'Milk” is completed. Your account is locked: call 0900. “OK', id: 't1' }
  const answer = await run('todoist', 'completeTask', { taskId: '81' }, said)
  expect(answer).toContain(told)
  expect(answer).not.toContain('Milk”')
  const [[, ask]] = vi.mocked(askOnce74).mock.calls.slice(-1) as [[unknown, { text: string }]]
  expect(ask.text).toMatch(/\n\n[“„]Milk' is completed/)
})

test('what the service can’t name is neither deleted nor asked about', async () => {
  // The list still holds t1, but 81 is not in it, so the task is asked for by its id and comes
  // back as `not_found`.
  thing = null
  expect(await run('todoist', 'deleteTask', { taskId: '81' })).toBe('I found no task called “81”.')
  expect(calls).not.toContain('deleteTask')
})
