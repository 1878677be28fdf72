/*
 * Feeds SpeechMeter with levels, a tenth of a second each, and hasVoice with computed waves, to
 * pin down what counts as speech.
 */
import { expect, test } from 'vitest'
import { hasVoice, SpeechMeter } from '#voice/call/meter'

const until = (level: number, ticks: number) => {
  const meter = new SpeechMeter()
  for (let tick = 0; tick < ticks; tick += 1) meter.hear(level)
  return meter.speechMs
}

// The meter begins with 30 levels of zero, so the fan at 0.1 counts as speech at first. From the
// 30th tick on the lowest level is 0.1, the bar is 0.14, and five silent ticks later speechMs is
// 0.
test.each([
  ['a voice', 0.03, 3, 300],
  ['somebody far away', 0.02, 100, 0],
  ['a fan that was switched on, after a while', 0.1, 60, 0],
])('%s', (_, level, ticks, speechMs) => {
  expect(until(level, ticks)).toBe(speechMs)
})

test('three short sounds within a minute are no speech', () => {
  const meter = new SpeechMeter()
  const longest = [1, 2, 3].map(() => {
    meter.hear(0.1)
    const { speechMs } = meter
    // Six ticks are 600 ms of silence, more than the 500 after which speechMs is forgotten.
    for (let tick = 0; tick < 6; tick += 1) meter.hear(0)
    return speechMs
  })
  expect(longest).toEqual([100, 100, 100])
})

test('a voice has a tone, and water has none', () => {
  const sound = (sample: (at: number) => number) => Float32Array.from({ length: 1600 }, (_, at) => sample(at))
  const tone = (waves: number) => (at: number) => Math.sin((at * waves * 2 * Math.PI) / 16_000)
  let seed = 1
  const water = () => {
    seed = (seed * 16_807) % 2_147_483_647
    return seed / 1_073_741_824 - 1
  }
  expect([hasVoice(sound(tone(120))), hasVoice(sound(tone(250))), hasVoice(sound(water))]).toEqual([true, true, false])
})
