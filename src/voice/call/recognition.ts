import { DEVICE_HEARING } from '#core/config'
import { repaint } from '#core/shows'
import { state } from '#core/state'
import type { Listener, Listening } from '#voice/call/end-of-speech'
import { micFails, micFailText72, microphone } from '#voice/call/microphone'
import { call } from '#voice/call/state'
import { hasOwnEars } from '#voice/transcribe/call'

/** What of the browser's own recognition is used. TypeScript doesn't know it. */
interface Recognition {
  lang: string
  interimResults: boolean
  continuous: boolean
  start(): void
  stop(): void
  abort(): void
  onresult: ((event: { results: ArrayLike<ArrayLike<{ transcript: string }> & { isFinal: boolean }> }) => void) | null
  onerror: ((event: { error: string }) => void) | null
  onend: (() => void) | null
}
type Maker = new () => Recognition

declare global {
  interface Window {
    SpeechRecognition?: Maker
    webkitSpeechRecognition?: Maker
  }
}

const pauseMs = 1200
/** Some browsers have the means, and no service behind them. */
const isUseless = /^(?:network|service-not-allowed|language-not-supported|audio-capture)$/
const enough = 2

/** In a row, until the call ends. */
let failures = 0

export function trustRecognition(): void {
  failures = 0
}

/** Where nobody listens whom the user has chosen. What is said may go to the maker of the browser. */
export function canRecognise(): boolean {
  const has = Boolean(window.SpeechRecognition ?? window.webkitSpeechRecognition)
  return has && failures < enough && !hasOwnEars() && !DEVICE_HEARING && state.transcribeRoute117 !== 'local'
}

/** Listens by the browser's own recognition, which shows the words while they are said. */
export function recognise(first: Listener, isHeld: boolean): Listening {
  let listener = first
  const recognition = new (window.SpeechRecognition ?? window.webkitSpeechRecognition)!()
  recognition.lang = state.speechLanguage117 || navigator.language || 'en-US'
  recognition.interimResults = true
  recognition.continuous = true
  let text = ''
  let isOver = false
  let pause: ReturnType<typeof setTimeout> | undefined
  const end = (line = '') => {
    if (isOver) return
    isOver = true
    clearTimeout(pause)
    if (text.trim()) listener.said({ text: text.trim(), pieces: [] })
    else listener.nothing(line)
  }
  recognition.onresult = ({ results }) => {
    if (isOver) return
    const all = Array.from(results)
    const said = (some: typeof all) => some.map((one) => one[0]?.transcript ?? '').join('')
    failures = 0
    text = said(all.filter(({ isFinal }) => isFinal))
    call.heard = (text + said(all.filter(({ isFinal }) => !isFinal))).trim()
    repaint()
    clearTimeout(pause)
    if (text.trim() && !isHeld) pause = setTimeout(() => recognition.stop(), pauseMs)
  }
  recognition.onerror = ({ error }) => {
    if (isUseless.test(error)) failures += 1
    if (error !== 'not-allowed') return
    micFails('denied', error)
    end(micFailText72())
  }
  recognition.onend = () => end()
  try {
    recognition.start()
    microphone.micFailed72 = false
  } catch {
    failures += 1
    queueMicrotask(end)
  }
  return {
    finish: () => recognition.stop(),
    leave(to) {
      listener = to
      recognition.stop()
      return true
    },
    drop() {
      isOver = true
      clearTimeout(pause)
      recognition.abort()
    },
  }
}
