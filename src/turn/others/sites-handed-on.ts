import { sitesOfOthers } from '#chats/known-addresses'
import { isOddEnding, isWellKnown } from '#rules/pages/known-sites'
import { sitesIn } from '#rules/safety/reach'
import { wantsMoneyOrSignIn } from '#rules/safety/secret-names'
import type { AnsweringTurn } from '#talk/turn-record'
import { othersIn } from '#turn/others/commands-of-others'

/**
 * "Hi mum, pay the fee at parcel-fee.example": the user reads below it whence that is, and whoever is handed it reads the message alone. Where nobody
 * pays or signs in, it needs no word.
 */
export function namesSiteOfOthers(
  turn: Pick<AnsweringTurn, 'answer' | 'chat' | 'fileContext' | 'toolContext'>,
  reply: string,
): boolean {
  const { answer, chat } = turn
  if (!wantsMoneyOrSignIn(reply)) return false
  const others = othersIn(turn).toLowerCase()
  const isStrange = (site: string) => others.includes(site) && (!isWellKnown(site) || isOddEnding(site))
  const talk = { ...chat, messages: [...chat.messages, answer] }
  return sitesOfOthers(sitesIn(reply).filter(isStrange), talk).length > 0
}
