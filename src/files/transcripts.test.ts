import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { late } from '#core/late'
import { transcribeMediaAudio65 } from '#files/transcripts'

const file = new File(['sound'], 'talk.mp3')
const decode = vi.fn()
let told = 0

/** Stands for the browser's own decoder: a minute of silence. */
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
  startRendering = async () => ({ getChannelData: () => new Float32Array(this.length) })
}

class Player {
  duration = told
  set src(_: string) {
    queueMicrotask(() => (this as unknown as { onloadedmetadata(): void }).onloadedmetadata())
  }
  removeAttribute() {}
}

const remote = vi.fn(async (..._: unknown[]) => ({ text: 'over there' }))

beforeEach(() => {
  decode.mockClear()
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
  Object.assign(late, {
    transcribeAudioGroq65: remote,
    __vexoraTranscribeRoute117: () => 'groq',
    Transcribe117: {
      transcribeSamplesLocal117: async () => ({ text: 'here' }),
      preflightTranscribe117: (seconds: number) => (seconds > 3000 ? { ok: false, error: 'Too long' } : { ok: true }),
      transcribeChunked117: async (samples, _, { chunkSeconds, legs }) => {
        const { text } = await legs.remote('UklG', 'audio/wav', 0, 'de')
        return { text: `${text} ${samples.length} ${chunkSeconds}`, complete: true, via: 'remote' }
      },
    } satisfies typeof late.Transcribe117,
  })
})

test('what is said comes from the service that the user has chosen', async () => {
  expect(await transcribeMediaAudio65(file)).toEqual({ text: 'over there 960000 30', failed: false, via: 'remote' })
  expect(remote).toHaveBeenCalledWith('UklG', 'audio/wav', 'de')
})

test('a recording that fits into no memory is refused before it is unpacked', async () => {
  told = 10_800
  expect(await transcribeMediaAudio65(file)).toEqual({ text: '', failed: true, via: 'none', error: 'Too long' })
  expect(decode).not.toHaveBeenCalled()
})

test('an unfinished transcript is not passed off as one', async () => {
  late.Transcribe117!.transcribeChunked117 = async () => ({ text: 'half', complete: false })
  expect(await transcribeMediaAudio65(file)).toEqual({ text: '', failed: true, incomplete117: true, via: 'none' })
  Reflect.deleteProperty(late, 'Transcribe117')
  expect(await transcribeMediaAudio65(file)).toEqual({ text: '', failed: true, via: 'none' })
})
