import { lvTaskWorking33 } from '#browser/task/latest'
import type { Authorization } from '#builder/job/job-record'
import { isBuilding } from '#builder/job/lock'
import type { BuildSpec } from '#builder/plan/requirements'
import type { StagedPlan } from '#builder/plan/shown-plan'
import type { Chat } from '#core/records'
import type { HoldState } from '#rules/asks/latest-request'
import type { Understanding } from '#wishes/intents'

export type Stage =
  | 'LISTENING'
  | 'HOLD'
  | 'AWAITING_DESCRIPTION'
  | 'AWAITING_SPEC_CONFIRMATION'
  | 'AWAITING_PLAN_APPROVAL'
  | 'AWAITING_AUTHORISATION'
  | 'BUILDING'

/** Where a chat stands in the talk about a build, and what waits there for the user's yes. */
export interface Conversation extends HoldState {
  stage: Stage
  holdBuilds: boolean
  buildPermission20: 'NONE' | 'GRANTED' | 'CONSUMED'
  specConfirmed20: boolean
  planApproved20: boolean
  pendingTerminal20: PendingCommand | null
  revision20: number
  /** What is to be built, as it was shown to the user last. */
  stagedSpec20?: BuildSpec | null
  /** The plan that was shown last; the stage tells whether it waits for a yes. */
  stagedPlan20?: StagedPlan | null
  /** The user has said no to that plan, and may still want it after all. */
  isDeclined?: boolean
  /** What was found in the browser for the next build. The user says what it is for. */
  seedSpec20?: BuildSpec | null
  /** Of the chat's current build. */
  lastAuthorization20?: Authorization | null
  /** The description has moved while a plan waits for its yes. */
  pendingReconciliation35?: { at: number; revision20: number } | null
  /** The one question about an empty description has been asked. */
  clarificationAsked114?: true
  /** What the message of this turn wants changed of the finished build. It is taken up once. */
  pendingUpdate20?: { text: string; requirements: Understanding['requirements'] } | null
}

/** A command that was shown, and runs only after the user's yes. */
export interface PendingCommand {
  command: string
  cwd: string
  project: string
  target: string
  env: string
  hash: string
  createdAt: number
  jobId: string | null
  expiresAt: number
}

declare module '#core/records' {
  interface Chat {
    conv20?: Conversation
    /** When the hold that the user set lapses; a chat that was born on hold has none. */
    holdUntil20?: number
    buildHold?: boolean
  }
}

export function ensureConversationState20(chat: Chat): Conversation {
  chat.conv20 ??= {
    stage: 'LISTENING',
    // What came here from another chat or device was ordered there.
    holdBuilds: !chat.buildJob?.jobId20,
    buildPermission20: 'NONE',
    specConfirmed20: false,
    planApproved20: false,
    pendingTerminal20: null,
    revision20: 0,
  }
  return chat.conv20
}

/** The one way to change it. Each change makes a new record, so read `chat.conv20` afresh after every step. */
export function transitionConversationState20(chat: Chat, patch: Partial<Conversation> = {}): Conversation {
  const before = ensureConversationState20(chat)
  const next: Conversation = { ...before, ...patch }
  if (patch.holdBuilds && before.buildPermission20 === 'GRANTED') next.buildPermission20 = 'NONE'
  if ('holdBuilds' in patch) chat.buildHold = Boolean(next.holdBuilds)
  chat.conv20 = next
  return next
}

/** A plan that was shown meanwhile still waits for its yes, whatever the hold did. */
export function releaseExpiredHold(chat: Chat): void {
  if (!chat.holdUntil20 || Date.now() <= chat.holdUntil20) return
  delete chat.holdUntil20
  const { stage } = ensureConversationState20(chat)
  const back = stage === 'HOLD' || stage === 'AWAITING_DESCRIPTION'
  transitionConversationState20(chat, { holdBuilds: false, ...(back && { stage: 'LISTENING' }) })
}

export function turnState20(chat: Chat): 'building' | 'browser' | 'idle' {
  if (isBuilding(chat)) return 'building'
  return chat.messages.some((message) => lvTaskWorking33(message)) ? 'browser' : 'idle'
}
