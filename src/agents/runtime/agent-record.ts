import { listOf, recordOf } from '#rules/record'
import { textOf } from '#rules/text'

export const depths = ['quick', 'standard', 'deep'] as const
export type Depth = (typeof depths)[number]

export interface AgentRecord {
  id: string
  name: string
  description: string
  mode: 'primary' | 'subagent'
  hidden: boolean
  /** A model's id; empty leaves the choice as it is. */
  model: string
  variant: string
  temperature: number | null
  steps: number | null
  depth: Depth | ''
  permissions: unknown[]
  systemPrompt: string
}

/** An agent as somebody has described it, who may have left out anything. */
export function readAgent(definition: unknown): AgentRecord {
  const given = recordOf(definition)
  const steps = within(given.steps, 1, 100)
  return {
    id: textOf(given.id),
    name: textOf(given.name),
    description: textOf(given.description),
    mode: given.mode === 'subagent' ? 'subagent' : 'primary',
    hidden: Boolean(given.hidden),
    model: textOf(given.model),
    variant: textOf(given.variant),
    temperature: within(given.temperature, 0, 2),
    steps: steps && Math.trunc(steps),
    depth: depths.find((depth) => depth === given.depth) ?? '',
    permissions: listOf(given.permissions),
    systemPrompt: textOf(given.systemPrompt),
  }
}

/** What is out of its range is left to the model's own server, and not pushed to the next number. */
function within(value: unknown, least: number, most: number): number | null {
  return typeof value === 'number' && value >= least && value <= most ? value : null
}

/** The same with an id and a name, for one that is new. */
export function agentRecord(definition: unknown): AgentRecord {
  const agent = readAgent(definition)
  return { ...agent, id: agent.id || `agent-${Date.now().toString(36)}`, name: agent.name || 'Agent' }
}

/** Those that the user can talk to. The others work for these. */
export function pickerAgents(definitions: unknown): AgentRecord[] {
  return listOf(definitions)
    .map(agentRecord)
    .filter(({ mode, hidden }) => mode === 'primary' && !hidden)
}
