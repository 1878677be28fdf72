/*
 * Ends the real speech program while texts wait for it, to see that their callers get null and
 * that the next text starts another.
 */
import { expect, test } from 'vitest'
import { BroughtVoice } from './brought'

test('a program that ends with several texts in its hands takes nobody with it', async () => {
  const voice = new BroughtVoice()
  const start = voice.say('One.', 'Kore', 'en')
  voice['child']!.disconnect()
  expect(await Promise.all([start, voice.say('Two.', 'Kore', 'en'), voice.say('Three.', 'Kore', 'en')])).toEqual([
    null,
    null,
    null,
  ])
  expect((await voice.say('Four.', 'Kore', 'en'))?.length).toBeGreaterThan(10_000)
  voice.close()
})
