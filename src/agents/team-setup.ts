import { type NamedProject, namedProjects, spaceName } from '#chats/lists/projects'
import { newId } from '#core/ids'
import type { Channel, TeamAgent } from '#core/records'
import { openChat, state } from '#core/state'
import { noteRules } from '#memory/of-others'
import { type TeamFile, type TeamSetup, teamFileBuild76, teamFileStripSecrets76 } from '#rules/builds/team-files'
import { channelForChat76 } from '#rules/records/spaces'
import { cut } from '#rules/text'

declare module '#core/records' {
  interface Project {
    routines?: { name: string; paused?: boolean }[]
  }
}

export const longestInstructions = 2000
const longestProjectName = 40
const longestName = 60
const mostMembers = 20

/** Where a team's file can be put to use: Work, Personal and each project. */
export function teamTargets(): [id: string, name: string][] {
  return [
    ['work', 'Work'],
    ['personal', 'Personal'],
    ...namedProjects().map(({ id, name }): [string, string] => [id, name]),
  ]
}

export function teamTarget(id: string): Channel | NamedProject | undefined {
  return (
    namedProjects().find((project) => project.id === id) ??
    (id === 'work' || id === 'personal' ? state.channels76[id] : undefined)
  )
}

/** The space of the open chat, and how many texts that look like secrets were left out. */
export function exportedSetup(): { id: string; text: string; stripped: number } {
  const id = channelForChat76(openChat(), state.projects)
  const target = teamTarget(id)!
  const setup: TeamSetup = {
    name: 'name' in target ? target.name : `${spaceName(id)} team setup`,
    instructions: target.instructions ?? '',
    members: target.members ?? [],
    routines: (target.routines ?? []).map(({ name }) => name),
    projects: namedProjects().map(({ name }) => name),
  }
  const { cleaned, stripped } = teamFileStripSecrets76(setup)
  const filled = (list: string[] = []) => list.filter(Boolean)
  const { members, routines, projects } = cleaned
  const lists = { members: filled(members), routines: filled(routines), projects: filled(projects) }
  return { id, text: teamFileBuild76({ ...cleaned, ...lists }), stripped: stripped.length }
}

const holdsAgent = ({ agentMode, agentModel }: TeamFile) => Boolean(agentMode || agentModel)

/** The file of one agent alone, which changes no space: its instructions are the agent's own. */
export function isOneAgent(file: TeamFile): boolean {
  const { members, routines, projects } = file
  return holdsAgent(file) && [...members, ...routines, ...projects].length === 0
}

/** After the user's yes: nothing of it runs, and nothing is connected. */
export function applyTeamFile(file: TeamFile, targetId: string): void {
  // Names stand in the prompt as well.
  noteRules([cut(file.name, longestName), file.description, file.instructions, ...file.projects, ...file.routines])
  const target = isOneAgent(file) ? undefined : teamTarget(targetId)
  if (target) {
    if (file.instructions) target.instructions = cut(file.instructions, longestInstructions)
    const members = target.members ?? []
    target.members = [...new Set([...members, ...file.members])].slice(0, Math.max(mostMembers, members.length))
    const routines = target.routines ?? []
    // A file says it behind each name.
    const names = new Set(file.routines.map((name) => name.replace(/(?: \(paused\))+$/, '')))
    for (const { name } of routines) names.delete(name)
    target.routines = [...routines, ...Array.from(names, (name) => ({ name, paused: true }))]
  }
  for (const name of file.projects) {
    if (namedProjects().some((project) => project.name === name)) continue
    const id = newId('proj-')
    state.projects[id] = { id, name: cut(name, longestProjectName), chats: [], instructions: '', members: [] }
  }
  if (holdsAgent(file)) state.teamAgents129 = [...state.teamAgents129, agentOf(file)]
}

function agentOf(file: TeamFile): TeamAgent {
  return {
    ...newAgent({
      name: file.name,
      description: file.description,
      instructions: file.instructions,
      mode: file.agentMode === 'subagent' ? 'subagent' : 'primary',
      model: file.agentModel,
      variant: file.agentVariant,
      temperature: file.agentTemperature,
      steps: file.agentSteps,
      depth: file.agentDepth,
    }),
    hidden: file.agentHidden.toLowerCase() === 'true',
  }
}

/** As a form or a file has it: numbers are still text. */
export interface AgentDraft {
  name: string
  description: string
  /** What the model is told of how to answer. */
  instructions: string
  mode: 'primary' | 'subagent'
  model: string
  variant: string
  temperature: string
  steps: string
  depth: string
}

export function newAgent({
  name,
  description,
  instructions,
  mode,
  model,
  variant,
  temperature,
  steps,
  depth,
}: AgentDraft): TeamAgent {
  return {
    id: `agent129-${Date.now().toString(36)}`,
    name: cut(name, longestName) || 'Agent',
    description: cut(description, 200),
    systemPrompt: cut(instructions.trim(), longestInstructions),
    mode,
    model,
    variant: cut(variant.trim(), 120),
    temperature: numberWithin(temperature, 0, 2),
    steps: numberWithin(steps, 1, 100, Math.trunc),
    depth: depth === 'quick' || depth === 'deep' ? depth : '',
    hidden: false,
    fileText: '',
    createdAt: Date.now(),
  }
}

/** Null for whatever is no number in this range. */
function numberWithin(text: string, least: number, most: number, round = (value: number) => value): number | null {
  const value = text.trim() ? round(Number(text)) : Number.NaN
  return value >= least && value <= most ? value : null
}

/** Gives the agent's file. Empty where one seems to hold a password, which would be handed on with it: then there is no such agent. */
export function addAgent(agent: TeamAgent): string {
  if (teamFileStripSecrets76(agent).stripped.length > 0) return ''
  const fileText = agentFile(agent)
  state.teamAgents129 = [...state.teamAgents129, { ...agent, fileText }]
  return fileText
}

/** The agent's own file, for another device or somebody else. */
function agentFile({
  name,
  description,
  systemPrompt,
  mode,
  model,
  variant,
  temperature,
  steps,
  depth,
}: TeamAgent): string {
  return teamFileBuild76({
    name,
    description,
    instructions: systemPrompt,
    agentMode: mode,
    agentModel: model,
    agentVariant: variant,
    agentTemperature: temperature?.toString(),
    agentSteps: steps?.toString(),
    agentDepth: depth,
  })
}
