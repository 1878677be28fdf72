/** A fresh meter takes a level below this for silence. */
const quietest = 0.021
/** How far speech stands out of a noise that is always there. */
const above = 1.4
/** In ticks of a tenth of a second. Within them, whoever speaks takes a breath, and a noise doesn't. */
const memory = 30
const forgetMs = 500
/** A "s" has no tone, but one before or behind it. */
const tonelessMs = 200

/** Voice activity detection: tells whether somebody speaks, in the noise that there is. Pans and water have no tone, and a fan never pauses. */
export class SpeechMeter {
  /** For how long somebody has spoken, and been silent since. */
  speechMs = 0
  silenceMs = 0
  level = 0
  private sinceTone = Number.POSITIVE_INFINITY
  private readonly levels: number[] = Array(memory).fill(0)

  hear(level: number, hasTone: boolean = true, ms: number = 100): boolean {
    this.level = level
    this.levels.push(level)
    this.levels.shift()
    this.sinceTone = hasTone ? 0 : this.sinceTone + ms
    const isSpeech = this.sinceTone <= tonelessMs && level > Math.max(quietest, above * Math.min(...this.levels))
    if (isSpeech) {
      this.speechMs += ms
      this.silenceMs = 0
    } else {
      this.silenceMs += ms
      if (this.silenceMs >= forgetMs) this.speechMs = 0
    }
    return isSpeech
  }
}

export function levelOf(samples: Float32Array): number {
  let sum = 0
  for (const sample of samples) sum += sample * sample
  return Math.sqrt(sum / samples.length)
}

const fewer = 4
/** In samples of what is left: people speak with 70 to 360 waves a second. */
const [lowest, highest] = [57, 11]
const clear = 0.4

/** Whether a tenth of a second, of 16,000 samples a second, repeats itself as a voice does, and not as a pot that rings. */
export function hasVoice(samples: Float32Array): boolean {
  const count = Math.floor(samples.length / fewer)
  const sound = Float32Array.from({ length: count }, (_, at) => {
    let sum = 0
    for (let place = at * fewer; place < (at + 1) * fewer; place += 1) sum += samples[place]!
    return sum
  })
  const middle = sound.reduce((sum, value) => sum + value, 0) / count
  for (let at = 0; at < count; at += 1) sound[at]! -= middle
  const alike = Array.from({ length: lowest + 2 }, (_, shift) => likeness(sound, shift))
  const isPeak = (shift: number) => alike[shift]! > alike[shift - 1]! && alike[shift]! >= alike[shift + 1]!
  let [wave, best] = [0, clear]
  for (let shift = 2; shift <= lowest; shift += 1) {
    if (isPeak(shift) && alike[shift]! > best) [wave, best] = [shift, alike[shift]!]
  }
  return wave >= highest
}

/** Between the sound and itself, so much later. */
function likeness(sound: Float32Array, shift: number): number {
  let [both, one, other] = [0, 0, 0]
  for (let at = 0; at + shift < sound.length; at += 1) {
    const [first, second] = [sound[at]!, sound[at + shift]!]
    both += first * second
    one += first * first
    other += second * second
  }
  return both / Math.sqrt(one * other + Number.EPSILON)
}
