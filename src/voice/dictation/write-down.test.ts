import { expect, onTestFinished, test, vi } from 'vitest'
import type { Transcript } from '#files/transcripts'
import { placeWords } from '#voice/dictation/placing'
import { handOver } from '#voice/dictation/write-down'

vi.mock('#voice/dictation/placing', () => ({ placeWords: vi.fn() }))
vi.mock('#files/transcripts', () => ({
  transcribeRecording: async ({ size }: Blob): Promise<Transcript> =>
    size > 0 ? { text: 'Bread and butter.', failed: false, via: 'remote' } : { text: '', failed: true, via: 'none' },
}))

test('a sound that nobody can ever read keeps back nothing of what was said after it', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const piece = { of: 'd', chatId: null, at: 1, until: 2, overlaps: false }
  handOver({ ...piece, id: 'broken', sound: new Blob() })
  handOver({ ...piece, id: 'whole', sound: new Blob(['sound']) })
  await vi.advanceTimersByTimeAsync(90_000)
  expect(vi.mocked(placeWords).mock.calls.map(([text]) => text)).toEqual(['Bread and butter.'])
})
