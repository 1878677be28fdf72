import { readyToSay } from '#core/says'
import { state } from '#core/state'
import { toast132 } from '#kit/toasts'
import { tellingOf } from '#rules/language/languages'
import { shorten } from '#rules/text'
import { scheduleSays } from '#schedule/says'
import type { Firing } from '#schedule/what-is-due'

/** Nobody sees from the library or the settings what comes into a chat. It's told there too, until they are left. */
export async function tellOverScreen({ text, chatId }: Pick<Firing, 'text' | 'chatId'>): Promise<void> {
  if (!document.querySelector(':is(.screen, .settings-desk).open')) return
  const telling = tellingOf(text, state.chats[chatId]?.messages ?? [])
  await readyToSay(telling)
  toast132({ message: scheduleSays(telling)('isDue', { text: shorten(text, 120), when: false }), stays: true })
}
