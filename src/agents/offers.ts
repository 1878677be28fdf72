import { r6ResolveModel20 } from '#agents/agent-model'
import { agent129, agentPosture129 } from '#agents/agent-of-chat'
import { effectiveEffort129 } from '#agents/built-in'
import { r6AgentSystem20 } from '#agents/instructions'
import { forgetPlanLeft20, r6PlanText20 } from '#agents/runtime-state'
import { r6ChannelBlock20 } from '#agents/told-of-space'
import { offer, onFirstCall } from '#core/late'
import type { Chat } from '#core/records'
import { state } from '#core/state'
import { save } from '#core/storage'

declare module '#core/records' {
  interface Chat {
    /** What the user has answered to a question that was asked in buttons. */
    r6QuestionAnswer20?: { text: string }
  }
}

const questions = () => import('#agents/questions')

const agents = {
  agent129,
  agentPosture129,
  r6AgentSystem20,
  r6PlanText20,
  forgetPlanLeft20,
  /** The buttons go at once; what was picked is read before the model is asked. */
  async r6AnswerQuestion20(chat: Chat, text: string): Promise<void> {
    const { r6PendingQuestion20: question } = chat
    if (!question) return
    delete chat.r6PendingQuestion20
    chat.r6QuestionAnswer20 = (await questions()).readAnswer(question, text)
    save(chat)
  },
  ...onFirstCall(questions, 'r6AskQuestion20'),
  ...onFirstCall(() => import('#agents/who-may-what'), 'r6MergedDecision131'),
  ...onFirstCall(() => import('#agents/skill-docs'), 'r6SkillCommandDoc20', 'r6SkillUsage20'),
  effectiveEffort129,
  r6ChannelBlock20,
  r6ResolveModel20: async (...wanted: Parameters<typeof r6ResolveModel20>) => r6ResolveModel20(...wanted),
  /** Puts on record what runs apart from the user's turns, so that a restart can tell what never finished. */
  ...onFirstCall(() => import('#agents/unfinished-jobs'), 'r6StartSubJob20', 'r6SettleSubJob20'),
  /** What a model is told that works on such a record. */
  ...onFirstCall(() => import('#agents/runtime/jobs'), 'spawnInstructions'),
  /** Posts the reports that a reload has kept back, and tells what else it has broken off. */
  async settleFormerWork(): Promise<void> {
    const isLeft = (row: object) => 'state' in row && (row.state === 'running' || row.state === 'pending')
    if (![...state.r6SubagentJobs20, ...state.r6OutboxRows20].some(isLeft)) return
    const { checkSurvivingSubagentJobs132, r6RecoverOutbox20 } = await import('#agents/unfinished-jobs')
    await checkSurvivingSubagentJobs132()
    await r6RecoverOutbox20()
  },
  /** A chat is named through a model, unless somebody has done so meanwhile. */
  ...onFirstCall(() => import('#agents/runtime/prompts'), 'titlePrompt', 'titleRaceGuard'),
}
type Agents = typeof agents

declare module '#core/late' {
  interface Offers extends Agents {}
}

offer(agents)
