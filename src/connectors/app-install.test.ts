/*
 * Checks the reply of openAppInstall and the pages it opens, for an app named in the message, one
 * passed in, a window that doesn't open and a refused name.
 */
import { expect, test, vi } from 'vitest'
import { newChat } from '#chats/new-chat'
import { openAppInstall } from '#connectors/app-install'

test.each<[string, string, boolean, string | null, RegExp]>([
  ['Install the GitHub App renovate', '', true, 'renovate', /^I opened the install page for renovate/],
  ['Install https://github.com/apps/dependabot', 'dependabot', true, 'dependabot', /^I opened/],
  ['Installiere die GitHub-App renovate', 'renovate', false, 'renovate', /^Öffne \[die Installationsseite/],
  ['Install the GitHub App my.app', 'my.app', true, null, /^Which GitHub App should I install/],
])('%s (%s)', (text, wanted, mayOpen, name, line) => {
  const open = vi.spyOn(window, 'open').mockReturnValue(mayOpen ? ({} as Window) : null)
  // spyOn gives back the spy that an earlier row left on window, calls included.
  open.mockClear()
  const chat = newChat()
  chat.messages.push({ role: 'user', content: text, ts: 1 })
  expect(openAppInstall(wanted, chat)).toMatch(line)
  const pages = open.mock.calls.map(([page]) => page)
  // The dot in “my.app” fails the check on names, so nothing is opened.
  expect(pages).toEqual(name ? [`https://github.com/apps/${name}/installations/new`] : [])
})
