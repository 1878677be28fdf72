/*
 * Runs the gates in a fixed order against the one session that lives as long as the module. The
 * rows therefore depend on each other: the second "sudo ls" gets its "latched" reason only because
 * the first was blocked. Each row also checks that the newest log entry says what the caller was
 * told.
 */
import { expect, test } from 'vitest'
import { type GateEntry, gateFetch20, gateOpen20, gateRun20, gateShare20, gateWriteZip20 } from '#tools/may-run'

/**
 * Read at each call, since the global is set only when a gate has recorded something.
 */
const log = () => (globalThis as unknown as { __vexoraGateLog20: GateEntry[] }).__vexoraGateLog20
const password = 'password = "abcdefghijklmnopqrstuvwxyz"'

test.each([
  [() => gateRun20('sudo ls'), 'BLOCK', 'privilege escalation is never run'],
  [() => gateRun20('sudo ls'), 'BLOCK', 'latched BLOCK: privilege escalation is never run'],
  [() => gateRun20('ls'), 'SAFE', 'read-only command'],
  [() => gateFetch20('ftp://example.org/'), 'BLOCK', 'only http and https addresses are allowed'],
  [() => gateFetch20('http://5.6.7.8/'), 'ASK', 'an IP-literal host needs approval'],
  [() => gateOpen20('https://example.org/'), 'SAFE', 'public http(s) address'],
  [() => gateWriteZip20('src/app.js'), 'ASK', 'a write needs approval'],
  [() => gateWriteZip20('../../.env'), 'BLOCK', 'target looks like a secret path'],
  [() => gateShare20('tavily', password), 'BLOCK', 'the share looks like it carries a password value'],
  [
    () => gateShare20('tavily', 'why is sk-proj-4eC39HqLyjWDarjtT1zdp7dc refused'),
    'BLOCK',
    'the share looks like it carries a key value',
  ],
  // Each share is judged by its own text.
  [() => gateShare20('tavily', 'the weather'), 'ASK', expect.stringContaining('a share always needs approval')],
])('%s is %s', (judge, decision, reason) => {
  expect(judge()).toEqual({ decision, reason })
  expect(log().at(-1)).toMatchObject({ decision, reason })
})

test('the log holds the newest fifty, without what was shared', () => {
  gateShare20('tavily', password)
  expect(log().at(-1)).toMatchObject({ kind: 'share', target: 'tavily' })
  gateWriteZip20('../notes.txt')
  // The log keeps the path as it was given, not the form with a leading slash that was judged.
  expect(log().at(-1)?.target).toBe('../notes.txt')
  // These 51 runs push out all earlier entries and "echo 0" as well, so "echo 1 " is the oldest of
  // fifty. Its 307 characters are cut to 200.
  for (let count = 0; count < 51; count += 1) gateRun20(`echo ${count} ${'x'.repeat(300)}`)
  expect([log().length, log()[0]?.target.slice(0, 7), log()[0]?.target.length]).toEqual([50, 'echo 1 ', 200])
})
