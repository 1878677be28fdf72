/*
 * The rules for what the browser may do are read, written and reset here, and the list of profiles
 * is changed. Rules live in a plain store object that the setter and the reset change in place,
 * under keys made of "browser:", an optional site and the action. The profile functions return a
 * result instead, with either a new list or a reason.
 */
import { expect, test } from 'vitest'
import {
  type BrowserAction,
  type BrowserRules,
  browserPermValue107,
  hasBrowserRules,
  hasSiteRules107,
  resetBrowserRules,
  setBrowserPerm107,
} from '#rules/pages/browser-permissions'
import { addProfile107, profileList107, removeProfile107, renameProfile107 } from '#rules/pages/browser-profiles'

const rules = (browserRules: object): BrowserRules => ({ browserRules })

test.each<[string, BrowserRules, BrowserAction, string | null, string]>([
  ['nothing stored', {}, 'visit', null, 'allow'],
  ['nothing stored', {}, 'download', null, 'ask'],
  ['a file may never leave silently', rules({ 'browser:upload': 'allow' }), 'upload', null, 'ask'],
  [
    'a site of its own',
    rules({ 'browser:shop.example:visit': 'deny' }),
    'visit',
    'https://www.Shop.example:8080/a',
    'deny',
  ],
  ['another site', rules({ 'browser:shop.example:visit': 'deny' }), 'visit', 'other.example', 'allow'],
  [
    'a rule that makes no sense lets nothing looser in',
    rules({ 'browser:shop.example:download': 'maybe', 'browser:download': 'allow' }),
    'download',
    'shop.example',
    'ask',
  ],
  ['who would be asked while away is not there', rules({ 'browser:sync': 'ask' }), 'sync', null, 'deny'],
  ['the older form', { browser: { devices: 'Deny' } }, 'devices', null, 'deny'],
])('what the browser may do: %s', (_, store, action, host, value) => {
  expect(browserPermValue107(store, action, host)).toBe(value)
})

test('a rule is written for all sites or for one, and never one that lets files out', () => {
  const store: BrowserRules = {}
  // The address is reduced to the site's name and the value to lower case before they are stored.
  expect(setBrowserPerm107(store, 'visit', 'DENY', 'www.shop.example/cart')).toEqual({ ok: true, value: 'deny' })
  expect(setBrowserPerm107(store, 'download', 'allow')).toEqual({ ok: true, value: 'allow' })
  expect(setBrowserPerm107(store, 'upload', 'Allow')).toEqual({ ok: false, reason: 'upload-never-allow' })
  expect(setBrowserPerm107(store, 'visit', 'perhaps')).toEqual({ ok: false, reason: 'bad-value' })
  // Both refused writes must have left no trace, so this check has to follow all four calls.
  expect(store).toEqual({ browserRules: { 'browser:shop.example:visit': 'deny', 'browser:download': 'allow' } })
  expect([hasSiteRules107(store, 'visit'), hasSiteRules107(store, 'download')]).toEqual([true, false])
})

test('a reset forgets each rule, also of one site or of an older form, and nothing else', () => {
  // "mail" has no "browser:" in front and has to outlive the reset, though it lies in the same
  // object.
  const store: BrowserRules = {
    browserRules: { 'browser:shop.example:visit': 'deny', mail: 'ask' },
    browser: { sync: 'deny' },
  }
  expect(hasBrowserRules(store)).toBe(true)
  resetBrowserRules(store)
  expect(store).toEqual({ browserRules: { mail: 'ask' } })
  expect(hasBrowserRules(store)).toBe(false)
})

test('the shared profile is always there, first, and each name once', () => {
  // "Work" is the same name as "work", and the number and the empty text are dropped.
  expect(profileList107(['work', 'shared', 'Work', 7, ''])).toEqual(['shared', 'work'])
  // A bare string is no list, so only the shared profile is left.
  expect(profileList107('work')).toEqual(['shared'])
})

// The changes run while the table is built. A rename keeps the place in the list, and renaming a
// profile to its own name is no clash. An empty name counts as the shared profile, which can be
// neither renamed nor removed.
test.each([
  [addProfile107(['work'], 'Home-2'), ['shared', 'work', 'home-2']],
  [addProfile107(['work'], 'WORK'), 'exists'],
  [addProfile107(['work'], 'my work'), 'bad-name'],
  [renameProfile107(['work', 'home'], 'Work', 'Office'), ['shared', 'office', 'home']],
  [renameProfile107(['work', 'home'], 'work', 'home'), 'exists'],
  [renameProfile107(['work'], 'work', 'work'), ['shared', 'work']],
  [renameProfile107(['work'], 'shared', 'other'), 'shared-fixed'],
  [removeProfile107(['work'], ''), 'shared-fixed'],
  [removeProfile107(['work'], 'home'), 'not-found'],
  [removeProfile107(['work'], 'work'), ['shared']],
])('profiles: %o', (change, expected) => {
  // One column serves both outcomes: a list when the change went through, a reason when it was
  // refused.
  expect(change.ok ? change.list : change.reason).toEqual(expected)
})
