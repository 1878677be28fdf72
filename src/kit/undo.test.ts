/*
 * Checks the offers to undo through the page itself: each test makes an offer, then presses,
 * focuses or leaves its notice and looks at which callbacks ran. Time is faked, so a minute of
 * waiting passes at once and timers run only when a test moves the clock. Two further concerns are
 * which chat an undo belongs to and what is posted there once it is taken back.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { newChat } from '#chats/new-chat'
import { late } from '#core/late'
import { genEnd81, genStart } from '#core/running'
import { state } from '#core/state'
import { latestUndo, noteUndo, offerDeed, offerUndo, undosOf } from '#kit/undo'
import { freshState } from '../../tests/support/fresh-state'
import { openPage } from '../../tests/support/page'

beforeEach(() => {
  // Comes before the page is opened, so that timers set from then on are on the fake clock too.
  vi.useFakeTimers()
  openPage()
})

const notice = () => document.querySelector('#toastWrap132 .notice')

/** With the keys, from a control of the page. */
function goIntoNotice(): [control: HTMLElement, button: HTMLElement] {
  const control = document.body.appendChild(document.createElement('button'))
  const button = notice()!.querySelector('button')!
  // The control has the focus first, so that there is a place to return to when the notice goes.
  control.focus()
  button.focus()
  return [control, button]
}

test('whoever has come to the button in time can press it, and goes on where they were', async () => {
  const [act, over] = [vi.fn(), vi.fn()]
  offerDeed('Deleted', 'Undo', act, over)
  const [control, button] = goIntoNotice()
  await vi.advanceTimersByTimeAsync(60_000)
  button.click()
  // Runs whatever timers are left, so that a late `over` after the press would be counted as well.
  await vi.runAllTimersAsync()
  expect([act.mock.calls.length, over.mock.calls.length, notice()]).toEqual([1, 0, null])
  expect(document.activeElement).toBe(control)
})

test('whoever leaves it without a press has let it go', async () => {
  const over = vi.fn()
  offerDeed('Deleted', 'Undo', vi.fn(), over)
  const [control] = goIntoNotice()
  await vi.advanceTimersByTimeAsync(60_000)
  expect(over).not.toHaveBeenCalled()
  // Moving the focus out is what lets the offer lapse: `over` had not run in the minute before.
  control.focus()
  await vi.runAllTimersAsync()
  expect([over.mock.calls.length, notice()]).toEqual([1, null])
})

test('whoever puts it away with the keys has let it go as well', async () => {
  const over = vi.fn()
  offerDeed('Deleted', 'Undo', vi.fn(), over)
  const [control] = goIntoNotice()
  await vi.advanceTimersByTimeAsync(60_000)
  const dismiss = notice()!.querySelector<HTMLElement>('[data-toast-dismiss]')!
  // Focus goes from one button of the notice to the other, which must not count as leaving it; the
  // control from before still gets the focus back.
  dismiss.focus()
  dismiss.click()
  await vi.runAllTimersAsync()
  expect([over.mock.calls.length, notice(), document.activeElement]).toEqual([1, null, control])
})

test('whoever presses it without having been anywhere is not taken to where they once were', async () => {
  offerDeed('Deleted', 'Undo', vi.fn())
  const [control, button] = goIntoNotice()
  button.click()
  // Leaves the focus nowhere, so the second notice is entered from no control and must not reuse
  // the one remembered for the first.
  control.blur()
  offerDeed('Deleted again', 'Undo', vi.fn())
  const next = notice()!.querySelector('button')!
  next.focus()
  next.click()
  expect(document.activeElement).toBe(document.body)
})

test('what was done before the clock was set back is not taken back with what came after', () => {
  vi.setSystemTime(2_000_000)
  noteUndo('The run', vi.fn())
  vi.setSystemTime(1_000_000)
  noteUndo('The lamp', vi.fn())
  // By time alone both would match, as 2,000,000 also lies after 1,000,000; the order in which
  // they were noted has to count too.
  expect(undosOf(1_000_000, Number.POSITIVE_INFINITY).map(({ words }) => words)).toEqual(['The lamp'])
})

test('what a message has ordered is taken back in its own chat, also when the user looks at another one by then', () => {
  freshState()
  state.chats = { a: newChat('Shopping', { id: 'a' }), b: newChat('Trip', { id: 'b' }) }
  state.currentChatId = 'b'
  // Chat "a" is answering while "b" is on the screen, so the offer made before `genEnd81` has to
  // go to "a".
  const turn = genStart('a')
  offerUndo('Milk is on your list', vi.fn(), { said: 'Add milk' })
  genEnd81(turn)
  expect(latestUndo('a')?.words).toBe('Milk is on your list')
  expect(latestUndo('b')?.words).not.toBe('Milk is on your list')
})

test('what a chat has promised it takes back itself once Undo is pressed, and not where that failed or was said there', async () => {
  freshState()
  const chat = newChat('Any')
  state.chats[chat.id] = chat
  state.currentChatId = chat.id
  const post = vi.fn()
  // Stands in for the function that posts into a chat, so that its calls can be counted.
  Object.assign(late, { postAssistant20: post })
  const plan = (goBack: () => unknown) =>
    offerUndo('Tea is planned', goBack, { back: 'Tea is not planned any more', said: 'Remind me', isPromised: true })
  const press = async () => {
    document.querySelector<HTMLElement>('#toastWrap132 > :last-child button')!.click()
    await vi.runAllTimersAsync()
  }
  // Three rounds: a press whose `goBack` answers false posts nothing, a `goBack` called without
  // the button posts nothing, and only a press that succeeds posts the `back` words, once.
  plan(() => false)
  await press()
  plan(() => true)
  latestUndo()!.goBack()
  expect(post).not.toHaveBeenCalled()
  plan(() => true)
  await press()
  expect(post.mock.calls).toEqual([[chat, 'Tea is not planned any more']])
})

test('once the second of two deletions is taken back, the first can be as well', () => {
  const [first, second] = [vi.fn(), vi.fn()]
  offerUndo('One deleted', first)
  offerUndo('Two deleted', second)
  // Looks the notice up anew at each press, because after the first one the button has to stand
  // for the earlier deletion.
  const press = () => notice()!.querySelector('button')!.click()
  expect(document.querySelectorAll('#toastWrap132 .notice')).toHaveLength(1)
  press()
  expect([first.mock.calls.length, second.mock.calls.length]).toEqual([0, 1])
  press()
  expect(first).toHaveBeenCalledOnce()
})
