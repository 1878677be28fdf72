import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { late } from '#core/late'
import { transcribeMediaAudio65 } from '#files/transcripts'
import '#voice/offers'

const file = (name: string) => new File(['sound'], name, { lastModified: 5 })
const decode = vi.fn()
let told = 0

/** Stands for the browser's own decoder: a minute of noise. */
class Decoder {
  destination = {}
  constructor(
    readonly channels: number,
    readonly length: number,
  ) {}
  decodeAudioData = async () => {
    decode()
    return { duration: 60 }
  }
  startRendering = async () => ({ getChannelData: () => new Float32Array(this.length).fill(0.5) })
}

class Player {
  duration = told
  set src(_: string) {
    queueMicrotask(() => (this as unknown as { onloadedmetadata(): void }).onloadedmetadata())
  }
  removeAttribute() {}
}

const remote = vi.fn<typeof late.transcribeAudioRelay65>()

beforeEach(() => {
  decode.mockClear()
  remote.mockReset()
  localStorage.clear()
  told = 60
  URL.createObjectURL = () => 'blob:a'
  URL.revokeObjectURL = () => undefined
  vi.stubGlobal('OfflineAudioContext', Decoder)
  vi.stubGlobal(
    'AudioBufferSourceNode',
    class {
      connect() {}
      start() {}
    },
  )
  vi.stubGlobal('Audio', Player)
  onTestFinished(() => void vi.unstubAllGlobals())
  late.transcribeAudioRelay65 = remote
})

test('what is said in a long recording comes piece by piece, and only once', async () => {
  const pieces = ['We meet at the old mill on Friday', 'old mill on Friday and bring the', 'and bring the boat.']
  for (const text of pieces) remote.mockResolvedValueOnce({ text, why: '' })
  const stages: string[] = []
  const whole = 'We meet at the old mill on Friday and bring the boat.'
  const heard = await transcribeMediaAudio65(file('talk.mp3'), undefined, (stage) => stages.push(stage))
  expect(heard).toEqual({ text: whole, failed: false, via: 'remote' })
  expect(stages).toEqual(['Listening… 0%', 'Listening… 33%', 'Listening… 67%'])
  expect(await transcribeMediaAudio65(file('talk.mp3'))).toEqual({ text: whole, failed: false, via: 'reused' })
  expect(remote).toHaveBeenCalledTimes(3)
})

test('a recording that fits into no memory is refused before it is unpacked', async () => {
  told = 10_800
  expect(await transcribeMediaAudio65(file('day.mp3'))).toMatchObject({
    failed: true,
    error: expect.stringMatching('180 minutes long'),
  })
  expect(decode).not.toHaveBeenCalled()
})

test.each([
  ['groq-no-key', 1, /Settings → Voice/],
  ['groq-timeout', 1, /doesn't answer/],
  ['groq-down', 2, /goes on where it stopped/],
] as const)('who fails with %s is asked no more than %i times, and the user hears why', async (why, times, said) => {
  remote.mockResolvedValue({ text: '', why })
  const { text, failed, error } = await transcribeMediaAudio65(file(`${why}.mp3`))
  expect([text, failed, remote.mock.calls.length]).toEqual(['', true, times])
  expect(error).toMatch(said)
})

test('what was heard before a failure is not asked for again, and silence is no failure', async () => {
  remote.mockResolvedValueOnce({ text: 'First.', why: '' })
  remote.mockResolvedValue({ text: '', why: 'groq-down' })
  expect((await transcribeMediaAudio65(file('half.mp3'))).text).toBe('')
  remote.mockReset()
  remote.mockResolvedValue({ text: '', why: 'groq-empty' })
  expect(await transcribeMediaAudio65(file('half.mp3'))).toMatchObject({ text: 'First.', failed: false })
  expect(remote).toHaveBeenCalledTimes(2)
})

test('a recording that is taken away is listened to no further', async () => {
  const stop = new AbortController()
  remote.mockImplementation(async () => {
    stop.abort()
    return { text: 'One.', why: '' }
  })
  await expect(transcribeMediaAudio65(file('gone.mp3'), stop.signal)).rejects.toThrow()
  expect(remote).toHaveBeenCalledOnce()
})
