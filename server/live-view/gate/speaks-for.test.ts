import { expect, test } from 'vitest'
import { speaksFor } from './speaks-for'

const tab = (pressedAt: number, sent = 0) => ({ pressedAt, isLoading: false, gate: { sent: () => Array(sent) } })

test.each([
  ['the press has sent nothing', 0, 30, 40, true],
  ['that is long ago', 0, 30, 100, false],
  ['the press has sent something itself', 1, 30, 45, false],
  ['it has only just done so', 1, 30, 35, true],
  ['somebody has pressed something in the older tab as well', 0, 30, 15, false],
])(
  'what an older tab of the site sends is weighed as the press in the new one, where %s: %s',
  (_, sent, at, now, isIts) => {
    const [older, pressed] = [tab(0), tab(at * 1000, sent)]
    expect(speaksFor(older, [older, pressed], now * 1000) === pressed).toBe(isIts)
  },
)
