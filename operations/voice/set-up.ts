import { type Adapters, adapterOf, ask, siblingOf } from '#operations/kit/adapters'
import type { Given } from '#operations/kit/read'
import {
  type Answer,
  asGiven,
  failed,
  id,
  invalid,
  isApproved,
  missing,
  given as needsGiven,
  ready,
  redact,
  refusesConsent,
  row,
  text,
  trimmed,
  unapproved,
} from '#operations/voice/frame'
import { createRealtimeVoiceTransportR11 } from '#operations/voice/realtime'
import { recordOf } from '#rules/record'
import { endCall43 } from '#voice/call/call'

function prepareVoiceVisualSceneActionR11(given?: Given<'action' | 'targetId'>) {
  const input = recordOf(given)
  const action = ['focus', 'zoom', 'orbit', 'reset'].find((one) => one === input.action)
  if (!action) return invalid('visual-action-invalid', 'Choose focus, zoom, orbit or reset.')
  const targetId = id(input.targetId) || null
  return ready('visual-action-proposal', { action, targetId, previewOnly: true, requiresConfirmation: true })
}

/** What can be said can also be pressed. */
function buildVoiceActionAccessibilityEquivalentR11(
  given?: Given<'actionId' | 'keyboardShortcut' | 'buttonLabel' | 'label'>,
) {
  const input = recordOf(given)
  const actionId = id(input.actionId)
  if (!actionId) return invalid('action-id-required', 'A declared voice action is required.')
  const keyboardShortcut = trimmed(input.keyboardShortcut, 40) || null
  const buttonLabel = text(input.buttonLabel || input.label, 100)
  return ready('accessible-action-equivalent', {
    actionId,
    buttonLabel,
    keyboardShortcut,
    voiceAvailable: true,
    keyboardAvailable: keyboardShortcut !== null,
    buttonAvailable: buttonLabel !== '',
  })
}

function preparePreCallVoiceConfigurationR11(given?: Given<'instructions' | 'voiceId'>) {
  const input = recordOf(given)
  const instructions = trimmed(input.instructions, 3000)
  if (!instructions) {
    return invalid('pre-call-instructions-required', 'Enter the call instructions before starting.')
  }
  const voiceId = id(input.voiceId) || null
  return ready('pre-call-configuration', { instructions, voiceId, previewOnly: true, applyBeforeSessionStart: true })
}

/** The call ends first; then the calendar is blocked and others are told, both at once. */
async function executeLeaveWorkSequenceR11(given?: Given<'approval'>, adapters?: Adapters | null): Promise<Answer> {
  if (!isApproved(recordOf(given))) return unapproved()
  try {
    await siblingOf<{ close: () => unknown }>(adapters, 'voice', { close: endCall43 }).close()
  } catch {
    return { ...failed('The active call could not be ended.'), callEnded: false }
  }
  const services = [adapterOf(adapters, 'blockCalendar'), adapterOf(adapters, 'setOutOfOffice')]
  if (services.includes(null)) {
    const { ok, status, mark, required } = missing('blockCalendar and setOutOfOffice')
    return { ok, status, mark, required, callEnded: true, externalActionsExecuted: false }
  }
  const noAnswer = Symbol('failed')
  const answers = await Promise.all(
    services.map((service) =>
      ask<unknown>(
        service!,
        [{ approved: true }],
        (answer) => answer,
        () => noAnswer,
      ),
    ),
  )
  const results = answers.map((answer) => (answer === noAnswer ? { ok: false } : redact(answer)))
  const done = results.filter((answer) => recordOf(answer).ok === true).length
  const status = answers.includes(noAnswer) ? 'FAILED' : 'sequence-finished'
  return { ok: done === results.length, status, callEnded: true, externalActionsExecuted: done > 0, results }
}

async function startRealtimeVoiceConversationR11(
  given?: Given<'userInitiated' | 'microphonePermission' | 'sessionConfig'>,
  adapters?: Adapters | null,
): Promise<Answer> {
  const refusal = refusesConsent(recordOf(given), 'userInitiated', 'user-started voice conversation')
  if (refusal) return refusal
  const session = await createRealtimeVoiceTransportR11(given, adapters)
  if (!session.ok) return session
  const { sessionId } = recordOf(session.data)
  return ready('conversation-started', { sessionId, duplex: true, interruptible: true, transport: 'realtime' })
}

export const setUp = {
  prepareVoiceVisualSceneActionR11,
  buildVoiceActionAccessibilityEquivalentR11,
  preparePreCallVoiceConfigurationR11,
  executeLeaveWorkSequenceR11,
  startRealtimeVoiceConversationR11,

  prepareRecordedSoundIdentificationR11: row({
    adapter: 'identifyRecordedSound',
    reads: { audioBlob: asGiven },
    needs: [needsGiven(['audioBlob'], 'recorded-audio-required', 'A recorded audio clip is required.')],
    fixed: { userAskedForIdentification: true },
    absent: 'The identification of sounds is not available.',
  }),
}
