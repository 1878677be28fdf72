/*
 * Checks what the update check makes of the site's answers, from the version number to the words
 * on screen. `fetch` is replaced by a fixed answer, and the results are read from the shared
 * `answers`, the banner and the main chat. Browser storage is real here, since telling a stuck
 * update from a new one depends on it.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { MAIN_CHAT_ID78 } from '#chats/lists/main-chat'
import { state } from '#core/state'
import { byId, findId } from '#kit/page'
import { VERSION } from '#rules/version'
import { answers } from '#settings/last-checks'
import { checkAppUpdates76 } from '#settings/updates'
import { freshState } from '../../tests/support/fresh-state'
import { openPage } from '../../tests/support/page'

beforeEach(() => {
  freshState()
  openPage()
  // `answers` is one shared object, so an earlier case's words would otherwise still stand there.
  Object.assign(answers, { updates: '', notice: '' })
  vi.spyOn(console, 'info').mockImplementation(() => undefined)
})

function siteHas(version: unknown, status = 200): void {
  vi.stubGlobal(
    'fetch',
    vi.fn(async () => Response.json(version, { status })),
  )
}

const next = VERSION.webVersion + 1
const announcements = () => (state.chats[MAIN_CHAT_ID78]?.messages ?? []).map(({ sys78 }) => sys78?.title)

// A number written as text counts, and an older version on the site is no update. All of these are
// quiet checks, so only the row changes: no notice is set or shown.
test.each([
  [{ webVersion: String(VERSION.webVersion) }, 200, 'Up to date'],
  [{ webVersion: VERSION.webVersion - 1 }, 200, 'Up to date'],
  [{}, 200, 'Check failed'],
  [{ webVersion: VERSION.webVersion }, 500, 'Check failed'],
  [{ webVersion: next }, 200, 'Update required'],
])('the site has %j with the status %i: "%s"', async (version, status, word) => {
  siteHas(version, status)
  await checkAppUpdates76(true)
  expect([answers.updates, answers.notice, byId('notify20').childElementCount]).toEqual([word, '', 0])
})

test('a new version is told of once, and one that never loads is named as such', async () => {
  siteHas({ webVersion: next, notes: 'x'.repeat(500) })
  await checkAppUpdates76(true)
  // Same tab, so the second check still says "Update required". It announces again, yet the chat
  // must hold the title once.
  await checkAppUpdates76(false)
  expect(announcements()).toEqual([`Vexora web ${next} is live`])
  expect(findId('updateBanner175')!.textContent).toContain(`A newer Vexora is available (web ${next})`)
  expect(answers.updates).toBe('Update required')
  // Another tab, with the same old page.
  sessionStorage.clear()
  // The record of the earlier sighting is still on the device and names the same two versions,
  // which is what makes the update count as stuck.
  await checkAppUpdates76(false)
  expect([answers.updates, answers.notice]).toEqual([
    'Update not loading',
    'Update advertised but not loading — try again later',
  ])
})

test('nobody is asked while the checks are off', async () => {
  siteHas({ webVersion: next })
  state.updatesEnabled131 = false
  expect(await checkAppUpdates76(false)).toBe(false)
  expect([vi.mocked(fetch).mock.calls.length, answers.notice.startsWith('Update checks are off')]).toEqual([0, true])
})
