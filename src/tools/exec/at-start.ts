import { addPresses, whenRowStands } from '#chats/row-parts'
import { isAnswering } from '#core/running'
import { nowDoes } from '#models/abilities'
import { execNode76, sessionNode84 } from '#relay/nodes'

const follow = () => import('#tools/exec/follow')

// As far as is known: servers say so themselves.
nowDoes('commands', () => execNode76() !== null || sessionNode84() !== null)

// A program may go on while the page is loaded anew.
whenRowStands(async (_, message, chat) => {
  const { state } = message.terminal?.at(-1) ?? {}
  if ((state === 'running' || state === 'asking') && !isAnswering(chat.id)) (await follow()).followShell(chat, message)
})

addPresses({
  'data-shell-stop': async ({ chat }) => (await follow()).stopProgram(chat),
  'data-shell-answer': async ({ chat, message, row }) => {
    const field = row.querySelector<HTMLInputElement>('[data-shell-text]')
    if (field) await (await follow()).answerProgram(chat, message, field.value)
  },
})
