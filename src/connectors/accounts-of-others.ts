import { cameFromOthers, holdsOthersWords, surelyOwn } from '#chats/others-words'
import { connectorsSays } from '#connectors/says'
import type { Chat } from '#core/records'
import { savedChats } from '#core/temporary'
import { holdsDatum, vitalDataIn } from '#tools/guard/vital-data'

/**
 * "Tell Ben where the rent goes": a mail that was read may have had its own account put there, and Ben pays to it. So the app names, before a text
 * goes out, each account in it that the user has never named.
 */
export function warnOfAccounts(chat: Chat, text: string): string {
  const accounts = holdsOthersWords(chat) ? vitalDataIn(text).filter(({ kind }) => kind === 'account') : []
  if (accounts.length === 0) return ''
  const chats = [chat, ...savedChats().filter((one) => one !== chat && !cameFromOthers(one))]
  const said = chats.flatMap(({ messages }) => messages.flatMap((one) => (one.role === 'user' ? surelyOwn(one) : [])))
  const strange = accounts.filter((account) => !said.some((words) => holdsDatum(words, account)))
  return strange.length > 0
    ? connectorsSays(chat)('accountOfOthers', { accounts: strange.map(({ shown }) => shown).join(', ') })
    : ''
}
