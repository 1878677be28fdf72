/*
 * Opens, leaves and closes Settings at both widths, with one small screen of goals added to the
 * table. The tests go through the real page elements and listeners, and check which part is shown,
 * where Back leads and whether rows tell the current state. Each starts from a new page and state,
 * on a phone unless it asks for a desk.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { late } from '#core/late'
import { paintNow, repaint } from '#core/shows'
import { html } from '#kit/markup'
import { notify20 } from '#kit/notices'
import { byId } from '#kit/page'
import { isScreenShown } from '#kit/screen'
import { addSettings, type ScreenView } from '#kit/settings-table'
import {
  closeSettingsScreen76,
  getReady,
  leaveSettings,
  openSettings76,
  openSettingsScreen76,
  showDesktopPanel76,
  wireSettings,
} from '#settings/open-and-close'
import '#settings/screens'
import { deviceWith } from '../../tests/support/device'
import { freshState } from '../../tests/support/fresh-state'
import { openPage } from '../../tests/support/page'

/**
 * Given to `deviceWith`, this makes Settings open as the desk window instead of the phone list.
 */
const wide = '(min-width: 768px)'
let goals: string[]

/**
 * Its handlers only change `goals`. That the buttons follow after a press or a change is the work
 * of the code that fills the screen.
 */
const view: ScreenView = {
  draw: () =>
    html`${goals.map((goal) => html`<button data-press="drop" data-id="${goal}" data-key="${goal}">${goal}</button>`)}<form data-submit="find"><input name="add" /></form>`,
  presses: { drop: (goal) => (goals = goals.filter((one) => one !== goal)) },
  changes: { add: (goal) => void goals.push(goal) },
  opened: vi.fn(),
  closed: vi.fn(),
}

beforeEach(() => {
  // `opened` and `closed` are made once for the whole file, so earlier calls would otherwise be
  // counted in `toHaveBeenCalledOnce`.
  vi.clearAllMocks()
  freshState()
  openPage()
  deviceWith()
  late.syncPhoneNav175 = vi.fn()
  goals = ['Swim', 'Sing']
  addSettings({
    id: 'settings-goals104',
    title: 'Goals',
    icon: 'goals',
    group: 'stuff',
    row: 'goalsRow104',
    back: 'goalsBack104',
    panel: 'goals163',
    // A function, so that each draw of the list asks for the number anew.
    value: () => String(goals.length),
    valueId: 'goalsCount104',
    load: async () => view,
  })
  // Comes after `openPage`, because it looks up the page's elements and puts its listeners on
  // them.
  wireSettings()
})

const texts = () => Array.from(byId('settings-goals104').querySelectorAll('[data-press]'), (one) => one.textContent)

/**
 * The screen slides in at once, but its content is loaded asynchronously, so the buttons have to
 * be waited for.
 */
async function openGoals(): Promise<void> {
  openSettingsScreen76('settings-goals104')
  await vi.waitFor(() => expect(texts()).toEqual(goals))
}

test('who presses the button of an empty line is led into it', async () => {
  await openGoals()
  const field = byId('settings-goals104').querySelector('input')!
  field.form!.dispatchEvent(new Event('submit', { bubbles: true, cancelable: true }))
  expect(document.activeElement).toBe(field)
})

test('a screen that was opened by itself leads back to the chats', async () => {
  await openGoals()
  const back = byId('goalsBack104')
  expect(back.getAttribute('aria-label')).toBe('Back to chats')
  back.click()
  expect([isScreenShown('settings'), isScreenShown('settingsDesktop76')]).toEqual([false, false])
  expect(late.syncPhoneNav175).toHaveBeenCalledWith('chat')
  expect(view.closed).toHaveBeenCalledOnce()
})

test('one that was opened from another screen leads back there, and then to the chats', async () => {
  addSettings({ id: 'note', title: 'Note', icon: 'goals', load: async () => view })
  await openGoals()
  // Goals is closed by this, but remembered as the opener, which is where the label and Back get
  // it from.
  openSettingsScreen76('note')
  expect(byId('note').querySelector('[data-screen-back]')!.getAttribute('aria-label')).toBe('Back to Goals')
  expect(leaveSettings()).toBe(true)
  expect([isScreenShown('note'), isScreenShown('settings-goals104')]).toEqual([false, true])
  // The first call closes Goals, which was opened from nowhere and so leads to no other screen.
  // The second finds nothing open and says false.
  expect([leaveSettings(), leaveSettings()]).toEqual([true, false])
})

test('one that was opened from the list leads back there, where its row shows what is set now', async () => {
  openSettings76()
  byId('settingsHomeFilter189').focus()
  const row = await vi.waitFor(() => byId('goalsRow104'))
  row.click()
  await vi.waitFor(() => expect(texts()).toEqual(goals))
  byId('settings-goals104').querySelector<HTMLElement>('[data-id="Swim"]')!.click()
  await vi.waitFor(() => expect(texts()).toEqual(['Sing']))
  // The list stays open beneath the screen, and that makes the label say "settings" and not
  // "chats".
  expect(byId('goalsBack104').getAttribute('aria-label')).toBe('Back to settings')
  // Going back to the list renews its rows, so the count falls from 2 to 1.
  closeSettingsScreen76('settings-goals104')
  expect([byId('goalsCount104').textContent, late.syncPhoneNav175]).toEqual([
    '1',
    expect.not.objectContaining({ calls: [] }),
  ])
  expect([leaveSettings(), leaveSettings()]).toEqual([true, false])
})

test('the window of a desk holds the same screen, and an unknown panel is "General"', async () => {
  deviceWith(wide)
  openSettings76()
  // The window finds a screen by its `panel` key, not by its id.
  showDesktopPanel76('goals163')
  await vi.waitFor(() => expect(texts()).toEqual(goals))
  expect(byId('settings-goals104').closest('#settingsDesktop76')).not.toBeNull()
  const field = byId('settings-goals104').querySelector('input')!
  field.value = 'Ski'
  field.dispatchEvent(new Event('change', { bubbles: true }))
  await vi.waitFor(() => expect(texts()).toEqual(['Swim', 'Sing', 'Ski']))
  // `under` places it beneath Goals. It has no row of its own at the side, so the row of Goals
  // stays marked, and Back in the window leads there.
  addSettings({ id: 'goal', title: 'One goal', icon: 'goals', under: 'settings-goals104', load: async () => view })
  openSettingsScreen76('goal')
  expect(document.querySelector('.sd-row76.on')!.textContent).toBe('Goals')
  byId('settingsDesktopBack').click()
  expect([isScreenShown('goal'), isScreenShown('settings-goals104')]).toEqual([false, true])
  showDesktopPanel76('nonsense')
  expect(byId('settingsDesktopTitle76').textContent).toBe('General')
  // The one element has moved out of the window and back into the body, closed, and no copy is
  // left behind.
  expect([isScreenShown('settings-goals104'), document.querySelectorAll('#settings-goals104').length]).toEqual([
    false,
    1,
  ])
  // A screen that is not shown is not drawn again: with no goals left, the three old buttons are
  // still there.
  goals = []
  repaint()
  paintNow()
  expect(texts()).toHaveLength(3)
})

// Each way is a selector without its leading "#". They are pressed in order: into the screen, back
// out of it, then close. Every step gets a notice of its own, so each press has to clear one.
test.each([
  ['a phone', undefined, ['goalsRow104', 'goalsBack104', 'closeBtn']],
  ['a desk', wide, ['settingsNav [data-p="goals163"]', 'settingsDesktopBack', 'settingsDesktopClose76']],
])('on %s, a notice leaves with the screen that it is about', async (_, width, ways) => {
  if (width) deviceWith(width)
  openSettings76()
  for (const way of ways) {
    const button = await vi.waitFor(() => document.querySelector<HTMLElement>(`#${way}`)!)
    notify20('Goal added')
    button.click()
    expect(byId('notices').textContent!.trim()).toBe('')
  }
})

test('a list that was drawn ahead tells what is set when it is opened', () => {
  const count = () => byId('goalsCount104').textContent
  // Draws the rows beside the page, with a count of 2. Opening uses them only if the list is empty
  // and a new drawing would have the same text.
  getReady()
  openSettings76()
  expect(count()).toBe('2')
  // Settings must be closed first, since `getReady` draws nothing while the list is shown.
  leaveSettings()
  openPage()
  getReady()
  // Changed after the drawing ahead, so the texts differ, the prepared rows are dropped and the
  // list is drawn with 3.
  goals.push('Sail')
  openSettings76()
  expect(count()).toBe('3')
})
