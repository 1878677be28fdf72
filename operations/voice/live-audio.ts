/*
 * Turns requests for live audio, video translation, podcasts, sounds and music into calls of named
 * adapters. Plain operations are rows, which declare the fields to read, the needs to meet, the
 * fixed terms and the sentence for an absent adapter. Where the input decides more than a row can
 * express, a function checks it first and then hands over to a private row with the same adapters.
 * No state is kept between calls.
 */
import type { Adapters } from '#operations/kit/adapters'
import type { Given } from '#operations/kit/read'
import {
  type Answer,
  asGiven,
  consent,
  distinct,
  filled,
  id,
  invalid,
  isTrue,
  isYes,
  list,
  missing,
  given as needsGiven,
  number,
  records,
  redactRecord,
  row,
  trimmed,
  trimmedTo,
  upTo,
  whole,
} from '#operations/voice/frame'
import { isOwnVoice } from '#operations/voice/own-voice'
import { isRecord, recordOf } from '#rules/record'
import { checkScript117 } from '#voice/podcast/catalogue'
import { prepareSpokenText117 } from '#voice/speech/text'

/**
 * Both fields are taken as given, because the function below has already checked and reduced the
 * speakers. Calling this row from elsewhere would skip the check of whose voices they are.
 */
const translateVideo = row({
  adapter: 'translateVideoWithLocalOwnVoiceReferences',
  reads: { video: asGiven, speakers: asGiven },
  fixed: { deviceLocalOnly: true, networkAllowed: false },
  absent: 'The translation of videos is not available.',
})

async function translateVideoPreservingSpeakersR11(
  given?: Given<'video' | 'speakers'>,
  adapters?: Adapters | null,
): Promise<Answer> {
  const { video, speakers: told } = recordOf(given)
  const speakers = records(told, 20)
  // An empty list has to be turned away here, since `every` on an empty array is true and would
  // let a video without speakers through the next check.
  if (speakers.length === 0) return missing('the speakers of the video, and whose voices they are')
  // One speaker who fails is enough to refuse the whole video; nobody is dropped in silence. With
  // two speakers, one of them with `optIn: 'yes'` instead of `true`, the answer is the refusal and
  // the adapter is not asked.
  if (!speakers.every(isOwnVoice)) {
    const reason =
      'Speaker-preserving synthesis of another person’s voice is out of scope. Use a non-imitative translated voice instead.'
    return invalid('third-party-voice-cloning-out-of-scope', reason)
  }
  // Each speaker is rebuilt from two fields, so the ownership flags and whatever else the caller
  // put on the record go no further. A new field that the adapter needs must be added here.
  const own = speakers.map((speaker) => ({ id: id(speaker.id), localReference: speaker.localReference }))
  return translateVideo({ video, speakers: own }, adapters)
}

/**
 * Used both as a plain call for podcasts and as a reader in the row for questions on documents, so
 * a change of the limit of 20 affects both.
 */
const documents = (value: unknown): string[] => distinct(value, 20)

const draftPodcast = row({
  adapter: 'draftPodcastFromAttachedDocuments',
  reads: { documentIds: asGiven },
  fixed: { citationsRequired: true, sourceGroundedOnly: true },
  absent: 'The drafting of podcasts is not available.',
})
const createPodcast = row({
  adapter: 'createSourceGroundedPodcastDraft',
  reads: { documentIds: asGiven, script: asGiven },
  fixed: { citationsRequired: true, publish: false },
  absent: 'The making of podcasts is not available.',
})

/**
 * The script decides between two adapters: without one a draft is asked for, with one the podcast
 * itself. The documents are required on both paths and are checked before the script is looked at.
 */
async function buildSourceGroundedPodcastFromDocumentsR11(
  given?: Given<'attachedDocumentIds' | 'script'>,
  adapters?: Adapters | null,
): Promise<Answer> {
  const input = recordOf(given)
  const documentIds = documents(input.attachedDocumentIds)
  if (documentIds.length === 0) return invalid('attached-documents-required', 'Attach the source documents first.')
  // Trimming comes before the test, so a script of blanks alone counts as no script and leads to a
  // draft.
  const script = whole(input.script).trim()
  if (!script) return draftPodcast({ documentIds }, adapters)
  // The check sees the script as the caller wrote it; the preparation for speech follows only
  // after it has passed.
  const checked = checkScript117(script)
  // `status` and `message` stand after the spread, so they replace fields of the same name, while
  // the other findings of the check still reach the caller.
  if (!checked.ok) return { ...checked, status: 'INVALID', message: checked.error }
  return createPodcast({ documentIds, script: prepareSpokenText117(script) }, adapters)
}

/**
 * The row is built once per pack, when the module loads, and the returned function reuses it for
 * each call. The two packs differ only in their adapter and fixed terms.
 */
function registersPack(adapter: string, fixed: Readonly<Record<string, unknown>>) {
  const register = row({
    adapter,
    reads: { manifest: redactRecord },
    fixed,
    absent: 'The registry of skill packs is not available.',
  })
  const reason = 'No manifest describes this pack, and its tools and scripts must not be made up.'
  // The guard looks at the raw manifest, before `redactRecord` reads it. A manifest given as a
  // string, for example, is answered as missing and the registry is not asked.
  return async (given?: Given<'manifest'>, adapters?: Adapters | null): Promise<Answer> =>
    isRecord(recordOf(given).manifest) ? register(given, adapters) : missing('the manifest of the pack', reason)
}

/**
 * A level that cannot be read stays in the list as null instead of being left out. The row for the
 * composer then refuses the whole spectrum: levels read as 0.2, null, 0.9 are not sent on as two
 * values that would have shifted their places.
 */
const levelsFrom = (value: unknown): (number | null)[] => list(value, 256).map((level) => number(level, 0, 1))

/**
 * Gives the rows that share this rule one code, while each keeps its own sentence.
 */
const sessionLive = (message: string) => isTrue(['sessionLive'], 'live-session-required', message)

/**
 * A need is a test, a code and a text. The test gets the values that were read and then the input
 * itself, which is how the video row can see `sessionLive` although it does not read it. With the
 * code 'MISSING' the text names the thing that is lacking; with other codes it is a full sentence.
 * Fixed terms such as `proactiveConsent: true` are constants that repeat what a need has
 * established, so a need must not be removed while its term stays.
 */
export const liveAudio = {
  translateVideoPreservingSpeakersR11,
  buildSourceGroundedPodcastFromDocumentsR11,

  startProactiveVoiceAudioR11: row({
    adapter: 'startProactiveVoiceAudio',
    reads: { sessionId: id, prompt: upTo(1000) },
    needs: [
      consent('proactiveAudioConsent', 'proactive audio'),
      sessionLive('Proactive audio is available only inside a live session.'),
    ],
    fixed: { userInitiatedSession: true, proactiveConsent: true },
    absent: 'The live voice of the session is not available.',
  }),

  attachCameraScreenFeedToVoiceSessionR11: row({
    adapter: 'attachVoiceCaptureFeed',
    reads: { sessionId: id, source: upTo(20), permissionGranted: isYes },
    needs: [
      consent('captureConsent', 'camera or screen capture'),
      [
        ({ source }) => source === 'camera' || source === 'screen',
        'capture-source-invalid',
        'Choose camera or screen explicitly.',
      ],
    ],
    fixed: { captureOnlyDuringCall: true },
    absent: 'The camera and the screen cannot be shown to the session.',
  }),

  translateSpeechInsideVoiceCallR11: row({
    adapter: 'translateLiveVoiceSpeech',
    reads: { sessionId: id, sourceLanguage: upTo(20), targetLanguage: upTo(20) },
    needs: [
      isTrue(['translationCapabilityVerified'], 'MISSING', 'a verified live translation of the realtime session'),
    ],
    fixed: { preserveTimestamps: true },
    absent: 'The live translation is not available.',
  }),

  streamVideoUnderstandingInVoiceCallR11: row({
    adapter: 'understandVideoDuringVoiceCall',
    reads: { sessionId: id, videoTrack: asGiven },
    needs: [
      consent('videoUnderstandingConsent', 'video understanding'),
      [
        (_, { videoTrack, sessionLive: isLive }) => Boolean(videoTrack) && isLive === true,
        'live-video-track-required',
        'A live video track and active session are required.',
      ],
    ],
    fixed: { retainFrames: false, biometricIdentification: false },
    absent: 'The understanding of live video is not available.',
  }),

  startLiveNarrationModeR11: row({
    adapter: 'startLiveNarration',
    reads: { sessionId: id },
    needs: [sessionLive('Start a live session before enabling narration.')],
    fixed: { narrationMode: true, speakOnlyVisibleOrApprovedContent: true },
    absent: 'The live narration is not available.',
  }),

  interpretSpeechLiveInVoiceCallR11: row({
    adapter: 'interpretLiveVoiceConversation',
    reads: { sessionId: id, sourceLanguage: upTo(20), targetLanguage: upTo(20) },
    needs: [
      isTrue(
        ['sessionLive', 'translationCapabilityVerified'],
        'MISSING',
        'a live voice session with a verified two-way translation',
      ),
    ],
    fixed: { bidirectional: true, keepSpeakerIds: true },
    absent: 'The live interpretation is not available.',
  }),

  understandNonSpeechAudioR11: row({
    adapter: 'understandNonSpeechAudio',
    reads: { audioBlob: asGiven, task: upTo(100) },
    needs: [needsGiven(['audioBlob'], 'audio-required', 'An audio attachment is required.')],
    fixed: { speechOnly: false },
    absent: 'The understanding of sounds is not available.',
  }),

  prepareProactiveAudioMonitorR11: row({
    adapter: 'registerProactiveAudioMonitor',
    reads: { scope: upTo(300) },
    needs: [
      isTrue(
        ['userEnabled', 'consent'],
        'monitor-consent-required',
        'Explicit opt-in is required for proactive audio monitoring.',
      ),
    ],
    fixed: { userEnabled: true, consent: true, backgroundCapture: false },
    absent: 'The monitoring of sounds is not available.',
  }),

  buildMusicGenerationSkillPackR11: registersPack('registerMusicGenerationSkillPack', { noProviderAttribution: true }),
  buildMusicPlaylistSkillPackR11: registersPack('registerMusicPlaylistSkillPack', { playlistMetadataOnly: true }),

  generateMusicInChatR11: row({
    adapter: 'generateOriginalMusic',
    reads: { prompt: trimmedTo(2000) },
    needs: [
      consent('userRequestedGeneration', 'user-requested music generation'),
      filled(['prompt'], 'music-prompt-required', 'Describe the music to generate.'),
    ],
    fixed: { originalGeneration: true, existingTrackPlayback: false },
    absent: 'The making of music is not available.',
  }),

  answerVoiceQuestionsFromAttachedDocumentR11: row({
    adapter: 'answerFromAttachedDocumentText',
    reads: { attachedDocumentIds: documents, question: (value) => trimmed(value, 1200) },
    needs: [
      [
        ({ attachedDocumentIds, question }) => attachedDocumentIds.length > 0 && question !== '',
        'attached-document-question-required',
        'A question and one or more attached document IDs are required.',
      ],
    ],
    // The caller's `attachedDocumentIds` goes out as `documentIds`, the name that the podcast rows
    // use too.
    payload: ({ attachedDocumentIds, question }) => ({ documentIds: attachedDocumentIds, question }),
    fixed: { requireCitations: true, vectorRecall: false, externalSearch: false },
    absent: 'The answering from attached documents is not available.',
  }),

  buildLiveMicrophoneSpectrumForComposerR11: row({
    adapter: 'publishMicSpectrumToComposer',
    reads: { levels: levelsFrom, recording: isYes },
    needs: [
      [
        ({ levels }) => levels.length > 0 && !levels.includes(null),
        'spectrum-levels-required',
        'Provide bounded microphone spectrum samples.',
      ],
    ],
    fixed: { composerModule: 'ComposerCoreR10', stopOnRecordingEnd: true },
    absent: 'The composer cannot show the microphone here.',
  }),
}
