import { AGENTS129 } from '#agents/built-in'
import { type AgentRecord, type Depth, readAgent } from '#agents/runtime/agent-record'
import type { Chat, TeamAgent } from '#core/records'
import { state } from '#core/state'

declare module '#core/records' {
  /** An agent that the user has made or taken from a team's file. */
  interface TeamAgent {
    name?: string
    description?: string
    mode?: 'primary' | 'subagent'
    /** A model's id; none leaves the choice as it is. */
    model?: string
    variant?: string
    temperature?: number | null
    steps?: number | null
    depth?: string
    hidden?: boolean
    fileText?: string
    createdAt?: number
    permissions?: unknown[]
    systemPrompt?: string
  }
}

/** What the model is told of each. */
export const depthLines: Record<Depth, string> = {
  quick: 'Be quick: skim the top sources and report briefly.',
  standard: '',
  deep: 'Be thorough: read widely, check several sources, and report with detail.',
}

export interface PickableAgent
  extends Pick<AgentRecord, 'id' | 'name' | 'model' | 'variant' | 'temperature' | 'steps' | 'depth'> {
  desc: string
  source: 'builtin' | 'team'
}

/** The built-in agents, then those of the user that one can talk to. */
export function pickableAgents131(): PickableAgent[] {
  const own = state.teamAgents129.map(recordOf).filter(({ id, mode, hidden }) => id && mode === 'primary' && !hidden)
  const entry = (source: PickableAgent['source']) => {
    return ({ id, name, description: desc, model, variant, temperature, steps, depth }: AgentRecord) => {
      return { id, name: name || 'Agent', desc, model, variant, temperature, steps, depth, source }
    }
  }
  return [...AGENTS129.map(recordOf).map(entry('builtin')), ...own.map(entry('team'))]
}

export function pickableAgentIds131(): string[] {
  return pickableAgents131().map(({ id }) => id)
}

/** An agent that is gone, or can no longer be picked, counts as General. */
export function agent129({ agent129: id }: Chat): string {
  return id && pickableAgentIds131().includes(id) ? id : 'general'
}

/** All that is known of the agent that answers in a chat. */
export function agentRecord131(chat: Chat): AgentRecord {
  const id = agent129(chat)
  const record = recordOf(teamAgent(id) ?? AGENTS129.find((agent) => agent.id === id)!)
  return { ...record, name: record.name || id, depth: id === 'explore' ? exploreDepth131(chat) : record.depth }
}

/** One that was taken from a file has its words there. */
function recordOf(agent: TeamAgent): AgentRecord {
  const record = readAgent(agent)
  return { ...record, systemPrompt: record.systemPrompt || agent.fileText || '' }
}

export function exploreDepth131(chat: Chat): Depth {
  const depths = [chat.exploreDepth131, teamAgent(agent129(chat))?.depth]
  return depths.filter(isDepth).find((depth) => depth !== 'standard') ?? 'standard'
}

export function exploreDepthLine131(chat: Chat): string {
  return depthLines[exploreDepth131(chat)]
}

/** How the chat's agent is to go about things. What one of the user's own is for stands in their words. */
export function agentPosture129(chat: Chat): string {
  const { id, name, description, depth } = agentRecord131(chat)
  const builtIn = !teamAgent(id) && AGENTS129.find((agent) => agent.id === id)
  const task = description && `In this chat you are the agent "${name}". Your task: ${description}`
  const lines = builtIn ? [builtIn.posture, id === 'explore' && exploreDepthLine131(chat)] : [task, depthLine(depth)]
  return lines.filter(Boolean).join(' ')
}

function depthLine(depth: string): string {
  return isDepth(depth) ? depthLines[depth] : ''
}

function teamAgent(id: string): TeamAgent | undefined {
  return state.teamAgents129.find((agent) => agent.id === id)
}

function isDepth(value: unknown): value is Depth {
  return typeof value === 'string' && Object.hasOwn(depthLines, value)
}
