/** As loud as a quiet room. */
const silence = 0.004
/** What is so much softer than the words before it is a pause, and only what is softer still surely holds no word. */
const [soft, faint] = [0.18, 0.07]

/** In milliseconds, the pause that ends a piece of at least that length. Words that belong together are heard together. */
const pauses: readonly (readonly [length: number, pause: number])[] = [
  [15_000, 450],
  [5000, 800],
  [0, 1200],
]
const longestMs = 30_000

/** Tells by the loudness where somebody who speaks takes a breath, which is where a recording can be cut. */
export class Breaths {
  private length = 0
  private quiet = 0
  private loudest = 0
  private hasWords = false
  private hasSound = false

  /** "breath": nobody speaks here. "long": somebody does, but it has to end all the same. */
  hear(level: number, ms: number): 'breath' | 'long' | null {
    this.length += ms
    this.loudest = Math.max(level, this.loudest * 0.99 ** (ms / 100))
    const isQuiet = level < silence || level < this.loudest * soft
    this.quiet = isQuiet ? this.quiet + ms : 0
    this.hasWords ||= !isQuiet
    this.hasSound ||= level > Math.max(silence, this.loudest * faint)
    const [, pause] = pauses.find(([length]) => this.length >= length)!
    if (this.hasWords && this.quiet >= pause) return 'breath'
    if (this.length < longestMs) return null
    return isQuiet ? 'breath' : 'long'
  }

  /** Whether anything was said. A microphone that tells nothing may have heard all. */
  heardNothing(): boolean {
    return this.loudest > 0 && !this.hasSound
  }

  /** The voice stays as loud as it was. */
  next(): void {
    Object.assign(this, { length: 0, quiet: 0, hasWords: false, hasSound: false })
  }
}
