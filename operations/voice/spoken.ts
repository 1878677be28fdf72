/*
 * Prepares what a voice says: presets, a code snippet, a handoff notice, and requests to render,
 * stream or shape speech. Input is first read into fields, then incomplete input is refused or
 * left out, and what remains is answered directly or given to an adapter through a row. Saving and
 * shuffling read presets the same way but differ in which ones they accept. The module holds no
 * state of its own, so a preset that was shuffled is not remembered.
 */
import type { Adapters } from '#operations/kit/adapters'
import { type Given, numberFrom } from '#operations/kit/read'
import {
  type Answer,
  all,
  asGiven,
  filled,
  type Input,
  id,
  invalid,
  isTrue,
  made,
  missing,
  number,
  ready,
  row,
  scrub,
  text,
  trimmedTo,
  upTo,
  whole,
} from '#operations/voice/frame'
import { recordOf } from '#rules/record'
import { prepareSpokenText117 } from '#voice/speech/text'

/**
 * Text of nothing but blanks becomes an empty string here, so the rows that require text can
 * refuse it.
 */
const toSay = (value: unknown): string => whole(value).trim()

/** A voice, what it says, and how. */
interface Preset {
  id: string
  name: string
  /**
   * No length is set for the script when it is read, unlike the name with 120 characters and the
   * instructions with 1200.
   */
  script: string
  instructions: string
  voiceId: string
}

/**
 * What can't be read doesn't fail here but leaves an empty field. The two callers then filter by
 * the fields they need, and neither of them asks for a name.
 */
const presetFrom = (preset: Input): Preset => ({
  id: id(preset.id),
  name: text(preset.name, 120),
  script: whole(preset.script),
  instructions: text(preset.instructions, 1200),
  voiceId: id(preset.voiceId),
})

const savePresets = row({
  adapter: 'saveTtsPresetTriples',
  reads: { presets: asGiven, rejectedCount: asGiven },
  fixed: { tripleShapeRequired: true },
  absent: 'The store of voice presets is not available.',
})

async function manageTtsPresetTriplesR11(
  given?: Given<'presets' | 'mode'>,
  adapters?: Adapters | null,
): Promise<Answer> {
  const input = recordOf(given)
  const told = all(input.presets)
  const presets = told
    .map(presetFrom)
    .filter((preset) => preset.id && preset.voiceId && preset.script.trim() && preset.instructions.trim())
  // Counts what the filter dropped: of three presets, one of them without a script, two are kept
  // and rejectedCount is 1.
  const rejectedCount = told.length - presets.length
  // Any mode other than 'validate', also none at all, goes on to the store. The count travels with
  // the presets, so the adapter learns of the rejected ones too.
  return input.mode === 'validate'
    ? ready('preset-triples-validated', { presets, rejectedCount })
    : savePresets({ presets, rejectedCount }, adapters)
}

function shuffleTtsPresetVoiceR11(input?: Given<'presets'>) {
  const presets = all(recordOf(input).presets)
    .map(presetFrom)
    .filter((preset) => preset.id && preset.voiceId)
  // Math.random stays below 1, so the index stays below the length: with three presets, 0.99 gives
  // 2. With no presets the index is 0 and picked is undefined, which the next line turns into an
  // answer. A picked preset may lack a script or instructions, since the filter asks for the two
  // IDs only.
  const picked = presets[Math.floor(Math.random() * presets.length)]
  if (!picked) return missing('presets of your own')
  const { id: presetId, voiceId, script, instructions } = picked
  return ready('preset-shuffled', { presetId, voiceId, script, instructions })
}

/** Says it in a call, which finds out the language by itself. */
function buildTtsCallCodeSnippetR11(given?: Given<'text' | 'voiceId' | 'language'>) {
  const input = recordOf(given)
  const [said, voice, language] = [text(input.text), id(input.voiceId), text(input.language, 20)]
  if (!said || !voice || !language) {
    return invalid('tts-snippet-fields-required', 'Text, voice ID and language are required.')
  }
  // The text is scrubbed before it is quoted, so the redaction sees it as it was written.
  // JSON.stringify then escapes quotes and line breaks, which would otherwise end the string
  // literal early. The language is required above but takes no part in these steps.
  const steps = ['open()', `setVoice(${JSON.stringify(voice)})`, `speak(${JSON.stringify(scrub(said))})`]
  const code = steps.map((step) => `await __vexoraVoice43.${step};`).join(' ')
  return made('code-snippet', { code, includesCredentials: false, usesPublicModule: true })
}

function buildVoiceHandoffNoticeR11(given?: Given<'fromAgent' | 'toAgent' | 'at'>) {
  const input = recordOf(given)
  const [from, to] = [text(input.fromAgent, 100), text(input.toAgent, 100)]
  if (!from || !to) return invalid('handoff-labels-required', 'Both sides of the agent handoff must be identified.')
  // A time that can't be read gives null, and 0 counts as no time as well; both are replaced by
  // the current clock.
  const at = number(input.at, 0, Number.MAX_SAFE_INTEGER) || Date.now()
  return ready('transcript-notice', { type: 'voice_agent_handoff', text: `Voice agent handoff: ${from} → ${to}`, at })
}

/**
 * The connection is not among these needs, because the function below checks it first. Calling
 * this row directly would skip that check.
 */
const streamLowLatency = row({
  adapter: 'streamLowLatencyVoiceReply',
  reads: { sessionId: id, text: toSay },
  needs: [filled(['text'], 'spoken-text-required', 'Text is required for the voice reply.')],
  fixed: { firstAudioChunkRequired: true, stitchedFallback: false },
  absent: 'The live voice of the session is not available.',
})

async function streamLowLatencyVoiceReplyR11(
  given?: Given<'sessionId' | 'text' | 'transportConnected'>,
  adapters?: Adapters | null,
): Promise<Answer> {
  // When there is no input at all, the connection isn't judged here and the row answers by its own
  // needs.
  return given && recordOf(given).transportConnected !== true
    ? invalid('live-session-required', 'A connected live voice session is required.')
    : streamLowLatency(given, adapters)
}

/**
 * A line without a readable speaker or without text is left out, and the others keep their order.
 * The dialogue row refuses when none is left.
 */
const linesFrom = (value: unknown) =>
  all(value)
    .map((line) => ({ speakerId: id(line.speakerId), text: whole(line.text) }))
    .filter((line) => line.speakerId && line.text)

/**
 * A value out of range becomes null and is not moved to the nearest bound: a rate of 3 gives null,
 * not 2. As the least valid pace is 0.5, no valid one is falsy, so the prosody row can look for a
 * given setting with Boolean.
 */
const pace = (value: unknown) => number(value, 0.5, 2)

/**
 * A need that is written as a function gets the fields that were read first and the raw input
 * second. The check of a finished recording uses the second, to see the size of the Blob as it was
 * handed over.
 */
export const spoken = {
  manageTtsPresetTriplesR11,
  shuffleTtsPresetVoiceR11,
  buildTtsCallCodeSnippetR11,
  buildVoiceHandoffNoticeR11,
  streamLowLatencyVoiceReplyR11,

  prepareInstructionalTtsRenderR11: row({
    adapter: 'renderTtsWithInstructions',
    reads: { text: toSay, instructions: trimmedTo(1200), voiceId: id, language: upTo(20) },
    needs: [
      filled(
        ['text', 'instructions'],
        'tts-text-and-instructions-required',
        'Text and style instructions are required for every render.',
      ),
    ],
    // The spread comes first, so that the prepared text replaces the one that was read. The other
    // order would send the unprepared text.
    payload: (fields) => ({ ...fields, text: prepareSpokenText117(fields.text, fields.language) }),
    fixed: { instructionsPerRender: true },
    absent: 'The rendering of speech is not available.',
  }),

  prepareRenderedVoiceNoteDownloadR11: row({
    adapter: 'downloadRenderedVoiceNote',
    reads: {
      audioBlob: asGiven,
      // The default takes the place of an empty or absent value before the read, not of a value
      // that the read then empties.
      mimeType: (value) => text(value || 'audio/wav', 100),
      fileName: (value) => text(value || 'voice-note.wav', 160),
    },
    needs: [
      [
        (_, { audioBlob }) => numberFrom((audioBlob as Blob | undefined)?.size) > 0,
        'rendered-audio-required',
        'A completed audio render is required.',
      ],
    ],
    fixed: { persistInApp: false },
    absent: 'The download of voice notes is not available.',
  }),

  streamVoiceReplyPartsR11: row({
    adapter: 'streamVoiceReplyParts',
    reads: { sessionId: id, sequence: (value) => numberFrom(value) || 0 },
    needs: [
      filled(['sessionId'], 'live-session-required', 'A connected realtime session is required.'),
      isTrue(['transportConnected'], 'live-session-required', 'A connected realtime session is required.'),
    ],
    fixed: { partialTranscript: true, partialAudio: true },
    absent: 'The live voice of the session is not available.',
  }),

  streamSpokenReplyR11: row({
    adapter: 'streamSpokenReply',
    reads: { text: toSay, voiceId: id, language: upTo(20) },
    needs: [filled(['text'], 'spoken-text-required', 'Text is required for a spoken reply.')],
    // The same preparation as in the render with instructions, so streamed and rendered speech
    // start from the same wording.
    payload: (fields) => ({ ...fields, text: prepareSpokenText117(fields.text, fields.language) }),
    fixed: { partialAudio: true, cachePersistent: false },
    absent: 'The streaming of speech is not available.',
  }),

  controlVoiceEmotionProsodyR11: row({
    adapter: 'setVoiceProsody',
    reads: { emotion: upTo(60), rate: pace, pitch: pace, emphasis: upTo(100) },
    needs: [
      [
        (fields) => Object.values(fields).some(Boolean),
        'prosody-control-required',
        'Supply at least one explicit prosody setting.',
      ],
    ],
    absent: 'The control of the voice is not available.',
  }),

  prepareMultiSpeakerDialogueAudioR11: row({
    adapter: 'renderMultiSpeakerDialogue',
    reads: { lines: linesFrom },
    needs: [
      [({ lines }) => lines.length > 0, 'dialogue-lines-required', 'Provide dialogue lines with explicit speaker IDs.'],
    ],
    fixed: { voiceReferencesIncluded: false, cloneOtherPeople: false },
    absent: 'The rendering of dialogues is not available.',
  }),
}
