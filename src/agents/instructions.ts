import { agentRecord131 } from '#agents/agent-of-chat'
import { systemFallback } from '#agents/runtime/system-fallback'
import type { Agent, Chat } from '#core/records'
import { state } from '#core/state'
import { type Deed, isAble } from '#models/abilities'
import { channelForChat76, channelInstructions76 } from '#rules/records/spaces'
import { cut, textOf } from '#rules/text'

declare module '#core/records' {
  /** The agent of a whole space. Only a stored or imported state brings one. */
  interface Agent {
    model?: string
    permissions?: unknown[]
    systemPrompt?: string
  }
}

export function r6AgentForChat20(chat: Chat): Agent | null {
  const id = `agent-${channelForChat76(chat, state.projects)}`
  return state.r6Agents20.find((agent) => agent.id === id) ?? null
}

const tools: readonly [Deed, string][] = [
  ['search', 'search_web'],
  ['commands', 'run_command'],
  ['pages', 'fetch_url'],
]
/** A model at home would otherwise have no room left for the talk. */
const longestWords = 4000

/** The instructions of the agent that answers. Without any, the agent of the space is told what it has at hand. */
export function r6AgentSystem20(chat: Chat): string | null {
  const own = state.teamAgents129.find(({ id }) => id === agentRecord131(chat).id)
  const agent = r6AgentForChat20(chat)
  // A team's file may have brought the same ones for the space and for its agent.
  const told = channelInstructions76(chat, state.channels76, state.projects)
  const words = [own?.systemPrompt, agent?.systemPrompt].map((text) => textOf(text).trim())
  if (words.some(Boolean)) {
    const fresh = words.filter((text) => text && text !== told).join('\n\n')
    return fresh && `Instructions of the user for this agent:\n${cut(fresh, longestWords)}`
  }
  if (!agent) return null
  return systemFallback(
    '',
    tools.flatMap(([deed, name]) => (isAble(deed) ? name : [])),
  )
}
