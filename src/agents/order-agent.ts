import { addAgent, newAgent } from '#agents/team-setup'
import type { Chat, TeamAgent } from '#core/records'
import { state } from '#core/state'
import { save } from '#core/storage'
import { noteUndo } from '#kit/undo'
import { foldName } from '#rules/language/names'
import { begunLarge, inQuotes } from '#rules/text'

const usual = { mode: 'primary', model: '', variant: '', temperature: '', steps: '', depth: '' } as const

/** "Make an agent that helps me with cooking": it answers in that chat from then on. Null for what seems to hold a password. */
export function orderAgent(chat: Chat, called: string, task: string): string | null {
  const agent = newAgent({ ...usual, name: begunLarge(called || task), description: task, instructions: task })
  if (!addAgent(agent)) return null
  return answersIn(chat, agent, () => {
    state.teamAgents129 = state.teamAgents129.filter(({ id }) => id !== agent.id)
  })
}

/** "Use Coach in this chat". Null where no agent is called like that. */
export function pickAgent(chat: Chat, called: string): string | null {
  const name = foldName(called)
  const agent = name && state.teamAgents129.find((one) => foldName(one.name ?? '') === name)
  return agent ? answersIn(chat, agent) : null
}

function answersIn(chat: Chat, { id, name = '' }: TeamAgent, undo?: () => void): string {
  const { agent129: before } = chat
  chat.agent129 = id ?? null
  save(chat)
  noteUndo(inQuotes(name), () => {
    undo?.()
    chat.agent129 = before ?? null
    save(chat)
  })
  return name
}
