import { buildSpecFromLedger20, wantLedger20 } from '#builder/plan/requirements'
import type { Settled } from '#builder/plan/shown-plan'
import { readBuildQueue144 } from '#builder/plan/waiting-builds'
import { builderSays } from '#builder/says'
import { late, offer } from '#core/late'
import type { Chat, Message } from '#core/records'
import { save } from '#core/storage'
import { sha256hex20 } from '#rules/hash'

/** The next stage of a build, as a button on the message that asks for it. */
export interface StageAction {
  action: 'go_ahead' | 'confirm_spec' | 'finish_spec'
  label: string
  /** Of the description that it was offered for. */
  specHash: string
  revision: number
}

declare module '#core/records' {
  interface Message {
    stageAction32?: StageAction
  }
}

/** Each is also understood as a message of the user's, since pressing the button sends it. */
const labels = { go_ahead: 'yes', confirm_spec: 'confirm', finish_spec: 'finish' } as const

const labelOf = (action: StageAction['action'], chat: Chat) => builderSays(chat)(labels[action])

/** What the chat's build could do next with the user's yes. */
export function pendingStageAction32(chat: Chat): StageAction | null {
  const { stage, stagedSpec20: shown, stagedPlan20: plan, specConfirmed20 } = chat.conv20 ?? {}
  const revision = wantLedger20(chat).revision20
  const offer = (action: StageAction['action'], spec: Parameters<typeof specHash32>[0]) =>
    spec ? { action, label: labelOf(action, chat), specHash: specHash32(spec, revision), revision } : null
  if (stage === 'AWAITING_PLAN_APPROVAL') {
    // Once it waits behind another build, the yes has been said.
    const isQueued = readBuildQueue144().some(({ chatId }) => chatId === chat.id)
    return shown && plan && !isQueued ? offer('go_ahead', shown) : null
  }
  if (stage === 'AWAITING_SPEC_CONFIRMATION' && shown) {
    return plan ? offer('confirm_spec', shown) : offer('finish_spec', buildSpecFromLedger20(chat))
  }
  return stage === 'AWAITING_DESCRIPTION' && specConfirmed20 ? offer('finish_spec', buildSpecFromLedger20(chat)) : null
}

/** Null when what the button was offered for has changed. */
export function stageActionValid32(chat: Chat, stored: unknown): StageAction | null {
  const { action, specHash, revision } = (stored ?? {}) as Partial<StageAction>
  const now = action && pendingStageAction32(chat)
  if (!now || now.action !== action || now.specHash !== specHash || now.revision !== revision) return null
  const refused = new Set(
    wantLedger20(chat).requirements.flatMap(({ polarity, claim_id }) => (polarity === 'NEGATIVE' ? [claim_id] : [])),
  )
  const wanted = buildSpecFromLedger20(chat)?.requirements ?? chat.conv20?.stagedSpec20?.requirements ?? []
  return wanted.length > 0 && !wanted.some(({ claim_id }) => refused.has(claim_id)) ? now : null
}

/** The latest message alone has the button: two that do the same would only confuse. */
export function offerStage(chat: Chat): { stageAction32?: StageAction } {
  // Its row is painted with the button at once.
  offer({ stageActionValid32 })
  for (const message of chat.messages) delete message.stageAction32
  const action = pendingStageAction32(chat)
  return action ? { stageAction32: action } : {}
}

export function attachStageAction32(chat: Chat, message: Message | null | undefined): void {
  if (!message) return
  const offered = offerStage(chat)
  if (!offered.stageAction32) return
  Object.assign(message, offered)
  save(chat)
}

/**
 * Pressing it says it: the label takes the way of every message, with its signs of life, its Stop, and its place after a
 * reload. What it then does is decided by where the build stands, also when the button was out of date.
 */
export async function handleStageAction20(chat: Chat, action: string, message: Message): Promise<Settled> {
  if (!stageActionValid32(chat, message.stageAction32)) {
    delete message.stageAction32
    save(chat)
  }
  const label = Object.hasOwn(labels, action) && labelOf(action as StageAction['action'], chat)
  if (label) await late.sendText?.(label, chat.id)
  return { handled: true }
}

/** Changes with what was described: a button that was offered for an earlier description no longer fits. */
function specHash32(
  spec: { specText?: string; requirements?: readonly unknown[] } | null | undefined,
  revision = 0,
): string {
  return sha256hex20(`${spec?.specText || JSON.stringify(spec?.requirements ?? [])}|${revision}`)
}
