/*
 * Tests what happens around the start of the page: reloading for a new worker, the mode of the
 * composer, the summary of the last session, the theme, pasted images, the download bar, linked
 * chats and the time zone. Each test begins with a fresh state, a fresh page and a prepared
 * device. Time is mostly driven by fake timers, and `page.reload` is replaced by a spy, so a
 * reload shows as a counted call. Where a test needs a second start, it calls the same function
 * again instead of loading the modules anew.
 */
import { readFileSync } from 'node:fs'
import { beforeEach, describe, expect, test, vi } from 'vitest'
import { newChat } from '#chats/new-chat'
import { late } from '#core/late'
import { missingParts } from '#core/missing-parts'
import { genEnd81, genStart } from '#core/running'
import { paintNow } from '#core/shows'
import { openChat, state } from '#core/state'
import { page } from '#core/storage'
import * as wholeChats from '#core/whole-chats'
import { userZone } from '#core/zone'
import { byId, takeParameter } from '#kit/page'
import { applyStoredTheme } from '#settings/appearance'
import { openLinkedChat } from '#shell/chat-link'
import { showDownloaded } from '#shell/download-bar'
import { tellOfMissingParts } from '#shell/missing-parts'
import { currentMode, pickMode111, wireModeMenu } from '#shell/mode-menu'
import { registerWorker } from '#shell/offline-copy'
import { pasteImage } from '#shell/pasted-image'
import { rememberLastSession, sessionSummary, spendSessionSummary } from '#shell/session-summary'
import { deviceWith } from '../../tests/support/device'
import { freshState } from '../../tests/support/fresh-state'
import { openPage } from '../../tests/support/page'
import { savedChat } from '../../tests/support/saved-state'

beforeEach(() => {
  freshState()
  openPage()
  deviceWith()
})

describe('a new version of the app', () => {
  const minute = 60_000

  /** The worker that controls the page changes, after the page had one or on a first visit. */
  function update(controller: object | null = {}): void {
    vi.stubEnv('DEV', false)
    vi.useFakeTimers()
    vi.spyOn(page, 'reload').mockReturnValue()
    // Registration never settles here, so whatever the tests see comes from the `controllerchange`
    // event alone.
    const register = () => new Promise(() => {})
    const worker = Object.assign(new EventTarget(), { controller, register })
    Object.defineProperty(navigator, 'serviceWorker', { value: worker, configurable: true })
    registerWorker()
    // The controller has to change before the event is sent, as in a browser: a listener that
    // looks at it then finds the new one.
    worker.controller = {}
    worker.dispatchEvent(new Event('controllerchange'))
  }

  test('is loaded at once, but not on the first visit, and not twice in a row', () => {
    // With null there was no controller before, which is how a first visit looks.
    update(null)
    expect(page.reload).not.toHaveBeenCalled()
    update()
    expect(page.reload).toHaveBeenCalledOnce()
    update()
    // The spy counts over all calls of `update`, so one call in total means that the third update
    // did not reload.
    expect(page.reload).toHaveBeenCalledOnce()
  })

  test('is loaded however long it takes where a part of this one never came: what was sent waits for that', async () => {
    vi.useFakeTimers()
    vi.spyOn(page, 'reload').mockReturnValue()
    // The missing part is asked for over the network; an empty answer keeps the test away from a
    // real server.
    vi.stubGlobal('fetch', async () => new Response(''))
    tellOfMissingParts()
    const generation = genStart('a')
    const address = 'http://localhost/assets/gone.js'
    const payload = new Error(`Failed to fetch dynamically imported module: ${address}`)
    window.dispatchEvent(Object.assign(new Event('vite:preloadError'), { payload }))
    await vi.advanceTimersByTimeAsync(1000)
    // Work that doesn't hang on timers comes first. Without waiting for a timer to exist, the
    // three minutes below could pass before anything was scheduled.
    await vi.waitFor(() => expect(vi.getTimerCount()).toBeGreaterThan(0))
    // Three minutes are well beyond the one minute after which a plain new version gives up, so
    // this shows that the wait has no such end here.
    await vi.advanceTimersByTimeAsync(3 * minute)
    expect(page.reload).not.toHaveBeenCalled()
    genEnd81(generation)
    await vi.advanceTimersByTimeAsync(minute)
    expect(page.reload).toHaveBeenCalledOnce()
    // This collection belongs to its module and outlives the test, so it is emptied by hand.
    missingParts.clear()
  })

  test('waits for the end of a reply, and for no more than a minute', () => {
    const generation = genStart('a')
    update()
    vi.advanceTimersByTime(20_000)
    expect(page.reload).not.toHaveBeenCalled()
    genEnd81(generation)
    vi.advanceTimersByTime(5000)
    expect(page.reload).toHaveBeenCalledOnce()

    // Otherwise the rule against two reloads in a row could by itself explain why the second one
    // stays away.
    sessionStorage.clear()
    const longer = genStart('a')
    update()
    vi.advanceTimersByTime(2 * minute)
    genEnd81(longer)
    vi.advanceTimersByTime(minute)
    // Still the one call from the first half: the second reply ran for two minutes, and its end no
    // longer brought a reload.
    expect(page.reload).toHaveBeenCalledOnce()
  })

  test('leaves whoever types into a form the time to finish', () => {
    // The page is fixed as visible, so the focused field is what holds the reload back, whatever
    // the test environment reports.
    vi.spyOn(document, 'hidden', 'get').mockReturnValue(false)
    const field = document.body.appendChild(document.createElement('input'))
    field.value = 'sk-half-a-ke'
    field.focus()
    update()
    vi.advanceTimersByTime(20_000)
    expect(page.reload).not.toHaveBeenCalled()
    field.blur()
    vi.advanceTimersByTime(5000)
    expect(page.reload).toHaveBeenCalledOnce()
  })

  test('does not end a temporary chat', () => {
    state.chats.t = savedChat('t', ['Between us'], { ephemeral: true })
    state.currentChatId = 't'
    update()
    vi.advanceTimersByTime(minute)
    expect(page.reload).not.toHaveBeenCalled()
  })
})

describe('the mode of the composer', () => {
  // Expert wins over a stored depth of fast; with auto the depth decides, so deep reads Deep; with
  // nothing stored the label is Fast.
  test.each([
    ['expert', 'fast', 'Expert'],
    ['auto', 'deep', 'Deep'],
    ['', '', 'Fast'],
  ])('is "%s" with the depth "%s"', (mode, depth, label) => {
    localStorage.setItem('vexora_mode111', mode)
    localStorage.setItem('vexora_effort68', depth)
    wireModeMenu()
    expect(byId('effortLabel68').textContent).toBe(label)
  })

  test('Expert goes deep, and Research opens one chat however often it is picked', () => {
    pickMode111('expert')
    expect(localStorage.getItem('vexora_effort68')).toBe('deep')
    pickMode111('research')
    pickMode111('research')
    paintNow()
    // Two picks of Research leave a single chat, found again by the second pick.
    expect(Object.values(state.chats).map(({ title, mode }) => [title, mode])).toEqual([['Research', 'research']])
    expect(byId<HTMLTextAreaElement>('promptInput').placeholder).toBe('Research a topic…')
    expect(localStorage.getItem('vexora_effort68')).toBe('deep')
    expect(currentMode()).toBe('research')
    pickMode111('fast')
    // Going back to fast also leaves the open chat, if there is one, without a mode of its own.
    expect([currentMode(), openChat()?.mode]).toEqual(['fast', undefined])
  })

  test('Build shows in its own chat alone', () => {
    pickMode111('build')
    expect(currentMode()).toBe('build')
    state.chats.t = savedChat('t', ['Hello'])
    state.currentChatId = 't'
    // The mode follows the open chat: this one has none, so picking Build elsewhere doesn't reach
    // it.
    expect(currentMode()).toBe('fast')
  })
})

test('the last session is summed up for the first answer of the next one', async () => {
  const stored = () => JSON.parse(localStorage.getItem('vexora-sessions20') ?? '[]')
  // Two questions with their answers are too little to be summed up; the chat below has three.
  state.chats.a = savedChat('a', ['One?', 'Yes', 'Two?', 'No'])
  await rememberLastSession()
  expect(stored()).toEqual([])
  const last = savedChat('b', ['One?', 'Yes', 'Two?', 'No', 'Three?', 'Maybe'])
  // Of many chats most are read only when they are needed.
  state.chats.b = { ...last, messages: last.messages.slice(0, 1) }
  // The state holds just the first message of this chat, so a summary that names the third
  // question must have come through `chatToRead`.
  vi.spyOn(wholeChats, 'chatToRead').mockResolvedValue(last)
  // Four starts leave three entries, which shows the upper limit of the list.
  for (let start = 0; start < 4; start += 1) await rememberLastSession()
  expect(stored()).toHaveLength(3)
  expect(sessionSummary()).toContain('Three?')
  spendSessionSummary()
  spendSessionSummary()
  // Spending twice takes one entry away, from three to two, and the summary is empty from the
  // first time on.
  expect([stored().length, sessionSummary()]).toEqual([2, ''])
  // A mail that was shown in the end would be told as what the user wants.
  last.messages.at(-1)!.outsideText = true
  await rememberLastSession()
  expect(sessionSummary()).toBe('')
})

test('everyone begins with the look of the system, once', () => {
  // Pairs what is stored with what is painted, as the two can differ: system is stored while light
  // is shown.
  const look = () => [localStorage.getItem('vexora_theme'), document.documentElement.dataset.theme]
  localStorage.setItem('vexora_theme', 'dark')
  applyStoredTheme()
  // The first call replaces the stored dark with system, and the test device prefers light.
  expect(look()).toEqual(['system', 'light'])
  localStorage.setItem('vexora_theme', 'dark')
  applyStoredTheme()
  // The second call finds its own mark and leaves dark alone. Dark is painted as an empty
  // attribute, not as a word.
  expect(look()).toEqual(['dark', ''])
})

test.each([
  ['light', 'light'],
  ['dark', ''],
  ['foryou', 'foryou'],
  ['system', 'light'],
])('the look “%s” is there before the page is painted', (look, painted) => {
  localStorage.setItem('vexora_theme', look)
  const part = readFileSync('src/shell/theme-before-first-paint.html', 'utf8')
  // The markup is never loaded as a page, so its script is cut out and run as a function. The `!`
  // signs make the test throw if no script is found.
  new Function(/<script>([\s\S]*)<\/script>/.exec(part)![1]!)()
  expect(document.documentElement.dataset.theme).toBe(painted)
})

test('an image from the Android clipboard is attached, anything else is not', async () => {
  const taken: File[] = []
  // Stands in for the composer's intake, so the test sees exactly which files are handed on.
  late.handleFiles = async (files: Iterable<File>) => void taken.push(...files)
  expect(await pasteImage('data:text/plain;base64,AAAA')).toBe(false)
  expect(await pasteImage('data:image/png;base64,AAAA')).toBe(true)
  // Four base64 characters carry 24 bits, hence the size of 3 bytes.
  expect(taken.map(({ name, type, size }) => [name, type, size])).toEqual([['pasted-image.png', 'image/png', 3]])
})

test('one bar tells of the last download, for nine seconds', () => {
  vi.useFakeTimers()
  showDownloaded('a.pdf')
  vi.advanceTimersByTime(5000)
  showDownloaded('b.pdf')
  // Thirteen seconds after the first download but eight after the second: the bar still shows, so
  // the second one started the time again.
  vi.advanceTimersByTime(8000)
  const bars = document.querySelectorAll<HTMLElement>('#dlBar62')
  expect([bars.length, bars[0]!.hidden, bars[0]!.textContent]).toEqual([1, false, expect.stringContaining('b.pdf')])
  vi.advanceTimersByTime(1000)
  expect(bars[0]!.hidden).toBe(true)
})

test('addresses lose what has been taken from them, and nothing else', () => {
  history.replaceState(null, '', '/?v=9&model=x#chat=lost')
  takeParameter('v')
  openLinkedChat()
  // No chat has the id `lost`, so the hash stays; `v` was taken and `model` was not.
  expect(location.search + location.hash).toBe('?model=x#chat=lost')
  const chat = newChat('Trip', { id: 'a b' })
  state.chats[chat.id] = chat
  history.replaceState(null, '', '/?model=x#chat=a%20b')
  openLinkedChat()
  // The hash is decoded before the search, so `a%20b` finds the chat `a b`, and only then is it
  // removed.
  expect([state.currentChatId, location.search + location.hash]).toEqual(['a b', '?model=x'])
})

// A bare city is no valid zone name, so the zone of the device stands in for it.
test.each([
  ['Asia/Tokyo', 'Asia/Tokyo'],
  ['Tokyo', Intl.DateTimeFormat().resolvedOptions().timeZone],
])('with the zone "%s" the time is that of %s', (zone, used) => {
  state.longTerm.tz = zone
  expect(userZone()).toBe(used)
})
