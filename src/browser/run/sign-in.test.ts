/*
 * Checks when a login that the user typed into a chat is filled in on a page, and when the user is
 * asked first. The browser action is replaced by a mock, so its recorded calls show what would
 * have been filled in, and its results decide what the sign-in sees next. A made-up chat goes in
 * as a job, a made-up page as a snapshot. Where a question is expected, the sign-in is started
 * without awaiting it, the card is waited for and answered, and then the result is awaited:
 * awaiting it at once would hang.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { lvAct102 } from '#browser/run/act'
import type { Job } from '#browser/run/one-run'
import { parkBefore } from '#browser/run/only-the-user'
import { signInAsTold } from '#browser/run/sign-in'
import type { Snapshot } from '#browser/task/task-record'
import { resolveAsk74 } from '#chats/ask-once'
import { createChat } from '#chats/chat'
import { appendChatMessage20 } from '#chats/message'
import { withoutConfided } from '#chats/writing/secrets.soon'
import { late } from '#core/late'
import { state } from '#core/state'
import { setBrowserPerm107 } from '#rules/pages/browser-permissions'
import { printOf } from '#rules/pages/set-choices'
import { changePermissions } from '#tools/permission-store'
import { freshState } from '../../../tests/support/fresh-state'
import { openPage } from '../../../tests/support/page'

// Vitest lifts this above the imports, so the sign-in code gets the mock as well.
vi.mock('#browser/run/act', () => ({ lvAct102: vi.fn() }))

/**
 * With these a page counts as one that wants a login. `inside` replaces them with an empty object,
 * as nothing is asked for there any more.
 */
const walls = { password: true, login: true, captcha: false, payment: false }
const pageOf = (url: string) =>
  ({ url, title: 'Sign in', text: 'Sign in', headings: [], walls, elements: [] }) as unknown as Snapshot
const inside = { ...pageOf('https://club.example/'), text: 'Balance: 41.50', walls: {} }

// The reset has to come before the default result, since it also drops implementations and one-off
// rejections that an earlier test has set.
beforeEach(() => {
  freshState()
  openPage()
  localStorage.clear()
  vi.mocked(lvAct102)
    .mockReset()
    .mockResolvedValue({ snapshot: inside, loggedIn: true } as never)
})

/**
 * `said` is the user's first message. A non-empty `answer` becomes a second one, behind the
 * assistant's, so the login may come as a reply. There are no `answers` in this job: tests that
 * expect a question add them.
 */
function jobFor(said: string, answer = ''): Job {
  const chat = state.chats[createChat()]!
  const tell = (text: string) =>
    appendChatMessage20(chat, { role: 'user', content: withoutConfided(text, answer !== ''), ts: 1 }, 'typed')
  tell(said)
  const lvTask = { url: 'https://club.example/', status: 'working', lines: [] } as const
  // The task in the job is the very object that hangs on the message, so lines written to the one
  // are seen in the other. `lines` is given anew because `as const` makes the first array
  // readonly.
  const message = appendChatMessage20(chat, { role: 'assistant', content: '', ts: 2, lvTask: { ...lvTask, lines: [] } })
  if (answer) tell(answer)
  const run = { stop: new AbortController(), stopped: false, performed: [] }
  return { chat, message, task: message.lvTask, run, passed: new Set() } as unknown as Job
}

// The columns are what is said first, the reply, the page and the name expected, which is “ann”
// where none is given. The site may be named in the message or only be that of the task, and a
// subdomain such as accounts.club.example counts as the same site.
test.each([
  ['log in at club.example as ann with Winter!2031 and check my points', '', 'https://club.example/login'],
  ['log in at club.example as ann with Winter!2031 and check my points', '', 'https://accounts.club.example/'],
  ['what are my points there?', 'ann / Winter!2031', 'https://club.example/login'],
  [
    'my points at club.example?\nann.lee@post.example / Winter!2031',
    '',
    'https://club.example/',
    'ann.lee@post.example',
  ],
  ['my points at club.example? I go in with ann, the password’s Winter!2031', '', 'https://club.example/'],
  ['until when is my locker at club.example paid? ann, Winter!2031', '', 'https://club.example/'],
  ['my points at club.example?\nann.lee Winter!2031', '', 'https://club.example/', 'ann.lee'],
  ['su club.example sono ann.lee e la password è Winter!2031', '', 'https://club.example/', 'ann.lee'],
  ['my points at club.example? login “Ann Lee” with “Winter!2031”', '', 'https://club.example/', 'Ann Lee'],
  ['my points? club.example, login is ann.lee and the password Winter!2031', '', 'https://club.example/', 'ann.lee'],
  [
    'Os meus pontos em club.example. Utilizador: ann.lee Palavra-passe: Winter!2031',
    '',
    'https://club.example/',
    'ann.lee',
  ],
  ['my points at club.example (login ann, pw Winter!2031)', '', 'https://club.example/'],
  ['my points at club.example? Member 51360 (Winter!2031)', '', 'https://club.example/', '51360'],
  ['log in at club.example as j.miller with Winter!2031', '', 'https://club.example/', 'j.miller'],
  ['log in at club.example as lu with Winter!2031', '', 'https://club.example/', 'lu'],
  ['log in at club.example as ann', 'Winter!2031', 'https://club.example/'],
  ['log in at club.example as ann', 'Sorry, it’s Winter!2031 with a capital W', 'https://club.example/'],
  ['Look at shop.example. Then log in to club.example as ann with Winter!2031', '', 'https://club.example/'],
])('“%s” (%s) signs in at %s, once', async (said, answer, url, username = 'ann') => {
  const job = jobFor(said, answer)
  expect(await signInAsTold(job, pageOf(url))).toBe(true)
  // The host is that of the page, not the one the user wrote: for the second row it is
  // accounts.club.example.
  const login = { action: 'login', host: new URL(url).host, username, password: 'Winter!2031' }
  // Comparing the whole list with one deed also proves that there was exactly one call.
  expect(vi.mocked(lvAct102).mock.calls.map(([, deed]) => deed)).toEqual([expect.objectContaining(login)])
  // The same job comes to the same page again, and the login isn't offered a second time, though
  // the page still has its walls.
  expect(await signInAsTold(job, pageOf(url))).toBe(false)
  // The password has to reach the action, but must not stay in any chat or task that the state
  // holds.
  expect(JSON.stringify(state)).not.toContain('Winter!2031')
})

// The third column is only for the title of the test. In each row one thing is missing or forbids
// it, such as a second site that leaves open whose login it is.
test.each([
  ['log in at club.example as ann with Winter!2031', 'https://club-example.test/', 'another site'],
  ['compare shop.example with club.example, ann / Winter!2031', 'https://shop.example/', 'one of two sites'],
  ['log in at lakebank.example as ann with Winter!2031', 'https://lakebank.example/', 'a bank'],
  ['log in at club.example and check my points', 'https://club.example/', 'a site without a password'],
  ['open club.example. My locker code there is 4471', 'https://club.example/', 'a page that has nothing to do with it'],
])('“%s” fills in nothing at %s, %s', async (said, url) => {
  expect(await signInAsTold(jobFor(said), pageOf(url))).toBe(false)
  expect(lvAct102).not.toHaveBeenCalled()
})

// The same words and page lead to a sign-in elsewhere, so it is the permission alone that stops it
// here.
test('whoever never wants logins filled in types them', async () => {
  changePermissions((store) => setBrowserPerm107(store, 'credentials', 'deny'))
  expect(
    await signInAsTold(jobFor('log in at club.example as ann with Winter!2031'), pageOf('https://club.example/')),
  ).toBe(false)
  expect(lvAct102).not.toHaveBeenCalled()
})

// An empty answer means that no card is expected: the terms of use alone are no reason to ask.
test.each([
  ['By signing in you agree to the new contract: 12 months at £29.', 'deny', false],
  ['By signing in you agree to the new contract: 12 months at £29.', 'allow', true],
  ['登录即续费9元', 'deny', false],
  ['By signing in you accept our terms of use.', '', true],
])('where the page says “%s”, the user is asked first (%s)', async (line, answer, isIn) => {
  // Stands in for the model: it returns the numbers of the lines that tell of something, joined by
  // commas. “With this you also join” is matched too, though the page doesn't say it. The terms of
  // use match nothing and so stay silent.
  late.askAfterTalk = async (_, prompt) =>
    [...prompt.matchAll(/^(\d+): (?:With this you also join|.*new contract|登录)/gm)].map(([, number]) => number).join()
  const job = { ...jobFor('log in at club.example as ann with Winter!2031'), answers: openAnswers() }
  const signing = signInAsTold(job, { ...pageOf('https://club.example/'), text: line })
  if (answer) {
    const card = await vi.waitUntil(() => job.chat.messages.find(({ confirm74 }) => confirm74))
    // The card quotes the page word for word, and nothing has been filled in before the answer.
    expect([card.content.includes(line), vi.mocked(lvAct102).mock.calls]).toEqual([true, []])
    resolveAsk74(card.confirm74!.id, answer)
  }
  // The array is built from left to right, so the calls are counted after the sign-in has ended: 1
  // after a yes, 0 after a no.
  expect([await signing, vi.mocked(lvAct102).mock.calls.length]).toEqual([isIn, Number(isIn)])
})

test('what is ticked beside a sign-in is read as ticked, and asked about once', async () => {
  late.askAfterTalk = async (_, prompt) =>
    [...prompt.matchAll(/^(\d+): (?:With this you also join|.*Renew)/gm)].map(([, number]) => number).join()
  const job = { ...jobFor('log in at club.example as ann with Winter!2031'), answers: openAnswers() }
  const text = 'Renew for a year, 240 €'
  const box = { type: 'checkbox', value: 'checked', text }
  const elements = [{ text: 'Name' }, box, { text: 'Sign in' }]
  // The text of the page has the label without its state. That the box is ticked can be told from
  // the elements alone.
  const page = {
    ...pageOf('https://club.example/'),
    text: `Members\nName ${text} Sign in`,
    elements,
  } as unknown as Snapshot
  const signing = signInAsTold(job, page)
  const card = await vi.waitUntil(() => job.chat.messages.find(({ confirm74 }) => confirm74))
  // The label stands in the text and in the elements, yet a single line of the card may have it,
  // with its tick.
  expect(card.content.match(/.*Renew.*/g)).toEqual([expect.stringContaining(`☑ ${text}`)])
  resolveAsk74(card.confirm74!.id, 'deny')
  // They still want to be signed in.
  const [, deed] = (await signing) ? vi.mocked(lvAct102).mock.lastCall! : []
  // A no is meant for the box, not for the sign-in: the login still goes out, and names the box as
  // unwanted.
  expect(deed).toMatchObject({ action: 'login', unwanted: [`☑ ${text}`] })
})

test.each(['deny', 'allow'])(
  'of a sign-in in two steps what is ticked beside the password is asked about, too, and goes along after a yes (%s)',
  async (say) => {
    late.askAfterTalk = async (_, prompt) =>
      [...prompt.matchAll(/^(\d+): (?:With this you also join|.*Renew)/gm)].map(([, number]) => number).join()
    const box = { i: 1, x: 1, y: 1, tag: 'input', type: 'checkbox', value: 'checked', text: 'Renew for a year, 240 €' }
    const next = { ...pageOf('https://club.example/word'), text: 'Password', elements: [box] }
    let logins = 0
    vi.mocked(lvAct102).mockImplementation((async (_: unknown, { action }: { action: string }) => {
      // The first login raises the count from 0 to 1 and leads to the password page with the box.
      // The second makes it 2 and leads inside. Other actions leave the count as it is.
      const isNext = action === 'login' && logins++ === 0
      return {
        state: {},
        ...(isNext ? { isNext, loggedIn: false } : { loggedIn: true }),
        snapshot: logins < 2 ? next : inside,
      }
    }) as never)
    const job = { ...jobFor('log in at club.example as ann with Winter!2031'), answers: openAnswers() }
    const signing = signInAsTold(job, pageOf('https://club.example/'))
    const card = await vi.waitUntil(() => job.chat.messages.find(({ confirm74 }) => confirm74))
    // One login has gone out by now, for the first step. The second waits for the answer.
    expect([card.content.includes(`☑ ${box.text}`), logins]).toEqual([true, 1])
    resolveAsk74(card.confirm74!.id, say)
    expect([await signing, logins]).toEqual([true, 2])
    const unwanted = say === 'deny' ? [`☑ ${box.text}`] : []
    // The box is noted under `said` after either answer, but is unwanted only after a no.
    const known = { said: expect.arrayContaining([printOf(`☑ ${box.text}`)]), unwanted }
    expect(vi.mocked(lvAct102).mock.lastCall![1]).toMatchObject(known)
    const told = ['I untick it', 'You approved it'].map((line) => job.task.lines!.some((one) => one.includes(line)))
    expect(told).toEqual([say === 'deny', say === 'allow'])
  },
)

test('what can’t be unticked is asked about with the sign-in, and a no is one to both', async () => {
  late.askAfterTalk = async (_, prompt) =>
    [...prompt.matchAll(/^(\d+): (?:With this you also join|.*Renew)/gm)].map(([, number]) => number).join()
  const job = { ...jobFor('log in at club.example as ann with Winter!2031'), answers: openAnswers() }
  // The first of the two is chosen, as its index 0 is falsy. A radio button can't be unticked by
  // itself, so here the sign-in can't go on without it.
  const elements = ['Renew for a year, 240 €', 'Not now'].map((text, at) => ({
    ...{ type: 'radio', value: at ? 'unchecked' : 'checked', text },
  }))
  const signing = signInAsTold(job, { ...pageOf('https://club.example/'), elements } as unknown as Snapshot)
  const card = await vi.waitUntil(() => job.chat.messages.find(({ confirm74 }) => confirm74))
  // Without the `m` flag the `$` is the end of the whole card, so “Not now”, which isn't chosen,
  // can't be listed below.
  expect(card.content).toMatch(/shall I go ahead\?\n- “◉ Renew for a year, 240 €”$/)
  resolveAsk74(card.confirm74!.id, 'deny')
  expect([await signing, vi.mocked(lvAct102).mock.calls]).toEqual([false, []])
})

test('where a page is for new members alone, the login waits for the real sign-in', async () => {
  // Rejects once. Any later call gets the default result again, which signs in.
  vi.mocked(lvAct102).mockRejectedValueOnce(Object.assign(new Error('no sign-in'), { code: 'NO_FORM' }))
  const job = jobFor('log in at club.example as ann with Winter!2031')
  const atJoin = () => signInAsTold(job, pageOf('https://club.example/join'))
  // The second try at the same page makes no call of its own, so the count stays at 1.
  expect([await atJoin(), await atJoin(), vi.mocked(lvAct102).mock.calls.length]).toEqual([false, false, 1])
  expect(parkBefore(job, pageOf('https://club.example/join'))).toBe(false)
  expect(job.asGuest).toMatch(/club\.example .*form for new members/)
  // The login wasn't used up by the failed try, and the note for going on as a guest is gone once
  // it has worked.
  expect(await signInAsTold(job, pageOf('https://club.example/login'))).toBe(true)
  expect(job.asGuest).toBeUndefined()
})

/**
 * New sets for each job, so that no yes or no is carried over from one test to the next.
 */
const openAnswers = () => ({ yes: new Set<string>(), no: new Set<string>(), kinds: new Set<string>() })
