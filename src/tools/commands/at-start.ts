import { messageKey } from '#chats/message'
import { addPresses, whenRowStands } from '#chats/messages/row-parts'
import { offer } from '#core/late'
import type { Chat } from '#core/records'
import { isAnswering } from '#core/running'
import { nowDoes } from '#models/abilities'
import { execNode76, sessionNode84 } from '#relay/nodes'

const follow = () => import('#tools/commands/follow')

// As far as is known: servers say so themselves.
nowDoes(
  'commands',
  () => execNode76() !== null || sessionNode84() !== null,
  'The app runs a command when the user sends it, as in: run `node -v`.',
)

// A program may go on while the page is loaded anew.
whenRowStands(async (_, message, chat) => {
  const { state } = message.terminal?.at(-1) ?? {}
  if ((state === 'running' || state === 'asking') && !isAnswering(chat.id))
    (await follow()).followShell(chat.id, messageKey(message))
})

const shells = {
  /** The chat is being deleted, and what its commands have made goes with it. */
  async forgetShell(chat: Chat): Promise<void> {
    if (chat.messages.some(({ terminal }) => terminal))
      await (await import('#tools/commands/shell')).forgetShell(chat.id)
  },
}
type Shells = typeof shells
declare module '#core/late' {
  interface Offers extends Shells {}
}
offer(shells)

addPresses({
  'data-shell-stop': async ({ chat, message }) => (await follow()).stopProgram(chat, message),
  'data-shell-answer': async ({ chat, message, row }) => {
    const field = row.querySelector<HTMLInputElement>('[data-shell-text]')
    if (field) await (await follow()).answerProgram(chat, message, field.value)
  },
})
