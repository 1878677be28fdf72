/*
 * Drives the components of `UiCoreR16` through what a user or caller meets: their elements, their
 * values and what their callbacks are told. `scripted` stands in for the adapters and keeps a list
 * of the calls, so that the tests can also tell what was not called. The tests share one document
 * and one `state`; the document is emptied before each, while a time zone set in `state` is not
 * put back.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { state } from '#core/state'
import { scripted } from '#operations/kit/double.fixture'
import { UiCoreR16 } from '#operations/ui-r16/library'
import type { ThemeControl } from '#operations/ui-r16/theme-control'

/** What each component gives, and what one that holds a value gives besides. */
interface Shown {
  element: HTMLElement
}
/**
 * The library's return values are cast to these shapes, so the tests state for themselves which
 * members they count on.
 */
interface Choice<Value> extends Shown {
  getValue(): Value
  setValue(value: Value): void
}

// Toasts and dialogs are put into the document itself and would otherwise be found by the next
// test.
beforeEach(() => {
  document.body.innerHTML = ''
})

// Round brackets mark the current page and square ones a button that is off. 95 items at 10 a page
// make 10 pages; 90 make 9, so the wanted page 99 becomes 9.
test.each([
  [{ totalItems: 95, pageSize: 10, page: 5 }, 'Previous 1 2 … 4 (5) 6 … 9 10 Next'],
  [{ totalItems: 95, pageSize: 10 }, '[Previous] (1) 2 … … 9 10 Next'],
  [{ totalItems: 90, pageSize: 10, page: 99 }, 'Previous 1 2 3 4 5 6 7 8 (9) [Next]'],
  [{}, '[Previous] (1) [Next]'],
])('the pages of %j', (options, wanted) => {
  const { element } = UiCoreR16.createPaginationR16(options) as Shown
  const shown = Array.from(
    element.children as unknown as HTMLButtonElement[],
    ({ ariaCurrent, disabled, textContent }) => {
      if (ariaCurrent) return `(${textContent})`
      return disabled ? `[${textContent}]` : textContent
    },
  )
  expect(shown.join(' ')).toBe(wanted)
})

// Fake timers let the 4000 milliseconds pass at once. A `maxVisible` of 0 becomes 4, and the
// unknown type 'danger' becomes 'info'.
test('toasts leave by themselves, and the newest are seen', () => {
  vi.useFakeTimers()
  const toasts = UiCoreR16.createToastServiceR16({ maxVisible: 0 })
  const told: string[] = []
  toasts.subscribe((list: { id: string }[]) => told.push(list.map(({ id }) => id.at(-1)).join('')))
  toasts.mount(document.body)
  const seen = () =>
    Array.from(document.querySelectorAll('.vui-r16-toast > span'), (toast) => toast.textContent).join('')
  // The text of each toast is the number of lists told so far. Subscribing tells one at once, so
  // the texts run from 1 to 6 like the ids.
  for (const duration of [undefined, 0, null, -5, 'x', 9000]) toasts.show(String(told.length), 'danger', duration)
  expect([seen(), toasts.maxVisible, toasts.list()[0]!.type]).toEqual(['3456', 4, 'info'])
  // With the sixth gone, the second moves back into sight: four are shown, but older ones are
  // kept.
  expect([toasts.dismiss('toast-r16-6'), toasts.dismiss('none'), seen()]).toEqual([true, false, '2345'])
  // The first and fifth, given undefined and 'x', have run out by now. Those with 0, null and -5
  // stay until they are dismissed.
  vi.advanceTimersByTime(4000)
  expect([seen(), told.at(-1)]).toEqual(['234', '234'])
  // A browser timer holds at most 2147483647 milliseconds and fires at once beyond that, so so
  // long a duration mustn't be passed on as it is.
  for (let place = 0; place < 600; place += 1) toasts.show(String(place % 10), 'info', Number.MAX_SAFE_INTEGER)
  vi.advanceTimersByTime(4000)
  expect(seen()).toBe('6789')
  // Afterwards neither the page nor the subscriber hears of a new toast, yet the list takes it.
  // Its number is 607: six, then 600, then this one.
  toasts.destroy()
  toasts.show('again')
  expect([seen(), told.at(-1), toasts.list()[0]!.id]).toEqual(['', '', 'toast-r16-607'])
  vi.useRealTimers()
})

test('tags are told one by one', () => {
  type Tags = Choice<string[]> & { add(tag: string): boolean }
  const told: string[][] = []
  const value = ['Art', 'art', ' ', 'Food']
  const tags = UiCoreR16.createTagInputR16({ value, onChange: (now: string[]) => told.push(now) }) as Tags
  // 'art' differs only in case and ' ' is blank, so two of the four are added, with one call for
  // each.
  expect(told).toEqual([['Art'], ['Art', 'Food']])
  tags.setValue(['a', 'b'])
  // Setting two tags tells three times, once for each and once at the end, which makes 5 with the
  // two from before.
  expect([told.length, tags.getValue(), tags.add('A')]).toEqual([5, ['a', 'b'], false])
  const count = (maxTags: unknown) => {
    const many = UiCoreR16.createTagInputR16({ maxTags, value: Array.from({ length: 200 }, (_, tag) => tag) }) as Tags
    return many.getValue().length
  }
  // A limit of 0 falls back to 30, and 500 is held at 100.
  expect([0, 500, 1].map(count)).toEqual([30, 100, 1])
})

test('a choice that is off can’t be made', () => {
  // The third option has no value and is left out, which is why only two places are found.
  const options = ['a', { value: 'b', disabled: true }, { label: 'none' }]
  const choice = UiCoreR16.createSegmentedControlR16({ options, value: 'x' }) as Choice<string>
  const places = () => Array.from(choice.element.children as unknown as HTMLButtonElement[], ({ tabIndex }) => tabIndex)
  // 'x' is none of the options, so nothing is pressed; the first that can be chosen still takes
  // the Tab key.
  expect([places(), choice.element.querySelector('[aria-pressed="true"]')]).toEqual([[0, -1], null])
  choice.setValue('b')
  expect(choice.getValue()).toBe('x')
})

test('a list keeps what is of the user’s own days', () => {
  state.longTerm.tz = 'Europe/Lisbon'
  const days = UiCoreR16.createDateRangeHistoryFilterR16({ start: '2026-06-10', end: '2026-06-11' })
  // Summer time is an hour ahead.
  const items = ['2026-06-09T22:59Z', '2026-06-09T23:00Z', '2026-06-11T22:59Z', '2026-06-11T23:00Z', 'soon', undefined]
  // In Lisbon the tenth of June begins at 23:00Z on the ninth, and the eleventh ends just before
  // 23:00Z. The items a minute outside fall away, and so do those without a readable time.
  const kept = days.filter(items.map((at) => ({ at }))) as { at: string }[]
  expect(kept.map(({ at }) => at)).toEqual(items.slice(1, 3))
  state.longTerm.tz = 'America/New_York'
  // A bare date is a day and not midnight UTC, which in New York would still be the evening
  // before.
  const dated = ['2026-06-09', '2026-06-10', '2026-06-11', '2026-06-12'].map((at) => ({ at }))
  expect(days.filter(dated)).toEqual(dated.slice(1, 3))
  expect([days.setRange('2026-06-12', '2026-06-11'), days.filter([{ at: 0 }])]).toEqual([false, []])
  // An empty start leaves the range open on that side. The number 0 counts as a time, the start of
  // 1970, and not as a missing one.
  expect([days.setRange('', '1970-01-02'), days.filter([{ at: 0 }]).length]).toEqual([true, 1])
})

test('nothing is done to many things without a clear yes', () => {
  const { adapters, calls } = scripted({ runBulkLibraryHistoryAction: 'done' })
  const selection = UiCoreR16.createBulkActionSelectionR16({ ids: ['a', 'b c', 'd'] })
  // An id that isn't in the list can't be selected.
  expect([selection.toggle('x', true), selection.toggle('d', true)]).toEqual([false, true])
  // Consent is asked for before the action's name is looked at: the same bad name is DENIED
  // without it and INVALID with it.
  expect(selection.run('no id!', adapters)).toMatchObject({ status: 'DENIED' })
  expect(selection.run('no id!', adapters, true)).toMatchObject({ status: 'INVALID' })
  expect([selection.run('archive', adapters, true), calls]).toEqual([
    'done',
    [['runBulkLibraryHistoryAction', 'archive', ['d']]],
  ])
})

test('a tree that holds itself ends, and tells which node was pressed', () => {
  const node: Record<string, unknown> = { id: 'a', label: '<b>' }
  // The node is its own child, so only a limit on depth can end the drawing: one button a level
  // gives the 20. The child without an id is left out together with what is below it.
  node.children = [node, { label: 'no id', children: [{ id: 'lost' }] }]
  const onSelect = vi.fn()
  const tree = UiCoreR16.createTreeListR16([node], { onSelect }) as HTMLElement
  const buttons = tree.querySelectorAll('button')
  // The label is shown as text: `<b>` makes no element.
  expect([buttons.length, buttons[0]!.textContent, tree.querySelector('b')]).toEqual([20, '<b>', null])
  buttons[0]!.click()
  expect(onSelect.mock.calls[0]![0]).toBe('a')
})

test('an accent is applied as it was last shown', async () => {
  const previews = [{ previewId: 'one' }, { previewId: 'two' }]
  const answers: ((answer: object) => void)[] = []
  const { adapters, calls } = scripted({
    // Each preview stays open until the test answers it, which lets the answers come in the wrong
    // order.
    previewThemeTokenOverrides: () => new Promise((answer) => answers.push(answer)),
    verifyThemePreview: { ok: true },
    applyThemeTokenOverrides: 'applied',
  })
  const control = UiCoreR16.createThemeAccentRadiusControlR16(adapters, {
    accent: '#abc',
    radius: 30,
  }) as ThemeControl
  // The short colour gives way to the default, and the radius 30 is held at 24.
  expect(control.getValue()).toEqual({ accent: '#0077cc', radius: 24 })
  const denied = { message: 'Preview the theme before applying it.' }
  expect(control.apply(true)).toMatchObject(denied)
  const first = control.preview()
  const colour = control.element.querySelector('input')!
  colour.value = '#112233'
  const second = control.preview()
  // The later preview is answered first. The late answer to the earlier one must not take its
  // place, so 'two' is what gets verified and applied.
  answers[1]!(previews[1]!)
  answers[0]!(previews[0]!)
  await Promise.all([first, second])
  // Only true itself is consent; other truthy values are not.
  expect(control.apply('yes')).toMatchObject(denied)
  expect(control.apply(true)).toBe('applied')
  const css = ':root{--vexora-accent:#112233;--vexora-radius-3:24px;}'
  expect(calls.slice(-2)).toEqual([
    ['verifyThemePreview', 'two'],
    ['applyThemeTokenOverrides', [{ name: 'Custom', ui: {}, terminal: {}, css }], { previewId: 'two' }],
  ])
  // A change after the preview makes it worthless: what would be applied is no longer what was
  // shown.
  colour.value = '#445566'
  expect(control.apply(true)).toMatchObject(denied)
})

test('a dialog gives the focus back', () => {
  const opener = document.body.appendChild(document.createElement('button'))
  opener.focus()
  const onClose = vi.fn()
  const content = document.createElement('form')
  // The content brings its own row of buttons, and the dialog adds the one that closes it as the
  // second.
  content.innerHTML = '<div class="dialog-buttons"><button type="button">More</button></div>'
  const modal = UiCoreR16.createFocusTrappedModalR16({ content, message: 'unseen', onClose }) as {
    element: HTMLDialogElement
  }
  expect([modal.element.contains(document.activeElement), modal.element.open]).toEqual([true, true])
  // Content goes before `message`: the text isn't shown when both are given.
  expect([content.isConnected, modal.element.querySelector('p')]).toEqual([true, null])
  const [more, close] = modal.element.querySelectorAll('button')
  more!.click()
  expect(modal.element.isConnected).toBe(true)
  close!.click()
  // Closing takes the dialog out of the page, puts the focus back on the button that had it and
  // tells `onClose` once.
  expect([document.activeElement, modal.element.isConnected, onClose.mock.calls.length]).toEqual([opener, false, 1])
})
