import { beforeEach, expect, test, vi } from 'vitest'
import { changes, draw, presses } from '#browser/settings-screen'
import { state } from '#core/state'
import * as dialogs from '#kit/dialogs'
import { paint } from '#kit/markup'
import { browserPermValue107 } from '#rules/browser-permissions'
import { permsLoad6 } from '#tools/permission-store'
import { freshState } from '../../tests/support/fresh-state'

const asked: [string, unknown][] = []
let ok = true

beforeEach(() => {
  freshState()
  document.body.innerHTML = '<main></main>'
  asked.length = 0
  ok = true
  vi.spyOn(dialogs, 'confirmDlg132').mockResolvedValue(true)
  vi.stubGlobal('fetch', async (address: string, request: RequestInit) => {
    asked.push([
      new URL(address, 'http://app').pathname.split('/').slice(-2).join('/'),
      JSON.parse(String(request.body)),
    ])
    return Response.json({ ok }, { status: ok ? 200 : 502 })
  })
})

test('whether chats may open websites is remembered', () => {
  expect(browserPermValue107(permsLoad6(), 'visit')).toBe('allow')
  changes.visit('')
  expect(browserPermValue107(permsLoad6(), 'visit')).toBe('deny')
  const main = document.querySelector('main')!
  paint(main, draw())
  expect(main.querySelector<HTMLInputElement>('[name="visit"]')!.checked).toBe(false)
})

test('a profile goes with its sign-ins, and stays while these are not cleared', async () => {
  Object.assign(state, { browserProfiles107: ['shared', 'work'], browserProfile77: 'work' })
  ok = false
  await presses.remove('work')
  expect(state.browserProfiles107).toEqual(['shared', 'work'])
  ok = true
  await presses.remove('work')
  expect([state.browserProfiles107, state.browserProfile77]).toEqual([['shared'], 'shared'])
  expect(asked.at(-1)).toEqual(['profile/clear', { profile: 'work' }])
})
