import type { Chat } from '#core/records'
import { whenOrdered } from '#core/when'
import { begunLarge } from '#rules/text'
import { readRules } from '#schedule/reminder-meant'
import { argumentsOf } from '#schedule/time-of-model'
import { hasGap } from '#turn/others/anew/gaps'
import type { Written } from '#wishes/blocks'

/** What an order comes to if the user chooses that line. */
export interface Coming {
  time: string
  what: string
  /** “On Friday at 9:00: Bring the boxes” */
  shown: string
}

/**
 * "Remind me of the boxes the day before", where two days are told: whoever chooses one reads on its button when the reminder comes and what it says, and is
 * asked nothing more. Null for what has no time.
 */
export function comingOf(order: Written | null, own: string, chat: Chat): Coming | null {
  const { time = '', what = '' } = order?.found ?? {}
  if (!time || !what || hasGap(time) || hasGap(what)) return null
  const args = argumentsOf(time, what, own, Date.now())
  const when = whenOrdered((args && readRules(args)) ?? [], chat)
  return when ? { time, what, shown: `${begunLarge(when)}: ${what}` } : null
}
