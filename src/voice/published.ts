/*
 * Offers dictation and the voice call to callers elsewhere as two frozen objects. The functions
 * that start, steer or end them sit behind onFirstCall with dynamic imports, while the call's
 * state, the dictation sessions and the list of voices are imported directly and can be read at
 * once.
 */
import { onFirstCall } from '#core/late'
import { call } from '#voice/call/state'
import { getSession105, joinChunks105 } from '#voice/dictation/sessions'
import { VOICE_LIBRARY76 } from '#voice/voices'

const screen = onFirstCall(() => import('#voice/call/screen'), 'startCall', 'setTab62', 'goAhead62')
const life = onFirstCall(() => import('#voice/call/call'), 'endCall43', 'pauseCall43', 'resumeCall43')
const talk = onFirstCall(() => import('#voice/call/talk'), 'handleTurn43', 'interrupt43', 'tellInCall')
const settings = onFirstCall(
  () => import('#voice/call/call-settings'),
  ...(['setVoice43', 'setSpeed43', 'setActivation43', 'setPersonality43'] as const),
)

/** The last dictations, by their ids. */
export const VexoraDictate105 = Object.freeze({
  ...onFirstCall(() => import('#voice/dictation/dictate'), 'toggleDictation105'),
  getSession105,
  joinChunks105,
})

/** The call, for callers from outside and for checks. */
export const __vexoraVoice43 = Object.freeze({
  open: screen.startCall,
  close: life.endCall43,
  pause: life.pauseCall43,
  resume: life.resumeCall43,
  // State and voice are read inside functions, so that each call gives the present value; a plain
  // property would keep the one from when the object was built.
  state: () => call.state43,
  backend: () => 'fallback',
  voice: () => call.voiceId43,
  voices: () => VOICE_LIBRARY76.map(({ id }) => id),
  setVoice: settings.setVoice43,
  setSpeed: settings.setSpeed43,
  setActivation: settings.setActivation43,
  setPersonality: settings.setPersonality43,
  setTab: screen.setTab62,
  goAhead: screen.goAhead62,
  speak: talk.tellInCall,
  // Wrapped so that nothing a caller happens to pass, such as a click event, reaches interrupt43.
  interrupt: () => talk.interrupt43(),
  turn: (text: string) => talk.handleTurn43(text),
})
