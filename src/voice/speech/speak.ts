import { base64Of } from '#rules/media/base64'
import { wavFile } from '#rules/media/wav'
import { messageOf } from '#rules/text'
import {
  type AndroidSpeechEvent,
  ttsBridge20,
  ttsPageSession20,
  ttsVoicesReady20,
} from '#voice/read-aloud/device-voices'
import { ttsServer20 } from '#voice/speech/clip'
import { resolveVoiceParams76, serverVoiceFor76, voicePreset76 } from '#voice/voices'

/** Who can speak: the Android app around this page, the relay by a clip, and the browser. */
export type Engine = 'app' | 'clip' | 'device'

export interface Piece {
  text: string
  /** One of the nine voices, by its id. */
  preset: string
  /** As in "de". Without it an English voice is looked for, and the relay finds out by itself. */
  language?: string
  /** Times the voice's own. */
  speed?: number
  /** Where its clip is, if somebody has made it before. */
  clip?: string | undefined
  /** Plays the clip. A call leads its own through an `AudioContext`, so that the microphone doesn't hear it. */
  player?: HTMLAudioElement
  /** Begins the ids by which the Android app tells pieces apart. */
  idBegins?: string
}

export interface SpeechFailure {
  /** "refused": the browser wants a tap first. "silent": it has begun, and nothing is to be heard. */
  why: 'missing' | 'no-clip' | 'refused' | 'silent' | 'failed'
  /** In the engine's own words. */
  detail: string
}

export interface Told {
  /** There is something to hear. */
  started?(): void
  /** How many characters have been said, as far as the engine tells. */
  reached?(characters: number): void
  /** Once, unless it is stopped before: then nothing is told any more. */
  ended(failure: SpeechFailure | null): void
}

export interface Speaking {
  stop(): void
  /** False where it can't go on later, but has to be stopped and begun anew. */
  pause(): boolean
  resume(): void
}

/** For the first sound of each, in milliseconds, once it was told to speak. */
const patience: Readonly<Record<Engine, number>> = { app: 15_000, clip: 2000, device: 5000 }

/** Speaks one piece by one engine. Which one is next when it fails is the caller's choice. */
export function speakPiece(engine: Engine, piece: Piece, told: Told): Speaking {
  let isOver = false
  let hasStarted = false
  let watch: ReturnType<typeof setTimeout> | undefined
  let control: Control = {}
  const end = (failure: SpeechFailure | null) => {
    if (isOver) return
    isOver = true
    clearTimeout(watch)
    if (failure) control.halt?.()
    told.ended(failure)
  }
  const report: Report = {
    isOver: () => isOver,
    control: (given) => {
      control = given
    },
    begins() {
      watch = setTimeout(() => end({ why: 'silent', detail: '' }), patience[engine])
    },
    started() {
      clearTimeout(watch)
      if (!isOver && !hasStarted) told.started?.()
      hasStarted = true
    },
    reached: (characters) => {
      if (!isOver) told.reached?.(characters)
    },
    ended: () => end(null),
    failed: (why, detail = '') => end({ why, detail: messageOf(detail) }),
  }
  // Whoever calls has the answer in hands before anything is told.
  queueMicrotask(() => {
    if (isOver) return
    try {
      engines[engine](piece, report)
    } catch (error) {
      report.failed('failed', error)
    }
  })
  return {
    stop() {
      if (isOver) return
      isOver = true
      clearTimeout(watch)
      control.halt?.()
    },
    pause() {
      if (isOver || !control.pause) return false
      clearTimeout(watch)
      control.pause()
      return true
    },
    resume: () => {
      if (!isOver) control.resume?.()
    },
  }
}

interface Control {
  halt?(): void
  pause?(): void
  resume?(): void
}

interface Report {
  isOver(): boolean
  control(given: Control): void
  /** From now on it has only so much time until it is heard. */
  begins(): void
  started(): void
  reached(characters: number): void
  ended(): void
  failed(why: SpeechFailure['why'], detail?: unknown): void
}

const engines: Readonly<Record<Engine, (piece: Piece, report: Report) => unknown>> = {
  app: byApp,
  clip: byClip,
  device: byDevice,
}

let sequence = 0
/** Who speaks in the Android app, by the id of the piece. What is told of any other comes too late. */
const inApp = new Map<string, Report>()

function byApp(
  { text, preset, language, speed = 1, idBegins = `${ttsPageSession20}-` }: Piece,
  report: Report,
): unknown {
  const app = ttsBridge20()
  if (!app?.speak && !app?.speakFull) return report.failed('missing')
  window.__vexoraTtsEvent = hearApp
  const id = `${idBegins}${++sequence}`
  inApp.set(id, report)
  report.control({
    halt() {
      inApp.delete(id)
      app.stop?.()
    },
  })
  report.begins()
  const { pitch, rate, voiceName } = resolveVoiceParams76(voicePreset76(preset), language)
  if (app.speakFull) app.speakFull(text, id, pitch, rate * speed, voiceName)
  else app.speak?.(text, id)
}

function hearApp({ type, id, error }: AndroidSpeechEvent): void {
  const report = inApp.get(id)
  if (type !== 'done' && type !== 'error') return void report?.started()
  inApp.delete(id)
  if (type === 'done') report?.ended()
  else report?.failed('failed', error || 'unknown')
}

let ownPlayer: HTMLAudioElement | undefined
/** Plays clips for whoever brings no player. */
function clipPlayer(): HTMLAudioElement {
  ownPlayer ??= new Audio()
  return ownPlayer
}

/**
 * Phones let a player speak by itself only if it has played within a tap. So call this in the tap, and wait for the
 * first clip afterwards.
 */
export function openPlayer(player: HTMLAudioElement = clipPlayer()): void {
  player.src = silence
  void player.play().catch(() => undefined)
}

/** A single sample. */
const silence = `data:audio/wav;base64,${base64Of(wavFile(new Int16Array(1), 24_000))}`

async function byClip(piece: Piece, report: Report): Promise<void> {
  const { text, preset, language, speed = 1, player = clipPlayer() } = piece
  let isPaused = false
  report.control({
    pause: () => {
      isPaused = true
    },
    resume: () => {
      isPaused = false
    },
  })
  const clip = piece.clip ?? (await ttsServer20(text, serverVoiceFor76(preset), language))
  if (report.isOver()) return
  if (!clip) return report.failed('no-clip')
  const listening = new AbortController()
  const { signal } = listening
  const play = () => {
    report.begins()
    player.play().catch((error: unknown) => {
      // A pause right after the start ends it in the same way.
      if (!player.paused || (error as Error).name === 'AbortError') return
      report.failed('refused', error)
    })
  }
  report.control({
    halt() {
      listening.abort()
      player.pause()
    },
    pause: () => player.pause(),
    resume: play,
  })
  player.src = clip
  player.playbackRate = speed
  const on = (name: string, act: () => void) => player.addEventListener(name, act, { signal })
  on('timeupdate', () => {
    if (player.currentTime === 0) return
    report.started()
    report.reached(Math.floor((player.currentTime / (player.duration || Number.POSITIVE_INFINITY)) * text.length))
  })
  on('ended', () => {
    listening.abort()
    report.started()
    report.ended()
  })
  on('error', () => report.failed('failed', player.error))
  if (!isPaused) play()
}

/** Browsers need a moment between the end of one speech and the next. */
const settleMs = 180
let silencedAt = Number.NEGATIVE_INFINITY

function silenceDevice(): void {
  if (!('speechSynthesis' in window)) return
  window.speechSynthesis.cancel()
  silencedAt = performance.now()
}

/** The voices that Chrome has from the net fall silent after 14 seconds, so each sentence is spoken by itself. */
const breath = /\S.{0,180}?(?:[.!?…]+(?=\s)|[。！？]|$)|\S.{0,180}(?=\s)|\S.{0,180}/gs

async function byDevice({ text, preset, language, speed = 1 }: Piece, report: Report): Promise<void> {
  if (!('speechSynthesis' in window)) return report.failed('missing')
  const voices = await ttsVoicesReady20()
  const { voiceName, pitch, rate } = resolveVoiceParams76(voicePreset76(preset), language)
  const voice = voices.find(({ name }) => name === voiceName) ?? null
  const sentences = [...text.matchAll(breath)]
  const next = () => {
    if (report.isOver()) return
    const sentence = sentences.shift()
    if (!sentence) return report.ended()
    const spoken = new SpeechSynthesisUtterance(sentence[0])
    Object.assign(spoken, { voice, pitch, rate: rate * speed, lang: voice?.lang ?? language ?? '' })
    spoken.onstart = () => report.started()
    spoken.onboundary = ({ charIndex }) => report.reached(sentence.index + (charIndex ?? 0))
    spoken.onend = next
    spoken.onerror = ({ error }) => report.failed('failed', error)
    // Chrome forgets an utterance that nobody holds, and with it the news of its end.
    report.control({
      halt() {
        spoken.onend = null
        silenceDevice()
      },
    })
    window.speechSynthesis.speak(spoken)
  }
  if (report.isOver()) return
  report.begins()
  setTimeout(next, Math.max(0, settleMs - (performance.now() - silencedAt)))
}
