/*
 * Tests permAsk6 together with the real popup and store. Most tests start a question, wait for the
 * popup, answer it by a click, a key or an event, and then check both the result and what was
 * stored. State, page and open layers are reset before each test, since all of them share one
 * document. Sending a message and the decisions of agents are mocked through `late`.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { newChat } from '#chats/new-chat'
import { VexoraActivity102 } from '#core/done-by-itself'
import { late } from '#core/late'
import { state } from '#core/state'
import { closeTopLayer } from '#kit/layers'
import { byId, findId } from '#kit/page'
import { vaultAuditList57, vaultScopeKey57 } from '#tools/login-rules'
import { changePermissions, PERMS_KEY6, permsLoad6, setRule } from '#tools/permission-store'
import { permAsk6 } from '#tools/permissions'
import { freshState } from '../../tests/support/fresh-state'
import { openPage } from '../../tests/support/page'

beforeEach(() => {
  // Closing the popup counts as a refusal, so a question left by a failed test is answered here
  // and does not hold up the next one.
  while (closeTopLayer());
  freshState()
  openPage()
  // Gives the focus a known place, to which it has to return when the popup closes.
  byId('promptInput').focus()
})

/**
 * False as well before the popup has been made, because undefined is not false.
 */
const isOpen = () => findId('permPop6')?.classList.contains('hidden') === false
const shown = () => vi.waitFor(() => expect(isOpen()).toBe(true))
const secret = 'password=abcdefghijklmnopqrstuvwxyz'

/** Asks, presses the button once the popup is there, and tells what came of it. */
async function answered(button: string, ...question: Parameters<typeof permAsk6>): Promise<boolean> {
  // Not awaited yet: the promise settles only after the click below.
  const answer = permAsk6(...question)
  await shown()
  // A click from a script gets through while the buttons are still inert, so no test has to sit
  // out the first 400 ms.
  byId(button).click()
  expect(isOpen()).toBe(false)
  return answer
}

test('"Allow once" is for one time, "Always allow" until it is taken back', async () => {
  expect(await answered('permOnce6', 'session84')).toBe(true)
  expect(permsLoad6().rules).toEqual({})
  expect(await answered('permAlways6', 'session84')).toBe(true)
  expect(await permAsk6('session84')).toBe(true)
  // Three uses: allowed once, allowed for good, and let through by the rule without a popup.
  expect(permsLoad6().used.session84?.count).toBe(3)
  setRule('session84', null)
  expect(await answered('permNever6', 'session84')).toBe(false)
  // A refusal is no rule: the next time the question comes again.
  expect(await answered('permOnce6', 'session84')).toBe(true)
  setRule('session84', 'never')
  // `forceAsk` does not reopen a stored 'never'. Nobody clicks here, so a popup would leave the
  // test hanging.
  expect(await permAsk6('session84', undefined, undefined, undefined, { forceAsk: true })).toBe(false)
})

test('a yes that was given elsewhere is not asked for again, and lifts no refusal', async () => {
  const agreed = () => permAsk6('session84', '', '', '', { agreed: true })
  expect([await agreed(), permsLoad6().used.session84?.count]).toEqual([true, 1])
  setRule('session84', 'never')
  // The count stays at 1, since a refused request is no use.
  expect([await agreed(), permsLoad6().used.session84?.count]).toEqual([false, 1])
})

test('who always wants to be asked is asked whatever was allowed', async () => {
  localStorage.setItem(PERMS_KEY6, '{"rules":{"session84":"always"},"defaults":{"connectors":"always"}}')
  expect(await answered('permNever6', 'session84')).toBe(false)
  // A yes for good would not hold, and is not offered.
  expect(byId('permAlways6').classList).toContain('hidden')
})

test('a secret never leaves, not even to a service that needs no leave', async () => {
  // `websearch` is locked, so this rule has no effect and the plain search below still goes
  // through.
  setRule('websearch', 'never')
  expect(await permAsk6('websearch', '', 'weather in Rome')).toBe(true)
  // The detail is harmless and only `shared` holds the secret, so what is sent gets checked and
  // not just what is displayed.
  expect(await permAsk6('websearch', '', 'weather', undefined, { shared: `weather ${secret}` })).toBe(false)
  expect(await permAsk6('tavily', '', secret)).toBe(false)
  expect(permsLoad6().used.websearch?.count).toBe(1)
  expect(byId('notify20').textContent).toContain('Not shared with Tavily')
})

test('a saved login is decided for each site', async () => {
  expect(vaultScopeKey57('https://www.Bank.example:443/login')).toBe('vault:bank.example')
  expect(vaultScopeKey57(' ')).toBeNull()
  // `as const` makes this a tuple, which TypeScript needs to spread it into the parameters.
  const ask = (site: string, forceAsk = false) => ['vault', '', '', site, { forceAsk }] as const
  const first = permAsk6(...ask('bank.example'))
  await shown()
  expect([byId('permAlways6').innerHTML, byId('permNever6').innerHTML]).toEqual([
    'Always for this site',
    'Never for this site',
  ])
  byId('permAlways6').click()
  expect(await first).toBe(true)
  expect(await permAsk6(...ask('https://bank.example/'))).toBe(true)
  // Here `forceAsk` does bring the question back, because the stored rule is a yes.
  expect(await answered('permOnce6', ...ask('bank.example', true))).toBe(true)
  // Newest first: the forced question, the sign-in let through by the rule, and the first answer,
  // which counts as 'always' because it made that rule.
  expect(vaultAuditList57().map(({ host, via }) => `${host} ${via}`)).toEqual([
    'bank.example once',
    'bank.example always',
    'bank.example always',
  ])
  // Whoever wants to be asked before every sign-in is.
  changePermissions(({ defaults }) => {
    defaults.web = 'always'
  })
  expect(await answered('permNever6', ...ask('new.example'))).toBe(false)
  // This site still has its 'always', yet the popup comes, because the strictness for `web`
  // outranks it.
  expect(await answered('permOnce6', ...ask('bank.example'))).toBe(true)
  // Back is a no as well.
  const other = permAsk6(...ask('shop.example'))
  await shown()
  // For a site, closing the popup stores 'never', so the forced question after it is refused
  // without a popup.
  closeTopLayer()
  expect(await other).toBe(false)
  expect(await permAsk6(...ask('shop.example', true))).toBe(false)
  expect(permsLoad6().rules).toEqual({
    'vault:bank.example': 'always',
    'vault:new.example': 'never',
    'vault:shop.example': 'never',
  })
})

test('questions come one after the other, and what another tab stores meanwhile stays', async () => {
  const done: string[] = []
  // Both start at once, but there is only one popup element, so the second has to wait for the
  // first answer.
  const both = [permAsk6('session84', 'First?'), permAsk6('tavily', 'Second?')]
  for (const [index, one] of both.entries()) one.then((isAllowed) => done.push(`${index} ${isAllowed}`))
  await shown()
  expect([byId('permTitle6').textContent, done]).toEqual(['First?', []])
  // What is never asked about doesn't wait for them.
  expect(await permAsk6('websearch', '', 'lakes')).toBe(true)
  // Plays another tab that writes while the question stands. Saving a store loaded before the
  // question would wipe out both of these fields.
  localStorage.setItem(PERMS_KEY6, '{"rules":{"vault:a.example":"never"},"browserRules":{"browser:open":"ask"}}')
  byId('permAlways6').click()
  await vi.waitFor(() => expect(byId('permTitle6').textContent).toBe('Second?'))
  expect(done).toEqual(['0 true'])
  byId('permNever6').click()
  await Promise.all(both)
  expect(permsLoad6()).toMatchObject({
    rules: { 'vault:a.example': 'never', session84: 'always' },
    browserRules: { 'browser:open': 'ask' },
  })
})

test('an answer for good in another tab answers here too', async () => {
  for (const [rule, isAllowed] of [
    ['always', true],
    ['never', false],
  ] as const) {
    const answer = permAsk6('session84')
    await shown()
    // A storage event alone answers nothing: the popup looks for a rule and stays open while there
    // is none.
    window.dispatchEvent(new StorageEvent('storage', { key: 'another' }))
    expect(isOpen()).toBe(true)
    setRule('session84', rule)
    // Browsers send this event only to other tabs, so the test dispatches it itself.
    window.dispatchEvent(new StorageEvent('storage', { key: PERMS_KEY6 }))
    expect([await answer, isOpen()]).toEqual([isAllowed, false])
    // Without this the second round would find a rule and never ask.
    setRule('session84', null)
  }
})

test('no key that was meant for the page answers, and each answer can be reached with keys alone', async () => {
  const answer = permAsk6('session84')
  await shown()
  expect(document.activeElement?.className).toBe('dialog')
  expect(byId('permButtons6').inert).toBe(true)
  // Waits in real time for the 400 ms to pass, so the keys below meet buttons that could react.
  await vi.waitFor(() => expect(byId('permButtons6').inert).toBe(false))
  const press = (key: string) =>
    document.activeElement!.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true }))
  // The focus is on the dialog itself, so these keys reach no button, and Enter counts only inside
  // the note field.
  for (const key of ['Enter', ' ', 'a']) press(key)
  expect(isOpen()).toBe(true)
  press('Escape')
  expect([await answer, document.activeElement?.id]).toEqual([false, 'promptInput'])
})

test('what no longer needs the answer takes its question away', async () => {
  const stop = new AbortController()
  const answer = permAsk6('session84', '', '', '', { signal: stop.signal })
  await shown()
  stop.abort()
  expect([await answer, isOpen()]).toEqual([false, false])
})

test('a refusal with a note sends the note as the next message', async () => {
  // Only setTimeout is faked; promises go on as usual.
  vi.useFakeTimers({ toFake: ['setTimeout'] })
  const sendText = vi.fn(async () => {})
  Object.assign(late, { sendText })
  state.currentChatId = 'here'
  const field = byId<HTMLTextAreaElement>('promptInput')
  const refuse = async (chatId?: string) => {
    const answer = permAsk6('session84', '', '', '', { chatId })
    await vi.advanceTimersByTimeAsync(0)
    byId('permDenyNote6').click()
    // With an empty note the first click gives no answer and moves the focus to the field.
    expect([isOpen(), document.activeElement?.id]).toEqual([true, 'permNote6'])
    byId<HTMLInputElement>('permNote6').value = ' Use the other folder '
    byId('permDenyNote6').click()
    expect(await answer).toBe(false)
    vi.advanceTimersByTime(300)
  }
  await refuse()
  expect(sendText).toHaveBeenLastCalledWith('Use the other folder', 'here')
  field.value = 'Half a'
  await refuse('here')
  // A draft stands in the field, so the note is added below it and nothing is sent: the count
  // stays at 1.
  expect([field.value, sendText.mock.calls.length]).toEqual(['Half a\nUse the other folder', 1])
  // The draft belongs to the chat on screen, so a note for another chat is sent in spite of it.
  await refuse('elsewhere')
  expect(sendText).toHaveBeenLastCalledWith('Use the other folder', 'elsewhere')
  expect(permsLoad6().denials131).toHaveLength(3)
})

test('what was asked and answered is on record', async () => {
  const chat = newChat()
  state.chats[chat.id] = chat
  const answer = permAsk6('tavily', 'Share your search?', '', '', { chatId: chat.id })
  await shown()
  // The key joins service and scope with a bar; the scope is empty here, which leaves `tavily|`.
  // The answer removes the entry by the same key.
  expect(permsLoad6().pending132).toMatchObject([{ service: 'tavily', key: 'tavily|' }])
  byId('permOnce6').click()
  await answer
  expect(permsLoad6().pending132).toEqual([])
  expect(VexoraActivity102.read().map(({ text }) => text)).toEqual([
    'Answered: Share your search? — allowed once',
    'Asked: Share your search?',
  ])
  // The log of the chat runs oldest first, the other way round from the activity above.
  expect(chat.eventLog20?.records.map(({ type }) => type)).toEqual(['permission.asked', 'permission.replied'])
})

test('rules of agents refuse and allow before the popup', async () => {
  for (const [effect, isAllowed] of [
    ['deny', false],
    ['allow', true],
  ] as const) {
    const decide = vi.fn(() => ({ effect }))
    Object.assign(late, { r6MergedDecision131: decide })
    // No button is pressed, so the result can only come from the mocked decision.
    expect(await permAsk6('tavily', '', '', '', { chatId: 'c1' })).toBe(isAllowed)
    expect(decide).toHaveBeenCalledWith('tavily', 'tavily', 'c1')
  }
  Object.assign(late, { r6MergedDecision131: undefined })
})
