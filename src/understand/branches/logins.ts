import { guard } from '#core/guard'
import { late } from '#core/late'
import { loginAsk } from '#rules/asks/login-asks'
import { classifyUrlIntent, isBareUrlTurn } from '#rules/asks/page-wanted'
import { intentTextOf, withoutGreeting } from '#rules/asks/turn-text'
import type { Asked, Outcome } from '#talk/given-to-branches'
import { nothingDone, say } from '#talk/say'
import { readPage } from '#understand/branches/read-page'

/** An address in the message is there to be read or opened: by itself it asks nothing of the saved logins. */
export async function answerLogins(asked: Asked): Promise<Outcome> {
  const { text, chat, understanding, fromUser } = asked
  const ask = loginAsk(withoutGreeting(intentTextOf(text)))
  if (ask && 'order' in ask) return fromUser ? say(chat, (await late.tendLogins?.(ask, chat, text)) ?? '') : nothingDone
  if (!ask && ['read', 'open'].includes(classifyUrlIntent(text))) {
    return isBareUrlTurn(text) ? readPage(asked) : { handled: false }
  }
  const answer = understanding.vault_query && (await late.answerVaultQuery20?.(chat, understanding.vault_query))
  return answer ? say(chat, answer) : null
}

/** The question about saved logins came in a broken form, so the model answers it from what there really is. */
export async function tellLogins(): Promise<Outcome> {
  const hosts = await guard('Reading the saved logins', async () => (await late.vaultHostsContext74?.()) ?? null, null)
  if (hosts) return { handled: false, vaultToolCtx: hosts }
  const vaultToolCtx =
    hosts === ''
      ? '[No saved logins are recorded — tell the user plainly, in your own words, that no logins are saved yet. Do not invent any saved login or account.]'
      : '[The saved-login vault could not be reached just now — say plainly you could not check it, and do not guess at what is saved.]'
  return { handled: false, vaultToolCtx }
}
