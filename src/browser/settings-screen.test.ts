/*
 * Drives the browser settings through their draw, changes and presses, and the profile functions
 * directly, with a fake fetch in place of the server. Each request lands in `asked`, and `ok`
 * decides whether the answer is a success. Before each test the state, the page and these two are
 * set anew, and the confirm dialog answers yes. The tests then compare state, requests, notices
 * and what was painted.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import * as ownChrome from '#browser/chrome/tabs-in-use'
import { removeProfile, renameProfile } from '#browser/profiles'
import { changes, draw, presses } from '#browser/settings-screen'
import { late } from '#core/late'
import { state } from '#core/state'
import * as dialogs from '#kit/dialogs'
import { paint } from '#kit/markup'
import * as notices from '#kit/notices'
import { browserPermValue107 } from '#rules/pages/browser-permissions'
import { permsLoad6 } from '#tools/permission-store'
import { freshState } from '../../tests/support/fresh-state'

// Keeps the module's real functions but wraps them as spies, so that a test can replace the answer
// of a single one.
vi.mock('#browser/chrome/tabs-in-use', { spy: true })

const asked: [string, unknown][] = []
let ok = true

beforeEach(() => {
  freshState()
  document.body.innerHTML = '<main></main>'
  asked.length = 0
  ok = true
  vi.spyOn(dialogs, 'confirmDlg132').mockResolvedValue(true)
  // The dummy base lets a relative address be parsed. Of the path only the last two parts are
  // kept, so that a test can compare with "profile/clear".
  vi.stubGlobal('fetch', async (address: string, request: RequestInit) => {
    asked.push([
      new URL(address, 'http://app').pathname.split('/').slice(-2).join('/'),
      JSON.parse(String(request.body)),
    ])
    return Response.json({ ok }, { status: ok ? 200 : 502 })
  })
})

test('what the browser may do is remembered until it is reset', async () => {
  changes.visit!('deny')
  expect(browserPermValue107(permsLoad6(), 'visit')).toBe('deny')
  const main = document.querySelector('main')!
  paint(main, draw())
  // This is the order of the single list: the sections of a wide screen would put "devices" first.
  expect(Array.from(main.querySelectorAll('select'), ({ name, value }) => [name, value])).toEqual([
    ['visit', 'deny'],
    ['download', 'ask'],
    ['upload', 'ask'],
    ['credentials', 'ask'],
    ['devices', 'ask'],
    ['sync', 'allow'],
  ])
  await presses.reset()
  expect(browserPermValue107(permsLoad6(), 'visit')).toBe('allow')
})

test('a profile goes with its sign-ins, or the user hears that these have stayed', async () => {
  const told = vi.spyOn(notices, 'notify20')
  Object.assign(state, { browserProfiles107: ['shared', 'home', 'work'], browserProfile77: 'work' })
  await removeProfile('work')
  expect([state.browserProfiles107, state.browserProfile77]).toEqual([['shared', 'home'], 'shared'])
  expect(asked).toEqual([['profile/clear', { profile: 'work' }]])
  expect(told).toHaveBeenLastCalledWith('done', 'Profile removed — using "shared" now.')
  // From here the server answers 502. "home" is not the chosen profile, so the notice names no
  // replacement, only that the sign-ins have stayed.
  ok = false
  await removeProfile('home')
  expect(told).toHaveBeenLastCalledWith('done', 'Profile removed. Its sign-ins stayed under the old name.')
})

test('a profile takes its sign-ins along to its new name, which no other has', async () => {
  const typed = vi.spyOn(dialogs, 'promptSheet176')
  Object.assign(state, { browserProfiles107: ['shared', 'work', 'home'], browserProfile77: 'work' })
  typed.mockResolvedValue('Home')
  await renameProfile('work')
  // "Home" is taken by "home" whatever its case, so the rename ends before the server is asked.
  expect(asked).toEqual([])
  typed.mockResolvedValue('Office')
  await renameProfile('work')
  // The new name is kept in lower case and at the old place in the list, and the choice follows
  // it.
  expect([state.browserProfiles107, state.browserProfile77]).toEqual([['shared', 'office', 'home'], 'office'])
  expect(asked).toEqual([['profile/rename', { from: 'work', to: 'office' }]])
})

test("the user's own Chrome is linked by the extension's id, and by nothing else", async () => {
  vi.stubGlobal('matchMedia', () => ({ matches: true }))
  const main = document.querySelector('main')!
  const told: string[] = []
  Object.assign(late, { syncMyChrome19: () => void told.push(state.myChromeExtId19) })
  vi.spyOn(ownChrome, 'myChromeLine19').mockResolvedValue('Connected.')
  try {
    // Paints first so that there is a fresh form to fill, and again afterwards so that an error
    // left by the handler can be seen.
    const link = async (id: string) => {
      paint(main, draw())
      const form = main.querySelector('form')!
      form.querySelector('input')!.value = id
      await presses.linkChrome('', form)
      paint(main, draw())
    }
    await link('not an id')
    expect([state.myChromeExtId19, main.querySelector('.field-error')!.textContent]).toEqual([
      '',
      "That ID doesn't look right — it should be 32 lowercase letters, copied from the extension on the extensions page.",
    ])
    // 16 letters twice make the 32 that are asked for. The spaces and capitals must be gone before
    // the ID is stored.
    main.querySelector('input')!.value = ` ${'ABCDEFGHIJKLMNOP'.repeat(2)} `
    await presses.check()
    paint(main, draw())
    // A single entry also proves that the refused ID set off no sync.
    expect(told).toEqual(['abcdefghijklmnop'.repeat(2)])
    expect(main.textContent).toContain('Connected.')
  } finally {
    // `late` is a shared object and was changed by plain assignment, which restoring mocks does
    // not undo.
    Object.assign(late, { syncMyChrome19: undefined })
  }
})
