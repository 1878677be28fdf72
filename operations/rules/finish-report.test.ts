/*
 * Pins the limits, the wording of problems and the reading of stop reasons for finished builds.
 * The first tests take a report through checking and then through cutting, with values at a limit
 * and one past it. The others cover how a run ended, the envelope around its output and the point
 * at which a quiet job counts as stalled.
 */
import { expect, test } from 'vitest'
import {
  boundFinish,
  checkFinish,
  cutAtSentence,
  finishEnvelope,
  noProgress,
  resolveStopReason,
} from '#operations/rules/finish-report'

const letters = (count: number) => 'a'.repeat(count)
const files = (count: number) => Array.from({ length: count }, (_, index) => `${index}.js`)

test.each<[unknown, string[]]>([
  [null, ['outcome is missing']],
  [{ outcome: ' ' }, ['outcome is missing']],
  [{ outcome: letters(90), report: letters(1200), files: files(20), needs_you: letters(70) }, []],
  [{ outcome: letters(91), files: 'a.js' }, ['outcome is over 90 chars (91)', 'files is not a list']],
  [
    { outcome: 'Done', report: letters(1201), files: files(21), needs_you: letters(71) },
    ['report is over 1200 chars (1201)', 'files has more than 20 entries (21)', 'needs_you is over 70 chars (71)'],
  ],
])('report %#: %j', (finish, problems) => {
  // A value exactly at its limit passes, and the problems keep the order of the fields, not that
  // of the input.
  expect(checkFinish(finish as never)).toEqual({ ok: problems.length === 0, problems })
})

test.each([
  ['Version 2.5 is out', 10, 'Version 2.'],
  ['It works. It is fast', 15, 'It works.'],
  ['Really?! Yes it is', 10, 'Really?!'],
  ['v2.5 is out now', 10, 'v2.5 is ou'],
  ['Short.', 10, 'Short.'],
  ['Party 🎉', 7, 'Party '],
])('"%s" within %i is "%s"', (text, cap, start) => {
  // The stop in "v2.5" has a digit after it and ends no sentence, so the plain cut stands. In
  // "Version 2." the stop is the last character of the cut, and that counts as an end.
  expect(cutAtSentence(text, cap)).toBe(start)
})

test('only what is too long is cut, and named', () => {
  // 1300 characters in all: the cut at 1200 falls into the second sentence, so the text goes back
  // to the full stop at 1100.
  const report = `${letters(1099)}. ${letters(199)}`
  const { finish, truncated } = boundFinish({ outcome: `A. ${letters(90)}`, report, files: files(21) })
  // The outcome is cut at 90 characters even though a sentence ends after "A.".
  expect(finish.outcome).toBe(`A. ${letters(87)}`)
  expect(finish.report).toBe(report.slice(0, 1100))
  expect(finish.files).toEqual(files(20))
  expect(finish.needs_you).toBe('')
  expect(truncated).toEqual(['outcome', 'report', 'files'])
  expect(boundFinish(null)).toEqual({ finish: { outcome: '', report: '', files: [], needs_you: '' }, truncated: [] })
})

test.each([
  ['failure', 'error'],
  ['timeout', 'error'],
  ['cancelled after a crash', 'error'],
  ['', 'error'],
  ['settled', 'error'],
  ['incomplete', 'error'],
  ['unfinished', 'error'],
  ['abandoned', 'error'],
  ['cancelled', 'cancelled'],
  ['Success', 'success'],
  ['all done', 'success'],
])('a run that stopped with "%s" is: %s', (stopReason, result) => {
  expect(resolveStopReason({ stopReason })).toBe(result)
  // The older of two names is not implied: either field alone has to give the same result.
  expect(resolveStopReason({ stop: stopReason })).toBe(result)
})

test('the envelope says how it ended, and hides keys', () => {
  // The "sk-completed" inside "task-completed" must survive, because a letter stands before it.
  const diagnostic = 'task-completed: 401 for sk-a1b2c3d4-e5 with Bearer abc.def-123'
  // The child's "cancelled" wins over the "success" beside it.
  expect(finishEnvelope('x', { diagnostic, childRecord: { stopReason: 'cancelled' }, stopReason: 'success' })).toEqual({
    output: 'x',
    structured: null,
    diagnostic: 'task-completed: 401 for [key] with [key]',
    stopReason: 'cancelled',
  })
  expect(finishEnvelope(undefined)).toEqual({ output: null, structured: null, diagnostic: '', stopReason: 'error' })
  expect(finishEnvelope('', { stopReason: 'done' }).stopReason).toBe('success')
  expect(finishEnvelope('', { diagnostic: letters(5000) }).diagnostic).toBe(letters(4096))
  // The é takes two bytes, 4096 and 4097, so only its first half is kept and decodes to the
  // replacement character.
  expect(finishEnvelope('', { diagnostic: `${letters(4095)}é` }).diagnostic).toBe(`${letters(4095)}\uFFFD`)
})

test.each([
  [{ status: 'building', activity: [{ at: 1000 }, { t: 5000 }, { at: 3000 }] }, true, 5000, 120_000],
  [{ status: 'paused', activity: [{ t: 5000 }] }, false, 5000, 120_000],
  [{ status: 'verifying', activity: [{ t: 5001 }] }, false, 5001, 119_999],
  [{ status: 'building', activity: [{ t: 5000 }], lastEventAt20: 125_500 }, false, 125_500, 0],
  [{ status: 'building', startedAt: 1000 }, true, 1000, 124_000],
  [{ status: 'building', activity: [] }, false, null, 0],
  [null, false, null, 0],
])('at 125 s the job %j is stalled: %s', (job, stalled, lastEventAt, elapsedMs) => {
  // Silence of exactly 120,000 ms is stalled and 119,999 is not. The latest time counts wherever
  // it stands in the list, and one later than now gives 0, not a negative number.
  expect(noProgress(job, 125_000)).toEqual({ stalled, lastEventAt, elapsedMs })
})
