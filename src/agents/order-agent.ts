import { addAgent, newAgent } from '#agents/team-setup'
import type { Chat } from '#core/records'
import { state } from '#core/state'
import { save } from '#core/storage'
import { noteUndo } from '#kit/undo'
import { begunLarge } from '#rules/text'

const usual = { mode: 'primary', model: '', variant: '', temperature: '', steps: '', depth: '' } as const

/** "Make an agent that helps me with cooking": it answers in that chat from then on. Null for what seems to hold a password. */
export function orderAgent(chat: Chat, called: string, task: string): string | null {
  const agent = newAgent({ ...usual, name: begunLarge(called || task), description: task, instructions: task })
  const { id: own, name = '' } = agent
  if (!addAgent(agent)) return null
  const { agent129: before } = chat
  chat.agent129 = own
  save(chat)
  noteUndo(`“${name}”`, () => {
    state.teamAgents129 = state.teamAgents129.filter(({ id }) => id !== own)
    chat.agent129 = before ?? null
    save(chat)
  })
  return name
}
