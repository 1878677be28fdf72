import { sitesOfOthers } from '#chats/known-addresses'
import { isOddEnding, isWellKnown } from '#rules/pages/known-sites'
import { sitesIn } from '#rules/safety/reach'
import { wantsMoneyOrSignIn } from '#rules/safety/secret-names'
import type { AnsweringTurn } from '#talk/turn-record'
import { othersIn } from '#turn/commands-of-others'

/**
 * "Hi mum, pay the fee at parcel-fee.example": the user reads below it whence that is, and whoever is handed it reads the message alone. Where nobody
 * pays or signs in, it needs no word.
 */
export function noteSites(turn: AnsweringTurn, reply: string = turn.answer.content): void {
  const { answer, chat } = turn
  if (!wantsMoneyOrSignIn(reply)) return
  const others = othersIn(turn).toLowerCase()
  const isStrange = (site: string) => others.includes(site) && (!isWellKnown(site) || isOddEnding(site))
  const talk = { ...chat, messages: [...chat.messages, answer] }
  if (sitesOfOthers(sitesIn(reply).filter(isStrange), talk).length > 0) answer.siteOfOthers = true
}
