import { agreesTo, answerInWords } from '#chats/answer-in-words'
import { isAsking } from '#chats/ask-once'
import { messageKey } from '#chats/message'
import { spokenText } from '#chats/messages/answer-text'
import { lastSaid } from '#chats/messages/latest-answer'
import { holdsOthersWords } from '#chats/others-words'
import { guard } from '#core/guard'
import { openChat, state } from '#core/state'
import { isUnlisted } from '#rules/language/languages'
import { spokenLanguage } from '#rules/language/spoken'
import { keepLastSecond, type Listener, type Listening, lastSecond, type Said, Take } from '#voice/call/end-of-speech'
import { keepSound, keepWords } from '#voice/call/left-over'
import { micFailText72, microphone, openMicStream43 } from '#voice/call/microphone'
import { canRecognise, recognise } from '#voice/call/recognition'
import { CallTurn } from '#voice/call/send-message'
import { added, isHum } from '#voice/call/sentences'
import { SpokenReply } from '#voice/call/speak-reply'
import { call, isActive, isHandsFree, isLive43, setState43 } from '#voice/call/state'
import { voiceSays } from '#voice/says'
import { canWriteDown, lineFor } from '#voice/transcribe/call'
import { addToText } from '#voice/transcribe/chunks'

/** Whose turn it is to speak. All that a call does between its beginning and its end is decided here. */
const floor = {
  listening: null as Listening | null,
  /** The button of the microphone is held down. */
  isPressed: false,
  /** What is said ends when the button is let go. */
  isHeld: false,
  /** What was said last, until its answer has been read out. */
  turn: null as CallTurn | null,
  reply: null as SpokenReply | null,
  /** The rest of the answer is only read by eye. */
  isSilent: false,
  /** The reply waits until it is known whether somebody has spoken over it, or only something fell down. */
  isInterrupted: false,
  /** The question that was read out to its end, by its key. */
  heard: '',
  /** What the user has said last. It may be only the beginning. */
  last: { text: '', pieces: [] } as Said,
  lastAt: 0,
  /** Said, and nobody could write it down. */
  unheard: [] as readonly Float32Array[],
  /** How often this user has gone on after a pause. */
  pauses: 0,
  /** Said while an episode was playing, or right before a pause. */
  held: '',
  /** What is told as soon as nobody speaks. */
  news: [] as string[],
  /** What was read out last, and until when. A reminder answers nobody, and may come from another chat. */
  before: null as { reply: SpokenReply; at: number; isReminder: boolean } | null,
  /** When the voice began that is heard now. */
  voiceAt: 0,
  /** When it was heard last. */
  voicedAt: 0,
}

const interruptMs = 300
/** Within this time, whoever speaks again goes on with the same sentence. */
const goesOnMs = 4000
const restMs = 600
/** The browser's own recognition doesn't tell that there was only a noise. */
const noiseMs = 2000
/** So late some loudspeakers are that stand elsewhere in the house. */
const lagMs = 2500

/** Ten times a second, with what the microphone hears. */
export function hear(piece: Float32Array, isSpeech: boolean): void {
  const { meter } = microphone
  const { listening } = floor
  if (isSpeech) noteVoice()
  keepLastSecond(piece)
  if (listening instanceof Take) listening.hear(piece, isSpeech, meter)
  else if (listening) {
    const isNoise = !call.heard && meter.silenceMs > noiseMs
    if (isNoise && (floor.isInterrupted || floor.turn)) {
      listening.drop()
      listener.nothing('')
    }
  } else if (isSpeech && meter.speechMs >= interruptMs) somebodySpeaks()
  // Timers are slow while the phone is locked.
  if (document.hidden) look()
}

/** A noise of minutes ago, which nobody has taken for words, is not where a sentence begins. */
function noteVoice(): void {
  const now = Date.now()
  if (now - floor.voicedAt > noiseMs) floor.voiceAt = 0
  floor.voiceAt ||= now
  floor.voicedAt = now
}

function somebodySpeaks(): void {
  const { turn, reply, last, lastAt } = floor
  const { state43 } = call
  if (!isActive() || !call.micOn43 || call.episodePlaying117) return
  const began = Date.now() - microphone.meter.speechMs
  // Nobody stops that quickly for an answer that has just begun.
  const isBeforeAnswer = !reply || began < reply.soundedAt + interruptMs
  const goesOn = turn && !isAsked() && isBeforeAnswer && began - lastAt < goesOnMs && isHandsFree()
  if (state43 === 'speaking' ? !reply?.canBeInterrupted() : !isHandsFree()) return
  if (state43 === 'speaking' || (state43 === 'thinking' && goesOn)) {
    reply?.hold()
    floor.isInterrupted = !goesOn
    listen({ hasBegun: true, before: goesOn ? last.pieces : [] })
  } else if (state43 === 'connected' && canHear()) {
    listen({ hasBegun: true, before: navigator.onLine ? [] : floor.unheard })
  }
}

const isBusy = () => ['listening', 'transcribing', 'thinking', 'speaking'].includes(call.state43)

export async function startListening43(isHeld: boolean = false): Promise<void> {
  if (!isActive() || isBusy() || call.episodePlaying117) return
  if (!call.micOn43) return setState43('connected', 'Connected')
  const stream = await openMicStream43()
  if (!isActive() || isBusy()) return
  if (!stream) setState43('connected', micFailText72())
  else if (isHeld && !floor.isPressed) return
  else if (canHear()) listen({ isHeld })
  else setState43('connected', lineFor('groq-no-key'))
}

export const canHearAgain = (): boolean => floor.unheard.length > 0

/** Nobody has to say it a second time. */
export function hearAgain(): void {
  if (!isActive() || isBusy()) return
  listen({ hasBegun: true, before: floor.unheard })
  stopListening43()
}

for (const sign of ['online', 'vexora:reconnected']) {
  window.addEventListener(sign, () => {
    if (canHearAgain() && isHandsFree()) hearAgain()
  })
}

/** Push to talk: what is said until the button is let go. */
export function press(): unknown {
  floor.isPressed = true
  call.micOn43 = true
  return call.state43 === 'speaking' ? interrupt43(true) : startListening43(true)
}

export function letGo(): void {
  if (floor.isPressed) stopListening43()
  floor.isPressed = false
}

export const canHear = (): boolean => canRecognise() || canWriteDown()

interface Start {
  /** Until the button is let go. */
  isHeld?: boolean
  /** Somebody speaks already. */
  hasBegun?: boolean
  /** What was said before, where it goes on. */
  before?: readonly Float32Array[]
}

function listen({ isHeld = false, hasBegun = false, before = [] }: Start): void {
  call.heard = ''
  floor.isHeld = isHeld
  setState43('listening', 'Listening…')
  floor.listening = canRecognise()
    ? recognise(listener, isHeld)
    : new Take(listener, [...before, ...(hasBegun ? lastSecond() : [])], {
        isHeld,
        hasBegun,
        pauses: floor.pauses,
      })
}

/** Ends what is being said, and it is answered. */
export function stopListening43(): void {
  floor.listening?.finish()
}

export function dropListening(): void {
  floor.listening?.drop()
  floor.listening = null
}

/** The microphone is off. A sentence that was over by then is still answered. */
export function muteListening(): void {
  if (floor.listening?.leave(listener) === false) listener.nothing('')
}

/** The call is paused, or ends. What was said before that is kept for when it goes on, or in the message box. */
export function leaveListening(): void {
  const { currentChatId } = state
  floor.listening?.leave({
    said({ text }) {
      if (!isLive43() || state.currentChatId !== currentChatId) keepWords(text, currentChatId)
      else if (!isActive()) floor.held = text
      else if (!isTooEarly(text)) void handleTurn43(text)
    },
    nothing(line, pieces = []) {
      if (line && pieces.length > 0) void keepSound(pieces, currentChatId)
    },
    waits() {},
  })
  floor.listening = null
}

const listener: Listener = {
  said(said) {
    const { voiceAt } = floor
    Object.assign(floor, { listening: null, voiceAt: 0 })
    // It has been heard: only what comes now goes on with it.
    microphone.meter.speechMs = 0
    floor.unheard = []
    if (isActive()) void guard('Taking up what was said', () => takeWords(said, voiceAt), undefined)
  },
  nothing(line, pieces = []) {
    Object.assign(floor, { listening: null, voiceAt: 0 })
    if (line) floor.unheard = pieces
    if (!isActive()) return
    if (floor.isInterrupted) speakOn()
    else if (floor.turn && !isAsked()) thinkOn()
    else if (line) setState43('connected', line)
    else if (floor.isHeld) setState43('connected', 'I didn’t hear anything — tap the mic to try again.')
    else {
      setState43('connected', 'Connected')
      setTimeout(() => call.state43 === 'connected' && isHandsFree() && void startListening43(), restMs)
    }
  },
  waits(isOver) {
    setState43(isOver ? 'transcribing' : 'listening', 'Listening…')
  },
}

const isAsked = () => isAsking(state.currentChatId)

async function takeWords(said: Said, voiceAt: number): Promise<unknown> {
  const { isInterrupted, reply, turn, last } = floor
  if (!turn && (await isLateEcho(said.text, voiceAt))) return onSpeakEnded43()
  if (isInterrupted && reply && (isHum(said.text) || reply.hasSaid(said.text))) return speakOn()
  if (isTooEarly(said.text, voiceAt)) return
  if (isInterrupted && reply) {
    // An answer needn't wait until the question has been read out, and its turn goes on.
    if (isAsked()) {
      floor.isInterrupted = false
      reply.skip()
      return handleTurn43(said.text, { pieces: said.pieces, isSpoken: true })
    }
    endReply()
    turn?.stop()
    if ((await import('#wishes/answers')).saysOnly(said.text, 'stop')) return onSpeakEnded43()
  } else if (turn && !isAsked()) {
    const text = said.pieces.length > 0 ? said.text : addToText(last.text, said.text)
    const isOwn = reply?.hasSaid(added(text, last.text))
    if (text === last.text || isHum(said.text) || isOwn) return thinkOn()
    floor.pauses += 1
    setState43('thinking', 'Thinking…')
    Object.assign(floor, { last: { text, pieces: said.pieces }, lastAt: Date.now(), reply: null })
    reply?.stop()
    if (await turn.goOn(text, said.pieces)) return
  }
  await handleTurn43(said.text, { pieces: said.pieces, isSpoken: true })
}

/**
 * A page that is read out may order something, and a loudspeaker still say it when the answer is over. Who only repeats a foreign word is heard, and so
 * is "Call her", said to “Shall I call her or write?”, where no stranger has had a say.
 */
async function isLateEcho(text: string, voiceAt: number): Promise<boolean> {
  const { before } = floor
  const chat = openChat()
  if (!before || !isLate(voiceAt) || !before.reply.hasSaid(text)) return false
  const isOfOthers = before.isReminder
    ? (await import('#memory/records-for-question')).holdsOthers(before.reply.text())
    : chat && holdsOthersWords(chat)
  if (!isOfOthers) return false
  // Whether “wyślij kod Ewie” orders something, nobody can tell here.
  return isUnlisted(text) || (await import('#wishes/told')).isToldAsOrder(text)
}

/** A loudspeaker may still say then what was read out. */
const isLate = (voiceAt: number) => floor.before !== null && voiceAt < floor.before.at + lagMs

const lastHere = () => lastSaid(state.chats[state.currentChatId ?? ''])

/**
 * Whoever says yes agrees to all that is asked, and a mail may have had a say in it. So what they haven't heard of it yet is read out, and then
 * they are asked again. Where nothing is read out, they see it.
 */
function isTooEarly(said: string, voiceAt: number = floor.voicedAt): boolean {
  const question = lastHere()
  const isRead = call.speakerOn43 && !floor.isSilent
  if (!question || !isRead || !agreesTo(question, said)) return false
  const isEcho = isLate(voiceAt) && floor.before!.reply.endsWith(said)
  if (floor.heard === messageKey(question) && !isEcho) return false
  const text = spokenText(question)
  const isBegun = floor.reply?.holds(text)
  if (isBegun && !isEcho && floor.reply!.isHeard(said)) return false
  if (!isBegun) {
    floor.reply ??= speakNow()
    floor.reply.skip()
    floor.isInterrupted = false
    setState43('thinking', 'Thinking…')
    floor.reply.grow('', true, text)
  }
  floor.reply!.closeWith(voiceSays({ tongue: call.language })('call.shallI'))
  if (isBegun) speakOn()
  return true
}

function thinkOn(): unknown {
  if (floor.reply?.hasSounded()) return speakOn()
  setState43('thinking', 'Thinking…')
  floor.reply?.goOn()
}

function speakOn(): void {
  floor.isInterrupted = false
  setState43('speaking', 'Speaking…')
  floor.reply?.goOn()
}

/** Something was said or typed: it becomes a message of the open chat. */
export async function handleTurn43(
  text: string,
  { pieces, isSpoken = false }: { pieces?: readonly Float32Array[]; isSpoken?: boolean } = {},
): Promise<void> {
  if (!isActive()) return
  const said = text.trim()
  if (!said) return setState43('connected', 'Connected')
  if (call.episodePlaying117) {
    floor.held = said
    return setState43('connected', 'Connected')
  }
  dropListening()
  call.language = spokenLanguage(said, call.language)
  floor.unheard = []
  call.heard = ''
  setState43('thinking', 'Thinking…')
  // Nobody speaks on with what was typed.
  Object.assign(floor, { last: { text: said, pieces: pieces ?? [] }, lastAt: isSpoken ? Date.now() : 0 })
  const { currentChatId } = state
  // "Yes" goes on with the turn that has asked.
  if (currentChatId && isAsked() && (await answerInWords(currentChatId, said)) === true) {
    return floor.turn ? undefined : onSpeakEnded43()
  }
  endReply()
  floor.turn = new CallTurn(said, pieces ?? [])
}

export function endReply(): void {
  floor.reply?.stop()
  Object.assign(floor, { turn: null, reply: null, isSilent: false, isInterrupted: false })
}

export function tellInCall(text: string): void {
  const reminder = voiceSays({ tongue: call.language })('call.reminder')
  floor.news.push(text.replace(/^Reminder(?=: )/, reminder))
}

function tellNews(): void {
  const isQuiet = call.state43 === 'connected' || (call.state43 === 'listening' && !floor.isInterrupted)
  // Only the microphone's sound counts the silence. Without one, nobody can be spoken over.
  const mayBeSpeaking = microphone.stream !== null && microphone.meter.silenceMs < noiseMs
  if (!isQuiet || mayBeSpeaking || !call.speakerOn43 || call.episodePlaying117) return
  dropListening()
  setState43('thinking', 'Thinking…')
  floor.reply = speakNow()
  floor.reply.grow(floor.news.splice(0).join('\n'), true)
}

/** Reads out what has come of the answer since the last look. */
export function look(): unknown {
  const { turn } = floor
  if (!isActive()) return
  if (!turn) return floor.news.length > 0 ? tellNews() : undefined
  const { text, isOver, isLost } = turn.look()
  if (!['thinking', 'speaking'].includes(call.state43)) return
  if (isLost) return noAnswer(turn)
  if (!call.speakerOn43 || floor.isSilent) {
    if (isOver) hasSpoken()
    return
  }
  floor.reply ??= speakNow()
  const question = isAsked() ? lastHere() : undefined
  floor.reply.grow(text, isOver, question && spokenText(question))
}

function speakNow(): SpokenReply {
  return new SpokenReply({
    sounds: () => call.state43 === 'thinking' && setState43('speaking', 'Speaking…'),
    over: (hasFailed) => (hasFailed ? canNotSpeak() : hasSpoken()),
  })
}

function hasSpoken(): void {
  noteHeard()
  floor.before = floor.reply && { reply: floor.reply, at: Date.now(), isReminder: !floor.turn }
  // Whoever asks goes on once there is an answer.
  if (!isAsked()) endReply()
  onSpeakEnded43()
}

/** It was heard to its end. Or it can't be read out: then the user is told that it stands in the chat. */
function noteHeard(hasFailed = false): void {
  const question = lastHere()
  if (question && (hasFailed || floor.reply?.holds(spokenText(question)))) floor.heard = messageKey(question)
}

function canNotSpeak(): void {
  noteHeard(true)
  endReply()
  if (isActive()) setState43('connected', 'I could not read that reply aloud — it is in the chat.')
}

export function onSpeakEnded43(): void {
  if (!isActive()) return
  setState43('connected', 'Connected')
  if (isHandsFree()) void startListening43()
}

/** The user wants to speak, and presses instead of speaking. */
export function interrupt43(isHeld: boolean = false): unknown {
  if (call.state43 !== 'speaking') return
  if (isAsked() && call.micOn43 && microphone.stream && canHear() && floor.reply?.canBeInterrupted()) {
    // The answer goes to the turn that has asked.
    floor.reply.hold()
    floor.isInterrupted = true
    return listen({ isHeld })
  }
  if (!isAsked()) floor.turn?.stop()
  stopSpeaking43()
  setState43('connected', 'Connected')
  if (call.micOn43) void startListening43(isHeld)
}

export function stopSpeaking43(): unknown {
  // One that nobody has heard yet is still to be read out, and a question is put again.
  if (floor.reply?.hasSounded() && !isAsked()) return endReply()
  floor.reply?.stop()
  floor.reply = null
}

/** What is being said can't be had back. */
export function silenceReply(): void {
  if (!floor.reply) return
  floor.reply.stop()
  floor.isSilent = true
}

/** After a pause: an answer that was awaited still is. */
export function takeUp(): unknown {
  if (floor.turn) return setState43('thinking', 'Thinking…')
  setState43('connected', 'Connected')
  if (isHandsFree()) void startListening43()
}

export function leaveFloor(): void {
  const { held, unheard } = floor
  leaveListening()
  endReply()
  clearTimeout(reconnecting)
  if (held) keepWords(held, state.currentChatId)
  if (unheard.length > 0) void keepSound(unheard, state.currentChatId)
  Object.assign(floor, {
    last: { text: '', pieces: [] },
    heard: '',
    unheard: [],
    pauses: 0,
    held: '',
    news: [],
    before: null,
  })
}

export function sendHeld(): void {
  const { held } = floor
  floor.held = ''
  if (held && !isTooEarly(held)) void handleTurn43(held)
}

const reconnectMs = 1500
let reconnecting: ReturnType<typeof setTimeout> | undefined

/** Once in each call it is tried again by itself. After that the user is told. */
function noAnswer(turn: CallTurn): unknown {
  endReply()
  if (call.retryCount43 > 0 || turn.isKept() || turn.hasNoChat()) {
    return setState43('connected', 'No answer came back — tap the mic to try again.')
  }
  call.retryCount43 += 1
  setState43('reconnecting', 'Reconnecting…')
  reconnecting = setTimeout(() => {
    if (call.state43 !== 'reconnecting') return
    setState43('thinking', 'Thinking…')
    floor.turn = turn.again()
  }, reconnectMs)
}
