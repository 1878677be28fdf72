import { levelOf } from '#voice/call/meter'

export interface CallSound {
  context: AudioContext
  player: HTMLAudioElement
  /** How loud it is just now. */
  level(): number
}

let sound: CallSound | undefined

/**
 * What a call plays. It goes through the page's own sound in its usual rate: so the microphone is kept from hearing it.
 * Phones let that begin only within a press, so the first call of this comes from there.
 */
export function callSound(): CallSound {
  if (!sound) {
    const context = new AudioContext()
    const player = new Audio()
    player.id = 'voiceCallAudio43'
    // An episode may come from another address, and would else be silent.
    player.crossOrigin = 'anonymous'
    const meter = new AnalyserNode(context, { fftSize: 1024 })
    const samples = new Float32Array(meter.fftSize)
    context.createMediaElementSource(player).connect(meter).connect(context.destination)
    const level = () => {
      meter.getFloatTimeDomainData(samples)
      return levelOf(samples)
    }
    sound = { context, player, level }
  }
  return sound
}

/** Also after the phone was locked, or has rung. */
export function wakeSound(): void {
  void callSound().context.resume()
}

export function restSound(): void {
  sound?.player.pause()
  void sound?.context.suspend()
}
