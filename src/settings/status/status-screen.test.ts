/*
 * Runs the Status screen as a user meets it: work is put into the state, the screen is painted
 * into a real `main`, and its texts are compared. Buttons are pressed through `presses` and
 * `changes`, mostly with the id a row would carry. Time is faked, so each duration follows from
 * how far a test moves the clock. `shown` draws before it reads; `texts` only reads what is there.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { buildLog } from '#builder/job/activity'
import { askOnce74 } from '#chats/ask-once'
import { logChatEvent20 } from '#chats/event-log'
import { newChat } from '#chats/new-chat'
import { VexoraLogs129 } from '#core/console-log'
import { writeDevice } from '#core/device-store'
import { VexoraActivity102 } from '#core/done-by-itself'
import { late } from '#core/late'
import type { Chat } from '#core/records'
import { genStart, isAnswering } from '#core/running'
import type { RunningWork } from '#core/running-work'
import { readyToSay } from '#core/says'
import { state } from '#core/state'
import { paint } from '#kit/markup'
import { _readQueue, queueMessage } from '#relay/offline-queue'
import { settingsSays } from '#settings/says'
import { dropResolver105, recordApproval105 } from '#settings/status/records'
import { liveStatusNow148 } from '#settings/status/running'
import { changes, closed, draw, opened, presses } from '#settings/status/status-screen'
import { freshState } from '../../../tests/support/fresh-state'

let chat: Chat

// Every test begins at the same moment with one chat called "Trip". `closed` is needed because the
// open tab and the timer live in the module and would otherwise carry over from the test before.
beforeEach(() => {
  vi.useFakeTimers({ now: 1_000_000_000_000 })
  freshState()
  Object.assign(late, { recordApproval105, dropResolver105 })
  document.body.innerHTML = '<main></main>'
  closed()
  chat = newChat()
  chat.title = 'Trip'
  state.chats[chat.id] = chat
})

/**
 * Paints the screen anew and returns its texts. The summary line comes first on the Activity tab,
 * so a row of work is found from index 1 on.
 */
function shown(): string[] {
  const main = document.querySelector('main')!
  paint(main, draw())
  return texts(main)
}

/**
 * Takes the summary line, the rows and a note right below a heading. Runs of blanks become one, so
 * the layout of the templates doesn't matter.
 */
const texts = (root: ParentNode) =>
  Array.from(root.querySelectorAll('.status-now, .row, h2 + .setting-note'), (one) =>
    one.textContent!.replace(/\s+/g, ' ').trim(),
  )

test('a turn shows its latest step and its times while it runs, and stops for real', () => {
  const turn = genStart(chat.id)
  // Ties the turn to its events. The later event of another run must not become its latest step.
  turn.runId83 = 'run1'
  vi.advanceTimersByTime(3000)
  logChatEvent20(chat, 'tool-result', { runId: 'run1', title: '✓ Searched' })
  logChatEvent20(chat, 'tool-result', { runId: 'another', title: 'Elsewhere' })
  // Together with the 3000 ms before, this makes 7,500,000 ms, or 125m 0s. The step was logged
  // after the first three seconds, hence 124m 57s since the last activity.
  vi.advanceTimersByTime(7_497_000)
  expect(shown()).toEqual([
    'Answering in "Trip" — Searched — 125m 0s',
    'Answering in "Trip" Generation running · running 125m 0s · last activity 124m 57s ago Stop',
  ])
  // From here the timer runs. The next line to be checked is read with `texts`, which paints
  // nothing, so the two added seconds can only come from the timer.
  opened()
  vi.advanceTimersByTime(2000)
  expect(texts(document)[0]).toBe('Answering in "Trip" — Searched — 125m 2s')
  presses.stop(document.querySelector<HTMLElement>('[data-press="stop"]')!.dataset.id!)
  // The turn has to be gone from the running ones and its signal aborted; a row that merely
  // disappears would not be enough.
  expect([isAnswering(chat.id), turn.controller.signal.aborted]).toEqual([false, true])
  expect(shown()).toEqual(['Nothing running'])
})

test('a turn that has asked the user something isn’t called running', async () => {
  genStart(chat.id)
  // The promise is left alone, as nobody answers in this test.
  void askOnce74(chat, { text: 'Shall I book it?' })
  // The async form also lets promises settle, which the question needs to get through.
  await vi.advanceTimersByTimeAsync(4000)
  expect(shown()[1]).toMatch(/^Answering in "Trip" Waits for your answer · waiting 4s/)
  presses.stop(`gen:${chat.id}`)
  expect(shown()).toEqual(['Nothing running'])
})

test('a message that waits for a connection can be held back, and sent again from its chat', () => {
  // The message in the chat carries the id of the queued entry, which links the two.
  const entry = queueMessage('Book the ferry', chat.id)!
  chat.messages.push({ role: 'user', content: 'Book the ferry', ts: 1, queueId20: entry.id, sendState20: 'sending' })
  vi.advanceTimersByTime(4000)
  expect(shown()[1]).toBe('Waiting for a connection in "Trip" Book the ferry · waiting 4s Don’t send')
  presses.stop(`queue:${entry.id}`)
  // Holding it back empties the queue and marks the message as failed, the state from which it can
  // be sent again.
  expect([_readQueue(), chat.messages[0]!.sendState20]).toEqual([[], 'failed'])
})

test('what another tab answers shows too, and is left to that tab', () => {
  chat.messages.push({ role: 'user', content: 'Hi', ts: 1, id20: 'm1' })
  // Stands for a turn of another tab, last heard from two seconds ago. Its row has neither a
  // running time nor a Stop button.
  writeDevice('vexora-turn:m1', { tab: 'another', at: Date.now() - 2000 })
  expect(shown()).toEqual([
    'Answering in "Trip" — In another tab',
    'Answering in "Trip" In another tab · last activity 2s ago',
  ])
})

test('a build shows what it is at, and is stopped from here', () => {
  // Nine seconds before now and four after make the 13s. The log entry is written now, so its
  // activity is 4s old.
  chat.buildJob = { status: 'building', current: 'index.html', startedAt: Date.now() - 9000 }
  buildLog(chat.buildJob, '📄', 'Wrote app.css')
  vi.advanceTimersByTime(4000)
  expect(shown()).toEqual([
    'Building in "Trip" — Writing index.html — 13s',
    'Building in "Trip" Writing index.html · running 13s · last activity 4s ago Wrote app.css Stop build',
  ])
  // A spy takes the place of the real stop, so the build goes on until its status is set to done
  // below.
  late.buildStop = vi.fn()
  presses.stop(`build:${chat.id}`)
  expect(late.buildStop).toHaveBeenCalledWith(chat.id)
  chat.buildJob.status = 'done'
  expect(shown()[0]).toBe('Nothing running')
})

test('a title comes in the language of its chat', async () => {
  chat.messages.push({ role: 'user', content: 'Bau mir bitte eine Seite für unseren Flohmarkt', ts: 1 })
  chat.buildJob = { status: 'building', current: 'index.html', startedAt: Date.now() }
  await readyToSay(chat)
  // Cutting at the closing German quote leaves just the start of the summary line and of the row,
  // enough to tell the language.
  expect(shown().map((text) => text.split('“')[0])).toEqual(['Baut in „Trip', 'Baut in „Trip'])
})

test.each([
  ['en', 'Working in the browser on a.example', 'Answering in "Trip" — Thinking…'],
  ['de', 'Im Browser an der Arbeit auf a.example', 'Antwortet in „Trip“ — Thinking…'],
  ['es', 'Trabajando en el navegador en a.example', 'Respondiendo en «Trip» — Thinking…'],
  ['fr', 'Au travail dans le navigateur sur a.example', 'Répond dans « Trip » — Thinking…'],
  ['it', 'Al lavoro nel browser su a.example', 'Risponde in «Trip» — Thinking…'],
  ['pt', 'Trabalhando no navegador em a.example', 'Respondendo em “Trip” — Thinking…'],
  ['zh', '正在浏览器中处理 a.example', '正在“Trip”中回答 — Thinking…'],
])('in %s it says “%s”', async (tongue, inBrowser, answering) => {
  await readyToSay({ tongue })
  const { retell } = settingsSays({ tongue })
  const titles = ['Working in the browser on a.example', 'Answering in "Trip" — Thinking…']
  // The sentence is retold, while the site, the chat title and the step "Thinking…" stay as they
  // are.
  expect(titles.map((title) => retell('running', title))).toEqual([inBrowser, answering])
})

test('the first line tells of what matters most, not of what began last', () => {
  // Id, kind and title are the same word, so the result names the kind that was chosen.
  const work = (kind: RunningWork['kind'], more = {}) => ({ id: kind, kind, title: kind, startedAt: 1000, ...more })
  const build = work('build', { about: 'verifying', startedAt: 5000 })
  expect(liveStatusNow148([build, work('job')], 8000)).toBe('build — verifying — 3s')
  // The generation wins although the build is first in the list. Its start of 0 is unknown, so no
  // duration follows.
  expect(liveStatusNow148([build, work('generation', { startedAt: 0 })], 8000)).toBe('generation')
  expect(liveStatusNow148([build, work('generation', { trouble: 'Quiet.' })], 8000)).toBe('Quiet.')
})

test('what a chat asks for can be allowed here, and the record then says what came of it', async () => {
  // Its page is gone, and nobody waits for it any more.
  const former = recordApproval105(state.approvals105, { title: 'Former', at: 1 })
  // Asked by the chat itself, so somebody really waits for this answer.
  const answer = askOnce74(chat, { text: 'Send this mail?', buttons: [{ id: 'yes', label: 'Send' }] })
  await vi.advanceTimersByTimeAsync(0)
  // Recorded without a resolver but just now, so it still counts as open. The one at time 1 is
  // long expired, which leaves two rows out of three records.
  recordApproval105(state.approvals105, { title: 'Old', at: Date.now() })
  presses.tab('approvals')
  expect(shown()).toHaveLength(2)
  // The newest stands first: "Old", then the question of the chat, then the former one.
  const [old, asked] = state.approvals105.list
  presses.allow(asked!.id)
  presses.allow(old!.id)
  // Allowing on the screen settles the promise in the chat with the id of its button.
  expect(await answer).toBe('yes')
  // Rows keep the order of the list, not the order in which they were decided.
  const [late, done] = shown()
  expect(late).toContain('Allowed too late — nothing went ahead.')
  expect(done).toMatch(/^Approval Allowed · Trip · .* Send this mail\? Allowed — the action already happened\./)
  presses.removeApproval(old!.id)
  // Removing takes away that one record; the former one stays in the store though it isn't drawn.
  expect(state.approvals105.list).toEqual([asked, former])
})

test('the log shows lines from the chosen level on, without any key, and only when it is wanted', () => {
  // Built to look like a key, so that there is something to redact.
  const key = `sk-${'a1B2'.repeat(10)}`
  VexoraLogs129.push('INFO', ['started', { fast: true }])
  VexoraLogs129.push('ERROR', [new Error('no answer'), key])
  presses.tab('logs')
  expect(shown().join()).not.toContain('started')
  changes.logs('on')
  // The error was pushed last and therefore comes first.
  expect(shown().filter((text) => /started|no answer/.test(text))).toEqual([
    expect.stringMatching(/^no answer \S.*ERROR/),
    expect.stringMatching(/^started {"fast":true}INFO/),
  ])
  expect(document.body.textContent).not.toContain(key)
  presses.level('WARN')
  expect(shown().join()).not.toContain('started')
  presses.clearLogs()
  // Asked at the lowest level, to show that the log itself is empty and not just filtered.
  expect(VexoraLogs129.list('DEBUG')).toEqual([])
  // The switch outlives `closed`, so it is turned off by hand for the tests that follow.
  changes.logs('')
})

test('what was done last is told in whole words', () => {
  // The limit is 80 characters. The text up to "is in" takes 72, and the next word would make it
  // 81, so the cut falls before it.
  const text = 'Finished the turn you sent while offline: "And a fox?" — the reply is in "Animals of the forest"'
  VexoraActivity102.record('offline-turn', text)
  expect(liveStatusNow148([], Date.now())).toMatch(
    /^Nothing running — last: .*"And a fox\?" — the reply is in… — \d+s ago$/,
  )
})
