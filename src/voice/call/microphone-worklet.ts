/** Runs where the sound comes in, so also while the page is hidden, and hands it on ten times a second. */
declare const sampleRate: number
declare class AudioWorkletProcessor {
  readonly port: MessagePort
}
declare function registerProcessor(name: string, processor: new () => AudioWorkletProcessor): void

class Microphone extends AudioWorkletProcessor {
  private piece = new Float32Array(sampleRate / 10)
  private filled = 0

  process([[channel = new Float32Array()] = []]: Float32Array[][]): boolean {
    for (const sample of channel) {
      this.piece[this.filled] = sample
      this.filled += 1
      if (this.filled < this.piece.length) continue
      this.port.postMessage(this.piece, [this.piece.buffer])
      this.piece = new Float32Array(sampleRate / 10)
      this.filled = 0
    }
    return true
  }
}

registerProcessor('microphone', Microphone)
