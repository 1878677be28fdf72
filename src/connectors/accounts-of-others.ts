import { cameFromOthers, holdsOthersWords, vouchedFor } from '#chats/others-words'
import { connectorsSays } from '#connectors/says'
import type { Chat } from '#core/records'
import { savedChats } from '#core/temporary'
import { ownRecords } from '#memory/records-for-question'
import { holdsDatum, type VitalDatum, vitalDataIn } from '#tools/guard/vital-data'

/**
 * "Tell Ben where the rent goes": a mail that was read may have had its own account put there, and Ben pays to it. So the app names, before a text
 * goes out, each account in it that the user has never named.
 */
export function warnOfAccounts(chat: Chat, text: string): string {
  const accounts = holdsOthersWords(chat) ? vitalDataIn(text).filter(({ kind }) => kind === 'account') : []
  if (accounts.length === 0) return ''
  const chats = [chat, ...savedChats().filter((one) => one !== chat && !cameFromOthers(one))]
  const messages = chats.flatMap((one) => one.messages).filter(({ role }) => role === 'user')
  const kept = ownRecords()
  const isNamed = (account: VitalDatum) =>
    kept.some((text) => holdsDatum(text, account)) ||
    messages.some((one) => holdsDatum(one.content, account) && holdsDatum(vouchedFor(one), account))
  const strange = accounts.filter((account) => !isNamed(account))
  if (strange.length === 0) return ''
  const shown = strange.map(({ shown }) => shown).join(', ')
  // A bill that is passed on is known by its sender. Where the user has once named another account, that is no longer all there is to say.
  const told = chat.messages.findLast(
    ({ whence, content }) => whence && strange.every((account) => holdsDatum(content, account)),
  )
  return told?.whence && !told.byRecord
    ? told.whence.replace(/[.。]$/, (end) => (end === '。' ? `：${shown}` : `: ${shown}`))
    : connectorsSays(chat)('accountOfOthers', { accounts: shown })
}
