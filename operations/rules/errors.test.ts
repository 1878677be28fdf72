/*
 * Checks what users may see of an error: its short line, its text with secrets masked, and the
 * block they can copy. Fixed cases mark the borders of the masking, and generated ones look for
 * secrets that slip through between arbitrary text. Very long inputs guard against patterns that
 * search the same stretch again and again.
 */
import fc from 'fast-check'
import { expect, test } from 'vitest'
import { buildDiagnostics, ERROR_TABLE, errorLine, redactText } from '#operations/rules/errors'
import { expectLittleWork } from '../../tests/support/hostile'

// The area is written in capitals, and an unknown detail still gets a line of its area. Names that
// every object inherits, such as "constructor", must not be found as entries.
test.each([
  ['BUILD.failed', 'The build failed — see the job card for the reason.'],
  ['BUILD', 'The build failed — see the job card for the reason.'],
  ['CHAT.constructor', 'The answer came back empty — try again.'],
  ['PROVIDER.rate.429', 'That provider is rate limiting — try again shortly.'],
  ['build.failed', 'Something went wrong — try again.'],
  ['constructor.name', 'Something went wrong — try again.'],
  ['UI.other', 'Something went wrong — try again.'],
  [undefined, 'Something went wrong — try again.'],
])('%s reads "%s"', (code, line) => {
  expect(errorLine(code)).toBe(line)
})

test('every line fits', () => {
  expect(Object.values(ERROR_TABLE).flatMap((area) => Object.values(area).filter((line) => line.length > 60))).toEqual(
    [],
  )
})

// Seven characters after "sk-" are too few to be a key, eight are enough. The letters "sk-" inside
// "task-manager-window" do not start one, and a run of 31 characters stays while longer tokens are
// masked.
test.each([
  ['key sk-1234567 stays', 'key sk-1234567 stays'],
  ['key=sk-12345678, used', 'key=[key], used'],
  ['the task-manager-window closed', 'the task-manager-window closed'],
  [`authorization: bearer  ${'aB3.'.repeat(5)}`, 'authorization: bearer  [key]'],
  [`commit ${'0af9'.repeat(10)}.`, 'commit [token].'],
  ['x'.repeat(31), 'x'.repeat(31)],
  ['Größe 🔑', 'Größe 🔑'],
])('%s', (text, masked) => {
  expect(redactText(text)).toBe(masked)
})

/**
 * The shortest secrets generated here sit right at the limits, with 8 characters after a prefix or
 * 32 without one.
 */
const secret = fc.oneof(
  fc.stringMatching(/^sk-[A-Za-z0-9_-]{8,60}$/),
  fc.stringMatching(/^[A-Za-z0-9_-]{32,80}$/),
  fc.stringMatching(/^Bearer [A-Za-z0-9_.-]{8,60}$/),
)

test('no secret survives, wherever it stands, and what is masked stays masked', () => {
  const text = fc.string({ unit: 'binary' })
  fc.assert(
    fc.property(text, secret, text, (before, key, after) => {
      const masked = redactText(`${before} ${key} ${after}`)
      expect(masked).not.toContain(key)
      // Text may be masked more than once on its way, so the placeholders must not be taken for
      // secrets themselves.
      expect(redactText(masked)).toBe(masked)
    }),
  )
})

test('masking a million characters takes no time', () => {
  // Each input offers many beginnings of a secret, or a long gap after one, without ever
  // completing it.
  for (const text of [
    `bearer${' '.repeat(1e6)}`,
    'bearer '.repeat(150_000),
    'sk-'.repeat(330_000),
    'sk- '.repeat(250_000),
  ]) {
    expectLittleWork(() => redactText(text))
  }
})

test('the block to copy', () => {
  // Months count from zero, so 5 is June.
  const at = Date.UTC(2026, 5, 10)
  expect(buildDiagnostics({}, at)).toBe(
    'Vexora\ncode: UI.unknown\nwhen: 2026-06-10T00:00:00.000Z\nmessage: \nattempts: 1',
  )
  const token = 'a1'.repeat(20)
  // The token fills characters 191 to 230 of the message. If the message were cut within it before
  // masking, the piece left could be too short to be recognised. The error's own time wins over
  // the second argument.
  const block = buildDiagnostics(
    { code: 'CHAT.down', at, message: `${'. '.repeat(95)}${token}`, attempts: 3, extra: token },
    0,
  )
  expect(block).toBe(
    `Vexora\ncode: CHAT.down\nwhen: 2026-06-10T00:00:00.000Z\nmessage: ${'. '.repeat(95)}[token]\nattempts: 3\nextra: [token]`,
  )
  // NaN is a given time, so the second argument does not replace it, and no date can be written
  // from it.
  expect(buildDiagnostics({ at: Number.NaN }, at)).toBe('Vexora diagnostics unavailable.')
})
