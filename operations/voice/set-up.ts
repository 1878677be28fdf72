/*
 * Gathers what a voice conversation needs before it begins, and then begins it. Raw input is read
 * with recordOf and the readers of the frame, refusals are returned as answers, and only then is
 * an adapter or the realtime transport asked. Nothing is kept between calls: a result such as the
 * pre-call configuration goes back to the caller, who has to pass it on.
 */
import type { Adapters } from '#operations/kit/adapters'
import type { Given } from '#operations/kit/read'
import {
  type Answer,
  asGiven,
  id,
  invalid,
  isYes,
  given as needsGiven,
  ready,
  refusesConsent,
  row,
  text,
  trimmed,
} from '#operations/voice/frame'
import { createRealtimeVoiceTransportR11 } from '#operations/voice/realtime'
import { listOf, recordOf } from '#rules/record'

function preparePreCallVoiceConfigurationR11(given?: Given<'instructions' | 'voiceId'>) {
  const input = recordOf(given)
  const instructions = trimmed(input.instructions, 3000)
  if (!instructions) {
    return invalid('pre-call-instructions-required', 'Enter the call instructions before starting.')
  }
  // An ID that can't be read, such as 'a b', becomes an empty string and then null. The call can
  // still be prepared without a voice, but not without instructions.
  const voiceId = id(input.voiceId) || null
  return ready('pre-call-configuration', { instructions, voiceId, previewOnly: true, applyBeforeSessionStart: true })
}

const readiness = ['webrtcAvailable', 'microphoneGranted', 'audioOutputAvailable', 'workerReady', 'policyReady']

function preflightRealtimeVoiceDoctorR11(input?: Given<string>): Answer {
  // A literal true passes; the string 'true' or an absent flag doesn't. With four flags true and
  // workerReady left out, missing is ['workerReady'] and the status NOT_READY.
  const checks = readiness.map((name) => ({ name, passed: recordOf(input)[name] === true }))
  const absent = checks.filter(({ passed }) => !passed).map(({ name }) => name)
  return { ok: absent.length === 0, status: absent.length === 0 ? 'READY' : 'NOT_READY', checks, missing: absent }
}

const askForDevices = row({
  adapter: 'enumerateAudioInputDevices',
  reads: { microphonePermission: isYes },
  payload: ({ microphonePermission }) => ({ permissionGranted: microphonePermission }),
  absent: 'The list of microphones is not available.',
})

async function listVoiceInputDevicesR11(
  given?: Given<'devices' | 'microphonePermission'>,
  adapters?: Adapters | null,
): Promise<Answer> {
  const { devices } = recordOf(given)
  // An empty array is still a list that was told, so it answers devices-listed with no entries and
  // the adapter isn't asked.
  if (!Array.isArray(devices)) return askForDevices(given, adapters)
  // The filter comes before the cut to 20, so cameras and loudspeakers don't use up places. An
  // entry without a readable device ID is dropped.
  const microphones = listOf(devices)
    .map(recordOf)
    .filter(({ kind, deviceId }) => kind === 'audioinput' && text(deviceId, 256))
    .slice(0, 20)
    .map(({ deviceId, label }) => ({ deviceId: text(deviceId, 256), label: text(label, 160) }))
  return ready('devices-listed', { devices: microphones })
}

const listenForPhrase = row({
  adapter: 'registerLocalWakeWord',
  reads: { phrase: (value) => trimmed(value, 80) },
  fixed: { alwaysListening: true, remoteAudioUpload: false },
  absent: 'The detector of a wake phrase is not available.',
})

async function prepareVoiceWakeWordActivationR11(
  given?: Given<'enabled' | 'consent' | 'phrase'>,
  adapters?: Adapters | null,
): Promise<Answer> {
  const input = recordOf(given)
  // Switching off needs neither consent nor a phrase, so this stands before both checks.
  if (input.enabled !== true) return ready('disabled', { enabled: false })
  const refusal = refusesConsent(input, 'consent', 'hands-free wake-word')
  if (refusal) return refusal
  return trimmed(input.phrase, 80)
    ? listenForPhrase(input, adapters)
    : invalid('wake-phrase-required', 'Choose the wake phrase explicitly.')
}

async function startRealtimeVoiceConversationR11(
  given?: Given<'userInitiated' | 'microphonePermission' | 'sessionConfig'>,
  adapters?: Adapters | null,
): Promise<Answer> {
  const refusal = refusesConsent(recordOf(given), 'userInitiated', 'user-started voice conversation')
  if (refusal) return refusal
  // The transport may ask adapters for a token and a connection, so the check that the user
  // started the call has to come first.
  const session = await createRealtimeVoiceTransportR11(given, adapters)
  if (!session.ok) return session
  // Of the session's data just the ID is passed on, which keeps the rest from the caller.
  const { sessionId } = recordOf(session.data)
  return ready('conversation-started', { sessionId, duplex: true, interruptible: true, transport: 'realtime' })
}

export const setUp = {
  preflightRealtimeVoiceDoctorR11,
  listVoiceInputDevicesR11,
  prepareVoiceWakeWordActivationR11,
  preparePreCallVoiceConfigurationR11,
  startRealtimeVoiceConversationR11,

  prepareRecordedSoundIdentificationR11: row({
    adapter: 'identifyRecordedSound',
    reads: { audioBlob: asGiven },
    needs: [needsGiven(['audioBlob'], 'recorded-audio-required', 'A recorded audio clip is required.')],
    fixed: { userAskedForIdentification: true },
    absent: 'The identification of sounds is not available.',
  }),
}
