/*
 * Checks when a press on the sign-in button may use the saved login, and what the user is told
 * otherwise. The permission question and the relay are mocked, so each test sets the user's answer
 * and the server's, then reads the calls and the last line on the task's card. Between them the
 * tests cover refusals without a question, the permission settings, a task that ends while the
 * question is open, and contracts found on the first or a later page.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { lvVaultLogin5 } from '#browser/logins/fill'
import { lvRt5 } from '#browser/task/runs'
import type { BrowserTask } from '#chats/browser-cards'
import { createChat } from '#chats/chat'
import { appendChatMessage20 } from '#chats/message'
import { late } from '#core/late'
import type { Message } from '#core/records'
import { state } from '#core/state'
import { lvPost5 } from '#relay/live-view'
import { setBrowserPerm107 } from '#rules/pages/browser-permissions'
import { changePermissions } from '#tools/permission-store'
import { permAsk6 } from '#tools/permissions'
import { freshState } from '../../../tests/support/fresh-state'
import { openPage } from '../../../tests/support/page'

vi.mock('#relay/live-view', () => ({ lvPost5: vi.fn(), lvStreamFetch76: vi.fn() }))
vi.mock('#tools/permissions', () => ({ permAsk6: vi.fn() }))

// The default is a user who says yes and a server that has no login. A test that needs something
// else sets it after this.
beforeEach(() => {
  freshState()
  openPage()
  localStorage.clear()
  vi.mocked(permAsk6).mockReset().mockResolvedValue(true)
  vi.mocked(lvPost5)
    .mockReset()
    .mockRejectedValue(Object.assign(new Error('no login is saved.'), { code: 'NO_LOGIN' }))
})

/**
 * Gives a message whose task stands before a sign-in at shop.example. It has no run in lvRt5, so a
 * test about the page's text must add one.
 */
function atWall(more: Partial<BrowserTask> = {}): Message {
  const chat = state.chats[createChat()]!
  const lvTask: BrowserTask = { status: 'needs-you', wallKind77: 'sign-in', wallHost: 'shop.example', ...more }
  return appendChatMessage20(chat, { role: 'assistant', content: '', ts: 1, lvTask })
}
const lastLine = ({ lvTask }: Message) => lvTask!.lines!.at(-1)

test.each<[string, Partial<BrowserTask>, RegExp]>([
  ['a bank', { wallHost: 'www.lakebank.example' }, /^I won't fill the saved login on a bank/],
  ['the user’s own Chrome', { mcMode19: true }, /^I won't fill passwords into your Chrome/],
])('%s gets none, and nobody is asked', async (_, task, line) => {
  const message = atWall(task)
  await lvVaultLogin5(message)
  expect(lastLine(message)).toMatch(line)
  // Neither the user nor the server has been called: these refusals come before both.
  expect([vi.mocked(permAsk6).mock.calls, vi.mocked(lvPost5).mock.calls]).toEqual([[], []])
})

test('the settings decide whether the user is asked, and each time', async () => {
  const message = atWall()
  await lvVaultLogin5(message)
  // The fifth argument of permAsk6 holds its options. An agreed of false means that the press
  // alone doesn't count as leave.
  expect(vi.mocked(permAsk6).mock.lastCall?.[4]).toMatchObject({ agreed: false })
  // The error's own full stop is cut, so that "no login is saved." fits into the brackets.
  expect(lastLine(message)).toBe(
    "The saved login couldn't be used (no login is saved). You can take over and sign in yourself.",
  )
  changePermissions((store) => setBrowserPerm107(store, 'credentials', 'allow'))
  await lvVaultLogin5(message)
  expect(vi.mocked(permAsk6).mock.lastCall?.[4]).toMatchObject({ agreed: true })
  changePermissions((store) => setBrowserPerm107(store, 'credentials', 'deny'))
  await lvVaultLogin5(message)
  // Still two after three presses, since a deny rule returns before permAsk6 is reached.
  expect(permAsk6).toHaveBeenCalledTimes(2)
  expect(lastLine(message)).toMatch(/^Saved logins are set to Never allow/)
})

test('a yes that comes after the task has ended fills in nothing', async () => {
  const message = atWall()
  // The task ends while the question is open, so the yes comes too late.
  vi.mocked(permAsk6).mockImplementation(async () => {
    message.lvTask!.ended = true
    return true
  })
  // Two presses at once: the second finds the message under way and returns, hence the single
  // question.
  await Promise.all([lvVaultLogin5(message), lvVaultLogin5(message)])
  expect(permAsk6).toHaveBeenCalledOnce()
  expect(lvPost5).not.toHaveBeenCalled()
})

test('whoever allows it for good is asked all the same where signing in takes a contract, as the page says', async () => {
  changePermissions((store) => setBrowserPerm107(store, 'credentials', 'allow'))
  // Stands in for the model that picks binding lines: it returns the numbers of the prompt's lines
  // that match, so "3: By signing in you agree to the new contract" gives "3".
  late.askAfterTalk = async (_, prompt) =>
    [...prompt.matchAll(/^(\d+): (?:With this you also join|.*new contract)/gm)].map(([, number]) => number).join()
  const line = 'By signing in you agree to the new contract: 12 months at £29.'
  const page = { url: 'https://shop.example/', text: line, headings: [], elements: [] }
  const message = atWall()
  // The page's text is read from the run. Without this entry no line would be found that binds,
  // and nothing would force the question.
  lvRt5.set(message, { stop: new AbortController(), stopped: false, performed: [], seen: { page } } as never)
  vi.mocked(permAsk6).mockResolvedValue(false)
  await lvVaultLogin5(message)
  const [, , detail, , how] = vi.mocked(permAsk6).mock.lastCall!
  expect([detail, how]).toEqual([
    expect.stringContaining(line),
    expect.objectContaining({ agreed: false, forceAsk: true }),
  ])
  expect(lvPost5).not.toHaveBeenCalled()
})

test('where the site asks for the name first, what it says beside the password is asked about before that goes there', async () => {
  changePermissions((store) => setBrowserPerm107(store, 'credentials', 'allow'))
  late.askAfterTalk = async (_, prompt) =>
    [...prompt.matchAll(/^(\d+): (?:With this you also join|.*new contract)/gm)].map(([, number]) => number).join()
  const line = 'By signing in you agree to the new contract: 12 months at £29.'
  const page = (text: string) => ({ url: 'https://shop.example/', text, headings: [], elements: [] })
  const message = atWall()
  lvRt5.set(message, { stop: new AbortController(), performed: [], seen: { page: page('Your name') } } as never)
  // The first /act leads on to a second page, and the contract stands only there. Other paths get
  // an empty object, so no vault token is issued.
  vi.mocked(lvPost5).mockImplementation((async (path: string) =>
    path === '/act' ? { state: {}, isNext: true, loggedIn: false, snapshot: page(line) } : {}) as never)
  // Says yes to the sign-in itself and no as soon as the contract's line is quoted.
  vi.mocked(permAsk6).mockImplementation(async (_, __, detail = '') => !detail.includes(line))
  await lvVaultLogin5(message)
  // Only /act counts here, because the request for a vault token goes through lvPost5 too.
  const logins = vi.mocked(lvPost5).mock.calls.filter(([path]) => path === '/act')
  expect([vi.mocked(permAsk6).mock.calls.length, logins.length, lastLine(message)]).toEqual([
    2,
    1,
    "I haven't given the site your password. You can take over and sign in yourself.",
  ])
})
