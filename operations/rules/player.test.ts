/*
 * Walks the speech player and the microphone through their states and checks which moves are
 * refused. The player follows a fixed table of moves, while the microphone accepts any known state
 * except the present one or one entered too recently.
 */
import { expect, test } from 'vitest'
import { createMicState, createTtsPlayer, micTrouble, type TtsPlayer } from '#operations/rules/player'

type Call = Exclude<keyof TtsPlayer, 'state'>

test.each<[Call[], Call[]]>([
  [[], ['start']],
  [['start'], ['pause', 'stop']],
  [
    ['start', 'pause'],
    ['resume', 'stop'],
  ],
  [
    ['start', 'pause', 'resume'],
    ['pause', 'stop'],
  ],
  [['start', 'stop'], ['start']],
])('after %j the player accepts only %j', (before, accepted) => {
  for (const call of ['start', 'pause', 'resume', 'stop'] as const) {
    // An accepted call moves the player, so each call gets a new one, brought to the same state
    // first.
    const player = createTtsPlayer()
    for (const earlier of before) expect(player[earlier]()).toBe(true)
    const state = player.state
    expect([call, player[call]()]).toEqual([call, accepted.includes(call)])
    expect(player.state === state).toBe(!accepted.includes(call))
  }
})

test('a second press within the debounce is bounce, its release is not', () => {
  const mic = createMicState(() => 1060)
  expect(mic.transition('listening', 1000)).toBe(true)
  expect(mic.transition('idle', 1020)).toBe(true)
  // Only 50 ms have passed since "listening" was entered at 1000, which is under the debounce of
  // 60.
  expect(mic.transition('listening', 1050)).toBe(false)
  expect(mic.state).toBe('idle')
  // Without a time the clock is asked: 1060 is exactly 60 ms after 1000, and that is enough.
  expect(mic.transition('listening')).toBe(true)
  expect(mic.transition('listening', 2000)).toBe(false)
  expect(mic.transition('recording', 2000)).toBe(false)
  expect(mic.state).toBe('listening')
})

test('a reset forgets the last moves, and a clock that was set back locks nothing', () => {
  const mic = createMicState(Date.now)
  mic.transition('listening', 9000)
  expect(mic.reset()).toBe(true)
  expect(mic.reset()).toBe(false)
  expect(mic.transition('listening', 9010)).toBe(true)
  mic.transition('idle', 9020)
  // The difference is 100 - 9010, below 0, and so no bounce.
  expect(mic.transition('listening', 100)).toBe(true)
})

test.each([
  ['busy', 'busy', 'Another app is using the microphone.'],
  ['aborted', 'aborted', 'The microphone had a problem.'],
  ['constructor', 'constructor', 'The microphone had a problem.'],
  [undefined, 'unknown', 'The microphone had a problem.'],
])('microphone trouble %s', (code, named, text) => {
  expect(micTrouble(code)).toEqual({ code: named, text })
})
