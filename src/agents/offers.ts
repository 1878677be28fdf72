import { effectiveEffort129 } from '#agents/built-in'
import { forksOf129 } from '#agents/forks'
import { recordLastSent132 } from '#agents/last-sent'
import { agentPosture129 } from '#agents/records'
import { selfChatPlace160 } from '#agents/self-chat-place'
import { r6ChannelBlock20 } from '#agents/step-set-up'
import { offer, onFirstCall } from '#core/late'
import type { Chat, Message } from '#core/records'

declare module '#core/records' {
  interface Chat {
    /** What the user has answered to a question that was asked in buttons. */
    r6QuestionAnswer20?: { text: string }
    /** A conversation from elsewhere, which is history here and gives no orders. */
    imported129?: boolean
  }
}

export interface SubJob {
  id: string
  title: string
}

const agents = {
  agentPosture129,
  effectiveEffort129,
  r6ChannelBlock20,
  forksOf129,
  recordLastSent132,
  /** Most users have no such place, and nothing is loaded for them. */
  async writeSelfChat160(chat: Chat): Promise<void> {
    if (selfChatPlace160().on) await (await import('#agents/self-chat')).writeSelfChat160(chat)
  },
  /** What a page that was closed too soon has left undone. */
  async finishCopies(): Promise<void> {
    const { on, unfinished } = selfChatPlace160()
    if (on && unfinished.length > 0) await (await import('#agents/self-chat')).catchUp()
  },
  ...onFirstCall(() => import('#agents/self-chat'), 'deleteSelfChat160'),
  ...onFirstCall(() => import('#agents/fork'), 'forkChat129'),
  ...onFirstCall(() => import('#agents/export'), 'exportChat129', 'exportChatCsv', 'exportChatMarkdown159'),
  ...onFirstCall(() => import('#agents/sent'), 'showSent132'),
  ...onFirstCall(() => import('#agents/agent-model'), 'r6ResolveModel20'),
  /** What a model is told that works on a record of `r6StartSubJob20`. */
  ...onFirstCall(() => import('#agents/runtime/jobs'), 'spawnInstructions'),
  /** A chat is named through a model, unless somebody has done so meanwhile. */
  ...onFirstCall(() => import('#agents/runtime/prompts'), 'titlePrompt', 'titleRaceGuard'),
}
type Agents = typeof agents

declare module '#core/late' {
  interface Offers extends Agents {}

  interface Wishes {
    /**
     * What the rules of the chat's agents and of the user say of a share, before the popup is shown. Of a chat that isn't
     * known, the rules of agents may refuse but not allow.
     */
    r6MergedDecision131(service: string, scopeKey: string, chatId?: string): { effect: 'allow' | 'deny' | 'ask' }
    /** Puts on record what runs apart from the user's turns, so that a restart can tell what never finished. */
    r6StartSubJob20(type: 'build' | 'subagent', title: string, metadata: object): SubJob | null
    r6SettleSubJob20(id: string, state: 'done' | 'failed' | 'cancelled'): SubJob | null
    r6AnswerQuestion20(chat: Chat, text: string): void
    /** Whoever plans, or watches over the tools, may forbid a call here. */
    r6HooksFor20(): {
      trigger(domain: string, event: string, payload: object): Promise<{ vetoed?: boolean }>
    } | null
    /** Keeps what a skill does and takes, for whoever lists skills. */
    r6SkillCommandDoc20(name: string, description: string, body: string): string | null
    /** How a skill is called; the fallback where nothing is kept of it. */
    r6SkillUsage20(name: string, fallback: string): string
    r6DrainInbox20(chatId: string, scope: 'input' | 'steer'): Promise<unknown>
    /** Posts the reports that a reload has kept back. */
    r6RecoverOutbox20(): Promise<void>
    compactionThinking131(chat: Chat): string
    /** What the chat's own tools and the plan mode add to the prompt. */
    r6AgentSystem20(chat: Chat): string | null
    r6PlanText20(chat: Chat): { text: string; once: boolean } | null
    /** The note that plan mode has been left has been given. */
    forgetPlanLeft20(chat: Chat): void
    /** Folds old messages into the chat's summary. The signal is for its model call: the user has asked for something. */
    runCompactionFold132(chat: Chat, stop?: AbortSignal): Promise<{ ok: boolean; reason?: string }>
    /** The build's files as they were before the message's turn: all or some of them, and back again. */
    revertStage132(chat: Chat, message: Message): void
    unrevertMessage131(chat: Chat, message: Message): object | null
    openDiffReview132(chat: Chat, message: Message): void
    openPartDelete132(chat: Chat, message: Message): void
  }
}

offer(agents)
