/*
 * Draws the rows for a chat's agent, explore depth and effort, and stores what is picked in them.
 * The name of each row is also a key of usual and a field of the chat, so the three have to stay
 * the same for chooseWay to accept a choice.
 */
import { agent129, depthLines, exploreDepth131, pickableAgents131 } from '#agents/agent-of-chat'
import { EFFORTS129, effectiveEffort129, effortLabel129 } from '#agents/built-in'
import type { Chat } from '#core/records'
import type { Markup } from '#kit/markup'
import { choiceRow } from '#kit/setting-rows'

/** How a chat's questions are gone about, beside the model that answers them. */
export function wayRows(chat: Chat): Markup[] {
  const agents = pickableAgents131()
  const agent = agent129(chat)
  // 'standard' becomes 'Standard'; an empty id would throw here.
  const words = (id: string) => id[0]!.toUpperCase() + id.slice(1)
  return [
    choiceRow({
      title: 'Agent',
      about: agents.find(({ id }) => id === agent)?.desc,
      name: 'agent129',
      chosen: agent,
      options: agents.map(({ id, name }) => [id, name]),
    }),
    ...(agent === 'explore'
      ? [
          choiceRow({
            title: 'Explore depth',
            name: 'exploreDepth131',
            chosen: exploreDepth131(chat),
            options: Object.keys(depthLines).map((depth) => [depth, words(depth)]),
          }),
        ]
      : []),
    choiceRow({
      title: 'Effort',
      about: 'How long it thinks before it answers',
      name: 'effort129',
      chosen: effectiveEffort129(chat),
      options: EFFORTS129.map((effort) => [effort, effortLabel129(effort)]),
    }),
  ]
}

/** What a chat has when nothing was chosen. It isn't stored. */
const usual = { agent129: 'general', exploreDepth131: 'standard', effort129: 'off' } as const

/** True when it was one of these choices. */
export function chooseWay(chat: Chat, name: string, value: string): boolean {
  // Object.hasOwn keeps inherited names such as 'toString' from passing as a choice.
  if (!Object.hasOwn(usual, name)) return false
  const field = name as keyof typeof usual
  // The default is stored as null: effort129 set to 'off' gives null, while 'high' is stored as
  // 'high'.
  chat[field] = value === usual[field] ? null : value
  return true
}
