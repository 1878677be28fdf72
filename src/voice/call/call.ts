import { readDeviceText } from '#core/device-store'
import { guard } from '#core/guard'
import { late } from '#core/late'
import { nextTurn } from '#core/next-turn'
import { readyToSay } from '#core/says'
import { state } from '#core/state'
import { whenBack } from '#core/user-is-back'
import { state as fleet } from '#relay/nodes'
import { hushFrames } from '#render/sealed-frame'
import { spokenLanguage } from '#rules/language/spoken'
import { startWithCall, stopCamera43 } from '#voice/call/camera'
import { closeMicStream43, micFailText72, microphone, openMicStream43 } from '#voice/call/microphone'
import { callSound, restSound, wakeSound } from '#voice/call/player'
import { trustRecognition } from '#voice/call/recognition'
import { call, isActive, isHandsFree, isLive43, setState43 } from '#voice/call/state'
import {
  hear,
  leaveFloor,
  leaveListening,
  look,
  sendHeld,
  startListening43,
  stopListening43,
  stopSpeaking43,
  takeUp,
} from '#voice/call/talk'
import { dictation } from '#voice/dictation/now'
import { stopEpisode } from '#voice/podcast/play-in-call'
import { pauseReadAloud } from '#voice/read-aloud/read-aloud'
import { ttsServer20 } from '#voice/speech/clip'
import { openPlayer } from '#voice/speech/speak'
import { serverVoiceFor76 } from '#voice/voices'

let clock: ReturnType<typeof setInterval> | undefined
let awake: WakeLockSentinel | null = null

/** One mouth and one pair of ears: a call that begins in another tab pauses the one here. */
const others = typeof BroadcastChannel === 'undefined' ? null : new BroadcastChannel('vexora-call')
others?.addEventListener('message', pauseCall43)

/** Opens a call. It is there also without a microphone: then one types. False when it was ended before it began. */
export async function openCall43(): Promise<boolean> {
  if (isLive43()) return true
  pauseReadAloud()
  void dictation.stop?.()
  // Within the press, or a phone would never let it speak.
  wakeSound()
  callSound().player.muted = false
  openPlayer(callSound().player)
  Object.assign(call, {
    voiceId43: state.voice76 || 'vexo',
    language: spokenLanguage('', readDeviceText('vexora-voice-lang20') ?? navigator.language),
    retryCount43: 0,
    micOn43: true,
    speakerOn43: true,
    heard: '',
  })
  void readyToSay({ tongue: call.language })
  setState43('connecting', 'Connecting…')
  others?.postMessage('begins')
  hushFrames(true)
  trustRecognition()
  microphone.hears = hear
  microphone.lost = () => {
    // What was said until then counts. Afterwards another one is opened.
    if (call.state43 === 'connected') void startListening43()
    else stopListening43()
  }
  const own = setInterval(look, 20)
  clock = own
  const stream = await openMicStream43()
  // It has ended, and another one may have begun.
  if (clock !== own) return false
  tellApp(true)
  void stayAwake()
  // Whoever has typed or paused meanwhile is further already.
  if (call.state43 === 'connecting') {
    setState43('connected', stream ? 'Connected' : micFailText72())
    if (stream && isHandsFree()) void startListening43()
  }
  void startWithCall()
  getReady()
  return true
}

/** What the first question and its answer take comes while they are still being thought of. */
function getReady(): void {
  void guard(
    'Getting ready to listen',
    async () => void (await late.Transcribe117.preflightTranscribe117(1)),
    undefined,
  )
  void import('#voice/transcribe/relay').catch(() => undefined)
  void guard('Getting ready to understand', readOnce, undefined)
  // The voice that comes along takes a moment to begin. A speech server is there, and may count its calls.
  const hasServer = Object.values(fleet.health).some(({ providers }) => providers?.ownSpeech === true)
  if (!hasServer) void ttsServer20('Yes.', serverVoiceFor76(call.voiceId43), navigator.language)
}

/** The browser gets its patterns ready at their first and second use, which would hold up the first answer. */
async function readOnce(): Promise<void> {
  const { read } = await import('#wishes/read')
  for (const words of ['How long?', 'What comes next?', 'Thank you.']) {
    await nextTurn()
    read(words)
  }
}

export function endCall43(): void {
  clearInterval(clock)
  clock = undefined
  hushFrames(false)
  leaveFloor()
  stopEpisode()
  closeMicStream43()
  stopCamera43()
  restSound()
  Object.assign(call, { micOn43: true, speakerOn43: true, heard: '' })
  tellApp(false)
  void awake?.release().catch(() => undefined)
  awake = null
  setState43('idle', 'Disconnected')
}

export function pauseCall43(): void {
  if (!isActive()) return
  stopEpisode()
  stopSpeaking43()
  leaveListening()
  hushFrames(false)
  setState43('paused', 'Paused')
}

export function resumeCall43(): void {
  if (call.state43 !== 'paused') return
  others?.postMessage('goes on')
  hushFrames(true)
  wakeSound()
  takeUp()
  sendHeld()
}

function tellApp(isOn: boolean): void {
  guard('Telling the app of a call', () => window.VexoraAndroid?.setCallActive?.(isOn), undefined)
}

/** Nobody touches the screen during a call, and a phone that falls asleep hears nothing. */
async function stayAwake(): Promise<void> {
  awake = (await navigator.wakeLock?.request('screen').catch(() => null)) ?? null
  if (!isLive43()) void awake?.release()
}

whenBack(() => {
  if (!isLive43()) return
  wakeSound()
  void microphone.context?.resume()
  void stayAwake()
})
