import { state } from '#core/state'
import { save } from '#core/storage'
import { saidOutright } from '#memory/facts/learn-by-words'
import { parseRename103 } from '#memory/facts/name-for-assistant'
import type { Asked, Outcome } from '#talk/given-to-branches'
import { say } from '#talk/say'
import { understandSays } from '#understand/says'

export async function renameAssistant({ text, said, chat, understanding }: Asked): Promise<Outcome> {
  const name = parseRename103(understanding.rename, text)
  if (isNoOrder(text, name?.toLowerCase())) return { handled: false }
  const says = understandSays(said)
  if (!name) return say(chat, says('notNamed'))
  state.assistantName76 = name
  save()
  return say(chat, says('named', { name }))
}

/** "My name is Ann" and "What's your name?" are easily taken for one. */
function isNoOrder(text: string, name = ''): boolean {
  if (name && saidOutright(text).name?.text.toLowerCase() === name) return true
  return text.trim().endsWith('?') && !(name && text.toLowerCase().includes(name))
}
