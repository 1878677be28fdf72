import { isLookedAt } from '#core/looked-at'
import type { Approval } from '#core/records'
import { state } from '#core/state'
import { save } from '#core/storage'
import { RELAY65 } from '#relay/deployment'
import { hostedHeaders75 } from '#relay/device-secret'
import { isRecord, listOf, recordOf } from '#rules/record'
import { textOf } from '#rules/text'
import { decideApproval105, pendingApprovals105 } from '#settings/status/records'

interface Decision {
  approvalId?: unknown
  action?: unknown
}

/**
 * Lets a question be answered from a notification, without the app being open. What is seen in its chat alone can be refused there, and no
 * more.
 */
export async function pushRegisterApproval153(
  approval: Approval | null | undefined,
  detail: string,
  chatId: string,
  hasMore: boolean = false,
): Promise<boolean> {
  if (!approval?.id || state.pushEnabled153 !== true) return false
  const { id, title, kind } = approval
  // Who looks at the page needs no notification.
  const isSeen = isLookedAt()
  const asked = {
    approvalId: id,
    title: title || 'Approval',
    detail,
    chatId: chatId || '',
    kind: kind || 'ask',
    isSeen,
    hasMore,
  }
  return (await ask('approval', asked)).ok === true
}

/** Fetches what was decided in notifications and carries it out. True when there was anything. */
export async function pushDecisionsPickup153(): Promise<boolean> {
  const approvalIds = pendingApprovals105(state.approvals105).flatMap(({ id }) => id || [])
  if (approvalIds.length === 0) return false
  const { ok, decisions } = await ask('decisions', { approvalIds })
  const made = ok === true ? listOf(decisions).filter(isRecord) : []
  if (made.length === 0) return false
  const taken = applyPushDecisions153(made)
  // Should the relay not hear of it, the decision comes again and finds nothing that waits.
  if (taken.length > 0) await ask('decisions/consume', { approvalIds: taken })
  return true
}

/** The ids of those that were taken up. What was decided in the chat meanwhile stays decided. */
export function applyPushDecisions153(decisions: readonly Decision[]): string[] {
  const taken = decisions.flatMap(({ approvalId, action }) => {
    const id = textOf(approvalId)
    const isWaiting = pendingApprovals105(state.approvals105).some((one) => one.id === id)
    if (!id || !isWaiting || (action !== 'allow' && action !== 'deny')) return []
    decideApproval105(state.approvals105, id, action === 'allow' ? 'allowed' : 'denied')
    return id
  })
  if (taken.length > 0) save()
  return taken
}

/** Only the relay knows of notifications. Whatever goes wrong is an empty answer, and the next time tries again. */
async function ask(path: string, body: object): Promise<Record<string, unknown>> {
  if (!RELAY65) return {}
  try {
    const options = { method: 'POST', headers: hostedHeaders75(), body: JSON.stringify(body) }
    return recordOf(await (await fetch(`${RELAY65}/push/${path}`, options)).json())
  } catch {
    return {}
  }
}
