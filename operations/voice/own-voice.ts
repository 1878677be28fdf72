/*
 * Offers cloning of the user's own voice on the device, and the design and preview of voices from
 * a text alone. Both cloning operations come from one builder with the same checks and adapter, so
 * they differ only in their refusals. The ownership test is exported, and the video translation
 * applies it to each speaker, so loosening it here loosens it there too.
 */
import { asGiven, filled, type Input, row, trimmedTo } from '#operations/voice/frame'

/** Only one's own voice is imitated, after a plain yes, and its sample stays on the device. */
export const isOwnVoice = ({ voiceOwner, optIn, deviceLocalReference, localReference }: Input): boolean =>
  voiceOwner === 'user' && optIn === true && deviceLocalReference === true && Boolean(localReference)

/**
 * Only `localReference` is read, so both needs take the ownership and storage flags from the raw
 * input, their second argument. The storage need refuses a literal `true` in either flag; leaving
 * both out is accepted.
 */
const clonesOwnVoice = (sentences: { notOwn: string; leaves: string }) =>
  row({
    adapter: 'cloneOwnVoiceLocally',
    reads: { localReference: asGiven },
    needs: [
      [(_, input) => isOwnVoice(input), 'own-voice-opt-in-required', sentences.notOwn],
      [
        (_, input) => input.serverStorageAllowed !== true && input.uploadReference !== true,
        'server-voice-reference-forbidden',
        sentences.leaves,
      ],
    ],
    // The adapter receives the reference under the name `sample`. The flags that were tested are
    // not copied from the caller; the fixed terms below state them as constants.
    payload: ({ localReference }) => ({ sample: localReference }),
    fixed: {
      voiceOwner: 'user',
      optIn: true,
      deviceLocalOnly: true,
      networkAllowed: false,
      serverStorageAllowed: false,
    },
    absent: 'A voice cannot be cloned on this device.',
  })

/**
 * The design row refuses an input that carries a voice sample or reference audio, even beside a
 * good description. Neither field is read, so without that need they would simply be ignored and
 * the caller would not learn that the sample played no part.
 */
export const ownVoice = {
  cloneOwnVoiceForSpokenRepliesR11: clonesOwnVoice({
    notOwn: 'Cloning is limited to the user’s own voice with explicit opt-in and a device-local reference.',
    leaves: 'Voice references must not be uploaded or stored on a server.',
  }),
  cloneOwnVoiceFromSampleR11: clonesOwnVoice({
    notOwn: 'Only an explicitly opted-in sample of the user’s own voice is in scope.',
    leaves: 'The voice sample must remain on the user’s device.',
  }),

  designCustomVoiceFromDescriptionR11: row({
    adapter: 'designCustomVoiceFromText',
    reads: { description: trimmedTo(1200) },
    needs: [
      filled(['description'], 'voice-description-required', 'Describe the desired voice in text.'),
      [
        (_, { voiceSample, referenceAudio }) => !voiceSample && !referenceAudio,
        'voice-sample-not-accepted',
        'This take designs a voice from text; it does not clone a person.',
      ],
    ],
    fixed: { sampleIncluded: false, thirdPartyCloning: false },
    absent: 'The design of voices is not available.',
  }),

  previewCustomVoiceDesignR11: row({
    adapter: 'previewCustomVoiceDesign',
    reads: { description: trimmedTo(1200) },
    needs: [filled(['description'], 'voice-description-required', 'A text description is required for the preview.')],
    fixed: { previewOnly: true, autoPlay: false, sampleIncluded: false },
    absent: 'The preview of voices is not available.',
  }),
}
