/*
 * Reads a message aloud piece by piece, through pauses, seeks and engines that fail. A message is
 * cut into chunks and becomes the one reading in the shared reader; speakNext gives the rest of
 * the current chunk to the first engine left. That engine's reports drive the rest: an end moves
 * on to the next chunk, a failure passes the remainder to the next engine, and behind the last
 * chunk the reading is stopped. The place is kept as the chunk's index and an offset in it, while
 * the fields in unheard describe only the piece now sounding.
 */
import { spokenText } from '#chats/messages/answer-text'
import { readDeviceText } from '#core/device-store'
import type { Message } from '#core/records'
import { state } from '#core/state'
import { notify20 } from '#kit/notices'
import { spokenLanguage } from '#rules/language/spoken'
import { ttsChunkSlices } from '#rules/media/voice-text'
import { ttsBridge20, ttsChunkEstimate20, ttsPageSession20 } from '#voice/read-aloud/device-voices'
import { enginesFor, languageSupported105 } from '#voice/read-aloud/engines'
import { ttsPlayerSetButton20, ttsShowPlayer20, ttsUpdatePlayer20 } from '#voice/read-aloud/player'
import { noteBoundary, ttsPausePosition20, ttsProgress20, ttsSplitLongChunk20 } from '#voice/read-aloud/position'
import { type Chunk, markButton, type Reading, reader, ttsStop20 } from '#voice/read-aloud/reading'
import { prepareSpokenText105, proseOf, splitDialogue105, voiceForSpeaker105 } from '#voice/read-aloud/text'
import { ttsServer20 } from '#voice/speech/clip'
import { openPlayer, type Speaking, type SpeechFailure, speakPiece } from '#voice/speech/speak'
import { serverVoiceFor76 } from '#voice/voices'

/** Reads a message aloud; pressed again, it pauses and goes on. */
export function ttsToggle20(msg: Message, btn: HTMLElement): unknown {
  const { current } = reader
  if (current && current.msg.id20 === msg.id20) {
    // The row may have been made anew since.
    current.btn = btn
    return ttsPlayerToggle20()
  }
  return readAloud(msg, btn)
}

/** From its beginning, by the voice that the user has chosen or by another one. False where it has no words. */
export function readAloud(msg: Message, btn: HTMLElement, voice: string = state.voice76): boolean {
  // Comes before the check for words, so a message without any still ends the reading before it.
  ttsStop20()
  const { chunks, speakers105 } = chunksOf(spokenText(msg))
  if (chunks.length === 0) {
    notify20('fail', 'There is no readable text in this message.')
    return false
  }
  openPlayer()
  // The engines are chosen once, by the language of the first chunk, and serve the later chunks
  // too, whatever their language.
  const reading: Reading = {
    msg,
    btn,
    chunks,
    i: 0,
    speakers105,
    voice,
    engines: enginesFor(chunks[0]!.language),
    speaking: null,
    paused: false,
    chunkOffset: 0,
    ...unheard,
    progressHighWater: 0,
  }
  reader.current = reading
  markButton(reading, true)
  ttsShowPlayer20({ toggle: ttsPlayerToggle20, seek: ttsSeek20 })
  speakNext(reading)
  return true
}

/**
 * Laid over a reading whenever its piece changes. A boundary of -1 means that the engine has
 * reported no place, so time decides; a start of 0 means that nothing has sounded, so no time
 * counts.
 */
const unheard = {
  chunkPieceText: '',
  chunkPieceLen: 0,
  chunkBoundaryChars: -1,
  chunkFraction: 0,
  chunkStartedAt: 0,
  chunkEstimate: 0,
}

/** What is said in one go, the first sentence by itself, so that it is soon heard. */
export function chunksOf(content: string): Pick<Reading, 'chunks' | 'speakers105'> {
  const { spoken } = prepareSpokenText105(content)
  // The language stored on the device, or else the browser's, is what the detection is given to
  // fall back on.
  const usual = spokenLanguage(spoken, readDeviceText('vexora-voice-lang20') ?? navigator.language)
  const parts = splitDialogue105(spoken)
  // A dialogue needs a name that returns: in Ann, Ben, Ann the last stands at 2 but is first found
  // at 0. Otherwise the text stays in one part without speakers.
  const names = parts.flatMap(({ speaker }) => speaker ?? [])
  // "Monday: rain" is no dialogue, and keeps its Monday.
  const isDialogue = names.some((name, place) => names.indexOf(name) !== place)
  const chunks = (isDialogue ? parts : [{ speaker: null, text: spoken }]).flatMap(({ speaker, text }) =>
    ttsChunkSlices(proseOf(text))
      .flatMap(ttsSplitLongChunk20)
      .map((slice): Chunk => ({ text: slice, speaker, language: spokenLanguage(slice, usual) })),
  )
  return { chunks, speakers105: isDialogue ? Array.from(new Set(names)) : [] }
}

/** Speaks from where the reading stands to its end. */
function speakNext(reading: Reading): unknown {
  const chunk = reading.chunks[reading.i]
  if (!chunk) return finish()
  const text = chunk.text.slice(reading.chunkOffset).trimStart()
  const [engine] = reading.engines
  if (!text) return goOn(reading)
  if (!engine) return fail({ why: 'missing', detail: '' })
  const { language } = chunk
  const preset = presetOf(reading, chunk)
  // Has to precede speakPiece, whose reports are measured against these fields. The start stays 0
  // until the engine reports it, so waiting for a clip doesn't count as heard.
  Object.assign(reading, unheard, {
    chunkPieceText: text,
    chunkPieceLen: text.length,
    chunkEstimate: ttsChunkEstimate20(text),
  })
  const speaking: Speaking = speakPiece(
    engine,
    { text, preset, language, idBegins: `${ttsPageSession20}-c${reading.i}-` },
    {
      started() {
        reading.chunkStartedAt = Date.now()
        watchProgress(reading)
        if (engine === 'clip') fetchAhead(reading)
      },
      reached: (characters) => noteBoundary(reading, characters),
      ended: (failure) => (failure ? tryNext(reading, failure) : goOn(reading)),
    },
  )
  reading.speaking = speaking
  return speaking
}

function presetOf({ speakers105, voice }: Reading, { speaker }: Chunk): string {
  return voiceForSpeaker105(speaker, speakers105, voice)
}

/** So that there is no gap between two pieces. */
function fetchAhead(reading: Reading): void {
  const next = reading.chunks[reading.i + 1]
  if (next) void ttsServer20(next.text, serverVoiceFor76(presetOf(reading, next)), next.language)
}

const tickMs = 150

function watchProgress(reading: Reading): void {
  // Each piece reports its own start, and without this every one would leave another timer
  // running.
  clearInterval(reader.tick)
  reader.tick = setInterval(() => {
    if (!reading.paused) ttsUpdatePlayer20(ttsProgress20(reading))
  }, tickMs)
}

function goOn(reading: Reading): void {
  // The index may now lie behind the last chunk; progress is then 1, and speakNext finishes the
  // reading.
  Object.assign(reading, unheard, { i: reading.i + 1, chunkOffset: 0 })
  ttsUpdatePlayer20(ttsProgress20(reading))
  speakNext(reading)
}

function finish(): void {
  ttsUpdatePlayer20(1)
  ttsStop20()
}

/** The next engine says the rest of the piece, and all that follows. */
function tryNext(reading: Reading, failure: SpeechFailure): void {
  // What was heard counts from where the piece began, the offset from where the chunk began, so
  // they add up: a piece begun at 40 that fails after 12 characters goes on at 52.
  reading.chunkOffset += ttsPausePosition20(reading)
  // An engine that failed is gone for the rest of this reading, also after a seek.
  const [, ...others] = reading.engines
  reading.engines = others
  if (others.length === 0) fail(failure, reading.chunks[reading.i])
  // It begins when the user goes on.
  else if (reading.paused) reading.speaking = null
  else speakNext(reading)
}

function fail({ why, detail }: SpeechFailure, chunk?: Chunk): void {
  ttsStop20()
  const silent = 'Read aloud did not start — the voice engine did not respond. Try again.'
  const sentences: Readonly<Record<SpeechFailure['why'], string>> = {
    missing: 'Speech synthesis is unavailable in this browser/WebView.',
    'no-clip': silent,
    silent,
    refused: `Could not start speech: ${detail}`,
    failed: ttsBridge20() ? `Speech failed: ${detail || 'unknown'}. Check Android TTS settings.` : silent,
  }
  // A language that none of the device's listed voices speaks is named instead of the engine's own
  // failure.
  const isStrange = chunk && !languageSupported105(chunk.language)
  notify20('fail', isStrange ? 'That message is in a language the voice cannot speak yet.' : sentences[why])
}

function pauseReading(reading: Reading): void {
  // Set before the engine is touched, because tryNext looks at it to decide whether the next
  // engine may begin.
  reading.paused = true
  markButton(reading, false)
  ttsPlayerSetButton20(false)
  // An engine that can pause keeps its piece and resumes it later. Any other is stopped, and the
  // offset moves to the start of the word that was sounding.
  if (reading.speaking?.pause()) return
  reading.speaking?.stop()
  reading.speaking = null
  reading.chunkOffset += ttsPausePosition20(reading)
}

/** Of a piece's last letters nobody wants to hear only the end. */
const tooShort = 2

function resumeReading(reading: Reading): unknown {
  reading.paused = false
  markButton(reading, true)
  ttsPlayerSetButton20(true)
  // Without a kept piece, after a stop or a failure during the pause, the rest of the chunk is
  // spoken as a new piece.
  if (reading.speaking) return reading.speaking.resume()
  const { chunks, i, chunkOffset } = reading
  // In a chunk of 100 characters, an offset of 98 or more goes on with the next chunk.
  return (chunkOffset >= (chunks[i]?.text.length ?? 0) - tooShort ? goOn : speakNext)(reading)
}

export function ttsPlayerToggle20(): void {
  const { current } = reader
  if (current) (current.paused ? resumeReading : pauseReading)(current)
}

/** Somebody wants to be heard, and not what is being read. */
export function pauseReadAloud(): void {
  const { current } = reader
  // The check keeps a second call from doing harm to the place, which pausing again would move on.
  if (current && !current.paused) pauseReading(current)
}

/** Goes on at the start of the part that lies there, from 0 to 1. */
export function ttsSeek20(place: number): void {
  const { current } = reader
  if (!current) return
  const { length } = current.chunks
  // Of 4 chunks, 0.6 gives 2, the third one; 1 gives 4, behind the last, and so ends the reading.
  const target = Math.floor(place * length)
  current.speaking?.stop()
  // The high-water mark is set to the target too, or the bar would stay at the farthest place
  // reached after a seek backwards. Seeking also ends a pause.
  Object.assign(current, unheard, { i: target, chunkOffset: 0, paused: false, progressHighWater: target / length })
  markButton(current, true)
  ttsPlayerSetButton20(true)
  ttsUpdatePlayer20(target / length)
  speakNext(current)
}
