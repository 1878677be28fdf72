import { addPresses } from '#chats/row-parts'
import { late } from '#core/late'

const terminal = () => import('#understand/branches/terminal')

addPresses({
  'data-command-yes': async ({ chat, message }) => {
    if ((await terminal()).renewCommand(chat, message)) late.sendText?.('Run it', chat.id)
  },
  'data-command-no': async ({ chat, message }) => (await terminal()).declineCommand(chat, message),
})
