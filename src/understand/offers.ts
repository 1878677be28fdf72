/*
 * Registers two command buttons, and offers functions for mail addressees and photo editing
 * through `late`, as soon as the module is imported. The modules behind them are reached by
 * dynamic imports inside functions, not loaded along with this one.
 */
import { addPresses } from '#chats/messages/row-parts'
import { late, offer, onFirstCall } from '#core/late'

const terminal = () => import('#understand/branches/commands')

addPresses({
  'data-command-yes': async ({ chat, message }) => {
    const [{ renewCommand }, { runIt }] = await Promise.all([terminal(), import('#understand/typed-command')])
    // Nothing is sent when renewCommand gives back a falsy value.
    if (renewCommand(chat, message)) late.sendText?.(runIt, chat.id)
  },
  'data-command-no': async ({ chat, message }) => (await terminal()).declineCommand(chat, message),
})

/** Whose address is meant by a name. */
const people = onFirstCall(() => import('#understand/branches/mail-people'), 'addresseeOf', 'isSomebody')
const photos = onFirstCall(() => import('#understand/branches/photos'), 'editByHand')
type Understanding = typeof people & typeof photos
declare module '#core/late' {
  interface Offers extends Understanding {}
}
offer({ ...people, ...photos })
