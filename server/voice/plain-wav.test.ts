/*
 * Checks that wavOf moves silence from the front of a clip to its end.
 */
import { expect, test } from 'vitest'
import { wavOf } from './plain-wav'

test('a clip begins with its first word, and is as long as it was', () => {
  const rate = 24_000
  const samples = new Float32Array(rate).fill(8000, rate / 4, rate / 2)
  const clip = wavOf(samples, rate)
  const sound = new Int16Array(new Uint8Array(clip.subarray(44)).buffer)
  // Sound starts at sample 6000; 720 stay before it, 5280 move behind.
  expect([sound.findIndex(Boolean) / rate, sound.length / rate]).toEqual([0.03, 1])
})
