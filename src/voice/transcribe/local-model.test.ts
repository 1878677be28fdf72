/*
 * Replaces `Worker` with a class that only reports an error, and checks that two transcriptions in
 * a row both reject with its message.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { transcribeSamplesLocal117 } from '#voice/transcribe/local-model'

afterEach(() => vi.unstubAllGlobals())

test('where the model can’t be started, each piece of a recording hears so', async () => {
  class Broken {
    onerror: (event: { message: string }) => void = () => {}
    constructor() {
      // The timer delays the error until the constructor has returned, because `onerror` is
      // assigned only after that.
      setTimeout(() => this.onerror({ message: 'not found' }))
    }
    postMessage() {}
    terminate() {}
  }
  vi.stubGlobal('Worker', Broken)
  for (const _ of [1, 2]) await expect(transcribeSamplesLocal117(new Float32Array(9))).rejects.toThrow('not found')
})
