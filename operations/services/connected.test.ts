/*
 * Runs the `Providers` object with `fetch` replaced by a stub, so that whole paths are covered,
 * from finding a service by name to the request that goes out. The stub notes each path and body
 * in `asked` and replies with whatever `answer` holds at that moment, so a test can switch to a
 * failure midway. Both are reset before each test, together with the state, the page and the
 * deployment.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { changeConnector, connectorRecord } from '#connectors/records'
import { Providers } from '#operations/services/providers'
import { useDeployment } from '#relay/deployment'
import { freshState } from '../../tests/support/fresh-state'
import { openPage } from '../../tests/support/page'

const asked: [path: string, body: Record<string, unknown>][] = []
let answer: object

beforeEach(() => {
  freshState()
  openPage()
  asked.length = 0
  answer = { ok: true, result: { items: [{ title: 'Leaking tap' }] } }
  useDeployment({ relay: 'https://relay.example', token: 'c0ffee', origin: '', liveView: '' })
  vi.stubGlobal('fetch', async (address: string, { body }: RequestInit) => {
    asked.push([new URL(address).pathname, body ? JSON.parse(String(body)) : {}])
    return Response.json(answer)
  })
})
afterEach(() => void vi.unstubAllGlobals())

test('the object has all of its members, and services are found by whatever they are called', () => {
  expect(Object.keys(Providers)).toHaveLength(125)
  const named = [' GitHub ', 'gcal', 'Google Calendar', 'github.com', 'Replit', ''].map(
    (name) => Providers.apiService88(name)?.service,
  )
  // Names are trimmed and lower-cased, and `github.com` is found by its host. Replit is no service
  // but has a reason among the blocked ones, and an empty name matches nothing.
  expect(named).toEqual(['github', 'gcal', 'gcal', 'github', undefined, undefined])
  expect(Providers.apiBlocked88('replit')?.reason).toMatch(/no public API/)
  expect(Providers.normalizeApiBase88('https://API.Example:443/any/path/')).toEqual({
    ...{ ok: true, base: 'https://api.example/any/path', reason: '' },
  })
})

// Each row after the first breaks one rule: a required number is missing, a name isn't taken, a
// list stands where a plain value belongs, a number is written with a sign before it, or there are
// no arguments at all.
test.each([
  [{ owner: 'ann', repo: 'lakes', number: 3 }, true],
  [{ owner: 'ann', repo: 'lakes' }, false],
  [{ owner: 'ann', repo: 'lakes', number: 3, state: 'open' }, false],
  [{ owner: 'ann', repo: ['lakes'], number: 3 }, false],
  [{ owner: 'ann', repo: 'lakes', number: '#3' }, false],
  [null, false],
])('what an issue is read with: %j', (given, isGood) => {
  expect(Providers.apiArgsOk88(Providers.apiOperation88('github', 'github.getIssue'), given)).toBe(isGood)
})

// Many of the values sit right at a limit: `per_page` passes at 50 and fails at 51, `q` passes at
// 256 characters and fails at 257. No read has a parameter called `nothing`, so even a plain `a`
// fails there.
test.each([
  ['page', ['1', 5], [0, 6, '05', '']],
  ['per_page', [1, '50'], [51, '05']],
  ['quantity', [10], [11]],
  ['owner', ['ann', 'lake-maps.io'], ['..', 'https://github.com/ann', 'a/b']],
  ['path', ['docs/guide.md', 'app/[...slug]/page.tsx'], ['/etc', 'a/../b', 'a\\b', 'a'.repeat(501)]],
  ['ref', ['main', 'fix/#12', '@lakes/map@1.2.0'], ['../main', '/main', 'a b']],
  ['q', ['a'.repeat(256)], ['a'.repeat(257), 'ice\nsnow']],
  ['startDateTime', ['2026-05-01T18:00:00Z', '2026-05-01T18:00:00+03:00'], ['2026-05-01T18:00Z', 'tonight']],
  ['offerId', ['off_1aB'], ['ord_1', 'off_']],
  ['nothing', [], ['a']],
])('what “%s” may be: %j, and never %j', (name, good, bad) => {
  // Collects the values that were judged wrongly, so that a failure shows which they are.
  expect(good.filter((value) => !Providers.apiParamOk88(name, value))).toEqual([])
  expect(bad.filter((value) => Providers.apiParamOk88(name, value))).toEqual([])
})

test('a read with a value that no service takes is refused in words', async () => {
  const args = { owner: 'ann', repo: 'lakes', page: 6 }
  await expect(Providers.approveApiOperation88('github', 'github.listIssues', args)).rejects.toMatchObject({
    code: 'invalid_request',
    message: 'That can’t be asked for like this (page takes a number from 1 to 5).',
  })
})

test('a read is approved by the user’s rule for the service, and runs once', async () => {
  const args = { owner: 'ann', repo: 'lakes', number: 3 }
  changeConnector('github', { state: 'connected', keyClass: 'read' })
  expect(Providers.apiServices88List()).toMatchObject([{ ref: 'github', verificationStatus: 'verified' }])
  const approve = () => Providers.approveApiOperation88('github', 'github.getIssue', args)
  const { approvalId } = await approve()
  // Approval alone sends nothing; the request goes out only when the approval is run.
  expect(asked).toEqual([])
  expect(await Providers.execApiOperation88('github', approvalId as string)).toMatchObject({
    data: { items: [{ title: 'Leaking tap' }] },
  })
  expect(asked).toMatchObject([['/api/connectors/call', { service: 'github', op: 'getIssue', params: args }]])
  // The first run used up the approval, so the same id is refused now.
  await expect(Providers.execApiOperation88('github', approvalId as string)).rejects.toThrow()
  await Providers.setVaultApiPermissions119('github', '', { readTier: 'deny' })
  await expect(approve()).rejects.toMatchObject({ code: 'scope_missing' })
  // The rule was changed with no operation named, and afterwards nothing of the service is left at
  // `allow`.
  expect(Object.values(connectorRecord('github')!.perms!)).not.toContain('allow')
  await expect(Providers.approveApiOperation88('github', 'github.deleteFile')).rejects.toMatchObject({
    code: 'unknown_op',
  })
})

test('words are looked for in what a service holds, and a failure keeps its code', async () => {
  expect(await Providers.queryVaultApi118('gmail', 'the plumber')).toMatchObject({ ok: true })
  expect(asked[0]![1]).toMatchObject({ service: 'gmail', op: 'searchMessages' })
  // The server's refusal has to come through as the error's `code`, with the same words that
  // `apiErrorText88` gives for it.
  answer = { ok: false, error: 'not_connected' }
  await expect(Providers.searchDuffel123('duffel', { origin: 'VIE' })).rejects.toMatchObject({
    code: 'not_connected',
    message: Providers.apiErrorText88('not_connected'),
  })
})
