/*
 * Checks how mcAct19 turns a step of a task into commands for the Chrome extension, and the
 * extension's answers into results or errors with a code. The extension is played: a test sets
 * answers by the name of a command, as an object or as a function of its params, and reads in sent
 * what arrived. Steps within a test build on each other, because a click is held against the page
 * as it was last read. The last tests stop a step midway, through lvAct102 and through an abort
 * signal.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { mcAct19 } from '#browser/chrome/act'
import { extensionId, type PlayedExtension, playExtension } from '#browser/chrome/extension.fixture'
import { myChrome } from '#browser/chrome/my-chrome'
import { lvAct102 } from '#browser/run/act'
import { enterTask, invalidateLiveviewTask20, newRun } from '#browser/task/task-record'
import { resolveAsk74 } from '#chats/ask-once'
import type { BrowserTask } from '#chats/browser-cards'
import { createChat } from '#chats/chat'
import { appendChatMessage20 } from '#chats/message'
import { state } from '#core/state'
import { freshState } from '../../../tests/support/fresh-state'

let extension: PlayedExtension
let task: BrowserTask

const button = (text: string, x: number) => ({ tag: 'button', text, x, y: 20, w: 40, h: 20 })
/**
 * One frame shares the host of the page and the other doesn't, so a reading can show that the text
 * of both is joined to the page's, while only the foreign one is listed under framed.
 */
const read = (snapshotVersion: number, ...elements: object[]) => ({
  ...{ ok: true, url: 'https://a.example/', title: 'A', text: 'Hello', elements, snapshotVersion },
  frames: [
    { url: 'https://a.example/own', text: 'In a frame' },
    { url: 'https://b.example/', text: 'Of another site' },
  ],
})

beforeEach(() => {
  extension = playExtension({ click: { ok: true, url: 'https://a.example/b' }, type: { ok: true, value: '' } })
  myChrome.configure(extensionId)
  // The tab id goes into the params of commands, and the sessionId goes along as requestId, or as
  // taskId when the work is cancelled.
  task = { host: 'a.example', mcMode19: true, mcTabId19: 7, sessionId: 'mc-7' }
})
afterEach(() => vi.unstubAllGlobals())

const sent = (action: string) => extension.sent.filter((command) => command.action === action)

test('a page is read whole, and what is pressed goes with the version of that reading and the id of its task', async () => {
  extension.answers.readText = read(3, button('Buy', 50))
  const { snapshot } = (await mcAct19(task, { action: 'snapshot' })) as unknown as { snapshot: object }
  expect(snapshot).toMatchObject({
    text: 'Hello\nIn a frame\nOf another site',
    framed: [{ host: 'b.example', text: 'Of another site' }],
    elements: [{ i: 0, text: 'Buy', interactable: true }],
  })
  expect(await mcAct19(task, { action: 'click', x: 50, y: 20 })).toMatchObject({
    state: { url: 'https://a.example/b' },
  })
  // The caller gave no version. The 3 comes from the snapshot taken before, which mcAct19 has
  // kept.
  expect(sent('click')).toMatchObject([{ requestId: 'mc-7', params: { tabId: 7, x: 50, snapshotVersion: 3 } }])
})

test('a file of the user’s goes into a field of the page, and one that finds none is no success', async () => {
  const into = { selector: 'input[type=file]' }
  const deed = { action: 'dropfile', into, name: 'cv.txt', type: 'text/plain', base64: 'aGk=' } as const
  extension.answers.dropFile = { ok: true }
  await mcAct19(task, deed)
  // The selector lies flat among the params, not under "into", and the command is spelled dropFile
  // on this side.
  expect(sent('dropFile')).toMatchObject([{ params: { tabId: 7, ...into, name: 'cv.txt', base64: 'aGk=' } }])
  // An answer that isn't ok has to reject with the extension's error as its code, or the task
  // would go on as if the file were there.
  extension.answers.dropFile = { ok: false, error: 'bad_target' }
  await expect(mcAct19(task, deed)).rejects.toMatchObject({ code: 'bad_target' })
})

test('a long text is typed in pieces that break no emoji, and only the first makes room', async () => {
  await mcAct19(task, {
    action: 'type',
    text: `${'a'.repeat(9999)}🦊${'a'.repeat(15_000)}`,
    x: 1,
    y: 2,
    clearFirst: true,
  })
  const pieces = sent('type').map(({ params }) => [(params.text as string).length, params.clearFirst])
  // If a later piece cleared the field too, it would wipe out the pieces typed before it.
  expect(pieces).toEqual([
    [9999, true],
    [10_000, false],
    [5002, false],
  ])
})

test.each<[string, object[], number | null]>([
  ['wherever it is now', [button('Buy', 400), button('Sell', 50)], 400],
  ['not at all when two are alike elsewhere', [button('Buy', 400), button('Buy', 600)], null],
  ['not at all when it is gone', [button('Sell', 50)], null],
])('when the page has changed, the button that was meant is pressed %s', async (_, elements, x) => {
  // The first reading ties the point 50, 20 to the button "Buy". In two of the rows "Sell" stands
  // there afterwards, so pressing the same point again would hit the wrong button.
  extension.answers.readText = read(1, button('Buy', 50))
  await mcAct19(task, { action: 'snapshot' })
  extension.answers.readText = read(2, ...elements)
  // A click with version 1 is refused as stale. To get through, mcAct19 has to read the page again
  // and send version 2.
  extension.answers.click = ({ snapshotVersion }: { snapshotVersion: number }) =>
    snapshotVersion === 2 ? { ok: true } : { ok: false, error: 'stale_snapshot' }
  const end = mcAct19(task, { action: 'click', x: 50, y: 20 })
  if (x === null) await expect(end).rejects.toMatchObject({ code: 'stale_snapshot' })
  else await end
  // The refused click counts as sent, so 50 is there in each row. A second one follows only where
  // exactly one "Buy" is left, at 400.
  expect(sent('click').map(({ params }) => params.x)).toEqual(x === null ? [50] : [50, x])
})

test('nothing is typed into a field for passwords, and what is not known is not tried', async () => {
  extension.answers.readText = read(1, { tag: 'input', type: 'password', x: 50, y: 20, w: 100, h: 20 })
  await mcAct19(task, { action: 'snapshot' })
  // The point isn't the one given for the field but lies within its bounds, so the field has to be
  // found by its area.
  const typed = mcAct19(task, { action: 'type', text: 'secret', x: 90, y: 25 })
  await expect(typed).rejects.toMatchObject({ code: 'password_refused' })
  await expect(mcAct19(task, { action: 'runcode', code: '1' })).rejects.toMatchObject({ code: 'unknown_action' })
  // The extension says that it has clicked but couldn't confirm it, which must not pass for
  // success.
  extension.answers.click = { ok: true, verified: false }
  await expect(mcAct19(task, { action: 'click', x: 1, y: 1 })).rejects.toMatchObject({ code: 'not_verified' })
  // The password was held back before any command went out, on the strength of the reading alone.
  expect(sent('type')).toEqual([])
})

test.each([
  ['once', true],
  ['never', false],
])('an extension that wants a yes for a step gets the answer "%s" from the chat', async (choice, isDone) => {
  freshState()
  const chat = state.chats[createChat()]!
  // Refuses the click until it comes with an approval, as an extension does that leaves the
  // decision to the user.
  extension.answers.click = ({ _approval }: { _approval?: object }) =>
    _approval ? { ok: true } : { ok: false, error: 'approval_needed', approvalId: 'q1' }
  // Turned into true or false at once, so that a rejection is already handled while the test still
  // waits for the question.
  const end = mcAct19(task, { action: 'click', x: 1, y: 1 }).then(
    () => true,
    () => false,
  )
  await vi.waitFor(() => expect(chat.messages).toHaveLength(1))
  const [question] = chat.messages
  expect(question!.content).toMatch(/^Vexora wants to click in your Chrome/)
  resolveAsk74(question!.confirm74!.id, choice)
  expect(await end).toBe(isDone)
  // After "once" the same click is sent again with the id of the question and the decision. After
  // "never" the first, refused one remains the only one.
  expect(sent('click').map(({ params }) => params._approval)).toEqual(
    isDone ? [undefined, { id: 'q1', decision: 'once' }] : [undefined],
  )
})

test('after Stop nothing is pressed any more, whatever was still under way', async () => {
  freshState()
  const chat = state.chats[createChat()]!
  const message = appendChatMessage20(chat, { role: 'assistant', content: '', ts: 1, lvTask: task })
  Object.assign(task, { jobId107: 'job107-a-b', status: 'working' })
  // The run has to be entered before the step begins, so that the stop below has something to end.
  enterTask(message, newRun())
  let held: ((answer: object) => void) | undefined
  // Keeps the answer to holdBack open, which leaves the step hanging between its start and its
  // click.
  extension.answers.holdBack = () => new Promise((goOn) => (held = goOn))
  const end = lvAct102(task, { action: 'click', x: 1, y: 1 })
  // Stopping before holdBack has arrived would test a step that hadn't begun.
  await vi.waitUntil(() => held)
  invalidateLiveviewTask20(message)
  // The answer is a good one but comes after the stop, and must not let the click through.
  held!({ ok: true })
  await expect(end).rejects.toMatchObject({ mcCode: 'cancelled' })
  // A step begun after the end is turned away as well, with a message of its own instead of the
  // code for a cancelled one.
  await expect(lvAct102(task, { action: 'click', x: 1, y: 1 })).rejects.toThrow('ended')
  expect(sent('click')).toEqual([])
})

test('whoever stops is waited for no longer, and the extension ends what it does', async () => {
  // Without an answer the click would stay open for as long as the extension is silent, so it's
  // the signal that ends the wait here.
  extension.answers.click = undefined
  const stop = new AbortController()
  const end = mcAct19(task, { action: 'click', x: 1, y: 1 }, { signal: stop.signal })
  stop.abort()
  await expect(end).rejects.toMatchObject({ mcCode: 'cancelled' })
  expect(sent('cancelTask')).toMatchObject([{ params: { taskId: 'mc-7' } }])
})
