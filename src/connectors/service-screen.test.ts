/*
 * Uses the detail screen as a user would, through a fixture that types, presses buttons by their
 * label and reads the text. `screen.answers` holds what the server replies and can be changed in
 * the middle of a test, and `screen.sent` lists the requests by name. Records are prepared with
 * `changeConnector` and checked with `connectorRecord`. What depends on an answer is awaited with
 * `expect.poll`, because the screen is repainted some time after the press.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { accountConnected } from '#connectors/after-sign-in'
import { detailScreen } from '#connectors/detail-screen.fixture'
import { changeConnector, connectorRecord, keepCustomConnectors } from '#connectors/records'
import { signInOf } from '#connectors/sign-in'
import { late } from '#core/late'
import { paintNow } from '#core/shows'
import { state } from '#core/state'
import { RELAY65 } from '#relay/deployment'
import { state as fleet } from '#relay/nodes'

const key = 'ghp_the-key-of-ann-1234'
const works = { ok: true, valid: true, probed: true }
/**
 * A stored and proven key that only reads, as the starting point for tests that don't begin with
 * adding one. Where a test needs a key that writes or lacks something, it spreads this and
 * overrides the field.
 */
const kept = { keyFingerprint: '1234', keyClass: 'read', keyProof: 'verified', state: 'connected' } as const

test('a key is typed, proven and removed, and stays nowhere in the app', async () => {
  const screen = detailScreen({ key: { ok: true, fingerprint: '1234' }, status: works })
  await screen.open('github')
  // The spaces around the key have to be cut off: the request below holds the bare key.
  screen.type('Paste your API key', ` ${key} `)
  screen.press('Add key')
  await expect.poll(screen.text).toContain('Key ••••1234 — asks before each change')
  expect(screen.text()).toContain('Connected · asks before each change')
  expect(screen.sent('key')).toEqual([{ service: 'github', key }])
  // Looks through the shared state, the local storage and the page at once, since a copy in any of
  // them would break the promise in the test's name.
  expect(JSON.stringify(state) + JSON.stringify({ ...localStorage }) + document.body.innerHTML).not.toContain(key)

  screen.press('Remove key')
  await expect.poll(screen.buttons).toContain('Confirm remove')
  // First the server refuses. The key then has to count as stored, and the whole way with its
  // question begins again.
  screen.answers['key-remove'] = { ok: false }
  screen.press('Confirm remove')
  await expect.poll(screen.text).toContain('The key could not be removed — it is still stored.')
  expect(screen.buttons()).toContain('Remove key')
  screen.answers['key-remove'] = { ok: true }
  screen.press('Remove key')
  await expect.poll(screen.buttons).toContain('Confirm remove')
  screen.press('Confirm remove')
  await expect.poll(screen.buttons).toContain('Add key')
  // `toEqual` treats a field that is `undefined` like an absent one, so the fields of the key may
  // be either.
  expect(connectorRecord('github')).toEqual({ state: 'disconnected' })
})

test('one tap on “Remove key” removes nothing', async () => {
  // Only the timeouts are faked, so that everything else that the screen waits for goes on as
  // usual.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const screen = detailScreen()
  changeConnector('github', kept)
  await screen.open('github')
  screen.press('Remove key')
  // The question is still there after 2900 ms and gone after 200 more, so it has to lapse between
  // 2900 and 3100 ms.
  await vi.advanceTimersByTimeAsync(2900)
  expect(screen.buttons()).toContain('Confirm remove')
  await vi.advanceTimersByTimeAsync(200)
  vi.useRealTimers()
  expect(screen.buttons()).toContain('Remove key')
  expect(screen.sent('key-remove')).toEqual([])
})

test('a refused key says why, and leaves an empty field', async () => {
  const screen = detailScreen({ key: { ok: false, error: 'key_storage_unavailable' } })
  await screen.open('github')
  screen.type('Paste your API key', key)
  screen.press('Add key')
  await expect.poll(screen.text).toContain('API-key storage is not set up')
  // A refused key mustn't stay in the field either, so the user has to paste it again.
  expect(document.querySelector<HTMLInputElement>('#connectorKey')!.value).toBe('')
  // A refusal must not leave a half-made record behind.
  expect(connectorRecord('github')).toBeUndefined()
})

// Each row pairs an answer to `key-verify` with the line the user reads: no service, a key that
// was refused, one that couldn't be checked, and one that lacks a second value. In each case the
// line has to say that the old key is still there.
test.each([
  [{ ok: false }, "I couldn't reach the service just now — the old key is still in place."],
  [{ ok: true, valid: false, reason: 'token_invalid' }, 'That key was not accepted — the old key is still in place.'],
  [{ ok: true, valid: false }, "I couldn't check that key just now — the old key is still in place."],
  [
    { ok: true, valid: false, reason: 'not_configured', missing: 'customerId' },
    'Add the missing Customer ID to finish setup. The old key is still in place.',
  ],
])('a new key about which the server says %j does not replace the old one', async (answer, line) => {
  const screen = detailScreen({ 'key-verify': answer })
  changeConnector('uber', kept)
  await screen.open('uber')
  screen.press('Replace key')
  await expect.poll(screen.buttons).toContain('Check new key')
  screen.type('{"clientId"', 'new')
  screen.press('Check new key')
  await expect.poll(screen.text).toContain(line)
  // Two things at once: nothing was sent to be stored, and there is no question that offers to
  // store it all the same.
  expect([screen.sent('key'), screen.buttons().includes('Confirm')]).toEqual([[], false])
})

test('a key that nobody can try replaces the old one only after a yes, and may write no more', async () => {
  // With `probed: false` the server says that it accepts the key but hasn't tried it. This is what
  // leads to the question before the old one is replaced.
  const screen = detailScreen({
    'key-verify': { ok: true, valid: true, probed: false },
    key: { ok: true, fingerprint: '9999' },
    status: { ok: true, valid: true },
  })
  // The old key may write. The new one has to start without that right, which is why “asks before
  // each change” is expected after Confirm.
  changeConnector('uber', { ...kept, keyClass: 'write' })
  await screen.open('uber')
  screen.press('Replace key')
  await expect.poll(screen.buttons).toContain('Check new key')
  screen.type('{"clientId"', 'new')
  screen.type('Customer ID', 'c-1')
  screen.press('Check new key')
  await expect.poll(screen.buttons).toContain('Cancel')
  // Cancel must keep what was typed: the second check is made without typing again, and `new` and
  // `c-1` still arrive in the request.
  screen.press('Cancel')
  await expect.poll(screen.buttons).not.toContain('Confirm')
  screen.press('Check new key')
  await expect.poll(screen.buttons).toContain('Confirm')
  screen.press('Confirm')
  await expect.poll(screen.text).toContain('Key ••••9999 — asks before each change — saved, not yet verified.')
  // Allowing writes doesn't send the key a second time, so the list of `key` requests below has a
  // single entry.
  screen.press('Add')
  await expect.poll(screen.text).toContain('Key ••••9999 — writes allowed')
  expect(screen.sent('key')).toEqual([{ service: 'uber', key: 'new', extras: { customerId: 'c-1' } }])
})

test('what is still missing beside a key can be typed at once', async () => {
  const screen = detailScreen()
  // The key is stored, but its proof failed for want of a second value. The fields have to be open
  // then without a press on “Replace key”.
  changeConnector('uber', { ...kept, keyProof: 'not-configured', keyProofMissing: 'customerId' })
  await screen.open('uber')
  expect(screen.text()).toContain(
    'Key ••••1234 — asks before each change — add the missing Customer ID to finish setup.',
  )
  expect(screen.buttons()).toContain('Check new key')
})

test('an operation runs with what was typed, and its answer stays where it was asked for', async () => {
  // One object of the list becomes one line, with its values joined: `Cold` and `7` give “• Cold —
  // 7”.
  const screen = detailScreen({ call: { ok: true, result: { issues: [{ title: 'Cold', number: 7 }] } } })
  changeConnector('github', kept)
  await screen.open('github')
  await expect.poll(screen.buttons).toContain('List Issues')
  screen.press('List Issues')
  await expect.poll(screen.buttons).toContain('Run')
  // The required field is still empty, so this run has to end with a message and without a
  // request. The list further down has only the call of the second run.
  screen.press('Run')
  await expect.poll(screen.text).toContain('Repository is needed.')
  // The spaces are cut off only in what is sent. The field itself keeps them, as the last line of
  // the test shows.
  screen.type('Owner', ' ann ')
  screen.type('Repository (required)', 'lakes')
  screen.press('Run')
  await expect.poll(screen.text).toContain('• Cold — 7')
  expect(screen.sent('call')).toMatchObject([
    { service: 'github', op: 'listIssues', params: { owner: 'ann', repo: 'lakes' } },
  ])
  // Folding the card away and opening it again must not lose what was typed.
  screen.press('List Issues')
  await expect.poll(screen.buttons).not.toContain('Run')
  screen.press('List Issues')
  await expect.poll(screen.buttons).toContain('Run')
  expect(document.querySelector<HTMLInputElement>('[name=owner]')!.value).toBe(' ann ')
})

test('what changes something needs the leave of the user, and what destroys something a yes each time', async () => {
  const screen = detailScreen({ call: { ok: true, result: { deleted: 't1' } } })
  changeConnector('todoist', kept)
  await screen.open('todoist')
  screen.press('Delete Task')
  await expect.poll(screen.buttons).toContain('Run')
  screen.type('Task', 't1')
  // There are two barriers, one after the other. This run stops because the key may not write, the
  // next one because deleting needs a yes, and only Confirm sends the call.
  screen.press('Run')
  await expect.poll(screen.text).toContain('Writes are off for this key. Tap Add on the write permission above')
  screen.press('Add')
  await expect.poll(screen.text).toContain('read and write access')
  screen.press('Run')
  await expect.poll(screen.text).toContain('This cannot be undone — tap Confirm to run it.')
  expect(screen.sent('call')).toMatchObject([])
  screen.press('Confirm')
  await expect.poll(screen.text).toContain('Deleted: t1')
  expect(screen.sent('call')).toMatchObject([{ service: 'todoist', op: 'deleteTask', params: { taskId: 't1' } }])
})

test('the server stops what it does by itself with a service, and goes on with just that', async () => {
  // Of the three tasks only `a` is to be stopped for GitHub: `b` watches another service, and `c`
  // names GitHub but is of another kind.
  const watch = (id: string, service: string) => ({ id, kind: 'watch', on: true, extra: { watch: { service } } })
  const tasks = [watch('a', 'github'), watch('b', 'gmail'), { ...watch('c', 'github'), kind: 'say' }]
  const screen = detailScreen({ tasks: { ok: true, tasks } })
  for (const task of tasks) {
    // A request with `enabled` switches the task, and one without it only reads. It changes the
    // very object in `tasks`, so `running` sees the outcome.
    screen.answers[task.id] = ({ enabled }) => {
      if (enabled !== undefined) task.on = enabled === true
      return { ok: true, task }
    }
  }
  await screen.open('github')
  const running = () => tasks.filter(({ on }) => on).map(({ id }) => id)
  const choose = (value: string) => {
    const field = document.querySelector<HTMLSelectElement>('[name=background]')!
    field.value = value
    // Setting `value` from code fires no event, so the change has to be announced by hand. It
    // bubbles, as one made by the user would.
    field.dispatchEvent(new Event('change', { bubbles: true }))
  }
  choose('deny')
  // `bgPaused` remembers what was stopped by this choice, so that Allow can start just that again.
  // Afterwards the list has to be gone from the record.
  await expect.poll(() => connectorRecord('github')).toEqual({ bgSync: 'deny', bgPaused: ['a'] })
  expect(running()).toEqual(['b', 'c'])
  choose('allow')
  await expect.poll(() => connectorRecord('github')).toEqual({ bgSync: 'allow' })
  expect(running()).toEqual(['a', 'b', 'c'])

  // When `a` can't be stopped, the user has to be told, since the job may go on running.
  screen.answers.a = { ok: false }
  choose('deny')
  await expect
    .poll(() => document.querySelector('#notify20')!.textContent)
    .toContain('Some scheduled jobs of GitHub could not be stopped — try again.')
})

test('a file that was made elsewhere goes to the service from here, and is done with then', async () => {
  const screen = detailScreen({ call: { ok: true, result: { title: 'Lakes' } } })
  const done = vi.fn()
  const args = { title: 'Lakes', text: 'They are cold.' }
  // Only one service has something prepared. `done` is what tells its maker that the service has
  // taken it.
  late.preparedCall = async (service) => (service === 'gdocs' ? { op: 'createDoc', args, done } : null)
  const scroll = vi.fn()
  Element.prototype.scrollIntoView = scroll
  await screen.open('gdocs')
  // `mock.contexts` holds the `this` of each call, and so the element that was scrolled to: the
  // card of the prepared operation.
  await expect.poll(() => (scroll.mock.contexts[0] as Element | undefined)?.textContent).toContain('Create Doc')
  const { call } = screen.answers
  // This error leaves open whether the document was made. The prepared call therefore isn't done
  // with and can be run again, which is why the same request is expected twice.
  screen.answers.call = { ok: false, error: 'no_answer' }
  screen.press('Run')
  await expect.poll(screen.text).toContain('It may have been done all the same')
  expect(done).not.toHaveBeenCalled()
  screen.answers.call = call!
  screen.press('Run')
  await expect.poll(() => done.mock.calls).toHaveLength(1)
  const sent = { service: 'gdocs', op: 'createDoc', params: args }
  expect(screen.sent('call')).toMatchObject([sent, sent])
})

test("an account list that comes late is no other connector's", async () => {
  let tell = (_: object) => {}
  // Keeps the answer for Gmail back until `tell` is called, after the other connector has been
  // opened. Inside this test the name hides the imported `late`.
  const late = new Promise<object>((answer) => {
    tell = answer
  })
  const screen = detailScreen({ accounts: () => late, status: works })
  changeConnector('gmail', { state: 'connected', email: 'ann@here.example' })
  await screen.open('gmail')
  expect(screen.text()).toContain('ann@here.example Signed in with Google')
  changeConnector('gcal', { state: 'connected', email: 'ben@here.example' })
  screen.answers.accounts = { ok: false }
  await screen.open('gcal')
  tell({ ok: true, accounts: [{ email: 'ann@here.example', default: true }] })
  // That something does not appear can't be polled for, as the check would pass before the late
  // answer was dealt with. The timeout lets the waiting promise callbacks run first.
  await new Promise((settled) => setTimeout(settled))
  expect(screen.text()).not.toContain('ann@')
  expect(screen.text()).toContain('ben@here.example Signed in with Google')
})

test('a sign-in that ends in another window shows here, and is asked about once', async () => {
  const screen = detailScreen({ accounts: { ok: true, accounts: [{ email: 'ann@here.example', default: true }] } })
  await screen.open('gmail')
  expect(screen.buttons()).toContain('Connect')
  // Stands for the other window: the record changes without a press on this screen.
  changeConnector('gmail', { state: 'connected', email: 'ann@here.example' })
  paintNow()
  await expect.poll(screen.buttons).toContain('Add account')
  // A second painting with the same email must not ask for the accounts again.
  paintNow()
  expect(screen.sent('accounts')).toHaveLength(1)
})

test('the last account that is signed out takes the connection with it', async () => {
  const accounts = [{ email: 'ann@here.example', default: true }, { email: 'ben@here.example' }]
  // A function, so that each request gets the list as it is at that moment.
  const screen = detailScreen({ accounts: () => ({ ok: true, accounts }), status: works })
  changeConnector('gmail', { state: 'connected', email: 'ann@here.example' })
  await screen.open('gmail')
  await expect.poll(screen.buttons).toContain('Add account')
  // The list is shortened before the press, because the screen reads it again as soon as the
  // sign-out has gone through.
  accounts.pop()
  screen.press('Disconnect')
  await expect.poll(screen.text).not.toContain('ben@')
  expect(screen.sent('service-signout')).toEqual([{ service: 'gmail', email: 'ann@here.example' }])
  // Now the list is empty, which is the sign to forget the record and go back to all connectors.
  accounts.pop()
  screen.press('Disconnect')
  await expect.poll(() => screen.left).toEqual(['connectors'])
  expect(connectorRecord('gmail')).toBeUndefined()
})

test('a server of the user’s own has its address and can be deleted', async () => {
  const screen = detailScreen()
  const own = { authMode: 'none' as const, desc: '', perms: ['Talk to this MCP server on your behalf'] }
  keepCustomConnectors([{ id: 'custom-1', name: 'Mine', url: 'https://mcp.example', ...own }])
  await screen.open('custom-1')
  expect(document.querySelector('#connDetailTitle')!.textContent).toBe('Mine')
  expect(screen.text()).toContain('https://mcp.example')
  // The whole list of buttons is compared, so this also shows that such a server offers no key, no
  // account and no operations.
  expect(screen.buttons()).toEqual(['', 'Open sign-in page', 'Delete'])
})

test('GitHub takes a key or a sign-in, and a key that is added later takes its place', async () => {
  const screen = detailScreen({
    start: { ok: true, launch_url: 'https://github.example/' },
    key: { ok: true, fingerprint: '9876' },
  })
  // The browser gives null for a window that it blocked, so an object stands for one that opened.
  vi.stubGlobal('open', () => ({}))
  await screen.open('github')
  expect(screen.buttons()).not.toContain('GitHub sign-in')
  // The sign-in is offered once the health of the server names it, and the screen is opened again
  // to show that.
  fleet.health[RELAY65] = { signIns: ['github'] } as (typeof fleet.health)[string]
  // This state is shared by the whole module, so the entry is taken out at the end even when the
  // test fails.
  onTestFinished(() => void delete fleet.health[RELAY65])
  await screen.open('github')
  await expect.poll(screen.buttons).toContain('GitHub sign-in')
  screen.press('GitHub sign-in')
  await expect.poll(() => screen.sent('start')).toMatchObject([{ provider: 'github', scopeLevel: 'read' }])
  await expect.poll(screen.buttons).toContain('Continue')
  // Reports the end of the sign-in without a real window.
  accountConnected({ provider: 'github', service: 'github', email: 'ann', scopeLevel: 'read' })
  await expect.poll(screen.text).toContain('Connected · read access')
  expect(signInOf('github')).toMatchObject({ by: 'own', readsOnly: true })
  screen.type('Paste your API key', 'ghp_a-key')
  screen.press('Add key')
  await expect.poll(() => connectorRecord('github')?.keyFingerprint).toBe('9876')
  // A key and a sign-in don't stand side by side: `by` goes from `own` to `key`, and the email of
  // the account is gone.
  expect([signInOf('github').by, connectorRecord('github')?.email]).toEqual(['key', undefined])
})
