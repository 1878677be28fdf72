/*
 * Holds `readVerdict` to replies with chatter around the JSON, with issues that contradict `ok`,
 * and with no boolean `ok` at all.
 */
import { expect, test } from 'vitest'
import { readVerdict } from '#tools/check-draft'

test.each([
  ['Sure! {"ok": true} Bye', { ok: true, issues: [] }],
  ['{"ok": true, "issues": ["One", " ", "Two"]}', { ok: false, issues: ['One', 'Two'] }],
  ['{"ok": false}', { ok: false, issues: ['The draft needs work against the sources.'] }],
  ['{"ok": "yes"}', null],
  ['All is well.', null],
  ['', null],
])('%s', (reply, verdict) => {
  expect(readVerdict(reply)).toEqual(verdict)
})
