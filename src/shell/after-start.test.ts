/*
 * What happens around the start of the page is tried on a freshly opened page and a fresh state:
 * drafts, the search in the address, delayed work, the shake report and the question for a name.
 * Results are read from the page's own elements or from `state`. Tests that depend on delays use
 * fake timers and put the real ones back at the end.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { newChat } from '#chats/new-chat'
import { givenIn } from '#chats/writing/composer'
import { keepDraft } from '#chats/writing/composer-draft'
import { state } from '#core/state'
import { byId } from '#kit/page'
import { checkSearchDeepLink103, restoreDraft, startQuietWork } from '#shell/after-start'
import { publishForPanel } from '#shell/publish'
import { wireComposer } from '#shell/send-button'
import { wireShake105 } from '#shell/shake'
import { askWhoIsThere } from '#shell/who-is-there'
import { emptyText } from '#turn/sending/empty-composer'
import { freshState } from '../../tests/support/fresh-state'
import { openPage } from '../../tests/support/page'

vi.mock('#shell/publish', () => ({ publishForPanel: vi.fn(), publishForPrograms: vi.fn() }))

beforeEach(() => {
  freshState()
  openPage()
})

/**
 * Looked up on each call, since the page is opened anew before each test.
 */
const composer = () => byId<HTMLTextAreaElement>('promptInput')

test('what was being written comes back, unless something else is written already', () => {
  const chat = newChat('Trip', {})
  state.chats[chat.id] = chat
  state.currentChatId = chat.id
  keepDraft(chat, 'Dear Ada')
  restoreDraft()
  expect(composer().value).toBe('Dear Ada')
  composer().value = 'No, dear Bob'
  restoreDraft()
  expect(composer().value).toBe('No, dear Bob')
})

test('words that are written before there is any chat come back too, until they are sent', () => {
  wireComposer()
  composer().value = 'Dear Ada'
  // Setting `value` from a script fires no event, so the composer hears of the words only through
  // this one. Emptying the field without an event then leaves the draft kept.
  composer().dispatchEvent(new Event('input'))
  composer().value = ''
  restoreDraft()
  expect(composer().value).toBe('Dear Ada')
  emptyText(newChat('Trip', {}))
  restoreDraft()
  expect(composer().value).toBe('')
})

// "1" asks for an empty search, and other parameters stay in the address. An empty `search` still
// opens it, as only a missing one gives null.
test.each([
  ['?search=1&model=x', '', '?model=x'],
  ['?search=', '', ''],
  ['?search=last%20invoice', 'last invoice', ''],
])('%s opens the search with "%s"', (address, query, rest) => {
  history.replaceState(null, '', `/${address}`)
  checkSearchDeepLink103()
  expect(byId('palette103').classList.contains('hidden')).toBe(false)
  expect([byId<HTMLInputElement>('paletteInput103').value, location.search]).toEqual([query, rest])
  // From there it can be sent, and then the user is asked.
  expect(givenIn(query)).toEqual(query ? [query] : [])
})

test('only where Chrome may have its side panel open, what that asks for comes early', () => {
  vi.useFakeTimers()
  const early = () => {
    startQuietWork()
    vi.advanceTimersByTime(10_000)
    // Drops what is due later, such as the notes after 20,000 milliseconds, before the next round.
    vi.clearAllTimers()
    return vi.mocked(publishForPanel).mock.calls.length
  }
  // Without `chrome` the panel waits 25,000 milliseconds, so nothing has come after 10,000. With
  // it the wait is 5,000. An empty object will do, as only its presence is tested.
  expect(early()).toBe(0)
  vi.stubGlobal('chrome', {})
  expect(early()).toBe(1)
  vi.unstubAllGlobals()
  vi.useRealTimers()
})

test('two jolts in a row begin one report', () => {
  vi.useFakeTimers()
  wireShake105()
  // `after` is the time in milliseconds since the jolt before.
  const jolt = (x: number, after: number) => {
    vi.advanceTimersByTime(after)
    const event = new Event('devicemotion')
    window.dispatchEvent(Object.assign(event, { accelerationIncludingGravity: { x, y: null, z: 9 } }))
  }
  jolt(30, 0)
  jolt(30, 2000)
  jolt(12, 100)
  // Two strong jolts 2,000 milliseconds apart, then a weak one, are not enough.
  expect(composer().value).toBe('')
  composer().value = 'Hm'
  jolt(-30, 1000)
  for (let time = 0; time < 4; time++) jolt(30, 100)
  // The report goes below what was already written, and the further jolts add no second one.
  expect(composer().value).toBe('Hm\n\nBug report: something went wrong — ')
  vi.useRealTimers()
})

test('after a sign-out the next one is asked for a name, once', async () => {
  state.signedOut76 = true
  // Not awaited yet, because it ends only once the dialog below is answered.
  const asked = askWhoIsThere()
  byId<HTMLInputElement>('promptInput176').value = ' Ada '
  byId('promptOk176').click()
  await asked
  // The spaces around the name are gone, and the cleared flag keeps the question from coming
  // again.
  expect([state.displayName176, state.signedOut76]).toEqual(['Ada', false])
})
