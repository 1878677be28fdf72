/*
 * Starts realtime calls and sets up what surrounds them: agent profiles, turn detection, the event
 * log and the hold across screens. A call runs from consent and microphone permission through a
 * minted token to a connection, and counts as connected only when the connecting adapter confirms
 * it with a session identifier. The token passes from one adapter to the other and is left out of
 * the answer, except in the one operation made for callers that connect by themselves. Settings
 * are answered directly or go through rows.
 */
import { type Adapters, adapterOf, ask } from '#operations/kit/adapters'
import type { Given } from '#operations/kit/read'
import {
  type Answer,
  distinct,
  failed,
  filled,
  id,
  invalid,
  isYes,
  missing,
  number,
  ready,
  record,
  redact,
  redactRecord,
  refusesConsent,
  row,
  text,
  trimmed,
  upTo,
} from '#operations/voice/frame'
import { recordOf } from '#rules/record'
import { safely } from '#rules/text'

type Start = Given<'userInitiated' | 'microphonePermission' | 'sessionConfig'>

/**
 * What remains of a minted answer once it has been found usable.
 */
interface Lease {
  token: string
  /**
   * Milliseconds since the epoch, as it is compared with `Date.now()`.
   */
  expiresAt: number
}

/**
 * An answer without an `ok` field is not a denial; `leaseFrom` then decides whether it holds a
 * usable token.
 */
const isDenied = (lease: unknown): boolean => !lease || recordOf(lease).ok === false

/** Short-lived, and used at once: it stands in no answer, no log and no store. */
function leaseFrom(answer: unknown): Lease | null {
  // Two names for the token are accepted, and `clientToken` wins when both are filled.
  const { clientToken, token: other, expiresAt } = recordOf(answer)
  const token = text(clientToken || other, 8192)
  // The expiry must be a finite number later than now, so a lease that never ends is refused as
  // well as one that has run out. An expiry in seconds fails too: 1700000000 read as milliseconds
  // lies in January 1970.
  return token && typeof expiresAt === 'number' && Number.isFinite(expiresAt) && expiresAt > Date.now()
    ? { token, expiresAt }
    : null
}

export async function createRealtimeVoiceTransportR11(given?: Start, adapters?: Adapters | null): Promise<Answer> {
  const input = recordOf(given)
  const refusal = refusesConsent(input, 'userInitiated', 'user-started realtime call')
  if (refusal) return refusal
  if (input.microphonePermission !== true) {
    return invalid('microphone-permission-required', 'Microphone permission is required.')
  }
  // Both adapters are looked up before either is called, so no token is minted when nothing could
  // connect with it.
  const [mint, connect] = [adapterOf(adapters, 'mintEphemeralToken'), adapterOf(adapters, 'connectWebRtc')]
  if (!mint || !connect) return missing('mintEphemeralToken and connectWebRtc')
  // Handed to both requests below, so a failed mint and a failed connection give the same answer.
  const lost = () =>
    failed('The realtime session could not be created; no stitched fallback is silently relabelled as realtime.')
  const asked = { purpose: 'voice-session', ttl: 'short-lived', secretsInApp: false }
  return ask<Answer>(
    mint,
    [asked],
    (answer) => {
      // Denial is tested before the token is read, so that a refused lease and an unusable one get
      // different answers.
      if (isDenied(answer)) return missing('a successful token lease')
      const lease = leaseFrom(answer)
      if (!lease) return missing('a valid short-lived client token')
      const { token: clientToken, expiresAt } = lease
      // Only the caller's configuration is redacted; the token has to reach the connecting adapter
      // whole.
      const request = { clientToken, expiresAt, sessionConfig: redactRecord(input.sessionConfig) }
      // `connected` is given the expiry but not the token, and so has nothing it could leak into
      // the answer.
      return ask<Answer>(connect, [request], (told) => connected(told, expiresAt), lost)
    },
    lost,
  )
}

function connected(answer: unknown, expiresAt: number): Answer {
  const { ok, sessionId: told } = recordOf(answer)
  const sessionId = id(told)
  // Stricter than the test of the lease: `ok` must be literally true and the identifier must not
  // be empty. The answer is built anew, so other fields from the adapter are not passed on.
  return ok === true && sessionId
    ? ready('connected', { sessionId, backend: 'realtime', expiresAt, tokenExposed: false })
    : failed('The realtime session was not confirmed; the existing call mode remains unchanged.')
}

async function prepareInBrowserRealtimeVoiceSessionR11(given?: Start, adapters?: Adapters | null): Promise<Answer> {
  const input = recordOf(given)
  const refusal = refusesConsent(input, 'userInitiated', 'user-started voice session')
  if (refusal) return refusal
  // The transport tests consent and permission again, because it can also be called directly. The
  // tests here come first and give this operation its own wording.
  return input.microphonePermission === true
    ? createRealtimeVoiceTransportR11(given, adapters)
    : invalid('microphone-permission-required', 'Microphone permission must be granted before a voice session starts.')
}

/** For a caller that connects by itself. Its token stands beside `data`, so that nobody who hands on data hands it on. */
async function requestEphemeralVoiceClientTokenR11(
  given?: Given<'userInitiated'>,
  adapters?: Adapters | null,
): Promise<Answer> {
  const refusal = refusesConsent(recordOf(given), 'userInitiated', 'user-started voice session')
  if (refusal) return refusal
  const mint = adapterOf(adapters, 'mintEphemeralToken')
  if (!mint) return missing('mintEphemeralToken')
  const terms = { clientSecretIncluded: false, persistentStorage: false, modelContext: false }
  // The result is wrapped in an object so that a mint which returns nothing is not confused with
  // one that throws. A throw leaves null and is reported as a failed request; an empty result goes
  // on and is answered as a missing lease.
  const asked = safely(() => ({ lease: mint({ purpose: 'voice-session', ...terms }) }), null)
  if (!asked) return failed('The Worker ephemeral-token request failed.')
  // The mint has already been called, so this hands over its result instead of calling it a second
  // time and asking for another token.
  return ask<Answer>(
    () => asked.lease,
    [],
    (answer) => {
      if (!answer) return missing('a token lease')
      // Empty answers were dealt with above, so only `ok: false` gets here. The adapter's own
      // refusal is passed on, redacted.
      if (isDenied(answer)) return redact(answer) as Answer
      const lease = leaseFrom(answer)
      if (!lease) return missing('a valid short-lived client token')
      const { token: ephemeralToken, expiresAt } = lease
      const rules = { retainInMemoryOnly: true, doNotLog: true, doNotSendToModel: true }
      return { ok: true, status: 'ephemeral-token', ephemeralToken, expiresAt, ...rules }
    },
    () => failed('The Worker did not issue a valid ephemeral client token.'),
  )
}

/** What of an event may be written down. */
function eventFrom(value: unknown) {
  const event = recordOf(value)
  // A time of 0 is replaced by the present one, just like an unreadable time. The summary is
  // redacted before it is shortened to 300 characters, because a secret cut in half might no
  // longer be recognised.
  return {
    type: text(event.type, 80),
    at: number(event.at, 0, Number.MAX_SAFE_INTEGER) || Date.now(),
    summary: text(redact(text(event.summary || event.message, 4000)), 300),
    status: text(event.status, 40),
    sessionId: id(event.sessionId) || null,
    toolId: id(event.toolId) || null,
  }
}

function configureToolOnlyVoiceModeR11(input?: Given<'enabled'>) {
  // Anything but a literal `true` switches the mode off, and interface actions with it. Spoken
  // replies stay off and confirmation stays required in both cases.
  const enabled = recordOf(input).enabled === true
  const terms = { spokenReply: false, uiActionsAllowed: enabled, requiresActionConfirmation: true }
  return ready('mode-configured', { enabled, ...terms })
}

function prepareRealtimeAgentProfileR11(
  given?: Given<'role' | 'instructions' | 'allowedTools' | 'supervisorRequired'>,
) {
  const input = recordOf(given)
  const [role, instructions] = [trimmed(input.role, 80), trimmed(input.instructions, 4000)]
  if (!role || !instructions) {
    return invalid('agent-profile-incomplete', 'A role and bounded instruction text are required.')
  }
  // An empty list of tools still makes a valid profile; with `toolsDefault` at 'deny' it names no
  // tool as allowed.
  const allowedTools = distinct(input.allowedTools, 24)
  const requiresSupervisor = input.supervisorRequired === true
  return ready('agent-profile', { role, instructions, allowedTools, toolsDefault: 'deny', requiresSupervisor })
}

/**
 * Upper bounds only; the lower ones stand in `vadFrom`. The text of the server detection row
 * repeats these numbers and has to change with them.
 */
const vadRanges = { threshold: 1, silenceDurationMs: 30_000, prefixPaddingMs: 10_000 }

/**
 * Silence starts at 1 ms, while threshold and padding may be 0. A value that comes out as null
 * stays in place, and the row then refuses all three settings together instead of applying two of
 * them.
 */
const vadFrom = (value: unknown) => ({
  threshold: number(recordOf(value).threshold, 0, vadRanges.threshold),
  silenceDurationMs: number(recordOf(value).silenceDurationMs, 1, vadRanges.silenceDurationMs),
  prefixPaddingMs: number(recordOf(value).prefixPaddingMs, 0, vadRanges.prefixPaddingMs),
})

/**
 * Turn detection accepts exactly 'server_vad' or 'manual', with no default for an empty mode.
 */
export const realtime = {
  prepareInBrowserRealtimeVoiceSessionR11,
  createRealtimeVoiceTransportR11,
  configureToolOnlyVoiceModeR11,
  prepareRealtimeAgentProfileR11,
  requestEphemeralVoiceClientTokenR11,

  appendRealtimeSessionEventR11: row({
    adapter: 'appendVoiceSessionEvent',
    reads: { event: eventFrom },
    needs: [[({ event }) => event.type !== '', 'event-type-required', 'A session event type is required.']],
    fixed: { maxEvents: 500, secretsIncluded: false },
    absent: 'The log of the call is not available.',
  }),

  configureRealtimeServerVadR11: row({
    adapter: 'configureServerVad',
    reads: { sessionId: id, settings: vadFrom },
    needs: [
      [
        ({ settings }) => !Object.values(settings).includes(null),
        'MISSING',
        'threshold (0 to 1), silenceDurationMs (1 to 30000) and prefixPaddingMs (0 to 10000)',
      ],
    ],
    absent: 'The voice detection of the session is not available.',
  }),

  retainVoiceSessionAcrossNavigationR11: row({
    adapter: 'claimSharedShellVoiceSession',
    reads: { sessionId: id },
    needs: [filled(['sessionId'], 'session-id-required', 'A live session identifier is required.')],
    fixed: { preserveAcrossNavigation: true, persistClientToken: false },
    absent: 'The app cannot hold a call across its screens.',
  }),

  prepareRealtimeVoicePipelineR11: row({
    adapter: 'attachRealtimeVoicePipeline',
    reads: { sessionId: id, inputMode: upTo(40), outputMode: upTo(40), transportConnected: isYes },
    needs: [
      filled(
        ['sessionId', 'transportConnected'],
        'realtime-transport-required',
        'A confirmed realtime session is required before the pipeline is attached.',
      ),
    ],
    // `transportConnected` is read for the need alone and is left out of what the adapter
    // receives.
    payload: ({ sessionId, inputMode, outputMode }) => ({ sessionId, inputMode, outputMode }),
    fixed: { tokenPersisted: false },
    absent: 'The live voice pipeline is not available.',
  }),

  configureVoiceTurnDetectionR11: row({
    adapter: 'configureVoiceTurnDetection',
    reads: { sessionId: id, mode: upTo(40), bargeIn: isYes, serverVADSettings: record },
    needs: [
      [
        ({ mode }) => ['server_vad', 'manual'].includes(mode),
        'turn-detection-mode-invalid',
        'Choose a supported, explicitly configured turn-detection mode.',
      ],
    ],
    absent: 'The turn detection of the session is not available.',
  }),
}
