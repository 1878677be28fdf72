/*
 * Runs the repair of a broken file with a mocked model call: reading a patch from the reply,
 * applying it, judging the result and recording why nothing came of it. The tables feed the
 * smaller functions directly, while `mend` sends a job through `buildRepairFile` with a scripted
 * answer. Job and chat are made anew before each test, so attempts and causes build up only within
 * one test. The last test covers the earlier texts kept of a file.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { buildRepairFile, classifyRepairError54, repairIntegrity54 } from '#builder/check/repair'
import { archiveFileVersion20, earlierVersions } from '#builder/finished/file-history'
import { type BuildJob, emptyJob } from '#builder/job/job-record'
import { buildCall } from '#builder/write/ask-model'
import { applyPatch54, extractPatch54 } from '#builder/write/patches'
import type { Chat } from '#core/records'
import { state } from '#core/state'
import { sha256hex20 } from '#rules/hash'
import { callsFor } from '../../../tests/support/builder-model'
import { freshState } from '../../../tests/support/fresh-state'
import { openPage } from '../../../tests/support/page'
import { savedChat } from '../../../tests/support/saved-state'

// Vitest lifts this above the imports, so the repair code gets the mock as well.
vi.mock('#builder/write/ask-model', () => ({ buildCall: vi.fn() }))
const calls = vi.mocked(buildCall)

const hash = 'a'.repeat(64)
const hunk = (search: string, replace: string) => `--- SEARCH\n${search}\n+++ REPLACE\n${replace}`
const fenced = (text: string) => `\`\`\`patch\n${text}\n\`\`\``

// In the first row the line break behind `b` goes, while the search text ` c\n` keeps its space
// and its break. The second passes over the `js` fence and finds the base outside the `diff`
// fence. An upper-case hash is no base, but the hunks beside it are still read.
test.each([
  [
    `Here:\n${fenced(`base: ${hash}\n${hunk('a', 'b\n')}\n${hunk(' c\n', '')}`)}\nDone.`,
    {
      base: hash,
      hunks: [
        ['a', 'b'],
        [' c\n', ''],
      ],
    },
  ],
  [
    `\`\`\`js\nlet a\n\`\`\`\n\`\`\`diff\n ${hunk('a', 'b')}\n\`\`\`\nbase:${hash}`,
    { base: hash, hunks: [['a', 'b']] },
  ],
  [fenced(`base: ${hash.toUpperCase()}\n${hunk('a', 'b')}`), { base: null, hunks: [['a', 'b']] }],
  [fenced('--- SEARCH:\na'), { base: null, hunks: [], empty: true }],
  [fenced('--- SEARCH\na'), null],
  [hunk('a', 'b'), null],
  ['', null],
])('the patch in %j is read', (reply, patch) => {
  const hunks = patch?.hunks.map(([search, replace]) => ({ search, replace }))
  expect(extractPatch54(reply)).toEqual(patch && { ...patch, hunks })
})

test('a hunk has to find its place, and only one', () => {
  const apply = (base: string, ...hunks: [string, string][]) =>
    applyPatch54(base, { hunks: hunks.map(([search, replace]) => ({ search, replace })) })
  // Each hunk works on the text that the one before it left: `a b` becomes `$&c b`, and only there
  // can `c b` be found. `$&` has to stay as typed, where a plain string replace would insert the
  // match.
  expect(apply('a b', ['a', '$&c'], ['c b', 'd'])).toMatchObject({ ok: true, content: '$&d' })
  // Overlapping places count as well: `aa` stands at 0 and at 1.
  expect(apply('aaa', ['aa', 'b'])).toEqual({ ok: false, reason: 'search text matches more than once: aa' })
  expect(apply('a', ['', 'b'])).toEqual({ ok: false, reason: 'search text matches more than once: ' })
  expect(apply('a', ['b', 'c'])).toEqual({ ok: false, reason: 'search text not found: b' })
  // The hunk has bare line feeds, the file CRLF: it must be found all the same, and the new lines
  // take the file's endings.
  expect(apply('a\r\nb\r\nc', ['a\nb', 'd\ne'])).toMatchObject({ content: 'd\r\ne\r\nc' })
})

test.each([
  ['a = [1', 'a = [1]', ''],
  ['a = [1', '', 'patch declares no usable change region'],
  ['a = [1', 'a = [1]\n# ...', 'reassembled file contains a truncation placeholder'],
  ['a = [1', 'a = [2', 'reassembled file still fails verification'],
])('"%s" may become "%s" unless %s', (search, replace, reason) => {
  const base = 'f(...rest) # truncated\na = [1'
  const patch = { base: hash, hunks: [{ search, replace }] }
  const check = (changed: string[], named = hash) =>
    repairIntegrity54('a.py', base, patch, applyPatch54(base, patch), named, changed)
  expect(check(['a.py']).reason).toBe(reason)
  // The hash is the first point told, so it hides whatever else fails in the row. The number of
  // changed files is the last, so it shows only where nothing else fails.
  expect(check(['a.py'], 'b').reason).toBe('patch base hash does not match the file')
  if (!reason) expect(check(['a.py', 'b.py']).reason).toBe('repair would change more than the one broken file')
})

let chat: Chat
let job: BuildJob

beforeEach(() => {
  freshState()
  openPage()
  calls.mockReset()
  chat = savedChat('c', ['Build it'])
  job = { ...emptyJob(), jobId20: 'j1-x', projectName: 'List', files: { 'a.js': 'let a = ;\nlet b = 2' } }
  chat.buildJob = job
  state.chats.c = chat
})

const mend = () => buildRepairFile(job, { path: 'a.js', err: 'syntax error (1:8)' })
const lastLine = () => job.activity?.at(-1)?.text

test('a broken file is mended by a patch, and not written by the repair itself', async () => {
  calls.mockImplementation(callsFor({ files: { 'a.js': 'let a = 1;\nlet b = 2' } }))
  expect(await mend()).toBe('let a = 1;\nlet b = 2')
  expect(job.files).toEqual({ 'a.js': 'let a = ;\nlet b = 2' })
  expect(lastLine()).toBe('Edit a.js: +1/−1')
  expect(calls.mock.calls[0]![0]).toContain(`base: ${sha256hex20('let a = ;\nlet b = 2')}\``)
  // The same again could only fail again.
  expect(await mend()).toBe('')
  // The first patch was accepted, yet its print was kept, so the same answer is now refused.
  expect(job.repairCause54).toMatchObject({ 'a.js': { detail: expect.stringContaining('same patch') } })
  await mend()
  expect(calls.mock.calls[2]![0]).toMatch(/\nThe previous repair .*validation_exhausted — .*Try a different fix\.$/)
})

// The last patch would mend the line, but it names no base hash, and that alone breaks the
// contract.
test.each([
  ['', 'provider_unreachable', true, 'Repair of a.js got no answer from the'],
  ['Look at line 1.', 'validation_exhausted', false, 'Repair of a.js returned no usable patch'],
  [fenced('--- SEARCH?'), 'empty_patch', false, 'patch rejected: empty patch'],
  [fenced(hunk('let c', 'let d')), 'validation_exhausted', false, 'Repair patch for a.js did not apply cleanly'],
  [fenced(hunk('= ;', '= 1;')), 'validation_exhausted', false, 'Repair of a.js failed the integrity contract'],
])('the answer %j mends nothing and says why', async (reply, code, retryable, line) => {
  calls.mockResolvedValue(reply)
  expect(await mend()).toBe('')
  expect(job.repairCause54).toMatchObject({ 'a.js': { code, retryable } })
  expect(lastLine()).toContain(line)
})

// `port 15020` contains 502, but not as a number of its own, so it stays unknown.
test.each([
  ['Request timed out', 'provider_timeout', true],
  ['HTTP 429', 'rate_limit', true],
  ['credentials missing', 'credentials_missing', false],
  ['403 Forbidden', 'provider_refusal', false],
  ['response was short', 'truncated', true],
  ['http 502', 'provider_unreachable', true],
  ['Load failed', 'provider_unreachable', true],
  ['port 15020', 'unknown', false],
])('"%s" is told as %s', (message, code, retryable) => {
  expect(classifyRepairError54(new Error(message))).toEqual({ code, retryable })
  expect(classifyRepairError54({ code: message })).toEqual({ code, retryable })
})

test('a file keeps what it held, and shows each text once', () => {
  // Four calls leave three entries: a text equal to the newest one isn't stored again, but a later
  // return to `one` is.
  for (const text of ['one', 'one', 'two', 'one']) archiveFileVersion20(job, 'a.js', text)
  archiveFileVersion20(job, 'b.js', undefined)
  archiveFileVersion20(job, 'b.js', null)
  expect([job.fileHistory20!['a.js']!.length, job.fileHistory20!['b.js']!.length]).toEqual([3, 1])
  expect(earlierVersions(job, 'a.js').map(({ content }) => content)).toEqual(['one', 'two'])
  job.files!['a.js'] = 'two'
  expect(earlierVersions(job, 'a.js')).toMatchObject([{ content: 'one', id: expect.stringMatching(/^v\w+$/) }])
  expect(earlierVersions(job, 'b.js')).toEqual([])
})
