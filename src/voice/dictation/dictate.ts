import { DEVICE_HEARING } from '#core/config'
import { newId } from '#core/ids'
import { repaint } from '#core/shows'
import { state } from '#core/state'
import { runsElsewhere } from '#core/tabs'
import { isOfTemporary } from '#core/temporary'
import { notify20 } from '#kit/notices'
import { pause } from '#relay/deadline'
import { Breaths } from '#voice/dictation/breaths'
import { dictateByBrowser, isWithoutEars } from '#voice/dictation/by-browser'
import { dropPieces, keepPiece, keptPieces, type SpokenPiece } from '#voice/dictation/kept'
import { showLevel } from '#voice/dictation/line'
import { dictation } from '#voice/dictation/now'
import { handOver, hold, writeDown } from '#voice/dictation/write-down'
import { pauseReadAloud } from '#voice/read-aloud/read-aloud'
import { record, watchLevel } from '#voice/sound'

/** In milliseconds, for which two recordings run side by side where one piece ends: over a breath, and over words. */
const overlaps = { breath: 200, long: 2000 }

let isOpening = false

/** What the user says is written into the composer while the user speaks. Nothing is sent by itself. */
export async function toggleDictation105(): Promise<void> {
  if (dictation.stop) return dictation.stop()
  // It is just beginning, or ending.
  if (isOpening || dictation.since > 0) return
  isOpening = true
  const isMute = await isWithoutMicrophone()
  isOpening = false
  if (isMute) return void notify20('fail', 'No microphone was found on this device — plug one in, or type it instead.')
  pauseReadAloud()
  if (isWithoutEars() && !DEVICE_HEARING) return dictateByBrowser()
  if (!navigator.mediaDevices?.getUserMedia || typeof MediaRecorder === 'undefined') {
    const why = isSecureContext
      ? 'Voice input is unavailable in this browser — type it instead.'
      : 'Browsers give the microphone only to addresses with https, and to localhost. Open Vexora there, or type it instead.'
    return void notify20('fail', why)
  }
  isOpening = true
  let stream: MediaStream | undefined
  try {
    stream = await navigator.mediaDevices.getUserMedia({ audio: true })
    begin(stream)
  } catch {
    release(stream)
    notify20('fail', 'The microphone is unavailable just now — type it instead.')
  } finally {
    isOpening = false
  }
}

/** Some browsers would listen to nothing, without a word. Where devices can't be counted, trying tells. */
async function isWithoutMicrophone(): Promise<boolean> {
  const devices = await navigator.mediaDevices?.enumerateDevices?.().catch(() => undefined)
  return devices !== undefined && !devices.some(({ kind }) => kind === 'audioinput')
}

function release(stream?: MediaStream): void {
  for (const track of stream?.getTracks() ?? []) track.stop()
}

function begin(stream: MediaStream): void {
  const id = newId('dict105-')
  hold(id)
  const stopping = new AbortController()
  const breaths = new Breaths()
  let piece = recordPiece(stream, id, false)
  let ends = Promise.resolve()
  const end = (overlap: number) => {
    const [former, isEmpty] = [piece, breaths.heardNothing()]
    const over = ends.then(() => pause(overlap, stopping.signal)).catch(() => undefined)
    ends = over.then(() => former.end(isEmpty))
  }
  const unwatch = watchLevel(stream, (level, ms) => {
    showLevel(level)
    const why = breaths.hear(level, ms)
    // Words belong to the chat in which they were begun.
    if (breaths.heardNothing()) Object.assign(piece.said, placeOf(state.currentChatId))
    if (!why) return
    end(overlaps[why])
    breaths.next()
    piece = recordPiece(stream, id, why === 'long')
  })
  dictation.since = Date.now()
  dictation.stop = async () => {
    dictation.stop = null
    unwatch()
    stopping.abort()
    end(0)
    await ends
    release(stream)
    dictation.since = 0
    void writeDown()
  }
  // The user may take the permission back, or pull the plug.
  for (const track of stream.getTracks()) track.addEventListener('ended', () => void dictation.stop?.())
  repaint()
}

/** A chat that is gone by now may have been a temporary one. */
function placeOf(chatId: string | null): Pick<SpokenPiece, 'chatId' | 'isTemporary'> {
  return { chatId, isTemporary: chatId !== null && isOfTemporary(chatId) }
}

interface PieceRecording {
  said: SpokenPiece
  end(isEmpty: boolean): Promise<void>
}

/** A recording of its own: out of a longer one nobody could read a part. */
function recordPiece(stream: MediaStream, of: string, overlaps: boolean): PieceRecording {
  const piece: SpokenPiece = {
    ...{ id: newId('said'), of, ...placeOf(state.currentChatId), at: Date.now() },
    ...{ until: Date.now(), sound: new Blob(), overlaps },
  }
  const keep = (sound: Blob) => {
    Object.assign(piece, { sound, until: Date.now() })
    if (!piece.isTemporary) void keepPiece({ ...piece })
  }
  const recording = record(stream, { grows: keep })
  return {
    said: piece,
    async end(isEmpty) {
      keep(await recording.stop())
      if (isEmpty || piece.sound.size === 0) void dropPieces([piece])
      else handOver(piece)
    },
  }
}

/** Writes down what was said elsewhere, as in a call that has ended. */
export function takeOver(sound: Blob, chatId: string | null): void {
  const piece: SpokenPiece = {
    ...{ id: newId('said'), of: newId('dict105-'), ...placeOf(chatId), at: Date.now() },
    ...{ until: Date.now(), sound, overlaps: false },
  }
  hold(piece.of)
  if (!piece.isTemporary) void keepPiece(piece)
  handOver(piece)
}

/** Goes on with what was said before the page ended, unless it was said in another tab that is still there. */
export async function takeUpKept(): Promise<void> {
  const pieces = (await keptPieces()).filter(({ id }) => !dictation.waiting.some((one) => one.id === id))
  for (const of of new Set(pieces.map((piece) => piece.of))) {
    if (await runsElsewhere(of, takeUpKept)) continue
    hold(of)
    for (const piece of pieces) if (piece.of === of) handOver(piece)
  }
}
