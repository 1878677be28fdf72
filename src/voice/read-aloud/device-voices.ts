import { guard } from '#core/guard'

/** The speech of the Android app. What it says of a piece of text carries the id that the piece was given. */
export interface AndroidSpeech {
  speak?(text: string, id: string): void
  /** With the name of a voice; of one that it doesn't know, or none, it takes its own. */
  speakFull?(text: string, id: string, pitch: number, rate: number, voice: string): void
  stop?(): void
  /** As JSON, each with its `name` and `lang`. */
  getVoices?(): string
}

export interface AndroidSpeechEvent {
  type: 'start' | 'done' | 'error'
  id: string
  error?: string
}

declare global {
  interface Window {
    __vexoraTts?: AndroidSpeech
    __vexoraTtsEvent?(event: AndroidSpeechEvent): void
  }
}

/**
 * Begins the id of each piece that the Android app is given. It may still speak for a page that was loaded anew since:
 * what it says of that has another beginning.
 */
export const ttsPageSession20: string = Date.now().toString(36) + Math.random().toString(36).slice(2)

const wordsPerSecond = 2.7
const shortestMs = 900

/** Where there is speech at all. The browser may need a moment until it knows them. */
export function ttsGetVoices20(): SpeechSynthesisVoice[] {
  return guard('Asking for the voices', () => window.speechSynthesis?.getVoices() ?? [], [])
}

/** Browsers learn their voices a while after the page is there. Some never have any. */
export async function ttsVoicesReady20(ms: number = 2000): Promise<SpeechSynthesisVoice[]> {
  const speech = window.speechSynthesis
  if (speech && ttsGetVoices20().length === 0) {
    const done = new AbortController()
    await new Promise<void>((resolve) => {
      speech.addEventListener('voiceschanged', () => ttsGetVoices20().length > 0 && resolve(), { signal: done.signal })
      setTimeout(resolve, ms)
    })
    done.abort()
  }
  return ttsGetVoices20()
}

/** How long a piece takes to be spoken. Where a pause ends the speech, the place to go on from is reckoned by it. */
export function ttsChunkEstimate20(text: string | null | undefined): number {
  const words = (text ?? '').split(/\s+/).filter(Boolean).length
  return Math.max(shortestMs, (words / wordsPerSecond) * 1000)
}

/** Its being there decides, not its being ready: speaking starts it. */
export function ttsBridge20(): AndroidSpeech | null {
  return window.__vexoraTts ?? null
}
