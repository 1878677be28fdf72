import { AUDIO_FORMAT, wavInfo } from '#rules/media/audio'
import { wavFile } from '#rules/media/wav'

const { sampleRate } = AUDIO_FORMAT.tts

/**
 * Clips are joined byte for byte, so each one has the same form: one channel of 16 bits, behind the shortest header.
 * Null for what is no WAV file with samples of 16 bits.
 */
export function plainWav(file: Buffer): Buffer | null {
  const info = wavInfo(file.subarray(0, 4096))
  const from = file.indexOf('data', 12, 'latin1') + 8
  if (!info.ok || info.bitsPerSample !== 16 || from < 12) return null
  // A file that was sent while it was made gives a false length: then all that follows counts.
  const length = Math.min(file.readUInt32LE(from - 4), file.length - from)
  return wavOf(samplesOf(file.subarray(from, from + length), info.channels), info.sampleRate)
}

export function samplesOf(bytes: Buffer, channels: number = 1): Float32Array {
  const samples = new Float32Array(Math.floor(bytes.length / 2 / channels))
  for (let at = 0; at < samples.length; at += 1) {
    let sum = 0
    for (let channel = 0; channel < channels; channel += 1) sum += bytes.readInt16LE((at * channels + channel) * 2)
    samples[at] = sum / channels
  }
  return samples
}

export function wavOf(samples: Float32Array, rate: number): Buffer {
  const sound = atRate(startingAtOnce(samples, rate), rate, sampleRate)
  const rounded = Int16Array.from(sound, (sample) => Math.round(Math.max(-32_768, Math.min(32_767, sample))))
  return Buffer.from(wavFile(rounded, sampleRate).buffer)
}

const breathSeconds = 0.03

/** Voices begin with a quarter of a second of silence, for which somebody waits. Behind the last word it keeps the pace. */
function startingAtOnce(samples: Float32Array, rate: number): Float32Array {
  const loudest = samples.reduce((most, sample) => Math.max(most, Math.abs(sample)), 0)
  const first = samples.findIndex((sample) => Math.abs(sample) > loudest / 100)
  const silence = Math.max(0, first - Math.round(breathSeconds * rate))
  const turned = new Float32Array(samples.length)
  turned.set(samples.subarray(silence))
  turned.set(samples.subarray(0, silence), samples.length - silence)
  return turned
}

/** How many waves of its curve each sample spreads to either side, and how finely that curve is kept. */
const reach = 8
const steps = 256
const curve = Float32Array.from({ length: reach * steps + 2 }, (_, at) => {
  const x = at / steps
  if (x === 0) return 1
  return x >= reach ? 0 : (Math.sin(Math.PI * x) / (Math.PI * x)) * (0.5 + 0.5 * Math.cos((Math.PI * x) / reach))
})

/** The same sound with another number of samples a second, without the hiss that a straight line between them adds. */
function atRate(samples: Float32Array, from: number, to: number): Float32Array {
  if (from === to) return samples
  const ratio = from / to
  const width = Math.max(1, ratio)
  const spread = Math.ceil(reach * width)
  return Float32Array.from({ length: Math.floor(samples.length / ratio) }, (_, index) => {
    const middle = index * ratio
    const first = Math.max(0, Math.ceil(middle) - spread)
    const last = Math.min(samples.length - 1, Math.floor(middle) + spread)
    let sum = 0
    for (let at = first; at <= last; at += 1) {
      sum += samples[at]! * (curve[Math.round((Math.abs(at - middle) / width) * steps)] ?? 0)
    }
    return sum / width
  })
}
