/*
 * Draws the settings for the reading voice and for transcription, and handles what is pressed or
 * changed there. `draw` reads the saved `state` together with two module variables, the running
 * preview and the result of a description; the handlers change these and ask for a repaint.
 * Choosing a voice, by its row or by describing it, saves it and lets it introduce itself. At most
 * one preview is tracked at a time, and `closed` stops it and clears what the screen remembered.
 */
import { repaint } from '#core/shows'
import { put, state } from '#core/state'
import { save } from '#core/storage'
import { html, type Markup } from '#kit/markup'
import { notify20 } from '#kit/notices'
import { choiceRow, type Options, pickRow, rowWithButton, settingGroup, switchRow } from '#kit/setting-rows'
import { lineForm, takeLine } from '#memory/record-list'
import { enginesFor, hasSpeechServer } from '#voice/read-aloud/engines'
import { ttsStop20 } from '#voice/read-aloud/reading'
import { fields } from '#voice/saved'
import { matchVoiceByDescription117 } from '#voice/speech/describe'
import { PREVIEW_LANGS117, previewDisclosure117, SUPPORTED_LANGS117 } from '#voice/speech/languages'
import { type Engine, openPlayer, type Speaking, speakPiece } from '#voice/speech/speak'
import { isListener } from '#voice/transcribe/call'
import { CHUNK_LENGTHS117 } from '#voice/transcribe/chunks'
import { drawEars, earsControls, leaveEars, lookForEars } from '#voice/transcribe/server-form'
import { VOICE_LIBRARY76, type VoicePreset, voicePreset76 } from '#voice/voices'

/** What has come of describing one. */
let result = ''

const note =
  'The ticked voice is the one Vexora uses to read replies aloud. Vexo is the voice built into Vexora now — the other eight are further voices to choose from.'

/** The voice that introduces itself just now. */
let playing: { id: string; speaking: Speaking } | null = null

export function draw(): Markup {
  const voices = VOICE_LIBRARY76.map(({ id, name, tag, desc, intro }) => {
    // The comparison is with the preset that the saved id resolves to, not with the id itself, so
    // the tick follows the voice that is really used.
    const isChosen = id === voicePreset76(state.voice76).id
    const row = pickRow({
      title: tag ? `${name} · ${tag}` : name,
      about: playing?.id === id ? `“${intro}”` : desc,
      press: 'choose',
      id,
      isChosen,
    })
    const isPlaying = playing?.id === id
    const button = isPlaying ? { label: 'Stop', about: name } : { label: 'Listen', about: `to ${name}` }
    return rowWithButton(row, { ...button, press: 'hear', id })
  })
  return html`
    ${drawEars('first')}
    ${lineForm({ submit: 'describe', id: '', label: 'Describe a voice, as in “warm”', button: 'Find' })}
    ${result && html`<p class="setting-note" role="status">${result}</p>`}
    ${settingGroup('Voices', voices, note)}
    ${drawEars('among others')}
    ${settingGroup('Calls & transcription', drawCallsSettings(), previewDisclosure117(state.speechLanguage117))}
  `
}

const languages: Options = [
  ['', 'Auto — detect from the audio'],
  ...SUPPORTED_LANGS117.map(({ code, name }) => [code, `${name} (${code})`] as const),
  ...PREVIEW_LANGS117.map(({ code, name }) => [code, `${name} (${code}) — still being refined`] as const),
]
/**
 * Option values are text, so 30 seconds becomes '30' here and `changes.chunk` turns it back into a
 * number.
 */
const chunks: Options = CHUNK_LENGTHS117.map((seconds) => [String(seconds), `${seconds} seconds`])
const routes: Options = [
  ['auto', 'Auto — local first, then the relay'],
  ['local', 'Local only'],
  ['groq', 'Groq only'],
  ['gemini', 'Gemini only'],
]

function drawCallsSettings(): Markup[] {
  const { speechLanguage117, transcribeChunk117, transcribeRoute117, speakDeliveries117 } = state
  // The saved route stays in the list even while nobody serves it; without that the row would have
  // no option for its chosen value.
  const offered = routes.filter(([route]) => route === transcribeRoute117 || isListener(route))
  return [
    choiceRow({ title: 'Speech language', name: 'language', chosen: speechLanguage117, options: languages }),
    choiceRow({ title: 'Transcription chunk', name: 'chunk', chosen: String(transcribeChunk117), options: chunks }),
    choiceRow({ title: 'Transcription route', name: 'route', chosen: transcribeRoute117, options: offered }),
    switchRow({
      title: 'Read deliveries aloud',
      about: 'When on, due reminders and finished builds are also spoken after the text posts.',
      name: 'deliveries',
      on: speakDeliveries117,
    }),
  ]
}

/**
 * The speech server's handlers are spread first, so one of the same name further down would
 * replace them.
 */
export const presses = {
  ...earsControls.presses,
  choose,
  describe(_: string, form: HTMLElement): void {
    // A match is also chosen, saved and played within this call. That repaints before `result` is
    // set, so the repaint below is needed to show the new words.
    const found = describeVoiceArgs117(takeLine(form))
    result = found.ok ? `Closest match: ${found.preset.name} — ${found.preset.desc}` : found.error
    repaint()
  },
  hear(id: string): void {
    // Stop takes the same path as leaving the screen, so it clears the description's result as
    // well.
    if (playing?.id === id) closed()
    else previewVoice76(id)
  },
}

export const changes = {
  ...earsControls.changes,
  language: (value: string) => keep('speechLanguage117', value),
  chunk: (value: string) => keep('transcribeChunk117', Number(value)),
  route: (value: string) => keep('transcribeRoute117', value),
  deliveries: (value: string) => keep('speakDeliveries117', value === 'on'),
}

/** Only what the field can hold is taken. */
function keep(name: keyof typeof fields, value: unknown): void {
  // `undefined` means that the field refuses the value, and the state then keeps its former one.
  // The handlers can therefore pass on whatever the form gives them, and the check stays in one
  // place.
  const read = fields[name].read(value)
  if (read !== undefined) put(state, name, read)
  save()
}

export const opened = lookForEars

/**
 * The preview is stopped before `playing` is cleared, because that variable holds the only handle
 * to it here.
 */
export function closed(): void {
  playing?.speaking.stop()
  playing = null
  result = ''
  leaveEars()
  repaint()
}

/**
 * The choice is saved before the voice is tried, so it stands even if the introduction can't be
 * played.
 */
function choose(id: string): void {
  state.voice76 = id
  save()
  previewVoice76(id)
}

/** Chooses the voice that sounds most like some words. */
export function describeVoiceArgs117(text: string): { ok: true; preset: VoicePreset } | { ok: false; error: string } {
  if (!text.trim()) return { ok: false, error: 'Describe the voice first — warm, strong, soft, dramatic.' }
  const preset = matchVoiceByDescription117(text, VOICE_LIBRARY76)
  if (!preset) {
    const error = 'Nothing in the library sounds like that — try different words, like warm, strong, soft or dramatic.'
    return { ok: false, error }
  }
  // A match has lasting effects: it becomes the saved voice and starts to speak. Both failures
  // above return before this and change nothing.
  choose(preset.id)
  return { ok: true, preset }
}

/** The voice introduces itself as it will read: by whoever would speak then. */
function previewVoice76(id: string): void {
  // Both an earlier preview and any reply being read aloud are stopped first, so that two voices
  // don't talk over each other.
  playing?.speaking.stop()
  ttsStop20()
  openPlayer()
  // The engines are those for English, as the introduction is spoken with the language 'en'
  // whatever speech language is set.
  introduce(id, enginesFor('en'))
  repaint()
}

/**
 * Tries the engines in their order, calling itself with the rest after a failure. With two
 * engines, a failure of the first starts the second without a word to the user, and only a failure
 * of the second shows the notice. The list must hold at least one engine.
 */
function introduce(id: string, [engine, ...others]: Engine[]): void {
  const { intro, name } = voicePreset76(id)
  // The voice that comes along has said it before, so it is heard at once, and without a connection.
  const clip = hasSpeechServer() ? undefined : `/assets/voice-${id}.mp3`
  const speaking = speakPiece(
    engine!,
    { text: intro, preset: id, language: 'en', clip, idBegins: 'voice-preview76-' },
    {
      ended(failure) {
        // The early return leaves `playing` alone, because the inner call has already pointed it
        // at the next engine's speech.
        if (failure && others.length > 0) return introduce(id, others)
        playing = null
        // This also runs after a normal end, so that the Stop button becomes Listen again.
        repaint()
        if (failure) notify20('fail', `Could not play ${name} — tap again to try.`)
      },
    },
  )
  // Each attempt replaces the handle, so Stop reaches the engine that speaks now. This relies on
  // `ended` coming only after `speakPiece` has returned; otherwise a finished preview would be
  // stored as running.
  playing = { id, speaking }
}
