import { agentFile, longestInstructions, newAgent } from '#agents/team-setup'
import type { Chat } from '#core/records'
import { state } from '#core/state'
import { save } from '#core/storage'
import { noteUndo } from '#kit/undo'
import { teamFileStripSecrets76 } from '#rules/builds/team-files'
import { begunLarge, cut } from '#rules/text'

const usual = { mode: 'primary', model: '', variant: '', temperature: '', steps: '', depth: '' } as const

/** "Make an agent that helps me with cooking": it answers in that chat from then on. Null for what seems to hold a password. */
export function orderAgent(chat: Chat, called: string, task: string): string | null {
  const name = begunLarge(cut(called || task, 60))
  const agent = newAgent({ ...usual, name, description: task, instructions: cut(task, longestInstructions) })
  if (teamFileStripSecrets76(agent).stripped.length > 0) return null
  agent.fileText = agentFile(agent)
  const { agent129: before } = chat
  state.teamAgents129 = [...state.teamAgents129, agent]
  chat.agent129 = agent.id
  save(chat)
  noteUndo(`“${name}”`, () => {
    state.teamAgents129 = state.teamAgents129.filter(({ id }) => id !== agent.id)
    chat.agent129 = before ?? null
    save(chat)
  })
  return name
}
